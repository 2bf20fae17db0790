import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { Accounts } from '../service/accounts'
import { houseOfTests } from './house'

const house = houseOfTests()
afterEach(async () => {
  await house.service({ refuseLogin: '', authDelay: 0 })
})

const signInButton = (page: Page) => page.locator('#myself .signin')
const me = (page: Page, id: string) => page.locator(`#myself .signed ozu-person[data-id="${id}"]`)
const friend = (page: Page, name: string) => page.locator('ozu-liveusers[data-key="_me.friendsonline"]').getByText(name)
const field = (page: Page, label: string) => page.getByLabel(label, { exact: true })

async function typePassword(page: Page, password: string): Promise<void> {
  await field(page, 'Password').fill(password)
  await page.keyboard.press('Enter')
}

/** Everything that the browser keeps of the site. */
const kept = (page: Page) =>
  page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }, document.cookie]))

test('a visitor plays as a guest, signs in, stays signed in, signs out, and becomes somebody else', async () => {
  const page = await house.visit()
  await signInButton(page).click()
  await field(page, 'Email').fill('anna@site.example')
  await typePassword(page, 'boris')
  await page.getByText('Wrong password').waitFor()
  await typePassword(page, 'anna')
  await me(page, '17').waitFor()
  await friend(page, 'Bob Miller').waitFor()

  await page.reload()
  await me(page, '17').click()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await signInButton(page).waitFor()
  expect(await friend(page, 'Bob Miller').count()).toBe(0)
  expect(await kept(page)).not.toMatch(/[lt]17\b/)

  await signInButton(page).click()
  await page.getByRole('button', { name: 'Another account' }).click()
  await field(page, 'Email').fill('oksana@site.example')
  await typePassword(page, 'oksana')
  await page.locator('#myself .signed').click()
  await page.locator('dialog').getByText('Оксана Шевченко').waitFor()
  expect(await friend(page, 'Bob Miller').count()).toBe(0)
})

test('an account of this device needs its password only', async () => {
  const page = await house.visit()
  await signInButton(page).click()
  await field(page, 'Email').fill('anna@site.example')
  await typePassword(page, 'anna')
  await me(page, '17').click()
  await page.getByRole('button', { name: 'Sign out' }).click()
  await signInButton(page).click()
  await page.getByRole('button', { name: 'Anna Ivanova' }).click()
  await typePassword(page, 'anna')
  await me(page, '17').waitFor()
})

test('a new person signs up with the code of a letter, and chooses a password and a name', async () => {
  const page = await house.visit('/register')
  const address = `new${Date.now()}@site.example`
  await field(page, 'Email').fill('anna@site.example')
  await page.keyboard.press('Enter')
  await page.getByText('This address has an account already').waitFor()
  await field(page, 'Email').fill(address)
  await page.keyboard.press('Enter')
  await field(page, 'Code').fill(new Accounts([]).invite(address))
  await field(page, 'New password').fill('secret')
  await page.keyboard.press('Enter')
  await field(page, 'Your name').fill("{Home} <b>Мар'яна</b>")
  await page.keyboard.press('Enter')
  await page.locator('dialog[open]').waitFor({ state: 'detached' })
  await page.reload()
  await page.locator('#myself .signed').click()
  await page.locator('dialog').getByText('{Home} <b>Мар’яна</b>', { exact: true }).waitFor()
})

test('whoever signs up to do something finishes with that first', async () => {
  const page = await house.visit('/?doaction=createtournament.chess-blitz')
  const address = `founder${Date.now()}@site.example`
  await page.locator('[data-go=selectid]').click()
  await field(page, 'Email').fill(address)
  await page.keyboard.press('Enter')
  await field(page, 'Code').fill(new Accounts([]).invite(address))
  await field(page, 'New password').fill('secret')
  await page.keyboard.press('Enter')
  await field(page, 'Your name').fill('Neo')
  expect(await page.locator('dialog[open]').count()).toBe(1)
  await page.keyboard.press('Enter')
  await page.locator('dialog[open] .touredit, dialog[open].touredit').waitFor()
})

test('a guest who signs in to enter a tournament is asked its price, and is in', async () => {
  const page = await house.visit('/t/spring')
  await page
    .getByRole('button', { name: /^Register/ })
    .first()
    .click()
  await field(page, 'Email').fill('boris@site.example')
  await field(page, 'Password').fill('boris')
  await page.keyboard.press('Enter')
  await page.locator('#confirmwindow[open] [name=yes]').click()
  await page.locator('.myblock', { hasText: 'You are in' }).first().waitFor()
})

test('whom the gate refuses reads on', async () => {
  await house.service({ refuseLogin: 'busy' })
  const page = await house.visit('/pref')
  await page.locator('ozu-tableitem:not(.loading)').first().waitFor()
  await signInButton(page).waitFor()
})
