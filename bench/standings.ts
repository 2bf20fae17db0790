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
    const { first, changes } = await page.evaluate(measure, RUNS)
    return [
      `Standings of ${ENTRIES} entries are painted in ${median(first)} ms (aim: below 100)`,
      `A change of one round takes ${median(changes)} ms (aim: below 50)`,
    ]
  } finally {
    await house.close()
  }
}

async function measure(runs: number) {
  const { wsGate } = globalThis as unknown as { wsGate: { get(key: string): string; feed(line: string): void } }
  /** From the start of a frame to the task behind its painting. */
  const painted = (change: () => void) =>
    new Promise<number>(resolve =>
      requestAnimationFrame(() => {
        const start = performance.now()
        change()
        setTimeout(() => resolve(performance.now() - start))
      }),
    )
  const [first, changes]: [number[], number[]] = [[], []]
  for (let run = 0; run < runs; run++) {
    const ranking = document.createElement('ozu-ranking')
    ranking.dataset.tourid = '499'
    first.push(await painted(() => document.querySelector('ozu-ranking')!.replaceWith(ranking)))
    const groups = wsGate.get('event_499.standings').split(' ')
    const next = [...groups.slice(97), ...groups.slice(0, 97)].join(' ')
    changes.push(await painted(() => wsGate.feed(`SET event_499.standings ${next}`)))
    const leader = ranking.querySelector<HTMLElement>('.row')?.dataset.entry
    if (!next.startsWith(`${leader}:`)) throw new Error('The new standings were not drawn')
  }
  return { first, changes }
}
