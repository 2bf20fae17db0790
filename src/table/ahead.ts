import { loadQuietly, type ModuleName } from '../runtime/modules/loader'
import { cssInject } from '../runtime/styles'

/** By the kind's module: what only a later moment of the game needs, as the play after a long auction. */
const LATER: Readonly<Record<string, { modules: readonly ModuleName[]; sheets: readonly string[] }>> = {
  game: { modules: ['mods/dragmaster_old', 'mods/lastgame', 'mods/gametools', 'mods/notificator'], sheets: [] },
  cards: { modules: ['mods/claim', 'mods/bidbox', 'mods/pool'], sheets: ['claim', 'bidding', 'pool'] },
  bridge: { modules: ['mods/auction', 'mods/handrecord'], sheets: ['auction', 'deal'] },
}

/** Loads it while the game is young: a newer build may have replaced the files by then. */
export function loadAhead(...kinds: readonly string[]): void {
  for (const { modules, sheets } of kinds.flatMap(kind => LATER[kind] ?? [])) {
    for (const name of modules) loadQuietly(name).catch(() => {})
    for (const sheet of sheets) void cssInject(sheet)
  }
}
