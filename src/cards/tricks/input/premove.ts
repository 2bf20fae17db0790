import { log } from '../../../base/log'
import type { End, Scope } from '../../../base/scope'
import { getAttr } from '../../../runtime/settings'
import type { TableEvent } from '../../../table/records'
import type { Card } from '../../deck/card'
import type { Cards } from '../cards'
import type { CardRoutes } from '../records'
import { canPremove } from './rules'

/** The second click of a double click on a card is no wish to play its neighbour next. */
const REST_AFTER_MOVE = 500
const PLAYED_AFTER = 510

/** When the user last played a card by hand, at any table. */
let lastManualMove = 0

type View = Pick<Cards, 'game' | 'clock' | 'holders' | 'hands' | 'trickGame'>

/** A card chosen while others are still playing to the trick; it goes by itself when its turn comes. */
export class Premove implements CardRoutes {
  /** True while the chosen card is being dropped. */
  isPlaying = false
  private premoveLead: { lead: number; suit: string | undefined } | undefined
  /** The first card of the trick for which cards were chosen. */
  private chosenFor: string | undefined
  private endWait: End | undefined

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  route_state(): void {
    this.checkPremoveLead()
  }

  route_event({ type }: TableEvent): void {
    if (type === 'findeal') for (const card of this.marked()) delete card.dataset.premove
  }

  /** Notes who led the running trick, and takes the mark from cards that cannot follow. */
  checkPremoveLead(): void {
    const { game, holders, trickGame } = this.view
    this.forgetLead()
    if (!game.seats.isRealPlayer || !getAttr('premove') || !trickGame || game.phase.gameState !== 'cardplay') return
    // The suit to follow is that of the trick's first card, whoever played last.
    const [lead] = holders.playedSeats.sort((a, b) => holders.stackingOf(a) - holders.stackingOf(b))
    const first = holders.cardMove[lead ?? -1]?.cards[0]?.str
    if (lead !== undefined) this.premoveLead = { lead, suit: first?.charAt(0) }
    const isOver = first !== this.chosenFor
    for (const card of this.marked())
      if (card.dataset.premove === '1' && (isOver || !this.canPremove(card))) delete card.dataset.premove
    this.chosenFor = first
  }

  forgetLead(): void {
    this.premoveLead = undefined
  }

  noteManualMove(): void {
    lastManualMove = this.view.clock.now()
  }

  toggle(card: Card): void {
    if (!this.premoveLead) return
    const since = this.view.clock.now() - lastManualMove
    if (since < REST_AFTER_MOVE) log(`Premove ${card.str} blocked by time after move ${since}ms`)
    else if (card.dataset.premove) delete card.dataset.premove
    else if (!this.canPremove(card)) log(`NO premove for ${card.str} after ${this.premoveLead.suit}`)
    else {
      this.choose(card)
      log(`Set premove card ${card.str}. After move ${since}ms `)
    }
  }

  choose(card: Card): void {
    for (const other of card.owner?.cards ?? []) delete other.dataset.premove
    card.dataset.premove = '1'
  }

  /** `drop` puts the card on the table if its offer is still open, and tells whether it did. */
  playPremove(card: Card, drop: () => boolean | undefined): void {
    log(`Automove found ${card.str}, 500ms until premove`)
    this.endWait?.()
    this.endWait = this.scope.after(this.view.clock, PLAYED_AFTER, () => {
      log(`Trying premove ${card.str}`)
      this.isPlaying = true
      try {
        if (!drop()) return
      } finally {
        this.isPlaying = false
      }
      log('Premove succeed')
      this.view.hands.checkStrayCards(card.str)
    })
  }

  private canPremove({ owner, str }: Card): boolean {
    const { game, holders, trickGame } = this.view
    if (!this.premoveLead || !trickGame || !owner?.isHand) return false
    const seat = Number(owner.id)
    const { contract } = game.contracts
    return canPremove(str.charAt(0), {
      game: trickGame,
      mySeat: game.seats.myPlace,
      declarer: contract?.declarer,
      strain: contract?.bid.charAt(0),
      led: this.premoveLead.suit,
      seat,
      hasPlayed: holders.playedSeats.includes(seat),
      holdsSuit: suit => owner.cards.some(card => card.str.startsWith(suit)),
    })
  }

  private marked(): Card[] {
    return [...this.view.holders.cards.allSet].filter(card => card.dataset.premove)
  }
}
