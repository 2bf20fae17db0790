/*
 * Keeps the calls of a deal in `calls` and draws them as cells of a grid. `parse` takes an auction
 * text and either adds to what is there or starts over through `clear`; `read` makes a cell for a
 * new call, and in the centred kind `checkShow` passes the last calls to the seats. That kind
 * leaves showing, hiding and placing to `Center`, while the little one is installed in the game's
 * panels and has an icon. `calls` and `cells` are replaced together, because clicks and notes find
 * a call by its number.
 */
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { readText } from '../../gate/read'
import { type Content, setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct, hide, html, show } from '../../runtime/kit/elements'
import { cssInject, dress } from '../../runtime/styles'
import { puff } from '../../table/effects/motion'
import type { CenterAuction, ExtensionOptions } from '../../table/extensions'
import type { Game } from '../../table/game'
import { markHandled } from '../../table/handled'
import { readRaw } from '../../table/records'
import { Calls, columnOf } from './calls'
import { Center } from './center'
import { Explanations } from './explanations'
import { splitNote } from './notes'

const BRIDGE_HEADINGS = ['←', '↑', '→', '↓']
/**
 * Looked up by the number of columns, then by seat: with three columns seat 0 is `S`.
 */
const SEAT_LETTERS = ['', 'N', 'NS', 'SWE', 'NESW']
const PREVIEW_MS = 5000

/** The auction of the deal as a grid with a column for each seat: a little panel, or in the middle of the table. */
export default class AuctionView implements CenterAuction {
  readonly records = { auctionpreview: readRaw }
  readonly holder = construct('.auction', event => this.clickMe(event))
  private readonly caption = construct('.auction_caption.hideempty', this.holder)
  readonly auctionTable = construct('.auction_table', this.holder)
  readonly icon: HTMLElement | undefined
  readonly explanations: Explanations
  /** The centred kind only. */
  readonly center: Center | undefined
  readonly parts: object[]
  calls = new Calls(4)
  /** The cells of the calls in their order, and perhaps a question mark after them. */
  cells: HTMLElement[] = []
  private headings: HTMLElement[] = []

  constructor(
    readonly game: Game,
    { type = 'little' }: Pick<ExtensionOptions, 'type'> = {},
  ) {
    this.explanations = new Explanations(this)
    this.center = type === 'center' ? new Center(this) : undefined
    this.parts = this.center ? [this.explanations, this.center] : [this.explanations]
    // `clear` looks at `center`, so it comes after that is set.
    this.clear()
    if (!this.center) {
      this.icon = html(
        markup`<button class="auction_icon" title="{Auction}" aria-label="{Auction}">${icon('gavel')}</button>`,
      )
      game.panels.installLittle('auction', this, true)
    }
    dress(this.holder, 'auction')
    void cssInject('auction').then(() => !game.DONE && this.checkShow())
    game.attachObject(this, `auction_${type}`)
  }

  get isEmpty(): boolean {
    return this.calls.allBids.length === 0
  }

  /**
   * Three passes at the end finish an auction. At bridge the first three calls may be passes and
   * the fourth seat still has its turn, so four cells are needed. A question mark at the end is no
   * pass.
   */
  get isdone(): boolean {
    const { cells, game } = this
    return cells.length >= (game.info.isbridge ? 4 : 3) && cells.slice(-3).every(cell => cell.dataset.code === 'pass')
  }

  parse(value: unknown): void {
    const text = readText(value)
    // After `3s1,pass,` the text `3s1,pass,h2,` goes on in the same grid; a text that contradicts
    // it, or an empty one, starts afresh.
    if (!text || !this.calls.isContinuedBy(text)) this.clear()
    if (text) this.read(text)
    this.checkShow()
    // The tray falls back on these calls when they are ahead of its own record, so it has to look
    // again.
    this.center?.tray?.read()
  }

  clear(): void {
    const columns = this.game.seats.maxPlayers || 4
    this.calls = new Calls(columns)
    this.cells = []
    this.headings = Array.from({ length: columns }, () => construct('.side'))
    // A choice made by hand does not outlast the auction it was made for.
    if (this.center) this.center.manualVisible = undefined
    this.holder.dataset.tabempty = '1'
    for (const element of [this.holder, this.auctionTable]) element.setAttribute('columns', String(columns))
    this.auctionTable.style.setProperty('--columns', String(columns))
    this.auctionTable.replaceChildren(...this.headings, construct('hr'))
    this.onlayout()
  }

  /** Marks the place of the call that is still to come. An auction without calls does not know who begins. */
  addQuestion(seat = this.calls.bidPlr): void {
    const cell = this.nextCell(seat)
    cell.dataset.code = cell.textContent = '?'
    this.checkShow()
  }

  removeQuestion(): void {
    if (this.question) this.cells.pop()?.remove()
    this.checkShow()
  }

  showCaption(text?: Content | false): void {
    setContent(this.caption, text || '')
  }

  show(on = true, ms?: number): void {
    if (!on) return void this.hide()
    if (this.center) this.center.show(ms)
    else void show(this.holder)
    this.game.idle(this.scrollToEnd)
  }

  hide(): void {
    if (this.center) this.center.hide()
    else void hide(this.holder)
  }

  checkShow(): void {
    const { lastBids, bidPlr } = this.calls
    // The seat that is to call gets an empty text, so its earlier call goes: after `0s6,pass,c6,`
    // the seats say nothing, `pass` and `c6`.
    if (this.center) this.game.seats.showCalls(lastBids.map((last, seat) => (seat === bidPlr ? '' : last?.bid)))
    if (!this.holder.hidden) this.center?.checkShow()
  }

  checkPosition(): void {
    this.center?.checkPosition()
  }

  toggleShow(on?: boolean): void {
    this.center?.toggleShow(on)
  }

  trayClick(): void {
    this.center?.toggleTray()
  }

  contractClick(): void {
    if (this.isEmpty) return
    const tabs = this.holder.closest<HTMLElement & { selectChild?(page: Element): void }>('ozu-tabs')
    if (this.center?.tray) this.center.isTray = true
    // Outside of tabs the auction is shown or hidden where it is; within them its page is brought
    // to the front.
    if (!tabs?.selectChild) return void this.toggleShow()
    tabs.selectChild(this.holder)
    puff(this.holder)
  }

  /** From a seat's bubble, or from the tray. */
  bidClick({ bidno, plno, code }: { bidno?: number; plno?: number; code?: string | undefined }): void {
    const { game, calls } = this
    // The number of the call goes before the seat, for which its last call is taken; -1 finds
    // nothing in either list.
    const entry = calls.allBids[bidno ?? -1] ?? calls.lastBids[plno ?? -1]
    // A click whose code no longer matches the calls is logged and opens nothing.
    if (entry && code && code !== entry.bid) log(`auction: clicked ${code}, but the bid is ${entry.bid}`)
    else if (entry && game.info.isbridge) this.explanations.showExplain(entry.index)
    else if (plno === game.contracts.contract?.declarer) this.toggleShow()
  }

  setLastBidExplain(seat: number, force?: boolean): void {
    this.explanations.setLastBidExplain(seat, force)
  }

  route_auctionpreview(value: unknown): void {
    if (value !== undefined && this.center) this.show(true, PREVIEW_MS)
  }

  ondealend(): void {
    if (this.center) this.center.manualVisible = undefined
  }

  /** The number of seats may be told after the auction. */
  route_game(): void {
    // `clear` puts a new `Calls` in place, so the texts are taken from the old one first and then
    // read again with the new number of columns.
    const { columns, texts } = this.calls
    if (columns === (this.game.seats.maxPlayers || columns)) return void this.onlayout()
    this.clear()
    for (const text of texts) this.parse(text)
  }

  watch_dealinfo(): void {
    this.onlayout()
  }

  onlayout(): void {
    const { view, info } = this.game
    const { columns } = this.calls
    for (const [at, heading] of this.headings.entries()) {
      // Outside bridge the first column is the viewer's own seat: with the viewer at 2 of three,
      // the headings stand for seats 2, 0 and 1. At bridge the arrows are fixed, and the viewer's
      // column is the last.
      const seat = (view.getpov + at) % columns
      const letter = SEAT_LETTERS[columns]?.[seat] ?? String((seat + 1) % 10)
      heading.textContent = info.isbridge ? (BRIDGE_HEADINGS[at] ?? '') : view.arrowSymbol(seat) || letter
      heading.classList.toggle('vulnerable', !info.isbridge && info.getVuln.includes(String(seat)))
    }
    for (const cell of this.cells) this.putInColumn(cell)
  }

  private get question(): HTMLElement | undefined {
    const last = this.cells.at(-1)
    return last?.dataset.code === '?' ? last : undefined
  }

  private read(text: string): void {
    const { game, calls } = this
    const roundsBefore = calls.rounds
    delete this.holder.dataset.tabempty
    for (const { index, plno, bid } of calls.read(text)) {
      const cell = this.nextCell(plno)
      cell.dataset.bidno = String(index)
      game.contracts.setContract(cell, bid, 'compact')
    }
    // True just when this text brings the second round, so a player's panel is asked to show wide
    // once in an auction and can be closed again after that.
    if (roundsBefore < 2 && calls.rounds >= 2 && game.seats.isPlayer) game.panels.littleShowWide('auction')
    game.idle(this.scrollToEnd)
    this.explanations.checkBiddingExplain()
  }

  /**
   * A waiting question mark becomes the cell of the call, so no extra cell is left in the grid.
   */
  private nextCell(seat: number): HTMLElement {
    let cell = this.question
    if (!cell) this.cells.push((cell = construct('.call.suitcode', this.auctionTable)))
    cell.dataset.plno = String(seat)
    this.putInColumn(cell)
    return cell
  }

  private putInColumn(cell: HTMLElement): void {
    const { view, info } = this.game
    cell.style.gridColumn = String(columnOf(Number(cell.dataset.plno), view.getpov, this.calls.columns, info.isbridge))
  }

  /**
   * An arrow function in a field, so `game.idle` can call it without losing `this`.
   */
  private readonly scrollToEnd = (): void => {
    this.holder.scrollTop = this.holder.scrollHeight
  }

  /** A press on a puzzle's auction begins the play, and opens no window over the cards that explains nothing. */
  beginsPlay(event: MouseEvent, bidno: number): boolean {
    const { text } = splitNote(this.calls.allBids[bidno]?.explanation)
    // The puzzle hears of the press even if the call has a note; the answer is then false, so the
    // click goes on and the note can open as well.
    return this.game.solo?.auctionClick?.(event) === true && !text
  }

  private clickMe(event: MouseEvent): void {
    const { game } = this
    const target = event.target as Element
    markHandled(event)
    const bidno = target.closest<HTMLElement>('[data-bidno]')?.dataset.bidno
    if (this.beginsPlay(event, Number(bidno))) return
    // If `showExplain` reports that nothing was opened, the click goes on to show or hide the
    // auction.
    if (bidno && this.explanations.showExplain(Number(bidno))) return
    if (game.info.isbridge && target.closest('.side')) this.trayClick()
    else if (this.center) this.toggleShow()
    else game.panels.littleHideIfShowed('auction')
  }
}
