import type { Clock } from '../../base/clock'

/** Failures of browsers, extensions and networks of advertisers that nobody here can mend. */
const FOREIGN = [
  "read the 'cssRules' property",
  '-extension',
  'require is not defined',
  'Scripted is not defined',
  'Blocked a frame',
  'undelivered',
  "ReferenceError: Can't find variable: gmo",
  'illegal character U+009E',
]
/** A script that somebody put into the page; frames of the platform's own functions have no line. */
const INJECTED = /<anonymous>:\d/

/** Whether an automatic report tells of something known that is not ours. */
export const isNoise = (text: string, advertiser?: string): boolean =>
  INJECTED.test(text) || [...FOREIGN, ...(advertiser ? [advertiser] : [])].some(part => text.includes(part))

const MEDIA = 'livekit peer report:'
const MEDIA_PAUSE = 60_000

/** How many automatic reports one page may file: one, and one a minute on the connections of a video room. */
export class Allowance {
  /** Automatic reports so far. */
  count = 0
  private lastMedia = Number.NEGATIVE_INFINITY

  constructor(private readonly clock: Pick<Clock, 'now'>) {}

  take(text: string): boolean {
    if (text.startsWith(MEDIA)) {
      const now = this.clock.now()
      if (now - this.lastMedia < MEDIA_PAUSE) return false
      this.lastMedia = now
      return true
    }
    if (this.count > 0) return false
    this.count++
    return true
  }
}

/** Whether the phone app is older than the service's release: "2.9" before "2.10". */
export function isOlder(version: string | undefined, release: string | undefined): boolean {
  if (!version || !release) return false
  return numberOf(version) < numberOf(release)
}

const numberOf = (version: string) =>
  version.split('.').reduce((sum, part) => sum * 1000 + (Number.parseInt(part, 10) || 0), 0)
