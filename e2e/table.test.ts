import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'
import { signedIn } from './people'
import { joinTable, openTable } from './tables'

const house = houseOfTests()

const front = (page: Page) => page.locator('.playarea[data-swipetop]')

test('a player of two tables is led to the other when this one needs them no more; leaving one keeps the other', async () => {
  const { id, page, set } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'], title: 'First' })
  await page.locator('.fig[draggable_old]').first().waitFor()
  const uid = (await page.locator('.play_avatar.mine').getAttribute('data-uin'))!
  await house.service({ table: { id: id + 500, game: 'draughts', seats: [uid, 'robot'], title: 'Next', hurry: true } })
  await front(page).locator('.movenotifier', { hasText: '1' }).waitFor()
  await front(page).getByRole('heading', { name: 'First' }).waitFor()
  await set({ waiting: '1' })
  await front(page).getByRole('heading', { name: 'Next' }).waitFor()
  await front(page).locator('.fig[draggable_old]').first().waitFor()
  await set({ waiting: '0' })

  // A press just after another table has come forward was meant for the former one, and does nothing.
  const goBack = async () => {
    const title = await front(page).locator('.tablename').innerText()
    // It is gone when the former press has counted after all.
    const call = front(page).locator('.movenotifier', { hasText: '1' })
    if (title === 'Next') await call.click({ timeout: 5000 }).catch(() => {})
    return title
  }
  await expect.poll(goBack, { interval: 200 }).toBe('First')
  await front(page).locator('.game_navigation').click()
  await page.getByRole('button', { name: 'Yes' }).click()
  await expect.poll(() => page.locator('.playarea .tablename').allTextContents()).toEqual(['Next'])
})

test('whoever waits for a friend, and writes on a phone meanwhile, sees beside the keyboard that it is their move', async () => {
  const phone = { viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
  const host = await signedIn(house, 'anna', '/', phone)
  const id = 9900
  const uid = await host.evaluate('UIN')
  await house.service({ table: { id, game: 'chess', seats: [uid, 'free'], founder: uid, title: 'Ours', hurry: true } })
  await front(host).locator('[data-action=robots]').waitFor()
  await host.locator('#mobiletabbar [data-goto=chat]').tap()
  await host.getByPlaceholder('Message').filter({ visible: true }).tap()
  await host.keyboard.type('I wait for')
  await host.setViewportSize({ width: 390, height: 430 })

  const friend = await joinTable(house, id)
  await friend.page.getByText('Sit down', { exact: true }).filter({ visible: true }).first().click()
  await host.locator('.movenotifier', { hasText: '1' }).tap()
  await front(host).locator('.fig[draggable_old]').first().waitFor()
})

test('a link to a table shows it to somebody who sits at another', async () => {
  const { id, page } = await openTable(house, { game: 'chess', seats: ['visitor'], still: true })
  await page.locator('.play_avatar.mine').waitFor()
  await house.service({ table: { id: id + 500, game: 'chess', title: 'Linked', still: true } })
  const tab = await house.openTab(page.context(), `/g/${id + 500}`)
  await expect.poll(() => tab.evaluate('kobrVgame.all().filter(each => each.ready).length').catch(() => 0)).toBe(2)
  await front(tab).getByRole('heading', { name: 'Linked' }).waitFor()
})

test('a game that begins for somebody who has just come by a link comes forward', async () => {
  const { id, page } = await openTable(house, { game: 'chess', seats: ['robot', 'robot'], still: true })
  await page.waitForFunction('window.kobrVgame && wsGate.get("_me.plays")')
  const uid = await page.evaluate('UIN')
  await house.service({ table: { id: id + 500, game: 'chess', seats: [uid], title: 'Mine', still: true } })
  await front(page).getByRole('heading', { name: 'Mine' }).waitFor()
})

test('a founder removes a robot, looks at a person, and pins the table; a second guest sits on the ring', async () => {
  const seats = ['robot', 'free', 'visitor', '7']
  const { id, page, sent } = await openTable(house, { game: 'bridge', seats, founder: 'visitor' })
  await page.locator('.play_avatar.mine').waitFor()
  await page.locator('.play_avatar[data-plno="0"]').click()
  await page.locator('dialog[open]').getByRole('button', { name: 'Remove' }).click()
  await page.locator('.play_avatar[data-plno="0"][data-seat=free]').waitFor()

  await page.locator('.tablemenu').click()
  await page.locator('[data-gameaction=pin]').click()
  await expect.poll(() => sent).toContain('pin')

  await page.locator('.play_avatar[data-plno="3"]').click()
  await page.getByRole('button', { name: 'Add friend' }).waitFor()
  expect(await page.locator('dialog[open]').count()).toBe(1)

  const second = await joinTable(house, id)
  await second.page.locator('.play_sitin[data-plno="1"]').waitFor()
  await second.page.locator('.play_avatar[data-plno="1"]').click()
  await expect.poll(() => page.locator('.play_nick[data-plno="1"]').textContent()).toMatch(/^[A-Z][a-z]+$/)
})

test('the founder frees a kept seat by its menu; a banner stands clear of the sheet before the game', async () => {
  const wish = { game: 'bridge', seats: ['robot', 'free', 'visitor'], founder: 'visitor', still: true }
  const { page, set, sent } = await openTable(house, wish)
  const uid = await page.locator('.play_avatar.mine').getAttribute('data-uin')
  await set({ players: `*,[7]?,${uid},*`, bigstate: 'Wait a little' })
  await page.locator('.play_avatar.reserved').click({ button: 'right' })
  await page.locator('[data-serveraction]').click()
  await expect.poll(() => sent).toContain('removeplayer place=1 user=7')

  const [banner, sheet] = await Promise.all(['.bigstate', '.gamebrief'].map(name => page.locator(name).boundingBox()))
  expect(banner!.y + banner!.height).toBeLessThan(sheet!.y)
})

test('the badge of a tournament and its clock show beside the side panel, clear of the players', async () => {
  const record = { tour: { id: '77', name: 'Spring cup' } }
  const { page, set } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'], record })
  await page.locator('.playarea.panelserved').waitFor()
  await set({ tour: { time: Date.now() + 600_000 } })
  const badge = page.getByRole('button', { name: 'Spring cup' })
  await badge.locator('.timer.running').waitFor()
  for (const viewport of [
    { width: 1400, height: 900 },
    { width: 844, height: 390 },
  ]) {
    await page.setViewportSize(viewport)
    const gap = async () => {
      const [above, player] = [
        await badge.boundingBox(),
        await page.locator('.boardplayer[data-pos=top]').boundingBox(),
      ]
      return player!.y - above!.y - above!.height
    }
    await expect.poll(gap).toBeGreaterThanOrEqual(0)
  }
})

test('on a low screen the title bar goes after a moment, and comes to whoever works by keyboard', async () => {
  const viewport = { width: 640, height: 400 }
  const { page } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'] }, { viewport })
  const opacity = () => page.locator('.tabletitle').evaluate(bar => getComputedStyle(bar).opacity)
  await page.locator('.fig[draggable_old]').first().waitFor()
  await expect.poll(opacity).toBe('0')
  await page.keyboard.press('Tab')
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe('Leave the table')
  await expect.poll(opacity).toBe('1')
})

test('a move that is told while the kind still loads makes the table ask for its records again', async () => {
  const id = 9600
  await house.service({ table: { id, game: 'backgammon', seats: ['robot', 'visitor'], still: true } })
  const context = await house.browser.newContext({ locale: 'en-US' })
  const written: string[] = []
  const heard: string[] = []
  context.on('page', page =>
    page.on('websocket', socket => {
      socket.on('framesent', ({ payload }) => written.push(String(payload).trim()))
      socket.on('framereceived', ({ payload }) => heard.push(String(payload)))
    }),
  )
  let finishLoading = () => {}
  const loading = new Promise<void>(resolve => (finishLoading = resolve))
  await context.route(/\/js\/gammon-[^/]*\.js/, async route => {
    await loading
    await route.continue()
  })
  const page = await house.openTab(context, `/g/${id}`)
  await page.locator('.playarea[data-gamegroup=bg]').waitFor({ state: 'attached' })
  await house.service({ records: { table: id, send: { bgmove: '' } } })
  await expect.poll(() => heard.join()).toContain('bgmove')
  // The socket has the line before the page has.
  await page.evaluate(() => new Promise(requestAnimationFrame))
  finishLoading()

  await page.locator('.boardplayer .play_avatar.mine').waitFor()
  await expect
    .poll(() => written.filter(line => line.endsWith(`SUBSCRIBE game_${id}`)))
    .toEqual([`SUBSCRIBE game_${id}`, `UNSUBSCRIBE game_${id}`, `SUBSCRIBE game_${id}`])
  await house.service({ records: { table: id, seat: 1, set: { bigstate: 'Still heard' } } })
  await page.getByText('Still heard').waitFor()
})

test('a question and a banner that ended while the connection was lost do not stay', async () => {
  const { page, id, set } = await openTable(house, { game: 'bridge', seats: ['visitor', 'robot'], still: true })
  const shown = page.locator('.ingame.visible button, .bigstate.visible')
  await page.locator('.playarea[sit="0"]').waitFor()
  await set({ state: 'bidding', bigstate: 'Wait' })
  await set({ dialog: 'whistpass' }, 0)
  await expect.poll(() => shown.count()).toBe(3)
  await house.service({
    drop: true,
    records: { table: id, seat: 0, set: { dialog: '' } },
    set: { topic: `game_${id}`, record: 'bigstate', value: '' },
  })
  await expect.poll(() => shown.count()).toBe(0)
  await page.locator('.playarea[sit="0"]').waitFor()
})

test('a watcher who saw all hands sees only their own once they sit', async () => {
  const wish = { game: 'bridge', seats: ['robot', 'robot', 'robot', 'free'], record: { kibi: 'nolimits' } }
  const { page, id, set, sent } = await openTable(house, { ...wish, still: true })
  const hands = () => page.evaluate(`kobrVgame.find('${id}').game.hands.cardHolder.map(hand => hand.str)`)
  await page.locator('.play_sitin[data-plno="3"]').waitFor()
  await set({ state: 'cardplay', hands: '?2,?2,?2,?2' })
  await expect.poll(() => sent).toEqual(['kibi'])
  await set({ '0_hand': 'sask', '1_hand': 's3s2', '2_hand': 'hahk', '3_hand': 'cack' }, 'kibi')
  await expect.poll(hands).toEqual(['sask', 's3s2', 'hahk', 'cack'])
  await page.evaluate(`kobrVgame.find('${id}').game.sitting.sitAny()`)
  await page.locator('.playarea[sit="3"]').waitFor()
  await set({ '3_hand': 'cack' }, 3)
  await expect.poll(hands).toEqual(['2', '2', '2', 'cack'])
})
