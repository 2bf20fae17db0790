import { expect, test } from 'vitest'
import { houseOfTests } from './house'
import { inspect } from './inspect'
import { openTable } from './tables'

const PHONE = { viewport: { width: 390, height: 800 } }
const house = houseOfTests()

test('a shared simulation takes a contract, runs, shows the leads against it and stops', async () => {
  const page = await house.visit('/simulations#s=kq52.j93.a76.542&e.hcp=15-17&calculate=card')
  const main = page.locator('.sim [data-do=main]')
  for (const value of ['3', 'n', 'E']) await page.locator(`ozu-biddingbox [value="${value}"]`).click()
  await main.click()
  await page.locator('[data-origin="lead_3nE"] [data-key^="s"]').first().waitFor()
  await main.click()
  await expect.poll(() => main.textContent()).toBe('Replay')
  await expect.poll(() => inspect(page)).toEqual([])
  await page.locator('[data-origin="contracts"] [data-contract]').click()
  await page.locator('.sim_line').click()
  await expect.poll(() => page.url()).toMatch(/vul=ew.*contract=3nEX/)
})

test("the Master's shield tells of mistakes, and is turned on and off", async () => {
  const page = await house.visit('/g/7041', PHONE)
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

test("mistakes that are told before the shield's state still get their badge, and a card its mark", async () => {
  const seats = ['visitor', 'robot', 'robot']
  const { page, set, send } = await openTable(house, { game: 'prefa', seats, record: { canuseprofessor: true } })
  const card = page.locator('.solid_card[data-suit][data-owner="0"]').first()
  const code = await card.getAttribute('data-str')
  const marked = page.locator(`.solid_card[data-str="${code}"][data-mistake="+1"]`)
  // Events are not kept, and the shield's code may still be loading.
  await expect
    .poll(() => send({ profshield_msg: { type: 'oppmistake', card: code, change: '+1' } }).then(() => marked.count()))
    .toBe(1)
  await set({ professor: { lastdeal: { dealno: 0, mistakes: [3] } } })
  await set({ profshield: { state: 'active', on: true } })
  await page.locator('.shield_icon[data-badge="3"]').waitFor()
})

test('the bridge room leads to an event, whose address brings the same board and table back', async () => {
  const page = await house.visit('/')
  await page.locator('.roomdoor[data-roomid=bridge]').click()
  await page.getByRole('button', { name: '📋 Results' }).click()
  const score = page.locator('[data-action=score]')
  await page.locator('[data-action=nextboard]').click()
  await score.click()
  await page.locator('[data-protocolhash]', { hasText: '%' }).last().click()
  await page.waitForURL(/\?q=event:autumn#b2p\d$/)
  await expect.poll(() => score.textContent()).toMatch(/^[←↑→↓]\d/)
  const shown = await score.textContent()
  await page.reload()
  await expect.poll(() => score.textContent()).toBe(shown)
  await page.goto(page.url().replace('ludrano', 'ozvena'))
  await expect.poll(() => score.textContent()).toBe(shown)
})

test('a problem shows one hand and a question, as a picture, until Escape', async () => {
  const page = await house.visit(
    '/?n=akq2.jt9.876.543&e=jt9.876.543.akq2&s=876.543.akq2.jt9&w=543.akq2.jt9.876&d=e',
    PHONE,
  )
  const open = page.locator('.playzone .solid_card[data-suit]:visible')
  await expect.poll(() => open.count()).toBe(52)
  // A busy device: the table turns late to the hand that is asked.
  await page.evaluate('window.requestIdleCallback = task => setTimeout(task, 400, { timeRemaining: () => 50 })')
  await page.locator('.tablemenu:visible').click()
  await page.getByText('Share', { exact: true }).click()
  await page.locator('.tempcanvas canvas').waitFor()
  expect([await open.count(), await page.locator('.auction.centered .call').allTextContents()]).toEqual([13, ['?']])
  const boxes = await page
    .locator('.playzone .solid_card[data-suit]:visible, .auction.centered')
    .evaluateAll(all => all.map(each => each.getBoundingClientRect().toJSON() as DOMRect))
  const height = Math.max(...boxes.map(box => box.bottom)) - Math.min(...boxes.map(box => box.top))
  expect(await page.locator('.tempcanvas canvas').getAttribute('height').then(Number)).toBeGreaterThanOrEqual(height)
  const question = (await page.locator('.auction.centered .call').boundingBox())!
  expect(question.x, "in the last column, which is the solver's").toBeGreaterThan(PHONE.viewport.width / 2 + 10)
  await page.keyboard.press('Escape')
  await expect.poll(() => open.count()).toBe(52)
  expect(await page.locator('.tempcanvas, .problem_controls').count()).toBe(0)
})
