import { expect, test } from 'vitest'
import { handsRest } from './cards'
import { houseOfTests } from './house'
import { openTable } from './tables'

const house = houseOfTests()

test('a guest raises in big blinds, reloads, plays the hand out and sees it again', async () => {
  const { page, sent } = await openTable(house, { game: 'poker2', seats: ['visitor', 'robot'], setup: '1234,2000 / 1' })
  const raise = page.locator('[name=bet_go]')
  const ownCards = page.locator('.solid_card[data-owner="0"]')
  await raise.waitFor()
  await page.setViewportSize({ width: 667, height: 375 })
  const slider = page.locator('[name=bet_slider]')
  await expect.poll(async () => (await slider.boundingBox())?.width).toBeGreaterThan(90)
  await page.setViewportSize({ width: 1440, height: 900 })
  await page.reload()
  await expect.poll(() => ownCards.count()).toBe(2)

  await page.locator('.myself .play_cash').click()
  await page.locator('[betname="All-In"]').click()
  expect(await raise.textContent()).toBe('Raise 98.72 BB')
  await raise.click()
  await expect.poll(() => sent).toContain('move bet 1234')

  await expect.poll(() => page.locator('.poker-log').textContent()).toContain('wins')
  await page.locator('.poker-log').click()
  await page.locator('.protobigwindow .poker-combine.visible').first().waitFor()
  expect(await page.locator('.protobigwindow .poker-player.visible').count()).toBe(2)
})

test('a guest without chips buys some, and the offer does not come back', async () => {
  const seats = ['visitor', ...Array<string>(5).fill('robot')]
  const { page, sent } = await openTable(house, { game: 'poker', seats, setup: '0', hurry: false })
  await page.locator('[name=buy_amount]').fill('777')
  await page.locator('[name=buy_go]').click()
  await expect.poll(() => page.locator('.myself .play_cash').textContent()).toBe('777')
  await house.service({ drop: true })
  await page.locator('[name=sitoutnexthand]').check()
  await page.locator('.myself.playerout').waitFor()
  expect(sent).toContain('move webbuy 777')
  expect(await page.locator('.poker-buy').isVisible()).toBe(false)
})

test('a guest drags cards into the lines of open-face poker, takes them back, and ends the deal', async () => {
  const { page, sent } = await openTable(house, { game: 'openface', seats: ['visitor', 'robot'] })
  const cardsOf = (holder: string) => page.locator(`.solid_card[data-owner="${holder}"]`)
  const drag = async (line: string, count: number) => {
    const card = page.locator('.solid_card[data-owner="movebox_0"][draggable_old]').first()
    await card.waitFor()
    await handsRest(page)
    await card.hover()
    await page.mouse.down()
    const { x, y, width, height } = (await page.locator(`[data-cardholderid="${line}"]`).boundingBox())!
    await page.mouse.move(x + width / 2, y + height / 2, { steps: 4 })
    await page.mouse.up()
    await expect.poll(() => cardsOf(line).count()).toBe(count)
    // A card lies in its line before the move has gone out.
    await expect.poll(() => sent.filter(command => command.endsWith(`:${line}`)).length).toBe(count)
  }
  await drag('0_2', 1)
  await page.locator('[name=docancel]').click()
  await expect.poll(() => cardsOf('movebox_0').count()).toBe(5)
  for (const count of [1, 2, 3]) await drag('0_0', count)
  await page.reload()
  for (const count of [1, 2]) await drag('0_1', count)
  await house.service({ drop: true })
  await page.locator('[name=domove]').click()
  for (const pinned of [10, 14, 18, 22]) {
    await expect.poll(() => page.locator('.solid_card.pinned').count()).toBe(pinned)
    await page.locator('[name=doauto]').click()
  }
  await expect.poll(() => page.locator('.solid_card.pinned').count()).toBe(26)
  expect(sent).toEqual(expect.arrayContaining([expect.stringMatching(/^move ..:0_2$/), 'move drop *', 'move done']))
})

test('on a phone no decision covers what could be pressed before, and open Omaha hands stay on the screen', async () => {
  const seats = ['visitor', ...Array<string>(5).fill('robot')]
  const viewport = { width: 390, height: 750 }
  const { page, set } = await openTable(house, { game: 'poker', seats }, { viewport, hasTouch: true, isMobile: true })
  await page.locator('[name=bet_go]').waitFor()
  // Whatever could be pressed before the turn still stands in its place.
  await page.locator('[name=sitoutnexthand]').click({ trial: true })
  await expect.poll(() => page.locator('.solid_card[data-owner="0"]').count()).toBe(2)
  // A card cannot lie in two hands.
  const ownCards = await page
    .locator('.solid_card[data-owner="0"]')
    .evaluateAll(cards => cards.map(({ dataset }) => dataset.str))
  const [left, right] = [...'shdc'].filter(suit => !ownCards.some(card => card?.startsWith(suit)))
  await set({ rules: { ptype: 'OMAHA5' }, '2_cardhand': `${left}23456`, '4_cardhand': `${right}23456` })
  const countOnScreen = () =>
    page
      .locator('.solid_card:is([data-owner="2"], [data-owner="4"])')
      .evaluateAll(
        (cards, width) =>
          cards.map(card => card.getBoundingClientRect()).filter(box => box.left >= 0 && box.right <= width).length,
        viewport.width,
      )
  await expect.poll(countOnScreen).toBe(10)
})

test('on a phone the open Omaha hands beside the common cards leave them in view', async () => {
  const wish = { game: 'poker', seats: ['visitor', 'robot', 'robot', 'robot'], still: true }
  const phone = { viewport: { width: 390, height: 750 }, hasTouch: true, isMobile: true }
  const { page, set } = await openTable(house, wish, phone)
  await set({ indeal: 15, flops: ['c23456'], hands: ',s23456,,h23456' })
  const cardsOf = (owner: string) => page.locator(`.solid_card[data-owner="${owner}"]`)
  await expect.poll(() => Promise.all(['1', 'flop_0', '3'].map(owner => cardsOf(owner).count()))).toEqual([5, 5, 5])
  const edges = (owner: string) =>
    cardsOf(owner).evaluateAll(cards => {
      const boxes = cards.map(card => card.getBoundingClientRect())
      return [Math.min(...boxes.map(({ left }) => left)), Math.max(...boxes.map(({ right }) => right))] as const
    })
  const gaps = async () => {
    const [left, board, right] = [await edges('1'), await edges('flop_0'), await edges('3')]
    return Math.min(board[0] - left[1], right[0] - board[1])
  }
  await expect.poll(gaps).toBeGreaterThan(0)
})

test("a club's table shows its emblem before any play, and asks its questions in the middle", async () => {
  const { page } = await openTable(house, { game: 'poker', seats: ['visitor', 'robot'], record: { team_id: 12 } })
  await page.locator('.poker-logo.visible').waitFor()
  const question = page.locator('.poker-view .movecontrols button:visible').first()
  const isOnTable = async () => {
    const [table, button] = [(await page.locator('.poker-table').boundingBox())!, (await question.boundingBox())!]
    return button.x > table.x && button.y > table.y && button.y < table.y + table.height
  }
  await expect.poll(isOnTable).toBe(true)
})
