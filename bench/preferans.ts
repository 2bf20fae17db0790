/*
 * Solves 200 seeded deals with one solver and reports times, speed and memory. For each deal it
 * first asks about the plays after a led card, then has the whole table computed, and adds up the
 * solver's entries once both are done. The memory is the growth since before the solver was made.
 */
import { seededRandom } from '../src/base/clock'
import { sum } from '../src/base/numbers'
import { SEATS } from '../src/dds/preferans/board'
import { PreferansSolver } from '../src/dds/preferans/solver'
import { noted, type Section } from './figure'
import { average, memory, time, worst } from './measure'

const DEALS = 200

export const preferans: Section = function* () {
  const before = memory()
  const solver = new PreferansSolver()
  const tables: number[] = []
  const questions: number[] = []
  let positions = 0
  for (let seed = 1; seed <= DEALS; seed++) {
    const { board, led } = deal(seed)
    const strain = 'SHDCNM'.charAt(seed % 6)
    questions.push(time(() => solver.nextPlays(board, strain, [led], SEATS[seed % 3])))
    tables.push(time(() => solver.calcDDTable(board)))
    positions += solver.stats().entries
  }
  const seconds = sum([...tables, ...questions]) / 1000
  yield noted('Preferans, the table of a deal, on average', average(tables), 'ms')
  yield noted('Preferans, the table of a deal, at worst', worst(tables), 'ms')
  yield noted('Preferans, every card of the first trick, on average', average(questions), 'ms')
  yield noted('Preferans, every card of the first trick, at worst', worst(questions), 'ms')
  yield noted('Preferans, new positions a second', positions / seconds / 1e6, 'million')
  yield noted("Preferans, the solver's memory", memory() - before, 'MB')
}

/** Ten cards for each of three players, and a card led. */
function deal(seed: number): { board: string; led: string } {
  const random = seededRandom(seed)
  // Each of the 32 cards draws a number and sorting by it shuffles the deck, so a seed gives the
  // same deal in every run.
  const deck = [...'SHDC'].flatMap(suit => [...'AKQJT987'].map(rank => ({ rank, suit, place: random() })))
  const shuffled = deck.toSorted((one, other) => one.place - other.place)
  // Two of the 32 cards stay undealt.
  const hands = [0, 10, 20].map(first => shuffled.slice(first, first + 10))
  // A hand without hearts reads like "AKQ..T98.AJ87"; ranks keep their shuffled order within a
  // suit.
  const texts = hands.map(hand =>
    [...'SHDC']
      .map(suit =>
        hand
          .filter(card => card.suit === suit)
          .map(card => card.rank)
          .join(''),
      )
      .join('.'),
  )
  // The first shuffled card lies in the first hand, so the lead is a card which that hand holds.
  return { board: `N:${texts.join(' ')}`, led: shuffled[0]!.rank + shuffled[0]!.suit }
}
