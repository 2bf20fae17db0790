import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { isUUID } from '../../base/identity'
import { log, reportFailure } from '../../base/log'
import { markup } from '../../base/markup'
import { leavePlace, place } from '../../base/place'
import { showLinked, startsWithTable } from '../../core/start/runner'
import { recordOf, textOf } from '../../gate/read'
import { isOwnUrl } from '../../runtime/actions/links'
import { openExternalLink } from '../../runtime/client-pages'
import { loadModule } from '../../runtime/modules/loader'
import type { Page } from '../../runtime/shell/page'
import { isWebAddress } from '../links/read'
import type { PageSpec, PageStack, Sheets } from './sheets'
import { type RouteParams, type RouteTable, readPath } from './table'

type RouteFunction = (params: RouteParams, stack: PageStack) => unknown
/** A page, or what opens one by itself. */
export type Route = PageSpec | RouteFunction

/** One of these makes a query the link to a deal. */
const DEAL_NAMES = ['n', 's', 'pbn']

/** Opens the page of a path. */
export class Router {
  constructor(
    private readonly routes: RouteTable<Route>,
    private readonly sheets: Sheets,
  ) {
    sheets.stack.shell.holder.addEventListener('swipechange', ({ detail }) => this.pageChanged(detail.page))
    // A table of one's own may get another deal.
    Bus.on('placechanged', () => this.pageChanged(this.sheets.current))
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
    const search = /\?([^#]*)/.exec(address)?.[1] ?? ''
    // Another page's address, which the start opens, has names of its own.
    const query = new URLSearchParams(isWebAddress(search) ? '' : search)
    // Published problems share their path with people.
    const uuid = /^p\/(.+)/.exec(name)?.[1]
    // These have no page of their own here. The start opens its own.
    const isLinked = (name === 'simulations' || query.has('q')) && path !== this.sheets.lastPath
    if (isLinked && !isFirst) showLinked(new URL(address, location.href))
    else if (isUUID(uuid)) this.solo(isFirst, path, uuid, { uuid })
    else if (DEAL_NAMES.some(key => query.has(key)))
      this.solo(isFirst, `view?${query}`, 'viewer', Object.fromEntries(query))
    else if (name === 'view' || name === 'viewer') {
      const start = Object.fromEntries(query)
      this.solo(isFirst, path, start.id ?? 'viewer', undefined, start)
    } else if (path !== this.sheets.lastPath) this.follow(name, path, params)
    // What is on its way still needs the user's stay here.
    else if (path && path !== this.sheets.current?.dataset.path) void this.openSolo(isFirst, path, path)
  }

  private follow(name: string, path: string, params: RouteParams): void {
    const found = this.routes.findRoute(name)
    const route = found ?? this.routes.findRoute('')
    if (!route) return
    this.leave()
    const shown = found ? path : ''
    if (typeof route.data === 'function') {
      this.sheets.showPath(shown)
      void this.run(route.data, { ...route.params, ...params }, name)
    } else this.sheets.open(route.data, shown)
  }

  /** What comes next may come late: from now on nothing that was asked for before takes its place. */
  private leave(): void {
    if (!this.sheets.current) return
    leavePlace()
    this.sheets.lastPath = undefined
  }

  private async run(open: RouteFunction, params: RouteParams, name: string): Promise<void> {
    const from = place()
    try {
      await open(params, this.sheets.stackFor(from))
    } catch (failure) {
      reportFailure(failure, `route ${name}`)
      // The next press tries again.
      if (!from.ended) this.sheets.lastPath = undefined
    }
    // Whoever begins with a page that does not open is not left before an empty one.
    if (name !== 'play') this.sheets.stack.home()
  }

  private backPath(): string {
    const { current, last } = this.sheets
    return current?.dataset.backpath || last?.back || last?.header?.back || ''
  }

  /** Tables come to the front and leave it without the router: the address follows them. */
  private pageChanged(page: Page | undefined): void {
    if (!page) return
    const { sheets } = this
    const own = pathOfTable(page)
    const solo = pathOfSolo(page)
    // The path that led to the table may say more: "g/5#kibi=free".
    if (own)
      page.dataset.path = sheets.lastPath?.split(/[?#]/)[0] === own ? sheets.lastPath : (page.dataset.path ?? own)
    else if (solo) page.dataset.path = solo
    const { path } = page.dataset
    if (path === undefined) sheets.lastPath = undefined
    else sheets.showPath(path)
  }

  private solo(isFirst: boolean, ...table: [path: string, place: string, deal?: object, start?: object]): void {
    this.leave()
    const opened = this.openSolo(isFirst, ...table)
    if (isFirst) startsWithTable(opened)
  }

  /** Opens a deal, or the table at a place; `start` says how to open one that is not there yet. */
  private async openSolo(onload: boolean, path: string, id: string, deal?: object, start?: object): Promise<void> {
    const from = onload ? undefined : place()
    const solo = await loadModule('mods/solo')
    if (deal) solo?.soloForce({ ...deal, id, location: path }, from)
    const table = solo?.soloFind(id) ?? (start && solo?.soloGo({ ...start, id, onload }, from))
    const game = await table?.whenReady
    // The table that has come forward has ended the stay itself.
    if (from?.ended && this.sheets.current !== game?.holder) return
    const missed = table?.sources.missed
    if (game) this.sheets.open({ sheet: game.holder, nobg: true, header: { back: '', title: '{Analysis}' } }, path)
    else if (missed === 'lost')
      this.sheets.open(
        lostPage(() => this.go(path, false)),
        path,
      )
    // It may be somebody's card.
    else if (missed) this.follow(path, path, {})
    else if (!this.sheets.current) this.navigate('/play')
  }
}

/** Keeps the address, so that a reload tries again too. */
const lostPage = (tryAgain: () => void): PageSpec => ({
  id: 'lost',
  header: { title: '{Analysis}', back: '/play' },
  body: markup`<div class="routepage"><p class="soft">{Couldnotload} <button type="button">{Tryagain}</button></p></div>`,
  shown: page => Object.assign(page.querySelector('button')!, { onclick: tryAgain }),
})

function pathOfTable({ dataset }: Page): string | undefined {
  const id = /^game_(\d+)$/.exec(dataset.swipeid ?? '')?.[1]
  return id && `g/${id}`
}

/** The path that opens a table of one's own with the same deal: that of its link, or where the device keeps it. */
function pathOfSolo({ classGame }: Page): string | undefined {
  const place = textOf(recordOf(recordOf(classGame).solo).location)
  return place === '?view&onload=1' ? 'viewer' : place?.replace(/^\?view&/, 'view?')
}
