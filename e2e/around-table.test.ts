import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { houseOfTests } from './house'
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
