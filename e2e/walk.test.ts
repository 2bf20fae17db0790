/*
 * Walks through the site as a guest: home, rooms, tables, unknown addresses and the choice of
 * language. The tests follow the header's title to know which place is shown and the tiles to know
 * its tables, while `house.service` puts in tables and rooms or drops the connection. Addresses
 * and the browser's history are checked along with what the page shows.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'

const house = houseOfTests()

const title = (page: Page) => page.locator('ozu-header .username')
const door = (page: Page, name: string) => page.locator('.roomdoor', { hasText: name })
/**
 * Tiles still loading are left out, so a wait or count sees only tables that have come.
 */
const tiles = (page: Page) => page.locator('ozu-tableitem:not(.loading)')
const hasTitle = (page: Page, text: string) => title(page).getByText(text, { exact: true }).waitFor()

test('home shows its doors and live tables; a door leads on, Back leads home', async () => {
  const page = await house.visit()
  await hasTitle(page, 'Ludrano')
  await tiles(page).nth(3).waitFor()

  await door(page, 'Preferans').click()
  await hasTitle(page, 'Preferans')
  await tiles(page).first().waitFor()
  expect(new URL(page.url()).pathname).toBe('/pref')

  await page.goBack()
  await hasTitle(page, 'Ludrano')
  await door(page, 'Chess').click()
  await hasTitle(page, 'Chess')
  await page.locator('ozu-header .back').click()
  await hasTitle(page, 'Ludrano')

  // Nothing lies behind home but where the visitor came from.
  await page.goBack()
  await page.waitForURL('**/play')
  await hasTitle(page, 'Ludrano')
  // The first Back still shows home, at `/play`; this one reaches the blank page on which the tab
  // began.
  await page.goBack()
  expect(page.url()).toBe('about:blank')
})

test.each([
  ['/pref', 'Preferans'],
  ['/pref#common', 'For everyone'],
  ['/bridgeschool', 'Bridge school'],
])('a link to %s works in a fresh tab, in the reader’s language', async (path, name) => {
  const page = await house.visit(path)
  await hasTitle(page, name)
  // The part after `#` must survive too, so the whole address is compared.
  expect(page.url()).toBe(house.address + path)
})

test.each([
  ['/nowhere', 'There is no such place here'],
  ['/no/where?a=1', 'There is no such place here'],
  ['/room_77', 'There is no such place here'],
  ['/g/99999', 'There is no such game'],
])('the unknown address %s leads home with a word of explanation', async (path, words) => {
  const page = await house.visit(path)
  await page.getByText(words).waitFor()
  await hasTitle(page, 'Ludrano')
})

test('a guest who reads none of what the page says finds another language, also over a dead line', async () => {
  const page = await house.visit('/', { locale: 'de-DE' })
  await page.locator('#myself').getByRole('button', { name: 'Язык' }).click()
  const english = page.getByText('English')
  await english.waitFor()
  // The wait is set up before the click, or the failure could pass unseen. The line returns only
  // after a request has failed, and with no second click the page must try again by itself.
  const lost = page.waitForEvent('requestfailed')
  await page.context().setOffline(true)
  await english.click()
  await lost
  await page.context().setOffline(false)
  await page.locator('#myself').getByRole('button', { name: 'Sign in' }).waitFor()
})

test('a table opens on a click, has an address of its own, and leads back', async () => {
  // The hall's own tables come and go while the page is read.
  await house.service({ table: { id: 9100, game: 'preferans', title: 'Slow evening', still: true } })
  const page = await house.visit('/pref')
  const name = { hasText: 'Slow evening' }
  await tiles(page).filter(name).click()
  await page.locator('.playarea .tablename', name).waitFor()
  expect(new URL(page.url()).pathname).toBe('/g/9100')

  const other = await house.openTab(page.context(), '/g/9100')
  await other.locator('.playarea .tablename', name).waitFor()

  await page.goBack()
  await hasTitle(page, 'Preferans')
  expect(new URL(page.url()).pathname).toBe('/pref')
})

test('what users write is text', async () => {
  const attack = '<img src=x onerror=alert(1)>'
  const page = await house.visit('/pref')
  await hasTitle(page, 'Preferans')
  const full = { id: 'room_20', title: attack, location: 'pref', hall: 'pref', back: 'home', icon: attack }
  // Sent while the room is open, so title and icon arrive as a live change; the door at home must
  // then show the same title as text.
  await house.service({ set: { topic: 'room_20', record: 'full', value: full } })
  await hasTitle(page, attack)
  await page.locator('ozu-header .back').click()
  await door(page, attack).waitFor()
  expect(await page.locator('img[src="x"]').count()).toBe(0)
})

test('a dropped connection leaves the page as it is, and brings it up to date', async () => {
  const page = await house.visit('/bridge')
  await tiles(page).nth(5).waitFor()
  const before = await tiles(page).count()
  await house.service({ drop: true })
  // Tables may end meanwhile, so up to two fewer are allowed: with 10 before, at least 8 now.
  expect(await tiles(page).count()).toBeGreaterThan(before - 3)
  const full = { id: 'room_3', title: 'Bridge tonight', location: 'bridge', hall: 'bridge', back: 'home' }
  await house.service({ set: { topic: 'room_3', record: 'full', value: full } })
  await hasTitle(page, 'Bridge tonight')
  const ids = await page.locator('ozu-tableitem').evaluateAll(all => all.map(tile => (tile as HTMLElement).dataset.id))
  // A set drops repeats: ids 7, 8, 8 give 2 against 3, so a tile added twice on reconnecting fails
  // here.
  expect(new Set(ids).size).toBe(ids.length)
})
