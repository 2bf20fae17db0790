import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { User } from '../../core/users'
import { wsGate } from '../../gate/hub'
import { mapOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { flagsOf, parseBrief, type TableFlags } from './brief'
import { moduleByCode, preloadGameModule } from './game-kinds'
import { type ListItem, trailingNumber } from './list-item'
import { readSeating, type Seating, type SeatingHost } from './seating'
import { showsNumbers, TableFace } from './table-face'
import { TeacherCard } from './teacher-card'
import { collectingTitle, readTitle, withDemo } from './titles'

/** What whoever opens tables reads of the tile that was clicked. */
export interface AskedTable extends TableFlags {
  /** "game_101" */
  readonly gameItem: string | undefined
  /** The module that plays the game; empty when unknown. */
  readonly module: string
  readonly isbridge: boolean
}

declare module '../../base/bus' {
  interface BusEvents {
    /** The user wants to see this table. */
    userasktable: AskedTable
  }
}
declare module '../../runtime/loader' {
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
const DRAWN_SEATS = 4

/**
 * The tile of one game table, drawn from the table's topic:
 * <ozu-tableitem data-id="9_101" data-topic="gbrief_101"></ozu-tableitem>. A click asks for the table.
 */
export class OzuTableItem extends HTMLElement implements ListItem, AskedTable, SeatingHost {
  static readonly observedAttributes = ['data-brief', 'data-topic', 'data-paused']

  // What a host may set before the first records arrive.
  onsit?: SeatingHost['onsit']
  emptynames?: SeatingHost['emptynames']
  nordup?: boolean
  game?: string
  /** The caption counts the people who have come. */
  collecting?: boolean
  caption?: string
  title2?: string
  teamNumber?: number

  listId?: string
  sortKey?: number
  sortIndex?: number
  sortBias = 0
  resolved: boolean | undefined

  gameItem: string | undefined
  brief = ''
  code = ''
  module = ''
  color = ''
  tv = false
  freeKibi = false
  premium = false
  askCome = false
  video: TableFlags['video']
  bet = 0
  fbet = ''
  watchers = 0
  /** Nobody may watch. */
  observeClosed = false
  /** The user plays here. */
  mine = false
  marked = false
  anonymous = false
  lastPlayers = ''

  private seating: Seating = readSeating('')
  private topic: Subscription | undefined
  private gameTopic: Subscription | undefined
  private parts: TableFace | undefined
  private card: TeacherCard | undefined
  private link: HTMLAnchorElement | undefined

  get isbridge(): boolean {
    return this.code === 'RB'
  }
  get places(): number {
    return this.seating.places
  }
  get filled(): number {
    return this.seating.filled
  }
  get myplace(): number | undefined {
    return this.seating.myplace
  }
  get cansit(): number | undefined {
    return this.seating.cansit
  }
  get users(): readonly (User | undefined)[] {
    return this.seating.users
  }
  get reserv(): readonly boolean[] {
    return this.seating.reserv
  }
  get tableID(): string {
    return this.listId ?? this.dataset.id ?? ''
  }
  get number(): number {
    return trailingNumber(this.tableID)
  }

  // ---- Life in the page

  connectedCallback(): void {
    this.classList.add('table')
    if (!this.parts) this.classList.add('loading')
    this.follow()
  }

  /** A tile that only moves to another place keeps its subscription. */
  disconnectedCallback(): void {
    queueMicrotask(() => this.isConnected || this.drop())
  }

  attributeChangedCallback(name: string, _: string | null, value: string | null): void {
    if (name !== 'data-brief') this.follow()
    else this.takeOrder(parseBrief(value)?.o)
  }

  private follow(): void {
    const { topic, paused } = this.dataset
    if (!this.isConnected || !topic || paused !== undefined) {
      this.drop()
      return
    }
    if (this.topic?.topic === topic) return
    this.drop()
    this.setWatchers(0)
    this.topic = wsGate.subscribe(topic, (value, record, { type }) => {
      if (type === 'done') this.end(value)
      else if (record) this.take(record, value)
    })
    this.dataset.subscribed = topic
    if (topic.startsWith('gbrief_')) this.setItem(`game_${topic.slice('gbrief_'.length)}`)
  }

  private drop(): void {
    this.topic?.release()
    this.gameTopic?.release()
    this.topic = this.gameTopic = undefined
    delete this.dataset.subscribed
    delete this.dataset.answered
  }

  // ---- Records

  private take(record: string, value: unknown): void {
    this.dataset.answered = '1'
    if (Object.hasOwn(RECORDS, record)) RECORDS[record]!(this, value)
    const mine = session.isPlaying(this.gameItem ?? this.tableID)
    if (mine === this.mine) return
    this.mine = mine
    this.checkLink()
  }

  private end(event: unknown): void {
    log(`tableitem: ${this.tableID} topic gone (${event}) — resolving dead`)
    this.classList.remove('loading')
    this.resolve(false)
  }

  private resolve(alive: boolean): void {
    if (this.resolved === alive) return
    this.resolved = alive
    this.dispatchEvent(new CustomEvent('itemresolved', { detail: { alive }, bubbles: true }))
  }

  private takeOrder(order: string | undefined): void {
    if (order) this.sortKey = Number(order) + this.sortBias
  }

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
    if (brief.n) {
      this.dataset.places = brief.n
      this.classList.toggle('bigtable', Number(brief.n) > DRAWN_SEATS)
    }
    if (brief.c) this.setColor(brief.c)
    this.code = brief.t ?? ''
    const module = moduleByCode(this.code)
    this.dataset.module = module
    this.module = this.code ? module : 'cards'
    preloadGameModule(this.module)
    const flags = flagsOf(brief)
    Object.assign(this, flags)
    this.classList.toggle('unknown', !this.module)
    this.classList.toggle('tv', this.tv)
    this.face.setKind(module)
    this.face.setFlags(flags)
    this.face.setPicture(brief.i)
    this.checkLink()
    this.resolve(true)
  }

  setColor(group: string): void {
    this.color = group
    this.setAttribute('colorgroup', group)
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

  setBet(): void {
    this.face.setBet(this.fbet || (this.bet ? String(this.bet) : ''))
  }

  /** Draws the seats of a players record; without one, those of the last record anew. */
  setPlayers(text = this.lastPlayers): void {
    this.lastPlayers = text
    this.seating = readSeating(text, this)
    const { places, myplace, shown } = this.seating
    this.classList.toggle('bigtable', places > DRAWN_SEATS)
    this.face.seats.draw(shown, `${places} ${myplace}`)
    this.checkCaption()
  }

  setWatchers(count: number): void {
    if (count === this.watchers) return
    this.watchers = count
    this.face.setWatchers(count)
    this.card?.setPupils(count - 1)
  }

  setPlaymode(mode: string): void {
    this.dataset.playmode = mode
    const bias = mode === 'robots' ? ROBOTS_LAST : 0
    this.face.setRobots(bias > 0)
    if (bias === this.sortBias) return
    this.sortKey = (this.sortKey ?? 0) + bias - this.sortBias
    this.sortBias = bias
    this.dispatchEvent(new Event('itemresort', { bubbles: true }))
  }

  setTeacher(id: string): void {
    if (!id && !this.card) return
    if (!this.card) {
      this.card = new TeacherCard()
      this.append(this.card.element)
      this.card.setPupils(this.watchers - 1)
    }
    this.classList.toggle('withteacher', !!id)
    this.face.hide(!!id)
    if (id) {
      this.parentElement?.style.setProperty('--list-item-size', '9em')
      void this.card.setTeacher(id)
    }
  }

  setLine(text: string): void {
    this.card?.setLine(text)
  }

  // ---- The game behind the table

  setItem(item: string | undefined, subscribe = false): void {
    if (item !== this.gameItem) {
      this.gameItem = item
      this.classList.toggle('clickable', !!item)
    }
    if (subscribe && item && !this.gameTopic) {
      this.gameTopic = wsGate.subscribe(item, {
        players: value => this.setPlayers(textOf(value) ?? ''),
        game: value => {
          const { title, color } = recordOf(value)
          this.face.setTitle(withDemo(textOf(title) ?? ''))
          this.setColor(textOf(color) ?? '')
        },
        waiting: value => {
          const places = (textOf(value) ?? JSON.stringify(value) ?? '').split(/\D+/)
          this.classList.toggle('waiting', this.myplace !== undefined && places.includes(String(this.myplace)))
        },
      })
    }
    this.checkLink()
  }

  setCaption(text: string): void {
    this.caption = text
    this.checkCaption()
  }

  checkCaption(): void {
    if (!this.collecting) return
    const first = env.VIZIDOVOVADI ? undefined : this.users[0]?.getShowName
    const name = this.caption || first || this.title2 || `{Team} ${this.teamNumber ?? ''}`
    this.face.setTitle(collectingTitle(name, this.filled, this.places))
  }

  setImg(picture: string, origin?: string): void {
    this.face.setImage(picture, origin)
  }

  /** Where the page does the routing, the tile is a link to its table. */
  private checkLink(): void {
    if (!this.link) return
    const isOpen = this.gameItem && (!this.observeClosed || this.mine)
    this.link.hidden = !isOpen
    if (isOpen) this.link.href = `/g/${this.gameItem?.slice('game_'.length)}${this.freeKibi ? '#kibi=free' : ''}`
    else this.link.removeAttribute('href')
  }

  private get face(): TableFace {
    return (this.parts ??= this.build())
  }

  /** Tiles that were never near the screen stay empty. */
  private build(): TableFace {
    const face = new TableFace(this, this.game)
    if (showsNumbers(this)) face.setNumber(this.number)
    if (env.ROUTING) {
      this.link = document.createElement('a')
      this.link.className = 'tablelink'
      this.append(this.link)
    } else {
      this.tabIndex = 0
      this.setAttribute('role', 'button')
      this.addEventListener('click', this.clicked, { capture: true })
      this.addEventListener('keydown', event => {
        if (event.target === this && (event.key === 'Enter' || event.key === ' ')) {
          event.preventDefault()
          this.click()
        }
      })
    }
    return face
  }

  private readonly clicked = (event: MouseEvent): void => {
    event.stopPropagation()
    event.preventDefault()
    const button = (event.target as Element).closest('button')
    if (button && this.onsit) this.onsit({ target: this, place: button.dataset.place ?? '' })
    else Bus.fire('userasktable', this)
  }
}

const RECORDS: Readonly<Record<string, (tile: OzuTableItem, value: unknown) => void>> = {
  title: (tile, value) => tile.setTitle(textOf(value) ?? ''),
  brief: (tile, value) => tile.setBrief(textOf(value) ?? ''),
  players: (tile, value) => tile.setPlayers(textOf(value) ?? ''),
  gameitem: (tile, value) => tile.setItem(textOf(value) || undefined),
  '@watchers': (tile, value) =>
    tile.setWatchers(numberOf(value) ?? (mapOf(value).size || Object.keys(recordOf(value)).length)),
  teacher: (tile, value) => tile.setTeacher(textOf(value) ?? ''),
  set: (tile, value) => tile.setLine(textOf(value) ?? ''),
  observe: (tile, value) => {
    tile.observeClosed = value === 'no'
  },
  playmode: (tile, value) => tile.setPlaymode(textOf(value) ?? ''),
  bet: (tile, value) => {
    tile.bet = numberOf(value) ?? 0
    tile.setBet()
  },
  fbet: (tile, value) => {
    tile.fbet = textOf(value) ?? ''
    tile.setBet()
  },
}

customElements.define('ozu-tableitem', OzuTableItem)
