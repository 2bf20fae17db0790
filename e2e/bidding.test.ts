import { expect, test } from 'vitest'
import { DEAL, handsRest, makeCall, OFFERED } from './cards'
import { houseOfTests } from './house'
import { type OpenTable, openTable } from './tables'

const house = houseOfTests()

const PHONE = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }

/** A click right after a touch is taken for its echo, so the sent cards are counted and not the clicks. */
async function playCards({ page, sent }: OpenTable, count: number): Promise<void> {
  const played = () => sent.filter(command => /^move \w\w$/.test(command)).length
  const card = page.locator(OFFERED).first()
  for (let before = 0; before < count; before++) {
    const tryCard = async () => {
      if (played() === before) await card.click({ position: { x: 8, y: 16 }, timeout: 2000 }).catch(() => {})
      return played()
    }
    await expect.poll(tryCard).toBeGreaterThan(before)
  }
}

test('at bridge a visitor bids again after a refusal, alerts it on the tray, and claims the rest', async () => {
  const seats = ['robot', 'robot', 'visitor', 'robot'] as const
  const table = await openTable(house, { game: 'bridge', seats, setup: `${DEAL} / 1` })
  const { page, sent } = table
  await house.service({ reply: { type: 'move', replies: [{ ok: false }] } })
  await makeCall(page, 'n6')
  await makeCall(page, 'n7')
  await playCards(table, 2)
  await page.locator('.play_state.contract:visible, .sp_line:visible, .contractblock:visible').first().click()
  await page.locator('ozu-tray.shown [data-code="n7"]').click()
  await page.locator('ozu-tray .alert[data-code="n7"]').waitFor()
  await expect.poll(() => sent.find(line => line.startsWith('addexplain'))).toMatch(/bid=n7 bidno=\d explanation=!$/)

  await page.getByRole('button', { name: 'Claim', exact: true }).click()
  expect(await page.locator('.claimscore').textContent()).toBe('+1520')
  await page.locator('.doclaim').click()
  await expect.poll(() => sent).toContain('claim 13')
  await page.locator('.claimpanel').waitFor({ state: 'hidden' })
})

test('at preferans on a phone a visitor wins the bidding, discards, orders, claims, and reads the pool', async () => {
  const setup = 'akqjt.akq.a.7 987.jt9.kq.ak .87.jt98.qjt9 ..7.8'
  const table = await openTable(house, { game: 'preferans', seats: ['visitor', 'robot', 'robot'], setup }, PHONE)
  const { page, sent } = table
  await makeCall(page, 's6')
  await expect.poll(() => page.locator(OFFERED).count()).toBe(12)
  for (const code of ['c7', 'c8']) {
    const card = await page.waitForFunction(
      ([offered, code]) => [...document.querySelectorAll(offered!)].find(each => 'str' in each && each.str === code),
      [OFFERED, code],
    )
    await handsRest(page)
    await card.asElement()!.tap({ position: { x: 8, y: 16 } })
  }
  await page.locator('.dodropbutton').tap()
  await page.locator('.bidbox [data-level="7"]').tap()
  await makeCall(page, 's')
  await page.locator('.bidconfirm .yes').tap()
  await expect.poll(() => sent).toContain('move bid s7')

  await playCards(table, 3)
  await page.locator('.claimbox .cover').tap()
  await page.locator('.claimoffer > .step').first().tap()
  await page.locator('.claimoffer > .offer').tap()
  await expect.poll(() => sent).toContain('claim 8')
  await page.getByRole('button', { name: 'Pool' }).tap()
  await expect.poll(() => page.locator('.pool_plr[data-mine] [marked="good"]').innerText()).toContain('4')
})

test('on a phone that lies on its side the status line keeps off the tray', async () => {
  const seats = ['robot', 'robot', 'visitor', 'robot'] as const
  const lying = { ...PHONE, viewport: { width: 568, height: 320 } }
  const { page } = await openTable(house, { game: 'bridge', seats, setup: `${DEAL} / 1` }, lying)
  await page.locator('.bidbox.visible').waitFor()
  await page.locator('.little_box .call[data-code="pass"]').tap()
  await page.locator('.little_box').waitFor({ state: 'hidden' })
  const boxOf = async (selector: string) => (await page.locator(selector).boundingBox())!
  const gap = async () => {
    const [tray, line] = [await boxOf('ozu-tray.shown'), await boxOf('.statusline')]
    return line.x - tray.x - tray.width
  }
  await expect.poll(gap).toBeGreaterThan(0)
})

test.each([
  { game: 'belote', robots: 3, presses: ['h', '+', 'bid'], said: 'h9' },
  { game: 'king', robots: 3, presses: ['girls'], said: 'girls' },
  { game: 'thousand', robots: 2, presses: ['110'], said: '110' },
  { game: 'prefa', robots: 2, presses: ['6S', '8S'], said: 'order:8S' },
])('at $game a visitor bids in its own panel and leads', async ({ game, robots, presses, said }) => {
  const table = await openTable(house, { game, seats: ['visitor', ...Array(robots).fill('robot')] })
  const { page, sent } = table
  for (const code of presses) await makeCall(page, code)
  await playCards(table, 1)
  expect(sent).toContain(`move bid ${said}`)
})

test('Greek preferans is found in the belote hall, and its score book fills when the game begins', async () => {
  const page = await house.visit('/')
  await page.locator('.roomdoor', { hasText: 'Belote' }).click()
  // A table that has filled up stands beside the one that took its place.
  await page.locator('ozu-tableitem', { hasText: 'Free seat' }).getByText('Greek preferans').first().click()
  await page.getByRole('button', { name: 'Sit down' }).click()
  await page.locator('.kitapi_icon').waitFor()
  await page.locator('.kitapi .mine').waitFor()
})
