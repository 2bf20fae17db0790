import { openTable } from '../e2e/tables'
import { seededRandom } from '../src/base/clock'
import { GammonLogic } from '../src/boardgames/gammon/logic'
import type { Stack } from '../src/boardgames/gammon/position'
import { lazyTree } from '../src/boardgames/gammon/tree'
import { addedWeight, filesOfTable } from './browser'
import { below, type Figure, noted, type Section } from './figure'
import { average, memory, time, worst } from './measure'

const TURNS = 4000
const RULES = ['short', 'tapa', 'long', 'crazy']

/** How fast the moves of a roll are found, and what backgammon weighs. Its checkers are clicked, never dragged. */
export const gammon: Section = async function* (open) {
  yield* moves()
  const house = await open()
  const table = await filesOfTable(house, 'chess', '.fig')
  const { page } = await openTable(house, { game: 'backgammon', seats: ['visitor', 'robot'] })
  yield below(40, 'Backgammon adds to the table, compressed', await addedWeight(page, '.bgpip', table), 'KB')
}

/** Turns with a double and many checkers free to move: what a table asks for when a roll arrives. */
function* moves(): Iterable<Figure> {
  const random = seededRandom(7)
  const turns = Array.from({ length: TURNS }, (_, index) => {
    const die = String(1 + Math.floor(random() * 6))
    return { rules: RULES[index % 4], position: scatter(random), dice: die + die }
  })
  const before = memory()
  const trees: unknown[] = []
  const times = turns.map(({ rules, position, dice }) => {
    const read = () => {
      const logic = new GammonLogic(rules)
      logic.start(position, 0, dice)
      trees.push([lazyTree(logic, dice + dice).moves, logic.steps()])
    }
    // The best of three: what else the machine does only ever adds time.
    return Math.min(time(read), time(read), time(read))
  })
  const kilobytes = ((memory() - before) * 1024) / trees.length
  yield noted('Backgammon, the moves of a double, on average', average(times), 'ms')
  yield below(5, 'Backgammon, the moves of a double, at worst', worst(times), 'ms')
  yield noted('Backgammon, positions a second', 1000 / average(times))
  yield noted('Backgammon, memory for each', kilobytes, 'KB')
}

/** Fifteen white checkers on any points, and four black points between them. */
function scatter(random: () => number): Stack[] {
  const cells = Array.from({ length: 28 }, (): Stack => [])
  for (let checker = 0; checker < 15; checker++) cells[Math.floor(random() * 24)]!.push(0)
  const free = cells.slice(0, 24).filter(stack => stack.length === 0)
  for (const stack of free.slice(0, 4)) stack.push(1, 1)
  return cells
}
