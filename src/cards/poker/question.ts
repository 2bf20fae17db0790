import type { Told } from '../../table/evidence'
import { handCodes } from '../deck/code'
import type { Poker } from './poker'
import { POKER_RECORDS, type PokerRoutes } from './records'

declare module '../../table/watcher' {
  interface TableEvents {
    /** What the user prepared at a poker table has lost its question. */
    otherquestion: undefined
  }
}

interface Bets {
  readonly flops: readonly string[]
  readonly bets: readonly string[]
  readonly cash: readonly string[]
}

const chipsIn = (bet = '') => Number(bet.trim().split(' ').at(-1)) || 0

/**
 * What a decision answers: the street, the highest bet, and what the user has on the table. The service may offer the
 * same on one street after another, so the offer alone does not tell; and what others buy or call changes no price.
 */
export const questionOf = ({ flops, bets, cash }: Bets, seat: number): string =>
  [
    flops.flatMap(cards => handCodes(cards, 'card')).length,
    Math.max(0, ...bets.map(chipsIn)),
    chipsIn(bets[seat]),
    cash[seat] ?? '',
  ].join()

/** Ends the user's turn when the question is another one, whatever the order in which that is told. */
export class Question implements PokerRoutes {
  private asked = ''

  constructor(private readonly poker: Pick<Poker, 'game' | 'seats' | 'centre'>) {}

  /** Whether these records ask something else than the table shows. */
  isOver(told: Told): boolean {
    const { flops, bets, cash } = POKER_RECORDS
    const now = { flops: flops(told.flops), bets: bets(told.bets), cash: cash(told.cash) }
    return questionOf(now, this.poker.game.seats.myPlace) !== this.asked
  }

  route_flops = () => this.check()
  route_addflops = () => this.check()
  route_bets = () => this.check()
  route_cash = () => this.check()
  onplacechanged = () => this.check()

  private check(): void {
    const { game, seats, centre } = this.poker
    const asked = questionOf({ flops: centre.cards, bets: seats.arrbets, cash: game.stakes.cash }, game.seats.myPlace)
    if (asked === this.asked) return
    this.asked = asked
    game.moments.end('turn')
    game.watcher.call('otherquestion')
  }
}
