import type { Scope } from '../../../base/scope'
import { isRefusal } from '../../../gate/reply'
import { toast } from '../../../runtime/kit/toast'
import { loadModule } from '../../../runtime/modules/loader'
import type { Game } from '../../../table/game'
import { commandsFor, type DealChoice, type DealCommand } from './deal-commands'

/** What each table is being given: the deals of two choices must not mix. */
const loading = new WeakMap<Game, Scope>()

/** Lets the founder of a bridge table choose its deals. Gives the choice once the service has taken it. */
export async function selectBoards(game: Game): Promise<DealChoice | undefined> {
  if (!game.info.isbridge || !game.roles.choosesDeals) return undefined
  const sources = await loadModule('mods/selectboards')
  const choice = await sources?.selectBoards(game)
  if (!sources || !choice) return undefined
  loading.get(game)?.end()
  const within = game.scope.child()
  loading.set(game, within)
  const isTaken = choice.lib
    ? await sources.loadLibrarySet(game, choice.lib, within)
    : await giveDeals(game, commandsFor(choice, sources.mktoserver), within)
  return isTaken ? choice : undefined
}

/** Whether the service took them all. One unsound board refuses them, before a part has reached the table. */
export async function giveDeals(game: Game, commands: readonly DealCommand[], within: Scope): Promise<boolean> {
  let isTaken = commands.length > 0 && commands.every(([, data]) => data !== undefined)
  for (const [name, data] of commands) {
    isTaken &&= !isRefusal(await game.commands.send(name, data, { within }))
    if (within.ended) return false
  }
  if (!isTaken) toast('{Dealsloadingfailed}')
  return isTaken
}
