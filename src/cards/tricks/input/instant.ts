import { log, logWarn } from '../../../base/log'
import type { End, Scope } from '../../../base/scope'
import { slot } from '../../../base/slots'
import { isTestAudience } from '../../../base/test-audience'
import { isRefusal } from '../../../gate/reply'
import type { TableEvent } from '../../../table/records'
import type { Card } from '../../deck/card'
import type { Cards } from '../cards'
import type { CardRoutes } from '../records'
import { instantMoveRefusal } from './rules'

interface Pending {
  card: Card
  plno: number
  endTimer?: End
}

/** So long after its pause the service has to confirm the card. */
const PATIENCE = 2000

type View = Pick<Cards, 'game' | 'clock' | 'holders' | 'trick' | 'input' | 'counters' | 'trickGame'>

/** The next lead, made while the service still pauses after a trick: on the table at once, and back if it is not confirmed. */
export class InstantMove implements CardRoutes {
  private isOffered = false
  private pending: Pending | undefined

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
    if (type === 'findeal') this.rollbackInstantMove('findeal')
  }

  ondealend(): void {
    this.take('newdeal')
  }

  instantMoveAllowed(card: Card): boolean {
    const { game, trick, input, holders, trickGame } = this.view
    const refusal = instantMoveRefusal({
      isOffered: this.isOffered,
      isPending: this.pending !== undefined,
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
    const { game, trick, input, holders } = this.view
    const { hand: plno = -1, until = 0 } = trick.pause ?? {}
    const place = holders.cardMove[plno]
    if (!place) return
    trick.pause = undefined
    trick.sweepShownTrick(true)
    log(`instantmove: ${card.str} from hand ${plno}`)
    trick.put(place, [card])
    place.changes.applyNow()
    const pending: Pending = { card, plno }
    this.pending = pending
    void game.commands.send('move', `premoved ${card.str}`).then(reply => {
      if (this.pending !== pending) return
      if (!isRefusal(reply)) this.awaitCardMove(pending, until, JSON.stringify(reply))
      else this.rollbackInstantMove(`server refused: ${JSON.stringify(reply)}`)
    })
    input.cardLeft(card, plno, true)
    game.watcher.delay('cardsmoved')
  }

  /** The same card confirms the move; any other undoes it. */
  hearCardMove(text: string): void {
    const { pending } = this
    if (!pending) return
    if (text !== `${pending.plno}${pending.card.str}`) {
      this.rollbackInstantMove(`other cardmove ${text}`)
      return
    }
    pending.endTimer?.()
    this.pending = undefined
  }

  rollbackInstantMove(reason: string, report = false): void {
    const pending = this.take(reason)
    if (!pending) return
    const { game, holders, trick } = this.view
    const { card, plno } = pending
    const hand = holders.hand(plno)
    if (hand && holders.cardMove[plno]?.has(card)) {
      hand.add(card)
      trick.countCard(-1)
    }
    game.watcher.delay('cardsmoved')
    if (!report || game.phase.gameState !== 'cardplay') return
    slot('bugReport')?.(`instantmove: rollback ${card.str} of hand ${plno}: ${reason}`)
  }

  private awaitCardMove(pending: Pending, until: number, reply: string): void {
    const { clock } = this.view
    const ms = Math.max(0, until - clock.now()) + PATIENCE
    pending.endTimer = this.scope.after(clock, ms, () =>
      this.rollbackInstantMove(`no cardmove from server in ${ms}ms after reply ${reply}`, true),
    )
  }

  private take(reason: string): Pending | undefined {
    const { pending } = this
    this.pending = undefined
    pending?.endTimer?.()
    if (pending) logWarn(`instantmove: rollback ${pending.card.str}: ${reason}`)
    return pending
  }
}
