import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type House, openHouse } from './harness'

let house: House

beforeAll(async () => {
  house = await openHouse()
})
afterAll(async () => {
  expect(house.errors).toEqual([])
  await house.close()
})

/** The tables of the hall in their order, and who sits at the first of them. */
const hall = (page: Page) =>
  page.evaluate(() => {
    const tiles = [...document.querySelectorAll('ozu-tableitem')]
    return { tables: tiles.map(tile => tile.dataset.id), people: tiles.slice(0, 12).map(tile => tile.lastPlayers) }
  })

test('whoever was away a moment sees the same tables as a newcomer, each once', async () => {
  await house.service({ crowd: { tables: 120, perSecond: 50 } })
  const page = await house.visit('/sandbox')
  await expect.poll(async () => (await hall(page)).tables.length).toBe(120)
  // While nobody listens, all tables close and others open.
  for (const tables of [90, 150]) {
    await house.service({ drop: true })
    await house.service({ crowd: { tables, perSecond: 0.001 } })
    await expect.poll(async () => new Set((await hall(page)).tables).size, { timeout: 15_000 }).toBe(tables)
  }
  const newcomer = await house.visit('/sandbox')
  await expect.poll(async () => (await hall(newcomer)).people.filter(Boolean).length).toBe(12)
  await expect.poll(() => hall(page)).toEqual(await hall(newcomer))
})
