/*
 * Checks in a page that intent respects the place it was called from, with the real module tables
 * and a real solo table.
 */
import { expect, onTestFinished, test } from 'vitest'
import { leavePlace, place } from '../../base/place'
import { bridgeModules } from '../../bridge/modules'
import { soloFind } from '../../bridge/solo/entry'
import { cardsModules } from '../../cards/modules'
import { defineModules } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { tableModules } from '../../table/modules'
import { intent } from './intent'

const LINK = 'https://hands.example/tools/handviewer.html?n=SAHKDQCJ&d=n'

test('a deal that comes late does not take those who have gone elsewhere from there', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  swiper().setParent(document.body)
  onTestFinished(() => soloFind()?.remove())
  const late = intent(LINK, place())
  // Leaving comes before the await, so the place has ended when openOutside looks at it.
  leavePlace()
  await late
  expect(soloFind()).toBeUndefined()
  // The same link with a fresh place opens, which proves the link itself readable.
  await intent(LINK, place())
  await expect.poll(() => soloFind()?.game?.isActive).toBe(true)
})
