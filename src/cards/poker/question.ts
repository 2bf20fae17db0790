import type { Poker } from './poker'
import type { PokerRoutes } from './records'

declare module '../../table/watcher' {
  interface TableEvents {
    /** What the user prepared at a poker table has lost its question. */
    otherquestion: undefined
  }
}

const chipsIn = (bet = '') => Number(bet.trim().split(' ').at(-1)) || 0

/**
 * What a decision of the user answers: the street, the highest bet, and what they have on the table. The service may
 * offer the same on one street after another, so the offer alone does not tell; and what others buy or call changes no
 * price. With another question the user's turn ends, in whatever order it is told, also after a lost connection; and a
 * press that was meant for the former one does not count, though the button says the same.
 */
export class Question implements PokerRoutes {
  private asked = ''

  constructor(private readonly poker: Pick<Poker, 'game' | 'seats' | 'centre' | 'controlPanel'>) {}

  route_flops = () => this.check()
  route_addflops = () => this.check()
  route_bets = () => this.check()
  route_cash = () => this.check()
  onplacechanged = () => this.check()

  private check(): void {
    const { game, seats, centre, controlPanel } = this.poker
    const { myPlace } = game.seats
    const highest = Math.max(0, ...seats.arrbets.map(chipsIn))
    const asked = [centre.cards.join(), highest, chipsIn(seats.arrbets[myPlace]), game.stakes.cash[myPlace]].join(' ')
    if (asked === this.asked) return
    this.asked = asked
    controlPanel.dataset.decides = asked
    game.moments.end('turn')
    game.watcher.call('otherquestion')
  }
}
