import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import type { Point } from '../src/table/drag/targets'
import type { Vgame } from '../src/table/vgame'
import { cardsIn, DEAL, handsRest, makeCall, OFFERED, playCard } from './cards'
import { houseOfTests } from './house'
import { openTable } from './tables'

declare const kobrVgame: typeof Vgame

const house = houseOfTests()

const ownedBy = (suffix: string) => [0, 1, 2, 3].map(seat => `[data-owner="${seat}${suffix}"]`).join()
const TRICK = ownedBy('move')
const onTable = (page: Page) => cardsIn(page, `${TRICK}, ${ownedBy('')}, [data-owner^=battle]`)

test('a deal of bridge is played with the mouse to its score, through a lost connection and a reload', async () => {
  const seats = ['robot', 'robot', 'visitor', 'robot'] as const
  const { page, sent } = await openTable(house, { game: 'bridge', seats, setup: `${DEAL} / 1` })
  // A command that is sent again after a reconnection counts once.
  const played = () => new Set(sent.filter(command => /^move \w\w$/.test(command))).size
  const playIntoTrick = async (): Promise<string[]> => {
    await playCard(page)
    await page.locator(OFFERED).first().waitFor()
    return (await cardsIn(page, TRICK)).length % 4 === 0 ? playIntoTrick() : onTable(page)
  }
  await makeCall(page, 'n7')
  await playCard(page)

  await playIntoTrick()
  await house.service({ drop: true })
  const before = await playIntoTrick()
  expect(before.filter(card => /^[02]:/.test(card))).toHaveLength(26 - played())
  await page.reload()
  await expect.poll(() => onTable(page)).toEqual(before)

  for (let left = 26 - played(); left > 0; left--) await playCard(page)
  await expect.poll(() => page.locator('.playarea').getAttribute('data-phase')).toBe('finished')
  expect(played()).toBe(26)
  expect(await page.locator('.bigstate').textContent()).toMatch(/\d/)
})

test('durak is played on a phone, and the hand that is drawn is the hand that a reload brings', async () => {
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
  const { page } = await openTable(house, { game: 'durak', seats: ['visitor', 'robot', 'robot'] }, phone)
  for (let move = 0; move < 5; move++) await playCard(page)
  await page.locator(`${OFFERED}, .specialmove.visible`).first().waitFor()
  const before = await onTable(page)
  expect(before.length).toBeGreaterThan(0)
  await page.reload()
  await expect.poll(() => onTable(page)).toEqual(before)
})

test('a deck chosen at one table redraws the other too, whose auction is there on the way back', async () => {
  const seats = ['robot', 'robot', 'visitor', 'robot'] as const
  const { page, id } = await openTable(house, { game: 'bridge', seats, setup: DEAL })
  const turnTo = (table: number) => page.evaluate(item => kobrVgame.set(item, 'cards')?.show(), String(table))
  const auction = page.locator('ozu-tabs .auction_table:visible')
  // A tab that comes after the panel has taken the table's others does not open by itself.
  await page.getByRole('tab', { name: 'Auction' }).click()
  await auction.waitFor()
  await house.service({ table: { id: id + 500, game: 'durak', seats: ['visitor', 'robot', 'robot'] } })
  await turnTo(id + 500)
  await page.locator('.playarea:visible .cardholder_count').waitFor()

  await page.locator('.playarea:visible').evaluate(area => {
    const button = area.appendChild(document.createElement('button'))
    button.dataset.action = 'showsettings'
    button.click()
  })
  await page.locator('.sample[data-value="/atlas"]').click()
  await turnTo(id)
  await auction.waitFor()
  const looks = () =>
    page.locator('.playarea .solid_card').evaluateAll(cards => {
      const ratioOf = ({ style }: HTMLElement) => Number.parseFloat(style.height) / Number.parseFloat(style.width)
      return [...new Set(cards.map(card => `${card.dataset.card_deck} ${ratioOf(card as HTMLElement).toFixed(1)}`))]
    })
  await expect.poll(looks).toEqual(['/atlas 1.5'])
})

/** Presses, moves and lets go, with the mouse or with a finger. */
async function drag(page: Page, from: Point, to: Point, hasTouch: boolean): Promise<void> {
  if (!hasTouch) {
    await page.mouse.move(from.x, from.y)
    await page.mouse.down()
    await page.mouse.move(to.x, to.y, { steps: 4 })
    return page.mouse.up()
  }
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [from] })
  for (const point of [{ x: from.x, y: from.y - 30 }, to]) {
    await devtools.send('Input.dispatchTouchEvent', { type: 'touchMove', touchPoints: [point] })
  }
  await devtools.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
}

test.each([
  ['the mouse', {}],
  ['a finger', { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }],
])('a card with two places is dragged with %s, and comes home from the bare felt', async (_, screen) => {
  const { page, sent, set } = await openTable(house, { game: 'durak', seats: ['visitor', 'robot', 'robot'] }, screen)
  await page.locator(`${OFFERED}, .specialmove.visible`).first().waitFor()
  const code = (await cardsIn(page, '[data-owner="0"]'))[0]!.slice(2)
  await set({ move: { on: { plno: 0, cards: `${code}:B0+B1` } } }, 0)
  await expect.poll(() => cardsIn(page, OFFERED)).toEqual([`0:${code}`])
  const card = page.locator(OFFERED)
  const grip = async () => {
    await handsRest(page)
    await card.click({ trial: true, position: { x: 8, y: 30 } })
    const { x, y } = (await card.boundingBox())!
    return { x: Math.round(x) + 8, y: Math.round(y) + 30 }
  }
  const home = await grip()
  await drag(page, home, { x: 20, y: home.y - 120 }, 'hasTouch' in screen)
  await expect.poll(grip).toEqual(home)
  expect(sent).toEqual([])

  const line = (await page.locator('.battlefield > .cardholder').first().boundingBox())!
  await drag(page, home, { x: line.x + line.width / 2, y: line.y + line.height / 2 }, 'hasTouch' in screen)
  await expect.poll(() => sent).toEqual([`move ${code}`])
})
