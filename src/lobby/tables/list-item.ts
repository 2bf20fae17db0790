/**
 * What a live list and its items agree on. The list makes the element, names it, places it by `sortKey` and `sortIndex`,
 * and writes `data-topic`, `data-brief` and `data-paused`: hold no subscription now, and when it says "far", no drawing
 * either. The item tells with `itemresolved` whether its object exists, with `itemresort` that its place changed, with
 * `data-subscribed` which topic it follows, and with `data-answered` that the topic spoke.
 */
export interface ListItem extends HTMLElement {
  /** "9_101": the list's prefix and the object's id. */
  listId?: string
  sortKey?: number
  sortIndex?: number
  /** Added to every sort key that the list gives the item. */
  sortBias?: number
  /** Whether the object exists; undefined until the item knows. */
  resolved?: boolean | undefined
  /** Sets its sort key from its topic's records, and draws nothing yet. */
  takePlace?(records: Readonly<Record<string, unknown>>): void
}

declare global {
  interface HTMLElementEventMap {
    itemresolved: CustomEvent<{ alive: boolean }>
    itemresort: Event
    /** How many items a live list has. */
    listcount: CustomEvent<{ count: number }>
  }
}

/** Items that have yet to learn their place stand behind all others, as the service listed them. */
export const UNPLACED = 1e15

/** The number behind the last "_", by which items of equal keys are ordered. */
export const trailingNumber = (listId: string): number => Number(/\d+$/.exec(listId)?.[0] ?? 0)
