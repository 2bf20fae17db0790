import type { Page } from 'playwright-core'
import type { House } from '../e2e/harness'
import { openTable } from '../e2e/tables'
import { atMost, type Figure, noted } from './figure'
import { compressed, worst } from './measure'

interface TraceEvent {
  name: string
  pid: number
  tid: number
  dur?: number
  tdur?: number
  args?: { name?: string }
}

/** In ms. What a task `lasts` beyond what it `works` it has waited, most often for a busy machine. */
export interface Task {
  lasts: number
  works: number
}

/** The tasks of the page's own thread during `run`. No other page may be open. */
export async function tasksDuring(page: Page, run: () => Promise<unknown>): Promise<Task[]> {
  const browser = page.context().browser()!
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await run()
  const events: TraceEvent[] = JSON.parse(String(await browser.stopTracing())).traceEvents
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}/${tid}`
  const pages = new Set(events.filter(({ args }) => args?.name === 'CrRendererMain').map(threadOf))
  return events
    .filter(event => event.name === 'RunTask' && pages.has(threadOf(event)))
    .map(({ dur = 0, tdur = 0 }) => ({ lasts: dur / 1000, works: tdur / 1000 }))
}

export const longestTask = (limit: number, what: string, tasks: readonly Task[]): Figure[] => [
  atMost(limit, `${what}: the longest task`, worst(tasks.map(task => task.lasts)), 'ms'),
  noted("  by the thread's own time", worst(tasks.map(task => task.works)), 'ms'),
]

/** The addresses of the scripts and sheets that a page has loaded once `shown` is there. */
export async function filesOf(page: Page, shown: string): Promise<string[]> {
  await page.locator(shown).first().waitFor()
  await page.waitForTimeout(2000)
  const names = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  return [...new Set(names)].filter(name => /\.(js|css)(\?|$)/.test(name))
}

/** What the table of a game loads. */
export async function filesOfTable(house: House, game: string, shown: string): Promise<string[]> {
  const { page } = await openTable(house, { game, seats: ['visitor', 'robot'], still: true })
  const files = await filesOf(page, shown)
  await page.close()
  return files
}

/** Compressed kilobytes of what the page has loaded beyond `known`. */
export async function addedWeight(page: Page, shown: string, known: readonly string[]): Promise<number> {
  const added = (await filesOf(page, shown)).filter(name => !known.includes(name))
  return compressed(await page.evaluate(all => Promise.all(all.map(async name => (await fetch(name)).text())), added))
}

/** Kilobytes that the page's scripts hold once their garbage is gone, and its nodes and listeners. */
export async function holdings(page: Page): Promise<Record<'heap' | 'nodes' | 'listeners', number>> {
  const devtools = await page.context().newCDPSession(page)
  for (let round = 0; round < 3; round++) await devtools.send('HeapProfiler.collectGarbage')
  const { jsEventListeners, nodes } = await devtools.send('Memory.getDOMCounters')
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  await devtools.detach()
  return { heap: usedSize / 1024, nodes, listeners: jsEventListeners }
}

/** Reads one of the browser's counters, such as "LayoutCount"; times are the thread's own, in seconds. */
export async function counterOf(page: Page, counter: string): Promise<() => Promise<number>> {
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable', { timeDomain: 'threadTicks' })
  return async () => (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === counter)!.value
}

/** Clicks a tile, and gives the ms until `drawn` is painted. */
export async function openTile(page: Page, tile: string, drawn: string): Promise<number> {
  const title = page.locator(`${tile} .title:not(:empty)`).first()
  await title.waitFor()
  const watch = await page.evaluateHandle(
    drawn => ({
      time: new Promise<number>(resolve => {
        const wait = async ({ timeStamp }: Event) => {
          do await new Promise(requestAnimationFrame)
          while (!document.querySelector(drawn)?.checkVisibility({ visibilityProperty: true }))
          // The frame is painted before the next task.
          setTimeout(() => resolve(performance.now() - timeStamp))
        }
        addEventListener('click', wait, { capture: true, once: true })
      }),
    }),
    drawn,
  )
  await title.click()
  return watch.evaluate(({ time }) => time)
}
