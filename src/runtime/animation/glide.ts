import { prefersStillness } from '../kit/elements'

const DURATION = 200
const EASING = 'cubic-bezier(.2, .7, .3, 1)'

const noted = new Set<Element>()

/** Called before children change their places: those on the screen glide there instead of jumping. */
export function glideChildren(holder: Element, scroller: Element): void {
  if (noted.has(holder) || prefersStillness()) return
  const view = scroller.getBoundingClientRect()
  const before = new Map<Element, DOMRect>()
  for (const child of holder.children) {
    const box = child.getBoundingClientRect()
    if (box.width > 0 && box.bottom > view.top && box.top < view.bottom) before.set(child, box)
  }
  if (before.size === 0) return
  noted.add(holder)
  const { scrollTop } = scroller
  requestAnimationFrame(() => {
    noted.delete(holder)
    if (scroller.scrollTop !== scrollTop) return
    const moves = Array.from(before, ([child, was]) => {
      const now = child.getBoundingClientRect()
      return { child, x: was.left - now.left, y: was.top - now.top, isShown: now.width > 0 }
    })
    for (const { child, x, y, isShown } of moves) {
      if (!isShown || (!x && !y)) continue
      const from = `${x}px ${y}px`
      // The way to another row and column would lead across the others.
      if (Math.abs(x) > 1 && Math.abs(y) > 1) child.animate(crossFade(from), 2 * DURATION)
      else child.animate([{ translate: from }, { translate: '0 0' }], { duration: DURATION, easing: EASING })
    }
  })
}

const crossFade = (from: string): Keyframe[] => [
  { translate: from, opacity: 1 },
  { translate: from, opacity: 0, offset: 0.4 },
  { translate: '0 0', opacity: 0, offset: 0.4 },
  { translate: '0 0', opacity: 1 },
]
