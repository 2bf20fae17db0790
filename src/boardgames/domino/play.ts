import { log } from '../../base/log'
import type { Card } from '../../cards/deck/card'
import { shownRect } from '../../cards/layout/measure'
import type { MoveRecord } from '../../cards/tricks/records'
import { numberOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { construct, hide, makeVisible } from '../../runtime/kit/elements'
import { countBones, dominocardstr, orient, type TailBones } from './bones'
import type Domino from './domino'
import { seatElement } from './effects'
import type { DominoMove, DominoRoutes } from './records'
import type { Item } from './tails'

/** So long after a move, points that come are taken for its own. */
const GAIN_WITHIN_MS = 2500

/** Bones that go from the hands to the chain, by the service's word or the user's hand. */
export class Play implements DominoRoutes {
  readonly twoDoubles = construct('button.twodoubles.chip.on.fastbutton.claimposition.display_none {Twodoubles}')
  private offer: MoveRecord | undefined
  private lastMove: { bone: Item; at: number } | undefined
  /** The user's bone, until the service answers or tells of it, or its deal is over. */
  private untold: Item | undefined

  constructor(private readonly table: Domino) {}

  start(): void {
    this.table.game.areas.fastButtonsParent.append(this.twoDoubles)
    this.twoDoubles.onclick = () => {
      void hide(this.twoDoubles)
      void this.send('twodoubles')
    }
  }

  /** The bone that has just been played, while it lies in the chain. */
  get freshBone(): Item | undefined {
    const { clock, tails } = this.table
    const { bone, at = 0 } = this.lastMove ?? {}
    return bone && clock.now() - at <= GAIN_WITHIN_MS && tails.items.flat().includes(bone) ? bone : undefined
  }

  route_dominotails(bones: TailBones): void {
    const { tails, chain } = this.table
    if (!this.isBeforeOwn(bones) && tails.set(bones)) chain.renderSoon()
  }

  /** A line that returns brings what lay there before a bone that is still on its way. */
  private isBeforeOwn(bones: TailBones): boolean {
    const { untold, table } = this
    const before = table.tails.items.map(tail => tail.flatMap(item => (item === untold ? [] : item.value)))
    const isSame = before.every((tail, number) => tail.join() === (bones[number] ?? []).join())
    return !!untold && isSame && countBones(bones) === countBones(before)
  }

  ondealend(): void {
    const { tails } = this.table
    this.untold = undefined
    this.route_dominotails(Array.from({ length: Math.max(2, tails.items.length) }, () => []))
    tails.hideTargets()
  }

  route_move(move: MoveRecord | undefined): void {
    this.offer = move
    if (!move) this.table.tails.hideTargets()
    void makeVisible(this.twoDoubles, (numberOf(move?.raw.doubles) ?? 0) >= 2)
  }

  route_dominomove(move: DominoMove | undefined): void {
    if (!move) return
    const own = dominocardstr(this.untold?.value ?? '')
    // The clock may have played the very bone that was pressed.
    if (move.moves.some(({ bone }) => dominocardstr(bone) === own)) this.untold = undefined
    this.applyMove(move)
  }

  /** The bone lies at once; the service's word follows. */
  drop(card: Card, tail: number): void {
    const { trick, tails, chain, game } = this.table
    const hand = card.owner
    trick.countCard()
    game.seats.getPlayer(hand?.plno ?? -1)?.showArrow(false)
    this.applyMove({ seat: hand?.plno, moves: [{ tail, bone: card.str, length: 0 }] })
    const bone = (this.untold = tails.tail(tail).at(-1))
    void this.send(`${card.str} ${tail}`, isRefused => {
      if (this.untold !== bone) return
      this.untold = undefined
      if (!isRefused) return
      if (tails.tail(tail).at(-1) === bone) tails.cut(tail, -1)
      hand?.add([card])
      chain.renderSoon()
    })
  }

  private applyMove({ seat, moves }: DominoMove): void {
    const { tails, holders, game, input, chain, hands, clock, scope } = this.table
    const hand = holders.hand(seat)
    for (const { tail, bone, length } of moves) {
      const shown = tails.tail(tail)
      const card = hand?.find(dominocardstr(bone))
      if (length === 0 || length !== 2 * shown.length) {
        const item = tails.append(tail, orient(tails.bones, tail, bone))
        const from = shownRect(card) ?? shownRect(seatElement(this.table, seat))
        item.flyIn = from && { from, isClosed: !card }
        this.lastMove = { bone: item, at: clock.now() }
      } else if (dominocardstr(shown.at(-1)!.value) !== dominocardstr(bone)) {
        void game.commands.send('move', 'checkposition')
        continue
      }
      // A bone that was offered is played. A rival's one ends no offer: it may be told after the offer that it led to.
      if (card) input.playedElsewhere([card])
      if (card) hand?.remove(card)
      else log(`domino: ${bone} is not in the hand of seat ${seat}`)
      card?.hide()
    }
    if (!input.onParams) tails.hideTargets()
    requestAnimationFrame(() => {
      if (scope.ended) return
      chain.renderChain()
      hands.checkStrayCards(undefined, true)
    })
  }

  /** A refused move is taken back and offered again, and the service is asked how things stand. */
  private async send(text: string, onAnswer?: (isRefused: boolean) => void): Promise<void> {
    const { game, scope, input } = this.table
    const { offer } = this
    const isRefused = isRefusal(await game.commands.send('move', text))
    if (scope.ended) return
    onAnswer?.(isRefused)
    if (!isRefused) return
    if (offer === this.offer) {
      input.offer(offer)
      this.route_move(offer)
    }
    await game.commands.send('move', 'checkposition', { toService: true })
  }
}
