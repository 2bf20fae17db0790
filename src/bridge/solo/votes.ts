import type { CardCode } from '../../cards/deal/cards'

/** What a solver says of the cards of the seat to move. */
export interface Valued {
  readonly plays: readonly { suit: string; rank: string; equals: readonly string[]; score: number }[]
  /** Fewer tricks are better. */
  readonly misere?: boolean
}

/** The card of a play and those that are worth the same. */
export const cardsOfPlay = ({ suit, rank, equals }: Valued['plays'][number]): CardCode[] =>
  [rank, ...equals].map(each => (suit + each).toLowerCase())

/**
 * The robot's best cards over several layouts: those that are best in most of the layouts where it does best.
 * Suits in which the layouts differ are spared, so that the user goes on guessing.
 */
export function bestCards(answers: readonly Valued[], changedsuits: ReadonlySet<string>): CardCode[] {
  const plays = answers.flatMap(({ plays, misere }) =>
    plays.map(play => ({ cards: cardsOfPlay(play), value: misere ? -play.score : play.score })),
  )
  const best = Math.max(...plays.map(({ value }) => value))
  const votes = new Map<CardCode, number>()
  for (const { cards, value } of plays) {
    if (value === best) for (const card of cards) votes.set(card, (votes.get(card) ?? 0) + 1)
  }
  const most = Math.max(...votes.values())
  const chosen = [...votes.keys()].filter(card => votes.get(card) === most)
  const quiet = chosen.filter(card => !changedsuits.has(card.charAt(0)))
  return quiet.length > 0 ? quiet : chosen
}
