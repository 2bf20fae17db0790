import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { takeFirst } from './harness'
import { houseOfTests } from './house'
import { signedIn } from './people'

const house = houseOfTests()

const lobby = (page: Page) => page.locator('ozu-tableitem .title').first().waitFor()

/** The lines that the page writes to the gate from now on. */
function overhear(page: Page): string[] {
  const lines: string[] = []
  page.on('websocket', socket => socket.on('framesent', ({ payload }) => lines.push(String(payload))))
  return lines
}

test("a link's command goes out once, after a slow sign-in, and not again with the next connection", async () => {
  const page = await signedIn(house, 'anna')

  const lines = overhear(page)
  const count = (word: string) => lines.filter(line => line.includes(word)).length
  await page.route('**/signin', route => setTimeout(() => route.continue(), 1000))
  await page.goto(`${house.address}/?startlesson=5`)
  await page.getByRole('button', { name: 'Yes', exact: true }).click()
  await expect.poll(() => count('type=startlesson')).toBe(1)
  const logins = count('LOGIN ')
  await house.service({ drop: true })
  await expect.poll(() => count('LOGIN ')).toBeGreaterThan(logins)
  await page.locator('.playarea[data-swipetop]').waitFor()
  expect(count('type=startlesson')).toBe(1)
})

test('a link that leads somewhere first does not load the page again', async () => {
  const page = await house.blankPage()
  let loads = 0
  page.on('domcontentloaded', () => loads++)
  await page.goto(`${house.address}/?doaction=createtournament.bridge.chess.pairs`)
  await expect.poll(() => page.locator('.room').getAttribute('data-roomid')).toBe('room_61')
  expect(loads).toBe(1)
})

test.each(['lobby-*.js', 'main.js', 'main.css'])('the lobby comes although %s was lost once', async file => {
  const page = await house.blankPage()
  await takeFirst(page, `**/${file}`, route => route.abort())
  await page.goto(house.address)
  await lobby(page)
  await expect.poll(() => page.evaluate('getComputedStyle(document.body).margin')).toBe('0px')
  expect(await page.locator('.problem-bar:visible').count()).toBe(0)
})

test('whoever asks for a page whose files a new build has replaced arrives there by the reload', async () => {
  const page = await house.blankPage()
  await page.goto(house.address)
  await lobby(page)
  await page.route('**/stablefoldername.txt*', route =>
    route.fulfill({ headers: { 'Access-Control-Allow-Origin': '*' }, body: '2100-01-01.0000' }),
  )
  let isOldPage = true
  page.on('request', request => {
    if (request.isNavigationRequest()) isOldPage = false
  })
  await page.route('**/js/host-*.js*', route => (isOldPage ? route.abort() : route.continue()))
  const reloaded = page.waitForEvent('load')
  await page.evaluate(`void goLocation('my/teams')`)
  await reloaded
  expect(new URL(page.url()).pathname).toBe('/my/teams')
})

test('a guest who has looked at the sign-in window is renewed when the token is refused', async () => {
  const page = await house.blankPage()
  const lines = overhear(page)
  await page.goto(house.address)
  await expect.poll(() => lines.some(line => line.startsWith('LOGIN'))).toBe(true)
  await page.locator('#myself .signin').click()
  await page.getByLabel('Password', { exact: true }).waitFor()
  await page.keyboard.press('Escape')
  const renewal = page.waitForRequest(request => request.postData()?.includes('"long_token"') === true)
  await house.service({ refuseLogin: 'bad token', drop: true })
  expect((await renewal).url()).toContain('/signin')
  await house.service({ refuseLogin: '' })
})

test('the key of a letter confirms its address, whatever the path before it', async () => {
  const page = await house.blankPage()
  const confirmed = page.waitForRequest(request => request.postData()?.includes('"confirmkey":"77"') === true)
  await page.goto(`${house.address}/some/letter?confirmkey=77`)
  expect((await confirmed).url()).toContain('/signin')
  expect(page.url()).not.toContain('confirmkey')
})

test("somebody else's host whose settings cannot be had shows the edition's lobby", async () => {
  const page = await house.blankPage()
  await page.route('**/getdomaininfo*', route => route.abort())
  await page.goto(`http://club.other.localhost:${new URL(house.address).port}/`)
  await lobby(page)
})
