import type { House } from '../e2e/harness'
import { openTable } from '../e2e/tables'
import { addedWeight, filesOf } from './browser'
import { drag } from './drag'
import { below, type Figure, type Section } from './figure'

const REPLAY_MOVES = 200

/** What a board adds to the lobby, what a drag costs, and how soon a long replay shows its end. */
export const board: Section = async function* (open) {
  const house = await open()
  // A hall without tables: tiles would fetch the table's code ahead.
  const hall = await house.visit('/sandbox')
  const lobby = await filesOf(hall, '.room')
  await hall.close()
  const { page } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'] })
  yield below(100, 'Table and board add to the lobby, compressed', await addedWeight(page, '.fig', lobby), 'KB')
  yield* await drag(page, 'pawn', '.fig[draggable_old][data-figcode=wp]')
  await page.close()
  yield await replay(house)
}

async function replay(house: House): Promise<Figure> {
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
  return below(1000, `A replay of ${REPLAY_MOVES} moves: from asking for its board to the last position`, ms, 'ms')
}
