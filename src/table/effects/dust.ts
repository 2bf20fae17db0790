/*
 * Blows an element away in grains that drift up and to the right, then closes its place and
 * removes it. The picture is copied into an overlay once per cell of a grid, each copy clipped to
 * its own cell, while the original turns transparent but keeps its room. Only when the flights
 * have ended do the element and the lists it leaves empty shrink to no height. Without a visible
 * box, or when stillness is preferred, the grains are skipped but the removal still takes place.
 */
import { construct } from '../../runtime/kit/construct'
import { prefersStillness } from '../../runtime/kit/visibility'
import { ended } from './motion'

export interface DustOptions {
  /** The side of a grain, px. */
  cell?: number
  /**
   * One grain's flight in ms. Delays add less than 0.8 of it, so the default 500 is over within
   * 900.
   */
  duration?: number
  /** What stands below begins to move up. */
  closes?(): void
}

/** The element's picture is blown away grain by grain, its place closes, and the element is removed. */
export async function dust(element: HTMLElement, options: DustOptions = {}): Promise<void> {
  const picture = element.querySelector<HTMLElement>('.dustpic') ?? element
  const box = picture.getBoundingClientRect()
  if (box.width && box.height && !prefersStillness()) await crumble(picture, box, options)
  // The element may have been taken out by others during the flight; then there is no place left
  // to close.
  if (!element.isConnected) return
  options.closes?.()
  await collapse(element)
}

async function crumble(picture: HTMLElement, box: DOMRect, { cell, duration = 500 }: DustOptions): Promise<void> {
  const reach = Math.min(box.width, box.height)
  const side = cell ?? Math.max(5, reach / 8)
  // A box of 40 by 60 px has a reach of 40, so the side is 5 and the grid 8 columns by 12 rows, 96
  // grains.
  const columns = Math.max(1, Math.round(box.width / side))
  const rows = Math.max(1, Math.round(box.height / side))
  const overlay = overlayAt(picture, box)
  const model = inertCopy(picture)
  Object.assign(model.style, {
    position: 'absolute',
    inset: '0',
    width: '100%',
    height: '100%',
    margin: '0',
    opacity: '',
  })
  const flights = Array.from({ length: rows * columns }, (_, index) => {
    const [row, column] = [Math.floor(index / columns), index % columns]
    const grain = overlay.appendChild(model.cloneNode(true) as HTMLElement)
    // In the order of inset(): top, right, bottom, left. With 2 rows and 4 columns, row 0 and
    // column 1 give 0%, 50%, 50%, 25%.
    const cuts = [row / rows, 1 - (column + 1) / columns, 1 - (row + 1) / rows, column / columns]
    grain.style.clipPath = `inset(${cuts.map(cut => `${cut * 100}%`).join(' ')})`
    const [x, y] = [reach * (0.4 + 0.6 * Math.random()), -reach * (0.1 + 0.4 * Math.random())]
    // The rightmost column starts first and the leftmost last, with some chance added so that
    // columns do not leave as blocks.
    const delay = (((columns - 1 - column) / columns) * 0.6 + Math.random() * 0.2) * duration
    const goal = { transform: `translate(${x}px, ${y}px) scale(0.6)`, opacity: 0 }
    return grain.animate(goal, { duration, delay, easing: 'ease-out', fill: 'forwards' })
  })
  picture.style.opacity = '0'
  await Promise.all(flights.map(ended))
  overlay.remove()
}

/** Nothing of the page can stand above a dialog or popover, so the overlay goes inside those. */
function overlayAt(picture: HTMLElement, box: DOMRect): HTMLElement {
  const layer = picture.closest('dialog, [popover]')
  const corner = layer?.getBoundingClientRect()
  // The overlay does not stand inside the picture's parents, so text styles inherited from them
  // must be copied for the grains to look the same.
  const { font, color, lineHeight, letterSpacing, textAlign } = getComputedStyle(picture)
  const overlay = construct('.dustoverlay', layer ?? document.body)
  overlay.style.cssText = `position:${layer ? 'absolute' : 'fixed'};width:${box.width}px;height:${box.height}px;
    left:${box.left - (corner?.left ?? 0) + (layer?.scrollLeft ?? 0)}px;
    top:${box.top - (corner?.top ?? 0) + (layer?.scrollTop ?? 0)}px;z-index:10000;pointer-events:none`
  Object.assign(overlay.style, { font, color, lineHeight, letterSpacing, textAlign })
  return overlay
}

/** A copy in which custom elements are spans: sixty live ones would each subscribe and draw. */
function inertCopy(source: HTMLElement): HTMLElement {
  const isCustom = source.localName.includes('-')
  const copy = isCustom ? document.createElement('span') : (source.cloneNode() as HTMLElement)
  if (isCustom) {
    copy.className = source.className
    copy.style.cssText = source.style.cssText
  }
  for (const child of source.childNodes)
    copy.append(child instanceof HTMLElement ? inertCopy(child) : child.cloneNode(true))
  return copy
}

async function collapse(element: HTMLElement): Promise<void> {
  const lists = emptiedBy(element)
  // Emptied lists are hidden, not removed, so their own inline overflow is kept to be put back.
  const overflows = lists.map(list => list.style.overflow)
  const closings = [element, ...lists].map(each => {
    // A list of no height would still leave its parent's row gap, so a gap of 8px is taken back by
    // a margin of -8px. The value "normal" parses to NaN and counts as 0.
    const gap = each === element ? 0 : Number.parseFloat(getComputedStyle(each.parentElement ?? each).rowGap) || 0
    const open = { height: `${each.offsetHeight}px` }
    const closed = { height: 0, opacity: 0, paddingBlock: 0, borderWidth: 0, marginTop: 0, marginBottom: `${-gap}px` }
    each.style.overflow = 'hidden'
    return each.animate([open, closed], {
      duration: prefersStillness() ? 0 : 400,
      easing: 'ease-in-out',
      fill: 'forwards',
    })
  })
  await Promise.all(closings.map(ended))
  element.remove()
  lists.forEach((list, index) => {
    list.classList.add('display_none')
    list.classList.remove('visible')
    list.style.overflow = overflows[index] ?? ''
  })
  // Comes last: the forward fill holds the lists closed until they are hidden, and cancelling it
  // lets them have their full height when shown again.
  for (const closing of closings) closing.cancel()
}

/** The lists around the element that hold nothing else to be seen, the innermost first. */
function emptiedBy(element: HTMLElement): HTMLElement[] {
  const list = element.parentElement
  if (!list?.classList.contains('dustable')) return []
  const hasMore = [...list.children].some(child => child !== element && child.getBoundingClientRect().height > 0)
  return hasMore ? [] : [list, ...emptiedBy(list)]
}
