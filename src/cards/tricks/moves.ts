/*
 * Applies card records to the holders of the table. A played card goes to its seat's place in the
 * trick or to a named target, a card taken back returns to its hand, and the talon and the pack
 * are refilled from text. Plays pass through moveCards, which does the placing. The class keeps no
 * state but the view, so its methods work through the trick, holders and account they share.
 */
import { log } from '../../base/log'
import { type Card, needCheck } from '../deck/card'
import { Cardholder } from '../holder/cardholder'
import type { OwnMove } from './account'
import type { Cards } from './cards'
import { nextMoveSerial } from './holders'
import { type CardMove, type CardRoutes, readTrick, type Talon } from './records'

type View = Pick<
  Cards,
  | 'game'
  | 'table'
  | 'hooks'
  | 'layout'
  | 'clock'
  | 'account'
  | 'holders'
  | 'trick'
  | 'input'
  | 'premove'
  | 'findHolder'
  | 'battlePos'
>

const codesOf = (cards: readonly Card[]) => cards.map(card => card.str)

/** Cards that the service moves: played, taken back, turned up from the talon or the pack. */
export class Moves implements CardRoutes {
  constructor(private readonly view: View) {}

  route_cardmove(move: CardMove | undefined): void {
    if (!move) return
    const { account, holders, trick, premove } = this.view
    const hand = holders.hand(move.seat)
    if (move.isTakeBack) {
      // The spread makes a list of its own, which stays whole while its cards leave the place they
      // are read from.
      const cards = [...(holders.cardMove[move.seat]?.cards ?? [])]
      account.tellReturned(move.seat, codesOf(cards))
      if (hand?.countClosed) holders.returnToHand(hand, cards)
      else hand?.add(cards, { move: nextMoveSerial() })
      return
    }
    trick.pause = undefined
    trick.sweepShownTrick(true)
    const cards = holders.getCards(move.cards, hand)
    const [, line] = /^(?:B|battle)(\d)/.exec(move.target ?? '') ?? []
    account.tellPlayed(move.seat, codesOf(cards), line ? Number(line) : move.target ? 'away' : 'trick')
    this.moveCards(move, cards)
    if (holders.playedSeats.length === 1) premove.checkPremoveLead()
  }

  route_undocardmove(text: string): void {
    const { account, holders, trick } = this.view
    trick.dropTrickDone()
    if (!text) account.strikeOutAll()
    if (!text) return
    const seat = Number(text.charAt(0))
    const [card] = holders.getCards(text.slice(1))
    // An empty hand may be an open one, too.
    const isOpen = card && account.isTold(seat, card.str)
    // isTold was asked before this call, so isOpen holds what the account knew before the return
    // was told.
    account.tellReturned(seat, card ? [card.str] : [])
    const hand = holders.hand(seat)
    if (card && hand && holders.cardMove[seat]?.has(card)) holders.returnToHand(hand, [card], isOpen || hand.isOpened())
    else log(`Undo card ${text.slice(1)} is not in cardmove ${seat}`)
  }

  /** A move of the user does not count: its card lies where it is told, or is gone. */
  struckOut({ seat, code }: OwnMove, isInHand: boolean): void {
    const { holders, trick, game } = this.view
    const hand = holders.hand(seat)
    const [card] = holders.getCards(code)
    log(`own move ${seat}${code} does not count, ${isInHand ? 'back to the hand' : 'played'}`)
    if (!hand || !card) return
    // A card that is back in the hand already needs only a repaint. The count goes down below in
    // this case too, but not when the hand or the card is unknown.
    if (card.owner === hand) hand.repaint()
    else if (isInHand) hand.add(card, { move: nextMoveSerial() })
    else if (!trick.isShown) card.owner?.remove(card)
    trick.countCard(-1)
    game.watcher.delay('cardsmoved')
  }

  route_talon({ cards, target, from }: Talon): void {
    const { talon } = this.view.holders
    if (target === 'l') this.view.trick.setLastTrick(readTrick(cards))
    if (target === 'l' || !cards) {
      talon.clear()
      return
    }
    talon.setStr(cards)
    // With a start, the talon is first set there virtually, so that the move to the goal sets out
    // from it.
    const start = from && this.view.findHolder(from)
    if (start) talon.moveTo(start, 'virtual')
    const goal = this.view.findHolder(target || 'c')
    if (goal) talon.moveTo(goal)
  }

  route_pack(text: string): void {
    const { holders, game } = this.view
    if (text) holders.pack.setStr(text)
    else holders.pack.clear()
    game.contracts.checkTrumpVisible()
    this.checkPackPosition()
  }

  ondealend(): void {
    for (const card of this.view.holders.cards.allSet) {
      for (const mark of ['premove', 'solution', 'mistake', 'ddstricks']) delete card.dataset[mark]
      card.dataset.ownhistory = ''
      // A card that is dealt again comes up with the new ones.
      card.onScreen = undefined
      needCheck(card)
    }
  }

  route_state(): void {
    this.checkPackPosition()
  }

  checkPackPosition(): void {
    const { game, table, hooks, holders, layout } = this.view
    const { width = 0, height = 0 } = layout.measures?.panel ?? {}
    const isBelote = game.info.isbelot
    // Without measures both sizes are 0, which is not upright, so the new layout has room. A panel
    // of 400 by 700 has none while dominoPackAway is set. In the old layout a missing scale counts
    // as 1, which is enough.
    const hasSideRoom = table.newLayout ? !(height > width && hooks.dominoPackAway) : (hooks.dominoBackScale ?? 1) >= 1
    holders.pack.toggleClass('centered', isBelote && table.gameState === 'bidding')
    holders.pack.toggleClass('right', table.maxPlayers === 2 && (isBelote || (table.isdomino && hasSideRoom)))
  }

  private moveCards(move: CardMove, cards: Card[]): void {
    const { holders, trick, input, game } = this.view
    const place = holders.cardMove[move.seat]
    const target = move.target ? this.view.findHolder(move.target) : place
    const pos = move.target ? this.view.battlePos : undefined
    for (const card of cards) delete card.dataset.premove
    if (!(target instanceof Cardholder)) return
    if (cards.length === 0) {
      target.clear()
      return
    }
    // A move that is told twice ends here, before it can lower the closed count or count the card
    // again.
    if (target.has(cards)) return

    const hand = holders.hand(move.seat)
    if (hand?.countClosed) {
      log(`Animating from invisible hand ${move.seat}`)
      hand.placeToCenter(cards, { mode: 'virtual', resizeTo: place })
      // A closed hand has no such cards to give, so they start from its centre and its number
      // drops: 5 closed less 2 played leaves 3, and 1 less 2 stays at 0.
      hand.setClosed(Math.max(0, hand.countClosed - cards.length))
    }
    if (target === place) trick.put(place, cards)
    else {
      if (move.target === 'trash') target.placeToCenter(cards, { remove: true, move: true })
      else if (target.isHand) holders.returnToHand(target, cards)
      else target.add(cards, { z: trick.cardMoveIndex, pos, move: nextMoveSerial() })
      trick.countCard()
    }
    input.playedElsewhere(cards)
    game.watcher.delay('cardsmoved')
  }
}
