import { prefersStillness } from '../kit/elements'

const DURATION = 200
const EASING = 'cubic-bezier(.2, .7, .3, 1)'
/** What stands this near to the screen may move into it, px. */
const NEAR = 300

interface Move {
  child: HTMLElement
  x: number
  y: number
}

const noted = new Set<Element>()
const glides = new WeakMap<Element, { cancel(): void }>()

/** Called before children change their places: those on the screen glide there instead of jumping. */
export function glideChildren(holder: Element, scroller: Element): void {
  if (noted.has(holder) || prefersStillness()) return
  const view = scroller.getBoundingClientRect()
  const before = new Map<HTMLElement, DOMRect>()
  for (const child of holder.children) {
    const box = child.getBoundingClientRect()
    const isNear = box.width > 0 && box.bottom > view.top - NEAR && box.top < view.bottom + NEAR
    if (isNear && child instanceof HTMLElement) before.set(child, box)
  }
  if (before.size === 0) return
  noted.add(holder)
  const { scrollTop } = scroller
  queueMicrotask(() => {
    noted.delete(holder)
    const moves = movesFrom(before)
    if (scroller.scrollTop !== scrollTop) return
    for (const move of moves) hold(move)
  })
}

function movesFrom(before: ReadonlyMap<HTMLElement, DOMRect>): Move[] {
  // Whoever is still on the way goes on from where it was seen.
  for (const child of before.keys()) glides.get(child)?.cancel()
  return [...before].flatMap(([child, was]) => {
    const now = child.getBoundingClientRect()
    const [x, y] = [was.left - now.left, was.top - now.top]
    return now.width > 0 && (x || y) ? { child, x, y } : []
  })
}

/** For one frame it stays where it was: browsers count a glide that starts at once as a jump of the page. */
function hold(move: Move): void {
  const { child, x, y } = move
  child.style.translate = `${x}px ${y}px`
  let frame = requestAnimationFrame(() => {
    frame = requestAnimationFrame(() => glide(move))
  })
  glides.set(child, {
    cancel() {
      cancelAnimationFrame(frame)
      child.style.translate = ''
    },
  })
}

function glide({ child, x, y }: Move): void {
  const from = `${x}px ${y}px`
  child.style.translate = ''
  // The way to another row and column would lead across the others.
  const animation =
    Math.abs(x) > 1 && Math.abs(y) > 1
      ? child.animate(crossFade(from), 2 * DURATION)
      : child.animate([{ translate: from }, { translate: '0 0' }], { duration: DURATION, easing: EASING })
  glides.set(child, animation)
}

const crossFade = (from: string): Keyframe[] => [
  { translate: from, opacity: 1 },
  { translate: from, opacity: 0, offset: 0.4 },
  { translate: '0 0', opacity: 0, offset: 0.4 },
  { translate: '0 0', opacity: 1 },
]
