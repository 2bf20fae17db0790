import { log } from '../base/log'
import type { Page } from '../runtime/shell/page'
import { moveNode } from '../runtime/tabs/move-node'
import { type ChatLine, desc } from './frame'

/** The chat that belongs to a page. */
export interface PageChat {
  /** The record of its messages: "game_31.chat". */
  key?: string | undefined
  /** To whom lines go while the page is in front, and what kind that is: "table", "room"; "none" where nobody else is. */
  recipient?: string | undefined
  kind?: string | undefined
  title?: string | undefined
  /** Address of the recipient's picture. */
  icon?: string | undefined
  filter?: ((line: ChatLine) => boolean) | undefined
}

export interface PageOptions {
  chat?: PageChat | undefined
  /** What the page hides while the panel shows the same. */
  hide?: HTMLElement | readonly HTMLElement[] | undefined
  /** Told when the panel begins to serve the page, and when it ends. */
  onServe?: ((on: boolean) => void) | undefined
}

/** A small panel of the page that the side panel shows as a tab. */
export interface PageTab {
  object: HTMLElement
  icon?: unknown
  caption?: string | undefined
}

interface LentTab extends PageTab {
  home: Element | null
  iconHome: Element | null
}

/** What a registration asks of the panel. */
export interface Registrar {
  isCurrent(registration: Registration): boolean
  serve(): void
  tabsChanged(registration: Registration, removed?: () => void): void
  remove(registration: Registration): void
}

/** A page that the panel serves while it is in front. The page keeps it, and tells through it what changes. */
export class Registration {
  readonly tabs: LentTab[] = []
  readonly hide: readonly HTMLElement[]
  readonly onServe: ((on: boolean) => void) | undefined
  chat: PageChat
  private hiddenDisplays: Map<HTMLElement, string> | undefined

  constructor(
    readonly page: Page,
    private readonly registrar: Registrar,
    { chat = {}, hide = [], onServe }: PageOptions = {},
  ) {
    this.chat = chat
    this.hide = hide instanceof HTMLElement ? [hide] : hide
    this.onServe = onServe
  }

  addTab(tab: PageTab): void {
    const { object, icon } = tab
    if (!(object instanceof HTMLElement)) {
      log('rightpanel: addTab needs { object } element')
      return
    }
    if (this.tabs.some(each => each.object === object)) return
    const iconHome = icon instanceof Element ? icon.parentElement : null
    const iconText = icon instanceof Element ? ` icon=${desc(icon)} iconHome=${desc(iconHome)}` : ''
    log(`rightpanel: addTab object=${desc(object)} home=${desc(object.parentElement)}${iconText}`)
    this.tabs.push({ ...tab, home: object.parentElement, iconHome })
    this.registrar.tabsChanged(this)
  }

  removeTab(object: HTMLElement): void {
    const at = this.tabs.findIndex(tab => tab.object === object)
    const [removed] = at < 0 ? [] : this.tabs.splice(at, 1)
    if (removed) this.registrar.tabsChanged(this, () => placeHome(removed))
  }

  setChat(chat: PageChat): void {
    this.chat = chat
    if (this.registrar.isCurrent(this)) this.registrar.serve()
  }

  unregister(): void {
    if (this.registrar.isCurrent(this)) this.registrar.remove(this)
  }

  placeTabsHome(): void {
    for (const tab of this.tabs) placeHome(tab)
  }

  hideDoubles(): void {
    if (this.hiddenDisplays) return
    this.hiddenDisplays = new Map(this.hide.map(element => [element, element.style.display]))
    for (const [element, display] of this.hiddenDisplays) {
      log(`rightpanel: hide ${desc(element)} (display was '${display}')`)
      element.style.display = 'none'
    }
  }

  unhideDoubles(): void {
    for (const [element, display] of this.hiddenDisplays ?? []) {
      log(`rightpanel: unhide ${desc(element)} (display back to '${display}')`)
      element.style.display = display
    }
    this.hiddenDisplays = undefined
  }
}

/** Puts a tab's parts back under the parents they had when the page offered them. */
function placeHome({ object, icon, home, iconHome }: LentTab): void {
  place(object, home, 'object')
  if (icon instanceof Element) place(icon, iconHome, 'icon')
}

function place(element: Element, home: Element | null, name: string): void {
  const { parentElement } = element
  if (parentElement === home) return
  const way = home ? `-> ${desc(home)}` : '-> (remove)'
  log(`rightpanel: placeHome ${name}=${desc(element)} ${way} (was in ${desc(parentElement)})`)
  if (home) moveNode(home, element)
  else element.remove()
}
