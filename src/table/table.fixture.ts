import { onTestFinished, vi } from 'vitest'
import { Bus } from '../base/bus'
import { ManualClock } from '../base/clock'
import { session } from '../gate/session'
import type { Reply } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { startMessages } from '../runtime/messages'
import { defineModules } from '../runtime/modules/loader'
import { swiper } from '../runtime/shell/swiper'
import type { Game } from './game'
import { tableModules } from './modules'
import { Vgame, type VgameOptions } from './vgame'
import '../styles/main.css'
import '../styles/game.css'
import '../styles/timer.css'

type Records = Readonly<Record<string, unknown>>

export interface TestTable {
  readonly game: Game
  readonly clock: ManualClock
  /** The command lines that went out: 'type=sit item=901 data="1"'. */
  readonly sent: string[]
  /** What the service answers from now on. */
  reply: Reply | Promise<Reply>
  /** Sets records, with a seat or "kibi" in that private view, and waits for what follows from them. */
  feed(records: Records, secret?: string | number): Promise<void>
  /** Waits until the page has been idle. */
  settle(): Promise<void>
}

export interface TestTableOptions extends Partial<Omit<VgameOptions, 'clock'>> {
  /** Who is signed in. */
  uid?: string
  records?: Records
  width?: number
  height?: number
}

let lastId = 900

async function settle(): Promise<void> {
  Bus.delay('afterfromserver')
  await Bus.next('afterfromserver')
  // Idle work may ask for more of it.
  for (let round = 0; round < 2; round++) await new Promise<void>(resolve => Bus.delay(() => resolve()))
}

/** A real table in the page's stack, fed by the test instead of a service. It closes when the test ends. */
export async function makeTable(given: TestTableOptions = {}): Promise<TestTable> {
  const { uid, records = {}, width = 900, height = 640, ...options } = given
  defineModules(tableModules)
  startMessages()
  const formerUid = session.uid
  session.uid = uid
  const stack = swiper()
  stack.setParent(document.body)
  Object.assign(stack.holder.style, { width: `${width}px`, height: `${height}px` })

  const clock = new ManualClock()
  const vgame = new Vgame({ id: String(++lastId), type: 'game', nosubscription: true, clock, ...options })
  const spies = (['sendPlay', 'sendCommand'] as const).map(method =>
    vi.spyOn(wsGate, method).mockImplementation(async (line: string) => {
      table.sent.push(line)
      return table.reply
    }),
  )
  onTestFinished(() => {
    vgame.release()
    for (const spy of spies) spy.mockRestore()
    session.uid = formerUid
  })
  const table: TestTable = {
    game: (await vgame.whenReady)!,
    clock,
    sent: [],
    reply: { ok: true },
    settle,
    async feed(values, secret) {
      wsGate.setLocal(secret === undefined ? vgame.item : `${vgame.item}#${secret}`, values)
      await settle()
    },
  }
  table.game.floatme()
  await table.feed(records)
  return table
}
