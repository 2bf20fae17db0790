/** The ways into a game: the selector with its queues, the pickers of new tables, and their shortcuts. */
import { env } from '../../base/env'
import { recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import { COMPANY_ENTRY, MATCH_ENTRY, ROBOTS_ENTRY, TEACHING_ENTRY } from './catalogue'
import { type PickerOptions, selectGame as pickGame } from './pickers'
import type { PlayOptions } from './reger'
import { Registry } from './registry'
import { SelectorWindow } from './selector'
import { companyExtra } from './table-command'
import { TableEntry } from './table-entry'

declare global {
  /** Services of the page that embeds the client: it may seat robots, and invite a company, in its own way. */
  var ozuRobots: { play(options?: PlayOptions): unknown } | undefined
  var ozuTableInvite: unknown
  var ozuPendingCompany: { company: unknown; at: number } | undefined
}

let registry: Registry | undefined
let selector: SelectorWindow | undefined
let bridgeMatch: TableEntry | undefined

const start = () => (registry ??= new Registry())
const selectorWindow = () => (selector ??= new SelectorWindow(start()))

/** Without the selector. */
export const followQueues = (): void => void start()

export const selectPlay = (): Promise<void> => selectorWindow().show()
export default selectPlay

export function playHall(hall: string): Promise<void> {
  selectorWindow().changeHall(hall)
  return selectPlay()
}

export function selectGame(games: unknown, options?: PickerOptions): Promise<string | undefined> {
  start()
  return pickGame(games, options)
}

export async function playRobots(options: PlayOptions): Promise<void> {
  if (!env.OZVENA || (globalThis.ozuRobots && (await globalThis.ozuRobots.play(options)) !== false)) return
  await new TableEntry(ROBOTS_ENTRY).click(options)
}

export async function playTeaching(options: PlayOptions): Promise<void> {
  if (env.OZVENA) await new TableEntry(TEACHING_ENTRY).click(options)
}

/** A new bridge table with the people, and the deals, of an earlier one. */
export async function continueCompany(company: unknown, options: PlayOptions): Promise<void> {
  if (!env.OZVENA || !company || (recordOf(company).game || 'bridge') !== 'bridge') return
  if (globalThis.ozuTableInvite) globalThis.ozuPendingCompany = { company, at: Date.now() }
  const _extra = companyExtra(company, session.recent, !globalThis.ozuTableInvite)
  await new TableEntry(COMPANY_ENTRY).click({ ...options, _extra })
}

/** From its first use on, the match stands in the pickers too. */
export function playBridgeMatch(): Promise<void> {
  start()
  bridgeMatch ??= new TableEntry(MATCH_ENTRY)
  bridgeMatch.update()
  return bridgeMatch.click()
}
