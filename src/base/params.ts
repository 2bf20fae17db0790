/** One address of the gate, or what tells it when the gate connects. */
export type GateAddress = string | readonly string[]

/** Where the hosted service answers, and its public key. */
export interface HostedSettings {
  url: string
  key: string
  /** Address of the bot challenge's script. */
  challengeScript?: string
  /** On a test page: the challenge's key that always passes, and the account to sign in with. */
  turnstileSitekey?: string
  account?: { email: string; password: string }
}

/** What the edition hands over at start; features only read it. A feature adds its own fields by declaration merging. */
export interface CoreParams {
  /** "ludr" the main edition, "zt" Zentola, "ozu" Ozvena. */
  id: string
  /** What the site is called: the home room and the browser's tab bear the name. */
  siteName?: string
  logo?: string
  gate?: GateAddress | (() => GateAddress)
  /** The home room, "room_<n>". */
  tableviewstart?: string
  /** Room id to path alias: a name, or a name and a hall after "#". */
  roomAlias?: Readonly<Record<string, string>>
  useRightPanel?: boolean
  promo?: { createclub?: boolean }
  google?: { webClientId?: string; iOSClientId?: string }
  webClientId?: string
  auth?: { webClientId?: string; iOSClientId?: string }
  /** "register" opens the registration once; emptied by sign-in. */
  startAction?: string | undefined
  /** Sign-in through the hosted service. */
  supa?: { auth?: boolean; anon?: boolean }
  supabase?: HostedSettings
  /** The same for a developer's test page. */
  supabase_local?: HostedSettings
  turnstileSitekey?: string
  domain?: string
  language?: string
  knownModules?: Readonly<Record<string, () => Promise<unknown>>>
  onehall?: string
  defaultgame?: string
  default?: string
  playurl?: string
  noplaybutton?: boolean
  easypay?: boolean
  braintreeTokenization?: string
  decks?: unknown
  defaultdeck?: unknown
}

let installed: CoreParams = { id: '' }

/** The edition's parameters; an empty record until `boot/` installs them. */
export const coreParams = (): CoreParams => installed

export function installCoreParams(params: CoreParams): void {
  installed = params
}

/** Whether people sign in through the hosted service. */
export const hasHostedSignIn = (): boolean => Boolean(coreParams().supa?.auth)

/** Whether the edition has the HTTP API. What only the API can do is not offered without it. */
export const hasApi = (): boolean => !hasHostedSignIn()
