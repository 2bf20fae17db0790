import type { ListItem } from './list-item'
import { rootOf } from './scroller'

/** How far from the screen items are awake already, px: about as far as a hand scrolls while the service answers. */
const AHEAD = 300
/** Who scrolls back soon finds everything as it was. */
const REST_AFTER = 1000
/** So many items change in one frame, a row or two; the rest of a screenful follows in the next ones. */
const BATCH = 6

/** Lets only items near the screen live: the others carry `data-paused`, as all do while the whole list is far away. */
export class Nearby {
  private readonly near = new Set<ListItem>()
  private readonly waking = new Set<ListItem>()
  private readonly leaving = new Set<ListItem>()
  private readonly watcher: IntersectionObserver
  private timer: ReturnType<typeof setTimeout> | undefined
  private frame: number | undefined
  private isOff = false
  /** The grace of those who left is over. */
  private mayRest = false

  constructor(
    scroller: Element,
    private readonly onwake: (item: ListItem) => void,
  ) {
    const area = { root: rootOf(scroller), rootMargin: `${AHEAD}px 0px` }
    this.watcher = new IntersectionObserver(entries => this.moved(entries), area)
  }

  end(): void {
    this.watcher.disconnect()
    clearTimeout(this.timer)
    if (this.frame !== undefined) cancelAnimationFrame(this.frame)
  }

  /** An item that has a place on the page from now on. */
  watch(item: ListItem): void {
    this.watcher.observe(item)
    // It rests again when the watcher does not find it near.
    if (item.dataset.paused === undefined) this.near.add(item)
    this.update(item)
  }

  forget(item: ListItem): void {
    this.watcher.unobserve(item)
    for (const set of [this.near, this.waking, this.leaving]) set.delete(item)
  }

  /** While the whole list is far away nobody is near. */
  set off(on: boolean) {
    this.isOff = on
    for (const item of this.near) this.update(item)
    if (on) return
    for (const item of this.near) {
      this.watcher.unobserve(item)
      this.watcher.observe(item)
    }
  }

  private moved(entries: readonly IntersectionObserverEntry[]): void {
    for (const { target, isIntersecting, boundingClientRect } of entries) {
      const item = target as ListItem
      if (isIntersecting) {
        this.leaving.delete(item)
        if (!this.near.has(item)) this.waking.add(item)
      } else {
        this.waking.delete(item)
        // An item that hides itself must hear when to come back.
        if (this.near.has(item) && boundingClientRect.height > 0) this.leaving.add(item)
      }
    }
    if (this.waking.size > 0) this.plan()
    if (this.leaving.size > 0) this.timer ??= setTimeout(() => this.letRest(), REST_AFTER)
  }

  private letRest(): void {
    this.timer = undefined
    this.mayRest = true
    this.plan()
  }

  private plan(): void {
    this.frame ??= requestAnimationFrame(() => {
      this.frame = undefined
      if (this.waking.size > 0) this.work(this.waking, item => this.near.add(item))
      else if (this.mayRest) this.work(this.leaving, item => this.near.delete(item))
      if (this.leaving.size === 0) this.mayRest = false
      if (this.waking.size > 0 || this.mayRest) this.plan()
    })
  }

  private work(queue: Set<ListItem>, move: (item: ListItem) => void): void {
    for (const item of [...queue].slice(0, BATCH)) {
      queue.delete(item)
      move(item)
      this.update(item)
    }
  }

  private update(item: ListItem): void {
    const paused = !this.near.has(item) ? 'far' : this.isOff ? '' : undefined
    if (paused === item.dataset.paused) return
    if (paused !== undefined) item.dataset.paused = paused
    else {
      delete item.dataset.paused
      this.onwake(item)
    }
  }
}
