import { messageOf } from '../../../base/failure'
import { log } from '../../../base/log'
import type { RoomClient } from '../room-client'
import { FRAME_MS, RING, speechFrames } from './signal'
import type { Ear, Sound } from './sound'

/** The key of my own microphone among the identities. */
export const ME = ''
const GAP_FRAMES = 25

interface LevelSource {
  readonly track: MediaStreamTrack
  readonly ear: Ear
  levels: number[]
}

/** The loudness of the last seconds, of my microphone and of each voice in the call. */
export class Sources {
  private readonly all = new Map<string, LevelSource>()
  private frameClock: number | undefined
  private resets = 0

  constructor(
    private readonly client: RoomClient,
    private readonly sound: Sound,
  ) {}

  get(key: string): LevelSource | undefined {
    return this.all.get(key)
  }

  /** Measures every source; the result is the number of frames that have passed. */
  sample(now: number): number {
    let frames = this.frameClock === undefined ? 1 : Math.round((now - this.frameClock) / FRAME_MS)
    if (Math.abs(frames) > GAP_FRAMES) {
      // The page was throttled, or the clock was set: what was measured no longer lines up.
      for (const source of this.all.values()) source.levels = []
      this.resets++
      this.frameClock = undefined
      frames = 1
    }
    if (frames < 1) return 0
    this.frameClock = this.frameClock === undefined ? now : this.frameClock + frames * FRAME_MS
    for (const { ear, levels } of this.all.values()) {
      levels.push(...Array<number>(frames).fill(ear.level()))
      levels.splice(0, levels.length - RING)
    }
    return frames
  }

  refresh(): void {
    const { client, all } = this
    const trackOf = (key: string) => client.publication(key || client.identity, 'audio')?.capture
    for (const [key, { track, ear }] of all) {
      if (trackOf(key) === track) continue
      ear.close()
      all.delete(key)
    }
    for (const key of [ME, ...client.peers]) {
      const track = trackOf(key)
      try {
        if (track && !all.has(key)) all.set(key, { track, ear: this.sound.listen(track), levels: [] })
      } catch (failure) {
        log(`nearby: cannot listen to ${key || 'me'}: ${messageOf(failure)}`)
      }
    }
  }

  /** For the log. */
  report(): string {
    const lines = [...this.all].map(([key, { levels }]) => {
      const range = `${Math.round(Math.min(0, ...levels))}..${Math.round(Math.max(-90, ...levels))}dB`
      return `${key || 'me'} ${range} speech ${speechFrames(levels)}/${levels.length}`
    })
    const text = `${lines.join(', ')}; resets ${this.resets}`
    this.resets = 0
    return text
  }

  close(): void {
    for (const { ear } of this.all.values()) ear.close()
    this.all.clear()
  }
}
