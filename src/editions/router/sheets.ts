import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { Markup } from '../../base/markup'
import { coreParams } from '../../base/params'
import type { Scope } from '../../base/scope'
import { setBack } from '../../core/places/back'
import { recordOf, textOf } from '../../gate/read'
import { localizePlain, setContent, setPageMarkup } from '../../lang/phrases'
import { makeHeader } from '../../lobby/header/header'
import { makeOwnThings } from '../../lobby/manager/own-things'
import { replaceLocation } from '../../runtime/history'
import { construct } from '../../runtime/kit/elements'
import { isStoredId } from '../../runtime/pictures/addresses'
import { isMyTable, type Page } from '../../runtime/shell/page'
import type { Sheets as Stack } from '../../runtime/shell/sheets'

export interface PageSpec {
  sheet?: Page
  /** The swipe id of a page that stands already. */
  sheetid?: string
  /** What a new page holds; a text is the markup of the page around the client. */
  body?: Markup | string
  id?: string
  header?: { back?: string; title?: string; picture?: string; [name: string]: string | undefined }
  bg?: string
  nobg?: boolean
  back?: string
  /** The number of the room whose tables the page lists. */
  room?: number
  /** The page has come to the front, and may say more in the header. */
  shown?(page: Page): void
}

/** What the routes of the page around the client open their pages with: the stack, and what the router can do with it. */
export type PageStack = Stack & Pick<Sheets, 'header' | 'newSheet' | 'setTitle' | 'open'> & { checkCurrent(): void }

/**
 * The pages of the routing edition under their common header. The stack itself is the client's one: tables bring
 * themselves to the front there, in whatever edition.
 */
export class Sheets {
  readonly header = makeHeader()
  readonly stack: PageStack
  /** What the page that was opened last was made from. */
  last: PageSpec | undefined
  /** The path that was opened last: asking for it again opens nothing. */
  lastPath: string | undefined
  private readonly specs = new WeakMap<Page, PageSpec>()
  private readonly background = construct('.sheetbg')
  private readonly own = construct('.ownthings')

  constructor(stack: Stack) {
    this.stack = Object.assign(stack, {
      header: this.header,
      newSheet: (body: Markup | string) => this.newSheet(body),
      setTitle: (title?: string) => this.setTitle(title),
      open: (spec: PageSpec, path?: string) => this.open(spec, path),
      checkCurrent: () => stack.current ?? stack.act(stack.allPages()[0]),
    })
    const { holder } = stack.shell
    holder.classList.add('routing')
    holder.prepend(this.header, this.own, this.background)
    const { moves, games, shortcuts } = makeOwnThings(stack, this.own, game => stack.act(game.holder))
    this.header.append(moves.element)
    this.own.append(games, shortcuts)
    this.header.hidden = true
    Bus.on('settitle', given => given && this.showTitle(textOf(recordOf(given).title ?? given)))
    holder.addEventListener('swipechange', ({ detail: { page } }) => {
      // A table has a top row of its own.
      this.header.hidden = !page || page.dataset.noheader !== undefined || page.classGame !== undefined
      // A table that closes hands the front to its neighbour, without the router.
      const spec = page && this.specs.get(page)
      if (spec) this.dress(page, spec)
    })
  }

  get current(): Page | undefined {
    return this.stack.current
  }

  /** The stack for a route that was asked for `from` a place: a page that comes late takes nobody back who has gone on. */
  stackFor(from: Scope): PageStack {
    const { stack } = this
    // From then on its own buttons may lead anywhere.
    let hasCome = false
    const isWanted = () => hasCome || !from.ended
    const bring = (go: () => void) => {
      hasCome = isWanted()
      if (hasCome) go()
    }
    const own = {
      open: (spec: PageSpec, path?: string) => bring(() => this.open(spec, path)),
      act: (page: Page | string | undefined) => bring(() => stack.act(page)),
      setTitle: (title?: string) => isWanted() && this.setTitle(title),
    }
    return new Proxy(stack, { get: (all, name) => Reflect.get(name in own ? own : all, name) })
  }

  newSheet(body: Markup | string, id?: string): Page {
    const page = construct('.sheet_page')
    if (id !== undefined) page.dataset.swipeid = id
    if (body instanceof Markup) setContent(page, body)
    else setPageMarkup(page, body)
    this.stack.addSheet(page)
    return page
  }

  setTitle(title = ''): void {
    this.header.dataset.title = title
    this.showTitle(title)
  }

  open(spec: PageSpec, path?: string): void {
    const id = spec.id ?? path
    // A page is made once: whoever comes back finds it as it was left.
    const known = spec.sheet ?? this.stack.find(spec.sheetid ?? id ?? '')
    const page = known ?? (spec.body === undefined ? undefined : this.newSheet(spec.body, id))
    if (!page) return
    delete page.dataset.backpath
    this.specs.set(page, spec)
    if (path !== undefined) page.dataset.path = path
    const left = this.current
    if (page === left) this.dress(page, spec)
    else {
      this.stack.act(page)
      // Whoever goes on from a table that they only watch has done with it.
      if (left?.classGame && !isMyTable(left) && !recordOf(left.classGame).solo) left.onRelocate?.()
    }
    if (path !== undefined) this.showPath(path)
  }

  showPath(path: string): void {
    this.lastPath = path
    replaceLocation(path)
  }

  private dress(page: Page, spec: PageSpec): void {
    this.last = spec
    this.showBackground(spec)
    Bus.fire('roomviewed', `room_${spec.room ?? 'none'}`)
    // A table has its own title and back step; the latter must not outlive its time in front.
    if (page.classGame) return
    setBack()
    if (spec.header) this.showHeader(spec.header)
    spec.shown?.(page)
  }

  private showHeader(data: NonNullable<PageSpec['header']>): void {
    const { header } = this
    for (const name of Object.keys(header.dataset)) if (!(name in data)) delete header.dataset[name]
    Object.assign(header.dataset, data)
    header.def = undefined
    Bus.fireNamed('settitle', undefined)
    this.showTitle(data.title)
  }

  private showTitle(title = ''): void {
    const site = coreParams().siteName ?? 'Ozvena'
    const own = localizePlain(title).replace(/[{}]/g, '')
    document.title = own && own !== site ? `${own} — ${site}` : site
  }

  private showBackground({ bg, nobg, header }: PageSpec): void {
    const { background } = this
    const picture = header?.picture ?? ''
    background.hidden = Boolean(nobg) || !(bg || picture)
    if (background.hidden) return
    const [kind, address] = bg
      ? ['landing', bg]
      : isStoredId(picture)
        ? ['photo', `${env.MAGICSTORAGE}/images/origin/${picture}`]
        : ['icon', `${env.IMGPATH}/icons/hires/${picture}`]
    background.style.backgroundImage = `url(${JSON.stringify(address)})`
    background.style.filter = `var( --hallbg-${kind} )`
  }
}
