import settings from '#deployment'
import type { CoreParams } from './params'

/** In what an edition differs from the main one. */
export interface EditionSettings extends Partial<Omit<CoreParams, 'gate' | 'knownModules'>> {
  /** Flags that the edition's page would declare: "ROUTING", "VIZIDOVOVADI". */
  flags?: readonly string[]
}

/** What differs from one place of deployment to another. One file in `deployments/` for each; the build takes one. */
export interface Deployment {
  /** The own domains by role. Hosts are labels under them: www, client, api, s, cdn, storage, m … m4. */
  domains: { main: string; mirror: string; zentola: string; kobrina: string; ozvena: string }
  /** The editions by the role of their domain; a domain without one shows the main edition. */
  editions?: Partial<Record<keyof Deployment['domains'], EditionSettings>>
  /** Public key (P-256, the raw point in base64) for which web bundles of the phone app are signed. */
  bundleKey?: string
  /** Handles of the bot that sends notifications in Telegram, and of the one for a developer's test page. */
  telegramBot?: string
  telegramTestBot?: string
  /** Outside sites whose pages of boards the phone app opens in the viewer. */
  resultsHost?: string
  vugraphHost?: string
  /** The event whose results the bridge room leads to, by the name that the service keeps it under: "event:…". */
  featuredEvent?: string
  /** Where the service answers: on the usual secure ports, or on the page's own scheme and port. */
  service: 'secure' | 'as the page'
  /** Host of pictures, sounds and styles, when it is not the static host of the page's domain. */
  imgHost?: string
  /** Sign-in with the outside provider is offered where its client ids are given. */
  google?: { webClientId?: string; iOSClientId?: string; authorizationAddress?: string }
  /** Chats go through the chat service while that is up; the page around the client may say otherwise. */
  chatService?: boolean
  /** Everybody sees the features on trial, which elsewhere a share of the pages sees. */
  trialsForAll?: boolean
  /** Id of the account with which app stores review the client. */
  reviewAccount?: string
  /** Id of the staff account that gets the bug reports which the client files by itself. */
  reportsAccount?: string
  /** Id of the account that may register players by lists in every club's tournaments. */
  regListViewer?: string
  /** Picture id in the title of the forms for vugraph events. */
  vugraphIcon?: string
  /** Number of the one club that plays long backgammon with draws. */
  drawGammonClub?: string
  /** For the site's footer: the first year of operation, and the code of the operator's own language. */
  operator?: { since?: number; language?: string }
  /** Host of the advertising network's files: errors that name it are not ours. */
  advertiserHost?: string
  /** Purchases are paid by card in the client's own window, not on the shop page of the client host. */
  easypay?: boolean
  /** The card gateway's public key, for payments that the service gives no token for. */
  braintreeTokenization?: string
  /** A form that takes no card stands in for the gateway's. */
  cardStandIn?: boolean
  /** The local service's own video rooms stand in for a media server. */
  videoStandIn?: boolean
  /** In Zentola, people whose id is below a bound may refill their own crells, but for one. */
  siteDeposit?: { below?: number; except?: string }
  /** Without a network there are no advertisements. */
  ads?: AdNetwork
  /** Gate and API of a developer's own machine, for pages opened on `localhost` itself. */
  developerGate?: string
  bridgeAPI?: string
}

export interface AdNetwork {
  /** The address of its loader. */
  script: string
  blockId: string
}

export const deployment = settings as Deployment

const ownScheme = () => deployment.service === 'as the page' && typeof location !== 'undefined'

const port = () => (ownScheme() && location.port ? `:${location.port}` : '')

/** The web address of a host, without a final "/". */
export function webAddress(host: string): string {
  return `${ownScheme() ? location.protocol : 'https:'}//${host}${port()}`
}

/** A setting names a full address, or one of our own hosts with a path: "hosted.site.example/api.js". */
export const fullAddress = (given: string): string =>
  given.includes('://') ? given : given.replace(/^[^/]+/, webAddress)

/** The websocket address of the gate on a host. */
export function gateAddress(host: string): string {
  return `${ownScheme() && location.protocol === 'http:' ? 'ws:' : 'wss:'}//${host}${port()}/_connect`
}
