import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { type House, openHouse } from '../e2e/harness'
import { openTable } from '../e2e/tables'

const REPLAY_MOVES = 200
const DRAG_STEPS = 60

/** What a board adds to the lobby, what a drag costs, and how soon a long replay shows its end. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  try {
    const { id, page } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'] })
    return [
      await drag(page, '.fig[draggable_old][data-figcode=wp]'),
      await size(house, id),
      await replay(house),
      ...house.errors,
    ]
  } finally {
    await house.close()
  }
}

export async function drag(page: Page, selector: string): Promise<string> {
  const piece = page.locator(selector).first()
  await piece.hover()
  await page.waitForTimeout(1000)
  const { x, y } = (await piece.boundingBox())!
  await page.mouse.down()
  await page.evaluate(watchPointer)
  await page.mouse.move(x + 300, y - 300, { steps: DRAG_STEPS })
  const { reads, times } = await page.evaluate(() => (window as unknown as { watched: Watched }).watched)
  return `A drag of ${times.length} steps reads the layout ${reads} times (aim: 0); its longest step takes ${Math.max(...times).toFixed(1)} ms (aim: below 16)`
}

interface Watched {
  reads: number
  times: number[]
}

/** Times every move of the mouse up to the layout that it leaves, and counts what the handlers ask of the page. */
function watchPointer(): void {
  const watched: Watched = { reads: 0, times: [] }
  const { getBoundingClientRect } = Element.prototype
  let start: number | undefined
  Element.prototype.getBoundingClientRect = function () {
    if (start !== undefined) watched.reads++
    return getBoundingClientRect.call(this)
  }
  window.addEventListener('mousemove', () => (start = performance.now()), true)
  const after = () => {
    getBoundingClientRect.call(document.body)
    watched.times.push(performance.now() - start!)
    start = undefined
  }
  // The drag's own listener stands before this one, and lets the event go no further than the document.
  document.addEventListener('mousemove', after, true)
  Object.assign(window, { watched })
}

async function size(house: House, table: number): Promise<string> {
  const loaded = async (path: string, shown: string) => {
    const page = await house.visit(path)
    await page.locator(shown).first().waitFor()
    await page.waitForTimeout(2000)
    const names = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
    return { page, files: names.filter(name => /\.(js|css)(\?|$)/.test(name)) }
  }
  // A hall without tables: tiles would fetch the table's code ahead.
  const lobby = await loaded('/sandbox', '.room')
  const board = await loaded(`/g/${table}`, '.fig')
  const added = board.files.filter(name => !lobby.files.includes(name))
  const texts = await board.page.evaluate(all => Promise.all(all.map(async name => (await fetch(name)).text())), added)
  const kb = texts.reduce((sum, text) => sum + gzipSync(text, { level: 9 }).length / 1024, 0)
  return `A table with its board adds ${kb.toFixed(0)} KB compressed to the lobby (aim: below 100)`
}

async function replay(house: House): Promise<string> {
  const moves = 'g1-f3.g8-f6.f3-g1.f6-g8.'.repeat(REPLAY_MOVES / 4)
  const context = await house.browser.newContext()
  await context.addInitScript(() => {
    const look = () => {
      if (document.querySelector('.framename')?.textContent === 'e2-e4') performance.mark('end')
      else requestAnimationFrame(look)
    }
    look()
  })
  const page = await house.openTab(context, `/?game=chess&p=${moves}e2-e4`)
  await page.waitForFunction(() => performance.getEntriesByName('end')[0])
  const ms = await page.evaluate(() => performance.measure('replay', 'table type board', 'end').duration)
  return `A replay of ${REPLAY_MOVES} moves shows its last position ${ms.toFixed(0)} ms after its board is asked for (aim: below 1000)`
}
