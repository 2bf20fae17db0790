/*
 * Measures the table's drawing area and its seat boxes, has planSeating choose a seating from
 * them, and writes that out as classes, CSS variables and seat positions. Records, resizes, card
 * size changes and the seat mode do not place anything themselves but send a request through the
 * game's watcher; layoutStep and layoutRequest are the two ways back into layout. Inside a step
 * the area is measured afresh, outside it the last observed size is used. The positions stay in
 * layoutPos, which the dealer button and the board's shift read, so it is filled before they are
 * placed. The panel is revealed once layouts have been quiet for a moment, or when patience runs
 * out.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { layoutPass, layoutStats } from '../../runtime/layout/layout'
import type { Game } from '../../table/game'
import { packOf } from '../deck/pack'
import type { Box } from '../holder/rects'
import type { Poker } from './poker'
import { MOST_SEATS, type PokerRoutes } from './records'
import type { SeatBox } from './seat-box'
import { hasSeatedModel, planSeating, type Seating, type SeatPlace } from './seating'

declare module '../../table/watcher' {
  interface TableEvents {
    /** The seats of a poker table have been placed; true inside a step of the layout pass. */
    seatsplaced: boolean
  }
}

/**
 * Each layout starts this wait again if the pack has a card height, so a burst of layouts shows
 * the table 120 ms after the last one.
 */
const QUIET_MS = 120
const PATIENCE_MS = 1500
/** Under this width a seat has no room for its face beside the name. */
const SLIM_BOX = 128
/**
 * A view that is not narrow and is less than this many pixels high gets the class "low", which
 * keeps "slim" off.
 */
const LOW_AREA = 420

/**
 * Holds one listener per element, so observing an element again replaces its listener. The keys
 * are weak and do not keep a removed box alive.
 */
const listeners = new WeakMap<Element, (entry: ResizeObserverEntry) => void>()
let observer: ResizeObserver | undefined

/**
 * All elements share a single observer, made at the first call. An observer also reports a
 * rendered element soon after it is added, which is how `observed` gets its first size without a
 * resize.
 */
function observe(element: Element, listener: (entry: ResizeObserverEntry) => void): End {
  observer ??= new ResizeObserver(entries => {
    for (const entry of entries) listeners.get(entry.target)?.(entry)
  })
  listeners.set(element, listener)
  observer.observe(element)
  return () => observer?.unobserve(element)
}

/**
 * A value of undefined removes the property, so whatever the style sheets say applies again; a
 * number is written in pixels, 300 as "300px".
 */
function setPixels({ style }: HTMLElement, values: Readonly<Record<string, number | undefined>>): void {
  for (const [name, value] of Object.entries(values)) style.setProperty(name, value === undefined ? null : `${value}px`)
}

/** Places the table, the seats around it and the dealer button, and shows them when they stand. */
export class PokerLayout implements PokerRoutes {
  readonly game: Game
  readonly buttonElement = construct('.poker-dealer.display_none[translate=no] D')
  seating: Seating | undefined
  /** "all": a watcher is choosing a seat. */
  seatMode: 'all' | '' = ''
  /** People at the last request. */
  realPlayers = 0
  private layoutPos = new Map<number, SeatPlace>()
  /**
   * While it is -1 no seat matches in layoutPos, so the button stays hidden.
   */
  private button = -1
  private isOmaha = false
  /**
   * The area's size as last reported, for layouts outside a step, which therefore need no
   * measuring of their own.
   */
  private observed: { width: number; height: number } | undefined
  private sizeKey = ''
  /**
   * Height of the tallest taken box seen at the present area size. It grows until that size
   * changes, so a box that shrinks for a moment does not move the seats.
   */
  private tallestBox = 0
  /**
   * The box height that the last layout planned with, undefined before the first.
   */
  private layoutBoxHeight: number | undefined
  private inLayoutStep = false
  private stopQuiet: End | undefined

  constructor(private readonly poker: Poker) {
    this.game = poker.game
  }

  start(): void {
    const { viewPanel, seats, table } = this.poker
    const { scope, clock } = this.game
    layoutPass.attach(this)
    scope.add(observe(viewPanel, entry => this.onResize(entry)))
    for (const seat of seats.boxes) scope.add(observe(seat.box, entry => this.onBoxResize(seat, entry)))
    packOf(table).addResizeUnified(() => this.requestLayout('cardsize'))
    // Shows the table even if no layout has succeeded or the pack still has no card height.
    scope.after(clock, PATIENCE_MS, () => this.reveal('timeout'))
    this.requestLayout('show')
  }

  requestLayout(reason: string): void {
    this.game.watcher.call('layout:request', reason)
  }

  /**
   * Tells the caller whether the new pass took the request; on false the caller has to see to the
   * layout itself.
   */
  requestIfNewPass(reason: string): boolean {
    const isNew = layoutPass.enabled(this.game)
    if (isNew) this.requestLayout(reason)
    return isNew
  }

  watchResize(): void {
    this.requestIfNewPass('resize')
  }

  layoutRequest(reason: string): void {
    layoutPass.setPass('old')
    this.layout(reason)
  }

  layoutStep(reason: string): void {
    this.inLayoutStep = true
    // Without the finally, a layout that throws would leave the flag set, and later layouts
    // outside a step would measure the area and report themselves as steps.
    try {
      this.layout(reason)
    } finally {
      this.inLayoutStep = false
    }
  }

  /**
   * Changes the seating only for a watcher at a table with a free seat; see seatOrder.
   */
  toggleSeatMode(): void {
    this.seatMode = this.seatMode ? '' : 'all'
    this.requestLayout('mode')
  }

  route_game(): void {
    log(`POKER GAMEINFO sides=${this.sides}`)
    this.requestLayout('game')
  }

  /** Also when the count stays: somebody may have changed seats. */
  route_players(): void {
    this.realPlayers = this.game.seats.realPlayers
    this.requestLayout('players')
  }

  route_rules({ ptype }: { ptype: string }): void {
    this.isOmaha = ptype.startsWith('OMAHA')
  }

  route_dealerbutton(seat: number): void {
    this.button = env.LOCALTEST ? Math.max(0, seat) : seat
    this.layoutButton()
  }

  /**
   * Does nothing before the game's record has come or while the area has no width or height, so it
   * may be called at any time.
   */
  layout(reason = 'poker'): void {
    const { game, poker } = this
    if (!game.get('game')) return
    const size = this.inLayoutStep ? poker.viewPanel.getBoundingClientRect() : this.observed
    if (!size?.width || !size.height) return
    const { width, height } = size
    const { order, seated } = this.seatOrder()
    const rem = Number.parseFloat(getComputedStyle(document.documentElement).fontSize) || 16
    // Ten rem, but at most 15% of the window: with a 16 px font and a window of 1000 px that is
    // 150, not 160.
    const boxWidth = Math.min(10 * rem, 0.15 * innerWidth)
    const boxHeight = this.measureBoxes(`${Math.round(width)}x${Math.round(height)}`)
    const seating = planSeating({ width, height, sides: this.sides, seated, boxWidth, boxHeight })
    const { table, narrow, narrowedTo, note, places } = seating
    log(`POKER LAYOUT: sides=${this.sides} ${this.sizeKey} model=${seating.model}`)
    if (note) log(`poker layout: ${note}`)
    this.seating = seating

    poker.viewPanel.classList.toggle('narrow', narrow)
    poker.viewPanel.dataset.model = seating.model
    // The classes "low" and "slim" exclude each other: at a height of 400 a view that is not
    // narrow is low whatever its box width, at 500 with boxes narrowed to 120 it is slim.
    const isLow = !narrow && height < LOW_AREA
    poker.viewPanel.classList.toggle('low', isLow)
    poker.viewPanel.classList.toggle('slim', !isLow && (narrow || (narrowedTo ?? boxWidth) < SLIM_BOX))
    setPixels(poker.viewPanel, {
      '--fontsize': Math.min(width, height) / 25,
      '--gameareawidth': width,
      '--gameareaheight': height,
      '--gameareacx': width / 2,
      '--gameareacy': height / 2,
      '--poker-player-width': narrowedTo,
      '--pokertable_height': table.height,
    })
    setPixels(poker.centre.table, { ...table })
    // The place at an index belongs to the seat at the same index of the order. Seats past the end
    // of the places, or not in the order, are missing from the map and get undefined in placeAt.
    this.layoutPos = new Map(order.slice(0, places.length).map((seat, index) => [seat, places[index]!]))
    for (const seat of poker.seats.boxes) seat.placeAt(this.layoutPos.get(seat.place), seating)
    game.sizing.sizeCheck()
    this.layoutButton()
    this.placeFlops(seating)
    layoutStats.note('place', reason, game)
    game.watcher.call('seatsplaced', this.inLayoutStep)

    // The earlier wait is dropped first. Without a card height no new one starts, and the reveal
    // is left to a later layout or to the timeout.
    this.stopQuiet?.()
    if (packOf(poker.table).unifiedHeight)
      this.stopQuiet = game.scope.after(game.clock, QUIET_MS, () => this.reveal('quiet'))
  }

  /** The element's place in the drawing area, in whole pixels. */
  rectOf(element: Element): Box {
    const area = this.poker.viewPanel.getBoundingClientRect()
    const { left, top, width, height } = element.getBoundingClientRect()
    const { round } = Math
    return { left: round(left - area.left), top: round(top - area.top), width: round(width), height: round(height) }
  }

  /**
   * Gives a text that can be compared as a whole, such as
   * "800x500|200,100,400,250|2:10,20,120,60|f300,180,200,80": the area, the table, the taken seats
   * by number and the board.
   */
  layoutRects(): string {
    const { viewPanel, centre, seats } = this.poker
    const text = (element: Element) => Object.values(this.rectOf(element)).join()
    const { width, height } = this.rectOf(viewPanel)
    const boxes = seats.taken.map(({ place, box }) => `${place}:${text(box)}`)
    return [`${width}x${height}`, text(centre.table), ...boxes, `f${text(centre.flopsHolder)}`].join('|')
  }

  private get sides(): number {
    return Math.min(MOST_SEATS, this.game.info.gameInfo.sides || MOST_SEATS)
  }

  /** The seats to lay out, from the user's own; `seated` is 0 where these are all of them. */
  private seatOrder(): { order: number[]; seated: number } {
    const { seats } = this.game
    const mine = seats.getMyPlace(true)
    // With six sides and the user in seat 2 this gives 2, 3, 4, 5, 0, 1. A watcher's negative
    // place counts as seat 0.
    const all = Array.from({ length: this.sides }, (_, step) => (Math.max(0, mine) + step) % this.sides)
    const empty = this.poker.seats.freeSeats.length
    if (mine < 0 && empty > 0 && this.seatMode) return { order: all, seated: 0 }
    const order = all.filter(seat => this.poker.seats.boxes[seat]!.isTaken)
    log(`LAYOUT myplace=${mine} mode=${this.seatMode} empty=${empty} places=${order.length}`)
    if (hasSeatedModel(order.length)) return { order, seated: order.length }
    log('layout pretty failed')
    return { order: all, seated: 0 }
  }

  /**
   * Forgets the tallest box when the area's rounded size has changed, then measures again. The
   * floor of 24 gives a height even with nobody seated.
   */
  private measureBoxes(sizeKey: string): number {
    if (sizeKey !== this.sizeKey) this.tallestBox = 0
    this.sizeKey = sizeKey
    this.tallestBox = Math.max(24, this.tallestBox, ...this.poker.seats.taken.map(({ box }) => box.offsetHeight))
    return (this.layoutBoxHeight = this.tallestBox)
  }

  /**
   * Seats at the left decide the shift when at least six are placed: with the highest at y 180,
   * the table's top at 100 and its height 200, it is 180 - 100 - 50 = 30. Otherwise Omaha moves
   * the board up by 0.3 of the height, here -60, and other games leave the property unset.
   */
  private placeFlops({ table, places, narrow }: Seating): void {
    const { centre } = this.poker
    const sideTops = narrow ? [] : places.filter(({ type }) => type === 'left').map(({ y }) => y)
    const count = this.layoutPos.size
    const bySides = sideTops.length > 0 && count >= 6 ? Math.min(...sideTops) - table.top - table.height / 4 : undefined
    const byGame = this.isOmaha && (count >= 3 || env.LOCALTEST) ? -0.3 * table.height : undefined
    setPixels(centre.table, {
      '--flopshift': bySides ?? byGame,
      '--maxcardheight': Math.min((table.width * 0.9) / 5 / 0.8, packOf(this.poker.table).unifiedHeight || Infinity),
    })
    centre.checkFlops()
  }

  private layoutButton(): void {
    const place = this.layoutPos.get(this.button)
    void makeVisible(this.buttonElement, place)
    if (!place) return
    this.buttonElement.setAttribute('plno', String(this.button))
    this.buttonElement.setAttribute('tablepos', place.type)
    // The side classes are copied as the box has them now, so layout places the seats before it
    // calls this.
    const seat = this.poker.seats.boxes[this.button]!.box.classList
    for (const name of ['midside', 'lowside']) this.buttonElement.classList.toggle(name, seat.contains(name))
    this.buttonElement.style.transform = `translate(${place.x}px, ${place.y}px)`
  }

  private onResize({ contentRect: { width, height } }: ResizeObserverEntry): void {
    this.observed = { width, height }
    // The layout resizes the boxes, which an observer must not do while it reports.
    if (!this.requestIfNewPass('resize')) this.game.idle(this.layoutResized)
  }

  private readonly layoutResized = () => this.layoutRequest('resize')
  private readonly layoutGrown = () => this.requestLayout('boxgrow')

  /**
   * Growth of up to 2 px is ignored. Planned with 60, a box of 70 asks for a new layout; that one
   * measures 70, so the same height asks for nothing more and the two cannot chase each other.
   */
  private onBoxResize(seat: SeatBox, entry: ResizeObserverEntry): void {
    const height = entry.borderBoxSize[0]?.blockSize ?? 0
    if (!seat.isTaken || height <= this.tallestBox + 2) return
    this.tallestBox = height
    if (height > (this.layoutBoxHeight ?? Infinity) + 2) this.game.idle(this.layoutGrown)
  }

  private reveal(reason: string): void {
    const { classList } = this.poker.panel
    if (classList.contains('shown')) return
    classList.add('shown')
    performance.mark(`table shown (${reason})`)
  }
}
