/*
 * Tests the video chat between browser pages that send made-up pictures and a beep instead of a
 * real camera's. Tables are opened and joined through shared helpers, `house.service` cuts the
 * room off, sets the media server or prepares a refusal, and the tests watch the tiles, the
 * messages and the commands a page has sent. The media server is set before each test, since one
 * of them changes it.
 */
import type { Page } from 'playwright-core'
import { beforeEach, expect, test } from 'vitest'
import { houseOfTests } from './house'
import { joinTable, openTable } from './tables'

/**
 * The browser supplies its own picture and beep, grants the camera without asking, may connect to
 * itself over loopback and plays sound before any click, so two pages can meet unattended.
 */
const house = houseOfTests([
  // Few pictures are enough, and leave the processor to the other tests.
  '--use-fake-device-for-media-stream=fps=5',
  '--use-fake-ui-for-media-stream',
  '--allow-loopback-in-peer-connection',
  '--autoplay-policy=no-user-gesture-required',
])
// Not afterwards: a page that still tries would turn to the usual server.
beforeEach(async () => {
  await house.service({ mediaServer: '' })
})

const ALLOWED = { permissions: ['camera', 'microphone'], reducedMotion: 'reduce' as const }
const TABLE = { game: 'chess', seats: ['visitor', 'visitor'], record: { media: { mode: 'all' } } }
const THEIRS = '.videoholder:not(.mine)'

/** Until pictures come from the other side, and its microphone's beep. */
async function seesAndHears(page: Page): Promise<void> {
  // The width is 0 until the video's size is known, and undefined without a video, so both keep it
  // waiting. The selector goes in as an argument, because the function runs in the page and cannot
  // see `THEIRS`.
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
  await page.mouse.move(950, 300, { steps: 3 })
  await page.mouse.up()
  await expect.poll(async () => (await tile.boundingBox())?.y).toBeGreaterThan(250)
  await tile.dblclick()
  await expect.poll(() => tile.boundingBox()).toEqual(home)

  await black.page.locator('.videoholder.mine').hover()
  await black.page.locator('.videoholder.mine [data-action=audio]').click()
  await tile.locator('.redmicro').waitFor()
  await expect.poll(() => black.sent.at(-1)).toBe('livekit_publish v')

  await house.service({ dropVideo: true })
  await page.getByText('Video chat was cut off').waitFor()
  // Only Black's page is asked: Black is muted, so White would wait in vain for a beep. The red
  // microphone must show again too, as the mute outlives the lost room.
  await seesAndHears(black.page)
  await tile.locator('.redmicro').waitFor()
})

test('on a phone my tile leaves the buttons of the game free', async () => {
  const phone = { ...ALLOWED, viewport: { width: 390, height: 844 }, hasTouch: true, isMobile: true }
  const { page } = await openTable(house, { ...TABLE, seats: ['visitor', 'robot'] }, phone)
  const tile = page.locator('.videoholder.mine.glides')
  const clearance = async () => {
    const [mine, buttons] = [await tile.boundingBox(), await page.locator('.boardcontrols .resign').boundingBox()]
    // The gap between the tile's lower edge and the buttons: a tile at 500, 100 high, above
    // buttons at 640 leaves 40; an overlap is negative.
    return buttons!.y - mine!.y - mine!.height
  }
  await expect.poll(clearance).toBeGreaterThan(0)
})

test('a pupil sees the teacher in the side panel, whose icon shows the state of the own camera', async () => {
  const open = () => house.visit('/g/7022?sidepanel=1', { ...ALLOWED, viewport: { width: 1440, height: 780 } })
  // Both pages open the same address in the same way and differ in order alone, so the teacher's
  // camera must be on before the pupil comes.
  const teacher = await open()
  await teacher.locator('.sp_tmedia [data-cam=on]').waitFor()
  const pupil = await open()
  await pupil.locator('.videoholder[data-slot=main]:not([data-out])').waitFor()
  await pupil.locator('.sp_teacher.sp_tvideo').waitFor()
  const width = async (slot: string) => (await pupil.locator(`[data-slot=${slot}]`).boundingBox())!.width
  await expect.poll(async () => (await width('me')) / (await width('main'))).toBeLessThan(0.5)
  await pupil.locator('[data-slot=me]').click()
  // Close to 1 means within 0.005, so the two tiles must be as good as equally wide.
  await expect.poll(async () => (await width('me')) / (await width('main'))).toBeCloseTo(1)
  expect(await pupil.locator('ozu-tabs .videoicon').count()).toBe(0)

  await teacher.locator('.sp_tmedia').click()
  await teacher.getByRole('switch', { name: 'Camera' }).click()
  await teacher.locator('.sp_tmedia [data-cam=off]').waitFor()
  await pupil.locator('.sp_teacher:not(.sp_tvideo) ozu-person').waitFor()
})

test.each([
  ['that does not answer', 'ws://127.0.0.1:1'],
  ['with a malformed address', 'media server'],
])('a real media server %s is told of and tried again', async (_, url) => {
  await house.service({ mediaServer: url })
  const { page, sent } = await openTable(house, TABLE, ALLOWED)
  await page.getByText('Could not connect to video chat').waitFor()
  // More than one request for a token means that a second attempt was made without the user's
  // doing.
  const tokens = () => sent.filter(command => command === 'livekit_gettoken').length
  await expect.poll(tokens).toBeGreaterThan(1)
})

test('a refused camera and a refused token are told', async () => {
  const { page, id } = await openTable(house, TABLE)
  // The flag that gives this browser a camera also answers every question with yes.
  await page.addInitScript(() => {
    navigator.permissions.query = () => Promise.reject(new TypeError('unknown permission'))
    navigator.mediaDevices.getUserMedia = () => Promise.reject(new DOMException('refused', 'NotAllowedError'))
  })
  // The script above runs only in documents loaded after it, so the page has to load again.
  await page.reload()
  await page.getByText('allow the camera and microphone').waitFor()
  await house.service({ reply: { type: 'livekit_gettoken', replies: [{ ok: false, error: 'no' }] } })
  const other = await joinTable(house, id, ALLOWED)
  await other.page.getByText('cannot join this table’s video chat').waitFor()
})
