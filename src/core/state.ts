import type { CoreParams } from '../base/params'

/** Something the user pays with or is paid in; `fiction`: the play money of a guest. */
export interface Crells {
  value: number
  fiction?: boolean
}

/** What the user has paid for, as the service tells it. */
export interface Pays {
  /** The premium is paid until this moment, ms; 0 or missing: not at all. */
  premium?: number
  /** Ids of the halls paid for. */
  halls?: readonly unknown[] | string
  club?: unknown
  readonly [field: string]: unknown
}

/** The sign-in reply of the sign-in by name or device. */
export interface SignInReply {
  uid?: string
  /** What the person signed in with: an e-mail address or a nick. */
  id?: string
  token?: string
  alttoken?: string
  long_token?: string
  info?: SignInInfo
  /** "uuid": a guest known by the device. */
  type?: string
  guest?: unknown
  server?: boolean
  needselect?: unknown
  [field: string]: unknown
}

export interface SignInInfo {
  showname?: string
  picture?: string
  avatarid?: string
  crells?: number | string
  [field: string]: unknown
}

/** One of the user's things: a subscription, a ticket, a pass. */
export interface Loot {
  id: string | number
  strid?: string
  active?: unknown
  [field: string]: unknown
}

/** A back step: something to do, an event to fire, or an event with its value. */
export type BackAction = (() => void) | string | readonly [event: string, value: unknown]

/**
 * What the service says of the signed-in user, and where the client stands. Anybody reads it; each member is written
 * by one part of the core only.
 */
export interface CoreState {
  /** The edition's parameters, and what the start page's body adds to them (`data-kobrina-land`: `land`). */
  params: CoreParams & Record<string, unknown>
  /** For the page that embeds the client: `nolocation` leaves its address alone. */
  config: { nolocation?: unknown }

  /** The user's running games by item id ("game_31"). */
  plays: Readonly<Record<string, unknown>>
  mycrells: Crells
  /** When the last balance came, ms. */
  crellsTime: number | undefined
  myloots: readonly Loot[] | undefined
  /** Ids of what can be paid with, each between semicolons: ";b;c;". */
  canpayids: string | undefined
  pays: Pays | null
  /** Ids of friends and of muted people. */
  myFriends: Map<string, string>
  myMutes: Map<string, string>
  /** Club number to the user's place in it: "C", "D$USD-12.5". */
  myTeamsMap: Map<string, string>
  /** Ids of the games that opened a game item. */
  myGames: Map<string, string>
  /** What the user directs as tournament director. */
  myTD: Map<string, string>
  /** What the user may not do, as words: "bugreport". */
  myBans: string
  /** Event id to the user's place. */
  tourPlacing: Map<string, string>
  /** Set for experts: whether they take questions now. */
  expert: { available: boolean } | null
  ADMIN: boolean
  /** A club that the user is about to join: the client goes there once the service lists it. */
  waitJumpMyClub: string | undefined
  /** No advertisements for this user id. */
  noAdUin: string | undefined

  auth: SignInReply
  authTime: number | undefined
  /** The gate is asked to sign in and has not answered yet. */
  loginPending: boolean

  /** The service's own description, and its media server. */
  full: unknown
  mediaServer: unknown

  /** Alias to item id ("spring" to "event_77"), and back for writing addresses. */
  aliases: Map<string, string>
  backAlias: Map<string, string>
  /** The place shown now, as a location code. */
  location: string | null
  way: BackAction[]
  /** What the start address held. */
  pathPrefix: string
  getParams: Record<string, string>
  itemCode: string | undefined
  firstReferrer: string | undefined
  /** The page's language at load. */
  lang: string

  /** Fields that callers add to the next bug report. */
  petitionData: Record<string, unknown>
  /** The lobby's panel of quick registration. */
  panel_fastReg: HTMLElement | undefined
}

/** What differs from one signed-in user to the next, as it is before any record came. */
export const noUser = () => ({
  pays: null as Pays | null,
  myFriends: new Map<string, string>(),
  myMutes: new Map<string, string>(),
  myTeamsMap: new Map<string, string>(),
  myGames: new Map<string, string>(),
  myTD: new Map<string, string>(),
  myBans: '',
  expert: null as CoreState['expert'],
  plays: {} as CoreState['plays'],
  tourPlacing: new Map<string, string>(),
  mycrells: { value: 0, fiction: false } as Crells,
  myloots: undefined as CoreState['myloots'],
  canpayids: undefined as string | undefined,
  ADMIN: false,
})

export const core: CoreState = {
  ...noUser(),
  params: { id: '' },
  config: {},
  crellsTime: undefined,
  waitJumpMyClub: undefined,
  noAdUin: undefined,
  auth: {},
  authTime: undefined,
  loginPending: false,
  full: undefined,
  mediaServer: undefined,
  aliases: new Map(),
  backAlias: new Map(),
  location: null,
  way: [],
  pathPrefix: '',
  getParams: {},
  itemCode: undefined,
  firstReferrer: undefined,
  lang: 'ru',
  petitionData: {},
  panel_fastReg: undefined,
}
