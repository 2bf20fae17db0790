import { seededRandom } from '../src/base/clock'
import { SEATS } from '../src/dds/preferans/board'
import { PreferansSolver } from '../src/dds/preferans/solver'
import { memory, summary, time } from './measure'

const DEALS = 200

export async function bench(): Promise<string[]> {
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
  const seconds = [...tables, ...questions].reduce((sum, ms) => sum + ms) / 1000
  return [
    `Preferans, table of a deal: ${summary(tables)}`,
    `Preferans, what each card of the first trick is worth: ${summary(questions)}`,
    `Preferans: ${(positions / seconds / 1e6).toFixed(1)} million new positions a second, ${(memory() - before).toFixed(0)} MB`,
  ]
}

/** Ten cards for each of three players, and a card led. */
function deal(seed: number): { board: string; led: string } {
  const random = seededRandom(seed)
  const deck = [...'SHDC'].flatMap(suit => [...'AKQJT987'].map(rank => ({ rank, suit, place: random() })))
  const shuffled = deck.toSorted((one, other) => one.place - other.place)
  const hands = [0, 10, 20].map(first => shuffled.slice(first, first + 10))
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
  return { board: `N:${texts.join(' ')}`, led: shuffled[0]!.rank + shuffled[0]!.suit }
}
