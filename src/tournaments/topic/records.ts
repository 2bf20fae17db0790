import { decoded } from '../../base/text'
import { flagOf, listOf, numberOf, readJson, readText, recordOf } from '../../gate/read'

/** The club whose members may play. */
export interface TourClub {
  id: string
  name: string
  joining: 'open' | 'request' | 'closed'
}

/** What the service says of a tournament: record `full` of `event_<id>`. */
export interface TourRecord {
  /** As it came, for the top bar and the invitation flows. */
  given: Readonly<Record<string, unknown>>
  name: string
  title: string
  game: string
  isPairs: boolean
  isTeams: boolean
  /** Teams that are registered in one step. */
  isMiniTeams: boolean
  teamsMin: number
  isPool: boolean
  isRobotsPool: boolean
  rounds: string
  /** The gate service that runs it; empty for tournaments of the main service. */
  service: string
  /** Its key in the user's `tours` map, where that is not its id. */
  key: string
  club: TourClub | undefined
  /** The club that holds it. */
  owner: { tid: string; location: string; type: string } | undefined
  open: boolean
  allowsAnonymous: boolean
  allowsStrangers: boolean
  noreg: boolean
  needsCode: boolean
  reentry: boolean
  canRestore: boolean
  founder: string
  directors: readonly string[]
  demo: boolean
  picture: string
  missingBonus: string
  scoring: string
}

/** An id for which the service writes zero when there is none. */
const idOf = (value: unknown): string => (flagOf(value) ? readText(value) : '')

/** Ids as a list or as one text, without the marks "?" and "!" that may stand before them. */
export function idsOf(value: unknown): string[] {
  const parts = Array.isArray(value) ? value.map(readText) : readText(value).split(/[\s,]+/)
  return parts.map(part => part.replace(/^[?!]/, '')).filter(Boolean)
}

export function readTour(value: unknown): TourRecord {
  const given = recordOf(value)
  const team = recordOf(given.team)
  const access = recordOf(given.access)
  const tid = idOf(team.tid)
  return {
    given,
    name: readText(given.name),
    title: readText(given.title) || readText(given.name),
    game: readText(given.game).toLowerCase(),
    isPairs: flagOf(given.pairs) || given.kind === 'pair',
    isTeams: flagOf(given.teams) || given.kind === 'team',
    isMiniTeams: flagOf(recordOf(given.teams).mini),
    teamsMin: numberOf(given.teams_min) ?? 0,
    isPool: given.format === 'pool',
    isRobotsPool: given.format === 'pool' && given.mode === 'robots',
    rounds: idOf(given.rounds),
    service: readText(given.service),
    key: readText(given.tour),
    club: readClub(given),
    owner: tid ? { tid, location: readText(team.location), type: readText(team.type) } : undefined,
    open: flagOf(given.open),
    allowsAnonymous: given.access === 'anon' || flagOf(access.anon),
    allowsStrangers: flagOf(access.teams),
    noreg: flagOf(given.noreg),
    needsCode: flagOf(given.needinvitationcode),
    reentry: flagOf(given.reentry),
    canRestore: flagOf(given.canrestore),
    founder: idOf(given.founder),
    directors: idsOf(given.td),
    demo: flagOf(given.demo),
    picture: readText(given.picture),
    missingBonus: readText(given.missingtourbonus),
    scoring: readText(given.scoring) || readText(given.scoretype),
  }
}

function readClub(given: Readonly<Record<string, unknown>>): TourClub | undefined {
  const club = recordOf(given.club)
  const team = recordOf(given.team)
  const id = idOf(given.club) || idOf(club.id) || idOf(club.tid) || idOf(team.tid)
  if (!id) return undefined
  const policy = readText(team.canjoin ?? club.canjoin)
  const joining = ['true', 'open', '1'].includes(policy) ? 'open' : policy === 'request' ? 'request' : 'closed'
  return { id, name: readText(club.name) || readText(given.clubname), joining }
}

/** The signed-in user's entry. */
export interface MyTourEntry {
  /** "reg", "out", "deny", "lobby" or "none". */
  state: string
  place?: string
  players?: readonly string[]
  count?: number | undefined
  invitations?: readonly string[]
  textstate?: string
  type?: string
}

export function readMyEntry(value: unknown): MyTourEntry | undefined {
  const given = recordOf(value)
  if (Object.keys(given).length === 0) return undefined
  return {
    state: readText(given.state),
    place: idOf(given.place),
    players: idsOf(given.players),
    count: numberOf(given.count),
    invitations: idsOf(given.invitations),
    textstate: readText(given.textstate),
    type: readText(given.type),
  }
}

/** A pair, or a team of a club. Without members it is gone. */
export interface Participant {
  id: string
  members: readonly string[]
  /** The team's club; empty for a pair. */
  club: string
  state: string
  canreg: boolean
  name: string
}

/** Reads record `participant_<number>`. */
export function readParticipant(value: unknown, number = ''): Participant {
  const given = recordOf(value)
  return {
    id: readText(given.id) || number,
    members: idsOf(given.uins),
    club: idOf(given.team_id),
    state: readText(given.state),
    canreg: flagOf(given.canreg),
    name: readText(given.name),
  }
}

/** "5" for the record "participant_5". */
export const participantNumber = (record: string | null): string | undefined =>
  /^participant_(.+)$/.exec(record ?? '')?.[1]

export interface Robot {
  uid: string
  name: string
  /** Offered to people as a partner. */
  partner: boolean
  system: string
  engine: string
  bidder: string
}

/** Reads a list of robots, also when it came as JSON text. */
export function readRobots(value: unknown): Robot[] {
  return listOf(typeof value === 'string' ? readJson(value) : value).flatMap(each => {
    const { uid, name, partner, system, engine, bidder } = recordOf(each)
    if (!readText(uid)) return []
    return {
      uid: readText(uid),
      name: readText(name),
      partner: flagOf(partner),
      system: readText(system),
      engine: readText(engine),
      bidder: readText(bidder),
    }
  })
}

/** Each free place of a unit is drawn. */
const LARGEST_UNIT = 32

/** Whether people register through the lobby service, and how many make a unit. */
export function readLobby(value: unknown): { open: boolean; size: number } {
  const { open, size, kind } = recordOf(value)
  return { open: flagOf(open), size: Math.min(numberOf(size) || (kind === 'team' ? 4 : 2), LARGEST_UNIT) }
}

export interface Prize {
  amount: number
  /** Nobody can add to it. */
  isFixed: boolean
}

/** Reads "50000" or "50000!". */
export function readPrize(value: unknown): Prize | undefined {
  const [, digits, mark] = /(\d+)(!?)/.exec(readText(value)) ?? []
  return digits === undefined ? undefined : { amount: Number(digits), isFixed: mark === '!' }
}

export interface Limits {
  maxavailable: number
  maxreserved: number
  paymodel: string
}

export function readLimits(value: unknown): Limits {
  const { maxavailable, maxreserved, paymodel } = recordOf(value)
  return {
    maxavailable: numberOf(maxavailable) ?? 0,
    maxreserved: numberOf(maxreserved) ?? 0,
    paymodel: readText(paymodel),
  }
}

export interface Entry {
  name: string
  cap: string
  uins: string[]
}

/** Reads the members of an entry: "101:102", or with a name and a captain "[Club%20A]101:*102". */
export function parseEntry(value: unknown): Entry {
  const [, name = '', rest = ''] = /^(?:\[([^\]]*)\])?(.*)$/s.exec(readText(value)) ?? []
  const parts = rest.split(':').filter(Boolean)
  const cap = parts.findLast(part => part.startsWith('*'))?.slice(1) ?? ''
  return { name: decoded(name), cap, uins: parts.map(part => part.replace(/^\*/, '')) }
}
