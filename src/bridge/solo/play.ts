/*
 * Leads a solo table through bidding and play, feeding each step to the table as records through
 * `frames`. `startPhase` takes up a deal where it stands; calls go through `makeBid` and
 * `offerCall` until there is a contract, and `startContract` then turns to the cards. From there
 * `startmove` opens a turn and `cardMove` plays its card, handing back to `startmove` unless the
 * puzzle has ended. The position itself lives in the shared `deal`, while `phase` belongs to this
 * class and decides which input is accepted. `undo` goes back over the same path, from the cards
 * into the auction if need be.
 */
import { log } from '../../base/log'
import { bbo } from '../../cards/deal/calls'
import { type CardCode, readHand } from '../../cards/deal/cards'
import { numberOf, recordOf } from '../../gate/read'
import type { Deal } from './deal'
import type { Frames } from './frames'
import type { Puzzle } from './puzzle'
import type { Robots } from './robots'

export interface PlayView {
  readonly deal: Deal
  readonly frames: Frames
  readonly robots: Pick<Robots, 'cancel' | 'robotMove' | 'playLater' | 'markOf' | 'checkContractFirstSolution'>
  readonly puzzle: Pick<Puzzle, 'result' | 'checkDone' | 'answer'>
  /** A call or a card was made or taken back. */
  positionChanged(): void
}

const LAST_CARD_PAUSE = 400

/** The rules of a solo table: whose turn it is, what may be played, and what may be taken back. */
export class Play {
  /**
   * As long as it is undefined, calls, cards from outside and undo are all refused.
   */
  phase: 'bidding' | 'playing' | undefined

  constructor(private readonly solo: PlayView) {}

  /** Goes on from where the deal stands. */
  startPhase(): void {
    const { deal, puzzle } = this.solo
    if (puzzle.result) return
    // With cards already played the turn is opened directly: `startContract` would take them back
    // through `reinit`.
    if (deal.contract.isvalid && deal.trick.cardsplayed > 0) {
      this.setPhase('playing')
      this.startmove()
    } else if (deal.contract.isvalid) this.startContract()
    else if (deal.isbridge && (!deal.isviewer || !deal.auction.isEmpty || this.phase === 'bidding')) this.offerCall()
  }

  private setPhase(phase: 'bidding' | 'playing'): void {
    this.phase = phase
    this.solo.frames.set({ state: phase })
  }

  // ---- Bidding

  sendAuction(): void {
    const { auction } = this.solo.deal
    const isShown = !auction.isEmpty || this.phase === 'bidding'
    // The dealer's letter goes in front of the calls: dealer 2 gives "s", and a missing dealer
    // counts as 0, "n".
    this.solo.frames.set({
      auction: isShown ? auction.web_str : '',
      auction_b: isShown ? 'nesw'.charAt(auction.dealer ?? 0) + auction.bbo_str : '',
    })
    for (const [bidno, { explain, alert }] of auction.bids.entries()) {
      if (explain || alert) this.solo.frames.set({ onebidexplain: { bidno, explanation: explain || '!' } })
    }
  }

  /** Starts the bidding anew. */
  setAuction(): void {
    this.solo.deal.auction.clear()
    this.reinit()
    this.backToBidding()
    this.offerCall()
  }

  /**
   * The contract has to go as well, because a valid one would make `startPhase` turn to the cards
   * again. The empty contract is then sent, which clears it on the table.
   */
  private backToBidding(): void {
    const { deal, frames, robots } = this.solo
    robots.cancel()
    frames.set({ move: '', premove: '', ddnextplay: '' })
    deal.contract.clear()
    this.sendContract()
  }

  private offerCall(): void {
    const { deal, frames } = this.solo
    const { auction } = deal
    // When the auction names nobody to call, the seat to move stays as it was.
    deal.next = auction.getNext ?? deal.next
    this.setPhase('bidding')
    this.sendAuction()
    // A deal that was passed out waits for an undo.
    frames.set(auction.isdone ? { arrows: '', bidbox: '' } : { arrows: deal.next, bidbox: auction.makeBidBox() })
    const lastCall = (seat: number) => (seat === deal.next ? '' : (auction.getlastOf(seat)?.bid ?? ''))
    // The calls beside the seats are sent in the first round only: with four players, from the
    // fourth call on an empty text clears them. The seat to move is left blank.
    frames.set({ bids: auction.length < deal.maxplayers ? deal.seats.map(lastCall).join(',') : '' })
    this.solo.positionChanged()
  }

  makeBid(code: string): void {
    const { deal, frames, puzzle } = this.solo
    const { auction, contract } = deal
    if (this.phase !== 'bidding' || auction.isdone || puzzle.result) return void log('Bid where no auction')
    const call = auction.add(code)
    if (!call) return void log(`Wrong bid ${code}`)
    if (auction.isdone) contract.parse(auction.analyze.contract)
    // The contract is invalid both while the auction goes on and after a passed-out one, so both
    // return to `offerCall`, which offers no bidding box once the auction is done.
    if (!deal.isonemove && !contract.isvalid) return void this.offerCall()
    frames.set({ bidbox: '', bids: '' })
    this.sendAuction()
    // Where the puzzle asks for one move, the first call is the whole answer, whether or not it
    // ends the auction.
    if (deal.isonemove) puzzle.answer(bbo(call.bid))
    else this.startContract()
  }

  addExplain(record: unknown): void {
    const { bidno, explanation } = recordOf(record)
    // A missing number becomes -1, an index without a call, and so ends in the log line below.
    const call = this.solo.deal.auction.bids[numberOf(bidno) ?? -1]
    if (!call) return void log('Not found bid')
    call.explain = String(explanation ?? '')
    this.solo.frames.set({ onebidexplain: recordOf(record) })
    this.solo.positionChanged()
  }

  // ---- The play of the cards

  sendContract(): void {
    const { contract } = this.solo.deal
    // The table's plates know a doubling only as stars.
    const code = contract.contract.replaceAll('x', '*')
    // The table hears the records in order, so the old states are cleared before the declarer's
    // new one arrives. Declarer 2 with the text "4Sx" gives "24S*" as the contract and "4S*" as
    // the state of seat 2.
    this.solo.frames.set({
      event: 'clearstates',
      contract: contract.isvalid ? `${contract.declarer}${code}` : '',
      ...(contract.isvalid && { [`plrstate${contract.declarer}`]: code }),
    })
  }

  startContract(): void {
    const { deal, frames, robots } = this.solo
    if (!deal.contract.isvalid) return
    deal.next = deal.openingLeader
    frames.set({ bidbox: '', bids: '' })
    this.reinit()
    this.setPhase('playing')
    this.sendContract()
    robots.checkContractFirstSolution()
    this.startmove()
  }

  /** Takes all played cards back. */
  reinit(): void {
    const { deal, frames, robots } = this.solo
    // Comes before the redeal, so that a card still waiting to be played does not land in the
    // restored hands.
    robots.cancel()
    deal.redeal()
    frames.set({ move: '', bigstate: '', dialog: '', tricks: '', ddnextplay: '', tricklast: '', cardmoves: '' })
    deal.sendHands()
  }

  startmove(): void {
    const { deal, frames, robots } = this.solo
    const { next, trick } = deal
    const hand = deal.hands[next]
    const legal = hand?.count ? hand.getLegalMoves(trick.trickLead) : ''
    const isUsers = deal.isUserSeat(next)
    robots.cancel()
    // The arrow points at whichever seat is to move, but cards are offered for choice only on a
    // user's seat. An empty hand has no legal cards and clears both.
    frames.set({ arrows: legal ? next : '', move: legal && isUsers ? { on: { cards: `${next}:${legal}` } } : '' })
    const [card] = hand?.toArray() ?? []
    // In a viewer the robots are asked on the user's seats too. In a puzzle the user's last card
    // leaves no choice, so it is played for them after a pause.
    if (deal.isviewer || !isUsers) void robots.robotMove()
    else if (deal.ispuzzle && card && hand?.count === 1) robots.playLater(card, LAST_CARD_PAUSE)
    this.solo.positionChanged()
  }

  /** The cards that the seat to move may play. */
  get legalCards(): CardCode[] {
    const { hands, next, trick } = this.solo.deal
    const hand = hands[next]
    return hand?.count ? readHand(hand.getLegalMoves(trick.trickLead)).cards : []
  }

  /** A card from outside: the user's, or the move service's. */
  tryCard(card: CardCode): void {
    const { deal, puzzle } = this.solo
    if (this.phase === 'playing' && !puzzle.result && this.legalCards.includes(card)) this.cardMove(card)
    else log(`Wrong move ${card} from ${deal.next}`)
  }

  /**
   * Does not check that the card is legal; `tryCard` does that for cards from outside, and other
   * callers must pass one that the seat to move may play.
   */
  cardMove(card: CardCode): void {
    const { deal, frames, puzzle, robots } = this.solo
    const { trick, layouts, next } = deal
    const dummy = (deal.contract.declarer + 2) % 4
    // The layout and the mark belong to the position before the card, so both are read before
    // anything changes.
    const shownLayout = layouts.current
    const mark = robots.markOf(card)
    robots.cancel()
    // The dummy opens with the first card of a bridge deal. For declarer 3 that is (3 + 2) % 4 =
    // 1.
    if (deal.isbridge && trick.cardsplayed === 0 && deal.setOpened(dummy, true)) deal.sendHands([dummy])
    frames.set({ move: '', ddnextplay: deal.isviewer ? { prognosis: mark } : undefined, bigstate: '' })
    frames.set({ cardmove: `${next}${card}` })
    const wasLooking = layouts.shown !== undefined
    layouts.shown = undefined
    // In an ending the second to play need not be the dummy: a hand that is closed stays so.
    const follower = deal.nextMover()
    const wasOpen = deal.isOpened(follower)
    const winner = trick.playCard(card, true)
    deal.setOpened(follower, wasOpen)
    // All hands are sent again if the user was looking at a chosen layout, or if this card made
    // the layout in view fail and another took its place.
    if (wasLooking || layouts.current !== shownLayout) deal.sendHands()
    // Compared with `undefined` because a winning seat 0 would not pass a plain truth test.
    if (winner !== undefined) frames.set({ premove: winner })
    if (deal.isonemove && deal.isUserSeat(next)) puzzle.answer(card)
    else if (!puzzle.checkDone()) this.startmove()
  }

  // ---- Taking back

  get canUndo(): boolean {
    const { deal, puzzle } = this.solo
    if (deal.isonemove || puzzle.result || !this.phase) return false
    if (this.phase === 'bidding') return deal.auction.canUndo
    // With no card on the table an undo would reach into the auction, which a puzzle does not
    // allow.
    return deal.trick.cardsplayed > 0 ? deal.trick.canUndo : !deal.ispuzzle && deal.auction.canUndo
  }

  undo(): void {
    const { deal, frames } = this.solo
    const { trick, layouts } = deal
    if (!this.canUndo) return
    if (trick.cardsplayed === 0) {
      if (this.phase === 'playing') this.backToBidding()
      deal.auction.undo()
      this.offerCall()
      return
    }
    const shownLayout = layouts.current
    frames.set({ move: '', ddnextplay: '' })
    // At least one card comes back, then more until `isUndoneEnough` holds or none can be taken.
    // If seat 2 is the user's and 3 and 0 are robots, an undo after their three cards takes back
    // those of 0, 3 and 2, and seat 2 is to move.
    do deal.next = trick.undo()
    while (trick.canUndo && !this.isUndoneEnough)
    // A card taken back can revive a layout that had failed by it, which may change the one in
    // view.
    if (layouts.current !== shownLayout) deal.sendHands()
    this.startmove()
  }

  /** Robots would only play their cards again, so an undo goes back to a card that the user chose. */
  private get isUndoneEnough(): boolean {
    const { deal } = this.solo
    const { trick } = deal
    // While the cards still played are a beginning of the board's own `p`, whose turn it is does
    // not matter, and the undo runs on to the first card or to a `count` of 0. An empty `p` is
    // ruled out by name, since it would match an empty history.
    const isOnGivenLine = deal.ispuzzle && deal.boardData.p !== '' && deal.boardData.p.startsWith(trick.history_str)
    return isOnGivenLine ? trick.cardsplayed === 1 || trick.count === 0 : deal.isUserSeat(deal.next)
  }
}
