import type { GameItem, GameItems, OpenGame } from '../../core/game-items'
import { loadModule } from '../../runtime/modules/loader'
import { isCalling, type Page } from '../../runtime/shell/page'

let items: GameItems | undefined

/** The class of game items, loaded when the first table is wanted. */
export async function loadItems(): Promise<GameItems | undefined> {
  items ??= (await loadModule('mods/vgame'))?.Vgame
  return items
}

/** The open game item; nothing while no table was ever opened. */
export const findItem = (item: string): GameItem | undefined => items?.find(item)

export const allItems = (): readonly GameItem[] => items?.all() ?? []

/** The game of an item; one that is over only when asked for. */
export function findGame(item: string, evenObsolete = false): OpenGame | undefined {
  const game = items?.findGame(item)
  return game?.obsolete && !evenObsolete ? undefined : game
}

const waits = (item: GameItem): boolean => item.game?.waitAction === true

/** How many tables the user is called to behind the page in front. */
export const countWaiting = (open: readonly GameItem[], front: Page | undefined): number =>
  open.filter(item => isCalling(item.game) && item.game?.holder !== front).length

/** The table to jump to: the next one that waits after the one in front, else the first that waits, else one that only asks. */
export function nextWaiting(open: readonly GameItem[], front: Page | undefined): OpenGame | undefined {
  const shown = open.findIndex(({ game }) => game !== undefined && game.holder === front)
  const others = [...open.slice(shown + 1), ...open.slice(0, Math.max(shown, 0))]
  return (others.find(waits) ?? others.find(({ game }) => game?.isAsked))?.game
}
