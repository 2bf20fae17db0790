import type { Page } from 'playwright-core'
import { below, type Section } from './figure'

const AIM = 0.05
const OPENING_MS = 5000
const TURNS = 6
/** Longer than the pause that ends a burst of shifts for the browser. */
const TURN_MS = 1200

type Counting = typeof globalThis & { shifts: number[] }

/** How far the home page moves under the reader's eyes, as the browser counts it: when it opens, and when tables come and go. */
export const stillness: Section = async function* (open) {
  const house = await open()
  const page = await house.browser.newPage({ viewport: { width: 1440, height: 900 } })
  await page.addInitScript(countShifts)
  await page.goto(house.address)
  await page.locator('ozu-tableitem .title').first().waitFor()
  await page.waitForTimeout(OPENING_MS)
  yield below(AIM, 'Layout shift while the home page opens', await takeShift(page))
  const turns: number[] = []
  for (let turn = 0; turn < TURNS; turn++) {
    const topic = await page
      .locator('ozu-tableitem')
      .nth(turn % 3)
      .getAttribute('data-topic')
    // A table with robots goes behind all others; one that ends leaves its place.
    await house.service(turn % 2 ? { end: topic } : { set: { topic, record: 'playmode', value: 'robots' } })
    await page.waitForTimeout(TURN_MS)
    turns.push(await takeShift(page))
  }
  yield below(AIM, `Layout shift when its tables re-sort, the worst of ${TURNS}`, Math.max(...turns))
}

function countShifts(): void {
  const shifts: number[] = []
  Object.assign(globalThis, { shifts })
  new PerformanceObserver(list => {
    for (const entry of list.getEntries()) shifts.push((entry as PerformanceEntry & { value: number }).value)
  }).observe({ type: 'layout-shift', buffered: true })
}

const takeShift = (page: Page): Promise<number> =>
  page.evaluate(() => (globalThis as Counting).shifts.splice(0).reduce((sum, shift) => sum + shift, 0))
