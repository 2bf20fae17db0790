import type { ListItem } from './list-item'

/** How far from the screen items are awake already, px: about as far as a hand scrolls while the service answers. */
const AHEAD = 500
const SLEEP_AFTER = 1000

/** Lets only items near the screen hold subscriptions: the others carry `data-paused` and keep what they showed. */
export class Nearby {
  private readonly near = new Set<ListItem>()
  private readonly leaving = new Set<ListItem>()
  private readonly watcher: IntersectionObserver
  private timer: ReturnType<typeof setTimeout> | undefined
  private isOff = false

  constructor(
    scroller: Element,
    private readonly onwake: (item: ListItem) => void,
  ) {
    const root = scroller === document.documentElement ? null : scroller
    this.watcher = new IntersectionObserver(entries => this.moved(entries), { root, rootMargin: `${AHEAD}px 0px` })
  }

  end(): void {
    this.watcher.disconnect()
    clearTimeout(this.timer)
  }

  /** An item that has a place on the page from now on. */
  watch(item: ListItem): void {
    this.watcher.observe(item)
    // It sleeps again when the watcher does not find it near.
    if (item.dataset.paused === undefined) this.near.add(item)
  }

  forget(item: ListItem): void {
    this.watcher.unobserve(item)
    this.near.delete(item)
    this.leaving.delete(item)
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
        this.near.add(item)
        this.update(item)
        // An item that hides itself must hear when to come back.
      } else if (this.near.has(item) && boundingClientRect.height > 0) this.leaving.add(item)
    }
    if (this.leaving.size > 0) this.timer ??= setTimeout(() => this.sleep(), SLEEP_AFTER)
  }

  private sleep(): void {
    this.timer = undefined
    for (const item of this.leaving) {
      this.near.delete(item)
      this.update(item)
    }
    this.leaving.clear()
  }

  private update(item: ListItem): void {
    const isAwake = !this.isOff && this.near.has(item)
    if (isAwake === (item.dataset.paused === undefined)) return
    item.toggleAttribute('data-paused', !isAwake)
    if (isAwake) this.onwake(item)
  }
}
