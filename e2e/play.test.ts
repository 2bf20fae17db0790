import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'

const house = houseOfTests()

async function openSelector(hall: string): Promise<Page> {
  const page = await house.visit('/')
  await page.locator('#playbutton button').click()
  await page.locator(`#selectplay [data-hall=${hall}]`).click()
  return page
}

test('a new visitor goes from "Play" to a seat, through a lost connection', async () => {
  await house.service({ queueSeconds: 600 })
  const page = await openSelector('chess')
  const blitz = page.locator('.reger', { hasText: 'Blitz' })
  const state = async () => `${await blitz.getAttribute('aria-pressed')} ${await blitz.getAttribute('data-count')}`
  await expect.poll(state).toBe('false 1')
  const playButton = () => page.locator('#playbutton').textContent()
  await blitz.click()
  await expect.poll(state).toBe('true 2')
  await expect.poll(playButton).toBe('Waiting for a seat…')
  await blitz.click()
  await expect.poll(state).toBe('false 1')
  await expect.poll(playButton).toBe('Play')

  await house.service({ queueSeconds: 2 })
  await blitz.click()
  await page.locator('.waitcard').or(page.locator('.playarea')).first().waitFor({ state: 'attached' })
  await house.service({ drop: true })
  await page.locator('.playarea .mainboard').waitFor()
  await expect.poll(() => page.locator('dialog[open]').count()).toBe(0)
})

test('go, of which no form makes a table, is reached through "Play"', async () => {
  const page = await openSelector('board')
  await page.locator('.reger', { hasText: 'Go with a robot' }).click()
  await page.locator('.mainboard .cell.free').first().click()
  await page.locator('.mainboard .fig').first().waitFor()
  await page.locator('.tabletitle').getByText('Go', { exact: true }).waitFor()
})

test('"Play again" gives a return game against a robot, and a new table in a queue', async () => {
  const resignAndAskAgain = async (page: Page) => {
    await page.getByRole('button', { name: 'Resign' }).click()
    await page.getByRole('button', { name: 'Yes' }).click()
    await page.locator('.postgamebrief').getByRole('button', { name: 'Play again' }).click()
  }
  await house.service({ hurry: true, queueSeconds: 0 })
  const alone = await openSelector('chess')
  await alone.locator('.reger', { hasText: 'With a robot' }).click()
  await resignAndAskAgain(alone)
  await alone.locator('.boardarea.inverted .fig[draggable_old]').first().waitFor()

  const page = await openSelector('chess')
  await page.locator('.reger', { hasText: 'Rapid' }).click()
  await page.locator('.mainboard').waitFor()
  await house.service({ queueSeconds: 600 })
  await resignAndAskAgain(page)
  const first = page.url()
  await page.locator('.postgamebrief').getByRole('button', { name: 'Cancel' }).click()
  await house.service({ queueSeconds: 0 })
  await page.locator('.postgamebrief').getByRole('button', { name: 'Play again' }).click()
  await page.locator('.playarea:visible .fig[draggable_old]').first().waitFor()
  await expect.poll(() => page.url()).not.toBe(first)
})

test('a table is made with its settings, stands among my games, and is offered again', async () => {
  const page = await openSelector('chess')
  const pickChess = async () => {
    await page.locator('#selectplay').getByRole('button', { name: 'With friends' }).click()
    await page.locator('dialog[open] .choice').first().waitFor()
  }
  await pickChess()
  await page.locator('dialog[open] .choice').first().click()
  await page.locator('dialog[open] [name=mtype]').selectOption('G2')
  await page.locator('dialog[open] [name=mycolor]').selectOption('black')
  await page.locator('dialog[open] ozu-boardview[data-pov="1"]').waitFor()
  await page.getByRole('button', { name: 'Create' }).click()
  await page.locator('.playarea .mainboard').waitFor()
  expect(await page.evaluate(() => JSON.parse(localStorage.last_newgame_chess).serveraction)).toMatch(
    /^type=friendgame data="game=CHESS room= mtype='G2' time='2' .*mycolor='black' swapcolor='1' .*minr='0'.* submit='ok'"$/,
  )

  await page.evaluate("goLocation('home')")
  await page.locator('#mygamespanel .mytable').waitFor()
  await page.locator('#playbutton button').click()
  await pickChess()
  expect(await page.locator('dialog[open] .choice').first().textContent()).toContain('Chess 2 games')
})

test.each([
  ['off', 0],
  ['optional', 1],
])('a table made with video "%s" has it, and names its own clock', async (mode, tabs) => {
  const page = await openSelector('chess')
  await page.locator('#selectplay').getByRole('button', { name: 'With friends' }).click()
  await page.locator('dialog[open] .choice').first().click()
  await page.locator('dialog[open] [data-sheetdata=media]').click()
  await page.locator('dialog[open] [name="media.mode"]').selectOption(mode)
  await page.getByRole('button', { name: 'Create' }).click()
  await page.locator('.playarea .mainboard').waitFor()
  await page.locator('.playarea').getByText('2 + 0').first().waitFor()
  await expect.poll(() => page.getByRole('tab', { name: 'Video chat' }).filter({ visible: true }).count()).toBe(tabs)
})

test('the edition of one hall has no bar of halls, and gives a newcomer a trial game', async () => {
  const page = await house.visit('/sandbox')
  await page.goto(`${house.address.replace('ludrano', 'kobrina')}/?ozuhall=1`)
  await page.locator('#playbutton button').click()
  await page.locator('.reger', { hasText: 'Sochi' }).waitFor()
  expect(await page.locator('#selectplay .hallbar').isVisible()).toBe(false)
  await page.keyboard.press('Escape')
  await page.locator('.trialbar button').click()
  await page.getByRole('button', { name: 'Start' }).click()
  await page.locator('.playarea').waitFor()
})

test('on a phone two tables for two share a row', async () => {
  const page = await house.visit('/chess', { viewport: { width: 390, height: 800 } })
  const tile = page.locator('ozu-tableitem[data-places="2"]:not(.withteacher)').first()
  await tile.waitFor()
  await expect.poll(async () => (await tile.boundingBox())?.width).toBeLessThan(195)
})
