import type { Page } from 'playwright-core'
import { holdings } from './browser'
import { noted, type Section } from './figure'

const TABLES = 500
const ROOMS = 200

/** The built client on its local service, in a browser. */
export const lobby: Section = async function* (open) {
  const house = await open()
  await house.service({ crowd: { tables: TABLES, perSecond: 0.01 } })
  const hall = await house.browser.newPage()
  await hall.addInitScript(noteList)
  await hall.goto(`${house.address}/sandbox`)
  yield noted(`From the message with ${TABLES} tables to the painted hall`, await hall.evaluate(untilPainted), 'ms')
  await hall.close()
  await house.service({ crowd: { tables: 0, perSecond: 1 } })
  yield noted(`Entering and leaving ${ROOMS} rooms leaves of each`, await leftovers(await house.visit('/')), 'KB')
}

/** Remembers when the list of the tables came, before the client reads it. */
function noteList(): void {
  const Plain = window.WebSocket
  window.WebSocket = class extends Plain {
    constructor(address: string | URL, protocols?: string | string[]) {
      super(address, protocols)
      this.addEventListener('message', ({ data }) => {
        if (/^MSET games_\d+\.tiles/m.test(String(data))) performance.mark('listed')
      })
    }
  }
}

/** Milliseconds from the list to the frame in which every tile on the screen is drawn. */
function untilPainted(): Promise<number> {
  return new Promise(resolve => {
    const look = (now: number) => {
      const seen = [...document.querySelectorAll('ozu-tableitem')].filter(
        tile => tile.getBoundingClientRect().top < innerHeight,
      )
      const [listed] = performance.getEntriesByName('listed')
      const isDone = listed && seen.length > 0 && seen.every(tile => tile.querySelector('.title')?.textContent)
      if (isDone) resolve(now - listed.startTime)
      else requestAnimationFrame(look)
    }
    requestAnimationFrame(look)
  })
}

async function leftovers(page: Page): Promise<number> {
  const held = async () => (await holdings(page)).heap
  await page.locator('.roomdoor .title').first().waitFor()
  // The session log fills up to its limit first, and the people of the house become known.
  await walk(page, ROOMS / 2)
  const before = await held()
  await walk(page, ROOMS)
  return Math.max(0, (await held()) - before) / ROOMS
}

/** Goes through the doors in turn, and back home. */
const walk = (page: Page, rooms: number): Promise<void> =>
  page.evaluate(async count => {
    const until = async (isThere: () => unknown) => {
      while (!isThere()) await new Promise(resolve => setTimeout(resolve, 5))
    }
    const tile = () => document.querySelector('ozu-tableitem .title')
    const doors = () => document.querySelectorAll<HTMLElement>('.roomdoor:not([hidden])')
    for (let room = 0; room < count; room++) {
      await until(() => doors().length >= 10 && tile())
      doors()[room % 10]!.click()
      await until(() => document.querySelector('.room')?.getAttribute('data-roomid') !== 'room_9' && tile())
      document.querySelector<HTMLElement>('ozu-header .back')!.click()
    }
  }, rooms)
