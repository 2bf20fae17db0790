/*
 * Keeps one registration per page and works out which of them the side panel serves. Registering,
 * removing and changing tabs all lead to serve(), which compares the panel's page with what was
 * served before and moves chat, tabs and hidden doubles to match. Tabs are on loan: those of one
 * page go back before another's are shown. Nothing here watches the panel, so serve() has to run
 * again when its page, place or visibility changes.
 */
import { log } from '../base/log'
import { addressee } from '../core/addressee'
import type { Page } from '../runtime/shell/page'
import { desc, type PanelFrame } from './frame'
import { type PageOptions, Registration } from './registration'

/**
 * Serves the page in front: its chat goes to the panel's, what both show is hidden on the page, and its little panels
 * become tabs here.
 */
export class Serving {
  private readonly registrations = new Map<Page, Registration>()
  private served: Registration | undefined
  /** Whose tabs are here now, and whose were here last. */
  private lent: Registration | undefined
  private lastLent: Registration | undefined

  constructor(
    private readonly panel: PanelFrame,
    private readonly beforeServing: () => void,
  ) {}

  of(page: Page | undefined): Registration | undefined {
    return page && this.registrations.get(page)
  }

  /** The page whose chat is shown for this one: a table that has no chat leaves it to the room. */
  chatPlaceOf(page: Page | undefined): Page | undefined {
    const own = this.of(page)
    if (!own || own.chat.recipient) return page
    // The room registered first stands in, as a Map keeps the order of insertion; without a room
    // the page stands for itself.
    return [...this.registrations.values()].find(({ chat }) => chat.kind === 'room')?.page ?? page
  }

  register(page: Page | undefined, options: PageOptions): Registration | undefined {
    if (!page) return undefined
    const former = this.registrations.get(page)
    if (former) {
      log(`rightpanel: duplicate register for page ${page.dataset.swipeid || page.className}`)
      former.unregister()
    }
    const registration = new Registration(page, this, options)
    this.registrations.set(page, registration)
    log(`rightpanel: register ${desc(page)}${page === this.panel.page ? ' (already active)' : ''}`)
    this.serve()
    return registration
  }

  isServing(page: Page | undefined): boolean {
    const registration = this.of(page)
    return this.panel.visible && registration !== undefined && registration === this.served
  }

  isCurrent(registration: Registration): boolean {
    return this.registrations.get(registration.page) === registration
  }

  /**
   * The entry is deleted by page, so a registration that was already replaced would take its
   * successor out; isCurrent() tells the two apart.
   */
  remove(registration: Registration): void {
    const { page } = registration
    log(`rightpanel: unregister ${desc(page)}${page === this.panel.page ? ' (page still active!)' : ''}`)
    this.registrations.delete(page)
    // With the entry gone, serve() finds nothing for this page and ends its service before the
    // tabs are placed home.
    this.serve()
    registration.placeTabsHome()
  }

  /** Lends the registration's tabs anew; the one that is open stays open. */
  tabsChanged(registration: Registration, removed?: () => void): void {
    if (registration === this.lent) {
      this.panel.tabs.takeBack(true)
      // lastLent stays set: by it lendTabs() knows that the same page's tabs are coming back.
      this.lent = undefined
    }
    removed?.()
    this.serve()
  }

  serve(): void {
    const { panel } = this
    const active = this.of(panel.page)
    this.pointChat(this.of(panel.place))
    this.beforeServing()
    const served = panel.visible ? active : undefined
    this.lendTabs(served?.tabs.length ? served : undefined)
    // Chat and tabs are brought up to date on every call; the steps below are for a change of
    // registration.
    if (served === this.served) return
    const former = this.served
    // Set before the callbacks run, so that isServing() called from them answers for the new
    // state.
    this.served = served
    if (former) {
      log(`rightpanel: stop serving ${desc(former.page)}`)
      former.unhideDoubles()
      former.onServe?.(false)
    }
    if (served) {
      log(`rightpanel: start serving ${desc(served.page)}`)
      served.hideDoubles()
      served.onServe?.(true)
    }
    // Without the false, toggle() would take undefined as no second argument and flip the class.
    panel.shell.holder.classList.toggle('ontable', served?.page.classList.contains('playarea') ?? false)
  }

  private pointChat(place: Registration | undefined): void {
    const { chat, fallbackChat } = this.panel
    if (!chat) return
    const { recipient, kind, icon, key, title, filter } = place?.chat?.recipient
      ? place.chat
      : { ...place?.chat, kind: undefined, ...fallbackChat }
    const attributes = { recipient, recipientkind: kind, recipienticon: icon, channel: key, title }
    // An empty value removes its attribute; otherwise that of the previous page would remain.
    for (const [name, value] of Object.entries(attributes)) {
      if (value) chat.setAttribute(`data-${name}`, value)
      else chat.removeAttribute(`data-${name}`)
    }
    chat.messageFilter = filter
    chat.checkLines?.()
    // A club's own room is for the club.
    const isForGroup = kind === 'room' && !recipient?.startsWith('team_')
    addressee.enter(recipient ? { recipient, kind, title } : undefined, isForGroup ? this.panel.usual : undefined)
  }

  private lendTabs(lendable: Registration | undefined): void {
    const { tabs } = this.panel
    if (this.lent && this.lent !== lendable) {
      const { page, tabs: lent } = this.lent
      log(`rightpanel: return ${lent.length} tab(s) of ${desc(page)} back to homes`)
      tabs.takeBack()
      this.lent = this.lastLent = undefined
    }
    if (!lendable || this.lent) return
    lendable.placeTabsHome()
    tabs.showTabs(lendable.tabs, lendable !== this.lastLent)
    this.lent = this.lastLent = lendable
    for (const { object } of lendable.tabs) {
      log(`rightpanel: take object=${desc(object)} -> ${desc(object.parentElement)}`)
    }
  }
}
