import { alterMirrorDomain } from '../../base/domains'
import { isMute } from '../../core/core'
import { isMe } from '../../gate/session'
import type { StatusLine } from '../../panel/frame'
import { nowSeconds } from '../message'
import { MessageList } from '../view/list'
import { setBodyText, setData } from '../view/parts'
import { hasIds, isNamedAmong, SeenKeys } from './duplicates'
import { type ChatEntry, hasContent } from './entry'
import { History } from './history'
import { type EntryLine, messageLine, noticeLine, setNotice, showDeleted } from './lines'

const SHOWN = 300
const PENDING_NUMBERS = 100
/** An own line that comes back without its seed is known by its text for so long. */
const ECHO_MS = 60_000

/** Within one second the numbers tell the order. */
const rankOf = ({ time, seq, no = seq }: ChatEntry) => [time, no] as const

interface FeedOwner {
  readonly dataset: DOMStringMap
  passes(entry: ChatEntry): boolean
  /** The chat service keeps this chat's history. */
  isKeptByService(): boolean
  shown(entry: ChatEntry, isPast: boolean, body: HTMLElement): void
  /** The service's copy of an own line has come. */
  arrived(seed: string): void
}

/** The lines of a chat element: each once, in their order, and kept for the tab. */
export class Feed {
  readonly list = new MessageList<EntryLine>(() => this.owner.dataset.nodays !== '1')
  /** Older history may be asked for. */
  mayHaveOlder = true
  private readonly history = new History(() => `ozuchat_${this.owner.dataset.id ?? 'default'}`)
  private readonly seen = new SeenKeys()
  /** Own lines that are shown and have not come back yet, by seed. */
  private readonly echoes = new Map<string, { entry: ChatEntry; at: number }>()
  /** Numbers that came before their messages, by the service's seed. */
  private readonly pendingNumbers = new Map<string, number>()

  constructor(private readonly owner: FeedOwner) {
    this.list.onAtEnd = () => this.trim()
  }

  restore(): void {
    this.history.restore(entry => this.accept(entry, true))
  }

  /** Takes what a source delivers. */
  receive(entry: ChatEntry, isPast: boolean): void {
    if (this.isEcho(entry)) this.seen.add(entry)
    else this.accept(entry, isPast)
  }

  /** Shows the entry unless the owner's filter or an earlier copy is against it. */
  accept(entry: ChatEntry, isPast: boolean): boolean {
    if (!this.passes(entry)) return false
    const { keep, key } = this.owner.dataset
    // News may come late too, after an outage.
    const at = isPast || !entry.time ? undefined : this.beforeLater(entry.time)
    entry.time ??= nowSeconds()
    // A topic repeats its lines on every new connection, so those with ids are known again in any mode.
    if (Number(keep) || key || hasIds(entry)) {
      // History may reach further back than the memory for duplicates.
      const isSeen = this.seen.has(entry) || (isPast && isNamedAmong(entry, this.list.lines))
      this.seen.add(entry)
      // It may have been deleted while there was no line to tell it.
      if (isSeen && entry.type === 'deleted') this.edit(entry.id)
      if (isSeen) return false
    }
    this.show(entry, isPast, at)
    if (at !== undefined) this.trim()
    return true
  }

  /** History takes its place by time; `at` names another. */
  show(entry: ChatEntry, isPast = false, at?: number): EntryLine | undefined {
    const time = (entry.time ??= nowSeconds())
    entry.mine ??= isMe(entry.author?.id)
    if (!entry.mine && isMute(entry.author?.id)) return undefined
    if (entry.serverseed) entry.no ??= this.takeNumber(entry.serverseed)
    if (!isPast) this.store(entry)
    const line = this.lineOf(entry)
    this.list.add(line, at ?? (isPast ? this.placeOf(time, entry.seq) : undefined))
    if (entry.mine && !isPast) this.list.follow()
    if (at === undefined) this.trim()
    if (!entry.system && entry.type !== 'deleted') this.owner.shown(entry, isPast, line.body)
    return line
  }

  prepend(entries: readonly ChatEntry[]): void {
    let at = 0
    for (const entry of entries) if (this.passes(entry) && this.show(entry, true, at)) at++
  }

  addStatus(text: string): StatusLine {
    const line = noticeLine({ text, system: true }, true)
    this.list.add(line)
    return {
      set: outcome => {
        setNotice(line.body, outcome)
        this.store({ text: outcome, time: nowSeconds(), system: true })
      },
      remove: () => this.list.remove(line),
    }
  }

  /** Shows an own line at once; the service's copy of it will not be shown. */
  echo(entry: ChatEntry & { seed: string }): EntryLine | undefined {
    const line = this.show(entry)
    this.seen.add(entry)
    this.echoes.set(entry.seed, { entry, at: Date.now() })
    return line
  }

  /** An own line was not delivered: a reload must not show it as sent. Unless it stays in sight, it goes. */
  withdraw(line: EntryLine | undefined, stays: boolean): void {
    if (line && stays) this.history.remove(line.entry)
    else if (line) this.remove(line)
  }

  /** Shows that the line went to others than it seemed. */
  readdress(seed: string, source: string): void {
    const line = this.find('seed', seed)
    if (!line || line.entry.source === source) return
    const at = this.list.lines.indexOf(line)
    this.list.remove(line)
    Object.assign(line.entry, { source, peer: undefined })
    this.list.add(this.lineOf(line.entry), at)
    this.history.write()
  }

  /** Takes away a line as if it had never been there. */
  remove(line: EntryLine): void {
    this.list.remove(line)
    this.history.remove(line.entry)
    this.seen.forget(line.entry)
  }

  /** The user has cleared what they and this person have written to each other. */
  removeTalk(peer: string): void {
    for (const line of [...this.list.lines]) {
      if (line.entry.peer !== peer) continue
      this.list.remove(line)
      this.history.remove(line.entry)
    }
  }

  /** The owner's filter has changed: what it does not let through any more goes. */
  checkLines(): void {
    for (const line of [...this.list.lines]) if (!line.entry.system && !this.owner.passes(line.entry)) this.remove(line)
  }

  find(field: 'id' | 'seed' | 'serverseed', value: string | undefined): EntryLine | undefined {
    return value ? this.list.lines.findLast(({ entry }) => entry[field] === value) : undefined
  }

  /** Without a text the line is deleted. */
  edit(id: string | undefined, text?: string): void {
    const line = this.find('id', id)
    if (!line) return
    Object.assign(line.entry, { html: undefined }, text === undefined ? { text: '', type: 'deleted' } : { text })
    this.history.write()
    if (text === undefined) {
      showDeleted(line.body)
      return
    }
    setBodyText(line.body, text)
    line.body.classList.add('edited')
  }

  setNumber(serverseed: string, no: number): void {
    const line = this.find('serverseed', serverseed)
    if (line) {
      this.amend(line, { no })
      return
    }
    this.pendingNumbers.set(serverseed, no)
    if (this.pendingNumbers.size > PENDING_NUMBERS) this.pendingNumbers.delete(this.pendingNumbers.keys().next().value!)
  }

  clear(): void {
    this.list.clear()
    this.mayHaveOlder = true
    for (const held of [this.history, this.seen, this.echoes, this.pendingNumbers]) held.clear()
  }

  private lineOf(entry: ChatEntry): EntryLine {
    const source = this.owner.dataset.showsource === '1' ? entry.source : undefined
    return entry.system ? noticeLine(entry) : messageLine(entry, source)
  }

  private passes(entry: ChatEntry): boolean {
    return hasContent(entry) && (entry.system || this.owner.passes(entry))
  }

  /** Within one second the numbers tell the order. */
  private placeOf(time: number, seq = Number.POSITIVE_INFINITY): number {
    const isBefore = ({ entry: other, time: at }: EntryLine) =>
      (other.time ?? at) < time || ((other.time ?? at) === time && (other.seq ?? 0) <= seq)
    return this.list.lines.findLastIndex(isBefore) + 1
  }

  /** A line that has its time from this device, which may be wrong, tells nothing of the order. */
  private hasOwnTime = (entry: ChatEntry) => entry.system || !hasIds(entry) || this.echoes.has(entry.seed ?? '')

  /** Where the first later line stands. */
  private beforeLater(time: number): number | undefined {
    const isLater = ({ entry }: EntryLine) => Number(entry.time) > time && !this.hasOwnTime(entry)
    const at = this.list.lines.findIndex(isLater)
    return at < 0 ? undefined : at
  }

  private store(entry: ChatEntry): void {
    if (!this.owner.isKeptByService()) this.history.add(entry)
  }

  private trim(): void {
    if (this.list.trim(SHOWN)) this.mayHaveOlder = true
  }

  private takeNumber(serverseed: string): number | undefined {
    const no = this.pendingNumbers.get(serverseed)
    this.pendingNumbers.delete(serverseed)
    return no
  }

  /** Whether it is the service's copy of a line that is shown; that line then learns what the service calls it. */
  private isEcho({ seed, author, text, source, id, seq, serverseed, no, time }: ChatEntry): boolean {
    const isSame = ({ entry, at }: { entry: ChatEntry; at: number }) =>
      isMe(author?.id) && Date.now() - at < ECHO_MS && alterMirrorDomain(entry.text) === text
    const same = seed ? [this.echoes.get(seed)] : [...this.echoes.values()].filter(isSame)
    // The same words may have gone to two people.
    const own = (same.find(each => each?.entry.source === source) ?? same[0])?.entry.seed
    // The page that showed it may have been left since.
    if (own || (seed && isMe(author?.id))) this.owner.arrived(own ?? seed!)
    if (!own) return false
    this.echoes.delete(own)
    const line = this.find('seed', own)
    // It was given up meanwhile, and is as good as new.
    if (!line) return false
    this.store(line.entry)
    this.amend(line, {
      id,
      seq,
      serverseed,
      no: no ?? this.takeNumber(serverseed ?? ''),
      time: time ?? line.entry.time,
    })
    this.settle(line)
    return true
  }

  /** Others may have been heard before an own line, whose lines came here after it was typed. */
  private settle(line: EntryLine): void {
    const [time = 0, rank = 0] = rankOf(line.entry)
    const isEarlier = ({ entry }: EntryLine) => {
      const [at = time, no = rank] = this.hasOwnTime(entry) ? [] : rankOf(entry)
      return at < time || (at === time && no < rank)
    }
    this.list.move(line, from => Math.max(from, this.list.lines.findLastIndex(isEarlier) + 1))
  }

  private amend(
    { entry, body }: EntryLine,
    fields: Pick<ChatEntry, 'id' | 'seq' | 'serverseed' | 'no' | 'time'>,
  ): void {
    const { id: msgid, seq, serverseed, no } = Object.assign(entry, fields)
    setData(body, { msgid, seq, serverseed, no })
    this.history.write()
  }
}
