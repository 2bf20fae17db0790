import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'
import { signedIn } from './people'
import { openTable } from './tables'

const house = houseOfTests()

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

test('a visitor answers every kind of question, also after a lost connection, and plays again', async () => {
  const page = await house.visit('/g/7001')
  const answer = (action: string) => page.locator(`.ingame.visible [data-action="${action}"]`).click()
  await answer('agree')
  await page.locator('.cut.visible button').click()
  await page.locator('[data-action="whisto"]').waitFor()
  await house.service({ drop: true })
  await answer('whisto')
  await button(page, 'Accept 2').click()
  await answer('disagree')
  await expect.poll(() => page.locator('.ingame.visible .caption').allTextContents()).toEqual(['Score: 4'])
  await answer('complete')
  await expect.poll(() => page.locator('.postgamebrief.visible .totalscore.won').textContent()).toBe('4:1')
  await page.locator('.postgamebrief .say').click()
  await page.locator('.postgamebrief .playmore').click()
  await page.locator('.inquiry.visible').waitFor()
})

test('an operator fills the last seat and starts the deal', async () => {
  const page = await house.visit('/g/7007')
  await button(page, 'Players needed: 4').waitFor()
  await page.locator('.play_avatar[data-seat="free"] ozu-person').click()
  await page.locator('#dropdownpanel [data-gameaction$=" 7"]').click()
  await page.locator('.selectboard').selectOption('2')
  await button(page, 'Board 2').click()
  await page.locator('.playarea[data-phase]:not([data-phase="notstarted"])').waitFor()
})

test('the cloth and the queen that the user chooses are kept', async () => {
  const { page } = await openTable(house, { game: 'chess', seats: ['visitor', 'robot'] })
  const openSettings = async () => {
    await page.locator('.tablemenu').click()
    await page.locator('[data-action="showsettings"]').click()
  }
  const queen = page.getByLabel('Always promote to a queen')
  await openSettings()
  expect(await queen.isChecked()).toBe(false)
  await queen.check()
  await page.locator('.sample[data-value="aqua"]').click()
  await page.reload()
  await page.locator('.playarea[data-bg="aqua"]').waitFor()
  await openSettings()
  expect(await queen.isChecked()).toBe(true)
  const sound = await page.evaluate(async () => {
    const file = await (await fetch('/sounds/move.ogg')).arrayBuffer()
    return (await new OfflineAudioContext(1, 1, 44_100).decodeAudioData(file)).duration
  })
  expect(sound).toBeGreaterThan(0.1)
})

test.each([false, true])('two players and a watcher talk at a table, with the chat service up: %s', async isUp => {
  const phone = { viewport: { width: 390, height: 780 } }
  const id = isUp ? 9502 : 9501
  await house.service({ chatService: isUp })
  // In the lobby the panel writes to the friends.
  const [anna, boris, oksana] = await Promise.all([
    signedIn(house, 'anna'),
    signedIn(house, 'boris', '/', phone),
    signedIn(house, 'oksana'),
  ])
  await house.service({ table: { id, game: 'chess', seats: ['17', '19'], still: true } })
  await oksana.goto(`${house.address}/g/${id}`)
  const inputOf = (page: Page) =>
    page.locator(':is(#rightpanel [data-recipientkind=table], .table_chat) .chat_input:visible')
  const say = async (page: Page, text: string) => {
    const input = inputOf(page)
    await input.fill(text)
    await input.press('Enter')
  }
  const talk = async (page: Page) =>
    (await page.locator('.message_text:visible').allTextContents()).filter(line => line.startsWith('table '))
  await boris.locator('.chat_icon:visible').waitFor()
  // Nobody speaks before the watcher is there to hear it.
  await inputOf(oksana).waitFor()
  await say(anna, 'table one')
  await say(oksana, 'table two')
  await boris.locator('.chat_icon[data-badge]:visible').click()
  await say(boris, 'table three')
  for (const page of [anna, boris, oksana]) {
    await expect.poll(async () => (await talk(page)).sort()).toEqual(['table one', 'table three', 'table two'])
  }
  await house.service({ chatService: false })
  for (const page of [anna, boris]) await page.evaluate(`kobrVgame.find('${id}').game.commands.send('leave')`)
})

test('whoever sits down no longer sees what the watchers said to each other', async () => {
  const anna = await signedIn(house, 'anna')
  await house.service({ table: { id: 9503, game: 'hearts', seats: ['free', 'robot', 'robot', 'robot'], still: true } })
  await anna.goto(`${house.address}/g/9503`)
  await anna.locator('#rightpanel [data-recipientkind=table] .chat_input').waitFor()
  // The lines below are events, which are not kept: only a page that follows the table hears them.
  await anna.locator('.play_avatar').first().waitFor()
  const lines = async () =>
    (await anna.locator('.message_text:visible').allTextContents()).filter(text => text.startsWith('for '))
  const chat = (id: number, text: string, type = '') => ({ id, f: '6', text, type, time: Date.now() / 1000 })
  await house.service({ records: { table: 9503, send: { chat: chat(1, 'for watchers', 'kibi') } } })
  await house.service({ records: { table: 9503, send: { chat: chat(2, 'for all') } } })
  await expect.poll(lines).toEqual(['for watchers', 'for all'])
  await anna.evaluate("kobrVgame.find('9503').game.sitting.sitAny()")
  await expect.poll(lines).toEqual(['for all'])
})

test("a captain watches all hands and substitutes a player; a founder's rule lets a move be taken back", async () => {
  const page = await house.visit('/g/7013')
  await expect.poll(() => page.evaluate("kobrVgame.find('7013')?.game?.kibitz.watchKibi").catch(() => {})).toBe(true)
  await page.locator('.tourplace', { hasText: '2' }).waitFor()
  const south = page.locator('.play_avatar[data-plno="2"] ozu-person')
  await south.click({ button: 'right' })
  await page.locator('#dropdownpanel [data-serveraction]').first().click()
  await expect.poll(() => south.getAttribute('data-id')).toBe('8')

  await page.goto(`${house.address}/g/7012`)
  await page.locator('.conventions.clickable').click()
  await page.locator('[data-action=robots]').click()
  const game = "kobrVgame.find('7012').game"
  const pawnIsHome = async () => (await page.evaluate(`${game}.get('position')[12]`)) === 'P'
  await page.locator('.playarea[data-phase=play]').waitFor()
  await page.evaluate(`${game}.commands.send('move', '12-28')`)
  await expect.poll(pawnIsHome).toBe(false)
  await page.evaluate(`${game}.commands.send('undo')`)
  await expect.poll(pawnIsHome).toBe(true)
})
