/*
 * Measures a holder's element, works out the size of its cards and sends each card to its spot in
 * the layer where the cards lie. `placeCards` leads the way: it takes the cached or a fresh
 * rectangle, sets the scale, and for an open holder lets `placeHeld` compute the body and the
 * spots, dress the cards and start their animations. What was placed is remembered, so that later
 * questions can tell whether the element has moved since and where the cards ought to be. The
 * order matters, because each step reads fields that the one before has set.
 */
import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import type { CardPosition } from '../../runtime/animation/card-move'
import { animate } from '../../runtime/animation/cards'
import { layoutStats } from '../../runtime/layout/layout'
import type { Card } from '../deck/card'
import type { CardHost } from '../deck/host'
import { pointerFine } from '../deck/media'
import type { Rect, Size } from '../layout/rects'
import { type BodyQuery, type CardBody, calcCardBody } from './card-body'
import { type CardSpot, placeLines } from './card-spots'
import type { Cardholder } from './cardholder'
import { dressCard } from './dress'
import { type Box, isSameRect, movedOnto, withEdges } from './rects'
import { rowStep } from './size-rules'

declare module '../../base/bus' {
  interface BusEvents {
    /** The hand below changed its width so much that holders beside it may have moved. */
    recheckcardholder: undefined
  }
}

type Manner = Pick<CardPosition, 'notransition' | 'mode'>
interface Point {
  left: number
  top: number
}

const WAVE_MS = 4000
/**
 * One function per table, so that every holder passes the very same one; the weak keys do not keep
 * a closed table alive.
 */
const idleCalls = new WeakMap<CardHost, () => void>()

/** Measures a holder's element and sends each of its cards to its place there. */
export class Placement {
  /** The element on the page; forgotten whenever it may have moved. */
  myRect: Box | undefined
  /**
   * The last rectangle measured away from the page's corner, before any shift to `movedTo`.
   */
  boundingRect: Rect | undefined
  /** The element's offset in the layer of the cards. */
  origin: Point = { left: 0, top: 0 }
  /**
   * Stays 0 until the element has been measured and there is a card to give the ratio; `placeHeld`
   * refuses to work with 0.
   */
  cardWidth = 0
  cardHeight = 0
  cardBody: CardBody | undefined
  /**
   * The width that the open hand takes up, 0 while it is closed.
   */
  realHandWidth = 0
  placedRect: Box | undefined
  placedAt = 0
  /**
   * While this is set, rectangles are carried over to that element, and the questions about stale
   * or covered places are not answered.
   */
  movedTo: HTMLElement | undefined

  /**
   * Undefined stands for the full size of the pack's cards.
   */
  private placeScale: number | undefined
  private placedOrigin: Point = { left: 0, top: 0 }
  /** What the cards cover inside the element, and for which hand and sizes that holds. */
  private cardsBox: { box: Box; n: number; stamp: string; element: Size } | undefined
  /**
   * The suits that have a row, in display order, including those held only by the hand opposite.
   * Undefined when there is no such pairing.
   */
  private rowSuits: number[] | undefined
  private edge = ''

  constructor(private readonly owner: Cardholder) {}

  /**
   * A fixed number wins over everything. A column or a domino holder has a row for each card and
   * at least one; otherwise there is a row for each suit.
   */
  get countLines(): number {
    const { options, size, isDomino, countSuits, cards } = this.owner
    if (options.lines) return options.lines
    if (!size.multiLine) return 1
    return size.column || isDomino ? Math.max(1, cards.length) : (this.rowSuits?.length ?? countSuits)
  }

  /** Whether the element has moved away from under its cards. */
  get placedStale(): boolean {
    const { holder } = this.owner
    if (!this.placedRect || this.movedTo || !this.owner.isOpened() || !holder.isConnected) return false
    const rect = holder.getBoundingClientRect()
    if (!rect.width || !rect.height) return false
    // Size and place in the window are compared first; the second test also catches a layer that
    // moved while the element stood still.
    return !isSameRect(rect, this.placedRect, 1) || this.hasShifted(rect)
  }

  /** Whether the element stands elsewhere in the cards' layer than at the last placement. */
  hasShifted(rect: Box): boolean {
    const { left, top } = this.offsetOf(rect)
    return Math.abs(left - this.placedOrigin.left) > 1 || Math.abs(top - this.placedOrigin.top) > 1
  }

  getRect(): Box {
    const { left, top, width, height } = this.owner.holder.getBoundingClientRect()
    const rect = { left, top, width, height }
    // An element that is not displayed measures as zeros at the corner. Such a rectangle must not
    // overwrite `boundingRect` or be carried over to `movedTo`.
    if (!left && !top) return rect
    this.boundingRect = withEdges(rect)
    const { movedTo } = this
    return movedTo ? movedOnto(rect, movedTo.getBoundingClientRect(), movedTo.dataset.position) : rect
  }

  checkRect(): Box {
    // A rectangle without width is not trusted as a cache, so a holder that was hidden is measured
    // again at the next call.
    if (this.myRect?.width) return this.myRect
    const rect = this.getRect()
    // `origin` and `myRect` have to come from the same measurement, or the cards would be sent to
    // an old offset.
    this.origin = this.offsetOf(rect)
    this.myRect = rect
    return rect
  }

  /** The part of the page that the placed cards cover, worked out without measuring them. */
  cardsRect(): (Rect & { n: number }) | undefined {
    const { holder } = this.owner
    // The stamp ties the box to the cards and the pack size it was computed for; after a change
    // there is no answer until the next placement.
    if (!this.cardsBox || this.movedTo || !holder.isConnected || this.cardsBox.stamp !== this.stamp) return undefined
    const { box, n, element } = this.cardsBox
    const rect = holder.getBoundingClientRect()
    if (Math.abs(rect.width - element.width) > 1 || Math.abs(rect.height - element.height) > 1) return undefined
    // The box is kept relative to the element, so it stays valid when the holder only moves: a box
    // at 10 in an element now at 200 gives 210.
    return { ...withEdges({ ...box, left: rect.left + box.left, top: rect.top + box.top }), n }
  }

  /** The scale option as a factor of the pack's card. */
  calcScale(): number {
    const { options, holder, pack } = this.owner
    const { scale = 1 } = options
    if (typeof scale === 'number') return scale
    const height =
      scale === 'half' ? (holder.parentElement?.clientHeight ?? 0) / 2 : this.myRect?.height || holder.clientHeight
    // An element 300 high with 2 lines and cards of 100 gives 300 / 2 / 100 = 1.5. A pack without
    // a height yet gives 1 instead of a division by zero.
    return pack.unifiedHeight ? height / (options.lines ?? 1) / pack.unifiedHeight : 1
  }

  /** Works out the size of the cards in this holder. */
  setScale(): void {
    const { options, pack, cards } = this.owner
    if (!this.myRect?.width) return
    this.owner.checkLayout()
    this.placeScale = options.scale === undefined ? this.scaleToFit(this.myRect) : this.calcScale()
    this.cardHeight = pack.unifiedHeight * (this.placeScale || 1)
    // Without cards the ratio is missing and the width becomes 0, which ends the placement of an
    // empty holder early.
    this.cardWidth = this.cardHeight * (cards[0]?.cardRatio ?? 0)
  }

  placeCards(manner: Manner, reason: string): void {
    const { owner } = this
    const { table, holder } = owner
    layoutStats.note('place', reason, table.game)
    if (owner.changes.mustWait || owner.options.waituntilready) {
      log(`cardholder ${owner.id}: not ready to place`)
      return
    }
    owner.list.tidy()
    // Must come before `checkRect`, so that the neighbours are measured before this holder writes
    // any styles.
    if (!this.myRect && !owner.isHand) this.measureNeighbours()
    const rect = this.checkRect()
    // A closed holder shows no cards of its own, so what was computed for an open hand is dropped.
    if (!owner.isOpened()) {
      this.cardBody = undefined
      this.realHandWidth = 0
      holder.style.setProperty('--shift', owner.countClosed && !owner.isInvisible ? '0px' : '50%')
    }
    if (!rect.height) return
    this.setScale()
    // If nothing could be placed, the width of the hand is not judged and the table is not told.
    if (owner.isOpened() && !this.placeHeld(rect, manner)) return
    this.checkBottomWidth()
    owner.spots.pinSideBoxes()
    tellIdle(table)
  }

  /** The places of a trick are filled together: measured one after the other, each would lay the table out anew. */
  private measureNeighbours(): void {
    const { holder, table } = this.owner
    for (const other of table.allCardHolders) {
      const isNeighbour = !other.isHand && other.holder.parentElement === holder.parentElement
      // Only those that still wait for their own placement are measured; the cached rectangle
      // serves them when their turn comes.
      if (isNeighbour && other.changes.isPending) other.placement.checkRect()
    }
  }

  checkBottomWidth(): void {
    const { isHand, position, holder, table } = this.owner
    if (!isHand || position !== 'bottom') return
    const isWide = this.realHandWidth > (holder.parentElement?.clientWidth ?? 0) / 2
    // The hands beside are rechecked only when the attribute changes, and 200 ms later, to let the
    // page take its new shape. In a parent 1000 wide, a hand of 520 is wide and one of 500 is not.
    if (table.setAttr('bottomwide', isWide)) table.scope.after(table.clock, 200, () => Bus.fire('recheckcardholder'))
  }

  private get stamp(): string {
    const { str, pack } = this.owner
    return [str, pack.unifiedWidth, pack.unifiedHeight].join()
  }

  private get gap(): number {
    const { isDomino, options } = this.owner
    if (isDomino) return 0
    // `true` gives 12 px for a card 80 wide; a number is taken as pixels, whatever the size of the
    // card.
    return options.suitsplit === true ? 0.15 * this.cardWidth : options.suitsplit || 0
  }

  private offsetOf(rect: Box): Point {
    const layer = (this.owner.options.cardsParent ?? this.owner.pack.layer).getBoundingClientRect()
    // Both rectangles are relative to the window, so scrolling cancels out of the difference.
    return { left: rect.left - layer.left, top: rect.top - layer.top }
  }

  /**
   * The first row needs a whole card and each further one only a row step; the 0.01 makes up for
   * rounding. In one row without gaps, 5 cards of 80 by 100 in an element of 300 by 90 get the
   * smaller of 0.9001 and 0.75. With a row for each suit only the height counts. Cards are never
   * enlarged: a scale of 1 or more becomes undefined.
   */
  private scaleToFit(rect: Box): number | undefined {
    const { size, pack, count, countSuits } = this.owner
    const rows = size.column ? Math.max(1, count) : size.multiLine ? 4 : 1
    const byHeight = (rect.height / (1 + (rows - 1) * rowStep(pack.myDeck)) + 0.01) / pack.unifiedHeight
    const room = rect.width - Math.max(0, countSuits - 1) * this.gap
    const scale = Math.min(byHeight, size.multiLine ? 1 : room / Math.max(1, count) / pack.unifiedWidth)
    return scale < 1 ? scale : undefined
  }

  private placeHeld(rect: Box, manner: Manner): boolean {
    const { owner } = this
    const { table, options, holder, cards, list } = owner
    this.placedAt = table.clock.now()
    if (!this.cardWidth || !rect.width) {
      log(`cardholder ${owner.id}: not measured`)
      return false
    }
    // Has to run before the query is built, because `countLines` reads `rowSuits`.
    this.checkFrontLine()
    const query = this.bodyQuery(rect)
    const body = calcCardBody(query)
    // The sum is finite only if all three numbers are, so one test covers them. With zeros in
    // their place the cards still land on the page.
    if (!Number.isFinite(body.sepWidth + body.sepSuitWidth + body.left)) {
      slot('bugReport')?.(`Sepwidth is NaN: cardholder ${owner.id} ${JSON.stringify(body)}`)
      Object.assign(body, { sepWidth: 0, sepSuitWidth: 0, left: 0 })
    }
    if (!body.height) return false
    this.cardBody = body
    this.realHandWidth = body.myWidth
    this.placedRect = { ...rect }
    // `checkRect` replaces `origin` with a new object and never alters the old one, so keeping the
    // reference is enough.
    this.placedOrigin = this.origin
    holder.onHide ??= () => owner.clear()
    holder.onShow ??= () => owner.changed('onshow')

    // Empty spots keep their index as null, since a spot refers back to the list by index.
    const suits = list.entries.map(card => card?.suit ?? null)
    const spots = placeLines(query, body, suits, query.rows && !query.column ? this.rowSuits : undefined)
    const placing = { query, body, cards, bySuit: list.sortType === 'suit', covered: options.covered }
    // Empty spots get no card here, yet they still count in the covered box and in its `n`.
    const placed = spots.flatMap(spot => {
      const card = list.entries[spot.index]
      return card ? [{ card, spot }] : []
    })
    // Sending a card off reads its style, so everything is written first.
    for (const { card, spot } of placed) {
      // Appending a card that is already there would move it to the end of its parent, so that is
      // avoided.
      if (options.cardsParent && card.parentElement !== options.cardsParent) options.cardsParent.append(card)
      dressCard(card, spot, placing)
    }
    for (const { card, spot } of placed) this.send(card, spot, body, manner)
    list.countVisible = list.entries.length
    const box = coveredBy(spots, query.box)
    // Domino tiles laid out in rows get no box, so `cardsRect` has no answer for them.
    this.cardsBox =
      query.isdomino && query.rows ? undefined : { box, n: spots.length, stamp: this.stamp, element: rect }
    if (query.side) holder.style.setProperty('--shift', `${body.top}px`)
    this.checkEdge(body)
    return true
  }

  private send(card: Card, spot: CardSpot, body: CardBody, manner: Manner): void {
    const { table, isHand, list } = this.owner
    const { dealWave, dealAt = 0 } = table.hooks
    const place = { left: this.origin.left + spot.x, top: this.origin.top + spot.y, scale: this.placeScale }
    if (manner.mode === 'virtual' && !card.isVisible) {
      // A hidden card would come up at its goal; one that waits unseen flies from here.
      animate.card(card, { ...place, ghost: true, notransition: true })
      return
    }
    // Describes how a card that is not yet seen comes up: later by 0.01 for each place in the
    // list, and from scale 0 when the cards overlap by more than about 5 % of their width. The
    // wave is for a fresh hand placed within WAVE_MS of the deal.
    const appear = {
      delay: 0.01 * spot.index,
      scale: body.sepWidth >= 0.95 * this.cardWidth ? undefined : 0,
      wave: dealWave && list.isFresh && isHand && table.clock.now() - dealAt < WAVE_MS,
    }
    // A card in view moves on from where it is; any other gets the `appear` settings.
    animate.card(card, { ...place, ...manner, appear: card.isVisible && card.onScreen ? undefined : appear })
  }

  private checkEdge({ left, myWidth, height }: CardBody): void {
    // Rounded numbers keep a shift of a fraction of a pixel from being announced as a new edge.
    const edge = [left, myWidth, height, this.countLines || 1].map(Math.round).join(':')
    if (this.owner.plno === undefined || edge === this.edge) return
    this.edge = edge
    this.owner.table.hooks.handEdgeChanged?.(this.owner)
  }

  /** Two open side hands of a bridge table show the same rows. */
  private checkFrontLine(): void {
    const { owner } = this
    const front = owner.table.handCount === 13 ? owner.getFrontSide() : undefined
    // Read before the field is cleared, to see below whether the number of rows has changed.
    const before = this.rowSuits?.length
    this.rowSuits = undefined
    if (!front?.isOpened()) return
    const order = owner.list.suitOrder
    // With spades, hearts and clubs here and spades and diamonds opposite, both hands get four
    // rows.
    const suits = new Set([...owner.cards, ...front.cards].map(card => card.suit))
    this.rowSuits = [...suits].sort((a, b) => (order[a] ?? 0) - (order[b] ?? 0))
    // The hand opposite was laid out with the old number of rows and must be placed again. An
    // unchanged number tells it nothing, which keeps the two from calling each other without end.
    if (before && before !== suits.size) front.changed('front')
  }

  private bodyQuery(element: Box): BodyQuery {
    const { owner } = this
    const { table, size, pack, options, position } = owner
    const card = { width: this.cardWidth, height: this.cardHeight }
    const isLying = table.isdomino && size.multiLine
    const box = isLying ? this.lyingTile() : card
    return {
      card,
      box,
      element,
      // Few holders need it, and reading it lays the page out.
      get parentHeight() {
        return owner.holder.parentElement?.clientHeight ?? 0
      },
      gap: this.gap,
      count: owner.count,
      countSuits: owner.countSuits,
      maxInSuit: owner.maxInSuit,
      countLines: this.countLines,
      lineHeight: table.newLayout ? box.height : card.height,
      rows: size.multiLine,
      column: size.column || isLying,
      align: options.align ?? (position === 'left' ? 'l' : position === 'right' ? 'r' : 'c'),
      position,
      side: owner.isSide,
      isHand: owner.isHand,
      deck: pack.myDeck,
      iscards: table.iscards,
      isbridge: table.isbridge,
      isdomino: table.isdomino,
      maxPlayers: table.maxPlayers,
      newLayout: table.newLayout,
      pointerFine: pointerFine(),
      hasSideRoom: pack.sideRoom > 0,
      options,
    }
  }

  private lyingTile(): Size {
    const { table, pack, size } = this.owner
    if (table.newLayout) {
      const width = pack.unifiedHeight * size.sideBoneK
      // With a height of 100 and a factor of 0.8 the tile is 80 by 40.
      return { width, height: width / 2 }
    }
    const scale = this.placeScale ?? 1
    const { rotatedSize } = pack
    // Without a rotated size from the pack, the upright card is simply turned by swapping its
    // sides.
    if (!rotatedSize) return { width: this.cardHeight, height: this.cardWidth }
    return { width: rotatedSize.width * scale, height: rotatedSize.height * scale }
  }
}

/**
 * Needs at least one spot, as the minimum of an empty list is Infinity. The clipped part does not
 * count: a card at 100, 80 wide with 30 clipped, ends at 150.
 */
function coveredBy(spots: readonly CardSpot[], box: Size): Box {
  const left = Math.min(...spots.map(({ x }) => x))
  const top = Math.min(...spots.map(({ y }) => y))
  const right = Math.max(...spots.map(({ x, clipped }) => x + box.width - clipped))
  return { left, top, width: right - left, height: Math.max(...spots.map(({ y }) => y)) + box.height - top }
}

/** However many holders of a table place their cards, the table hears of it once. */
function tellIdle(table: CardHost): void {
  let call = idleCalls.get(table)
  if (!call) {
    call = () => {
      // The call runs later, and the table may have been closed by then.
      if (!table.scope.ended) table.holdersIdle()
    }
    idleCalls.set(table, call)
  }
  Bus.delay(call)
}
