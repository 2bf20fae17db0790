/*
 * Ties the table's page to the page stack, the address bar, the back step and the stored view. The
 * holder's swiper change drives it: when the table comes forward, the address is written, back is
 * armed, the view is stored, the watchers are called, and last the postponed tasks run. New game
 * records and titles rewrite the address, but only while the table is active. The cleanup
 * registered in `start` gives back what the table still holds.
 */
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { stored, tabStored } from '../../base/storage'
import { setBack } from '../../core/places/back'
import { setLocation } from '../../core/places/location'
import { toRoute } from '../../core/places/routes'
import { core } from '../../core/state'
import { refreshGateProgress } from '../../runtime/connection/start'
import { leaveSoloPage } from '../../runtime/history'
import { closeBigWindows, hideWindowsByOrigin } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import type { Sheets } from '../../runtime/shell/sheets'
import { swiper } from '../../runtime/shell/swiper'
import type { Game } from '../game'
import type { Routes } from '../routes'
import type { Watches } from '../watcher'

/** Where the table stands: in the page stack, in the address bar, and among the rooms. */
export class Place implements Routes, Watches {
  /**
   * Closing a little window uses up the press as well, so back is armed again. It is one function
   * for the table's whole life, because the cleanup recognises it by identity.
   */
  private readonly back = () => {
    if (this.game.around.closeLittle?.('step')) this.armBack()
    else void this.game.leaving.goBack()
  }
  /**
   * A set, so a caller that passes the same function twice is run once; a new closure for each
   * call would pile up.
   */
  private readonly postponed = new Set<() => void>()

  constructor(private readonly game: Game) {}

  start(): void {
    const { game } = this
    game.holder.onSwiperChange = (active, stack) => this.frontChanged(active, stack)
    game.scope.add(() => {
      hideWindowsByOrigin(game.item)
      leaveSoloPage()
      // Another page may have set its own back step or view by now, so each is cleared only if it
      // is still this table's.
      if (core.way[0] === this.back) setBack()
      if (tabStored.get('view') === game.vgame.item) tabStored.remove('view')
      void swiper().removePage(game.holder)
    })
  }

  private frontChanged(active: boolean, stack: Sheets): void {
    const { game } = this
    stack.currentGame = active ? game : undefined
    if (active) {
      this.checkLocation()
      this.armBack()
      refreshGateProgress()
      // By this the lobby opens the table again after a reload.
      if (!game.isSolo && !game.vgame.isReplay) tabStored.set('view', game.vgame.item)
      stored.set('lastitem', game.item)
    } else leaveSoloPage()
    game.watcher.call('active', active)
    // Runs over a copy, because a task may call `isInFront` and add itself again, and a live set
    // would visit it anew. The `delete` skips whatever a nested change has already run.
    const tasks = active ? [...this.postponed] : []
    for (const task of tasks) if (this.postponed.delete(task)) task()
  }

  /** For what must not lie over another page: false while the table is behind one, and `again` runs when it comes forward. */
  isInFront(again: () => void): boolean {
    const { isActive } = this.game
    if (!isActive) this.postponed.add(again)
    return isActive
  }

  /** The platform's back step is used up by each press. */
  armBack(): void {
    if (this.game.isActive) setBack(this.back)
  }

  route_game(): void {
    this.checkLocation()
  }

  watch_title(): void {
    this.checkLocation()
  }

  getLocation(): string {
    const { solo, info, item } = this.game
    // Only the first underscore is replaced: "a_1_2" becomes "a.1_2".
    return solo?.location || info.gameInfo.location || (env.KOBRINA ? item.replace('_', '.') : item)
  }

  checkLocation(): void {
    const { isActive, vgame, title } = this.game
    if (!isActive) return
    // A replay exists nowhere but in its link.
    const { setproto } = vgame.options
    if (setproto) setLocation(`?${new URLSearchParams(setproto)}`, title.text || '{Replay_title}')
    else setLocation(toRoute(vgame.item, this.getLocation()), title.text)
  }

  floatme(): void {
    if (this.game.DONE) return
    swiper().act(this.game.holder)
    if (this.game.isSolo) closeBigWindows()
    else front().clearTable()
  }

  goRoom(given?: string): void {
    const { back, room, teaching } = this.game.info.gameInfo
    let path = given || back
    if (env.KOBRINA && !path && room) path = `/${room}`
    // This replaces even a given "/play", so a teaching room leads to "/teaching" from there too.
    if (env.OZVENA && (!path || path === '/play')) path = teaching || room === 'teaching' ? '/teaching' : '/play'
    Bus.fire('goroom', path)
  }
}
