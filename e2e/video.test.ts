import type { Page } from 'playwright-core'
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest'
import { type House, openHouse } from './harness'
import { joinTable, openTable } from './tables'

let house: House
beforeAll(async () => {
  house = await openHouse([
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    '--allow-loopback-in-peer-connection',
    '--autoplay-policy=no-user-gesture-required',
  ])
})
afterEach(async () => {
  for (const context of house.browser.contexts()) await context.close()
  expect([...house.errors.splice(0), ...(await house.service()).faults]).toEqual([])
})
afterAll(() => house.close())

const ALLOWED = { permissions: ['camera', 'microphone'] }
const TABLE = { game: 'chess', seats: ['visitor', 'visitor'], record: { media: { mode: 'all' } } }
const THEIRS = '.videoholder:not(.mine)'

/** Until pictures come from the other side, and its microphone's beep. */
async function seesAndHears(page: Page): Promise<void> {
  await page.waitForFunction(tile => document.querySelector<HTMLVideoElement>(`${tile} video`)?.videoWidth, THEIRS)
  await page.waitForFunction(tile => document.querySelector(`${tile}.isspeaking`), THEIRS)
}

test('two players see and hear each other, move a tile, mute, and meet again after the room was lost', async () => {
  const white = await openTable(house, TABLE, ALLOWED)
  const black = await joinTable(house, white.id, ALLOWED)
  const { page } = white
  await Promise.all([seesAndHears(page), seesAndHears(black.page)])

  const tile = page.locator(THEIRS)
  const home = await tile.boundingBox()
  await tile.hover()
  await page.mouse.down()
  await page.mouse.move(60, 400, { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => (await tile.boundingBox())?.x).toBeLessThan(60)
  await tile.dblclick()
  await expect.poll(() => tile.boundingBox()).toEqual(home)

  await black.page.locator('.videoholder.mine').hover()
  await black.page.locator('.videoholder.mine [data-action=audio]').click()
  await tile.locator('.redmicro').waitFor()
  await expect.poll(() => black.sent.at(-1)).toBe('livekit_publish v')

  await house.service({ dropVideo: true })
  await page.getByText('Video chat was cut off').waitFor()
  await seesAndHears(black.page)
  await tile.locator('.redmicro').waitFor()
})

test('a refused camera and a refused token are told', async () => {
  const { page, id } = await openTable(house, TABLE)
  // The flag that gives this browser a camera also answers every question with yes.
  await page.addInitScript(() => {
    navigator.permissions.query = () => Promise.reject(new TypeError('unknown permission'))
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('refused', 'NotAllowedError'))
  })
  await page.reload()
  await page.getByText('allow the camera and microphone').waitFor()
  await house.service({ reply: { type: 'livekit_gettoken', replies: [{ ok: false, error: 'no' }] } })
  const other = await joinTable(house, id, ALLOWED)
  await other.page.getByText('cannot join this table’s video chat').waitFor()
})
