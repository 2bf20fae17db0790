import type { SeatPosition } from '../deck/host'
import type { Size } from '../layout/rects'
import type { HolderOptions } from './options'

/** All that the places of a holder's cards depend on. */
export interface BodyQuery {
  card: Size
  /** What a card covers: the card itself, or a tile that lies. */
  box: Size
  element: Size
  parentHeight: number
  /** Pixels between the suits. */
  gap: number
  /** Entries of the list, empty spots too. */
  count: number
  countSuits: number
  maxInSuit: number
  countLines: number
  /** The height that one row counts for. */
  lineHeight: number
  rows: boolean
  column: boolean
  align: 'l' | 'c' | 'r'
  position: SeatPosition | undefined
  side: boolean
  isHand: boolean
  deck: string
  iscards: boolean
  isbridge: boolean
  isdomino: boolean
  maxPlayers: number
  newLayout: boolean
  pointerFine: boolean
  hasSideRoom: boolean
  options: Pick<HolderOptions, 'stepPercent' | 'stepPercentParent' | 'mincardstep' | 'nooverlap' | 'noclip'>
}

/** How cards overlap: beside each other, in squeezed rows, or as far as can be. */
export type Overlap = 'h' | 'v' | 'max' | undefined

interface Steps {
  /** Between the left edges of two cards of a suit, and across the border of two suits. */
  sepWidth: number
  sepSuitWidth: number
  /** Of the whole line. */
  myWidth: number
  superPosition: Overlap
}

/** Where the cards stand inside the element, and how close. */
export interface CardBody extends Steps {
  top: number
  left: number
  height: number
  width: number
  /** The largest step between rows. */
  minstepline: number | undefined
  /** How much of the last card of a fully squeezed row is cut off. */
  clipRight: number
}

/** The least step that a finger can hit. */
const FINGER = 48

export function calcCardBody(q: BodyQuery): CardBody {
  const content = q.countLines * q.lineHeight
  // One line stands as it is: only rows are pressed into a share of the parent.
  const fits = q.countLines === 1 || content <= q.element.height
  const cap = fits ? content : Math.max(q.element.height, 0.45 * q.parentHeight)
  const height = Math.min(content, cap)
  const isPressed = content > cap && q.rows && q.countSuits > 1 && 4 * q.card.height > 1.2 * cap
  const { least, largest, minstepline } = stepLimits(q)
  const cards = q.column ? 1 : q.rows ? q.maxInSuit : Math.ceil(q.count / q.countLines)
  const steps = lineSteps(q, cards, least, largest, isPressed ? 'v' : undefined)
  const free = q.element.width - steps.myWidth
  const isClipped = steps.superPosition === 'max' && q.rows && q.deck !== 'backcolor'
  return {
    ...steps,
    top: topOffset(q, Math.max(0, q.element.height - height)),
    left: q.align === 'l' ? 0 : q.align === 'r' ? free : free / 2,
    height,
    width: q.element.width,
    minstepline,
    clipRight: isClipped ? q.card.width - steps.sepWidth : 0,
  }
}

function topOffset({ position, isHand, maxPlayers }: BodyQuery, free: number): number {
  if (position === 'bottom') return free
  return position === 'top' || (isHand && maxPlayers === 3) ? 0 : free / 2
}

/** A hand shows at least the index of every card, and no more than it needs to be read. */
function stepLimits(q: BodyQuery): { least: number; largest?: number | undefined; minstepline?: number } {
  const { width, height } = q.card
  if (!q.isHand || !q.iscards || q.deck === 'backcolor' || q.options.mincardstep)
    return { least: (q.options.mincardstep ?? 0) * width }
  let largest = q.rows ? width / 2 : undefined
  if (q.pointerFine) largest = 0.75 * width
  if (q.rows && q.side && q.hasSideRoom) largest = width
  return q.deck === '/atlas'
    ? { least: width / 3, largest, minstepline: height / 2 }
    : { least: width / 2, largest, minstepline: 0.75 * height }
}

function lineSteps(q: BodyQuery, cards: number, leastStep: number, largestStep: number | undefined, overlap: Overlap) {
  const { width } = q.card
  const room = q.element.width
  const isColor = q.deck === 'backcolor'
  const wish = wishedStep(q, leastStep, largestStep)
  const { least } = wish
  let { step } = wish
  let superPosition = wish.isFixed || step < 0.8 * width ? 'h' : overlap

  let blocks = q.rows ? 1 : Math.max(1, q.countSuits)
  const wholeCards = () => blocks * width + (blocks - 1) * q.gap
  if (blocks > 1 && wholeCards() + (cards - blocks) * step > room) {
    const tighter = (room - wholeCards()) / (cards - blocks)
    const mayTighten = q.newLayout && q.isHand && !isColor && !q.side && cards > blocks
    if (mayTighten && tighter >= Math.max(least, width / 2, q.pointerFine ? 0 : FINGER)) {
      step = tighter
      superPosition = 'h'
    } else blocks = 1
  }
  let hasGaps = q.isHand && blocks > 1 && cards > blocks

  if (!least && ((q.isbridge && q.side) || (step < FINGER && !q.pointerFine))) {
    step = Math.min(width, isColor && cards > 1 ? (room - width) / (cards - 1) : room / cards)
    if (step < width / 2) superPosition = 'max'
    hasGaps = false
  }
  const evenWidth = isColor ? width + step * (cards - 1) : step * cards
  const steps: Steps = hasGaps
    ? { sepWidth: step, sepSuitWidth: width + q.gap, myWidth: wholeCards() + (cards - blocks) * step, superPosition }
    : { sepWidth: step, sepSuitWidth: step, myWidth: evenWidth, superPosition }
  // A line with gaps was made to fit above.
  const isTooLong = !hasGaps && steps.myWidth > room && cards > 1 && !q.options.nooverlap
  return isTooLong ? squeezed(q, steps, cards, least) : steps
}

function wishedStep(q: BodyQuery, leastStep: number, largestStep: number | undefined) {
  const { width } = q.card
  const { stepPercent, stepPercentParent } = q.options
  const fixed =
    stepPercent && q.deck !== 'backcolor'
      ? (width * stepPercent) / 100
      : stepPercentParent && (q.element.width * stepPercentParent) / 100
  let [step, least, largest] = [fixed || width, leastStep, largestStep]
  if (!fixed && q.rows && q.maxInSuit > 1 && !q.column) {
    step = (q.element.width - width) / (q.maxInSuit - 1)
    largest ??= width
    if (q.deck === '/atlas') [least, largest] = [width / 4, Math.min(largest, width / 2)]
  }
  return { step: Math.max(Math.min(step, largest ?? step), least), least, isFixed: !!fixed }
}

function squeezed(q: BodyQuery, steps: Steps, cards: number, least: number): Steps {
  const { width } = q.card
  const room = q.element.width
  let step = Math.max(0, (room - width) / (cards - 1))
  let superPosition = (steps.myWidth - room) / cards > width / 10 ? 'h' : steps.superPosition
  if (step < Math.min(least, width / 2)) {
    // A row gives its last card no more than the others; a single line keeps it whole.
    if (q.rows) step = room / cards
    superPosition = 'max'
  }
  if (step > 0.8 * width) superPosition = undefined
  return { sepWidth: step, sepSuitWidth: step, myWidth: room, superPosition }
}
