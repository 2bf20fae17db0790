import { openTable } from '../e2e/tables'
import { seededRandom } from '../src/base/clock'
import { fullDeal, queryOf } from '../src/boardgames/domino/chain.fixture'
import { Fitter } from '../src/boardgames/domino/fitter'
import { addedWeight, filesOfTable } from './browser'
import { drag } from './drag'
import { below, type Section } from './figure'
import { fastest, worst } from './measure'

const DEALS = 50

/** How long a full chain takes to fit, what the drag of a bone costs, and what domino weighs. */
export const domino: Section = async function* (open) {
  const random = seededRandom(3)
  const queries = Array.from({ length: DEALS }, () => queryOf(360, 440, fullDeal(random).at(-1)!))
  const times = fastest(...queries.map(query => () => new Fitter().fit(query)))
  yield below(4, `Fitting 28 bones into a phone's field, the worst of ${DEALS} chains`, worst(times), 'ms')
  const house = await open()
  const cardTable = await filesOfTable(house, 'durak', '.cardspanel')
  const { page } = await openTable(house, { game: 'domino', seats: ['visitor', 'robot'], setup: '01,02,34 12,23,66' })
  const first = '[draggable_old][data-str="01"]'
  yield below(40, 'Domino adds to a card table, compressed', await addedWeight(page, first, cardTable), 'KB')
  // Only a bone that fits both ends is dragged; any other is played by the press.
  await page.locator(first).click()
  await page.locator('.tailmove.shown[data-tailno="1"]').waitFor()
  yield* await drag(page, 'bone', '[draggable_old][data-str="02"]')
}
