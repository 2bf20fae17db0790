/*
 * Measures two separate things: parsing a generated file of 1000 boards in this process, and
 * playing out deals in the browser while timing how soon marks appear after each card. The parsing
 * comes first, before the house is opened. Seeded random numbers give both parts the same deals in
 * every run.
 */
import { OFFERED } from '../e2e/cards'
import type { House } from '../e2e/harness'
import { parse_pbn } from '../src/bridge/pbn/boards'
import { randomDeal, testRandom } from '../src/cards/deal/table.fixture'
import type { Game } from '../src/table/game'
import { longestTask, type Task, tasksDuring } from './browser'
import { below, type Figure, noted, type Section } from './figure'
import { median, time, worst } from './measure'

const DEALS = 2
const BOARDS = 1000

/** How soon the marks follow a card at the solo table, and how fast a large file of deals is read. */
export const solo: Section = async function* (open) {
  yield reading()
  yield* marks(await open())
}

async function* marks(house: House): AsyncIterable<Figure> {
  const random = testRandom(11)
  const waits: number[] = []
  const tasks: Task[][] = []
  for (let deal = 0; deal < DEALS; deal++) {
    const [n, e, s, w] = randomDeal(random)
    // The first deal is played in 4s and the second in 3n, each followed by three passes.
    const page = await house.visit(`/?n=${n}&e=${e}&s=${s}&w=${w}&d=s&a=${deal % 2 ? '3n' : '4s'}ppp`)
    await page.locator('.ddicon', { hasText: 'DD' }).waitFor()
    await page.locator('[data-solution]').first().waitFor()
    await page.waitForTimeout(1500)
    // Dropping three waits starts the count at the fourth card, which ends the first trick. That
    // leaves 48 of 51 waits for each deal.
    tasks.push(await tasksDuring(page, async () => waits.push(...(await page.evaluate(playOut, OFFERED)).slice(3))))
    await page.close()
  }
  yield below(100, 'Marks follow a card from the second trick on, median', median(waits), 'ms')
  yield noted('  at worst', worst(waits), 'ms')
  yield* longestTask(50, `${DEALS} deals with marks`, tasks.flat())
}

/** Runs in the page. */
async function playOut(offered: string) {
  const game = document.querySelector<HTMLElement & { classGame: Game }>('.playarea')!.classGame
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  const waits: number[] = []
  // The last of the 52 cards stays unplayed, since the loop waits for a mark after every move and
  // would not end without one.
  for (let left = 51; left > 0; left--) {
    const card = document.querySelector<HTMLElement & { str: string }>(offered)!
    const start = performance.now()
    await game.commands.send('move', card.str)
    do await pause(1)
    while (!document.querySelector('[data-solution]'))
    waits.push(performance.now() - start)
    // This pause lies outside the measured wait and separates one card from the next.
    await pause(150)
  }
  return waits
}

function reading(): Figure {
  const random = testRandom(5)
  const board = (_: unknown, index: number) =>
    `[Event "Club"]\n[Board "${index + 1}"]\n[Dealer "N"]\n[Vulnerable "None"]\n[Deal "N:${randomDeal(random).join(' ').toUpperCase()}"]\n[Auction "N"]\n1NT Pass 3NT Pass\nPass Pass\n`
  const text = Array.from({ length: BOARDS }, board).join('\n')
  const ms = time(() => parse_pbn(text))
  // The second parse, outside the clock, only supplies the number of boards, so the label shows
  // what was really read.
  return below(300, `Reading a PBN file of ${parse_pbn(text)?.length} boards`, ms, 'ms')
}
