/*
 * Keeps the layout as classes on one holder element: compute feeds the screen, the user and the
 * preferences to modeOf and sets or clears a class for each name in the answer; the getters read
 * those classes back. Media queries, session events, swipes and timers all lead to compute, either
 * through checkWide, which sends its event regardless, or through recheck, which sends it only
 * after a change. The tab bar and collapsing come later, once isTestAudience has answered; until
 * then the layout does without them.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { coreParams } from '../../base/params'
import { media } from '../../base/read-env'
import { stored } from '../../base/storage'
import { isTestAudience } from '../../base/test-audience'
import { isGuest } from '../../gate/session'
import { setLabel } from '../../lang/phrases'
import { icon } from '../icons'
import { afterTyping } from './after-typing'
import { modeOf } from './mode'
import type { Page } from './page'
import type { Sheets } from './sheets'
import { isGamesSiteGuest, Tabbar, type TabName } from './tabbar'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1": the user has put the side panel away. */
    rpcollapsed: string
  }
}
declare global {
  interface HTMLElementEventMap {
    widechange: Event
    tabbar: Event
  }
}

/**
 * The outermost element of the screen: pages, side panel, and a tab bar on phones. It chooses the layout from the
 * screen's shape and the user, shows it as classes, and tells of changes with "widechange".
 */
export class Shell {
  readonly holder = document.createElement('div')
  /**
   * The panel is wanted only while this is empty: with two reasons inside, taking one out leaves
   * size 1 and the panel stays off.
   */
  private readonly offReasons = new Set<string>()
  private readonly tabs: Tabbar
  private panelButton: HTMLElement | undefined
  private preferCollapsed = stored.get('rpcollapsed') === '1'
  private collapseEnabled = false
  /**
   * Lets the first compute through even while somebody types, since the holder has no layout
   * classes before it.
   */
  private computed = false
  private readonly mustWait = afterTyping(() => this.checkWide())
  private tabbarAsked = false

  constructor(
    pages: HTMLElement | undefined,
    private readonly stack: Sheets,
  ) {
    this.holder.className = 'appshell'
    this.tabs = new Tabbar(() => this.stack)
    if (pages) this.setPages(pages)
    this.checkWide()
    media('mediaRightPanel').addEventListener('change', () => this.checkWide())
    media('mediaPortrait').addEventListener('change', () => this.checkWide())
    // Some phones tell their final shape only after a while.
    for (const ms of [3000, 10_000]) setTimeout(() => this.recheck(), ms)
    this.holder.addEventListener('swipechange', event => {
      this.recheck()
      this.tabs.pageChanged(event.detail.page)
    })
    this.enableTabbar()
    void this.enableCollapse()
    // Both steps depend on isGuest: the mode takes it as input, and the tabs hide or disable
    // buttons by it.
    Bus.on(['loggedin', 'loggedout', 'sessionchanged'], () => {
      this.checkWide()
      this.tabs.refresh()
    })
  }

  get tabbar(): HTMLElement | undefined {
    return this.tabs.element
  }

  get wide(): boolean {
    return this.has('wide')
  }

  get tabbed(): boolean {
    return this.has('tabbed')
  }

  get panelover(): boolean {
    return this.has('panelover')
  }

  get collapsed(): boolean {
    return this.has('panelcollapsed')
  }

  setParent(element: Element): void {
    element.append(this.holder)
  }

  setPages(pages: HTMLElement): void {
    this.holder.append(pages)
    this.tabs.observe(pages)
  }

  /** Registers the page behind a tab. */
  setTabPage(name: TabName, page: Page): void {
    this.tabs.setPage(name, page)
  }

  /** Presses a tab; false when there are no tabs, or none that leads anywhere. */
  goto(name: TabName): boolean {
    if (!this.tabbed || !this.tabs.pageOf(name)?.isConnected) return false
    this.tabs.press(name)
    return true
  }

  enableTabbar(): void {
    if (this.tabbarAsked) return
    // Set before the answer comes, so that a second call in the meantime builds no second bar.
    this.tabbarAsked = true
    void isTestAudience(30).then(wanted => {
      if (!wanted) return
      this.holder.append(this.tabs.build())
      this.tell('tabbar')
      // The element behind hasTabbar exists only since build, so the layout must be computed anew.
      this.checkWide()
    })
  }

  /** Opens or closes the panel over the pages, where it is shown so. */
  togglePanel(force?: boolean): void {
    if (!this.has('panelable')) return
    // Without force the class flips; with it the class is set as told. Listeners hear widechange
    // even if nothing changed.
    this.holder.classList.toggle('panelover', force)
    this.tell('widechange')
  }

  setCollapsed(collapsed: boolean): void {
    if (collapsed === this.preferCollapsed) return
    this.preferCollapsed = collapsed
    if (collapsed) stored.set('rpcollapsed', '1')
    else stored.remove('rpcollapsed')
    log(`shell: right panel ${collapsed ? 'collapsed' : 'restored'}`)
    // The user asked for this, so it does not wait for a pause in typing, as a plain recheck
    // would.
    this.recheck(true)
  }

  /** A page that needs the whole width switches the panel off for a reason, and on again. */
  setPanelOff(reason: string, off: boolean): void {
    if (this.offReasons.has(reason) === off) return
    if (off) this.offReasons.add(reason)
    else this.offReasons.delete(reason)
    this.checkWide()
  }

  /** Computes the layout and tells everybody to look again. */
  checkWide(): void {
    this.compute()
    this.tell('widechange')
  }

  /** The same, telling only of a change. */
  private recheck(isAsked = false): void {
    if (this.compute(isAsked)) this.tell('widechange')
  }

  /** While somebody types, the layout changes only when they have asked for it. */
  private compute(isAsked = false): boolean {
    // The old classes stay, and false keeps recheck silent; checkWide still sends its event.
    if (this.computed && !isAsked && this.mustWait()) return false
    this.computed = true
    const before = this.holder.className
    const mode = modeOf({
      panelWanted: Boolean(coreParams().useRightPanel) && !isGamesSiteGuest() && this.offReasons.size === 0,
      panelFits: media('mediaRightPanel').matches,
      collapsed: this.collapseEnabled && this.preferCollapsed,
      portrait: media('mediaPortrait').matches,
      hasTabbar: this.tabbar !== undefined,
      guest: isGuest(),
      tester: env.TESTER,
    })
    for (const [name, on] of Object.entries(mode)) this.holder.classList.toggle(name, on)
    // The button is made at the first need and then kept, so its pointerdown listener is added
    // once. Where the mode is not panelable, an open panel loses its class here and so closes.
    if (mode.panelable) this.panelButton ??= this.makePanelButton()
    else this.holder.classList.remove('panelover')
    return this.holder.className !== before
  }

  private makePanelButton(): HTMLElement {
    const button = document.createElement('button')
    button.id = 'panelbutton'
    button.type = 'button'
    button.className = 'control grayhover'
    setLabel(button, '{Sidepanel}', 'aria-label')
    button.innerHTML = icon('menu').html
    button.onclick = () => this.togglePanel()
    this.holder.append(button)
    // Capturing on the holder comes before handlers inside the pages, so closeOnPressOutside can
    // keep the press from them.
    this.holder.addEventListener('pointerdown', event => this.closeOnPressOutside(event), { capture: true })
    return button
  }

  private closeOnPressOutside(event: PointerEvent): void {
    const target = event.target as Element
    // A press on the button must pass: closing here would let the click that follows open the
    // panel again.
    if (!this.panelover || target.closest('#rightpanel, #panelbutton, .dropdown')) return
    event.stopPropagation()
    event.preventDefault()
    this.togglePanel(false)
  }

  private async enableCollapse(): Promise<void> {
    // False until the answer is there, so a stored wish to collapse takes effect at the recheck
    // below at the earliest.
    this.collapseEnabled = await isTestAudience()
    this.recheck()
    document.addEventListener('keydown', event => this.collapseByKey(event), { capture: true })
  }

  private collapseByKey(event: KeyboardEvent): void {
    if (!this.collapseEnabled || !coreParams().useRightPanel || !media('mediaRightPanel').matches) return
    const withControl = (event.ctrlKey || event.metaKey) && !event.altKey && !event.shiftKey
    // With Caps Lock on, the key arrives as "B", hence toLowerCase.
    if (withControl && event.key.toLowerCase() === 'b') {
      event.preventDefault()
      event.stopPropagation()
      this.setCollapsed(!this.preferCollapsed)
    } else if (event.key === 'Escape' && this.preferCollapsed && !this.panelover) {
      // Escape belongs first to an open dialog or dropdown, and only brings the panel back, never
      // puts it away.
      if (!document.querySelector('dialog[open], .dropdown:popover-open')) this.setCollapsed(false)
    }
  }

  private has(name: string): boolean {
    return this.holder.classList.contains(name)
  }

  private tell(type: 'widechange' | 'tabbar'): void {
    this.holder.dispatchEvent(new Event(type, { bubbles: true }))
  }
}
