import { Bus } from '../base/bus'
import { env } from '../base/env'
import { log } from '../base/log'
import { encodeText } from '../base/text'
import { phrases } from '../lang/active'
import { localizePlain } from '../lang/phrases'
import { noSounds } from '../runtime/settings'
import type { Game } from './game'

const TITLES: Readonly<Record<string, string>> = { move: '{Yourmove}', start: '{Startgame}' }
const THANKS_MS = 3000

/** The last notification of each kind. */
const kept = new Map<string, Notification>()

/** Calls the user back to a table that waits while the page is hidden. */
export async function notify(game: Game, kind: string): Promise<void> {
  if (!document.hidden || typeof Notification === 'undefined' || Notification.permission === 'denied') return
  if (Notification.permission === 'granted') return donotify(game, kind)
  if ((await Notification.requestPermission()) !== 'granted') return
  donotify(game, kind)
  const body = localizePlain('{Notify_only_when_needed}')
  const thanks = create(localizePlain('{Notify_thanks}'), { body, tag: 'move', ...iconOf(game) })
  if (!thanks) return
  thanks.onclick = () => thanks.close()
  game.clock.after(THANKS_MS, () => thanks.close())
}

export function donotify(game: Game, kind: string): void {
  const options = { body: localizePlain(game.title.text), tag: kind, lang: phrases.language || 'en', ...iconOf(game) }
  const notification = create(localizePlain(TITLES[kind]), options)
  if (!notification) return
  kept.set(kind, notification)
  Bus.on('onresume', closeAll)
  notification.onclick = () => {
    if (kept.get(kind) === notification) kept.delete(kind)
    notification.close()
    window.focus()
    game.floatme()
  }
}

const iconOf = ({ info: { gameInfo } }: Game) =>
  gameInfo.icon ? { icon: `${env.IMGPATH}/icons/128/${encodeText(gameInfo.icon)}` } : {}

function create(title: string, options: NotificationOptions): Notification | undefined {
  try {
    return new Notification(title, { ...options, silent: noSounds() })
  } catch {
    log('new Notification failed')
    return undefined
  }
}

function closeAll(): void {
  for (const notification of kept.values()) {
    log('Clearing last notification')
    notification.close()
  }
  kept.clear()
}

export default { notify, donotify }
