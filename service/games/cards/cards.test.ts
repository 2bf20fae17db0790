/*
 * Plays bridge, preferans and durak by calling their referees directly, and checks the records and
 * events that come out. `open` keeps the latest step in a closure: every move or resume replaces
 * it and `records` reads it, so scripted moves must come in playing order. One test lets robots
 * finish whole games over several seeds; the others play fixed deals, write single results into
 * the preferans pool, or follow one durak battle to its end.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '../../../src/base/clock'
import { type HostedGame, robotMove, type Step } from '../referee'
import { bridge } from './bridge'
import { durak } from './durak'
import { balances, type DealResult, EMPTY_SHEET, poolText, writeDeal } from './pool'
import { preferans } from './preferans'

/** A game without a table: moves are made by hand, and pauses end when `resume` says so. */
function open({ referee }: HostedGame, seats: number, setup?: string, seed = 1) {
  const random = seededRandom(seed)
  let step: Step<unknown> = referee.start(seats, random, { round: 0, setup })
  // `legal` can list only a finite set, so a move that it leaves out still passes if the game's
  // optional `allows` accepts it.
  const may = (seat: number, move: string) =>
    referee.legal(step.state, seat).includes(move) || !!referee.allows?.(step.state, seat, move)
  const move = (seat: number, text: string) => {
    expect(may(seat, text), `${seat}: ${text}`).toBe(true)
    step = referee.apply(step.state, seat, text, random)
    return step.events
  }
  const resume = () => {
    step = referee.resume!(step.state, random)
  }
  /** One step of the robots; false when the game is over. */
  const goOn = () => {
    // A pending pause is ended before any seat moves; with neither a pause nor a seat that has
    // moves, the game is over.
    const seat = [...Array(seats).keys()].find(each => referee.legal(step.state, each).length > 0)
    if (step.pause !== undefined) resume()
    else if (seat === undefined) return false
    else move(seat, robotMove(referee, step.state, seat, random))
    return true
  }
  // The first character is the seat and the text after the space is the move: "3 d9" lets seat 3
  // play d9. Only the events of the last move come back.
  const moves = (...made: string[]) => made.map(text => move(Number(text[0]), text.slice(2))).at(-1)
  return { may, moves, resume, goOn, records: (seat?: number) => referee.records(step.state, seat) }
}

it.each([
  [bridge, 4],
  [preferans, 3],
  [durak, 2],
  [durak, 3],
])('robots make only legal moves, and finish game %#', (game, seats) => {
  for (let seed = 0; seed < 12; seed++) {
    const table = open(game, seats, undefined, seed)
    let steps = 0
    // The bound turns a game in which robots go round for ever into a failed test instead of a
    // hanging one.
    while (table.goOn() && steps < 5000) steps++
    expect(steps).toBeLessThan(5000)
  }
})

describe('bridge', () => {
  // Spaces part the seats and dots the suits, in the order spades, hearts, diamonds, clubs: seat 0
  // holds t98 of spades and a53 of diamonds.
  const DEAL = 't98.akq.a53.kq42 765.j76.qjt.jt98 akqj2.t98.k42.a3 43.5432.9876.765'
  // Seat 2 declares, because it bid spades before seat 0 went to four; so seat 0 is the dummy and
  // seat 3 leads.
  const inFourSpades = () => {
    const table = open(bridge, 4, DEAL)
    table.moves('0 bid c1', '1 bid pass', '2 bid !s1 five cards', '3 bid pass', '0 bid s4', '1 bid double')
    table.moves('2 bid pass', '3 bid pass', '0 bid pass')
    return table
  }

  it('gives the contract to whoever named its strain first, and opens the dummy after the lead', () => {
    const table = inFourSpades()
    expect(table.records()).toMatchObject({
      contract: '2s4*',
      auction: '0c1,pass,s1,pass,s4,double,pass,pass,pass',
      auction_b: 'n1cp1sp4sdppp',
      bidexplain: [2, '!five cards'],
      hands: '?13,?13,?13,?13',
    })
    table.moves('3 d9')
    expect(table.records().hands).toBe('t98.akq.a53.kq42,?13,?13,?12')
    expect(table.records(2).move).toEqual({ on: { plno: 0, cards: 'dad5d3' } })
    // The dummy's seat may not play its own cards. Seat 2 plays them, but must follow the diamond
    // lead, so the ace of hearts is refused.
    expect([table.may(0, 'da'), table.may(2, 'ha')]).toEqual([false, false])
    expect(table.moves('2 da', '1 dt', '2 d2')).toContainEqual(['trickdone', { plno: 0, next: 0, next_real: 2 }])
  })

  it('lets only the caller explain, and keeps the words from the partner', () => {
    const table = inFourSpades()
    expect(table.may(1, 'addexplain bid=c1 bidno=0 explanation=!')).toBe(false)
    table.moves('0 addexplain bid=c1 bidno=0 explanation=!')
    const told = table.moves('0 addexplain bid=`c1` bidno=`0` explanation=`may be short`')
    expect(told).toEqual([0, 1, 3].map(seat => ['onebidexplain', { bidno: 0, explanation: '!may be short' }, seat]))
  })

  it('counts a claim when both defenders agree, and deals again', () => {
    const table = inFourSpades()
    table.moves('3 d9', '2 da', '1 dt', '2 d2', '2 claim 13', '1 dialog accept', '3 dialog decline')
    expect(table.records(2).claim).toBe('1.........!???')
    expect(table.may(2, 'claim 14')).toBe(false)
    table.moves('2 claim 12', '3 dialog accept', '1 dialog accept')
    // Twelve tricks are two more than the ten needed: 240 for four spades doubled, 300 for game,
    // 50 for making a doubled contract and 200 for the overtricks give 790.
    expect(table.records()).toMatchObject({ score: '790,-790,790,-790', lastdeal: { result: '+2', score: 790 } })
    table.resume()
    expect(table.records()).toMatchObject({ deal: { number: 2, dealer: 1, vuln: '02' }, auction: '1' })
  })
})

describe('preferans', () => {
  it('goes from the auction over talon, discard and whist to open play', () => {
    const table = open(preferans, 3, 'akqjt.ak.87.7 987.qjt.akq.8 .987.jt9.qjt9 ...ak')
    table.moves('0 bid s6', '1 bid c6', '2 bid pass', '0 bid d6', '1 bid pass')
    // The fourth group of the deal is the talon, here the ace and king of clubs.
    expect(table.records().talon).toBe('cack')
    table.resume()
    table.moves('0 d8,d7,')
    // Seat 0 won the auction with d6, so it cannot settle for s6, which ranks lower.
    expect(table.may(0, 'bid s6')).toBe(false)
    table.moves('0 bid s8', '1 dialog pass', '2 dialog whist', '2 dialog light', '0 sa')
    expect(table.records()).toMatchObject({ contract: '0s8', hands: '?9,987.qjt.akq.8,.987.jt9.qjt9' })
    // After "light" the whister, seat 2, also moves for seat 1, which passed.
    expect(table.records(2).move).toEqual({ on: { plno: 1, cards: 's9s8s7' } })
  })

  // The tricks in `won` add up to ten in each row; the last row has no `game`, as when nobody
  // declares.
  it.each<[DealResult, string]>([
    [
      { game: { declarer: 0, level: 6, whisters: [1, 2] }, won: [6, 3, 1] },
      "5,2'1,0,0,0;-1,0,0,0,6'1;-5,0,0,2'1,0;2/20",
    ],
    [
      { game: { declarer: 0, level: 7, whisters: [1] }, won: [6, 1, 3] },
      "-51,0,4'1,0,0;33,0,0,0,20'1;17,0,0,4'1,0;0/20",
    ],
    [
      { game: { declarer: 0, level: 6, whisters: [1, 2] }, won: [7, 3, 0] },
      "14,2'1,0,0,0;6,0,0,0,6'1;-20,0,2'1,0,0;2/20",
    ],
    [
      { game: { declarer: 1, level: 'miser', whisters: [] }, won: [5, 1, 4] },
      "33,0,0,0,0;-67,0,10'1,0,0;33,0,0,0,0;0/20",
    ],
    [{ won: [0, 4, 6] }, "40,1'1,0,0,0;-10,0,4'1,0,0;-30,0,6'1,0,0;1/20"],
  ])('writes %j into the pool', (result, text) => {
    const sheet = writeDeal(EMPTY_SHEET, 1, result)
    expect(poolText(sheet)).toBe(`pref3;${text}`)
    // The balances need not cancel exactly: 5, -1 and -5 in the first row add up to -1.
    expect(Math.abs(balances(sheet).reduce((a, b) => a + b))).toBeLessThanOrEqual(1)
  })
})

it('gives a durak defender who takes the cards on the table, and passes the attack on', () => {
  const table = open(durak, 3)
  const defender = (table.records().battle as { except: number }).except
  table.goOn()
  table.moves(`${defender} bid beru`)
  const battle = () => table.records().battle as { except: number; lines: string[] }
  let taken = 0
  // Nothing was beaten, so the attack line holds all the cards to be taken, two characters each.
  // The last count before the line empties is what the defender picks up.
  while (battle().lines[0]) {
    taken = battle().lines[0]!.length / 2
    table.goOn()
  }
  expect(String(table.records().hands).split(',')).toEqual(
    [0, 1, 2].map(seat => `?${seat === defender ? 6 + taken : 6}`),
  )
  // Taking costs the defender its attack: the next seat attacks, and the one after that defends.
  expect(battle().except).toBe((defender + 2) % 3)
})
