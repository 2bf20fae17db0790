/*
 * Plays backgammon and dominoes in a browser, and checks both what lies on the board and which
 * commands went out. A table opened for play starts from a setup string, so the test knows the
 * position. Reloads and dropped connections come in mid-game, and the same game has to go on after
 * them. What changes is waited for before the next press.
 */
import { expect, test } from 'vitest'
import { handsRest } from './cards'
import { houseOfTests } from './house'
import { openTable } from './tables'

const house = houseOfTests()

test('backgammon: a hit survives a reload, is taken back, and the game is played to its end', async () => {
  const setup = '.....BbBB......c..........Mm 21'
  const { page, sent } = await openTable(house, { game: 'backgammon', seats: ['visitor', 'robot'], setup })
  const onBar = page.locator('.bgpip[data-cell="25"]')
  await page.locator('.bgcell.legal[data-no="6"]').click()
  await onBar.waitFor()
  // The move has to be on its way before the reload, which could otherwise cut it off.
  await expect.poll(() => sent).toContain('move movenode 5-6')
  await page.reload()
  await onBar.waitFor()
  await page.locator('.rollback').click()
  await onBar.waitFor({ state: 'detached' })
  await house.service({ drop: true })

  const end = page.locator('.postgamebrief.visible')
  // Without the exception for the rollback button, the loop could take back its own moves for
  // ever.
  const next = page.locator('.inquiry.visible [data-action=agree], .bgbutton.visible:enabled:not(.rollback), .source')
  await expect
    .poll(
      async () => {
        // The control may be gone by the time of the click, so a failure is dropped and the next
        // round looks again.
        await next
          .last()
          .click({ timeout: 500, force: true })
          .catch(() => {})
        return end.count()
      },
      { timeout: 240_000, interval: 20 },
    )
    .toBe(1)
  expect(sent).toContain('move domove')
  expect(await page.locator('.bgpips').allTextContents()).toContain('0')
})

test('backgammon: a stored game opens at its end, and steps back', async () => {
  const page = await house.visit('/?game=bg-short&p=w31-8-5-6-5.double-2.b66-24-18-24-18-13-7-13-7')
  const count = (cell: number) => page.locator(`.bgpip[data-cell="${cell}"]`).count()
  await expect.poll(() => count(18)).toBe(2)
  // In the address, 66 goes 24-18 and 13-7 twice each, and 31 goes 8-5 and 6-5: two pieces each on
  // 18, 7 and 5.
  expect([await count(7), await count(5)]).toEqual([2, 2])
  await page.keyboard.press('Control+ArrowLeft')
  await expect.poll(() => count(18)).toBe(1)
  const cube = page.locator('.bgboard > .cube')
  // The double comes before the 66, so one step back leaves the cube at 2; the six steps below go
  // beyond it.
  expect(await cube.textContent()).toBe('2')
  for (let step = 0; step < 6; step++) await page.keyboard.press('Control+ArrowLeft')
  await cube.waitFor({ state: 'hidden' })
  await page.locator('.playarea .rotate').click()
  await page.locator('.bgboard[data-bottomcolor=black]').waitFor()
})

test('domino: bones are tapped and dragged, a reload keeps the chain, and the game is won', async () => {
  // A bone with one end to go to is played by the press; 02 will fit both.
  const setup = '01,02,34 12,23,66 / 5'
  const { page, sent } = await openTable(house, { game: 'domino', seats: ['visitor', 'robot'], setup })
  const bone = (code: string) => page.locator(`.solid_card[draggable_old][data-str="${code}"]`)
  const target = (tail: number) => page.locator(`.tailmove.shown[data-tailno="${tail}"]`)
  const chain = () =>
    page.locator('.dominobone.shown:not(.tailmove)').evaluateAll(all => all.map(({ dataset }) => dataset.bone).sort())

  await bone('01').waitFor()
  await handsRest(page)
  await bone('01').click()
  await expect.poll(chain).toEqual(['01', '12'])
  await page.reload()
  await expect.poll(chain).toEqual(['01', '12'])
  await target(0).hover()
  await handsRest(page)
  // After 01 and 12 the chain ends in 0 and 2. Joined at the 0, 02 leaves a 2 at both ends, the
  // robot can answer with 23, and 34 then fits at the 3 and empties the hand.
  await bone('02').dragTo(target(1), { steps: 4 })
  await expect.poll(chain).toContain('23')
  await house.service({ drop: true })
  await target(1).click()
  await page.locator('.postgamebrief.visible').waitFor()
  // A command may be sent again after the reconnection.
  expect([...new Set(sent.filter(line => line.startsWith('move')))]).toEqual(['move 01 0', 'move 02 1', 'move 34 1'])
})

test('a domino table at rest agrees with the layout model, so that no bug report is filed', async () => {
  const { page } = await openTable(house, { game: 'domino', seats: ['visitor', 'robot'], setup: '01,02,34 12,23,66' })
  await page.locator('.cardholder_hand[data-boxon]').waitFor()
  const verdict = async () => (await page.evaluate<string>('historyStr')).match(/layout model: .*/g)?.at(-1)
  await expect.poll(verdict).toContain('ok domino')
})

test('Muggins on a phone: the targets beside the first double take a tap, and the cross tails open', async () => {
  const wish = { game: 'muggins', seats: ['robot', 'visitor'], setup: '55,05,00 15,25,66' }
  const { page, sent } = await openTable(house, wish, { viewport: { width: 390, height: 800 }, hasTouch: true })
  const target = (tail: number) => page.locator(`.tailmove.shown[data-tailno="${tail}"]`)
  const bone = page.locator('[draggable_old][data-str="15"]')
  await bone.waitFor()
  await handsRest(page)
  await bone.tap()
  await target(1).tap()
  // With 15 on one side of 55, the robot can only add 05 on the other. The ends are then 1 and 0,
  // and 25 fits nowhere but at the cross tails of the 55.
  await target(2).tap()
  await expect.poll(() => sent.filter(line => line.startsWith('move')).length).toBe(2)
  expect(sent).toContain('move 25 2')
})
