/*
 * Turns the live table into one plain record of numbers, so that planning can work without reading
 * the DOM. `measure` takes the panel's rectangle as the origin, goes through the four positions
 * for hands and seats, then adds corners, controls and banner. The exported helpers return
 * viewport rectangles, and `measure` shifts their results into panel coordinates. Whatever goes
 * through `shownRect` becomes undefined when it takes no room, so the plan cannot tell a hidden
 * element from a missing one.
 */
import { isVisible } from '../../runtime/kit/shown'
import type { Player } from '../../table/seats/player'
import type { Cardholder } from '../holder/cardholder'
import type { Cards } from '../tricks/cards'
import { type HandMeasures, isSide, type Measures, POSITIONS, type SeatMeasures, type Side } from './measures'
import type { Rect } from './rects'
import { clipped, hasSize, moved, rectAt, union } from './rects'

export type MeasuredTable = Pick<Cards, 'game' | 'table' | 'panel' | 'holders' | 'sidePanel' | 'hooks'>

/** The element's rectangle, less what its clip path cuts off. */
export const visibleRect = (element: Element): Rect =>
  clipped(element.getBoundingClientRect(), getComputedStyle(element).clipPath)

/** Undefined for an element that takes no room. */
export function shownRect(element: Element | null | undefined): Rect | undefined {
  // Both sides must be above 0: an element 40 high and 0 wide counts as absent too, as does one
  // with `display: none`, whose rectangle is all zeros.
  const rect = element?.getBoundingClientRect()
  return rect && hasSize(rect) ? rect : undefined
}

/** Avatar, name and counters of a seat, and its sit button. */
export function seatBoxRect({ elbox, elsitin }: Player): Rect | undefined {
  // A sit button that stands outside the seat's box is left out, or the union would stretch the
  // plate across the space between them.
  const parts = [elbox, elbox.contains(elsitin) ? elsitin : undefined].map(shownRect)
  // An invisible box still has a size, so it must not count as a plate. What remains is the sit
  // button inside it, or undefined if that takes no room either.
  return elbox.classList.contains('invisible') ? parts[1] : union(parts.filter(rect => rect !== undefined))
}

/** Where the open cards of a hand lie, or will when they have landed. */
export const handRect = (hand: Cardholder): Rect | undefined =>
  hand.isOpened() ? (hand.cardsRect() ?? shownRect(hand.holder)) : undefined

/** The one place where a pass reads the page. Undefined while there is nothing to lay out. */
export function measure(view: MeasuredTable, modelTops: Partial<Record<Side, number>>): Measures | undefined {
  const { game, table, panel, holders } = view
  const origin = shownRect(panel)
  const { unifiedWidth, unifiedHeight, myDeck, cornerZone } = holders.cards
  // Without a panel on show or a card width there is nothing to plan with. `adjust` then returns
  // early and keeps its former measures and plan.
  if (!origin || !unifiedWidth) return undefined
  // Viewport to panel coordinates: with the panel at 100, 50, an element at 130, 70 comes out at
  // 30, 20.
  const local = (rect: Rect | undefined) => rect && moved(rect, -origin.left, -origin.top)
  const localOf = (element: Element | null | undefined) => local(shownRect(element))

  const measureHand = (hand: Cardholder): HandMeasures => {
    const { holder, position } = hand
    // Read directly and not through `shownRect`, so a hand always has a box, even one of height 0.
    // The bounding rectangle includes a running transform, while `offsetTop` ignores it and counts
    // from the offset parent.
    const { left, top, width, height } = holder.getBoundingClientRect()
    // A hand that slides to its place counts as standing there.
    const box = rectAt(
      left - origin.left,
      holder.getAnimations().length ? holder.offsetTop : top - origin.top,
      width,
      height,
    )
    // Undefined bounds leave `plannedHeight` at the measured height. A column of backs now 200
    // high whose bounds allow 340 is planned with 340.
    const bounds = table.newLayout && !view.hooks.smoothSide && isSide(position) ? hand.bounds() : undefined
    return {
      box,
      cards: local(handRect(hand)),
      faces: hand.cards.length,
      closed: hand.countClosed,
      plannedHeight: Math.max(height, bounds?.kind === 'backs-column' ? (bounds.h?.max ?? 0) : 0),
      shift: hand.sideShift,
      modelTop: isSide(position) && hand.spot ? modelTops[position] : undefined,
    }
  }

  // The message stays unshifted because `SeatMeasures` takes just its size from here; its place is
  // for the plan to choose.
  const measureSeat = (player: Player, hand: Cardholder): SeatMeasures => ({
    plate: local(seatBoxRect(player)),
    isInHand: player.elbox.parentElement === hand.holder,
    isBlank: player.elbox.classList.contains('invisible'),
    sitinHeight: shownRect(player.elsitin)?.height ?? 0,
    bid: isVisible(player.elbid) ? localOf(player.elbid) : undefined,
    message: isVisible(player.elmsg) ? shownRect(player.elmsg) : undefined,
    playedZ: holders.cardMove[player.place]?.count ? holders.stackingOf(player.place) : undefined,
    lastTrickCards: holders.lastMove[player.place]?.count ?? 0,
  })

  const hands: Measures['hands'] = {}
  const seats: Measures['seats'] = {}
  for (const position of POSITIONS) {
    const hand = holders.at(position)
    // The hand's id, read as a number, is the index of its seat.
    const player = hand && game.seats.players[Number(hand.id)]
    if (hand) hands[position] = measureHand(hand)
    if (hand && player) seats[position] = measureSeat(player, hand)
  }

  // Children without size drop out. An item outside a `.corner_right` box counts as left.
  const corners = [...panel.querySelectorAll('.corner_box > *')].flatMap(item => {
    const rect = localOf(item)
    return rect ? [{ side: item.closest('.corner_right') ? ('right' as const) : ('left' as const), rect }] : []
  })
  const controls = [...game.areas.moveControls.querySelectorAll(':scope > .visible')].map(localOf)
  // The bottom edge decides, the top edge is kept: in a panel 700 high a control from 330 to 360
  // counts with 330, one that ends at 340 does not.
  const tops = controls.flatMap(rect => (rect && rect.bottom > origin.height / 2 ? [rect.top] : []))

  // `controlsTop` needs its length check, since `Math.min()` of nothing is Infinity.
  return {
    panel: { width: origin.width, height: origin.height },
    card: { width: unifiedWidth, height: unifiedHeight },
    deck: myDeck,
    players: table.maxPlayers,
    handCount: table.handCount ?? 13,
    newLayout: table.newLayout,
    isBridge: table.isbridge,
    isDomino: table.isdomino,
    isStarted: game.areas.playArea.dataset.phase !== 'notstarted',
    hasSidePanel: view.sidePanel.isShown,
    arrowScale: view.hooks.arrowScale ?? 1,
    hands,
    seats,
    corners,
    cornerZone: cornerZone ?? undefined,
    panelButton: localOf(document.getElementById('panelbutton')),
    lastTrick: { centreCards: holders.lastMove[4]?.count ?? 0, isBackInHands: lastTrickInHands(view) },
    controlsTop: tops.length > 0 ? Math.min(...tops) : undefined,
    banner: localOf(game.areas.elbigstate),
  }
}

/**
 * True when the cards of the last trick can all be found in the hands again, whichever hand holds
 * them. An empty trick has to be ruled out first, because `every` is true for an empty list.
 */
function lastTrickInHands({ holders }: MeasuredTable): boolean {
  const cards = holders.lastMove.flatMap(place => place.cards)
  if (cards.length === 0 || holders.lastMove[4]?.count) return false
  return cards.every(card => holders.cardHolder.some(hand => hand.find(card.str)))
}
