/*
 * Drives bridge tables in a browser page and turns what the page does into figures. One house
 * serves three stages in turn: the first weighs the code that a card table brings, the second
 * times opening, layout and play at the visitor's own table, the third lets four robots play on
 * and compares the page before and after. The order matters: the first two stages close their
 * pages, because the trace taken in the third must find no other page open. Functions handed to
 * `evaluate` run inside the page, so they get this module's constants only as arguments.
 */
import type { Page } from 'playwright-core'
import { DEAL, makeCall, OFFERED } from '../e2e/cards'
import type { House } from '../e2e/harness'
import { openTable } from '../e2e/tables'
import { sleep } from '../src/base/clock'
import type { Cards } from '../src/cards/tricks/cards'
import type { Vgame } from '../src/table/vgame'
import { addedWeight, counterOf, filesOf, longestTask, openTile, tasksDuring } from './browser'
import { atMost, below, type Figure, noted, type Section } from './figure'
import { heapOf } from './heap'
import { median, worst } from './measure'

const SEATS = ['robot', 'robot', 'visitor', 'robot'] as const
const DEALS = 50
/**
 * Deals played before the first count, so that what the page builds up once and then keeps is not
 * taken for growth.
 */
const WARM_UP = 5
/** A trace takes some ten megabytes a deal. */
const TRACED = 5
const PASSES = 50
const BURST = 1200
const SANDBOX = 34
const MY_TABLE = 9501

/**
 * A global of the page. The declaration only gives it a type, so using it outside `evaluate` would
 * fail in Node.
 */
declare const kobrVgame: typeof Vgame

/** How fast a bridge table opens and answers, what it costs at rest, and what many deals leave behind. */
export const cards: Section = async function* (open) {
  const house = await open()
  yield await weight(house)
  yield* playing(house)
  yield* manyDeals(house)
}

/** What a page that has shown a table of another kind loads for its first card table. */
async function weight(house: House): Promise<Figure> {
  const { page } = await openTable(house, { game: 'chess', seats: ['robot', 'robot'], still: true })
  const table = await filesOf(page, '.playarea')
  await house.service({ table: { id: 9500, game: 'bridge', seats: ['robot', 'robot', 'robot', 'robot'] } })
  // Shown from within the open page, without a new visit: `addedWeight` reads the page's own list
  // of loaded files, which a navigation would start afresh.
  await page.evaluate(() => kobrVgame.set('9500', 'cards')?.show())
  const kb = await addedWeight(page, '.cardspanel .play_nick.visible', table)
  await page.close()
  return below(100, 'The card table adds to the table, compressed', kb, 'KB')
}

async function* playing(house: House): AsyncIterable<Figure> {
  await house.service({
    table: { id: MY_TABLE, game: 'bridge', seats: SEATS, setup: DEAL, room: SANDBOX, hurry: true },
  })
  const page = await house.visit('/sandbox')
  const openMine = () => openTile(page, 'ozu-tableitem', '.solid_card[data-owner="2"]')
  // The time of this first opening is dropped, since it may include loading code that the five
  // later openings find ready.
  await openMine()
  await makeCall(page, 'n7')
  await page.locator(OFFERED).first().waitFor()
  const openings: number[] = []
  for (let round = 0; round < 5; round++) {
    await page.evaluate(id => kobrVgame.find(id)?.release(), String(MY_TABLE))
    // The old table must be off the page first, or `openTile` would find a hand already drawn and
    // report almost no time.
    await page.locator('.playarea').waitFor({ state: 'detached' })
    await page.waitForTimeout(500)
    openings.push(await openMine())
  }
  yield below(400, 'From the click on a tile to my drawn hand, at worst', worst(openings), 'ms')
  await page.waitForTimeout(3000)
  yield atMost(0, 'Frames that a table at rest asks for in two seconds', await page.evaluate(framesAskedFor))
  const layouts = await counterOf(page, 'LayoutCount')
  // Read before the passes and again after them: 100 more layouts over 50 passes make 2 a pass,
  // which still meets the aim.
  const before = await layouts()
  yield below(8, 'A layout pass, median', median(await page.evaluate(layOut, PASSES)), 'ms')
  yield atMost(2, 'Layouts that a pass forces', ((await layouts()) - before) / PASSES)
  const waits: number[] = []
  for (let card = 0; card < 5; card++) waits.push(await framesUntilItMoves(page))
  yield atMost(1, 'From the press on a card to its first movement, at worst', worst(waits), 'frames')
  await page.close()
}

async function framesAskedFor(): Promise<number> {
  const { requestAnimationFrame } = window
  let count = 0
  // `++count` is never 0, so the real request always follows and its handle is returned. A loop
  // that was already running is counted as soon as it asks for its next frame.
  window.requestAnimationFrame = task => ++count && requestAnimationFrame(task)
  await new Promise(resolve => setTimeout(resolve, 2000))
  window.requestAnimationFrame = requestAnimationFrame
  return count
}

/** Every pass finds a page that has changed. */
function layOut(count: number): number[] {
  const cards = kobrVgame.all()[0]?.game?.kind as Cards
  return Array.from({ length: count }, (_, pass) => {
    // Alternates between 1px and 0px, so that the browser cannot answer a pass from the layout of
    // the one before; an even count ends on 0px. The change is written before the clock starts and
    // is not timed itself.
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
      // Read at the press itself. A card that is already in an animation by then counts 0 frames;
      // one that moves by the next frame counts 1, the most that the aim allows.
      const start = getComputedStyle(card).transform
      let frames = 0
      // A flight counts from the frame in which it begins.
      while (getComputedStyle(card).transform === start && card.getAnimations().length === 0) {
        await new Promise(requestAnimationFrame)
        frames++
      }
      return frames
    }
    // The promise is wrapped in an object because `evaluateHandle` would wait for a bare one, and
    // the press that settles it comes only after the handle is returned.
    return {
      frames: new Promise<number>(resolve => addEventListener('pointerdown', () => resolve(count()), { once: true })),
    }
  })
  await card.click({ position: { x: 8, y: 16 } })
  return counted.evaluate(({ frames }) => frames)
}

/** Robots without pauses outrun any page, so they hurry in bursts, and the page catches up in between. */
async function* manyDeals(house: House): AsyncIterable<Figure> {
  const seats = ['robot', 'robot', 'robot', 'robot'] as const
  const { page } = await openTable(house, { game: 'bridge', seats, hurry: false, setup: `${DEAL} / ${3 * DEALS}` })
  await page.locator('.cardspanel').waitFor()
  const dealNumber = () => page.evaluate(() => kobrVgame.all()[0]?.game?.info.dealInfo.number ?? 0)
  const play = async (deals: number) => {
    // With deal 7 on the table, `play(5)` runs bursts until the number is 12 or more. The number
    // is read only between bursts, so the page may be past the goal when this returns.
    const last = (await dealNumber()) + deals
    while ((await dealNumber()) < last) {
      await house.service({ hurry: true })
      await sleep(BURST)
      await house.service({ hurry: false })
    }
  }
  const holdings = async () => {
    await page.waitForTimeout(3000)
    const elements = await page.evaluate(() => document.querySelectorAll('*').length)
    return { elements, ...(await heapOf(page)) }
  }
  // One deal before the trace keeps what the page does just once, at its start, out of the longest
  // task.
  await play(1)
  yield* longestTask(50, `${TRACED} deals at the robots' full speed`, await tasksDuring(page, () => play(TRACED)))
  const frames = await page.evaluateHandle(watchFrames)
  await play(WARM_UP)
  yield noted('  the longest wait for a frame', await frames.evaluate(watch => watch.stop()), 'ms')
  const before = await holdings()
  await play(DEALS)
  const after = await holdings()
  // 25 more elements after 50 deals give 0.5 a deal, which passes; one element left behind by
  // every deal gives 1 and misses.
  const more = (key: keyof typeof after) => (after[key] - before[key]) / DEALS
  // The two counts fall on different moments of a deal, so they never agree to the last element or byte.
  yield below(1, `No growth in ${DEALS} deals: elements a deal`, more('elements'))
  yield below(1, `No growth in ${DEALS} deals: memory a deal`, more('data'), 'KB')
  yield noted('  besides, the session log until it is full at 1 MB', more('log'), 'KB')
  yield noted('  besides, code that the engine compiles', more('code'), 'KB')
}

function watchFrames(): { stop(): number } {
  let [last, longest] = [performance.now(), 0]
  const note = () => {
    longest = Math.max(longest, performance.now() - last)
    last = performance.now()
    request = requestAnimationFrame(note)
  }
  // The first wait counts from this call. `stop` leaves out the wait still under way.
  let request = requestAnimationFrame(note)
  return {
    stop() {
      cancelAnimationFrame(request)
      return longest
    },
  }
}
