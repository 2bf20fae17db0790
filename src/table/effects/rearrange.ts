/*
 * Makes children slide to their new places by measuring them before and after a change. A call
 * just before the change records their boxes; one callback in the next animation frame then takes
 * the recorded containers together, measures again and animates the difference away. The change
 * must therefore be made before that frame. Recorded containers wait in a shared map, where the
 * first record of a frame stays.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { prefersStillness } from '../../runtime/kit/visibility'

const MOST_CHILDREN = 300
const FARTHEST = 3000

interface Snapshot {
  boxes: Map<Element, DOMRect>
  scroll: string
}

const pending = new Map<Element, Snapshot>()

/**
 * Boxes are measured against the viewport, so scrolling the page or the container would look like
 * a move of the children.
 */
const scrollOf = (container: Element) => [scrollX, scrollY, container.scrollLeft, container.scrollTop].join()

/** Called just before a container's children change: those that get another place slide there. */
export function flipHolder(container: HTMLElement | null | undefined): void {
  if (!container || pending.has(container) || prefersStillness()) return
  const count = container.children.length
  if (count > MOST_CHILDREN) log(`flip: ${count} children in ${container.localName} — over limit, not animating`)
  if (count === 0 || count > MOST_CHILDREN || !container.offsetWidth) return
  const all = Array.from(container.children, child => [child, child.getBoundingClientRect()] as const)
  const boxes = new Map(all.filter(([, box]) => box.width || box.height))
  if (boxes.size === 0) return
  // Must come before the entry is set: only the first container of a frame finds the map empty and
  // asks for the callback.
  if (pending.size === 0) requestAnimationFrame(slideAll)
  pending.set(container, { boxes, scroll: scrollOf(container) })
}

function slideAll(): void {
  const snapshots = [...pending]
  pending.clear()
  for (const [container, snapshot] of snapshots) {
    if (!container.isConnected) continue
    if (scrollOf(container) === snapshot.scroll) slide(container, snapshot.boxes)
    else log('flip: scrolled between snapshot and measure — animation skipped')
  }
}

function slide(container: Element, boxes: Snapshot['boxes']): void {
  // Children taken out or moved elsewhere drop out here. New ones have no earlier box, so they
  // appear without sliding.
  const staying = [...boxes].filter(([child]) => child.parentElement === container)
  const shifts = staying.flatMap(([child, was]) => {
    const now = child.getBoundingClientRect()
    // A child that went from left 100 to 160 gets x = -60: it starts 60px to the left, where it
    // was, and slides to 0.
    const [x, y] = [was.left - now.left, was.top - now.top]
    return (now.width || now.height) && (x || y) ? [{ child, x, y }] : []
  })
  const near = shifts.filter(({ x, y }) => Math.max(Math.abs(x), Math.abs(y)) <= FARTHEST)
  for (const { child, x, y } of near) {
    child.animate({ translate: [`${x}px ${y}px`, '0 0'] }, { duration: 200, easing: 'cubic-bezier(.2, .7, .3, 1)' })
  }
  const far = shifts.length - near.length
  if (far) log(`flip: ${far} element(s) moved over ${FARTHEST}px — looks like a rebuild, not animated`)
  const removed = boxes.size - staying.length
  if (env.DEBUG && (near.length || removed)) {
    log(`flip: ${container.localName} — ${near.length} moved, ${removed} removed, ${boxes.size} tracked`)
  }
}
