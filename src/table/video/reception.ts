import type { Clock } from '../../base/clock'
import type { End, Scope } from '../../base/scope'
import { KINDS, type Kind, type RoomClient } from './room-client'

/** A picture goes on coming while its tile fades. */
const FADE_MS = 320

interface Received {
  /** The user has not switched it off. */
  isWanted: boolean
  isAllowed?: boolean
  /** We asked the server to stop sending it. */
  isPaused?: boolean
  cancelPause?: End
}

/** Which of the others' tracks come in. What the user switches off is unsubscribed; what is not allowed is paused. */
export class Reception {
  private readonly tracks = new Map<string, Received>()

  constructor(
    private readonly client: RoomClient,
    private readonly clock: Clock,
    private readonly scope: Scope,
    private readonly allows: (identity: string, kind: Kind) => boolean,
  ) {}

  isWanted(identity: string, kind: Kind): boolean {
    return this.of(identity, kind).isWanted
  }

  choose(identity: string, kind: Kind, isWanted: boolean): void {
    this.of(identity, kind).isWanted = isWanted
  }

  /** By the remembered choice. */
  subscribe(identity: string, kind: Kind): void {
    if (!this.client.publication(identity, kind)) return
    this.client.subscribe(identity, kind, this.isWanted(identity, kind))
    this.applyAllowance(identity, kind, true)
  }

  applyAllowance(identity: string, kind: Kind, force = false): void {
    const track = this.of(identity, kind)
    const isAllowed = this.allows(identity, kind)
    if (!force && isAllowed === track.isAllowed) return
    track.isAllowed = isAllowed
    track.cancelPause?.()
    const forward = () => {
      if (!this.client.publication(identity, kind)?.isSubscribed) return
      track.isPaused = !isAllowed
      this.client.forward(identity, kind, isAllowed)
    }
    // A track that was never paused is left to the client, which pauses what is out of sight by itself.
    if (isAllowed && !track.isPaused) return
    if (isAllowed || kind === 'audio' || track.isPaused) forward()
    else track.cancelPause = this.scope.after(this.clock, FADE_MS, forward)
  }

  forget(identity: string): void {
    for (const kind of KINDS) {
      this.of(identity, kind).cancelPause?.()
      this.tracks.delete(`${kind} ${identity}`)
    }
  }

  private of(identity: string, kind: Kind): Received {
    const key = `${kind} ${identity}`
    const track = this.tracks.get(key) ?? { isWanted: true }
    this.tracks.set(key, track)
    return track
  }
}
