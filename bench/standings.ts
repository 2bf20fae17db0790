import { counterOf } from './browser'
import { below, type Section } from './figure'
import { median } from './measure'

const ENTRIES = 2000
const RUNS = 7

/** How long the standings of a very large tournament take from their record to the screen. */
export const standings: Section = async function* (open) {
  const house = await open()
  await house.service({ tourCrowd: ENTRIES })
  const page = await house.visit('/t/499')
  await page.locator('ozu-ranking .row').first().waitFor()
  const seconds = await counterOf(page, 'TaskDuration')
  const work = async (change: () => Promise<void>) => {
    const start = await seconds()
    await page.evaluate(change)
    await page.evaluate(painted)
    return ((await seconds()) - start) * 1000
  }
  await page.evaluate(painted)
  const [first, changes]: [number[], number[]] = [[], []]
  for (let run = 0; run < RUNS; run++) {
    first.push(await work(showAnew))
    changes.push(await work(playRound))
  }
  yield below(100, `Painting standings of ${ENTRIES} entries with faces, thread time`, median(first), 'ms')
  yield below(50, 'A round that changes every row in sight, thread time', median(changes), 'ms')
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
