import type { Page } from 'playwright-core'
import { openHouse } from '../e2e/harness'

const TABLES = 500
const ROOMS = 200

/** The built client on its local service, in a browser. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  try {
    await house.service({ crowd: { tables: TABLES, perSecond: 0.01 } })
    const hall = await house.browser.newPage()
    await hall.addInitScript(noteList)
    await hall.goto(`${house.address}/sandbox`)
    const painted = await hall.evaluate(untilPainted)
    await hall.close()
    await house.service({ crowd: { tables: 0, perSecond: 1 } })

    const left = await leftovers(await house.visit('/'))
    return [
      `A hall of ${TABLES} tables is painted ${painted.toFixed(0)} ms after the message that lists them`,
      `Entering and leaving ${ROOMS} rooms leaves ${left.toFixed(0)} KB a room`,
    ]
  } finally {
    await house.close()
  }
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
  const browser = await page.context().newCDPSession(page)
  const held = async () => {
    await browser.send('HeapProfiler.collectGarbage')
    return (await browser.send('Runtime.getHeapUsage')).usedSize / 1024
  }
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
