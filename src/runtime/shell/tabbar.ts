import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { isGuest } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { icon } from '../icons'
import { chooseTable } from './mode'
import { isCalling, isMyTable, type Page, type TableOnPage } from './page'
import type { Sheets } from './sheets'

declare module '../../base/bus' {
  interface BusEvents {
    /** How many messages are unread in all chats. */
    allunread: number
    /** Leads to a location; the empty text is home. */
    golocation: string
    /** A table calls the user to something new. */
    wantsaction: TableOnPage
    /** A table waits for the user no longer: for pages around the client. */
    actiondrops: unknown
    /** The service has told everything that happened at once: which tables wait for the user may be different now. */
    afterfromserver: unknown
    /** The roles at a table are set. */
    gameroles: TableOnPage
  }
}

const TABS = {
  game: { label: '{Game}', picture: 'cards' },
  room: { label: '{Room}', picture: 'rooms' },
  people: { label: '{Friends}', picture: 'users' },
  chat: { label: '{Chat}', picture: 'chat' },
} as const
export type TabName = keyof typeof TABS
const NAMES = Object.keys(TABS) as TabName[]

/** A guest of the games site has neither panel nor chat. */
export const isGamesSiteGuest = (): boolean => env.VIZIDOVOVADI && isGuest()

/** Friends and messages share one page of the lobby, save in the bridge edition. */
const peopleIsMessages = () => !env.OZVENA
const onMessages = () => /^\/messages(\/|$)/.test(location.pathname)

/** The tab bar of phones: the table, the room, friends and chat under the thumb. */
export class Tabbar {
  element: HTMLElement | undefined
  private readonly pages = new Map<TabName, Page>()
  private readonly buttons = new Map<TabName, HTMLButtonElement>()
  private active: TabName | undefined
  private current: Page | undefined
  private lastRoom: Page | undefined
  private lastGame: Page | undefined
  private holder: HTMLElement | undefined
  private readonly countGames = () => this.showGameBadge()

  constructor(private readonly stack: () => Sheets) {}

  /** Follows the pages that come and go. */
  observe(holder: HTMLElement): void {
    this.holder = holder
    new MutationObserver(() => Bus.delay(this.countGames)).observe(holder, { childList: true })
  }

  build(): HTMLElement {
    const bar = document.createElement('nav')
    bar.id = 'mobiletabbar'
    bar.className = 'hidewhenkeyboard'
    for (const name of NAMES) {
      const button = document.createElement('button')
      button.type = 'button'
      button.className = 'control grayhover'
      button.dataset.goto = name
      button.dataset.help = `tabbar.${name}`
      button.innerHTML = icon(TABS[name].picture).html
      const label = document.createElement('span')
      setContent(label, TABS[name].label)
      button.append(label)
      button.onclick = () => this.press(name)
      this.buttons.set(name, button)
      bar.append(button)
    }
    this.element = bar
    if (peopleIsMessages()) {
      Bus.on('allunread', count => this.setBadge('people', count))
      Bus.on(['golocation', 'settitle'], () => setTimeout(() => this.followLocation()))
      addEventListener('popstate', () => this.followLocation())
    }
    Bus.on(['afterfromserver', 'gameroles'], () => Bus.delay(this.countGames))
    this.refresh()
    this.showGameBadge()
    return bar
  }

  setPage(name: TabName, page: Page): void {
    this.pages.set(name, page)
    this.refresh()
  }

  /** The page behind a tab; for the room and the game the one last seen. */
  pageOf(name: TabName): Page | undefined {
    if (name === 'game') return this.lastGame
    // Whoever began at a table has seen no room yet.
    return name === 'room' ? (this.lastRoom ?? this.stack().find('room')) : this.pages.get(name)
  }

  press(name: TabName): void {
    if (peopleIsMessages() && (name === 'people' || (name === 'room' && onMessages()))) {
      log(`shell: tabbar -> ${name} (${name === 'people' ? '/messages' : 'home'})`)
      Bus.fire('golocation', name === 'people' ? 'messages' : '')
      return
    }
    const target = name === 'game' ? this.nextTable() : this.pageOf(name)
    log(`shell: tabbar -> ${name}${target ? '' : ' (no page yet)'}`)
    this.stack().act(target)
  }

  pageChanged(page: Page | undefined): void {
    this.current = page
    if (!page) return
    const owner = NAMES.find(name => this.pages.get(name) === page)
    if (page.gameObject) this.lastGame = page
    else if (!owner) this.lastRoom = page
    this.active = owner ?? (page.gameObject ? 'game' : this.locationTab())
    this.refresh()
    this.showGameBadge()
  }

  refresh(): void {
    for (const [name, button] of this.buttons) {
      const isForMembers = name === 'people' || name === 'chat'
      button.hidden = isGamesSiteGuest() && isForMembers
      button.classList.toggle('active', name === this.active)
      button.disabled = !this.leadsSomewhere(name)
    }
  }

  private leadsSomewhere(name: TabName): boolean {
    if (name === 'game') return this.nextTable() !== undefined
    if (name === 'people' && peopleIsMessages()) return !isGuest()
    return this.pageOf(name)?.isConnected ?? false
  }

  private locationTab(): TabName {
    return peopleIsMessages() && onMessages() ? 'people' : 'room'
  }

  private followLocation(): void {
    const tab = this.locationTab()
    if (this.active === 'game' || this.active === 'chat' || this.active === tab) return
    this.active = tab
    this.refresh()
  }

  private myTables(): Page[] {
    return ([...(this.holder?.children ?? [])] as Page[]).filter(isMyTable)
  }

  private nextTable(): Page | undefined {
    const remembered = this.lastGame?.isConnected ? this.lastGame : undefined
    return chooseTable(this.myTables(), page => isCalling(page.gameObject), this.current, remembered)
  }

  private showGameBadge(): void {
    const mine = this.myTables()
    const waiting = mine.filter(page => isCalling(page.gameObject))
    const elsewhere = waiting.some(page => page !== this.current)
    this.buttons.get('game')?.classList.toggle('mymove', elsewhere)
    this.setBadge('game', elsewhere ? waiting.length : mine.length)
    this.refresh()
  }

  private setBadge(name: TabName, count: number): void {
    const button = this.buttons.get(name)
    if (!button) return
    if (count) button.dataset.badge = String(count)
    else delete button.dataset.badge
  }
}
