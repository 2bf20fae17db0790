import type { BrowserContext, Page } from 'playwright-core'
import type { House } from '../e2e/harness'
import { holdings, openTile } from './browser'
import { atMost, below, type Section } from './figure'
import { worst } from './measure'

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
export const table: Section = async function* (open) {
  const house = await open()
  yield below(300, 'From the click on a tile to the drawn position, at worst', worst(await clickTiles(house)), 'ms')
  const ids = Array.from({ length: WARM_UP + TABLES }, (_, index) => FIRST_ID + index)
  for (const id of ids) await house.service({ table: { id, game: 'chess', seats: ['robot', 'robot'] } })
  const context = await house.browser.newContext({ locale: 'en-US', viewport: { width: 1440, height: 900 } })
  await context.addInitScript(countTimers)
  const topics = followTopics(context)
  const page = await house.openTab(context, `/g/${FIRST_ID}`)
  await page.locator('.game_navigation').click()
  await page.evaluate(visit, ids.slice(1, WARM_UP))
  const before = await leftovers(page, topics)
  await page.evaluate(visit, ids.slice(WARM_UP))
  const after = await leftovers(page, topics)
  const more = (name: keyof typeof before) => after[name] - before[name]
  for (const kind of ['timers', 'listeners', 'subscriptions'] as const)
    yield atMost(0, `Opening and leaving ${TABLES} tables leaves ${kind}`, more(kind))
  yield below(20, 'Memory kept of each table', more('heap') / TABLES, 'KB')
}

/** Clicks a chess table in its room again and again; the first time, which fetches the modules, is not counted. */
async function clickTiles(house: House): Promise<number[]> {
  const page = await house.visit('/chess')
  const times: number[] = []
  for (let round = 0; round <= CLICKS; round++) {
    times.push(await openTile(page, 'ozu-tableitem', '.playarea .fig'))
    await page.locator('.game_navigation').click()
    await page.locator('.playarea').waitFor({ state: 'detached' })
  }
  await page.close()
  return times.slice(1)
}

/** Opens each table, waits until its clocks run over a drawn position, and goes back. */
async function visit(ids: number[]): Promise<void> {
  const { kobrVgame } = window as unknown as Client
  for (const id of ids) {
    const vgame = kobrVgame.set(String(id), 'board')!
    await vgame.show()
    const game = vgame.game!
    do await new Promise(requestAnimationFrame)
    while (!game.get('position') || !game.seats.areTold)
    await game.leaving.goBack()
  }
}

async function leftovers(page: Page, topics: ReadonlySet<string>) {
  // Whatever is still under way gets time to end by itself.
  await page.waitForTimeout(6000)
  const timers = await page.evaluate(() => (window as unknown as Client).pendingTimers.size)
  return { timers, subscriptions: topics.size, ...(await holdings(page)) }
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
