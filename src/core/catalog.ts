import { phraseOf } from '../base/text'

/** The client's module that plays a game. */
export type GamePart =
  | 'chess'
  | 'checkers'
  | 'board'
  | 'bridge'
  | 'pref'
  | 'belot'
  | 'sandbox'
  | 'bg'
  | 'domino'
  | 'poker'
  | 'durak'
  | 'brain'
  | 'vip'

export type GameCategory = 'cards' | 'gammon' | 'board' | 'chio' | 'domino' | 'brain' | 'mah'

/** A game of the site, or a group of games. */
export interface CatalogGame {
  /** Upper-case code: "BRIDGE". */
  id: string
  gid: number
  /** `gid` of the group it belongs to; 0: none. */
  parentgid: number
  /** Code of the outermost group. */
  family: string
  part: GamePart | null
  /** Name for addresses; several games may share one. */
  slug: string
  name: string | null
  /** Phrase key of the name, and of a short one. */
  phrase: string | null
  short: string | null
  category: GameCategory | null
  hidden: boolean
  /** No other record names it as its group. */
  leaf: boolean
  players: number
  /** The players play in partnerships. */
  pairs: boolean
}

export interface GamesTable {
  games?: readonly CatalogGame[]
}

let games: readonly CatalogGame[] = []
let byId: ReadonlyMap<string, CatalogGame> = new Map()
let byGid: ReadonlyMap<number, CatalogGame> = new Map()

export function setCatalog(table?: GamesTable): void {
  games = table?.games ?? []
  byId = new Map(games.map(game => [game.id.toLowerCase(), game]))
  byGid = new Map(games.map(game => [game.gid, game]))
}

/** The game of a code in any letter case, with or without what stands before its last ".": "cards.BRIDGE". */
function get(code: string | null | undefined): CatalogGame | null {
  const id = String(code ?? '').toLowerCase()
  return byId.get(id.slice(id.lastIndexOf('.') + 1)) ?? null
}

const parentOf = (game: CatalogGame | null | undefined): CatalogGame | null =>
  (game && byGid.get(game.parentgid)) ?? null

const children = (game: CatalogGame | null | undefined): CatalogGame[] =>
  game ? games.filter(({ parentgid }) => parentgid === game.gid) : []

/** The game's name for the phrase engine: "{Chess}". */
export function phraseToken(code: string | null | undefined): string | null {
  const game = get(code)
  return game?.phrase ? phraseOf(game.phrase) : (game?.name ?? null)
}

function shortToken(code: string | null | undefined): string | null {
  const short = get(code)?.short
  return short ? phraseOf(short) : phraseToken(code)
}

/** What plays the game: its own part, or that of the nearest group that has one. */
export function partOf(code: string | null | undefined): GamePart | null {
  for (let game = get(code); game; game = parentOf(game)) if (game.part) return game.part
  return null
}

const familyOf = (code: string | null | undefined): string | null => get(code)?.family ?? null

/** The games of the site, by code. */
export const gamesCatalog = {
  setCatalog,
  all: (): readonly CatalogGame[] => games,
  get,
  parentOf,
  children,
  phraseToken,
  shortToken,
  partOf,
  familyOf,
}
