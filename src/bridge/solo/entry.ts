/** The ways to a solo table. There is one table for each id. */

import { env } from '../../base/env'
import { checkUniq } from '../../base/link-code'
import { log, petitionUrls } from '../../base/log'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { siteLink } from '../../base/site-link'
import { API } from '../../core/commands/api'
import { readText, recordOf, textOf } from '../../gate/read'
import { loadModule } from '../../runtime/modules/loader'
import { SeriesShelf } from './series'
import { Solo } from './solo'
import { fieldText } from './start-data'

const VIEWER = 'viewer'
const shelves = new Map<string, SeriesShelf>()

function shelfOf(game: string): SeriesShelf {
  const open = (task: number) => createSolo(`${game}puzzle`, { id: `${game}puzzle`, game, task }, true, place())
  const shelf = shelves.get(game) ?? new SeriesShelf(game, open)
  shelves.set(game, shelf)
  return shelf
}

/** With `force` a table that is open starts anew with the data. `from` is the `place()` of the press that asks for it. */
export function createSolo(id: string, data?: unknown, force = false, from?: Scope): Solo {
  const open = Solo.map.get(id)
  // On a shared device somebody else's table is not gone on with.
  if (open && !open.isMine) open.remove()
  const known = Solo.map.get(id)
  const solo = known ?? new Solo(id, data, shelfOf)
  solo.from = from
  if (!known) return solo
  if (force) known.open(data)
  void known.vgame?.show()
  return known
}

export const getId = (data: unknown): string => fieldText(recordOf(data), 'id', 'uuid') || VIEWER

/** `address`: the query of the link that brings the deal, when that is not the one that has opened the page. */
export function soloGo(data?: unknown, from?: Scope, address?: string): Solo {
  const fields = recordOf(data)
  // A deal that the page's own address describes keeps that address.
  const isOwnAddress = fields.godmode && !fields.onload && !fields.task
  // The table that such a link names is that of whoever shared the deal. On the user's own one lies their own work.
  const id = getId(isOwnAddress ? { uuid: fields.uuid } : data)
  log(`solo: go ${id} ${Object.keys(fields)}`)
  if (!isOwnAddress) return createSolo(id, data, false, from)
  return createSolo(id, { ...fields, location: address ?? startAddress() }, address !== undefined, from)
}

export const soloForce = (data?: unknown, from?: Scope): Solo => createSolo(getId(data), data, true, from)
export const soloFind = (id = VIEWER): Solo | undefined => Solo.map.get(id)
export const goviewer = (): Solo => createSolo(VIEWER)

/** The series of puzzles, to choose from. */
export const showPuzzles = (game = 'bridge'): Promise<void> => shelfOf(game).showOffers()

const startAddress = (): string => `?${env.GETparams}`

/** Starts a page whose address asks for a solo table: with a protocol's link, a deal, or the number of a puzzle. */
export async function onstart(): Promise<void> {
  const query = env.GETparams
  const whole = query.toString().replace(/=$/, '')
  const uniq = checkUniq(`?${whole}`)
  if (uniq) {
    const answer = await API('/getbyuniq', { uniq }, 'internal')
    // An unknown code is passed over in silence: an invitation's code may look just the same.
    if (answer?.ok) await showProtocol(parametersOf(answer.data))
  } else if (query.has('p') && query.has('game')) await showProtocol(query)
  else if (/^\d+$/.test(whole)) createSolo(VIEWER, Number(whole))
  else {
    const isBridge = query.has('v') || (location.pathname.includes('bridge') && !location.pathname.includes('pref'))
    const game = query.get('g') ?? (isBridge ? 'bridge' : 'pref')
    createSolo(VIEWER, { game, ...Object.fromEntries(query), location: startAddress() })
  }
}

/** A stored game's parameters come as a query or as a record. */
function parametersOf(stored: unknown): URLSearchParams {
  const fields = Object.entries(recordOf(stored)).map(([name, value]) => [name, readText(value)])
  return new URLSearchParams(textOf(stored) ?? fields)
}

async function showProtocol(parameters: URLSearchParams): Promise<void> {
  petitionUrls.set('viewprotocol', siteLink())
  ;(await loadModule('mods/gameplay'))?.makeProtogame(parameters)
}
