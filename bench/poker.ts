/*
 * Takes the files of a durak table as the baseline once, then opens each poker game on its own
 * page and asks that what it adds to them stays below 40 KB.
 */
import { openTable } from '../e2e/tables'
import { addedWeight, filesOfTable } from './browser'
import { below, type Section } from './figure'

const TABLES = [
  ['Poker', 'poker', '.poker.shown'],
  ['Open-face poker', 'openface', '.chio_hand.visible'],
] as const

/** What the two poker tables load beyond the table of a card game. */
export const poker: Section = async function* (open) {
  const house = await open()
  const cardTable = await filesOfTable(house, 'durak', '.cardspanel')
  for (const [title, game, shown] of TABLES) {
    const { page } = await openTable(house, { game, seats: ['visitor', 'robot'], still: true })
    yield below(40, `${title} adds to a card table, compressed`, await addedWeight(page, shown, cardTable), 'KB')
    await page.close()
  }
}
