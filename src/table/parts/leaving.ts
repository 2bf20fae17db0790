/*
 * Takes the user away from a table, by their own wish or because the service no longer knows the
 * seat. `goBack` lets one departure run at a time, and `leave` picks the way by what the user is
 * here: a solo player, a replay viewer, a watcher or a seated player. A player's page closes
 * first, and the table is released when `route_players` finds the seat freed; `hasLeft` links the
 * two steps. The release itself is in `obsoleteQuiet`, to which `makeObsolete` adds a word to the
 * service.
 */
import { sleep } from '../../base/clock'
import { log } from '../../base/log'
import { place } from '../../base/place'
import type { Scope } from '../../base/scope'
import { commandLine } from '../../gate/protocol/command-line'
import { showReply } from '../../gate/reply'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { hide } from '../../runtime/kit/elements'
import { askConfirm } from '../../runtime/kit/windows'
import { goLater } from '../../runtime/shell/front'
import { swiper } from '../../runtime/shell/swiper'
import { withSpinner } from '../../runtime/waiting'
import type { Game } from '../game'
import { loadOptional } from '../optional'
import type { GameInfo } from '../records'
import type { Routes } from '../routes'
import type { Watches } from '../watcher'
import type { LeaveAnswer } from '../windows/leave'

/**
 * The longest wait for the reply to `leave`; after it the page closes all the same.
 */
const LEAVE_PATIENCE = 4000

/** The ways away from the table. */
export class Leaving implements Routes, Watches {
  /** The user has gone; the table stays until the service has freed the seat. */
  private hasLeft = false
  private isLeaving = false
  /** They have been asked, where there is something to ask, and the service has not answered yet. */
  private isGoing = false

  constructor(private readonly game: Game) {}

  start(): void {
    const onRelocate = () => {
      if (!this.game.seats.isPlayer) this.makeObsolete()
    }
    Object.assign(this.game.holder, { onRelocate })
  }

  /** The user goes, or has gone, of their own will. */
  get isWanted(): boolean {
    return this.isGoing || this.hasLeft
  }

  watch_active(active: boolean): void {
    // Coming back cancels the departure, so a seat freed later does not release the table under
    // the user.
    if (active) this.hasLeft = false
  }

  route_players(): void {
    const { seats } = this.game
    if (this.hasLeft && (seats.realPlayers === 0 || !seats.isRealPlayer)) this.makeObsolete()
  }

  /** A seat that the user's own list of games does not know may be a dead one. */
  route_game(info: GameInfo | undefined): void {
    const { isSolo, seats, item } = this.game
    if (info && !isSolo && seats.isRealPlayer && session.uid && !session.isPlaying(item)) void this.check(false)
  }

  private async check(needsAnswer: boolean): Promise<void> {
    const reply = await this.game.commands.send('check')
    // An error code means that the game is gone; an empty word does so only if an answer was
    // required. No reply at all changes nothing.
    const isGone = reply?.errcode || (needsAnswer && reply?.word === '')
    if (this.game.DONE || !isGone) return
    log(`game: Obsolete game, errcode ${reply?.errcode ?? 'no answer for check'}`)
    this.obsoleteQuiet()
  }

  /** The back button of the title bar, and that of the platform. */
  async goBack(event?: Event): Promise<void> {
    // A second press while the question is still open is ignored. The flags are cleared in
    // `finally`, so a failed departure does not block the next one.
    if (this.isLeaving) return
    this.isLeaving = true
    try {
      await this.leave(event)
    } finally {
      this.isLeaving = false
      this.isGoing = false
      this.game.place.armBack()
    }
  }

  private async leave(event: Event | undefined): Promise<void> {
    const { solo, place, holder, seats, info, vgame, isSolo } = this.game
    if (solo) {
      if (!solo.clickBack?.(event)) place.goRoom()
      return
    }
    // Not awaited: a dead table is found out beside the departure, without holding it up.
    if (session.uid && !isSolo && !vgame.isReplay) void this.check(true)
    // A table inside an open dialog just has that dialog hidden; no seat is given up and no room
    // is opened.
    const window = holder.closest('dialog[open]')
    if (window) return void hide(window)
    if (vgame.isReplay) this.obsoleteQuiet()
    else if (!seats.isPlayer) this.makeObsolete()
    else if (info.isPoolTable) {
      log('game: robots pool table — back to the hall, the table waits')
      this.closePage()
      return place.goRoom()
    } else if (!(await this.standUp())) return
    const { back, room } = info.gameInfo
    if (back || room) place.goRoom(back || room)
  }

  /** Whether the player goes. */
  private async standUp(): Promise<boolean> {
    const { info, roles, phase, commands, moments } = this.game
    const within = moments.play
    if (info.gameInfo.mayfounderstop && roles.isFounder && phase.inprogress) {
      if (await askConfirm('{Complete}?', within)) void commands.send('stopandsitout', undefined, { within })
      // False even after a yes, so `leave` does not go on to a room.
      return false
    }
    const answer = await this.ask(within)
    // "leave" goes on to `sendLeave`, and "cancel" gives false. "escape" is sent below and marks
    // the user as gone without closing the page here.
    if (answer !== 'escape') return answer === 'leave' && this.sendLeave()
    void commands.send('escape', undefined, { within })
    this.hasLeft = true
    return true
  }

  private async ask(within: Scope): Promise<LeaveAnswer> {
    const { info, phase, kind } = this.game
    const { viewproto, tourcompleted, escape: mayEscape } = info.gameInfo
    if (viewproto || !phase.inprogress || tourcompleted || kind.isFastSitout?.()) return 'leave'
    const tools = await loadOptional('mods/gametools')
    // If the tools do not load there is no answer, which counts as "cancel": the player stays.
    return (await tools?.wantsLeave(mayEscape, within)) ?? 'cancel'
  }

  private async sendLeave(): Promise<boolean> {
    const { commands, phase, seats, isSolo, info, clock, vgame, areas } = this.game
    this.isGoing = true
    // The one promise is used twice: raced against the patience below, and read again after the
    // page has closed, for an error that comes late. An error in time returns before that and is
    // not shown twice.
    const replied = commands.send('leave')
    if (isSolo) return true
    const mustWait = phase.inprogress && seats.isRealPlayer && !info.gameInfo.viewproto
    const reply = () => Promise.race([replied, sleep(LEAVE_PATIENCE, clock)])
    const early = mustWait ? await withSpinner(areas.find('.game_navigation'), reply) : undefined
    if (showsError(early ?? undefined)) return false
    this.closePage()
    const from = place()
    void replied.then(late => showsError(late) && goLater(from, vgame.item))
    return true
  }

  private closePage(): void {
    swiper().close(this.game.holder)
    // Must be set before `route_players` is called, which does nothing without it.
    this.hasLeft = true
    // The seat may have been freed before the reply came.
    this.route_players()
  }

  /** The user watches no longer. */
  makeObsolete(): void {
    const { vgame, item } = this.game
    // Stops a repeated call, so the service is not told again about a table already released.
    if (vgame.DONE) return
    this.hasLeft = true
    this.obsoleteQuiet()
    if (!vgame.isReplay) void wsGate.sendCommand(commandLine('come', { out: item }), { shows: 'nothing' })
  }

  /** The same without a word to the service. */
  obsoleteQuiet(): void {
    log(`game: Making obsolete ${this.game.item}`)
    this.game.vgame.release()
  }
}

function showsError(reply: Reply | undefined): boolean {
  if (!reply?.error && !reply?.failure) return false
  showReply(reply)
  return true
}
