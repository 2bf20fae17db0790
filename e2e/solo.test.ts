import type { Page, Route } from 'playwright-core'
import { expect, test } from 'vitest'
import { cardsIn, clickCard, OFFERED, playCard } from './cards'
import { takeFirst } from './harness'
import { houseOfTests } from './house'

const house = houseOfTests()

const LINK = '/?n=t98.akq.a53.kq42&e=765.j76.qjt.jt98&s=akqj2.t98.k42.a3&b=5&nn=a%0ASET%20user_7.name%20x'
const hand = (page: Page, seat: number) => cardsIn(page, `[data-owner="${seat}"]`)
const trick = (page: Page) => cardsIn(page, '[data-owner$=move]:not([data-owner*=li])')

async function choose(page: Page, action: string): Promise<void> {
  await page.locator('.tablemenu').click()
  await page.locator(`[data-gameaction=${action}]`).click()
}

/** The table writes what it keeps a moment after the last change. */
const kept = (page: Page, store: string, id: string) =>
  page.evaluate(
    ([store, id]) =>
      new Promise<string>(resolve => {
        const opening = indexedDB.open('zidir')
        opening.onsuccess = () => {
          const read = opening.result.transaction(store).objectStore(store).get(id)
          read.onsuccess = () => resolve(JSON.stringify(read.result ?? ''))
        }
      }),
    [store, id] as const,
  )

test('a link is analysed and played without a word to the service, and a reload finds the position', async () => {
  const page = await house.visit('/')
  const sent: string[] = []
  page.on('websocket', socket => socket.on('framesent', ({ payload }) => sent.push(String(payload))))
  await page.goto(house.address + LINK)
  await page.locator('.ddicon').click()
  await page.locator('[data-action=dd_2S7]').click()
  await page.locator('[data-solution][data-ddstricks="="]').first().waitFor()
  await house.service({ drop: true })
  for (const card of ['h2', 'ha', 'h6', 'h8', 'st', 's5']) await clickCard(page, card, OFFERED)
  await expect.poll(() => trick(page)).toEqual(['0move:st', '1move:s5'])
  await page.locator('.undo').click()
  await expect.poll(() => kept(page, 'progress', 'viewer')).toContain('"h2hah6h8st"')

  await page.reload()
  await expect.poll(() => trick(page)).toEqual(['0move:st'])
  await expect.poll(() => cardsIn(page, OFFERED)).toEqual(['1:s5', '1:s6', '1:s7'])
  // Whoever looks into the editor and changes nothing finds the play as it was.
  await choose(page, 'edit')
  await expect.poll(() => trick(page)).toEqual([])
  await page.locator('[data-action=edit]').click()
  await expect.poll(() => trick(page)).toEqual(['0move:st'])
  await choose(page, 'export')
  expect(await page.locator('.pbndata').inputValue()).toContain('H2 HA H6 H8')
  expect(sent.filter(line => /SUB.*_solo|type=move|item=_solo/.test(line))).toEqual([])
  await page.close()
})

test('the bridge room leads to a series, whose solved puzzle stays solved', async () => {
  const page = await house.visit('/bridge')
  await page.getByText('Puzzles').click()
  await page.locator('.seria', { hasText: 'Your call' }).click()
  await page.locator('.speaker button').click()
  await page.locator('.bidbox button[data-code=n1]').click()
  expect(await page.locator('.grades .chosen').textContent()).toBe('10')
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect.poll(() => hand(page, 2)).toContain('2:s8')
  await page.reload()
  await expect.poll(() => hand(page, 2)).toContain('2:s8')
  expect(await page.locator('.scorebadge').textContent()).toContain('1 of 2')
  await page.close()
})

test('a bare number opens its puzzle, with a sign of waiting while it comes', async () => {
  const page = await house.visit('/sandbox')
  const asked = new Promise<Route>(resolve => void takeFirst(page, '**/puzzle_get/*', resolve))
  await page.goto(`${house.address}/?50001`)
  await page.locator('.big-spinner').waitFor()
  await (await asked).continue()
  await expect.poll(() => hand(page, 0)).toContain('0:sa')
  expect(await page.locator('.big-spinner').isVisible()).toBe(false)
  await page.close()
})

test('links to a deal and a simulation that are pasted on the page open there', async () => {
  const page = await house.visit('/sandbox')
  const paste = (link: string) =>
    page.evaluate(link => {
      const clipboardData = new DataTransfer()
      clipboardData.setData('text/plain', link)
      document.body.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true }))
    }, house.address + link)
  await paste(`${LINK}&id=analysis`)
  await expect.poll(() => hand(page, 2)).toContain('2:sa')
  await paste('/simulations#s=kq52.j93.a76.542&calculate=chance')
  await page.locator('#distribution[open]').waitFor()
  await page.close()
})

test('a link to results shows them also when they come later than the lobby', async () => {
  const page = await house.visit('/sandbox')
  const asked = new Promise<Route>(resolve => void takeFirst(page, '**/event_get*', resolve))
  await page.goto(`${house.address}/?q=event:autumn#b2`)
  const answer = await asked
  await page.waitForFunction('document.querySelector(".swipeholder")?.childElementCount')
  await answer.continue()
  await expect.poll(() => hand(page, 0)).toHaveLength(13)
  expect(page.url()).toContain('event:autumn#b2')
  await page.close()
})

test('robots defend an ending, which is lost and can be replayed', async () => {
  const page = await house.visit('/?n=aq...&e=k4...&s=32...&w=65...&contract=n&declarer=s&leader=s&me=s')
  await playCard(page)
  await clickCard(page, 'sq', OFFERED)
  await page.getByRole('button', { name: 'Replay' }).click()
  await expect.poll(() => hand(page, 0)).toEqual(['0:sa', '0:sq'])
  await page.locator('.game_navigation').click()
  await page.locator('.roomdoor').first().waitFor()
  await page.close()
})

test('a deal is built card by card and kept; a text without a deal leaves it as it is', async () => {
  const page = await house.visit('/bridge')
  await page.getByText('Analysis').click()
  await page.locator('#newboardform [data-closeselect=edit]').click()
  for (const card of ['sa', 'h2']) await clickCard(page, card)
  await page.locator('[data-cardholderid="0"]').click()
  await expect.poll(() => hand(page, 0)).toEqual(['0:h2', '0:sa'])
  await clickCard(page, 'h2', '[data-owner="0"]')
  await page.getByText('South', { exact: true }).click()
  await page.locator('[data-action=edit]').click()
  await expect.poll(() => kept(page, 'solo', 'analysis')).toContain('["a...","...",".2..","..."]')

  await page.reload()
  await choose(page, 'newboard')
  await page.locator('#newboardform textarea').fill('not a deal')
  await page.locator('#newboardform [name=ok]').click()
  await page.locator('#newboardform').getByText('No deal could be read').waitFor()
  expect(await page.locator('#newboardform textarea').inputValue()).toBe('not a deal')
  await page.keyboard.press('Escape')
  await expect.poll(async () => [await hand(page, 0), await hand(page, 2)]).toEqual([['0:sa'], ['2:h2']])

  await choose(page, 'newboard')
  await page
    .locator('#newboardform textarea')
    .fill('[Board "1"]\n[Deal "N:K... Q... J... T..."]\n\n[Board "2"]\n[Deal "N:9... 8... 7... 6..."]')
  await page.locator('#newboardform [name=ok]').click()
  await page.locator('[data-action=nextboard]').click()
  await expect.poll(() => hand(page, 0)).toEqual(['0:s9'])
  await page.locator('.undo').first().dispatchEvent('contextmenu')
  await page.getByText('Restart').first().waitFor()
  expect(await page.locator('[data-action=boardlist]').textContent()).toBe('2 / 2')
  await page.close()
})

test('what was bid and explained on a board waits there, also for the next visit', async () => {
  const page = await house.visit('/bridge')
  await page.getByText('Analysis').click()
  const deal = '[Deal "N:T98.AKQ.A53.KQ42 765.J76.QJT.JT98 AKQJ2.T98.K42.A3 43.5432.9876.765"]'
  await page.locator('#newboardform textarea').fill(`[Board "1"]\n${deal}\n\n[Board "2"]\n${deal.replace('N:', 'E:')}`)
  await page.locator('#newboardform [name=ok]').click()
  await page.locator('[data-action=nextboard]').click()
  await page.getByText('Auction', { exact: true }).first().click()
  for (const code of ['s1', 'pass']) await page.locator(`.bidbox.visible [data-code=${code}]`).click()
  const call = page.locator('.auction.centered [data-code=s1]')
  for (let clicks = 0; clicks < 2; clicks++) await call.click()
  await page.locator('#bidexplain [name=explanation]').fill('five')
  await page.keyboard.press('Enter')
  await call.and(page.locator('.hasexplanation')).waitFor()
  await page.locator('[data-action=prevboard]').click()
  await call.waitFor({ state: 'detached' })
  await page.locator('[data-action=nextboard]').click()
  await call.and(page.locator('.hasexplanation')).waitFor()

  await page.goto(new URL('/bridge', page.url()).href)
  await page.getByText('Analysis').click()
  // A new deal is offered, and whoever wants none has the former one.
  await page.locator('#newboardform textarea').waitFor()
  await page.keyboard.press('Escape')
  await page.locator('#newboardform[open]').waitFor({ state: 'detached' })
  await call.and(page.locator('.hasexplanation')).waitFor()
  await page.close()
})

test('preferans robots take their cards from the move service', async () => {
  const page = await house.visit('/?solo=1&h0=ak...&h1=87...&h2=q.7..&c=0s6&lead=1&me=0&mode=move')
  await expect.poll(() => cardsIn(page, OFFERED)).toEqual(['0:sa', '0:sk'])
  expect(await trick(page)).toHaveLength(2)
  await page.close()
})

test('the bridge edition opens a link, and a published post under an address of its own', async () => {
  const page = await house.visit('/')
  const address = house.address.replace('ludrano', 'ozvena')
  await page.goto(address + LINK)
  await expect.poll(() => hand(page, 2)).toContain('2:sa')
  const post = { content: { n: 'k...', e: 'q...', s: 'j...', w: 't...' }, hash: 'ending' }
  const { data } = await page.evaluate<{ data: string }>(
    `supabaseReady.then(client => client.call('publish_post', ${JSON.stringify(post)}))`,
  )
  await page.goto(`${address}/p/${data}`)
  await page.locator('.playarea').waitFor()
  await expect.poll(() => hand(page, 0)).toEqual(['0:sk'])
  await expect.poll(() => page.url()).toBe(`${address}/p/${data}`)
  await page.close()
})
