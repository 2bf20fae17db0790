import { longestTask, tasksDuring } from './browser'
import { below, type Section } from './figure'
import { median } from './measure'

const ENTRIES = 2000
const RUNS = 7
/** A round that moves the standings by so many places leaves no entry on the screen. */
const SHIFT = 97

/** How long the standings of a very large tournament take from their record to the screen. */
export const standings: Section = async function* (open) {
  const house = await open()
  await house.service({ tourCrowd: ENTRIES })
  const page = await house.visit('/t/499')
  await page.locator('ozu-ranking .row').first().waitFor()
  await page.evaluate(show, undefined)
  const series = async (shiftOf: (run: number) => number | undefined) => {
    const times: Times[] = []
    for (let run = 0; run < RUNS; run++) {
      await page.waitForTimeout(300)
      times.push(await page.evaluate(show, shiftOf(run)))
    }
    return { rows: median(times.map(({ rows }) => rows)), faces: median(times.map(({ faces }) => faces)) }
  }
  yield below(
    100,
    `Standings of ${ENTRIES} entries, painted with their faces`,
    (await series(() => undefined)).faces,
    'ms',
  )
  const known = await series(run => (run % 2 ? -SHIFT : SHIFT))
  yield below(50, 'A round that replaces every row in sight, painted with the faces', known.faces, 'ms')
  // The names and faces of people whom the page has never seen wait for the service.
  yield below(50, 'Such a round of strangers, until their rows are painted', (await series(() => SHIFT)).rows, 'ms')
  yield* longestTask(50, 'Until their names and faces have come', await tasksDuring(page, () => series(() => SHIFT)))
}

/** In ms, until the frame with the rows is painted, and that with all names and faces on the screen. */
interface Times {
  rows: number
  faces: number
}

/** Plays a round; without one, makes the standings anew. */
async function show(shift: number | undefined): Promise<Times> {
  const { wsGate } = globalThis as unknown as { wsGate: { get(key: string): string; feed(line: string): void } }
  const groups = wsGate.get('event_499.standings').split(' ')
  const next = [...groups.slice(shift), ...groups.slice(0, shift ?? 0)].join(' ')
  const start = performance.now()
  if (shift) wsGate.feed(`SET event_499.standings ${next}`)
  else {
    const ranking = document.createElement('ozu-ranking')
    ranking.dataset.tourid = '499'
    document.querySelector('ozu-ranking')!.replaceWith(ranking)
  }
  const inSight = <Found extends HTMLElement>(selector: string) =>
    [...document.querySelectorAll<Found>(`ozu-ranking ${selector}`)].filter(
      element => element.getBoundingClientRect().top < innerHeight,
    )
  const hasRows = () => {
    const rows = inSight('.row')
    return next.startsWith(`${rows[0]?.dataset.entry}:`) && rows.at(-1)!.getBoundingClientRect().bottom >= innerHeight
  }
  const hasFaces = () =>
    inSight('.skeleton').length === 0 && inSight<HTMLImageElement>('img').every(face => face.complete)
  const times: Partial<Times> = {}
  while (times.faces === undefined) {
    await new Promise(requestAnimationFrame)
    const [rows, faces] = [hasRows(), hasFaces()]
    // The frame is painted before the next task.
    await new Promise(resolve => setTimeout(resolve))
    if (rows) times.rows ??= performance.now() - start
    if (rows && faces) times.faces = performance.now() - start
  }
  return times as Times
}
