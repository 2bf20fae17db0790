import { log } from '../../base/log'
import { media } from '../../base/read-env'
import type { End } from '../../base/scope'
import { addressee } from '../../core/addressee'
import { hands } from '../../runtime/input/hands'
import { isVisible, makeVisible } from '../../runtime/kit/elements'
import { afterTyping } from '../../runtime/shell/after-typing'
import type { Game } from '../game'
import { isHandled, markHandled } from '../handled'

const PEEK_MS = 3000
const PEEK_MORE_MS = 1000
/** A click in these means something, wherever in them it lands. */
const MEANINGFUL =
  'button, a[href], input, textarea, select, [contenteditable], dialog, .control, .clickable, .grayhover, .little_box, .chat_area'

/** The table itself, where nothing lies. */
const GROUND = '.playarea, .commandzone, .playzone, .toppanel'

/** What depends on the shape of the screen: the wide bar, the place of the buttons, the title bar of low screens. */
export class Screen {
  /** The kind wants its status bar beside the table where there is room. */
  useWideBar = false
  wideBarMode = false
  /** The chat shows without being asked for. */
  chatAlways = false
  private stopPeek: End | undefined
  private readonly mustWait: () => boolean

  constructor(private readonly game: Game) {
    this.mustWait = afterTyping(() => this.checkWideBar(), { scope: game.scope })
  }

  start(): void {
    const { scope, watcher, areas } = this.game
    const portrait = matchMedia('(max-aspect-ratio: 6/10)')
    const turned = () => watcher.call('portrait', portrait.matches)
    const mustWait = afterTyping(turned, this.game)
    scope.listen(portrait, 'change', () => mustWait() || turned())
    scope.listen(media('mediaSuperWide'), 'change', () => this.checkWideBar(true))
    scope.listen(media('mediaWideChat'), 'change', () => this.setChatAlways())
    scope.listen<MouseEvent>(document, 'click', event => this.onClick(event))
    void makeVisible(areas.naviIcons, media('mediaSuperWide').matches)
  }

  setWideModel(): void {
    this.useWideBar = true
    this.setChatAlways()
    this.checkWideBar()
  }

  setChatAlways(always = this.useWideBar && media('mediaWideChat').matches): void {
    if (always === this.chatAlways) return
    log(`game: Setting alwayschat to ${always}`)
    this.chatAlways = always
    this.checkWideBar()
  }

  checkWideBar(byScreen = false): void {
    if (this.mustWait()) return
    const { areas, vgame, watcher } = this.game
    const isWide = media('mediaSuperWide').matches
    void makeVisible(areas.naviIcons, isWide)
    this.wideBarMode = this.useWideBar && isWide && !vgame.options.bigwindow
    areas.playArea.classList.toggle('widebar', this.wideBarMode)
    watcher.call('widebar', { byScreen })
    this.placeFastButtons()
  }

  placeFastButtons(): void {
    const { areas, ext } = this.game
    const home = areas.fastButtonsParent
    const buttons = [...areas.playArea.querySelectorAll('.fastbutton')]
    // A kind may have given the game's buttons a place of its own.
    const isOurs = ({ parentElement }: Element) =>
      parentElement === areas.operations || parentElement === areas.playZone
    for (const button of [ext.claim?.holder, ...buttons.filter(isOurs)]) {
      if (button && button.parentElement !== home) home.append(button)
    }
    areas.placeActivityIcons()
    this.placeClaim()
  }

  /** In the play zone the claim makes room for the undo button. */
  placeClaim(): void {
    const { playZone, buttons } = this.game.areas
    playZone.classList.toggle('withundo', buttons.undo.parentElement === playZone && isVisible(buttons.undo))
  }

  // ---- Clicks on empty table

  private onClick(event: MouseEvent): void {
    const { target } = event
    if (!(target instanceof Element) || !this.game.holder.contains(target) || isHandled(event)) return
    if (target.closest('.compacttable .play_nick')) {
      markHandled(event)
      this.togglePeek()
    } else if (!this.game.holder.contains(target.closest(MEANINGFUL))) this.missClick(target)
  }

  missClick(target: Element): void {
    const { input, kind, around, item, areas } = this.game
    input.dragInfo?.checkBounce()
    kind.missClick?.()
    if (around.closeLittle?.('click')) return
    this.togglePeek()
    // Whoever presses a card or a square says nothing about their talk, nor does who has no chat beside the table.
    if (areas.panelServed && target.matches(GROUND)) addressee.chooseTable(item)
  }

  // ---- On low screens the title bar shows only for a moment

  /** Whoever comes sees where the way back is. */
  watch_active(active: boolean): void {
    if (active) this.peekTitle()
  }

  peekTitle(): void {
    this.setPeek(true)
    this.hideTitleAfter(PEEK_MS)
  }

  private togglePeek(): void {
    if (this.game.areas.titleBar.classList.contains('peek') && isConnected()) this.setPeek(false)
    else this.peekTitle()
  }

  private hideTitleAfter(ms: number): void {
    const { scope, clock, areas, item } = this.game
    this.stopPeek = scope.after(clock, ms, () => {
      const menu = document.getElementById('dropdownpanel')
      // After a tap the platform takes the finger for a pointer that stays.
      const isPointed = areas.titleBar.matches(':hover') && hands().goOn()
      const isInUse = isPointed || (menu?.dataset.byorigin === item && isVisible(menu))
      if (isInUse || !isConnected()) this.hideTitleAfter(PEEK_MORE_MS)
      else this.setPeek(false)
    })
  }

  private setPeek(on: boolean): void {
    const { titleBar, playArea } = this.game.areas
    this.stopPeek?.()
    titleBar.classList.toggle('peek', on)
    playArea.classList.toggle('peeknicks', on)
  }
}

const isConnected = () => document.body.classList.contains('connected')
