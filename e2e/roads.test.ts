/*
 * Drives a browser through replies, markup and addresses, and checks what a visitor then sees: a
 * dialog with a telling text, a table, a message or a new address. The tests share one house but
 * each takes a page of its own. Where one page serves a list of cases, `closeWindows` clears it
 * after each, so that a dialog left over cannot pass for the next.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'
import { signedIn } from './people'
import { openTable } from './tables'

/* The general roads (links, replies, attributes of markup) reach the features that they name. */

const house = houseOfTests()

/**
 * The text may stand anywhere in the dialog. Several dialogs may match, and `first` keeps the
 * locator from failing over that.
 */
const windowWith = (page: Page, text: string) => page.locator('dialog[open]', { hasText: text }).first().waitFor()

async function closeWindows(page: Page): Promise<void> {
  await expect
    .poll(async () => {
      // Closing is repeated in the poll, so a dialog that opens late is closed on the next try.
      await page.evaluate('closeBigWindows(true)')
      return page.locator('dialog[open]').count()
    })
    .toBe(0)
}

test('what a reply asks for opens', async () => {
  const page = await signedIn(house, 'anna')
  // One of the replies has to carry the id of whoever is signed in, so it is read from the page.
  const me = await page.evaluate('UIN')
  const cases: [reply: object, shown: string][] = [
    [{ crells: { need: 500, available: 20, forclub_id: 12 } }, 'Top up'],
    [{ needcrells: 300 }, 'You need: 300'],
    [{ paygame: 1 }, '6 months'],
    [{ badloots: [{ id: 1, title: 'Card' }], alternatives: [{ caption: 'Wait', cmd: 'type=void' }] }, 'Wait'],
    [{ needfixfio: { id: me } }, 'real name'],
    [{ minmoney: 50, clubmoney: 12 }, 'Deposit: Vilnius Card Club'],
  ]
  for (const [reply, shown] of cases) {
    // `void` keeps `evaluate` from waiting for a promise that the call may return; the dialog is
    // what is waited for.
    await page.evaluate(`void kobrCore.showResponse(${JSON.stringify(reply)})`)
    await windowWith(page, shown)
    await closeWindows(page)
  }
})

test('whoever closes the shop and buys something else at once finds it open', async () => {
  const page = await signedIn(house, 'anna')
  await page.evaluate('void kobrCore.showResponse({ needcrells: 300 })')
  await windowWith(page, '23 000')
  // Both calls stand in one script, so no other task of the page can run between the closing and
  // the next reply.
  await page.evaluate('closeBigWindows(true); void kobrCore.showResponse({ paygame: 1 })')
  await windowWith(page, '6 months')
})

test('what markup names opens', async () => {
  const page = await signedIn(house, 'anna')
  const cases: [attributes: string, shown: string][] = [
    ['data-execute="userinfo." data-origin="user_18"', 'Ann Harper'],
    ['data-execute="selectgame"', 'Choose a game'],
    ['data-execute="toureditnew.createvugraphmatch"', 'Vugraph'],
    ['data-execute="tg.join"', 'Telegram'],
    ['data-execute="team.member" data-origin="team_12"', 'My profile'],
    ['data-execute="teamadmin.admin" data-origin="team_12"', 'About the club'],
    ['data-share="Come and play"', 'Come and play'],
    ['data-action="showsettings"', 'Sounds'],
  ]
  for (const [attributes, shown] of cases) {
    await page.evaluate(html => {
      // The new span is the last child of the body at this moment, so the click meets it and not
      // the spans of earlier cases.
      document.body.insertAdjacentHTML('beforeend', html)
      ;(document.body.lastElementChild as HTMLElement).click()
    }, `<span ${attributes}></span>`)
    await windowWith(page, shown)
    await closeWindows(page)
  }
})

test.each([
  ['/?startlesson=5', 'anna'],
  ['/?replaytour=77', 'boris'],
])('the link %s leads to a table, once that was agreed to', async (path, name) => {
  const page = await signedIn(house, name)
  await page.goto(house.address + path)
  await page.getByRole('button', { name: 'Yes' }).click()
  await page.locator('.playarea[data-swipetop]').waitFor()
  // The number of the table is not known beforehand, so any will do.
  await page.waitForURL(/\/g\/\d+$/)
})

test.each([
  [`/d${'a'.repeat(32)}`, 'Could not open this link'],
  ['/?n=hello', 'No deal could be read'],
  ['/?game=nosuch&p=e2-e4', 'There is no such game'],
])('the link %s, which opens nothing, leads home', async (path, told) => {
  // The message alone is not enough: the list of tables must show as well, which proves that the
  // visitor has come home.
  const page = await house.visit(path)
  await page.getByText(told).waitFor()
  await page.locator('ozu-tableitem .title').first().waitFor()
})

test('whoever began at a running game of theirs goes to the place they ask for, not to the room of the game', async () => {
  const { page } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'] })
  // The board has to be there first, or the move away would not start from a running game.
  await page.locator('.playarea .mainboard').waitFor()
  await page.evaluate("goLocation('pref')")
  // `page.url()` is read once, without retries, so the header has to name the new room before it.
  await page.locator('ozu-header .username').getByText('Preferans', { exact: true }).waitFor()
  expect(page.url()).toMatch(/\/pref$/)
})
