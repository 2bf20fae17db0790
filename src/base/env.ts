/**
 * What the page found out about itself: where it runs, for whom, and by which addresses it reaches the service.
 * `boot/` fills the record once, in order, before any feature runs; features read it. A few fields follow the session.
 */
export interface Env {
  /** A developer's local test page. */
  LOCALTEST: boolean
  /** Debug behaviour and logs. */
  DEBUG: boolean
  /** Tester features; the signed-in user's record may switch them on. */
  TESTER: boolean
  /** Pictures, sounds and styles load from the page's own folder. */
  LOCAL: boolean
  /** The page is served from the client host, to be shown inside a window of the site. */
  CLIENT: boolean
  INFRAME: boolean
  /** An installed web app. */
  STANDALONE: boolean
  ADMIN: boolean
  /** The page opens a local solo table. */
  SOLO: boolean
  /** The page was opened at an address that leads nowhere. */
  STRAYED: boolean
  /** The page of this edition does the routing itself; it says so before the client starts. */
  ROUTING: boolean
  /** A page of the site that only uses parts of the client: it opens no outside links in windows of its own. */
  STATIC: boolean
  isTauri: boolean
  POPOVER: boolean
  POPOVER_SELECTOR: boolean
  TIMEZONE: string
  /** When the page started, ms since 1970. */
  STARTTIME: number
  /** Added to the service's times before they are compared with the local clock. */
  TIMESERVERDIFF: number
  GETparams: URLSearchParams
  hashParams: URLSearchParams
  /** Folder of the deployed build, up to its last "/"; missing in development. */
  HALVEXPATH: string | undefined
  HALVEXVERSION: string | undefined

  DOMAIN: string
  PLAYURL: string
  WWWHOST: string
  CLIENTHOST: string
  IMGPATH: string
  IMGEMBEDPATH: string
  CSSEMBEDPATH: string
  svgIconsPath: string
  APIURL: string
  API2URL: string
  MAGICDOMAIN: string
  MAGICSTORAGE: string
  EXTERNALDOMAIN: boolean
  ZENTOLA: boolean
  OZVENA: boolean
  KOBRINA: boolean
  VIZIDOVOVADI: boolean
  L_LEGACY: boolean
  projectID: string
  ALTERDOMAINREGEXP: RegExp | undefined
  _rootPath: string
  domainData: DomainData | undefined

  /** The device's id, a UUID. */
  UUID: string
  /** "<user id>:<token>" */
  AUTH: string | undefined
  APP: string | undefined
  GUESTUIN: string | undefined
  MYNAME: string
  /** What the sign-in and the service told of the user, and why it was last changed (`_reason`). */
  myself: Record<string, unknown>
  lastButton: string | undefined
  invitationsKnown: Set<string>
  /** The gate's socket is open. */
  ISCONNECTED: boolean
  /** The page is being left. */
  UNLOAD: boolean
  /** When the user last did something, ms since 1970. */
  lastInteractTime: number
}

/** What the service tells of a host that is not one of our own domains. */
export interface DomainData {
  ok?: boolean
  /** The host's home: a room, an alias path, or "C" and a club's number. */
  root?: string
  team?: unknown
}

export const env: Env = {
  LOCALTEST: false,
  DEBUG: false,
  TESTER: false,
  LOCAL: false,
  CLIENT: false,
  INFRAME: false,
  STANDALONE: false,
  ADMIN: false,
  SOLO: false,
  STRAYED: false,
  ROUTING: false,
  STATIC: false,
  isTauri: false,
  POPOVER: false,
  POPOVER_SELECTOR: false,
  TIMEZONE: 'UTC',
  STARTTIME: Date.now(),
  TIMESERVERDIFF: 0,
  GETparams: new URLSearchParams(),
  hashParams: new URLSearchParams(),
  HALVEXPATH: undefined,
  HALVEXVERSION: undefined,
  DOMAIN: '',
  PLAYURL: '',
  WWWHOST: '',
  CLIENTHOST: '',
  IMGPATH: '',
  IMGEMBEDPATH: '',
  CSSEMBEDPATH: '',
  svgIconsPath: '',
  APIURL: '',
  API2URL: '',
  MAGICDOMAIN: '',
  MAGICSTORAGE: '',
  EXTERNALDOMAIN: false,
  ZENTOLA: false,
  OZVENA: false,
  KOBRINA: false,
  VIZIDOVOVADI: false,
  L_LEGACY: false,
  projectID: '',
  ALTERDOMAINREGEXP: undefined,
  _rootPath: '',
  domainData: undefined,
  UUID: '',
  AUTH: undefined,
  APP: undefined,
  GUESTUIN: undefined,
  MYNAME: 'Me',
  myself: { _reason: 'INIT' },
  lastButton: undefined,
  invitationsKnown: new Set(),
  ISCONNECTED: false,
  UNLOAD: false,
  lastInteractTime: Date.now(),
}
