/*
 * Turns a stored deal into replay frames and books the chips of its actions on the table.
 * parseProto adds a start frame and then those of framesOf; when an action is routed,
 * route_playeracts computes the new bet and stack and routes them as ordinary records. On a live
 * table the class keeps the text of the latest deal, and a preview window that is released with
 * the game's scope.
 */
import type { ReplayParams } from '../../table/parts/replay'
import { Vgame } from '../../table/vgame'
import { toHundredths } from './amounts'
import type { Poker } from './poker'
import { framesOf } from './protocol'
import type { PokerRoutes, SeatAction } from './records'

/**
 * Works on a copy, so the table's own list changes only through the routed record.
 */
const withEntry = (list: readonly string[], seat: number, entry: string) =>
  Object.assign([...list], { [seat]: entry }).join()

/** Plays a stored deal on this table, and opens the last deal of a live one in a window. */
export class DealReplay implements PokerRoutes {
  private dealProto = ''
  private preview: Vgame | undefined

  constructor(private readonly poker: Pick<Poker, 'game' | 'seats' | 'centre'>) {}

  start(): void {
    this.poker.game.scope.add(() => this.preview?.release())
  }

  route_dealproto(text: string): void {
    this.dealProto = text
  }

  openLastDeal(): void {
    if (!this.dealProto) return
    if (this.preview?.options.setproto !== this.dealProto) this.preview?.release()
    const id = `${this.poker.game.item}_proto`
    this.preview = new Vgame({ id, game: 'poker', bigwindow: true, replay: true, setproto: this.dealProto })
    void this.preview.show()
  }

  async parseProto(protocol: string, { hands }: ReplayParams): Promise<void> {
    const { replay } = this.poker.game
    // Awaited, so that the start frame is added before any action.
    await replay.addFrame({ name: 'start', snapshot: 'make' })
    for (const frame of framesOf(protocol, hands)) replay.protocol?.addFrame(frame)
  }

  makeSnapshot(records: Record<string, unknown>): void {
    const { game, seats, centre } = this.poker
    Object.assign(records, {
      bets: seats.arrbets.join(),
      cash: game.stakes.cash.join(),
      flops: centre.flop.map(flop => (flop.isOpened() ? flop.str : '')),
      pot: centre.bank ? { bank: centre.bank } : '',
      combines: seats.combines.join(),
    })
  }

  route_playeracts(action: SeatAction | undefined): void {
    const { game, seats } = this.poker
    seats.route_bet(action)
    // A check or a fold shows its word but moves no chips.
    if (!action?.value) return
    const { plno, text, value } = action
    const [first, second] = (seats.arrbets[plno] ?? '').split(' ')
    // The value is what the action adds: with "raise 60" on the table, 40 more gives 100, and a
    // stack of 500 falls to 460. A bare "60" has its amount in the first word.
    const bet = toHundredths((Number(second) || Number(first) || 0) + value)
    const stack = toHundredths((Number(game.stakes.cash[plno]) || 0) - value)
    game.vgame.route({
      bets: withEntry(seats.arrbets, plno, `${text.toLowerCase()} ${bet}`),
      cash: withEntry(game.stakes.cash, plno, String(stack)),
    })
  }
}
