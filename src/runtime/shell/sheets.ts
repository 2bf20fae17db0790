import { Bus } from '../../base/bus'
import { sleep, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { leavePlace } from '../../base/place'
import { wakeLock } from '../wake-lock'
import { changeByItself } from './by-itself'
import type { Page, SwipeChange, TableOnPage } from './page'
import { Shell } from './shell'

declare module '../../base/bus' {
  interface BusEvents {
    /** Brings a page to the front, given itself or by its swipe id. */
    swipeto: Page | string
    /** Brings a table to the front; without one, where the edition is at home. */
    bobup: { p?: { holder: Page } | 'room' | '' | undefined; reason?: string }
  }
}

const REMOVAL_PAUSE = 1000

/** The element that holds the pages leads back to its stack, so that whoever holds a page can reach it. */
export interface PagesElement extends HTMLElement {
  swiper: Sheets
}

const idOf = (page: Element | null | undefined) => (page instanceof HTMLElement ? page.dataset.swipeid : undefined)

/** The client's full-screen pages, of which exactly one is in front. */
export class Sheets {
  readonly holder: PagesElement
  readonly shell: Shell
  current: Page | undefined
  /** The page in front wants no advertising. */
  noad = false
  /** Between leaving a place and showing the next one, a removed page hands the front to nobody. */
  freezed = false
  /** The table in front; its page's own hook keeps it. */
  currentGame: TableOnPage | undefined
  /** Shows where the edition is at home. A table that has gone by itself leaves its user there. */
  home: () => void = () => {}
  private before: Page | undefined
  private after: Page | undefined
  /** Where the keyboard was on pages that are not in front: it goes on from there when they come back. */
  private readonly focused = new WeakMap<Page, HTMLElement | null>()

  constructor() {
    this.holder = Object.assign(document.createElement('div'), { swiper: this })
    this.holder.className = 'swipeholder'
    this.holder.role = 'main'
    this.shell = new Shell(this.holder, this)
    Bus.on('swipeto', page => this.act(page))
    Bus.on('bobup', ({ p, reason = '' }) => {
      log(`bobUP ${reason}`)
      if (typeof p === 'object') this.act(p.holder)
      else this.home()
    })
    document.addEventListener('visibilitychange', () => this.checkWakeLock())
  }

  find(id: string): Page | undefined {
    return this.holder.querySelector<Page>(`[data-swipeid="${CSS.escape(id)}"]`) ?? undefined
  }

  setParent(element: Element): void {
    this.shell.setParent(element)
  }

  /** Without the menus, which stand among the pages. */
  allPages(): Page[] {
    return [...this.holder.children].filter(child => child.classList.contains('swipe_page')) as Page[]
  }

  /** Brings the page after the current one to the front, the first one after the last. */
  next(): void {
    if (!this.current) return
    const pages = this.allPages()
    this.act(pages[pages.indexOf(this.current) + 1] ?? pages[0])
  }

  /** Brings a page to the front, where the user has gone. */
  act(wanted: Page | string | undefined): void {
    const page = typeof wanted === 'string' ? this.find(wanted) : wanted
    if (page && this.current && page !== this.current) leavePlace()
    this.replace(page)
  }

  /** The same when what stood in front has gone: the user did not leave it, and what they have asked for still counts. */
  replace(page: Page | undefined): void {
    if (!page) return
    this.freezed = false
    const prev = this.current
    if (page === prev) return
    const bring = () => this.bring(page, prev)
    if (prev && !prev.isConnected && !prev.gameObject?.isLeft) changeByItself(this, bring, systemClock)
    else bring()
  }

  private bring(page: Page, prev: Page | undefined): void {
    log(`sheet: activate page: ${idOf(page)}`)
    if (page.parentElement !== this.holder) this.addSheet(page)
    if (prev) {
      this.focused.set(prev, prev.querySelector<HTMLElement>(':focus-visible'))
      delete prev.dataset.swipetop
      prev.onSwiperChange?.(false, this)
    }
    this.current = page
    page.dataset.swipetop = 'true'
    // Whoever came by the keyboard goes on in the new page.
    const focus = this.focused.get(page) ?? (prev && this.focused.get(prev) && page)
    focus?.focus({ preventScroll: true })
    page.onSwiperChange?.(true, this)
    const detail: SwipeChange = { page, prev }
    this.shell.holder.dispatchEvent(new CustomEvent('swipechange', { detail, bubbles: true }))
    this.detectSidePages()
    this.noad = Boolean(page.dataset.noad)
    this.checkWakeLock()
  }

  /** The page in front makes room for its neighbour. */
  close(page: Page | undefined): void {
    if (!page) return
    if (page === this.current) this.replace(this.neighbour())
    else log(`sheet: close(${idOf(page)}) ignored — not current (current=${idOf(this.current)})`)
  }

  addSheet(page: Page): void {
    log(`sheet: adding sheet ${idOf(page)}`)
    page.classList.add('swipe_page')
    page.tabIndex = -1
    this.holder.append(page)
  }

  /** Adds a page; the first one comes to the front unless it shall stay in the background. */
  addPage(page: Page, background = false): void {
    this.addSheet(page)
    if (!this.current && !background) this.replace(page)
    this.detectSidePages()
  }

  /** Adds a page without bringing it to the front, unless it stands there already. */
  keepBehind(page: Page): void {
    if (page.parentElement !== this.holder) this.addPage(page, true)
  }

  async removePage(page: Page): Promise<void> {
    if (page.parentElement !== this.holder) return
    page.remove()
    if (this.freezed) await sleep(REMOVAL_PAUSE)
    if (page === this.current) this.replace(this.neighbour())
    this.detectSidePages()
  }

  beforeRelocate(): void {
    this.freezed = true
  }

  detectSidePages(): void {
    if (!this.current) return
    const pages = this.allPages()
    const at = pages.indexOf(this.current)
    this.before = pages[at - 1]
    this.after = at < 0 ? undefined : pages[at + 1]
  }

  /**
   * Who follows the page in front: a place beside it, unless that has gone too. The pages of tabs are no places, and nobody
   * leaves a table for the one of a former round.
   */
  private neighbour(): Page | undefined {
    const places = this.allPages().filter(page => page !== this.current && !page.classList.contains('mobilepage'))
    const alive = places.filter(page => !page.gameObject?.isOver)
    const pages = alive.length > 0 ? alive : places
    return [this.before, this.after].find(page => page && pages.includes(page)) ?? pages[0]
  }

  private checkWakeLock(): void {
    void (this.currentGame && !document.hidden ? wakeLock.request() : wakeLock.release())
  }
}
