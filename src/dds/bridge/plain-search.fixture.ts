import { RANKS, type Strain } from './board'

/** Tricks of the first hand's side when it leads `card`, found by trying everything. Cards are texts like "TS". */
export function bestTricks(hands: readonly (readonly string[])[], trump: Strain, card: string): number {
  return play(hands, trump, [card])
}

/** `hands` begin with the leader's; `trick` ends with the card being played. */
function play(hands: readonly (readonly string[])[], trump: Strain, trick: readonly string[]): number {
  const player = trick.length - 1
  const left = hands.map((hand, place) => (place === player ? hand.filter(card => card !== trick[player]) : hand))
  if (trick.length < 4) {
    const hand = left[trick.length]!
    const following = hand.filter(card => card.charAt(1) === trick[0]!.charAt(1))
    const results = (following.length > 0 ? following : hand).map(card => play(left, trump, [...trick, card]))
    return trick.length % 2 === 0 ? Math.max(...results) : Math.min(...results)
  }
  const winner = winnerOf(trick, trump)
  const won = winner % 2 === 0 ? 1 : 0
  if (left[0]!.length === 0) return won
  const next = [0, 1, 2, 3].map(step => left[(winner + step) % 4]!)
  const best = Math.max(...next[0]!.map(card => play(next, trump, [card])))
  return won + (won ? best : next[0]!.length - best)
}

function winnerOf(trick: readonly string[], trump: Strain): number {
  const strengths = trick.map(card => {
    const suit = card.charAt(1)
    return RANKS.indexOf(card.charAt(0)) + (suit === trump ? 200 : suit === trick[0]!.charAt(1) ? 100 : 0)
  })
  return strengths.indexOf(Math.max(...strengths))
}
