import { tabStored } from '../base/storage'
import { hashOf } from '../base/text'
import { recordOf } from '../gate/read'
import type { Change } from '../gate/types'

declare module '../base/storage' {
  interface TabKeys {
    /** What was said in passing, by topic and record, as hashes: others may use the tab next. {"game_31.toast": 81} */
    toldnews: string
  }
}

/** The service may keep what it says in passing, and then tells it again with each connection and to each page. */
const IN_PASSING = new Set(
  'toast msg playsound saycode claimaccepted event sponsored mylobby crellschange usermessage'.split(' '),
)
const MOST_REMEMBERED = 50

/** Remembers what a topic has said in this tab, so that news is told once, also over a lost line and a reload. */
export class News {
  /** Heard on this connection: what is set again now is said again. */
  private readonly live = new Set<string>()
  private isAllTold = false
  private last: { change: Change; isNew: boolean } | undefined

  constructor(private readonly item: string) {}

  /** All that is kept comes again. */
  lineIsBack(): void {
    this.live.clear()
    this.isAllTold = false
  }

  /** It has come: what is set from now on is said now, also in the words that were said last. */
  allIsTold(): void {
    this.isAllTold = true
  }

  /** Whether the record is to be heard. */
  isNew(record: string, value: unknown, change: Change): boolean {
    if (change.type === 'send' || !IN_PASSING.has(record)) return true
    // Several may hear the same change.
    if (this.last?.change !== change) this.last = { change, isNew: this.hear(record, value, change) }
    return this.last.isNew
  }

  /** Notes what is told; false when the same was told last. */
  tellOnce(record: string, value: unknown): boolean {
    const key = `${this.item}.${record}`
    const { [key]: former, ...others } = recordOf(tabStored.json('toldnews'))
    const told = value ? hashOf(JSON.stringify(value)) : undefined
    if (told === former) return false
    const kept = Object.entries({ ...others, [key]: told }).slice(-MOST_REMEMBERED)
    tabStored.setJson('toldnews', Object.fromEntries(kept))
    return true
  }

  private hear(record: string, value: unknown, { type }: Change): boolean {
    const isLive = type !== 'snapshot' && (this.isAllTold || this.live.has(record))
    this.live.add(record)
    return this.tellOnce(record, value) || isLive
  }
}
