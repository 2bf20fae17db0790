/*
 * Checks that the client gets over trouble with its connection: drops, silence, a restart, a slow
 * or refused sign-in, a network that is gone. Each test enters the bridge room as a new guest,
 * throws a switch of the local service or the browser, and then looks for a reply, a new room
 * title or a line in the page's log. Long waits are skipped by moving the page's clock, which
 * leaves the service's time alone.
 */
import type { Page } from 'playwright-core'
import { afterEach, expect, test } from 'vitest'
import { houseOfTests } from './house'

const house = houseOfTests()
// The tests share one service, so a switch left on, even by a test that failed, would spoil the
// next one.
afterEach(async () => {
  await house.service({ refuseLogin: '', authDelay: 0, silent: false })
})

/** What the page around the client reaches by name. */
declare const kobrCore: { sendPlay(command: string): Promise<{ data?: unknown }> }
declare const historyStr: string

/**
 * The match is exact because "Bridge" is also a part of "Bridge by night", which an earlier test
 * may have left.
 */
const hasTitle = (page: Page, text: string) =>
  page.locator('ozu-header .username').getByText(text, { exact: true }).waitFor()

/** The room is called so from now on. */
const rename = (title: string) =>
  house.service({
    set: {
      topic: 'room_3',
      record: 'full',
      value: { id: 'room_3', title, location: 'bridge', hall: 'bridge', back: 'home' },
    },
  })

/** A guest in the bridge room, whose clock the test can move on. */
async function enter(): Promise<Page> {
  await rename('Bridge')
  const page = await house.blankPage()
  // The clock has to be in place before the page loads, or the client's first timers would escape
  // it.
  await page.clock.install()
  await page.goto(`${house.address}/bridge`)
  await hasTitle(page, 'Bridge')
  // Only a guest who is signed in is handed over, so that a switch thrown next does not hit the
  // first sign-in.
  await page.waitForFunction(() => /AUTH \{"uid"/.test(historyStr))
  return page
}

/** What the service replies to the next commands of this type, one each. */
const answerWith = (type: string, ...results: unknown[]) =>
  house.service({ reply: { type, replies: results.map(data => ({ ok: true, data })) } })

const send = (page: Page, command: string) => page.evaluate(async line => (await kobrCore.sendPlay(line)).data, command)

const logOf = (page: Page) => page.evaluate(() => historyStr)

test('no command is lost or done twice, however often the connection drops', async () => {
  const page = await enter()
  // The replies are 0 to 30, one for each command handled. Thirty commands use up 0 to 29, so the
  // extra one at the end gets 30 only if no command was handled twice.
  await answerWith('test', ...Array(31).keys())
  // Not awaited yet: the commands go out 100 ms apart, over about 2.9 s, while the loop below
  // drops the connection every half second.
  const answers = page.evaluate(async () => {
    const sent = Array.from({ length: 30 }, async (_, index) => {
      await new Promise(resolve => setTimeout(resolve, index * 100))
      return (await kobrCore.sendPlay(`type=test n=${index}`)).data
    })
    return Promise.all(sent)
  })
  for (let drop = 0; drop < 5; drop++) {
    await new Promise(resolve => setTimeout(resolve, 500))
    await house.service({ drop: true })
  }
  expect((await answers).map(Number).sort((a, b) => a - b)).toEqual([...Array(30).keys()])
  expect(await send(page, 'type=test')).toBe(30)
})

test('a connection on which nothing comes back is given up', async () => {
  const page = await enter()
  await house.service({ silent: true })
  await page.clock.runFor(50_000)
  await rename('Bridge by night')
  await house.service({ silent: false })
  await page.clock.runFor(20_000)
  await hasTitle(page, 'Bridge by night')
  expect(await logOf(page)).toMatch(/sick connection .* forcing a reconnect/)
})

test('a gate that starts anew may not know its topics at once', async () => {
  const page = await enter()
  await house.service({ notFound: { topic: 'room_3', times: 3 }, restart: true })
  await rename('Bridge again')
  await hasTitle(page, 'Bridge again')
  expect(await logOf(page)).toContain('room_3 NOTFOUND right after a gate restart — withheld, asking again')
})

test('commands wait for a slow sign-in', async () => {
  const page = await enter()
  await answerWith('late', 'done')
  await house.service({ authDelay: 1500, drop: true })
  expect(await send(page, 'type=late')).toBe('done')
})

test('who is refused for a while is signed in again by itself', async () => {
  const page = await enter()
  await answerWith('back', 'done')
  await house.service({ refuseLogin: 'busy', drop: true })
  // Two refusals split the log into three parts, so this waits until the client has tried again by
  // itself.
  await page.waitForFunction(() => historyStr.split('< AUTH {"error":"busy"}').length > 2)
  await house.service({ refuseLogin: '' })
  await page.clock.runFor(31_000)
  expect(await send(page, 'type=back')).toBe('done')
})

test('the reader hears that the network is gone, and that it is back', async () => {
  const page = await enter()
  const notice = page.locator('.track_disconnected:visible')
  // A network that has gone need not tell the open socket.
  await page.context().setOffline(true)
  await page.clock.runFor(50_000)
  await notice.getByText('No network').waitFor()
  // Renamed while the page is offline, so the title shows that it catches up on what it missed.
  await rename('Bridge after all')
  await page.context().setOffline(false)
  await notice.waitFor({ state: 'hidden' })
  await hasTitle(page, 'Bridge after all')
})
