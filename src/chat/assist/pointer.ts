/*
 * Frames a control on the page for a few seconds and draws a line to it from the link that names
 * it. A click enters at followLink, which tries pointAt at once; if the control is out of sight it
 * has gotoPageOf press a tab button and tries again after TAB_MS, and if no button can be pressed
 * it shakes the link. One pointer stands at a time: `current` holds its Scope, and the end of that
 * scope removes the layer and stops the drawing.
 */
import { systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { clamp } from '../../base/numbers'
import { Scope } from '../../base/scope'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { find, findAll } from '../../runtime/queries'
import { shake } from '../view/parts'
import { isShown } from './where'

const LIFE_MS = 4500
/** A phone's page has slid in by then. */
const TAB_MS = 450
const MARGIN = 6
const EDGE = 2
const ARROW_ROOM = 48
const LINE_GAP = 4

let current: Scope | undefined

const withAnchor = (anchor: string) => findAll(`[data-help="${CSS.escape(anchor)}"]`)

/** Frames the control of a help anchor, with a line from the link that asked for it. False when it is not in sight. */
export function pointAt(anchor: string, link?: Element): boolean {
  // Before the search, so that the former pointer goes even when the new anchor is not found.
  current?.end()
  const target = withAnchor(anchor).find(isShown)
  if (!target) {
    log(`assist: nothing to point at: ${anchor}`)
    return false
  }
  target.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'smooth' })
  const scope = (current = new Scope())
  // A popover lies over windows too.
  const layer = construct('.assist_pointer[popover=manual]', document.body)
  setContent(layer, markup`<div class="frame"><i class="arrow"></i></div><div class="line"><i></i></div>`)
  layer.classList.toggle('linked', link !== undefined)
  layer.showPopover()
  const [frame, line] = layer.children as unknown as [HTMLElement, HTMLElement]
  // Runs again on each animation frame until the scope ends, so frame and line keep up with the
  // smooth scroll and with a moving page.
  const place = () => {
    if (scope.ended) return
    const box = placeFrame(frame, target.getBoundingClientRect())
    if (link) placeLine(line, link.getBoundingClientRect(), box)
    requestAnimationFrame(place)
  }
  place()
  scope.add(() => layer.remove())
  scope.after(systemClock, LIFE_MS, () => scope.end())
  // A turn later, so that a press still being handled cannot end the pointer it has just opened.
  // Capture hears presses that are stopped further down, too.
  scope.after(systemClock, 0, () => scope.listen(document, 'pointerdown', () => scope.end(), { capture: true }))
  return true
}

function placeFrame(frame: HTMLElement, around: DOMRect): DOMRect {
  const left = Math.max(EDGE, around.left - MARGIN)
  const top = Math.max(EDGE, around.top - MARGIN)
  // The width counts from the clamped left: a control from 0 to 100 gets left 2 and width 106 - 2
  // = 104.
  const width = Math.min(innerWidth - EDGE, around.right + MARGIN) - left
  const height = Math.min(innerHeight - EDGE, around.bottom + MARGIN) - top
  Object.assign(frame.style, { left: `${left}px`, top: `${top}px`, width: `${width}px`, height: `${height}px` })
  frame.classList.toggle('fromright', left <= ARROW_ROOM)
  return new DOMRect(left, top, width, height)
}

/** From the link's nearest point towards the frame's middle, as far as its edge. */
function placeLine({ style }: HTMLElement, link: DOMRect, frame: DOMRect): void {
  const [toX, toY] = [frame.left + frame.width / 2, frame.top + frame.height / 2]
  const x = clamp(toX, link.left, link.right)
  const y = clamp(toY, link.top, link.bottom)
  // The share of the way that lies within the frame. For a frame of 100 by 40 and a point 200 px
  // to its left at the same height it is min(50 / 200, 20 / 0, 1) = 0.25, so the line is 200 *
  // 0.75 - 4 = 146 px long. A point in the very middle gives 1, and no line.
  const inside = Math.min(frame.width / 2 / Math.abs(toX - x), frame.height / 2 / Math.abs(toY - y), 1)
  const length = Math.max(0, Math.hypot(toX - x, toY - y) * (1 - inside) - LINE_GAP)
  Object.assign(style, {
    left: `${x}px`,
    top: `${y}px`,
    width: `${length}px`,
    rotate: `${Math.atan2(toY - y, toX - x)}rad`,
  })
}

/** On a phone, brings up the page on which the anchor stands. */
function gotoPageOf(anchor: string): boolean {
  const elements = withAnchor(anchor)
  const bar = find('#mobiletabbar')
  if (elements.length === 0 || !bar || !isShown(bar)) return false
  const page =
    elements.map(element => element.closest<HTMLElement>('.mobilepage')?.dataset.swipeid).find(Boolean) ??
    (anchor.startsWith('table.') ? 'game' : 'room')
  const button = find(`[data-goto="${CSS.escape(page)}"]:enabled`, bar)
  button?.click()
  // True says that a button was pressed, not that the control is in sight now.
  return button !== null
}

export function followLink(event: MouseEvent): void {
  const link = event.target instanceof Element ? event.target.closest<HTMLElement>('a[data-point]') : null
  if (!link) return
  // The links have "#" as their address, which would otherwise change the page's hash.
  event.preventDefault()
  event.stopPropagation()
  const anchor = link.dataset.point ?? ''
  if (pointAt(anchor, link)) return
  // No link is passed the second time, so the frame comes without a line.
  if (gotoPageOf(anchor)) setTimeout(() => pointAt(anchor) || log(`assist: still hidden: ${anchor}`), TAB_MS)
  else shake(link, [0, -4, 4, -3, 0], 300)
}
