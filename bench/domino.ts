import { gzipSync } from 'node:zlib'
import type { Page } from 'playwright-core'
import { openHouse } from '../e2e/harness'
import { openTable } from '../e2e/tables'
import { seededRandom } from '../src/base/clock'
import { fullDeal, queryOf } from '../src/boardgames/domino/chain.fixture'
import { Fitter } from '../src/boardgames/domino/fitter'
import { drag } from './board'
import { fastest, summary } from './measure'

const DEALS = 50

/** How long a full chain takes to fit, what the drag of a bone costs, and what domino and backgammon weigh. */
export async function bench(): Promise<string[]> {
  const random = seededRandom(3)
  const queries = Array.from({ length: DEALS }, () => queryOf(360, 440, fullDeal(random).at(-1)!))
  const times = fastest(...queries.map(query => () => new Fitter().fit(query)))
  const house = await openHouse()
  try {
    const seats = ['visitor', 'robot']
    const domino = await openTable(house, { game: 'domino', seats, setup: '01,02,34 12,23,66' })
    // Only a bone that fits both ends is dragged; any other is played by the press.
    await domino.page.locator('[draggable_old][data-str="01"]').click()
    await domino.page.locator('.tailmove.shown[data-tailno="1"]').waitFor()
    const dragged = await drag(domino.page, '[draggable_old][data-str="02"]')
    await domino.page.locator('[dragged=drag]').waitFor()
    const gammon = await openTable(house, { game: 'backgammon', seats })
    await gammon.page.locator('.bgpip').first().waitFor()
    return [
      `Fitting 28 bones into a phone's field: ${summary(times)} (aim: below 4)`,
      dragged,
      `Domino adds ${await weight(domino.page, /\/domino[^/]*\.(js|css)/)} KB compressed to the card table (aim: below 40)`,
      `Backgammon adds ${await weight(gammon.page, /\/(gammon[^/]*\.js|bg\.css)/)} KB to the table (aim: below 40)`,
      ...house.errors,
    ]
  } finally {
    await house.close()
  }
}

async function weight(page: Page, own: RegExp): Promise<string> {
  const names = await page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const files = [...new Set(names)].filter(name => own.test(name))
  const texts = await page.evaluate(all => Promise.all(all.map(async name => (await fetch(name)).text())), files)
  return texts.reduce((sum, text) => sum + gzipSync(text, { level: 9 }).length / 1024, 0).toFixed(0)
}
