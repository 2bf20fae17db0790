import { toast } from '../../../runtime/kit/toast'
import { loadModule } from '../../../runtime/modules/loader'
import type { Game } from '../../../table/game'
import { isRefusal } from '../../../table/parts/commands'

/** What the founder chose to play. One that is none of these is itself a board. */
export interface DealChoice {
  name?: string
  /** A set of the deal library. */
  lib?: string | number
  id?: string | number
  kind?: string
  pool?: string | number
  sets?: number
  progress?: { set?: string | number; pos?: number; sets?: number }
  tour?: string | number
  event?: { data: { boards: readonly object[] } }
  boards?: readonly object[]
}

/** What the card table needs of the window in which deals are chosen. */
export interface DealSources {
  selectBoards(game: Game): Promise<DealChoice | undefined>
  loadLibrarySet(game: Game, setId: string | number): Promise<boolean>
  /** The data of "addboard"; undefined for a board that cannot be sent. */
  mktoserver(board: object): string | undefined
}

declare module '../../../runtime/modules/loader' {
  interface LazyModules {
    'mods/selectboards': DealSources
  }
}

type Command = [name: string, data: string | undefined]

export function commandsFor(choice: DealChoice, mktoserver: DealSources['mktoserver']): Command[] {
  const { id, kind, progress } = choice
  if (kind === 'pool') return [['dealset', `pool=${choice.pool ?? id}`]]
  if (choice.tour) return [['setconv', `tourid=${choice.tour}`]]
  if (choice.event || !id) {
    return (choice.event?.data.boards ?? choice.boards ?? [choice]).map(board => ['addboard', mktoserver(board)])
  }
  const path = ` path=${id} pos=${(progress?.set && progress.pos) || 1} sets=${progress?.sets || choice.sets}`
  return [['dealset', `dealset=${progress?.set || id}${kind === 'path' ? path : ''}`]]
}

/** Lets the founder of a bridge table choose its deals. Gives the choice once the service has taken it. */
export async function selectBoards(game: Game): Promise<DealChoice | undefined> {
  if (!game.info.isbridge || !game.roles.isFounder || game.info.gameInfo.tour) return undefined
  const sources = await loadModule('mods/selectboards')
  const choice = await sources?.selectBoards(game)
  if (!sources || !choice) return undefined
  if (choice.lib) return (await sources.loadLibrarySet(game, choice.lib)) ? choice : undefined
  for (const [name, data] of commandsFor(choice, sources.mktoserver)) {
    if (data !== undefined && !isRefusal(await game.commands.send(name, data))) continue
    toast('{Dealsloadingfailed}')
    return undefined
  }
  return choice
}
