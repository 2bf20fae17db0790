import { isRefusal } from '../../../gate/reply'
import { toast } from '../../../runtime/kit/toast'
import { loadModule } from '../../../runtime/modules/loader'
import type { Game } from '../../../table/game'
import { commandsFor, type DealChoice } from './deal-commands'

/** Lets the founder of a bridge table choose its deals. Gives the choice once the service has taken it. */
export async function selectBoards(game: Game): Promise<DealChoice | undefined> {
  if (!game.info.isbridge || !game.roles.isFounder || game.info.gameInfo.tour) return undefined
  const sources = await loadModule('mods/selectboards')
  const choice = await sources?.selectBoards(game)
  if (!sources || !choice) return undefined
  if (choice.lib) return (await sources.loadLibrarySet(game, choice.lib)) ? choice : undefined
  const commands = commandsFor(choice, sources.mktoserver)
  // One unsound board refuses the whole file, before a part of it has reached the table.
  let isTaken = commands.every(([, data]) => data !== undefined)
  for (const [name, data] of commands) isTaken &&= !isRefusal(await game.commands.send(name, data))
  if (!isTaken) toast('{Dealsloadingfailed}')
  return isTaken ? choice : undefined
}
