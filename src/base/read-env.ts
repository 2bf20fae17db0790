import { DOMAINS, isOzvenaHost } from './domains'
import { type Env, env } from './env'
import { log } from './log'

/** What the page knows of itself before anything has run. */
export interface PageFacts {
  url: URL
  inFrame: boolean
  standalone: boolean
  tauri: boolean
  popover: boolean
  popoverSelector: boolean
  /** Addresses of the scripts in the page's head. */
  scripts: readonly string[]
  /** What the page around the client has declared before the client came. */
  declared: Readonly<Record<string, unknown>>
}

/** Flags that only the page of an edition knows. */
const DECLARED = ['VIZIDOVOVADI', 'ROUTING', 'NOSOCKET', 'STATIC'] as const

/** The flags that follow from where the page was opened. Only the host decides: anybody can write an address's rest. */
export function readEnvironment(page: PageFacts): Partial<Env> {
  const { url } = page
  const label = url.hostname.split('.')[0]
  const LOCALTEST =
    (url.hostname === 'localhost' && url.port !== '') || url.hostname.startsWith('192.168.') || label === 'local'
  const GETparams = new URLSearchParams(url.search)
  const HALVEXPATH = page.scripts.map(script => /^(.*halvex\/.*\/)js/.exec(script)?.[1]).find(path => path)
  return {
    LOCALTEST,
    TESTER: LOCALTEST,
    DEBUG: LOCALTEST || label === 'test',
    LOCAL: LOCALTEST || url.protocol === 'file:',
    CLIENT: label === 'client',
    INFRAME: page.inFrame,
    STANDALONE: page.standalone,
    SOLO: Boolean(GETparams.get('game') || GETparams.get('solo')),
    isTauri: page.tauri || page.declared.isTauri === true,
    POPOVER: page.popover,
    POPOVER_SELECTOR: page.popoverSelector,
    TIMEZONE: Intl.DateTimeFormat().resolvedOptions().timeZone,
    GETparams,
    hashParams: new URLSearchParams(url.hash.slice(1)),
    HALVEXPATH,
    ...Object.fromEntries(DECLARED.map(name => [name, page.declared[name] === true])),
    HALVEXVERSION: /halvex\/v\/(.*)\//.exec(HALVEXPATH ?? '')?.[1],
  }
}

const KNOWN_PATHS = ['play', 'g', 't', 'c', 'p', 'my', 'tour', 'shop', 'messages']
/** The "/" behind a place's name, as in "/pref/": it tells nothing. */
const CLOSED_NAME = /(?<=.)\/$/
const SECRET_PARAMETERS = ['authorization', 'access_token', 'id_token', 'confirmkey']

/**
 * The address that the page should show instead of the one it was opened with: unknown paths lead to the play page,
 * and secrets leave it before they reach the history, the log or a shared link. Undefined when it may stay.
 */
export function cleanAddress(url: URL, deployed: boolean): string | undefined {
  const clean = new URL(url)
  if (deployed && isUnknownPath(url)) {
    const target = DOMAINS.rootPlay.test(url.hostname) ? '/play' : '/'
    log(`Unknown address ${url.pathname}${url.search}${url.hash} — going to ${target}`)
    return target
  }
  if (deployed && isPlaceAddress(url)) clean.pathname = clean.pathname.replace(CLOSED_NAME, '')
  const isViewer = url.searchParams.get('mode') === 'view' && url.searchParams.get('game') && !url.searchParams.has('p')
  if (isViewer && /^\/[^/.]*$/.test(url.pathname)) clean.pathname = '/viewer'
  for (const name of SECRET_PARAMETERS) clean.searchParams.delete(name)
  const hash = new URLSearchParams(url.hash.slice(1))
  if (SECRET_PARAMETERS.some(name => hash.has(name))) clean.hash = ''
  const changed = clean.pathname !== url.pathname || clean.hash !== url.hash || hasSecrets(url)
  return changed ? clean.pathname + clean.search + clean.hash : undefined
}

const hasSecrets = (url: URL) => SECRET_PARAMETERS.some(name => url.searchParams.has(name))

/** Whether the path leads nowhere: the page then shows another, and says so. */
export function isUnknownPath(url: URL): boolean {
  const pieces = url.pathname.slice(1).replace(CLOSED_NAME, '').split('/')
  return isPlaceAddress(url) && pieces.length > 1 && !KNOWN_PATHS.includes(pieces[0] ?? '')
}

/** Whether the address belongs to a site whose paths name places. */
function isPlaceAddress({ protocol, hostname, pathname }: URL): boolean {
  if (!protocol.startsWith('http') || /^(localhost|127\.|192\.168\.)/.test(hostname)) return false
  return !isOzvenaHost(hostname) && !/^\/halvex\/|\.html$/.test(pathname)
}

/** Media queries that the layout follows, as live objects; made on first use, for they need the page. */
const QUERIES = {
  mediaWide2x: '(min-aspect-ratio: 2/1) and (max-height: 350px)',
  mediaSuperWide: '(min-aspect-ratio: 15/10)',
  mediaPortrait: 'screen and (max-aspect-ratio: 15/20)',
  mediaNarrow: 'screen and (max-width: 400px) and (max-aspect-ratio: 15/20)',
  mediaWideChat: '(min-aspect-ratio: 15/10) and (min-height: 25rem)',
  mediaPanelSplit: '(min-height: 36rem)',
  mediaRightPanel: '(min-aspect-ratio: 1.4/1) and (min-width: 700px)',
  mediaRightPanelRoomy: '(min-aspect-ratio: 1.5/1) and (min-height: 80rem)',
}
const made: Partial<Record<keyof typeof QUERIES, MediaQueryList>> = {}

export const media = (name: keyof typeof QUERIES): MediaQueryList => (made[name] ??= matchMedia(QUERIES[name]))

/** Fills the flags of `env`. */
export function startEnvironment(page: PageFacts): void {
  Object.assign(env, readEnvironment(page))
  if (env.LOCALTEST) log('LOCALTEST=true')
  log(`Indexed store: ${'indexedDB' in globalThis ? 'yes' : 'no'}`)
}
