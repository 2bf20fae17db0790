import { env } from '../../base/env'
import { isUUID } from '../../base/identity'
import { log } from '../../base/log'
import { recordOf, textOf } from '../../gate/read'
import { isOwnUrl } from '../../runtime/actions/links'
import { openExternalLink } from '../../runtime/client-pages'
import { replaceLocation } from '../../runtime/history'
import { loadModule } from '../../runtime/modules/loader'
import type { Page } from '../../runtime/shell/page'
import type { PageSpec, Sheets } from './sheets'
import { type RouteParams, type RouteTable, readPath } from './table'

/** A page, or what opens one by itself. */
export type Route = PageSpec | ((params: RouteParams, sheets: Sheets) => unknown)

/** One of these makes a query the link to a deal. */
const DEAL_NAMES = ['n', 's', 'pbn']

/** Opens the page of a path. */
export class Router {
  private lastPath: string | undefined

  constructor(
    private readonly routes: RouteTable<Route>,
    private readonly sheets: Sheets,
  ) {
    sheets.stack.shell.holder.addEventListener('swipechange', ({ detail }) => this.pageChanged(detail.page))
  }

  navigate(address = location.pathname + location.search + location.hash, isFirst = false): void {
    const isFull = /^[a-z]+:\/\//i.test(address)
    const url = isFull && isOwnUrl(address)
    if (address === '-1') this.go(this.backPath(), false)
    else if (url) this.go(url.pathname + url.search + url.hash, isFirst)
    else if (isFull) openExternalLink(address)
    else this.go(address, isFirst)
  }

  private go(address: string, isFirst: boolean): void {
    const { name, path, params } = readPath(address.replace(env._rootPath, ''))
    log(`router: ${name}`)
    const query = new URLSearchParams(/\?([^#]*)/.exec(address)?.[1])
    // Published problems share their path with people.
    const uuid = /^p\/(.+)/.exec(name)?.[1]
    if (isUUID(uuid)) void this.solo(isFirst, path, uuid, { uuid })
    else if (DEAL_NAMES.some(key => query.has(key)))
      void this.solo(isFirst, `view?${query}`, 'viewer', Object.fromEntries(query))
    else if (name === 'view' || name === 'viewer') void this.solo(isFirst, path, 'viewer')
    else if (path !== this.lastPath) this.follow(name, path, params)
    else if (path && path !== this.sheets.current?.dataset.path) void this.solo(isFirst, path, path)
  }

  private follow(name: string, path: string, params: RouteParams): void {
    const found = this.routes.findRoute(name)
    const route = found ?? this.routes.findRoute('')
    if (!route) return
    const shown = found ? path : ''
    this.lastPath = shown
    if (typeof route.data === 'function') {
      replaceLocation(shown)
      route.data({ ...route.params, ...params }, this.sheets)
    } else this.sheets.open(route.data, shown)
  }

  private backPath(): string {
    const { current, last } = this.sheets
    return current?.dataset.backpath || last?.back || last?.header?.back || ''
  }

  /** Tables come to the front and leave it without the router: the address follows them. */
  private pageChanged(page: Page | undefined): void {
    if (!page) return
    const id = /^game_(\d+)$/.exec(textOf(recordOf(page.classGame).item) ?? '')?.[1]
    if (id && !this.lastPath?.startsWith(`g/${id}`)) page.dataset.path = `g/${id}`
    const { path } = page.dataset
    if (path === undefined) return
    this.lastPath = path
    replaceLocation(path)
  }

  private async solo(onload: boolean, path: string, place: string, deal?: object): Promise<void> {
    const solo = await loadModule('mods/solo')
    if (deal) solo?.soloForce({ ...deal, id: place, location: path })
    const table = solo?.soloFind(place) ?? (place === 'viewer' ? solo?.soloGo({ onload }) : undefined)
    const game = await table?.whenReady
    if (!game) return void (this.sheets.current || this.navigate('/play'))
    this.lastPath = path
    this.sheets.open({ sheet: game.holder, nobg: true, header: { back: '', title: '{Analysis}' } }, path)
  }
}
