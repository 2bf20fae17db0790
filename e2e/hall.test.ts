/*
 * Checks the lists of tables and the rooms as a visitor meets them: the order of the tables after
 * a lost connection, names and focus for those who use a screen reader or the keyboard, and the
 * size of a room's own page. The service is told first which tables or room to offer, and the page
 * is then compared with that or with a second visitor's.
 */
import axe from 'axe-core'
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'

const house = houseOfTests()

/** The tables of the hall in their order, and who sits at the first of them. */
const hall = (page: Page) =>
  page.evaluate(() => {
    const tiles = [...document.querySelectorAll('ozu-tableitem')]
    return { tables: tiles.map(tile => tile.dataset.id), people: tiles.slice(0, 12).map(tile => tile.lastPlayers) }
  })

const isAscending = (places: number[]) => places.every((place, at) => at === 0 || places[at - 1]! < place)

test('whoever was away a moment sees the same tables as a newcomer, each once', async () => {
  await house.service({ crowd: { tables: 120, perSecond: 50, plain: true } })
  const page = await house.visit('/sandbox2')
  await expect.poll(async () => (await hall(page)).tables.length).toBe(120)
  // While nobody listens, all tables close and others open.
  for (const tables of [90, 150]) {
    // Dropping and replacing go in one call, so the page misses the change; the tiny rate then
    // keeps the hall still enough to compare.
    await house.service({ drop: true, crowd: { tables, perSecond: 0.001, plain: true } })
    await expect.poll(async () => new Set((await hall(page)).tables).size).toBe(tables)
  }
  // The list tells no places: each table tells its own, the newest the first one.
  const places = async () => (await hall(page)).tables.map(id => -Number(id?.split('_')[1]))
  // A higher number is a newer table: ids ending in _9 and _7 give -9 and -7, which ascend. A
  // table listed twice in a row fails, since equal places do not.
  await expect.poll(async () => isAscending(await places())).toBe(true)
  const newcomer = await house.visit('/sandbox2')
  // The newcomer is read only once below, so the people at its first twelve tables have to be
  // there already.
  await expect.poll(async () => (await hall(newcomer)).people.filter(Boolean).length).toBe(12)
  await expect.poll(() => hall(page)).toEqual(await hall(newcomer))
})

test('the lobby can be read aloud, and the keyboard keeps its place through a door and a table', async () => {
  const page = await house.visit()
  await page.locator('ozu-tableitem .title').first().waitFor()
  await page.evaluate(axe.source)
  const rules = ['button-name', 'aria-command-name', 'region', 'landmark-one-main', 'page-has-heading-one']
  const faults = await page.evaluate(async runOnly => {
    const { violations } = await (window as unknown as { axe: typeof axe }).axe.run({ runOnly })
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
  }, rules)
  expect(faults).toEqual([])

  const hasFocus = (selector: string) => page.locator(`${selector}:focus-within`).waitFor()
  await page.locator('.roomdoor[data-roomid=chess]').press('Enter')
  await hasFocus('.room[data-roomid=room_61]')
  await page.locator('ozu-tableitem[data-id^="61_"].clickable:visible').first().press('Enter')
  await hasFocus('.swipe_page:not(.mainarea)')
})

test("a room's own page fills the screen", async () => {
  const full = { id: 'room_77', title: 'Rules', hall: 'home', bgurl: '/favicon.svg' }
  await house.service({ set: { topic: 'room_77', record: 'full', value: full } })
  const page = await house.visit('/77')
  // Until the preview is laid out there is no height and the poll goes on. The window is 900 high,
  // so 780 leaves little for anything else.
  await expect.poll(async () => (await page.locator('.preview').boundingBox())?.height).toBeGreaterThan(780)
})
