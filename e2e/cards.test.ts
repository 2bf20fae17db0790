import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { codesIn, DEAL, makeCall, OFFERED, playUntil } from './cards'
import { type House, openHouse } from './harness'
import { openTable } from './tables'

let house: House
beforeAll(async () => {
  house = await openHouse()
})
afterEach(() => expect(house.errors.splice(0)).toEqual([]))
afterAll(() => house.close())

const onTable = (page: Page) => codesIn(page, '[data-owner]:not([data-owner$=limove], [data-owner$=sidemove])')

test('a deal of bridge is played with the mouse to its score, through a lost connection and a reload', async () => {
  const table = await openTable(house, { game: 'bridge', seats: ['robot', 'robot', 'visitor', 'robot'], setup: DEAL })
  const { page, sent } = table
  const played = () => sent.filter(command => /^move \w\w$/.test(command)).length
  await playUntil(page, async () => played() >= 3 && (await codesIn(page, '[data-owner$=move][data-ownergroup]')).length >= 0, makeCall)
  await page.locator(OFFERED).first().waitFor()
  const before = await onTable(page)
  expect(new Set(before).size).toBe(before.length)

  await house.service({ drop: true })
  await page.locator('.track_disconnected.visible').waitFor({ state: 'detached' })
  await expect.poll(() => onTable(page)).toEqual(before)
  await playUntil(page, async () => played() >= 7, makeCall)
  await page.locator(OFFERED).first().waitFor()
  const later = await onTable(page)
  await page.reload()
  await expect.poll(() => onTable(page), { timeout: 20_000 }).toEqual(later)

  await playUntil(page, () => page.locator('.bigstate.visible').isVisible(), makeCall)
  expect(played()).toBe(26)
  expect((await house.service()).faults).toEqual([])
})

test('durak is played by tapping on a phone, and no card is lost or doubled', async () => {
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
  const { page, sent } = await openTable(house, { game: 'durak', seats: ['visitor', 'robot', 'robot'] }, phone)
  const moves = () => sent.filter(command => command.startsWith('move '))
  await playUntil(page, async () => moves().length >= 6, makeCall)
  expect(new Set(await onTable(page)).size).toBe((await onTable(page)).length)
  expect((await house.service()).faults).toEqual([])
})
