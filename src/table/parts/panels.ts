import { media } from '../../base/read-env'
import { readText } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { type PageChat, type PageTab, type Registration, rightpanel } from '../../panel/rightpanel'
import { hide, makeVisible, show } from '../../runtime/kit/elements'
import type { Game } from '../game'
import type { Routes } from '../routes'

/** A small panel of the table with its icon: the chat, the auction, the record of the last deal. */
export interface Little {
  readonly holder: HTMLElement
  readonly icon: HTMLElement | undefined
  name?: string
  /** Instead of showing the holder. */
  show?(param?: never): unknown
  onShow?(): void
  toggle?(): unknown
  /** Never opens unasked. */
  noauto?: boolean
  enabled?: boolean
  checkAlwaysVisible?(): void
}

declare module '../watcher' {
  interface TableEvents {
    /** The side panel began to show the table's chat and little panels, or ended. */
    panelserve: boolean
  }
}

const RECORDS = { inforecommend: readText, infoshow: readText }
const ORDER: Readonly<Record<string, number>> = {
  chat: -70,
  auction: -60,
  handrecord: -50,
  pool: -40,
  info: -30,
  log: -20,
  voice: -10,
}

/** The little panels: one is open at a time, unless the side panel shows them all as its tabs. */
export class Panels implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  /** What the service would like to see open where there is room. */
  littleRecommend: string | undefined
  private readonly littles = new Map<string, Little>()
  private open: Little | undefined
  /** Asked for before it was installed. */
  private wanted: string | undefined
  private readonly tabs = new Set<PageTab>()
  private registration: Registration | undefined
  private wasAlways = false
  private hasSidePanel = false

  constructor(private readonly game: Game) {}

  start(): void {
    const { around, scope } = this.game
    around.closeLittle = by => this.close(by)
    scope.add(() => this.registration?.unregister())
    // The panel answers at once, and the parts that listen are not all attached yet.
    this.game.idle(() => this.register())
  }

  /** What opens in a wide bar that nobody has chosen for. */
  private get firstLittle(): string | undefined {
    const mayOpen = ({ name, noauto, enabled }: Little) => name !== 'chat' && !noauto && enabled !== false
    return [...this.littles.values()].find(mayOpen)?.name
  }

  getLittle(name: string): Little | undefined {
    return this.littles.get(name)
  }

  installLittle(name: string, little: Little, enable = false): void {
    const { areas } = this.game
    const { holder, icon } = little
    this.littles.set((little.name = name), little)
    this.hideDoubledTabs()
    if (name === 'chat' || name === 'editor') areas.statusBar.prepend(holder)
    else {
      holder.classList.add('little', 'display_none')
      areas.littleBox.append(holder)
    }
    if (icon) {
      icon.classList.add('little_icon', 'chip', 'round')
      icon.style.order = String(ORDER[name] ?? '')
      icon.addEventListener('click', () => icon.closest('ozu-tabs') || this.toggleLittle(name))
      areas.littleIcons.append(icon)
    }
    if (name !== 'chat') {
      this.addPanelTab({ object: holder, icon, caption: icon?.title })
      holder.addEventListener('click', ({ target }) => {
        const isControl = (target as Element).closest('input, textarea, select')
        if (!isControl && !media('mediaSuperWide').matches) this.littleHideIfShowed(name)
      })
    }
    if (enable) little.enabled = true
    if (name === this.wanted || (this.wanted === 'any' && name === this.firstLittle)) this.showLittle(name)
    this.checkLittles()
  }

  showLittle(given: string, param?: unknown): 'active' | undefined {
    const { areas, screen, chat } = this.game
    if (areas.panelServed) return
    const name = given === 'lastdeal' ? 'handrecord' : given === 'any' ? this.firstLittle : given
    const little = this.littles.get(name ?? '')
    this.wanted = little ? undefined : (name ?? given)
    if (!little) return
    if (name !== 'chat') this.littleRecommend = undefined
    if (little === this.open) return 'active'
    const isAside = name === 'chat' && (screen.chatAlways || chat.chatBottom)
    if (isAside) this.open ??= little
    else if (little.enabled === false) return
    else {
      this.hideLittle(true)
      this.open = little
      // The side panel leaves this mark on the icon of its last tab.
      for (const icon of areas.littleIcons.children) icon.classList.remove('selected')
      little.icon?.classList.add('selected')
      void makeVisible(areas.littleBox, little.holder.parentElement === areas.littleBox)
    }
    void (little.show ? little.show(param as never) : show(little.holder))
    little.onShow?.()
    return undefined
  }

  hideLittle(keepBox = false): void {
    const { areas } = this.game
    if (areas.panelServed) return
    if (this.open && !this.isStanding(this.open)) void hide(this.open.holder)
    this.open?.icon?.classList.remove('selected')
    this.open = this.wanted = undefined
    if (!keepBox) void hide(areas.littleBox)
  }

  toggleLittle(name: string): void {
    const { chat, screen } = this.game
    if (name === 'chat' && chat.chatBottom) chat.toggleAtBottom()
    else if (this.open?.name !== name) this.showLittle(name)
    // A lying phone's cards want the column's width back.
    else if (!screen.wideBarMode || name === 'chat' || matchMedia('(max-height: 400px)').matches) this.hideLittle()
  }

  littleHideIfShowed(name: string): void {
    if (this.open?.name === name) this.hideLittle()
  }

  enableLittle(name: string, on: boolean): void {
    const little = this.littles.get(name)
    if (little) little.enabled = on
    if (!on) this.putAway(name)
  }

  showLittleIcon(name: string, on: boolean): void {
    const { icon, holder } = this.littles.get(name) ?? {}
    if (icon) icon.hidden = !on
    if (icon) void makeVisible(icon, on)
    if (!on) this.putAway(name)
    // Its tab may have stayed open while it had nothing to show.
    else if (holder?.classList.contains('tabopen')) void show(holder)
  }

  littleShowWide(name: string): void {
    if (this.game.screen.wideBarMode) this.showLittle(name)
    else this.littleRecommend = name
  }

  /** On a wide screen a single little panel needs no icon to choose it by. */
  checkLittles(): void {
    const { areas, info, screen } = this.game
    if (areas.panelServed) return
    const isOpenAnyway = screen.wideBarMode && media('mediaWideChat').matches && this.littles.size < 2
    const hasChoice = !isOpenAnyway || info.isbridge || info.ispoker
    areas.littleIcons.classList.toggle('nochoice', !hasChoice)
    if (!hasChoice && this.firstLittle) this.showLittle('any')
  }

  route_inforecommend(name: string): void {
    if (name) this.littleShowWide(name)
  }

  route_infoshow(name: string): void {
    if (name) this.showLittle(name)
  }

  route_game(): void {
    this.register()
    this.checkLittles()
    if (this.wanted || this.open || !media('mediaWideChat').matches) return
    if (this.littles.has('score')) this.showLittle('score')
    else if (this.littleRecommend && this.game.screen.chatAlways) this.showLittle(this.littleRecommend)
    else this.wanted = 'score'
  }

  watch_widebar({ byScreen }: { byScreen: boolean }): void {
    const { chatAlways, wideBarMode, useWideBar } = this.game.screen
    if (chatAlways !== this.wasAlways) (this.littles.get('chat') ?? this.littles.get('editor'))?.checkAlwaysVisible?.()
    this.wasAlways = chatAlways
    if (!useWideBar) return
    const isFree = !this.open || this.open.name === 'chat'
    if (isFree && (chatAlways || wideBarMode)) this.showLittle(this.littleRecommend ?? (chatAlways ? 'auction' : 'any'))
    if (byScreen && !wideBarMode) this.hideLittle()
    this.checkLittles()
  }

  /** A chat that has a place of its own does not give way to the other panels. */
  private isStanding({ name }: Little): boolean {
    return name === 'chat' && (this.game.screen.chatAlways || this.game.chat.chatBottom)
  }

  private putAway(name: string): void {
    this.littleHideIfShowed(name)
    const little = this.littles.get(name)
    if (little) void hide(little.holder)
  }

  private close(by: 'key' | 'click' | 'step'): boolean {
    const { areas, screen } = this.game
    if (!this.open || areas.panelServed || this.isStanding(this.open) || (by !== 'key' && screen.wideBarMode))
      return false
    this.hideLittle()
    return true
  }

  // ---- The side panel

  addPanelTab(tab: PageTab): void {
    this.tabs.add(tab)
    this.registration?.addTab(tab)
  }

  removePanelTab(tab: PageTab): void {
    this.tabs.delete(tab)
    this.registration?.removeTab(tab.object)
  }

  /** The card table's own side panel shows the auction and the last deal: they need no tabs then. */
  watch_sidepanel(isShown: boolean): void {
    this.hasSidePanel = isShown
    this.hideDoubledTabs()
  }

  private hideDoubledTabs(): void {
    for (const name of ['auction', 'handrecord']) {
      const holder = this.littles.get(name)?.holder
      if (this.hasSidePanel) holder?.setAttribute('data-tabhidden', '1')
      else holder?.removeAttribute('data-tabhidden')
    }
  }

  watch_title(): void {
    this.updateChat()
  }

  updateChat(): void {
    this.registration?.setChat(this.pageChat())
  }

  private pageChat(): PageChat {
    const { item, title, chat, isSolo } = this.game
    if (isSolo) return { kind: 'none' }
    const [word] = localizePlain(title.text).match(/[^\s·,.:;|/()\-–—]+/) ?? [localizePlain('{Table}')]
    return { key: chat.channel, recipient: item, kind: 'table', title: word, filter: line => chat.chatVisible(line) }
  }

  private register(): void {
    const { areas, DONE } = this.game
    if (this.registration || DONE || areas.inWindowReplay) return
    const options = { chat: this.pageChat(), hide: areas.statusBar, onServe: (on: boolean) => this.served(on) }
    this.registration = rightpanel()?.register(areas.playArea, options)
    for (const tab of this.tabs) this.registration?.addTab(tab)
  }

  private served(on: boolean): void {
    const { areas, screen, watcher, DONE } = this.game
    if (DONE) return
    // The side panel has its tabs already, and the one that it has opened stays to be seen.
    if (on && this.open?.holder.matches('.tabopen')) {
      this.open.icon?.classList.remove('selected')
      this.open = undefined
    }
    if (on) this.hideLittle()
    areas.panelServed = on
    areas.playArea.classList.toggle('panelserved', on)
    // As tabs they were all shown.
    if (!on) for (const [name, { holder }] of this.littles) if (name !== 'chat') void hide(holder)
    watcher.call('panelserve', on)
    screen.placeFastButtons()
    screen.checkWideBar()
  }
}
