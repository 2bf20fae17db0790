/*
 * Turns the records of one gate topic into the look, the sort place and the state of a table tile.
 * The attributes decide through follow() whether a subscription is held; what arrives goes through
 * take() to RECORDS, whose entries call the setters, and most of those draw on the face inherited
 * from TableTile. Strings already drawn are remembered per topic, so a tile that was paused
 * redraws only what differs. The bubbling events itemresolved and itemresort tell whether the
 * table lives and that its place has changed.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { mapOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { localizePlain } from '../../lang/phrases'
import { flagsOf, parseBrief } from './brief'
import { moduleByCode, preloadGameModule } from './game-kinds'
import type { ListItem } from './list-item'
import { TableTile } from './table-tile'
import { readTitle } from './titles'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/tableitem': unknown
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-tableitem': OzuTableItem
  }
}

/** Tables that play with robots stand behind all others. */
const ROBOTS_LAST = 1_000_000_000

/**
 * The tile of one game table, drawn from the table's topic:
 * <ozu-tableitem data-id="9_101" data-topic="gbrief_101"></ozu-tableitem>. A click asks for the table.
 */
export class OzuTableItem extends TableTile implements ListItem {
  static readonly observedAttributes = ['data-brief', 'data-topic', 'data-paused']

  /** The mirror edition names nobody to those who only look around. */
  readonly isDiscreet = env.VIZIDOVOVADI
  listId?: string
  sortKey?: number
  sortIndex?: number
  /**
   * Already contained in sortKey; kept apart so that another play mode can take it off again.
   */
  sortBias = 0
  /**
   * Undefined until the first verdict, then true for a living table and false for a dead one.
   */
  resolved: boolean | undefined

  brief = ''
  bet = 0
  fbet = ''
  watchers = 0
  marked = false
  anonymous = false

  private topic: Subscription | undefined
  /** The records of the topic as they were drawn. */
  private readonly drawn = new Map<string, unknown>()
  /**
   * Outlives the subscription: when the same topic is followed again, the drawn records still
   * count.
   */
  private lastTopic = ''
  private stopFollowingUser: End | undefined
  private isChecking = false
  private away: DocumentFragment | undefined

  override get tableID(): string {
    return this.listId ?? super.tableID
  }

  // ---- Life in the page

  override connectedCallback(): void {
    super.connectedCallback()
    this.follow()
  }

  /** A tile that only moves to another place keeps its subscription. */
  disconnectedCallback(): void {
    queueMicrotask(() => this.isConnected || this.drop())
  }

  /**
   * data-brief gives only the sort key and draws nothing; the other two may open or close the
   * subscription.
   */
  attributeChangedCallback(name: string, _: string | null, value: string | null): void {
    if (name !== 'data-brief') this.follow()
    else this.takeOrder(parseBrief(value)?.o)
  }

  /**
   * Any data-paused value, even an empty one, ends the subscription, and "far" also takes the
   * contents out of the page. Calling this again for the topic already followed opens no second
   * subscription.
   */
  private follow(): void {
    const { topic, paused } = this.dataset
    this.putAway(paused === 'far')
    if (!this.isConnected || !topic || paused !== undefined) {
      this.drop()
      return
    }
    if (this.topic?.topic === topic) return
    this.drop()
    if (topic !== this.lastTopic) {
      this.drawn.clear()
      // "gbrief_101" names the game "game_101" before any record has come.
      if (topic.startsWith('gbrief_')) this.setItem(`game_${topic.slice('gbrief_'.length)}`)
    }
    this.lastTopic = topic
    this.topic = wsGate.subscribe(topic, (value, record, { type }) => {
      if (type === 'done') this.end(value)
      else if (record) this.take(record, value)
    })
    this.dataset.subscribed = topic
    this.stopFollowingUser = Bus.on(['sessionchanged', 'loggedout'], () => this.checkUser())
    // The user may have changed while the tile followed nothing.
    this.checkUser()
  }

  /** The seats turn to whoever is signed in now, and the title is written in their letters. */
  private checkUser(): void {
    if (!this.lastPlayers || this.seatedFor === session.uid) return
    this.setPlayers()
    const title = textOf(this.drawn.get('title'))
    if (title !== undefined) this.setTitle(title)
  }

  private drop(): void {
    this.topic?.release()
    this.topic = undefined
    this.stopFollowingUser?.()
    this.stopFollowingUser = undefined
    this.dropGame()
    delete this.dataset.subscribed
    delete this.dataset.answered
  }

  /** What is far from the screen costs the page nothing, and is there again before it comes into sight. */
  private putAway(on: boolean): void {
    if (on === !!this.away || !this.parts) return
    // The kept nodes must go back before the next line lets go of them.
    if (this.away) this.inside.append(this.away)
    this.away = on ? document.createDocumentFragment() : undefined
    // Without contents nothing would name the tile to a screen reader; null lets the contents name
    // it again.
    this.ariaLabel = on ? this.parts.name || localizePlain('{Table}') : null
    this.away?.append(...this.inside.childNodes)
  }

  // ---- Records

  private take(record: string, value: unknown): void {
    this.dataset.answered = '1'
    // The first record plans one check in a microtask, and those that arrive in the same run share
    // it.
    if (!this.isChecking) queueMicrotask(() => this.forgetGone())
    this.isChecking = true
    // Whenever the tile comes near again, the gate tells everything anew.
    if (typeof value !== 'string' || this.drawn.get(record) !== value) {
      this.drawn.set(record, value)
      // Record names come from the gate: hasOwn keeps one such as "toString" from finding an
      // inherited function.
      if (Object.hasOwn(RECORDS, record)) RECORDS[record]!(this, value)
    }
    // Asked after drawing, because a gameitem record may just have named another game; checkLink()
    // reads the answer.
    this.mine = session.isPlaying(this.gameItem ?? this.tableID)
    this.checkLink()
  }

  /** What ended while the tile heard nothing, such as a lesson, is not told: it is missing when the rest comes anew. */
  private forgetGone(): void {
    this.isChecking = false
    const { topic, drawn } = this
    if (!topic) return
    // A record drawn earlier but absent from the topic's state is drawn once more as empty text:
    // no teacher, no line, no robots bias. Deleting it first makes its next value count as new.
    for (const record of PASSING) {
      if (record in topic.state || !drawn.delete(record)) continue
      RECORDS[record]!(this, '')
    }
  }

  private end(event: unknown): void {
    log(`tableitem: ${this.tableID} topic gone (${event}) — resolving dead`)
    this.classList.remove('loading')
    this.resolve(false)
  }

  /**
   * Tells only changes. As resolved starts undefined, the first verdict is told even when it is
   * false.
   */
  private resolve(alive: boolean): void {
    if (this.resolved === alive) return
    this.resolved = alive
    this.dispatchEvent(new CustomEvent('itemresolved', { detail: { alive }, bubbles: true }))
  }

  private takeOrder(order: string | undefined): void {
    // Order "12" gives 12, or 1000000012 at a table with robots.
    if (order) this.sortKey = Number(order) + this.sortBias
  }

  /**
   * Takes the place from given records without drawing them or sending itemresort.
   */
  takePlace({ brief, playmode }: Readonly<Record<string, unknown>>): void {
    this.takeOrder(parseBrief(textOf(brief))?.o)
    this.takeBias(textOf(playmode) ?? '')
  }

  /**
   * Empty text, "-" and text that gives no brief all mean a dead table; what was drawn before
   * stays.
   */
  setBrief(text: string): void {
    this.classList.remove('loading')
    const brief = text && text !== '-' ? parseBrief(text) : undefined
    if (!brief) {
      if (!text) log(`tableitem: ${this.tableID} answered with EMPTY brief — ghost in room list`)
      this.resolve(false)
      return
    }
    this.brief = text
    this.takeOrder(brief.o)
    this.sortIndex = this.number
    if (brief.n) this.setPlaces(Number(brief.n))
    if (brief.c) this.setColor(brief.c)
    this.code = brief.t ?? ''
    const module = moduleByCode(this.code)
    this.dataset.module = module
    this.module = this.code ? module : 'cards'
    preloadGameModule(this.module)
    const flags = flagsOf(brief)
    // The flags become fields of the tile, where whoever handles userasktable reads them.
    Object.assign(this, flags)
    this.classList.toggle('unknown', !this.module)
    this.classList.toggle('tv', this.tv)
    this.face.setKind(module, this.code)
    this.face.setFlags(flags)
    this.face.setPicture(brief.i)
    // Told last, so that listeners find the sort key, module and flags filled in.
    this.resolve(true)
  }

  setTitle(record: string): void {
    const { text, marked, anonymous, hidden } = readTitle(record)
    this.setMarked(marked)
    this.anonym = anonymous
    this.hidden = hidden
    this.face.setTitle(text)
  }

  setMarked(on: boolean): void {
    this.marked = on
    this.classList.toggle('marked', on)
  }

  set anonym(on: boolean) {
    this.anonymous = on
    this.face.seats.anonymous = on
  }

  setBets(bets: { bet?: number; fbet?: string }): void {
    // Only the given field changes. With a bet of 50, an empty fbet shows "50"; a bet of 0 alone
    // shows nothing.
    Object.assign(this, bets)
    // The later of the two records shows.
    this.face.setBet(bets.fbet || (this.bet ? String(this.bet) : ''))
  }

  setWatchers(count: number): void {
    this.watchers = count
    this.face.setWatchers(count)
  }

  setPlaymode(mode: string): void {
    this.dataset.playmode = mode
    this.face.setRobots(mode === 'robots')
    if (this.takeBias(mode)) this.dispatchEvent(new Event('itemresort', { bubbles: true }))
  }

  /** True when the place has changed. */
  private takeBias(mode: string): boolean {
    const bias = mode === 'robots' ? ROBOTS_LAST : 0
    const change = bias - this.sortBias
    // From 12, robots lead to 1000000012, and another mode back to 12. Without a key the bias
    // stands alone until takeOrder() adds it to the order.
    this.sortKey = (this.sortKey ?? 0) + change
    this.sortBias = bias
    return change !== 0
  }

  setTeacher(id: string): void {
    this.classList.toggle('withteacher', !!id)
    this.face.setTeacher(id)
  }

  setLine(text: string): void {
    this.face.setLine(text)
  }
}

/**
 * Each entry must bear empty text, which forgetGone() passes for what has gone. Records without an
 * entry draw nothing.
 */
const RECORDS: Readonly<Record<string, (tile: OzuTableItem, value: unknown) => void>> = {
  title: (tile, value) => tile.setTitle(textOf(value) ?? ''),
  brief: (tile, value) => tile.setBrief(textOf(value) ?? ''),
  players: (tile, value) => tile.setPlayers(textOf(value) ?? ''),
  gameitem: (tile, value) => tile.setItem(textOf(value) || undefined),
  '@watchers': (tile, value) =>
    tile.setWatchers(numberOf(value) ?? (mapOf(value).size || Object.keys(recordOf(value)).length)),
  teacher: (tile, value) => tile.setTeacher(textOf(value) ?? ''),
  set: (tile, value) => tile.setLine(textOf(value) ?? ''),
  // Only "no" closes the table to watchers; any other value opens it.
  observe: (tile, value) => {
    tile.observeClosed = value === 'no'
  },
  playmode: (tile, value) => tile.setPlaymode(textOf(value) ?? ''),
  bet: (tile, value) => tile.setBets({ bet: numberOf(value) ?? 0 }),
  fbet: (tile, value) => tile.setBets({ fbet: textOf(value) ?? '' }),
}

/** Records that a table may have for a while only. */
const PASSING = ['@watchers', 'teacher', 'set', 'observe', 'playmode', 'bet', 'fbet']

// Must stay last: defining the element wakes tiles already in the page, and their records need the
// two constants above.
customElements.define('ozu-tableitem', OzuTableItem)
