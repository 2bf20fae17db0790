/*
 * Turns the loose fields of a board into a Deal with layouts, contract, play and user seats, and
 * builds the records that announce it to the table. dealBoard runs its steps over one Deal in an
 * order that matters, because later steps read what earlier ones set: hands come before the
 * contract, mode and `myplace` before the closing of hands, and the play before the choice of the
 * user's seats. newDealFrame then only reads the finished deal.
 */
import { Cardlayout } from '../../cards/deal/cardlayout'
import { cardCodes } from '../../cards/deal/cards'
import { listOf, numberOf, textOf } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { Strategy } from '../strategy'
import { Deal, FULL_HAND, type Mode } from './deal'
import type { Frames, Records } from './frames'
import { Layouts } from './layouts'
import {
  boardNumberOf,
  dealerOf,
  type Fields,
  fieldText,
  handsOf,
  seatOf,
  seatStringOf,
  vulnerabilityOf,
} from './start-data'

const MODES: readonly Mode[] = ['view', 'puzzle', 'move', 'build']
/** A seat without a player goes by the name of its side. */
const SIDES = ['{North}', '{East}', '{South}', '{West}']
/** Vulnerability belongs to deals of a full pack. */
const FULL_DEAL = 10

/** Deals a board as far as it was bid and played. `tell` shows the user a remark on the deal. */
export function dealBoard(board: Fields, game: Deal['game'], frames: Frames, tell: (text: string) => void): Deal {
  const deal = new Deal(board, game, frames, tell)
  const me = seatOf(board.me)
  const rules = fieldText(board, 'strategy')
  layOut(deal)
  // Without `me` the board's mode is ignored and the Deal keeps the one it was made with. With
  // `me`, a missing or unknown mode becomes "puzzle".
  if (me !== undefined) deal.mode = MODES.find(mode => mode === board.mode) ?? 'puzzle'
  if (rules) deal.strategy = new Strategy(rules, tell)
  deal.goal = numberOf(board.goal)
  deal.vulnerable = vulnerabilityOf(board, deal.isbridge)
  deal.myplace = me
  readContract(deal)
  closeHands(deal)
  readPlay(deal)
  deal.next = seatOf(board.next) ?? deal.next
  // Once a card has been played the leader is settled, so the board's `next` may change him only
  // before that.
  if (deal.trick.cardsplayed === 0 && seatOf(board.next) !== undefined) deal.leader = deal.next
  chooseUserSeats(deal)
  return deal
}

function layOut(deal: Deal): void {
  const { board } = deal
  const hands = handsOf(board)
  const own = new Cardlayout(deal, hands, deal.isbridge ? 4 : Math.max(3, hands.length))
  const given = typeof board.variants === 'string' ? board.variants.split(',') : listOf(board.variants)
  const texts = given.flatMap(text => textOf(text) || [])
  // Variants are numbered from 2, so the first in the list gets 2.
  const variants = texts.map((text, index) => new Cardlayout(deal).variant(text, own, index + 2))
  deal.layouts = new Layouts(own, variants)
  deal.players = own.hands.map((_, seat) => seatStringOf(board, seat))
  if (deal.isbridge || own.maxplayers < 4) return
  const counts = own.hands.map(hand => (hand ? hand.count + hand.closedCount : 0))
  const fewest = Math.min(...counts)
  const lead = seatOf(board.lead)
  // One of the four seats sits out. With a known lead and hand sizes at most one apart, it is the
  // seat before the leader: lead 2 gives (2 + 3) % 4 = 1. Otherwise it is the first seat with the
  // fewest cards.
  deal.prefDummy = lead !== undefined && Math.max(...counts) - fewest <= 1 ? (lead + 3) % 4 : counts.indexOf(fewest)
}

function readContract(deal: Deal): void {
  const { board, auction, contract } = deal
  auction.setDealer(dealerOf(board))
  deal.next = dealerOf(board)
  deal.readAuction(fieldText(board, 'auction'))
  // The auction takes precedence: the contract fields are read only when there were no calls.
  if (auction.isEmpty) contract.parse(fieldText(board, 'contract'), fieldText(board, 'declarer'))
  const usual = deal.isbridge && contract.isvalid ? deal.nextMover(contract.declarer) : deal.next
  const leader = seatOf(board.leader) ?? seatOf(board.lead) ?? usual
  // A seat that takes no part cannot lead, so the lead passes to the next one that does.
  deal.leader = deal.seats.includes(leader) ? leader : deal.nextMover(leader)
  if (contract.isvalid) deal.next = deal.openingLeader
}

function closeHands(deal: Deal): void {
  const hidesOthers = deal.isbridge && deal.ispuzzle && deal.startCards === FULL_HAND
  // One character per seat: "e3" closes seats 1 and 3. A character that seatOf does not know
  // matches no seat.
  const hidden = [...fieldText(deal.board, 'hidden')].map(seatOf)
  for (const seat of deal.seats) deal.setOpened(seat, !hidden.includes(seat) && (!hidesOthers || seat === deal.myplace))
}

function readPlay(deal: Deal): void {
  const { board, trick } = deal
  if (trick.parse(fieldText(board, 'move')) > 0) deal.next = deal.nextMover(trick.lastplno)
  // Kept as two-character codes without separators, because robotMove compares this text with the
  // history and cuts out the next card by position.
  if (deal.ispuzzle) deal.boardData = { p: cardCodes(fieldText(board, 'p', '_p')).join('') }
  // The user of a one-move puzzle has only one move: what comes before it lies on the table.
  if (deal.contract.isvalid && (!deal.ispuzzle || deal.isonemove)) trick.playCardsBBO(fieldText(board, '_p', 'p'))
}

function chooseUserSeats(deal: Deal): void {
  const { contract } = deal
  // With all hands open, preferans robots play up to the user's turn; any other question is put to the seat to move.
  const hasRobots = deal.ispref && deal.isFullyKnown && deal.seats.every(seat => deal.isOpened(seat))
  const seat = deal.mode === 'move' && !hasRobots && deal.hands[deal.next]?.count ? deal.next : deal.myplace
  if (seat === undefined || deal.isviewer) return
  const isDeclaring = contract.isvalid && deal.isDeclarerSide(seat)
  if (isDeclaring) deal.playfor = deal.seats.filter(other => deal.isDeclarerSide(other))
  else deal.playfor = deal.ispref ? deal.seats.filter(other => other !== contract.declarer) : [seat]
  // A user on declarer's side becomes declarer. With south declaring and `me` north, `playfor` is
  // [0, 2], `myplace` turns from 0 to 2, and south's hand is opened as well.
  deal.myplace = isDeclaring ? contract.declarer : seat
  deal.setOpened(deal.myplace, true)
}

/** What the table hears of a new deal. Whatever the deal before it left is cleared. */
export function newDealFrame(deal: Deal, { title, location }: { title: string; location: string }): Records {
  const { board, game, isviewer, maxplayers, auction, prefDummy } = deal
  const cleared = 'state bigstate dialog tricks ddnextplay arrows contract bidbox undo move bids lastgame'.split(' ')
  // Board number 0 counts as no number.
  const number = boardNumberOf(board) || undefined
  const vuln = deal.startCards >= FULL_DEAL ? deal.vulnerable : undefined
  return {
    game: {
      type: game,
      group: 'cards',
      sides: maxplayers,
      pairs: deal.isbridge,
      title,
      solo: isviewer,
      manage: '*',
      location,
    },
    players: deal.players.map((player, seat) => player || `:${localizePlain(SIDES[seat] ?? '')}`).join(','),
    event: 'newdeal',
    ...Object.fromEntries(cleared.map(name => [name, ''])),
    ...deal.handRecords(),
    cardmoves: deal.trick.web_str,
    deal: { number, vuln, dealer: auction.dealer, prefdummy: prefDummy },
    author: deal.ispuzzle ? { icon: authorOf(board) } : '',
  }
}

/** The picture of whoever set the puzzle. */
export const authorOf = (board: Fields): string => fieldText(board, 'author') || 'professor'
