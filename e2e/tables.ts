import type { BrowserContextOptions, Page } from 'playwright-core'
import type { TableWish } from '../service/areas/tables'
import type { House } from './harness'

/** A table of the local service in a visitor's browser. */
export interface OpenTable {
  id: number
  page: Page
  /** The commands that the page has sent, decoded: "move 12-28", "resign". */
  sent: string[]
  /** Sets records for all, or for one seat's person. */
  set(records: Record<string, unknown>, seat?: number | 'kibi'): Promise<unknown>
  /** Tells events, which are not kept. */
  send(records: Record<string, unknown>, seat?: number): Promise<unknown>
}

let lastTable = 9000

/** Makes a table whose robots do not pause, and opens it as a new guest: `{ game: 'chess', seats: ['visitor', 'robot'] }`. */
export async function openTable(
  house: House,
  wish: Omit<TableWish, 'id'>,
  options?: BrowserContextOptions,
): Promise<OpenTable> {
  const id = ++lastTable
  await house.service({ table: { id, hurry: true, ...wish } })
  return joinTable(house, id, options)
}

/** Opens a table as one more guest, who takes the next seat kept for a visitor, or watches. */
export async function joinTable(house: House, id: number, options?: BrowserContextOptions): Promise<OpenTable> {
  const page = await house.blankPage(options)
  const sent = commandsOf(page)
  await page.goto(`${house.address}/g/${id}`)
  return {
    id,
    sent,
    page,
    set: (set, seat) => house.service({ records: { table: id, seat, set } }),
    send: (send, seat) => house.service({ records: { table: id, seat, send } }),
  }
}

/** The commands that the page sends from now on, decoded. */
export function commandsOf(page: Page): string[] {
  const sent: string[] = []
  const note = ({ payload }: { payload: string | Buffer }) => {
    const [, type, data] = /\.PLAY type=(\S+) item=\S+(?: data="([^"]*)")?/.exec(String(payload)) ?? []
    if (type) sent.push(data ? `${type} ${decodeURIComponent(data)}` : type)
  }
  page.on('websocket', socket => socket.on('framesent', note))
  return sent
}
