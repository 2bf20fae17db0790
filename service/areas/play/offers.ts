import { findGame, HOSTED_GAMES } from '../../games/all'
import { type HostedGame, nameOf } from '../../games/referee'
import type { GameCode } from '../../world/games'

/** A quick-match queue: what the client is told of it, and what is played. */
export interface QueueOffer {
  id: string
  game: HostedGame
  time?: HostedGame['time']
  /** How many of the world's people seem to wait. */
  crowd: number
  definition: Readonly<Record<string, unknown>>
}

/** The game of a code that has a referee. */
export const playable = (code: GameCode): HostedGame | undefined =>
  HOSTED_GAMES.find(game => game.code === code && !game.isShow && !game.isHidden)

/** The client's ids of new tables that differ from ours. */
const NAMES = new Map([
  ['DRAUGHTS-RUSSIAN', 'draughts'],
  ['RENFREE', 'renju'],
  ['CHESS-BLITZ', 'chess'],
  ['DURAK4', 'DURAK'],
  ['DURAK4_P', 'DURAKP'],
  // These tables show the game's questions, and then count plain tricks.
  ['BELOT-2', 'belote'],
  ['BELOT-4', 'belote'],
  ['KING-ZAKAZ', 'king'],
  ['G1000', 'thousand'],
  ['BG-SHORT', 'SBG'],
  ['BG-LONG', 'LBG'],
  ['BG-SHORT_NACK', 'NG'],
  ['BG-SHORT_HYPER', 'HYPERBG'],
  ['BG-LONG_CRAZY', 'CRAZYBG'],
  ['BG-LONG_NARD', 'NLBG'],
  ['DOMINO-5', 'DOMINO5'],
  ['DOMINO-5_PAIR', 'DOMINO5P'],
  ['DOMINO-CLASSIC', 'DOMINO'],
  ['DOMINO-CLASSIC_PAIR', 'DOMINO4'],
  ['POKER', 'poker'],
  ['CHIPOKER-PINE', 'CHIO_PINE'],
  ['CHIPOKER-PINE7', 'CHIO_PINE7'],
  ['CHIPOKER-4PINE', 'CHIO_4PINE'],
])

/** The game that a `friendgame` names, if it has a referee. */
export function gameNamed(id: string): HostedGame | undefined {
  const game = findGame(NAMES.get(id.toUpperCase()) ?? id.toUpperCase())
  return game?.isShow ? undefined : game
}

/** Codes of the lobby that stand for quite different games. */
const NAMED_BY_VARIANT = ['XD', 'XO', 'XX', 'G', 'D']

/** The title of a new table, where its code does not tell the game. */
export const variantTitle = ({ code, record }: HostedGame): { title?: string } =>
  NAMED_BY_VARIANT.includes(code) ? { title: nameOf(String(record?.id)) } : {}

type Row = [
  game: GameCode | HostedGame | undefined,
  hallid: string,
  title: string,
  more?: Record<string, unknown>,
  clock?: [number, number],
]

const WITH_ROBOTS = { icon: 'withrobot', instant: 1, timecontrol: '{nowait}' }
const ROWS: readonly Row[] = [
  ['XC', 'chess', '{Bullet}', { icon: 'bullet' }, [1, 0]],
  ['XC', 'chess', '{Blitz}', { icon: 'blitz' }, [3, 2]],
  ['XC', 'chess', '{Rapid}', { icon: 'rapid' }, [10, 5]],
  ['XC', 'chess', '{Classical}', { icon: 'classical' }, [30, 0]],
  ['XC', 'chess', '{Withrobot}', WITH_ROBOTS],
  ['XC', 'chess', '{Forcrells}', { icon: 'wknight', bet: '50' }, [5, 3]],
  ['XC', 'chess', '{Masters}', { icon: 'wknight', accessloot: 'master' }, [15, 10]],
  ['RP', 'pref', '{Sochi}', { timecontrol: '👤3' }],
  ['RP', 'pref', '{Premium}', { icon: 'pref_horse', fbet: '?30', timecontrol: '👤3' }],
  ['RP', 'pref', '{Withrobots}', WITH_ROBOTS],
  ['RB', 'bridge', '{Bridge}', { timecontrol: '8 {brboards}' }],
  ['RB', 'bridge', '{Withrobots}', WITH_ROBOTS],
  ['XD', 'checkers', '{Blitz}', { icon: 'wcheckers' }, [3, 2]],
  ['XD', 'checkers', '{Rapid}', { icon: 'wcheckers' }, [10, 5]],
  ['XD', 'checkers', '{Withrobot}', WITH_ROBOTS],
  ['RF', 'durak', '{Podkid}'],
  ['RF', 'durak', '{Withrobots}', WITH_ROBOTS],
  ['G', 'bg', '{Gammon}'],
  ['G', 'bg', '{Withrobot}', WITH_ROBOTS],
  ['D', 'domino', '{Domino}'],
  ['D', 'domino', '{Withrobots}', WITH_ROBOTS],
  ['P', 'poker', '{Poker}'],
  ['P', 'poker', '{Withrobots}', WITH_ROBOTS],
  ['H', 'chipoker', '{Pine}', { icon: 'pineapple' }],
  ['H', 'chipoker', '{Withrobot}', WITH_ROBOTS],
  ['RD', 'belot', '{Withrobots}', WITH_ROBOTS],
  // Tables of one's own are for clubs only at poker: this is everybody's way to Omaha.
  [findGame('omaha'), 'poker', '{Omaha} {withrobots}', WITH_ROBOTS],
  // No form makes a table of go: its queues are the way to it.
  [findGame('go'), 'board', '{_Go}', { icon: 'board' }, [15, 5]],
  [findGame('go'), 'board', '{_Go} {withrobot}', WITH_ROBOTS],
  [findGame('renju'), 'board', '{Fiveinarow} {withrobot}', WITH_ROBOTS],
  [findGame('reversi'), 'board', '{Othello} {withrobot}', WITH_ROBOTS],
]

/** Only games with a referee have queues. Their numbers lie apart from those of tournaments. */
export const QUEUES: readonly QueueOffer[] = ROWS.flatMap(([named, hallid, title, more, clock], at) => {
  const game = typeof named === 'string' ? playable(named) : named
  if (!game) return []
  const [minutes = 0, addon = 0] = clock ?? []
  return {
    id: String(at + 1),
    game,
    ...(clock && { time: { total: minutes * 60, addon } }),
    crowd: more?.instant || more?.accessloot ? 0 : (at * 5 + 3) % 7,
    definition: {
      game: `${hallid}.${game.record?.id ?? game.name}`,
      title,
      hallid,
      active: 1,
      sortorder: at + 1,
      ...(clock && { timecontrol: `${minutes}{min}${addon ? ` + ${addon}{sec}` : ''}` }),
      ...more,
    },
  }
})
