/*
 * Opens the choice of what a bridge table plays and gives back the result as a `DealChoice`. A
 * teaching table in the hosted setting goes to the library's own window; otherwise one list is
 * filled from either the hosted database or the served API. A picked file leads on to the text
 * window, and other lines go through `choiceOf`.
 */
import { env } from '../../base/env'
import type { DealChoice } from '../../cards/tricks/bridge/deal-commands'
import { API } from '../../core/commands/api'
import { listOf, recordOf } from '../../gate/read'
import type { ItemRecord } from '../../people/users-view'
import type { Game } from '../../table/game'
import { mktoserver } from './boards'
import { choiceOf, FILE_ITEM, prepareUnit, RANDOM_ITEM } from './items'
import { loadLibrarySet, selectTeaching } from './library'
import { open } from './new-deal'
import { hostedRows, pickSource } from './picker'

export { loadLibrarySet, mktoserver, open }

/** Lets the founder of a bridge table choose what it plays. */
export async function selectBoards(game: Game): Promise<DealChoice | undefined> {
  if (env.OZVENA && game.info.isteaching) return selectTeaching()
  const filterapi = env.OZVENA ? 'rpc:search_replayunits' : '/getreplaytourlist'
  const item = await pickSource({ id: 'selecttournament', filterapi, prepareData: prepareUnit }, async view => {
    // These two lines can be used while the service is still answering. The hosted list waits,
    // because pools may take the place of the random line.
    if (!env.OZVENA) view.setUsers([RANDOM_ITEM, FILE_ITEM])
    view.showLoading(true)
    view.setUsers(await (env.OZVENA ? hostedSources(game) : servedSources()))
    view.showLoading(false)
    // Text typed during loading must be applied to the lines that have just come in.
    if (view.filterText) view.filterElements()
  })
  if (item?.id !== 'file') return item && choiceOf(item)
  const read = await open({ edit: false })
  return read === 'edit' ? undefined : read
}

async function servedSources(): Promise<ItemRecord[]> {
  const reply = await API('/getreplaytourlist', { game: 'bridge' })
  return [RANDOM_ITEM, FILE_ITEM, ...listOf(reply?.ok && reply.data).map(unit => prepareUnit(recordOf(unit)))]
}

/** Pools of random deals take the place of the service's own; a table without a deal set plays them already. */
async function hostedSources(game: Game): Promise<ItemRecord[]> {
  const units = (await hostedRows('search_replayunits', { query: '', pools: true })).map(prepareUnit)
  // The mark shows that random deals are what the table plays now; with a deal set in use it is
  // left empty.
  const undername = recordOf(game.get('dealset')).id ? '' : '✓'
  const pools = units.filter(({ kind }) => kind === 'pool').map(pool => ({ ...pool, undername }))
  // When the search fails or finds no pools, the random line and the file line remain.
  return [...(pools.length > 0 ? pools : [RANDOM_ITEM]), FILE_ITEM, ...units.filter(({ kind }) => kind !== 'pool')]
}
