/*
 * Joins the parts of one card area behind a single object: open cards live in `list`, the number
 * of closed ones in `backs`, and geometry in `placement`, `size` and `spots`. Hands come in
 * through `setStr`, `add` or a drop; the list takes over the cards, and the change is noted in
 * `changes`. Most getters read straight from the parts, so the holder itself keeps little state
 * beyond its seat's position and its options. `setStr` shows either open cards or a closed count
 * and empties the one before it sets the other.
 */
import { Bus } from '../../base/bus'
import { slot } from '../../base/slots'
import { construct, type ShownHooks, show } from '../../runtime/kit/elements'
import type { TargetElement } from '../../table/drag/marks'
import { type Card, OzuCard } from '../deck/card'
import { isClosedCount, SUIT_INDEX } from '../deck/code'
import type { CardHost, Orientation, SeatPosition } from '../deck/host'
import { type Pack, packOf } from '../deck/pack'
import { handsOf } from '../deck/size-inputs'
import { Backs } from './backs'
import { CardList, type Entry } from './card-list'
import { Changes } from './changes'
import { Checks } from './checks'
import { setAttribute } from './dress'
import { type FlightOptions, placeToCenter } from './flights'
import { connect } from './listeners'
import type { HolderOptions, TakeOptions } from './options'
import { nextSortType, shapeOf } from './order'
import { Placement } from './placement'
import { type Combination, pokerComb } from './poker-comb'
import { HolderSize } from './size'
import { handBounds, type Place, sizeWanted } from './size-rules'
import { type Spot, Spots } from './spots'

export type { HolderOptions, TakeOptions } from './options'

/** A holder's element, with the hooks that the drag input calls. */
export interface HolderElement extends TargetElement, ShownHooks {
  /**
   * Leads from the element back to its holder, for code that has only the element in hand.
   */
  cardHolder: Cardholder
  canDrop(card?: HTMLElement): boolean
  onDrop(card: HTMLElement, z?: number): void
}

/** The detail of the event "cardholder" on the play area. */
export interface HolderEvent {
  type: 'resize' | 'show'
  /**
   * `announce` always writes the holder's own seat here, whatever the caller passed.
   */
  plno?: number | undefined
  value?: boolean
}

/** Cards as a hand text, one element, or a list of elements and codes. */
export type GivenCards = string | Card | readonly (Entry | string)[] | null | undefined

/**
 * One area of cards on a table: a hand, a seat's card of the trick, the talon, a line of a battle. Its parts do the
 * work; this is what the table sees of them.
 */
export class Cardholder {
  /** A number for a hand, which is its seat; else a name: "2move", "talon". */
  readonly id: string
  /**
   * True when the id is digits only: "0" is a hand, "0move" and "0_1" are not.
   */
  readonly isHand: boolean
  /**
   * A shallow copy, so that setting an option here leaves the caller's object as it was.
   */
  readonly options: HolderOptions
  readonly holder: HolderElement
  readonly pack: Pack
  position: SeatPosition | undefined
  /**
   * Undefined until `onlayout` is called; until then the holder does not count as a side hand.
   */
  orientation: Orientation | undefined
  /** Hears the clicks on the held cards. */
  onclick: ((event: MouseEvent) => void) | undefined
  /**
   * Starts as the option of that name. `changedContent` calls it, while a plain `changed` does
   * not.
   */
  onchange: HolderOptions['onchange']

  readonly list: CardList
  /**
   * These parts are built before the constructor's body runs. At that moment `options`, `pack` and
   * `holder` are not set, so a part's own constructor may store its owner but not read those from
   * it.
   */
  readonly backs = new Backs(this)
  readonly changes = new Changes(this)
  readonly placement = new Placement(this)
  readonly size = new HolderSize(this)
  readonly spots = new Spots(this)
  readonly checks = new Checks(this)
  private caption: HTMLElement | undefined

  constructor(
    readonly table: CardHost,
    id: string | number,
    options: HolderOptions = {},
  ) {
    this.id = String(id)
    this.isHand = /^\d+$/.test(this.id)
    this.options = { ...options }
    this.onchange = options.onchange
    // The list reads `options.sortType` as it is built, so it has to come after the options are
    // set and cannot be a field initializer like the other parts.
    this.list = new CardList(this)
    this.pack = packOf(table)
    // An element given in the options is used as it is and gets the hooks added; otherwise a new
    // one is made.
    this.holder = Object.assign(options.holder ?? construct('.cardholder'), {
      cardHolder: this,
      // No limit, or 0, lets everything in. Cards are counted, not spots: with a limit of 3, two
      // cards and a gap still leave room for one.
      canDrop: () => !this.options.maxVisible || this.countVisible < this.options.maxVisible,
      onDrop: (card: HTMLElement, z?: number) => {
        // A card let go over the holder that already lists it changes nothing.
        if (!(card instanceof OzuCard) || this.has(card)) return
        this.appendone(card, { z, pos: 'fillspot' })
        this.changedContent('addone')
        this.changes.applyNow()
      },
    })
    const { className, classes = '' } = options
    // Classes are appended, so those of a given element stay. The holder starts out as "empty",
    // and `checkEmpty` takes that class away once there is something to show.
    this.holder.className += ` empty ${className ? `cardholder_${className}` : 'cardholder'} ${classes}`
    this.holder.dataset.cardholderid = this.id
    if (this.isHand && table.handCount) this.holder.dataset.maxcount = String(table.handCount)
    table.allCardHolders.add(this)
    // Comes last, so that listeners get a holder whose fields are all set.
    connect(this)
  }

  /** The key of the animation chain in which the cards move. */
  get game() {
    return this.table.game
  }
  get plno(): number | undefined {
    return this.options.plno
  }
  get isSide(): boolean {
    return this.orientation === 'side'
  }
  get isDomino(): boolean {
    return this.table.isdomino
  }
  get getDeck(): string {
    return this.pack.myDeck
  }

  // What it holds

  /** The held cards without the empty spots. */
  get cards(): Card[] {
    return this.list.cards
  }
  /** The codes joined, "-" for an empty spot; without open cards the closed count. */
  get str(): string {
    // Reading the text also writes it to `data-str`. A holder with sa, sq and a gap gives "sasq-",
    // one with twelve closed cards "12", and an empty one "0".
    const str = this.isOpened() ? this.list.entries.map(card => card?.str ?? '-').join('') : String(this.countClosed)
    setAttribute(this.holder, 'data-str', str)
    return str
  }
  get count(): number {
    // Empty spots count as entries here. The closed count is used only when the list has none.
    return this.list.entries.length || this.countClosed
  }
  get countClosed(): number {
    return this.backs.count
  }
  get countVisible(): number {
    return this.list.countVisible
  }
  get countSuits(): number {
    return shapeOf(this.cards).countSuits
  }
  get maxInSuit(): number {
    return shapeOf(this.cards).maxInSuit
  }
  get peak() {
    return this.list.peak
  }
  get isInvisible(): boolean {
    // True when there is nothing to see: no entries, and either no closed cards or a hand at a
    // table that hides closed hands.
    return !this.isOpened() && (!this.countClosed || (this.isHand && this.table.isClosedHandsInvisible))
  }
  get showsBacks(): boolean {
    // Face-down tiles are judged by their scale, where 0 means that they are not drawn; cards are
    // judged by `isInvisible`.
    return !this.isOpened() && this.countClosed > 0 && (this.isDomino ? this.backs.dominoScale > 0 : !this.isInvisible)
  }
  /** The hand lies open, and is more than the last cards of a closed one. */
  get openedInDeal(): boolean {
    // `peak.n` remembers the longest hand since the cards last came, so a hand of 13 played down
    // to one card still counts, while one that never had more than 2 does not.
    return this.isOpened() && this.peak.n > 2
  }

  getCards(): readonly Entry[] {
    // This is the live list, not a copy: a caller that changed it would bypass the ownership and
    // counts kept by `take` and `drop`.
    return this.list.entries
  }

  isOpened(moreThan = 0): boolean {
    // Empty spots count too; `isOpened(2)` asks for at least three entries.
    return this.list.entries.length > moreThan
  }

  countInSuit(suit: number | string): number {
    const index = typeof suit === 'number' ? suit : SUIT_INDEX.indexOf(suit)
    return this.cards.filter(card => card.suit === index).length
  }

  find(code: string): Card | undefined {
    return this.cards.find(card => card.str === code)
  }

  has(cards: Entry | readonly Entry[]): boolean {
    // A null asks whether there is an empty spot, and an empty list gives true.
    return [cards].flat().every(card => this.list.entries.includes(card))
  }

  /** Whether the holder shows this hand already. */
  isEqual(hand: string | undefined): boolean {
    if (!hand) return this.count === 0
    if (isClosedCount(hand)) return !this.isOpened() && this.countClosed === Number(hand)
    if (this.countClosed > 0) return false
    const cards = this.resolve(hand)
    // The order is left out of the comparison, since the holder may have sorted the cards that it
    // was given.
    return cards.length === this.list.entries.length && this.list.entries.every(entry => cards.includes(entry))
  }

  getPokerComb(): { comb: Combination; range: number } {
    // The list may still name cards that another holder has taken, until it is next tidied; they
    // must not count in the combination.
    const own = this.cards.filter(card => card.owner === this)
    // The range is that of the first entry, whatever the order. With no entry there, or an empty
    // spot, it is 2.
    return { comb: pokerComb(own), range: this.list.entries[0]?.range ?? 2 }
  }

  /** For error reports: the hand, and who has the cards that it lists in vain. */
  getDebugStr(): string {
    const strays = this.cards.filter(card => card.owner !== this).map(card => ` ${card.str}:${card.owner?.id}`)
    return this.str + (strays.join('') || ' OK')
  }

  // Changing it

  /**
   * Shows this hand: "7" for seven closed cards, else cards, which may end in "?12" for a pack of twelve beside them.
   * Gives the number of cards taken in, or false when an empty holder stays empty.
   */
  setStr(hand: GivenCards, onlyInvisible?: boolean, z?: number): number | false | undefined {
    if (typeof hand === 'string' && isClosedCount(hand)) {
      // Open cards are cleared first, but one closed count replaces another directly, so going
      // from 12 to 11 does not pass through an empty holder.
      if (this.isOpened()) this.clear()
      this.backs.setBadge(undefined)
      this.setClosed(Number(hand))
      // Unlike the path for open cards, this one calls `onchange`, even when the count is the same
      // as before.
      this.changedContent(`closed${hand}`)
      return undefined
    }
    if (!hand) {
      const wasEmpty = this.count === 0
      // An empty text is a plain wish to clear, whereas null or undefined on a holder with cards
      // is reported. The report quotes the present hand, so it has to come before `clear`.
      if (hand !== '' && !wasEmpty) this.reportMissingHand(hand)
      this.clear()
      return wasEmpty ? false : undefined
    }
    this.setClosed(0)
    // Splits only at a "?" with nothing but digits after it: "sakq?12" gives "sakq" and "12". For
    // "sakq?" the rest is an empty text, which shows the pack without a number; with no "?" the
    // rest is undefined and the pack is hidden.
    const [cards, rest] = typeof hand === 'string' ? hand.split(/\?(?=\d*$)/) : [hand]
    this.backs.setBadge(typeof rest === 'string' ? rest : undefined)
    const taken = this.list.replace(this.resolve(cards), { onlyInvisible, z })
    // The same cards as before: nothing was taken or dropped, so no layout is asked for.
    if (taken === undefined) return undefined
    // Taking and dropping cards note changes of their own; this adds one only if none is waiting
    // to be applied.
    if (!this.changes.isApplyPending) this.changed('setstr changed')
    if (taken) this.size.cancelCollapse()
    // A collapsed hand has a size of 0, so it asks for its size at once instead of leaving that to
    // the pending layout.
    if (taken && this.isHand && (this.sizeSet.w === 0 || this.sizeSet.h === 0)) this.askSize('refill')
    return taken
  }

  add(cards: GivenCards, options?: TakeOptions): void {
    // `onchange` is called once for the whole group, and not when no card was taken. `append`
    // alone leaves that call to its caller.
    if (this.append(cards, options)) this.changedContent('add')
  }

  append(cards: GivenCards, options?: TakeOptions): number {
    // The filter does the work as it goes: each card that is admitted is taken over at once, and
    // only those really taken are counted.
    return this.resolve(cards).filter(card => this.list.admits(card) && this.appendone(card, options)).length
  }

  appendone(card: Entry, options: TakeOptions = {}): 0 | 1 | false {
    // Goes straight to the list; the question whether the viewer's own hand may lose the card is
    // asked in `append`, not here.
    return this.list.take(card, options)
  }

  /** Gives a card up; one that is not listed was one of the closed cards. */
  remove(card: Card | null | undefined): void {
    if (!card) return
    // The list is asked first, because only a card that it does not name can stand for one of the
    // closed ones. With no closed cards left either, nothing happens.
    if (this.has(card)) {
      this.list.drop(card)
      this.changedContent(`removeCB:${card.str}`)
    } else if (this.countClosed > 0) {
      this.setClosed(this.countClosed - 1)
      this.changedContent(`removefromclosed ${card.str}`)
    }
  }

  clear(): void {
    // Comes before the check for an empty holder, since the pack's badge is not part of `count`
    // and has to go in any case.
    this.backs.setBadge(undefined)
    if (this.count === 0) return
    // While the cards stand on another element, the stored rectangle does not belong to this
    // holder, so it is forgotten along with the target.
    if (this.movedTo) this.voidRect()
    this.placement.movedTo = undefined
    this.size.maxSetWidth = 0
    this.list.clear()
    this.setClosed(0)
    // Only notes the change; `onchange` is not called.
    this.changed('clear')
  }

  setClosed(count: number): void {
    if (count === this.countClosed) return
    // The count is set before `draw`, which reads it to choose the picture.
    this.backs.count = count
    this.placement.realHandWidth = 0
    if (count) this.size.cancelCollapse()
    else this.voidRect()
    this.backs.draw()
    this.askSize('closed')
  }

  /** Sorts again; with a mode, by the next type of a cycle such as "range!poker!sort". */
  resort(mode?: string): void {
    const type = mode ? nextSortType(this.list.sortType, mode) : this.list.sortType
    // A cycle that leads back to the present type does nothing, while a call without a mode sorts
    // again in any case.
    if (mode && type === this.list.sortType) return
    this.list.sortType = type
    this.list.sortCards()
    this.changed('resort')
  }

  sortpoker(): void {
    // The type is passed for this one sort and not stored: with the option "always", the next tidy
    // sorts by `sortType` again.
    this.list.sortCards('poker')
  }

  changed(reason?: string): void {
    this.changes.note(reason)
  }

  changedContent(reason: string): void {
    this.changed(reason)
    this.onchange?.(this)
  }

  // How it looks

  addClass(name: string): void {
    for (const card of this.cards) card.classList.add(name)
  }

  show(): void {
    for (const card of this.cards) void show(card)
  }

  shadow(on = true): void {
    // Kept in the list as well, so that cards which come in later are greyed too.
    this.list.isShadowed = on
    for (const card of this.cards) card.style.filter = on ? 'grayscale(1)' : ''
  }

  /** A caption under the cards. */
  setSub(text: string): void {
    // The caption's element is made with the first text that is not empty. Later an empty text
    // just empties it.
    if (text) this.caption ??= construct('span.cardholder_sub', this.holder)
    this.caption?.replaceChildren(text)
  }

  toggleClass(name: string, on: boolean): void {
    // Without a real change of class, no new sizing is asked for.
    if (this.holder.classList.contains(name) === on) return
    this.holder.classList.toggle(name, on)
    Bus.delay(() => this.sizeControl('toggleclass'))
  }

  checkEmpty(): void {
    // Tiles with a scale of 0 are not drawn, so a holder with only such tiles is marked as empty.
    const hasBacks = this.countClosed > 0 && (!this.isDomino || this.backs.dominoScale > 0)
    this.holder.classList.toggle('empty', !this.isOpened() && !hasBacks)
  }

  announce(event: HolderEvent): void {
    this.table.playArea.dispatchEvent(new CustomEvent('cardholder', { detail: { ...event, plno: this.plno } }))
  }

  // Where its cards are

  get layoutPending(): boolean {
    return this.changes.isPending
  }
  get placedStale(): boolean {
    return this.placement.placedStale
  }
  get myRect() {
    return this.placement.myRect
  }
  get boundingRect() {
    return this.placement.boundingRect
  }
  get cardBody() {
    return this.placement.cardBody
  }
  get realHandWidth(): number {
    return this.placement.realHandWidth
  }
  get left(): number {
    return this.cardBody?.left ?? 0
  }
  get countLines(): number {
    return this.placement.countLines
  }
  get movedTo(): HTMLElement | undefined {
    return this.placement.movedTo
  }

  /** The table's layout gave the holder's seat this position. */
  onlayout(position: SeatPosition, orientation: Orientation): void {
    this.position = position
    // Set before the calls below: `draw` picks upright or lying backs by `isSide`, which reads the
    // orientation.
    this.orientation = orientation
    this.backs.draw()
    this.size.setMinWidth()
    this.size.reviseSizes()
    this.voidRect()
    this.changed('layout')
  }

  checkLayout(): void {
    // When the table names no position for the seat, the last known one stays.
    if (this.plno !== undefined) this.position = this.table.positionOf(this.plno) ?? this.position
  }

  /** The side hand across the table; only at bridge unless forced. */
  getFrontSide(force = false): Cardholder | undefined {
    if (!(force || this.table.isbridge) || this.plno === undefined || !this.isSide) return undefined
    return handsOf(this.table).find(hand => hand.isSide && hand.plno !== this.plno)
  }

  getRect() {
    return this.placement.getRect()
  }

  cardsRect() {
    return this.placement.cardsRect()
  }

  getCardWidth(): number {
    // Until a card width has been noted at placing, the pack's common width stands in.
    return this.placement.cardWidth || this.pack.unifiedWidth
  }

  voidRect(): void {
    this.placement.myRect = undefined
  }

  repaint(): void {
    this.askSize('repaint')
    this.changes.queuePut()
  }

  placeInstant(): void {
    // The next placing is made instant only when the size check reports true.
    if (this.sizeControl('instant')) this.changes.isInstant = true
  }

  forceMultiLine(on = true): void {
    if (on === this.size.isForcedMultiLine) return
    this.size.isForcedMultiLine = on
    this.changed('newoptions')
  }

  placeToCenter(cards: Card | Iterable<Card | null | undefined>, options: FlightOptions = {}): void {
    placeToCenter(this, cards instanceof OzuCard ? [cards] : cards, options)
  }

  /** The cards fly onto another element; "virtual": their next flight starts there. */
  moveTo(target: Cardholder | HTMLElement, mode?: 'virtual'): void {
    this.placement.movedTo = target instanceof Cardholder ? target.holder : target
    // The stored rectangle was measured for the former place, so it must go before the cards are
    // placed. With a mode the placing happens here and now; otherwise it waits for the noted
    // change.
    this.voidRect()
    if (mode) this.placement.placeCards({ mode }, 'virtual moveTo')
    else this.changed('moveto')
  }

  // Its size and its spot on the table

  get sizeSet() {
    return this.size.set
  }
  get sizeStale(): boolean {
    return this.size.isStale
  }
  get place(): Place | undefined {
    return this.size.place
  }
  get spot(): Spot | undefined {
    return this.spots.spot
  }
  get sideTop(): number | undefined {
    return this.spots.sideTop
  }
  get sideShift(): number {
    return this.spots.sideShift
  }

  wantSize(place?: Place) {
    return sizeWanted(this.size.query(place))
  }

  bounds(place?: Place) {
    return handBounds(this.size.query(place))
  }

  askSize(reason: string): boolean {
    return this.size.checkSize(reason)
  }

  setPlace(place: Place | null | undefined): boolean {
    return this.size.setPlace(place ?? undefined)
  }

  sizeControl(reason = 'sizecontrol'): boolean {
    return this.size.resizeCheck(reason)
  }

  gameResize(): void {
    // The second check runs only when the first one gives false.
    if (!this.askSize('gameresize')) this.sizeControl('gameresize')
  }

  setSpot(rect: Spot | null | undefined): boolean {
    return this.spots.setSpot(rect)
  }

  setSideTop(top: number | null | undefined): boolean {
    // A top is passed with a shift of 0, and null or undefined takes the top away.
    return this.spots.setSideTopShift(typeof top === 'number' ? Math.round(top) : undefined, 0)
  }

  setSideShift(shift: number): boolean {
    // The `|| 0` turns a NaN into 0, so a shift that could not be computed means no shift.
    return this.spots.setSideTopShift(undefined, Math.round(shift) || 0)
  }

  selfCheck(quiet?: boolean, force?: boolean): void {
    this.checks.selfCheck(quiet, force)
  }

  checkInvariants(): void {
    this.checks.checkInvariants()
  }

  private resolve(cards: GivenCards): Entry[] {
    const { prefix } = this.options
    if (typeof cards === 'string') return this.pack.getCards(cards, prefix)
    if (cards instanceof OzuCard) return [cards]
    // Codes in a list are looked up one by one with the holder's prefix. Elements and nulls pass
    // unchanged, so empty spots keep their place; a missing list gives no cards.
    return (cards ?? []).flatMap(each => (typeof each === 'string' ? this.pack.getCards([each], prefix) : [each]))
  }

  private reportMissingHand(hand: unknown): void {
    // Skips the message line, this method and `setStr`, and keeps the next three frames, which
    // name the callers. Where errors have no stack, the list is empty.
    const frames = new Error().stack?.split('\n').slice(3, 6) ?? []
    const callers = frames.map(frame => frame.trim()).join(' <- ')
    slot('bugReport')?.(`cardholder setstr: ${hand} on non-empty ${this.id} (${this.str}), clearing; at ${callers}`)
  }
}
