import type { BrowserContext, Page } from 'playwright-core'
import { type House, openHouse } from '../e2e/harness'
import { summary } from './measure'

const TABLES = 100
/** The first tables load modules and fill caches that stay. */
const WARM_UP = 10
const CLICKS = 15
const FIRST_ID = 9100

/** What the page offers to the page around it, and what `countTimers` adds. */
interface Client {
  kobrVgame: typeof import('../src/table/vgame').Vgame
  pendingTimers: Set<number>
}

/** How fast a table opens, and what opening and leaving many leaves behind. */
export async function bench(): Promise<string[]> {
  const house = await openHouse()
  try {
    const ids = Array.from({ length: WARM_UP + TABLES }, (_, index) => FIRST_ID + index)
    for (const id of ids) await house.service({ table: { id, game: 'chess', seats: ['robot', 'robot'] } })
    const context = await house.browser.newContext({ locale: 'en-US', viewport: { width: 1440, height: 900 } })
    await context.addInitScript(countTimers)
    const topics = followTopics(context)
    const page = await house.openTab(context, `/g/${FIRST_ID}`)
    await page.locator('.game_navigation').click()
    await page.evaluate(visit, ids.slice(1, WARM_UP))
    const before = await holdings(page, topics)
    const times = await page.evaluate(visit, ids.slice(WARM_UP))
    const after = await holdings(page, topics)
    const more = (name: keyof typeof before) => after[name] - before[name]
    const clicks = await clickTiles(house)
    return [
      `From the click on a tile to the drawn position: ${summary(clicks)} (aim: below 300)`,
      `From asking for a table to its drawn position: ${summary(times)} (aim: below 300)`,
      `After ${TABLES} tables: ${more('timers')} timers, ${more('listeners')} listeners, ${more('topics')} topics and ${more('nodes')} nodes more`,
      `Kept of each table: ${(more('heap') / TABLES / 1024).toFixed(1)} KB (aim: below 20)`,
      ...house.errors,
    ]
  } finally {
    await house.close()
  }
}

/** Clicks a chess table in its room again and again; the first time, which fetches the modules, is not counted. */
async function clickTiles(house: House): Promise<number[]> {
  const page = await house.visit('/chess')
  const tile = page.locator('ozu-tableitem').filter({ has: page.locator('.title:not(:empty)') })
  const times: number[] = []
  for (let round = 0; round <= CLICKS; round++) {
    const watch = await page.evaluateHandle(() => ({
      drawn: new Promise<number>(resolve => {
        const wait = async ({ timeStamp }: Event) => {
          do await new Promise(requestAnimationFrame)
          while (!document.querySelector('.playarea .fig')?.checkVisibility())
          // The frame is painted before the next task.
          setTimeout(() => resolve(performance.now() - timeStamp))
        }
        addEventListener('click', wait, { capture: true, once: true })
      }),
    }))
    await tile.locator('.title').first().click()
    times.push(await watch.evaluate(({ drawn }) => drawn))
    await page.locator('.game_navigation').click()
    await page.locator('.playarea').waitFor({ state: 'detached' })
  }
  return times.slice(1)
}

/** Opens each table, waits until its clocks run over a drawn position, and goes back. Gives the times of opening. */
async function visit(ids: number[]): Promise<number[]> {
  const { kobrVgame } = window as unknown as Client
  const times: number[] = []
  for (const id of ids) {
    const start = performance.now()
    const vgame = kobrVgame.set(String(id), 'board')!
    await vgame.show()
    const game = vgame.game!
    do await new Promise(requestAnimationFrame)
    while (!game.get('position') || !game.seats.areTold)
    times.push(performance.now() - start)
    await game.leaving.goBack()
  }
  return times
}

async function holdings(page: Page, topics: ReadonlySet<string>) {
  // Whatever is still under way gets time to end by itself.
  await page.waitForTimeout(6000)
  const devtools = await page.context().newCDPSession(page)
  for (let round = 0; round < 3; round++) await devtools.send('HeapProfiler.collectGarbage')
  const { jsEventListeners, nodes } = await devtools.send('Memory.getDOMCounters')
  const { usedSize } = await devtools.send('Runtime.getHeapUsage')
  const timers = await page.evaluate(() => (window as unknown as Client).pendingTimers.size)
  return { timers, topics: topics.size, listeners: jsEventListeners, nodes, heap: usedSize }
}

/** The topics of tables that the page holds, by what it writes to the gate. */
function followTopics(context: BrowserContext): ReadonlySet<string> {
  const topics = new Set<string>()
  const note = ({ payload }: { payload: string | Buffer }) => {
    for (const [, un, names = ''] of String(payload).matchAll(/^(UN)?SUBSCRIBE (.*)$/gm)) {
      for (const topic of names.match(/\b(in)?game_\w+/g) ?? []) topics[un ? 'delete' : 'add'](topic)
    }
  }
  context.on('page', page => page.on('websocket', socket => socket.on('framesent', note)))
  return topics
}

function countTimers(): void {
  const pendingTimers = new Set<number>()
  const { setTimeout, setInterval, clearTimeout } = window
  const keep = (id: number) => pendingTimers.add(id) && id
  const clear = (id: number) => pendingTimers.delete(id) && clearTimeout(id)
  Object.assign(window, {
    pendingTimers,
    setTimeout(task: (...given: unknown[]) => void, ms: number, ...given: unknown[]) {
      const id = setTimeout(() => pendingTimers.delete(id) && task(...given), ms)
      return keep(id)
    },
    setInterval: (task: () => void, ms: number) => keep(setInterval(task, ms)),
    clearTimeout: clear,
    clearInterval: clear,
  })
}
