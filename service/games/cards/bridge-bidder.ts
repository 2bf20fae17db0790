import { sum } from '../../../src/base/numbers'
import { SUIT_SYMBOLS } from '../../../src/base/text'
import { SUITS } from '../../../src/cards/deal/cards'
import { type Auction, areAllies, callerOf, isBid, legalCalls, partnerOf } from './bridge-auction'
import { best, type Hand, heightOf, inSuit } from './pack'

const pointsOf = (hand: Hand) => sum(hand.map(card => Math.max(0, heightOf(card) - 10)))
const longest = (hand: Hand, suits = SUITS) => best([...suits], suit => inSuit(hand, suit).length)
const isBalanced = (hand: Hand) => sum([...SUITS].map(suit => Math.max(0, 3 - inSuit(hand, suit).length) ** 2)) <= 1

/**
 * A robot's call, with what it will say when asked. It opens and overcalls by its own cards. It knows no conventions,
 * so to find a sound contract with a partner who has bid, it looks at both their hands.
 */
export function robotCall(auction: Auction, hands: readonly Hand[]): { code: string; meaning: string } {
  const seat = callerOf(auction)
  const hand = hands[seat]!
  const wish = wishedBid(auction, hands, seat)
  const code = wish && legalCalls(auction).includes(wish) ? wish : 'pass'
  const points = pointsOf(hand)
  const from = points - (points % 3)
  const strength = code === 'n1' && points >= 15 && points <= 17 ? '15–17' : `${from}–${from + 5}`
  const suit = code.charAt(0)
  const length = SUIT_SYMBOLS[suit] ? `, ${Math.min(5, inSuit(hand, suit).length)}+${SUIT_SYMBOLS[suit]}` : ''
  return { code, meaning: `${strength} {bridge_points}${length}` }
}

function wishedBid(auction: Auction, hands: readonly Hand[], seat: number): string | undefined {
  const hand = hands[seat]!
  const points = pointsOf(hand)
  const bids = auction.calls.filter(isBid)
  const ours = bids.filter(call => areAllies(call.seat, seat))
  const cheapest = (strain: string, highest: number) =>
    legalCalls(auction).find(code => code.length === 2 && code.startsWith(strain) && Number(code[1]) <= highest)
  const suit = longest(hand)
  const isLong = inSuit(hand, suit).length >= 5

  if (bids.length === 0) {
    if (isBalanced(hand) && points >= 15 && points <= 17) return 'n1'
    if (isBalanced(hand) && points >= 20) return 'n2'
    return points >= 12 ? `${isLong ? suit : longest(hand, 'cd')}1` : undefined
  }
  const isNewSuit = !bids.some(({ code }) => code.startsWith(suit))
  if (ours.length === 0) return points >= 10 && isLong && isNewSuit ? cheapest(suit, points >= 12 ? 2 : 1) : undefined
  if (ours.every(call => call.seat === seat)) return undefined

  const goal = soundContract([...hand, ...hands[partnerOf(seat)]!])
  const last = ours.at(-1)!.code
  const hasSpoken = ours.some(call => call.seat === seat)
  if (!hasSpoken && points < 6 && goal.level < 3) return undefined
  // A first answer shows a suit of its own when there is room for it.
  const answer = !hasSpoken && isNewSuit && !last.startsWith(goal.strain) && cheapest(suit, Math.min(2, goal.level - 1))
  if (answer) return answer
  // A part score is played as low as can be, and left alone when it is ours already.
  if (goal.isGame) return goal.strain + goal.level
  return hasSpoken && last.startsWith(goal.strain) ? undefined : cheapest(goal.strain, goal.level)
}

function soundContract(cards: Hand): { strain: string; level: number; isGame: boolean } {
  const [major, minor] = [longest(cards, 'sh'), longest(cards, 'dc')]
  const together = (suit: string) => inSuit(cards, suit).length
  const strain = together(major) >= 8 ? major : together(minor) >= 8 && pointsOf(cards) < 24 ? minor : 'n'
  const points = pointsOf(cards) + (strain === 'n' ? 0 : together(strain) - 7)
  if (points >= 33) return { strain, level: points >= 37 ? 7 : 6, isGame: true }
  if (points >= 25 && strain !== minor) return { strain, level: strain === 'n' ? 3 : 4, isGame: true }
  return { strain, level: (points >= 23 ? 3 : 2) - (strain === 'n' ? 1 : 0), isGame: false }
}
