/*
 * Turns the live page into plain numbers, so that the layout model can be compared with what is
 * really shown. `collect` goes through the four positions, `measureHand` gathers the sizes, custom
 * properties and flags of one hand, and `cardsOnScreen` adds the box around its cards when they
 * are at rest. A hand that cannot be measured is left out of the result. Two values outlive a call
 * and are shared by all tables: the count of pressed pointers and the last probed viewport height.
 */
import { type Card, isMoving } from '../deck/card'
import type { CardHost, SeatPosition } from '../deck/host'
import { handsOf } from '../deck/size-inputs'
import type { Cardholder } from './cardholder'
import { type Measured, type MeasuredHand, POSITIONS, type Sides } from './hand-model'
import { withEdges } from './rects'

/** A card table whose hands are checked. */
export interface ModelTable {
  readonly table: CardHost
  /** The element in which the hands stand. */
  readonly panel: HTMLElement
  /**
   * Plays no part in measuring; it only adds a mark to the text of a report.
   */
  readonly spotsOn?: boolean | undefined
}

/** How far a marked card stands out of its hand. */
const RAISE = 10

/**
 * parseFloat drops the unit, so "12.5px" gives 12.5, while a missing value or a word such as
 * "auto" gives NaN and so 0.
 */
const px = (value: string) => Number.parseFloat(value) || 0
/**
 * Sees only the element's own style attribute; a value that comes from a style sheet counts as 0.
 */
const inline = (element: HTMLElement, name: string) => px(element.style.getPropertyValue(name))

/**
 * Undefined means that nobody listens yet, 0 that the listeners are in place and no pointer is
 * down.
 */
let pointersDown: number | undefined

/** A card under a finger is not where its hand put it. The count begins with the first question. */
function isPointerDown(): boolean {
  if (pointersDown === undefined) {
    pointersDown = 0
    // A window that loses the focus may never hear of the release, so blur takes off Infinity and
    // the count falls to 0.
    const changes = { pointerdown: 1, pointerup: -1, pointercancel: -1, blur: -Infinity }
    for (const [type, change] of Object.entries(changes)) {
      const count = () => {
        // A pointer pressed before the listeners were added sends only its release; without the
        // floor the count would stand at -1 and hide the next press.
        pointersDown = Math.max(0, (pointersDown ?? 0) + change)
      }
      // Capturing hears a pointer even if a handler further down stops the event. Blur must not be
      // captured, or every element that loses the focus would reset the count.
      addEventListener(type, count, { capture: type !== 'blur', passive: true })
    }
  }
  return pointersDown > 0
}

/** Measures the hands; nothing while the panel is not to be seen. */
export function collect(at: ModelTable): Measured | undefined {
  const { left, top, width, height } = at.panel.getBoundingClientRect()
  if (!width || !height) return undefined
  const hands: Measured['hands'] = {}
  for (const position of POSITIONS) {
    // Holder and element must name the same position; while they differ, the hand is left out.
    const hand = handsOf(at.table).find(each => each.position === position && each.holder.dataset.position === position)
    const measured = hand && measureHand(at, hand, position)
    if (measured) hands[position] = measured
  }
  const { unifiedWidth = 0, unifiedHeight = 0 } = at.table.pack ?? {}
  const card: Measured['card'] = [Math.round(unifiedWidth), Math.round(unifiedHeight)]
  return { panel: { left, top, width, height }, vh: viewportHeight(), card, hands }
}

/**
 * Probing forces a layout, so the answer is kept together with the window size for which it holds.
 */
let probed = { window: '', height: 0 }

/** On a phone 100vh is more than the window's height while the address bar shows. */
function viewportHeight(): number {
  const window = `${innerWidth}x${innerHeight}`
  if (probed.window === window) return probed.height
  const probe = document.body.appendChild(document.createElement('div'))
  probe.style.cssText = 'position:fixed;height:100vh;visibility:hidden'
  // The height has to be read before the probe is removed, as a detached element has none.
  probed = { window, height: probe.offsetHeight || innerHeight }
  probe.remove()
  return probed.height
}

function measureHand({ table, panel }: ModelTable, hand: Cardholder, position: SeatPosition): MeasuredHand | undefined {
  const { holder, sizeSet } = hand
  const box = holder.getBoundingClientRect()
  if (!box.width || !box.height) return undefined
  const style = getComputedStyle(holder)
  // With `skip` the hand asks for nothing now, so the sizes it was given stand in as `want`, and
  // `asked` is false to keep them from being compared with themselves.
  const { skip, w, h, maxWidth } = hand.wantSize()
  const cardsCalc = hand.cardsRect()
  // Both boxes are passed on only if they enclose the same number of cards; otherwise neither is,
  // and the cards go unchecked.
  const cardsActual = cardsOnScreen(hand)
  const common = {
    want: skip ? { ...sizeSet } : { w, h, maxWidth },
    set: { ...sizeSet },
    asked: !skip,
    avatar: px(style.getPropertyValue('--avatar-size')),
    air: px(style.getPropertyValue('--box-air')),
    minWidth: px(holder.style.minWidth),
    actual: { ...withEdges(box), center: box.left + box.width / 2 },
    ...(cardsCalc && cardsActual?.n === cardsCalc.n && { cardsCalc, cardsActual }),
  }
  if (position === 'left' || position === 'right') {
    return {
      ...common,
      tiny: !!panel.closest('.playsize_tiny'),
      shift: hand.sideShift,
      topSet: hand.sideTop,
      pinned: !!panel.closest('.players_3') && table.playArea.dataset.phase !== 'notstarted',
      centered: !!panel.closest('.players_4') && table.maxPlayers === 4,
      sidebox: inline(panel, '--sidebox-height'),
    }
  }
  // A width of 0 counts as not set: the top hand tries its own value, then the common one, then
  // the panel's width less 2, so 998 in a panel of 1000.
  const fan = (position === 'top' && inline(table.playArea, '--fan-width-top')) || inline(table.playArea, '--fan-width')
  return {
    ...common,
    coeff: px(style.getPropertyValue(`--avatar-coeff-${position}`)),
    reserve: inline(panel, `--${position}box-height`),
    noplayer: position === 'top' && holder.classList.contains('noplayer'),
    boxon: holder.dataset.boxon !== undefined,
    margin: px(style.getPropertyValue(`margin-${position}`)),
    fan: fan || panel.getBoundingClientRect().width - 2,
  }
}

/** The box around a hand's cards as they are seen; nothing while any of them moves. */
function cardsOnScreen(hand: Cardholder): (Sides & { n: number }) | undefined {
  const held = hand.cards.filter(card => card.isConnected && card.owner === hand)
  if (isPointerDown() || held.some(isMoving)) return undefined
  const boxes = held.filter(card => card.isVisible && card.style.opacity !== '0').flatMap(seenBox)
  if (boxes.length === 0) return undefined
  // Marked boxes were already moved back by RAISE, so a small remainder is a card on its way up or
  // down and the resting cards decide. A larger one means that the marked card really lies further
  // out, for example alone in its row. If every card is marked, the resting edge is infinite and
  // the edge of all is taken.
  const resting = boxes.filter(box => !box.isMarked)
  const reach = (edge: 'top' | 'bottom', outermost: typeof Math.min) => {
    const [ofAll, ofResting] = [boxes, resting].map(list => outermost(...list.map(box => box[edge]))) as [
      number,
      number,
    ]
    return Math.abs(ofAll - ofResting) > RAISE ? ofAll : ofResting
  }
  return {
    left: Math.min(...boxes.map(box => box.left)),
    right: Math.max(...boxes.map(box => box.right)),
    top: reach('top', Math.min),
    bottom: reach('bottom', Math.max),
    n: boxes.length,
  }
}

function seenBox(card: Card): (Sides & { isMarked: boolean })[] {
  const { left, top, right, bottom, width } = card.getBoundingClientRect()
  // The second value of inset() is what is cut off at the right: "inset(0px 30px 0px 0px)" takes
  // 30 from the right edge. A negative inset cuts nothing.
  const clipped = Math.max(0, px(/^inset\(\s*\S+\s+(\S+px)/.exec(card.style.clipPath)?.[1] ?? ''))
  const isMarked = card.matches('[data-premove], .marked')
  // Cards at the top are raised downwards and go back up by 10; the others go back down.
  const back = !isMarked ? 0 : card.dataset.handpos === 'top' ? -RAISE : RAISE
  return width ? [{ left, right: right - clipped, top: top + back, bottom: bottom + back, isMarked }] : []
}
