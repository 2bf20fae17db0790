import { systemClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { glideChildren } from '../../runtime/animation/glide'
import { hands } from '../../runtime/input/hands'
import type { ListItem } from './list-item'
import { rootOf } from './scroller'

/** After the last scrolling the reader still looks for the place. */
const SETTLE_AFTER = 1200
const LOOK_MS = 5000

/**
 * Keeps the items of a list in their order, and still under the reader's hand: while the pointer moves over the list, or
 * it is being scrolled, nothing that can be seen changes its place. What leaves then leaves its cell empty for the next
 * comer, and all is put in order afterwards.
 */
export class Arrangement {
  /** Nothing has been read yet: items may still find their places. */
  isOpening = true
  private readonly scope = new Scope()
  private pointed: boolean
  private scrolling: ReturnType<typeof setTimeout> | undefined
  private readonly misplaced = new Set<ListItem>()
  private readonly gaps = new Set<Element>()

  constructor(
    private readonly list: HTMLElement,
    private readonly scroller: HTMLElement,
  ) {
    // In the next room the pointer rests where it was.
    this.pointed = list.matches(':hover')
    this.scope.listen(list, 'pointerenter', () => {
      this.pointed = true
    })
    this.scope.listen(list, 'pointerleave', () => {
      this.pointed = false
      this.settle()
    })
    const source = rootOf(scroller) ?? document
    this.scope.listen(source, 'scroll', () => this.scrolled(), { passive: true })
    // A pointer that was left there says nothing when it stops being one that reads.
    this.scope.add(systemClock.every(LOOK_MS, () => this.settle()))
  }

  end(): void {
    this.scope.end()
    clearTimeout(this.scrolling)
  }

  /** Puts the item where its keys say, at once or when nobody minds. */
  place(item: ListItem): void {
    const next = this.nextOf(item)
    const isInPlace = item.parentElement === this.list && this.isBefore(item, next)
    if (isInPlace) return
    if (!isSeen(item)) this.list.insertBefore(item, next)
    else if (this.isHeld && !(this.isBelowView(item) && this.isBelowView(next))) this.misplaced.add(item)
    else {
      this.glide()
      this.list.insertBefore(item, next)
    }
  }

  /** Puts unseen items in their order, which they have all learned at once. */
  sort(items: readonly ListItem[]): void {
    for (const item of items) item.remove()
    for (const item of [...items].sort(compare)) this.place(item)
  }

  /** Shows an item that waited unseen. */
  reveal(item: ListItem): void {
    const [gap] = this.isHeld ? this.gaps : []
    if (gap) {
      this.gaps.delete(gap)
      gap.replaceWith(item)
      this.misplaced.add(item)
    } else if (this.isHeld && !this.isBelowView(item.nextElementSibling)) {
      this.list.append(item)
      this.misplaced.add(item)
    } else if (!this.isOpening) this.glide()
    delete item.dataset.pending
  }

  remove(item: ListItem): void {
    this.misplaced.delete(item)
    if (item.parentElement !== this.list) return
    if (this.isHeld && isSeen(item) && !this.isBelowView(item)) {
      const gap = document.createElement('div')
      this.gaps.add(gap)
      item.replaceWith(gap)
    } else {
      if (isSeen(item) && !this.isOpening) this.glide()
      item.remove()
    }
  }

  private get isHeld(): boolean {
    return !this.isOpening && ((this.pointed && !hands().areAway) || this.scrolling !== undefined)
  }

  private scrolled(): void {
    clearTimeout(this.scrolling)
    this.scrolling = setTimeout(() => {
      this.scrolling = undefined
      this.settle()
    }, SETTLE_AFTER)
  }

  private settle(): void {
    if (this.isHeld || this.misplaced.size + this.gaps.size === 0) return
    this.glide()
    for (const gap of this.gaps) gap.remove()
    this.gaps.clear()
    // Out with all of them first: among the others each finds its place.
    const items = [...this.misplaced]
    this.misplaced.clear()
    for (const item of items) item.remove()
    for (const item of items) this.list.insertBefore(item, this.nextOf(item))
  }

  private glide(): void {
    glideChildren(this.list, this.scroller)
  }

  /** The child before which the item belongs; null at the end. Most items come last, so the search begins there. */
  private nextOf(item: ListItem): Element | null {
    let next: Element | null = null
    for (let child = this.list.lastElementChild; child; child = child.previousElementSibling) {
      if (child === item || !isKeyed(child) || this.misplaced.has(child)) continue
      if (compare(child, item) <= 0) break
      next = child
    }
    return next
  }

  private isBefore(item: Element, next: Element | null): boolean {
    let sibling = item.nextElementSibling
    while (sibling && sibling !== next && !isKeyed(sibling)) sibling = sibling.nextElementSibling
    return sibling === next
  }

  /** Whether a change at this child moves nothing on the screen. */
  private isBelowView(child: Element | null): boolean {
    let box = child?.getBoundingClientRect()
    for (let next = child?.nextElementSibling; next && box?.height === 0; next = next.nextElementSibling) {
      box = next.getBoundingClientRect()
    }
    const bottom = rootOf(this.scroller)?.getBoundingClientRect().bottom ?? innerHeight
    return !box?.height || box.top >= bottom
  }
}

const isKeyed = (child: Element): child is ListItem => (child as ListItem).sortKey !== undefined

const isSeen = (item: ListItem) => item.isConnected && item.dataset.pending === undefined

const compare = (one: ListItem, other: ListItem): number =>
  (one.sortKey ?? 0) - (other.sortKey ?? 0) || (one.sortIndex ?? 0) - (other.sortIndex ?? 0)
