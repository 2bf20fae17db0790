import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { type House, openHouse } from './harness'

let house: House

beforeAll(async () => {
  house = await openHouse()
})
afterEach(async () => {
  await Promise.all(house.browser.contexts().map(context => context.close()))
  expect(house.errors.splice(0)).toEqual([])
})
afterAll(() => house.close())

test('a shared simulation takes a contract, runs, shows the leads against it and stops', async () => {
  const page = await house.visit('/simulations#s=kq52.j93.a76.542&e.hcp=15-17&calculate=card')
  const main = page.locator('.sim [data-do=main]')
  for (const value of ['3', 'n', 'E']) await page.locator(`ozu-biddingbox [value="${value}"]`).click()
  await main.click()
  await page.locator('[data-origin="lead_3nE"] [data-key^="s"]').first().waitFor()
  await main.click()
  await expect.poll(() => main.textContent()).toBe('Replay')
  await page.locator('[data-origin="contracts"] [data-contract]').click()
  await page.locator('.sim_line').click()
  await expect.poll(() => page.url()).toMatch(/vul=ew.*contract=3nEX/)
})

test("the Master's shield tells of mistakes, and is turned on and off", async () => {
  const page = await house.visit('/g/7041', { viewport: { width: 390, height: 800 } })
  const window = page.locator('#professor[open]')
  const choose = async (value: string) => {
    await page.locator('.shield_icon').click()
    await window.locator(`[data-shield="${value}"]`).click()
    await window.waitFor({ state: 'detached' })
  }
  await page.locator('.shield_icon[data-badge="2"]').waitFor()
  await choose('turnon')
  await choose('turnoff')
  await page.locator('.shield_icon').click()
  await expect.poll(() => window.innerText()).toMatch(/Your mistakes: 2, whists: -60.*No slip, no fee/s)
})

test('a problem shows one hand and a question, as a picture, until Escape', async () => {
  const page = await house.visit('/?n=akq2.jt9.876.543&e=jt9.876.543.akq2&s=876.543.akq2.jt9&w=543.akq2.jt9.876&d=n')
  const open = page.locator('.playzone .solid_card[data-suit]:visible')
  await expect.poll(() => open.count()).toBe(52)
  await page.locator('.tablemenu:visible').click()
  await page.getByText('Share', { exact: true }).click()
  await page.locator('.tempcanvas canvas').waitFor()
  expect([await open.count(), await page.locator('.auction.centered .call').allTextContents()]).toEqual([13, ['?']])
  await page.keyboard.press('Escape')
  await expect.poll(() => open.count()).toBe(52)
  expect(await page.locator('.tempcanvas, .problem_controls').count()).toBe(0)
})
