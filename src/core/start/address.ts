import { env } from '../../base/env'
import { eventStatus } from '../../base/latches'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { textOf } from '../../gate/read'
import { loadModule } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { renewAliases } from '../places/aliases'
import { fromRoute, setOzuRoutes } from '../places/routes'
import { core } from '../state'

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/manager': ManagerModule
  }
}

/** The lobby's game manager: it builds the main area and takes the client to its start place. */
export interface ManagerModule {
  createManager(): unknown
}

/** "manager" once the lobby was started; a page that routes by itself has none. */
let startKind: 'manager' | undefined
export const startedAs = (): string | undefined => startKind

/** Reads where the page was opened, and starts the lobby there. */
export function readStartAddress(page: Location, body: HTMLElement): void {
  Object.assign(core.params, coreParams(), bodyParams(body), env.LOCALTEST && { tableviewstart: '' })
  setOzuRoutes(!env.ROUTING)
  if (!env.ROUTING) log('Core: ozu routes are on')
  const path = page.pathname.replace('//', '/')
  core.pathPrefix = env.LOCAL ? `${path}?` : textOf(coreParams().playurl) || prefixOf(path)
  renewAliases()
  const route = env.LOCALTEST ? fromRoute(page.search.slice(1)) : lastPart(path.slice(1))
  const whole = route + page.hash
  // "#kibi=free" brings values, and "pref#common" is a hall. Alone, as the frame of a replay, it names no place.
  const named = page.hash.includes('=') ? route + page.hash.replace('#', '&') : route && whole
  const search = core.backAlias.get(whole) ?? named
  log(`Search is ${search}, wsearch: ${whole}`)
  const { item, values } = readSearch(search)
  core.getParams = values
  core.itemCode = startItem(item ?? textOf(core.params.view) ?? '')
}

/** What the start page adds to the edition's parameters: `data-kobrina-land` is `land`. */
export function bodyParams(body: HTMLElement): Record<string, string> {
  const given = [...body.attributes].flatMap(({ name, value }) => {
    const key = /^data-kobrina-(.+)$/.exec(name)?.[1]
    return key ? [[key.replaceAll('-', '').toLowerCase(), value]] : []
  })
  return Object.fromEntries(given)
}

/** A folder in front of the client's own paths ends at the first "/" after its name; "/messages/anna" has none. */
function prefixOf(path: string): string {
  const end = path.indexOf('/', 6)
  return end < 0 || fromRoute(path) !== path ? '' : path.slice(0, end + 1)
}

/** A path that names no place of the client may end in one: "/tour/123" leads to 123. */
function lastPart(path: string): string {
  const place = fromRoute(path)
  return place === path ? place.slice(place.lastIndexOf('/') + 1) : place
}

/** "31&mode=view": the item is the first piece without a value. */
function readSearch(search: string): { item: string | undefined; values: Record<string, string> } {
  const values: Record<string, string> = {}
  let item: string | undefined
  for (const piece of search.split('&')) {
    const [name = '', value] = piece.split('=')
    if (!value) item ??= name || undefined
    else {
      try {
        values[name] = decodeURIComponent(value)
      } catch {
        log(`Address value ${name} cannot be read`)
      }
    }
  }
  return { item, values }
}

function startItem(code: string): string {
  if (code === 'view' || code === 'simulations' || /(?:viewer|puzzle)$/.test(code)) return 'home'
  return /^(\d+)-/.exec(code)?.[1] ?? code
}

/** Gives the pages their place and opens the lobby, except where the page routes by itself. */
export async function startLobby(): Promise<void> {
  if (env.ROUTING) return
  swiper().setParent(document.querySelector('[data-kobrina-land]') ?? document.body)
  startKind = 'manager'
  await (await loadModule('mods/manager'))?.createManager()
  eventStatus('lobby', true)
}
