export interface HandUpdate {
  seat: number
  /** A hand string; a leading "?" makes it conditional: "closed, unless you know better". */
  value: string
  /** The private topic that it came on: a seat, or "kibi". */
  view: string | undefined
}

/** The service's view "s" is open to everybody. */
export const isPrivate = (view: string | undefined): boolean => Boolean(view) && view !== 's'

/** Decides between what everybody is told of a hand and what this user alone is told. */
export class HandMemory {
  private readonly openHand = new Map<number, { cards: string; cond: boolean }>()
  private readonly seenHands = new Set<number>()

  /** The hand string to show; undefined when the hand stays as it is. */
  choose({ seat, value, view }: HandUpdate, mySeat: number): string | undefined {
    const cond = value.startsWith('?')
    const cards = cond ? value.slice(1) : value
    if (!isPrivate(view)) {
      this.openHand.set(seat, { cards, cond })
      return cond && (this.seenHands.has(seat) || seat === mySeat) ? undefined : cards
    }
    if (cards) this.seenHands.add(seat)
    else this.seenHands.delete(seat)
    const open = this.openHand.get(seat)
    return open && (!cards || !open.cond) ? open.cards : cards
  }

  newDeal(): void {
    this.seenHands.clear()
    // The private hand may come first, and what everybody saw of the last deal says nothing of it.
    for (const open of this.openHand.values()) open.cond = true
  }
}
