import { checkUniq } from '../../base/link-code'
import { log } from '../../base/log'
import { clubPlace } from '../../base/place'
import { commandLine, nested } from '../../gate/protocol/command-line'

/** Something that a link asks the client to do at once. */
export type StartAction =
  /** Open a deal at the local table. */
  | { do: 'deal'; deal: object }
  | { do: 'simulation'; hash: string }
  | { do: 'link'; link: string }
  | { do: 'chat'; person: string }
  /** `place`: go there first. */
  | { do: 'newtournament'; params: Readonly<Record<string, string>>; place?: string }
  | { do: 'clonetournament'; id: string }
  | { do: 'upload'; origin: string; type: string | undefined }
  /** Show a protocol as it was played. */
  | { do: 'replay'; values: Readonly<Record<string, string>> }
  /** Open the local table that the page's own address describes. */
  | { do: 'solo' }
  /** Send a command once the user is signed in. */
  | { do: 'command'; command: string }
  | { do: 'toast'; text: string }
  | { do: 'uploadavatar' }

export interface StartPage {
  /** The address's parameters, or those packed into one of them. */
  query: URLSearchParams
  isPacked: boolean
  url: URL
  isRouting: boolean
  isOzvena: boolean
  /** The page opens a local table. */
  isSolo: boolean
}

const VIEWER_NAMES = ['view', 'viewer', 'n', 'v', 'a']

/** What the start address asks for, in order. The kinds of links that show something are answered alone. */
export function planStartActions(page: StartPage): StartAction[] {
  const { query } = page
  // A whole address has names of its own, which are not ours.
  const sole = wholeLinkOf(page) ?? dealOf(page) ?? replayOf(page) ?? linkOf(page)
  const simulation = simulationOf(page)
  if (sole || simulation) return [sole, simulation].filter(action => action !== undefined)
  const actions: StartAction[] = page.isSolo || isShortLink(page) ? [{ do: 'solo' }] : []
  const tournament = tournamentOf(query)
  if (tournament) actions.push(tournament)
  const person = query.get('openchat')
  if (person) actions.push({ do: 'chat', person })
  const last = commandOf(query) ?? noticeOf(query) ?? uploadOf(query)
  return last ? [...actions, last] : actions
}

/** The whole query is a protocol's link code, or the number of a puzzle or a series; a time stamp is longer. */
const isShortLink = ({ url: { search }, isRouting }: StartPage): boolean =>
  !isRouting && (/^\?\d{1,8}$/.test(search) || checkUniq(search) !== undefined)

function dealOf({ query, isPacked, isRouting, url }: StartPage): StartAction | undefined {
  const open = (deal: object): StartAction => ({ do: 'deal', deal })
  const pbn = query.get('pbn')
  if (pbn) return open({ pbn })
  const isViewer = isPacked || url.pathname === '/view' || VIEWER_NAMES.some(name => query.has(name))
  if (isRouting || !isViewer) return undefined
  const { view: _, ...values } = Object.fromEntries(query)
  return open({ ...(Object.keys(values).length === 0 ? { onload: true } : values), godmode: true })
}

function replayOf({ query, isOzvena }: StartPage): StartAction | undefined {
  const isReplay = !isOzvena && query.get('p') && query.get('game')
  return isReplay ? { do: 'replay', values: Object.fromEntries(query) } : undefined
}

/** A shared simulation has an address of its own; one that is open writes its conditions behind whatever address. */
function simulationOf({ url }: StartPage): StartAction | undefined {
  const isAsked = url.pathname === '/simulations' || new URLSearchParams(url.hash.slice(1)).has('calculate')
  return isAsked ? { do: 'simulation', hash: url.hash } : undefined
}

/** The query is the address of another page: "?https://…". */
const wholeLinkOf = ({ url }: StartPage): StartAction | undefined =>
  /^\?https?:\/\//i.test(url.search) ? { do: 'link', link: url.search.slice(1) + url.hash } : undefined

/** A link to open: "?q=…". */
function linkOf({ query, url }: StartPage): StartAction | undefined {
  const link = query.get('q')
  return link ? { do: 'link', link: link + url.hash } : undefined
}

/** "clonetournament.77", "createtournament.bridge.T5.pairs". */
function tournamentOf(query: URLSearchParams): StartAction | undefined {
  const [action, first = '', tid = '', type = ''] = (query.get('doaction') ?? '').split('.')
  if (action === 'clonetournament') return { do: 'clonetournament', id: first }
  if (action !== 'createtournament') return undefined
  const { doaction: _, ...others } = Object.fromEntries(query)
  return { do: 'newtournament', params: { ...others, game: first, tid, type }, ...(tid && { place: clubPlace(tid) }) }
}

/** These go into a command in the user's name, so a link may only bring plain words. */
function commandOf(query: URLSearchParams): StartAction | undefined {
  const words = (names: readonly string[]) => names.map(name => query.get(name) ?? '')
  const isPlain = (values: readonly string[]) => values.every(value => /^[\w-]*$/.test(value))
  const replay = words(['replaytour', 'team', 'mode'])
  const [tour, team, mode] = replay
  const lesson = query.get('startlesson')
  if (tour && isPlain(replay)) {
    return { do: 'command', command: commandLine('friendgame', { data: nested({ tourid: tour, team, mode }) }) }
  }
  if (lesson && isPlain([lesson]))
    return { do: 'command', command: commandLine('startlesson', { data: nested({ tourid: lesson }) }) }
  if (tour || lesson) log('Start action refused: its values are no plain words')
  return undefined
}

function noticeOf(query: URLSearchParams): StartAction | undefined {
  const text = query.get('toast')
  return text ? { do: 'toast', text } : undefined
}

function uploadOf(query: URLSearchParams): StartAction | undefined {
  const origin = query.get('uploadorigin')
  if (origin) return { do: 'upload', origin, type: query.get('uploadtype') ?? undefined }
  return query.has('uploadavatar') ? { do: 'uploadavatar' } : undefined
}

/** Parameters may travel packed in standard Base64, as "?blin=…". */
export function unpackQuery(query: URLSearchParams): URLSearchParams | undefined {
  const packed = query.get('blin') ?? query.get('ozu')
  if (!packed) return undefined
  try {
    const bytes = Uint8Array.from(atob(packed.replaceAll(' ', '+')), character => character.charCodeAt(0))
    return new URLSearchParams(new TextDecoder().decode(bytes))
  } catch {
    log('The packed parameters of the address cannot be read')
    return undefined
  }
}
