import type { Cardlayout } from '../../cards/deal/cardlayout'
import { type CardCode, readHand } from '../../cards/deal/cards'

/**
 * A deal's own layout and its variants: other ways in which the hidden cards may lie. One fails when a card is played
 * that it holds elsewhere, or that does not follow suit in it, and comes back when that card is taken back.
 */
export class Layouts {
  /** One that the user looks at, in place of the first that is live. */
  shown: Cardlayout | undefined
  private readonly failedBy = new Map<Cardlayout, CardCode>()

  constructor(
    readonly own: Cardlayout,
    readonly variants: readonly Cardlayout[] = [],
  ) {}

  get live(): Cardlayout[] {
    return [this.own, ...this.variants].filter(layout => !this.failedBy.has(layout))
  }

  get current(): Cardlayout {
    return this.shown ?? this.live[0] ?? this.own
  }

  get changedsuits(): Set<string> {
    return new Set(this.variants.flatMap(variant => [...variant.changedsuits]))
  }

  /** `lead`: the first card of the trick. */
  pullCard(card: CardCode, seat: number, lead?: CardCode): void {
    const { live } = this
    const allow = live.filter(({ hands }) => hands[seat]?.has(card))
    // The record of a real deal may hold a revoke.
    const followSuit = allow.filter(({ hands }) => readHand(hands[seat]!.getLegalMoves(lead)).cards.includes(card))
    const possible = new Set(followSuit.length > 0 ? followSuit : allow)
    for (const layout of live) {
      const hand = layout.hands[seat]
      if (possible.has(layout)) hand?.remove(card)
      else if (hand?.count) this.failedBy.set(layout, card)
    }
  }

  unplayCard(seat: number, card: CardCode): void {
    // A layout that failed by this card never gave it away, and neither did a hand of unknown cards.
    for (const { hands } of this.live) if (!hands[seat]?.closedCount) hands[seat]?.add(card)
    for (const [layout, cause] of this.failedBy) if (cause === card) this.failedBy.delete(layout)
  }

  redeal(): void {
    this.failedBy.clear()
    this.shown = undefined
    for (const layout of this.live) layout.redeal()
  }
}
