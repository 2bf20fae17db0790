import { env } from '../base/env'
import { log } from '../base/log'
import { noSounds } from './settings'

const sounds = new Map<string, HTMLAudioElement>()

/** Makes the sound ready, so that it plays without delay. */
export function preloadSound(names: string | readonly string[]): void {
  for (const name of typeof names === 'string' ? [names] : names) soundOf(name)
}

export async function playSound(name: string): Promise<void> {
  const sound = soundOf(name)
  if (noSounds()) return
  try {
    await sound.play()
  } catch (failure) {
    // Browsers refuse sounds before the first touch: nothing to tell.
    if ((failure as Error).name !== 'NotAllowedError') log(`Sound ${name} failed`)
  }
}

function soundOf(name: string): HTMLAudioElement {
  const known = sounds.get(name)
  if (known) return known
  const sound = new Audio()
  sound.preload = 'auto'
  const base = `${env.IMGEMBEDPATH}/sounds/${name}`
  const files = name.includes('.')
    ? [[base, '']]
    : [
        [`${base}.ogg`, 'audio/ogg'],
        [`${base}.mp3`, 'audio/mpeg'],
      ]
  for (const [address, type] of files) {
    const source = document.createElement('source')
    source.src = address!
    if (type) source.type = type
    sound.append(source)
  }
  // The browser does not ask again for files that were not to be had.
  sound.lastElementChild?.addEventListener('error', () => sounds.delete(name))
  sounds.set(name, sound)
  return sound
}
