import type { Page } from 'playwright-core'
import { openHouse } from '../e2e/harness'

const ENTRIES = 2000
const RUNS = 7

const median = (times: number[]) => times.toSorted((a, b) => a - b)[times.length >> 1]!.toFixed(1)

/** How long the standings of a very large tournament take from their record to the screen. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  try {
    await house.service({ tourCrowd: ENTRIES })
    const page = await house.visit('/t/499')
    await page.locator('ozu-ranking .row').first().waitFor()
    const work = await workMeter(page)
    const measure = async () => {
      const [first, changes]: [number[], number[]] = [[], []]
      for (let run = 0; run < RUNS; run++) {
        first.push(await work(showAnew))
        changes.push(await work(playRound))
      }
      return [median(first), median(changes)]
    }
    // The local service's faces are vector drawings, which unlike photos are built on the page's thread.
    const [firstWithFaces, changeWithFaces] = await measure()
    await page.addStyleTag({ content: 'ozu-ranking img { display: none }' })
    const [first, change] = await measure()
    return [
      `Standings of ${ENTRIES} entries are painted in ${first} ms of the page's thread (aim: below 100); until the faces have come too, ${firstWithFaces} ms`,
      `A change of one round takes ${change} ms of the page's thread (aim: below 50); until the faces have come too, ${changeWithFaces} ms`,
    ]
  } finally {
    await house.close()
  }
}

/** Counts the thread's own time, which other programs on the machine do not lengthen. */
async function workMeter(page: Page) {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  const spent = async () =>
    (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value * 1000
  await page.evaluate(painted)
  return async (change: () => Promise<void>) => {
    const start = await spent()
    await page.evaluate(change)
    await page.evaluate(painted)
    return (await spent()) - start
  }
}

/** Ends behind the frame that shows the faces on the screen. */
async function painted(): Promise<void> {
  const frame = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
  const isAwaited = (face: HTMLImageElement) =>
    !face.complete && face.checkVisibility() && face.getBoundingClientRect().top < innerHeight
  do await frame()
  while ([...document.querySelectorAll<HTMLImageElement>('ozu-ranking img')].some(isAwaited))
  await frame()
}

async function showAnew(): Promise<void> {
  const ranking = document.createElement('ozu-ranking')
  ranking.dataset.tourid = '499'
  document.querySelector('ozu-ranking')!.replaceWith(ranking)
}

/** The worst round: no entry on the screen stays there. */
async function playRound(): Promise<void> {
  const { wsGate } = globalThis as unknown as { wsGate: { get(key: string): string; feed(line: string): void } }
  const groups = wsGate.get('event_499.standings').split(' ')
  const next = [...groups.slice(97), ...groups.slice(0, 97)].join(' ')
  wsGate.feed(`SET event_499.standings ${next}`)
  await new Promise(resolve => setTimeout(resolve))
  const leader = document.querySelector<HTMLElement>('ozu-ranking .row')?.dataset.entry
  if (!next.startsWith(`${leader}:`)) throw new Error('The new standings were not drawn')
}
