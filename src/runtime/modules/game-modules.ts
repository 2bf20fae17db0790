import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { stored } from '../../base/storage'
import { loadModule, type ModuleName } from './loader'

declare module '../../base/storage' {
  interface StoredKeys {
    /** Kind of the game that was played last. */
    lastGameType: string
  }
}

/** The module of each game kind; "game" is the table itself. */
const KINDS: Readonly<Record<string, ModuleName>> = {
  game: 'mods/game',
  cards: 'mods/cards',
  domino: 'mods/domino',
  board: 'mods/board',
  match: 'mods/match',
  chio: 'mods/chipoker',
  chipoker: 'mods/chipoker',
  poker: 'mods/poker',
  bg: 'mods/gammon',
  gammon: 'mods/gammon',
}

const EXTENSIONS = ['pool', 'claim', 'bidbox', 'auction', 'handrecord', 'littleinfo'] as const

/** The loaders of tables and their add-ons. A local table puts its own in their place, so callers go through here. */
export const gameLoaders = {
  /** The module of a game kind; null at once for a kind that does not exist. */
  promiseGameModule: (kind: string): Promise<unknown> | null => {
    const name = KINDS[kind]
    return name ? loadModule(name) : null
  },
  /** The add-on that a table builds on the first value of its record. */
  promiseGameExtend: (name: string): Promise<unknown> | undefined => {
    const extension = EXTENSIONS.find(each => each === name)
    return extension && loadModule(`mods/${extension}`)
  },
  promiseModule: (name: string): Promise<unknown> =>
    name === 'chat' ? loadModule('mods/chat') : Promise.resolve(undefined),
}

/** Gets the table ready that the page's address names: "/g/31". */
export async function preloadTable(): Promise<void> {
  const id = /^\/g\/([^/]+)/.exec(location.pathname)?.[1]
  if (!id) return
  for (const kind of ['game', stored.get('lastGameType') ?? 'cards']) {
    gameLoaders.promiseGameModule(kind)?.catch(() => {})
  }
  try {
    ;(await loadModule('mods/vgame'))?.openGame({ id, hashObject: Object.fromEntries(env.hashParams) })
  } catch (failure) {
    log(`preloadTable: ${messageOf(failure)}`)
  }
}
