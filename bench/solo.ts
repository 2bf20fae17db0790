import { OFFERED } from '../e2e/cards'
import { openHouse } from '../e2e/harness'
import { parse_pbn } from '../src/bridge/pbn/boards'
import { randomDeal, testRandom } from '../src/cards/deal/table.fixture'
import type { Game } from '../src/table/game'
import { fastest } from './measure'

const DEALS = 4
const BOARDS = 1000

/** How soon the marks follow a card at the solo table, and how fast a large file of deals is read. */
export async function bench(): Promise<string[]> {
  return [...(await marks()), reading()]
}

async function marks(): Promise<string[]> {
  const house = await openHouse()
  const random = testRandom(11)
  const waits: number[] = []
  const longTasks: number[] = []
  try {
    for (let deal = 0; deal < DEALS; deal++) {
      const [n, e, s, w] = randomDeal(random)
      const page = await house.visit(`/?n=${n}&e=${e}&s=${s}&w=${w}&d=s&a=${deal % 2 ? '3n' : '4s'}ppp`)
      await page.locator('.ddicon', { hasText: 'DD' }).waitFor()
      await page.locator('[data-solution]').first().waitFor()
      const played = await page.evaluate(playOut, OFFERED)
      waits.push(...played.waits.slice(3))
      longTasks.push(...played.longTasks)
      await page.close()
    }
  } finally {
    await house.close()
  }
  waits.sort((a, b) => a - b)
  return [
    `Marks follow a card after ${waits[waits.length >> 1]?.toFixed(0)} ms in the median, ${waits.at(-1)?.toFixed(0)} ms at worst (aim: median below 100)`,
    `Tasks over 50 ms during ${DEALS} deals: ${longTasks.length}, the longest ${Math.max(0, ...longTasks).toFixed(0)} ms (aim: none)`,
    ...house.errors,
  ]
}

/** Runs in the page. */
async function playOut(offered: string) {
  const game = document.querySelector<HTMLElement & { classGame: Game }>('.playarea')!.classGame
  const pause = (ms: number) => new Promise(resolve => setTimeout(resolve, ms))
  const waits: number[] = []
  const longTasks: number[] = []
  await pause(1500)
  const observer = new PerformanceObserver(list => longTasks.push(...list.getEntries().map(task => task.duration)))
  observer.observe({ type: 'longtask' })
  for (let left = 51; left > 0; left--) {
    const card = document.querySelector<HTMLElement & { str: string }>(offered)!
    const start = performance.now()
    await game.commands.sendMove(card.str)
    do await pause(1)
    while (!document.querySelector('[data-solution]'))
    waits.push(performance.now() - start)
    await pause(150)
  }
  return { waits, longTasks }
}

function reading(): string {
  const random = testRandom(5)
  const board = (_: unknown, index: number) =>
    `[Event "Club"]\n[Board "${index + 1}"]\n[Dealer "N"]\n[Vulnerable "None"]\n[Deal "N:${randomDeal(random).join(' ').toUpperCase()}"]\n[Auction "N"]\n1NT Pass 3NT Pass\nPass Pass\n`
  const text = Array.from({ length: BOARDS }, board).join('\n')
  const [ms = 0] = fastest(() => parse_pbn(text))
  return `A PBN file of ${parse_pbn(text)?.length} boards is read in ${ms.toFixed(0)} ms (aim: below 300)`
}
