import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { phraseWith } from '../../base/text'
import { User } from '../../core/users/user'
import { recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { construct } from '../../runtime/kit/elements'
import type { TableFlags } from './brief'
import { trailingNumber } from './list-item'
import { readSeating, type SeatingHost } from './seating'
import { TableFace } from './table-face'
import { collectingTitle, withDemo } from './titles'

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

const DRAWN_SEATS = 4

/** The picture of a game table with its people, whoever places it and whatever it is drawn from. */
export class TableTile extends HTMLElement implements AskedTable, SeatingHost {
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

  gameItem: string | undefined
  module = ''
  code = ''
  color = ''
  tv = false
  freeKibi = false
  premium = false
  askCome = false
  video: TableFlags['video']
  /** Nobody may watch. */
  observeClosed = false
  /** The user plays here. */
  mine = false
  lastPlayers = ''
  /** Who sits where. */
  seating = readSeating('')

  /** A block of its own size: what changes in it costs its surroundings nothing. */
  protected readonly inside = construct('.inside')
  /** Who was signed in when the seats were drawn. */
  protected seatedFor: string | undefined
  protected parts: TableFace | undefined
  private gameTopic: Subscription | undefined
  /** The places that are to move. */
  private awaited: readonly string[] | undefined
  private link: HTMLAnchorElement | undefined

  get isbridge(): boolean {
    return this.code === 'RB'
  }

  connectedCallback(): void {
    if (this.inside.parentElement) return
    this.classList.add('table', 'loading')
    this.append(this.inside)
  }

  get tableID(): string {
    return this.dataset.id ?? ''
  }

  /** The table's number in its list. */
  get number(): number {
    return trailingNumber(this.tableID)
  }

  protected get face(): TableFace {
    return (this.parts ??= this.build())
  }

  private build(): TableFace {
    const face = new TableFace(this.inside, this.game)
    if (env.LOCALTEST || this.parentElement?.dataset.numbervisible === '1') face.setNumber(this.number)
    if (env.ROUTING) {
      this.link = construct('a[aria-label={Table}]', this)
      this.checkLink()
    } else {
      // Where a team gathers, the seats are the controls.
      this.role = this.collecting ? 'group' : 'button'
      if (!this.collecting) this.tabIndex = 0
      this.addEventListener('click', this.clicked, { capture: true })
      this.addEventListener('keydown', this.pressed)
    }
    return face
  }

  /** Draws the seats of a players record; without one, those of the last record anew. */
  setPlayers(text = this.lastPlayers): void {
    this.lastPlayers = text
    this.seatedFor = session.uid
    this.seating = readSeating(text, this)
    const { places, myplace, shown, users } = this.seating
    if (places > 0) this.setPlaces(places)
    this.face.seats.draw(shown, `${places} ${myplace}`)
    this.checkCaption()
    // A gathering team may be called by its first member, whose name can come later.
    const first = this.collecting && users[0]
    if (first) void User.whenloaded(first.id)?.then(() => this.checkCaption())
    this.checkWaiting()
  }

  protected setPlaces(count: number): void {
    this.dataset.places = String(count)
    this.classList.toggle('bigtable', count > DRAWN_SEATS)
  }

  setColor(group: string): void {
    this.color = group
    this.setAttribute('colorgroup', group)
  }

  // ---- The game behind the table

  /** Names the game; with `subscribe` the tile follows the game itself too. */
  setItem(item: string | undefined, subscribe = false): void {
    this.gameItem = item
    this.classList.toggle('clickable', !!item)
    this.checkLink()
    if (!subscribe || !item || this.gameTopic) return
    this.gameTopic = wsGate.subscribe(item, {
      players: value => this.setPlayers(textOf(value) ?? ''),
      game: value => {
        const { title, color } = recordOf(value)
        this.face.setTitle(withDemo(textOf(title) ?? ''))
        this.setColor(textOf(color) ?? '')
      },
      waiting: value => {
        this.awaited = (textOf(value) ?? JSON.stringify(value) ?? '').split(/\D+/)
        this.checkWaiting()
      },
    })
  }

  private checkWaiting(): void {
    if (this.awaited) this.classList.toggle('waiting', this.awaited.includes(String(this.seating.myplace)))
  }

  protected dropGame(): void {
    this.gameTopic?.release()
    this.gameTopic = undefined
  }

  setCaption(text: string): void {
    this.caption = text
    this.checkCaption()
  }

  checkCaption(): void {
    if (!this.collecting) return
    const { users, filled, places } = this.seating
    const name = this.caption || users[0]?.getShowName || this.title2 || phraseWith('Teamno', this.teamNumber ?? '')
    this.face.setTitle(collectingTitle(name, filled, places))
  }

  setImg(picture: string, origin?: string): void {
    this.face.setImage(picture, origin)
  }

  // ---- Opening the table

  /** Where the page does the routing, the tile is a link to its table. */
  protected checkLink(): void {
    if (!this.link) return
    const isOpen = this.gameItem && (!this.observeClosed || this.mine)
    this.link.hidden = !isOpen
    if (isOpen) this.link.href = `/g/${this.gameItem?.slice('game_'.length)}${this.freeKibi ? '#kibi=free' : ''}`
    else this.link.removeAttribute('href')
  }

  private readonly clicked = (event: MouseEvent): void => {
    event.stopPropagation()
    event.preventDefault()
    const button = (event.target as Element).closest('button')
    if (button && this.onsit) this.onsit({ target: this, place: button.dataset.place ?? '' })
    else Bus.fire('userasktable', this)
  }

  private readonly pressed = (event: KeyboardEvent): void => {
    if (event.target !== this || (event.key !== 'Enter' && event.key !== ' ')) return
    event.preventDefault()
    this.click()
  }
}
