import type { Scope } from '../../base/scope'
import { tabStored } from '../../base/storage'
import { recordOf } from '../../gate/read'
import { KINDS, type Kind } from './room-client'

declare module '../../base/storage' {
  interface TabKeys {
    /** Which of my devices I left on: {"cam": true, "mic": false}. */
    mediaMine: string
  }
}

export type Devices = Record<Kind, boolean>

/** A device counts as chosen until it is switched off. */
export function loadMine(): Devices {
  const { cam, mic } = recordOf(tabStored.json('mediaMine'))
  return { video: cam !== false, audio: mic !== false }
}

export const saveMine = ({ video, audio }: Devices): void =>
  void tabStored.setJson('mediaMine', { cam: video, mic: audio })

export const isDenial = (failure: unknown): boolean => failure instanceof Error && failure.name === 'NotAllowedError'

const NAMES = { video: 'camera', audio: 'microphone' } as const

/** What the browser allows of camera and microphone. */
export class Permissions {
  private states: Record<Kind, PermissionStatus> | undefined

  constructor(
    private readonly scope: Scope,
    private readonly onGranted: (kind: Kind) => void,
  ) {}

  get hasBoth(): boolean {
    return KINDS.every(kind => this.states?.[kind].state === 'granted')
  }

  /** Asks the user where that is still open. One device is enough to join with, and so is wanting none. */
  async check(): Promise<'granted' | 'denied' | 'failed'> {
    await this.watch()
    const { states } = this
    const chosen = KINDS.filter(kind => loadMine()[kind])
    if (chosen.length === 0 || KINDS.some(kind => states?.[kind].state === 'granted')) return 'granted'
    const open = chosen.filter(kind => !states || states[kind].state === 'prompt')
    if (open.length === 0 || this.scope.ended) return 'denied'
    try {
      const stream = await navigator.mediaDevices.getUserMedia(Object.fromEntries(open.map(kind => [kind, true])))
      for (const track of stream.getTracks()) track.stop()
      return 'granted'
    } catch (failure) {
      return isDenial(failure) ? 'denied' : 'failed'
    }
  }

  private async watch(): Promise<void> {
    try {
      const ask = (kind: Kind) => navigator.permissions.query({ name: NAMES[kind] as PermissionName })
      this.states = { video: await ask('video'), audio: await ask('audio') }
    } catch {
      return
    }
    for (const kind of KINDS) {
      const status = this.states[kind]
      this.scope.listen(status, 'change', () => status.state === 'granted' && this.onGranted(kind))
    }
  }
}
