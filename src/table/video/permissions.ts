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

const isNamed = (failure: unknown, name: string) => failure instanceof Error && failure.name === name
export const isDenial = (failure: unknown): boolean => isNamed(failure, 'NotAllowedError')
/** The machine has no such device. */
export const isMissing = (failure: unknown): boolean => isNamed(failure, 'NotFoundError')

const NAMES = { video: 'camera', audio: 'microphone' } as const

/** What the browser allows of camera and microphone. */
export class Permissions {
  private states: Record<Kind, PermissionStatus> | undefined
  /** Of these there is nothing to allow. */
  private readonly missing = new Set<Kind>()

  constructor(
    private readonly scope: Scope,
    private readonly onGranted: (kind: Kind) => void,
  ) {}

  get hasAll(): boolean {
    return KINDS.every(kind => this.missing.has(kind) || this.states?.[kind].state === 'granted')
  }

  /**
   * Asks the user where that is still open; false when they refuse. One device is enough to join with, and so is wanting
   * or having none.
   */
  async check(): Promise<boolean> {
    await this.watch()
    const { states } = this
    const chosen = KINDS.filter(kind => loadMine()[kind])
    if (chosen.length === 0 || KINDS.some(kind => states?.[kind].state === 'granted')) return true
    const open = chosen.filter(kind => !states || states[kind].state === 'prompt')
    return open.length > 0 && !this.scope.ended && this.ask(open)
  }

  /** The platform opens all that it is asked for or nothing: without a camera the microphone is asked for alone. */
  private async ask(kinds: readonly Kind[]): Promise<boolean> {
    try {
      const stream = await navigator.mediaDevices.getUserMedia(Object.fromEntries(kinds.map(kind => [kind, true])))
      for (const track of stream.getTracks()) track.stop()
      return true
    } catch (failure) {
      const [first, second] = kinds
      if (isDenial(failure)) return false
      if (second) return (await this.ask([first!])) && this.ask([second])
      if (isMissing(failure)) this.missing.add(first!)
      return true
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
