import { gzipSync } from 'node:zlib'
import type { CDPSession, Page } from 'playwright-core'
import { DEAL, makeCall, OFFERED } from '../e2e/cards'
import { type House, openHouse } from '../e2e/harness'
import { openTable } from '../e2e/tables'
import { sleep } from '../src/base/clock'
import type { Cards } from '../src/cards/tricks/cards'
import type { Vgame } from '../src/table/vgame'
import { summary } from './measure'

const SEATS = ['robot', 'robot', 'visitor', 'robot'] as const
const DEALS = 50
const WARM_UP = 5
/** A trace takes some ten megabytes a deal. */
const TRACED = 5
const PASSES = 50
const BURST = 1200

declare const kobrVgame: typeof Vgame

/** How fast a bridge table opens and answers, what it costs at rest, and what many deals leave behind. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  try {
    return [await weight(house), ...(await playing(house)), ...(await manyDeals(house)), ...house.errors]
  } finally {
    await house.close()
  }
}

/** What a page that has shown a table of another kind loads for its first card table. */
async function weight(house: House): Promise<string> {
  const { page } = await openTable(house, { game: 'chess', seats: ['robot', 'robot'], still: true })
  await page.locator('.playarea').waitFor()
  await page.waitForLoadState('networkidle')
  const bodies: Promise<Buffer>[] = []
  page.on('response', response => /\.(js|css)\b/.test(response.url()) && bodies.push(response.body()))
  await house.service({ table: { id: 9500, game: 'bridge', seats: ['robot', 'robot', 'robot', 'robot'] } })
  await page.evaluate(() => kobrVgame.set('9500', 'cards')?.show())
  await page.locator('.cardspanel .play_nick.visible').first().waitFor()
  const kb = (await Promise.all(bodies)).reduce((sum, body) => sum + gzipSync(body).length, 0) / 1024
  await page.close()
  return `The card table adds ${kb.toFixed(0)} KB compressed (aim: below 100)`
}

async function playing(house: House): Promise<string[]> {
  const { page, id } = await openTable(house, { game: 'bridge', seats: SEATS, setup: DEAL })
  await makeCall(page, 'n7')
  await page.locator(OFFERED).first().waitFor()
  const openings = await page.evaluate(reopen, String(id))
  await page.waitForTimeout(3000)
  const frames = await page.evaluate(framesAskedFor)
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Performance.enable')
  const layouts = async () =>
    (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'LayoutCount')?.value ?? 0
  const before = await layouts()
  const passes = await page.evaluate(layOut, PASSES)
  const forced = ((await layouts()) - before) / PASSES
  const waits: number[] = []
  for (let card = 0; card < 5; card++) waits.push(await framesUntilItMoves(page))
  await page.close()
  return [
    `From asking for the table to the drawn hand: ${summary(openings)} (aim: below 400)`,
    `A table at rest asks for ${frames} frames in two seconds (aim: none)`,
    `A layout pass: ${summary(passes)} (aim: below 8), with ${forced.toFixed(1)} layouts (aim: at most 2)`,
    `From the press on a card to its first movement: ${waits.join(', ')} frames (aim: one)`,
  ]
}

async function reopen(id: string): Promise<number[]> {
  const times: number[] = []
  for (let round = 0; round < 5; round++) {
    kobrVgame.find(id)?.release()
    await new Promise(resolve => setTimeout(resolve, 800))
    const start = performance.now()
    void kobrVgame.set(id, 'cards')?.show()
    const isDrawn = () =>
      kobrVgame.findGame(id)?.holder.querySelector('[data-owner="2"]')?.checkVisibility({ visibilityProperty: true })
    while (!isDrawn()) await new Promise(requestAnimationFrame)
    times.push(performance.now() - start)
  }
  return times
}

async function framesAskedFor(): Promise<number> {
  const { requestAnimationFrame } = window
  let count = 0
  window.requestAnimationFrame = task => ++count && requestAnimationFrame(task)
  await new Promise(resolve => setTimeout(resolve, 2000))
  window.requestAnimationFrame = requestAnimationFrame
  return count
}

/** Every pass finds a page that has changed. */
function layOut(count: number): number[] {
  const cards = kobrVgame.all()[0]?.game?.kind as Cards
  return Array.from({ length: count }, (_, pass) => {
    cards.panel.style.bottom = `${(pass + 1) % 2}px`
    const start = performance.now()
    cards.layoutStep('bench')
    return performance.now() - start
  })
}

async function framesUntilItMoves(page: Page): Promise<number> {
  const card = page.locator(OFFERED).first()
  await card.waitFor()
  await page.waitForTimeout(1500)
  const counted = await card.evaluateHandle(card => {
    const count = async () => {
      const start = getComputedStyle(card).transform
      let frames = 0
      // A flight counts from the frame in which it begins.
      while (getComputedStyle(card).transform === start && card.getAnimations().length === 0) {
        await new Promise(requestAnimationFrame)
        frames++
      }
      return frames
    }
    return {
      frames: new Promise<number>(resolve => addEventListener('pointerdown', () => resolve(count()), { once: true })),
    }
  })
  await card.click({ position: { x: 8, y: 16 } })
  return counted.evaluate(({ frames }) => frames)
}

/** The robots hurry in bursts: if they never paused, the page would find no moment to answer. */
async function manyDeals(house: House): Promise<string[]> {
  const seats = ['robot', 'robot', 'robot', 'robot'] as const
  const { page } = await openTable(house, {
    game: 'bridge',
    seats,
    hurry: false,
    setup: `${DEAL} / ${WARM_UP + DEALS + 20}`,
  })
  await page.locator('.cardspanel').waitFor()
  const devtools = await page.context().newCDPSession(page)
  const dealNumber = () => page.evaluate(() => kobrVgame.all()[0]?.game?.info.dealInfo.number ?? 0)
  const hurryTo = async (deal: number) => {
    while ((await dealNumber()) < deal) {
      await house.service({ hurry: true })
      await sleep(BURST)
      await house.service({ hurry: false })
    }
  }
  const holdingsAt = async (deal: number) => {
    await hurryTo(deal)
    await page.waitForTimeout(3000)
    const elements = await page.evaluate(() => document.querySelectorAll('*').length)
    return { elements, ...(await heapOf(devtools)) }
  }
  const before = await holdingsAt(WARM_UP)
  await house.browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline'] })
  await hurryTo((await dealNumber()) + TRACED)
  const tasks = taskTimes(await house.browser.stopTracing())
  const after = await holdingsAt(WARM_UP + DEALS)
  const more = (key: keyof typeof after) => Math.round(after[key] - before[key])
  return [
    `${TRACED} deals at the robots' full speed: ${tasks.filter(ms => ms > 50).length} tasks over 50 ms (aim: none), the longest ${tasks[0]?.toFixed(0)} ms`,
    `${DEALS} deals leave ${more('elements')} elements and ${more('objects')} KB of objects more (aim: no growth), besides ${more('code')} KB of compiled code and ${more('text')} KB of text while the session log fills`,
  ]
}

interface TraceEvent {
  name: string
  pid: number
  tid: number
  tdur?: number
  args?: { name?: string }
}

/** The page's tasks, longest first, in milliseconds of the processor: waiting for a busy machine does not count. */
function taskTimes(trace: Buffer): number[] {
  const events: TraceEvent[] = JSON.parse(trace.toString()).traceEvents
  const threadOf = ({ pid, tid }: TraceEvent) => `${pid}/${tid}`
  const pages = new Set(events.filter(({ args }) => args?.name === 'CrRendererMain').map(threadOf))
  return events
    .filter(event => event.name === 'RunTask' && pages.has(threadOf(event)))
    .map(({ tdur = 0 }) => tdur / 1000)
    .sort((a, b) => b - a)
}

/** Kilobytes of the page's script memory by their kind. */
async function heapOf(devtools: CDPSession): Promise<Record<'code' | 'text' | 'objects', number>> {
  const chunks: string[] = []
  const collect = ({ chunk }: { chunk: string }) => void chunks.push(chunk)
  devtools.on('HeapProfiler.addHeapSnapshotChunk', collect)
  await devtools.send('HeapProfiler.takeHeapSnapshot')
  devtools.off('HeapProfiler.addHeapSnapshotChunk', collect)
  const { snapshot, nodes } = JSON.parse(chunks.join(''))
  const { node_fields: fields, node_types: types } = snapshot.meta
  const size = fields.indexOf('self_size')
  const sums = { code: 0, text: 0, objects: 0 }
  for (let at = 0; at < nodes.length; at += fields.length) {
    const type: string = types[0][nodes[at]]
    if (type !== 'native')
      sums[type === 'code' ? 'code' : type.includes('string') ? 'text' : 'objects'] += nodes[at + size] / 1024
  }
  return sums
}
