import type { End } from '../../base/scope'
import { type ListItem, UNPLACED } from './list-item'
import { learnPlaces } from './places'

/** So many new items ask for their records at once: more than a screen shows. */
const FIRST = 48

/**
 * New items wait unseen (`data-pending`) until they know what they show, at most for the grace period, so that a room
 * does not flicker with empty tiles. In a large hall only the first of them ask; the others follow when these are there.
 */
export class Arrivals {
  private readonly waiting = new Set<ListItem>()
  private readonly asking = new Set<ListItem>()
  private readonly timers = new Set<ReturnType<typeof setTimeout>>()
  private learning: { items: readonly ListItem[]; end: End } | undefined

  constructor(
    private readonly list: Element,
    private readonly graceMs: () => number,
    private readonly reveal: (item: ListItem, knowsItself: boolean) => void,
    private readonly sort: (items: readonly ListItem[]) => void,
  ) {}

  get isEmpty(): boolean {
    return this.waiting.size === 0
  }

  get isAsking(): boolean {
    return this.asking.size > 0
  }

  end(): void {
    this.learning?.end()
    for (const timer of this.timers) clearTimeout(timer)
  }

  add(item: ListItem): void {
    item.dataset.pending = ''
    this.waiting.add(item)
  }

  /** Wakes the first of the new items, once all of a message stand in their order; none while the list is far away. */
  open(isFar: boolean): void {
    const isLearning = this.learning?.items.some(item => this.waiting.has(item))
    if (isLearning || this.waiting.size === this.asking.size) return
    // Those that were asked for their places have gone.
    this.learning?.end()
    this.learning = undefined
    const unplaced = [...this.waiting].filter(({ sortKey = 0 }) => sortKey >= UNPLACED)
    if (isFar || unplaced.length <= FIRST) {
      this.ask(isFar)
      return
    }
    const end = learnPlaces(unplaced, () => {
      this.learning = undefined
      this.sort(unplaced.filter(item => this.waiting.has(item)))
      this.ask(false)
    })
    this.learning = { items: unplaced, end }
  }

  private ask(isFar: boolean): void {
    const batch = new Set(this.waiting)
    for (const child of this.list.children) {
      if (isFar || this.asking.size >= FIRST) break
      const item = child as ListItem
      if (!this.waiting.has(item) || this.asking.has(item)) continue
      this.asking.add(item)
      item.toggleAttribute('data-paused', false)
    }
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      for (const item of batch) this.settle(item, false)
    }, this.graceMs())
    this.timers.add(timer)
  }

  /** The item knows itself, or has left the list. */
  settle(item: ListItem, knowsItself = true): void {
    const isWaiting = this.waiting.delete(item)
    const wasAsking = this.asking.delete(item)
    if (isWaiting && item.isConnected) this.reveal(item, knowsItself)
    if (!wasAsking || this.asking.size > 0 || this.learning) return
    for (const rest of [...this.waiting]) this.settle(rest, false)
  }
}
