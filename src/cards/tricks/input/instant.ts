/*
 * Leads a card to the next trick before the service has offered that lead. Input asks
 * instantMoveAllowed about a pressed card and calls playInstantMove after a yes; the latter does
 * not check again. The card is put on the table and entered in the account first, and the command
 * follows. A refusal strikes the entry out at once; otherwise a timer does so after the pause, if
 * it is still there to strike.
 */
import { log } from '../../../base/log'
import type { Scope } from '../../../base/scope'
import { slot } from '../../../base/slots'
import { isTestAudience } from '../../../base/test-audience'
import { isRefusal } from '../../../gate/reply'
import type { TableEvent } from '../../../table/records'
import type { Card } from '../../deck/card'
import type { OwnMove } from '../account'
import type { Cards } from '../cards'
import type { CardRoutes } from '../records'
import { instantMoveRefusal } from './rules'

/** So long after its pause the service has to confirm the card. */
const PATIENCE = 2000

type View = Pick<Cards, 'game' | 'clock' | 'account' | 'holders' | 'trick' | 'input' | 'counters' | 'trickGame'>

/** The next lead, made while the service still pauses after a trick: on the table at once, and back if it is not confirmed. */
export class InstantMove implements CardRoutes {
  /**
   * Until the audience check has answered, every card is refused.
   */
  private isOffered = false

  constructor(
    private readonly view: View,
    private readonly scope: Scope,
  ) {}

  start(): void {
    void isTestAudience(0).then(isIn => {
      this.isOffered = isIn
    })
  }

  route_event({ type }: TableEvent): void {
    if (type === 'findeal') this.view.account.strikeOutAll()
  }

  instantMoveAllowed(card: Card): boolean {
    const { game, account, trick, input, holders, trickGame } = this.view
    const refusal = instantMoveRefusal({
      isOffered: this.isOffered,
      isPending: account.isWaiting,
      pause: trick.pause,
      state: game.phase.gameState ?? '',
      game: trickGame,
      contract: game.contracts.contract?.bid ?? '',
      mySeat: game.seats.myPlace,
      isSolo: game.isSolo,
      isOperator: game.roles.canOperate,
      isVugraph: game.info.isvugraph,
      trickCounts: this.view.counters.trickCounts,
      isMoveOn: input.isMoveOn,
      cardSeat: card.owner?.plno,
      cardOwner: card.owner?.id,
      isNextTrickOn: !trick.isShown && holders.playedSeats.length > 0,
    })
    if (refusal && trick.pause?.until) log(`instantmove: no — ${refusal}`)
    return !refusal
  }

  playInstantMove(card: Card): void {
    const { game, account, trick, input, holders } = this.view
    // Taken out first, because the pause is cleared below. Once it is gone, a further press is
    // refused for want of a pause.
    const { hand: seat = -1, until = 0 } = trick.pause ?? {}
    const place = holders.cardMove[seat]
    if (!place) return
    trick.pause = undefined
    trick.sweepShownTrick(true)
    log(`instantmove: ${card.str} from hand ${seat}`)
    trick.put(place, [card])
    place.changes.applyNow()
    // Entered before the command goes out, so that a refusal finds something to strike out. By the
    // isAhead mark Input strikes it out too, when the service offers a move after all.
    const move = account.put({ seat, code: card.str, isAhead: true })
    void game.commands.send('move', `premoved ${card.str}`).then(reply => {
      if (isRefusal(reply)) account.strikeOut(move)
      else this.awaitCardMove(move, until, JSON.stringify(reply))
    })
    input.cardLeft(card, seat, true)
    game.watcher.delay('cardsmoved')
  }

  /** The service has taken the card, and plays it after its pause. */
  private awaitCardMove(move: OwnMove, until: number, reply: string): void {
    const { clock, account, game } = this.view
    // With 1500 ms of the pause left this waits 3500 ms; with the pause already over, 2000 ms.
    const ms = Math.max(0, until - clock.now()) + PATIENCE
    this.scope.after(clock, ms, () => {
      // The order matters: the entry is struck out even when card play has ended, and just the
      // report is spared.
      if (!account.strikeOut(move) || game.phase.gameState !== 'cardplay') return
      slot('bugReport')?.(
        `instantmove: rollback ${move.code} of hand ${move.seat}: no cardmove from server in ${ms}ms after reply ${reply}`,
      )
    })
  }
}
