import type { GameCode } from '../world/games'
import { bridge } from './cards/bridge'
import { durak, passingDurak } from './cards/durak'
import { HOLDEM_GAMES } from './cards/holdem'
import { OPEN_FACE_GAMES } from './cards/open-face'
import { preferans } from './cards/preferans'
import { chess } from './chess'
import { CORNER_GAMES } from './corners'
import { DOMINO_GAMES } from './domino'
import { draughts, OTHER_DRAUGHTS } from './draughts'
import { AROUND_SHOWS } from './exhibitions/around'
import { BOARD_SHOWS } from './exhibitions/boards'
import { CARD_SHOWS } from './exhibitions/cards'
import { GAMMON_GAMES } from './gammon'
import type { HostedGame } from './referee'
import { STONE_GAMES } from './stones'

/** Every game that the service can host: one line each. */
export const HOSTED_GAMES: readonly HostedGame[] = [
  // Around the table
  ...AROUND_SHOWS,
  // Boards
  chess,
  draughts,
  ...OTHER_DRAUGHTS,
  ...CORNER_GAMES,
  ...STONE_GAMES,
  ...BOARD_SHOWS,
  // Cards
  bridge,
  preferans,
  durak,
  passingDurak,
  ...CARD_SHOWS,

  // Backgammon and domino
  ...GAMMON_GAMES,
  ...DOMINO_GAMES,

  // Poker
  ...HOLDEM_GAMES,
  ...OPEN_FACE_GAMES,
]

/** A game by its name ("chess") or by the id of its record ("CHESS"); one with a referee before an exhibition. */
export function findGame(name: string): HostedGame | undefined {
  const ofId = HOSTED_GAMES.filter(({ record }) => record?.id === name)
  return HOSTED_GAMES.find(game => game.name === name) ?? ofId.find(game => !game.isShow) ?? ofId[0]
}

/** The game of the lobby's table with this number: two of three can be played, where the code has such a game. */
export function gameOfCode(code: GameCode, table: number): HostedGame | undefined {
  const games = HOSTED_GAMES.filter(game => game.code === code && !game.isHidden)
  const wanted = games.filter(game => !!game.isShow === (table % 3 === 0))
  const choice = wanted.length > 0 ? wanted : games
  return choice[(table + Math.floor(table / 3)) % choice.length]
}
