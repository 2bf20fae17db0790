import type { GameCode } from './games'

/** A room of the lobby: a place with its own address, its doors and its tables. */
export interface Room {
  id: number
  /** Its name in addresses; a part of a hall stands behind "#". */
  location: string
  title: string
  hall: string
  icon: string
  /** The room where the back control leads; the home room has none. */
  back?: string
  /** Rooms that it shows as doors; a room without doors stands in the hall of the one it goes back to. */
  doors?: readonly number[]
  /** What is played here. */
  games: readonly GameCode[]
  /** How many tables it holds in a usual evening. */
  tables: number
  /** People play for crells. */
  hasBets?: boolean
  /** The list of tournaments that it shows in place of tables. */
  events?: string
  /** Its tables belong to teachers. */
  isSchool?: boolean
  /** Its tables come as a plain list only, without their places. */
  isPlainList?: boolean
}

const hall = (id: number, name: string, title: string, games: GameCode[], tables: number, doors?: number[]): Room => ({
  id,
  location: name,
  title,
  hall: name,
  icon: name,
  back: 'home',
  games,
  tables,
  ...(doors && { doors }),
})

const corner = (id: number, of: string, name: string, title: string, games: GameCode[], tables: number): Room => ({
  id,
  location: `${of}#${name}`,
  title,
  hall: of,
  icon: of,
  back: of,
  games,
  tables,
})

export const ROOMS: readonly Room[] = [
  {
    id: 9,
    location: 'home',
    title: '{Home}',
    hall: 'home',
    icon: 'home',
    doors: [3, 20, 61, 6, 32, 36, 26, 65, 8, 1, 70],
    games: ['RB', 'RP', 'XC', 'G', 'D', 'RD', 'XD', 'RF'],
    tables: 20,
  },
  hall(3, 'bridge', '{Bridge}', ['RB'], 12, [17]),
  {
    ...hall(17, 'bridgeschool', '{Bridgeschool}', ['RB'], 2),
    hall: 'bridge',
    icon: 'bridge',
    back: 'bridge',
    isSchool: true,
  },
  hall(20, 'pref', '{Prefgame}', ['RP'], 5, [48, 39, 4]),
  corner(48, 'pref', 'common', '{Forall}', ['RP'], 2),
  { ...corner(39, 'pref', 'crells', '{Forcrells}', ['RP'], 2), hasBets: true },
  corner(4, 'pref', 'friends', '{Withfriends}', ['RP'], 1),
  hall(61, 'chess', '{Chess}', ['XC'], 6, [53]),
  { ...corner(53, 'chess', 'teaching', '{Teaching}', ['XC'], 1), isSchool: true },
  { ...hall(6, 'checkers', '{Checkers}', ['XD'], 4), isPlainList: true },
  hall(32, 'bg', '{Gammon}', ['G'], 4),
  { ...hall(36, 'poker', '{Poker}', ['P', 'H'], 4), hasBets: true },
  hall(26, 'domino', '{Domino}', ['D'], 3),
  hall(65, 'durak', '{Durak}', ['RF'], 3),
  hall(8, 'belote', '{Belot}', ['RD'], 2),
  hall(1, 'board', '{Boardgames}', ['XO', 'XX'], 2),
  { ...hall(70, 'tournaments', '{Tournaments}', [], 0), icon: 'trophy', events: 'tournaments.list' },
  hall(34, 'sandbox', '{Sandbox}', ['RB', 'RP', 'XC', 'G'], 0),
  { ...hall(35, 'sandbox2', '{Sandbox}', ['RB', 'RP', 'XC', 'G'], 0), icon: 'sandbox', isPlainList: true },
]

/** The room that shows the doors: itself with doors of its own, else the one behind it. */
export function baseOf(room: Room): Room {
  const behind = ROOMS.find(other => other.location === room.back)
  return room.doors || !behind ? room : baseOf(behind)
}

const ALL_HALLS = 'pref bg belot bridge domino durak chess draughts'
/** The play selector's halls for the rooms whose own hall it knows by no such name. */
const PLAY_HALLS: Readonly<Record<string, string>> = {
  home: ALL_HALLS,
  sandbox: ALL_HALLS,
  sandbox2: ALL_HALLS,
  belote: 'belot',
  board: 'draughts',
  poker: 'chipoker',
}

/** The main record of a room's topic. */
export const roomRecord = (room: Room): Record<string, unknown> => ({
  id: `room_${room.id}`,
  title: room.title,
  location: room.location,
  hall: room.hall,
  icon: room.icon,
  game: room.hall,
  ...(Object.hasOwn(PLAY_HALLS, room.hall) && { games: PLAY_HALLS[room.hall] }),
  kind: 'play',
  ...(room.events ? { events: room.events, noplay: 1 } : { mayplay: 1 }),
  ...(room.back && { back: room.back }),
  ...(baseOf(room) !== room && { baseroom: `room_${baseOf(room).id}` }),
})

/** A door as a link: its address and its name. */
export const doorRecord = ({ location, title }: Room) => ({ href: `/${location}`, title })
