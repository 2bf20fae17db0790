/*
 * Decides what a click or a drop on a seat leads to. A click runs through a chain of cases in
 * sitinClick, where the first that fits wins: an operator's action, the choice of a robot, a
 * question about one, a person's card, an invitation or a request for the seat. Requests from
 * clicks and from sitAny meet in sitRequest, which settles sign-in and camera before it sends
 * anything. Drops depend on the shared field dragged, which must be set while something is carried
 * and is emptied by the drop or by the end of the drag.
 */
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { asWritten, markup } from '../../base/markup'
import { addressee } from '../../core/addressee'
import { checkAuth } from '../../core/me/sign-in'
import { shortid } from '../../core/users/id'
import { innerFields } from '../../gate/protocol/command-line'
import { recordOf, textOf } from '../../gate/read'
import { isRefusal } from '../../gate/reply'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { bigInfo, makeBigWindow, toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { withSpinner } from '../../runtime/waiting'
import type { Game } from '../game'
import { markHandled } from '../handled'
import type { Player } from '../seats/player'

/** A seat's person on the way to another seat, or a person from a list. */
export interface Dragged {
  element: Element
  place?: number | undefined
  uid?: string | undefined
}

/**
 * Gives NaN where the event hit no element inside a seat; callers must expect that, since seat 0
 * is a valid answer.
 */
const seatAround = ({ target }: Event): number =>
  Number((target as Element).closest<HTMLElement>('[data-plno]')?.dataset.plno ?? Number.NaN)

/** Taking seats, and what a click or a drop on a seat means. */
export class Sitting {
  /**
   * Has to be set before the drop arrives, else onDrop ignores the event.
   */
  dragged: Dragged | undefined

  constructor(private readonly game: Game) {}

  start(): void {
    const { scope, holder, areas, commands } = this.game
    // Browsers fire drop before dragend, so onDrop still finds what was carried; this clears it
    // after a drag that ended elsewhere.
    scope.listen(holder, 'dragend', () => (this.dragged = undefined))
    scope.listen(holder, 'drop', event => this.onDrop(event))
    areas.inButton.onclick = () => void commands.send('iamback')
  }

  get isCameraRequired(): boolean {
    return recordOf(this.game.info.gameInfo.raw.media).video === 'mandatory'
  }

  /**
   * Takes a seat number or the event of a click. The order of the cases matters: a founder's click
   * on a robot must be caught before the test for a free seat, and a seated user invites to a free
   * seat where another would ask for it.
   */
  sitinClick(given: number | Event): void {
    const { seats, roles, info, around, isSolo } = this.game
    const seat = typeof given === 'number' ? given : seatAround(given)
    const player = seats.getPlayer(seat)
    if (!player) return
    // Marked only once a player was found, so a click beside the seats stays open to other
    // handlers.
    if (typeof given !== 'number') markHandled(given)
    // A person at a shared teaching table is not operated by a click; the click falls through to
    // the later cases.
    const isPupil = env.OZVENA && info.isteaching && !isSolo && player.user
    if (roles.canOperate && !isPupil) around.clickplace?.(seat)
    else if (info.isPoolTable) {
      // The seat opposite, counted round a table of four: from place 3 it is (3 + 2) % 4 = 1.
      if (seats.isRealPlayer && seat === (seats.myPlace + 2) % 4) window.ozuRobots?.chooseRobot?.()
    } else if (roles.isFounder && player.isRobot) void this.askAboutRobot(player)
    else if (!player.sitavail) this.showPerson(player)
    else if (seats.isPlayer) around.invite?.(seat)
    else void this.sitRequest(seat)
  }

  private showPerson({ user, hiddenIdentity, place }: Player): void {
    if (!user || hiddenIdentity) return
    const { id, chainid, club_id } = this.game.info.gameInfo
    const options = { chainid, club_id, nochat: this.game.seats.nochat.includes(place) }
    void loadModule('mods/userinfo').then(card => card?.show(user, id, options))
  }

  private async askAboutRobot(player: Player): Promise<void> {
    const { commands, around } = this.game
    // Whoever takes the seat meanwhile is not to be put out of it.
    const within = player.stay
    const name = player.user?.getShowName
    const answer = await makeBigWindow(
      { repeatid: 'robotseat', title: name ? asWritten(name) : '{Robot}', simple: true, compact: true },
      markup`<div class="choices column">
        ${around.invite && markup`<button class="default" data-closeselect="invite">{Invite}</button>`}
        <button data-closeselect="info">{Information}</button>
        <button class="control" data-closeselect="remove">{Remove}</button>
      </div>`,
    ).promiseShow(within)
    if (answer === 'info') this.showPerson(player)
    // Both remaining answers begin by emptying the seat; a closed window or "info" ends here.
    if (answer !== 'invite' && answer !== 'remove') return
    const reply = await commands.send('sitout', { plno: player.place }, { within })
    // The invitation waits for the robot to be gone, and a refused removal leads to none.
    if (answer === 'invite' && !isRefusal(reply)) around.invite?.(player.place)
  }

  /**
   * Sends the request in a fixed order: sign-in, camera, then the command. Either of the first two
   * can end it without anything being sent. The mode "random" changes the command but still passes
   * the seat along.
   */
  async sitRequest(seat: number, mode?: 'random'): Promise<void> {
    await checkAuth()
    if (!session.uid) return
    if (this.isCameraRequired && !(await hasCamera())) return toast('{Camera_required}')
    // Where a camera is required the command tells that it was granted: seat 2 goes out as "2
    // video=granted", otherwise as "2".
    const data = this.isCameraRequired ? `${seat} video=granted` : String(seat)
    const { commands, seats, scope, item } = this.game
    addressee.playOn(item, true)
    const reply = await withSpinner(seats.checkPlayer(seat).elsitin, () =>
      commands.send(mode === 'random' ? 'sitrandom' : 'sit', data),
    )
    // The answer may arrive after the table's scope has ended, and a seat won that late has nobody
    // to use it.
    if (scope.ended && reply?.ok) this.giveBack()
  }

  /** The seat came when the user had gone: others would wait for nobody. */
  private giveBack(): void {
    const { commands, item } = this.game
    // If the swiper still finds the item, the table is open again or still, and the seat is kept.
    if (!swiper().find(item)) void wsGate.sendPlay(commands.mkserver('leave'), { shows: 'nothing' })
  }

  /** Asks for the user's reserved seat, else for the first that is offered; whether there was one. */
  sitAny(): boolean {
    // The result tells that a seat was asked for, not that it was given: the request itself runs
    // on unawaited.
    const { seats, info } = this.game
    if (seats.isPlayer || !info.isPlayable) return false
    const seat = seats.all.find(({ offersSeat }) => offersSeat)?.place
    if (seat !== undefined) void this.sitRequest(seat)
    return seat !== undefined
  }

  private onDrop(event: Event): void {
    const seat = seatAround(event)
    if (!this.dragged || Number.isNaN(seat)) return
    event.preventDefault()
    // Copied out before the field is emptied, so that a later event cannot repeat the same drop.
    const { place, uid } = this.dragged
    this.dragged = undefined
    // Compared with undefined because place 0 is a seat too. Without a place it is a person from a
    // list, whom only a teacher may seat; with one, a drop on the same seat does nothing.
    if (place === undefined) {
      if (uid && this.game.roles.isTeacher) void this.seatPerson(shortid(uid), seat)
    } else if (place !== seat)
      void this.game.commands.send('dragplayer', innerFields({ placefrom: place, placeto: seat }), { toService: true })
  }

  private async seatPerson(id: string, seat: number): Promise<void> {
    if (!window.ozuTableInvite) return log('game: no lobby — drop seat dropped')
    try {
      // The lobby counts seats from one, so seat 0 is passed as 1.
      const { ok, error } = recordOf(await window.ozuTableInvite(this.game.item, [id], { seat: seat + 1, mode: 'sit' }))
      // Only an explicit false counts as a refusal; an answer without "ok" passes silently.
      if (ok === false) toast(`{Cannotseat}: ${textOf(error) || '{Table_refused}'}`)
    } catch (failure) {
      log(`game: drop seat failed: ${messageOf(failure)}`)
    }
  }
}

/** Whether camera and microphone may be used; asks for them where that is still open. */
async function hasCamera(): Promise<boolean> {
  // Browsers that do not know these permission names throw here, and the attempt below decides
  // instead. It also decides when a permission is still to be asked for, or when only the
  // microphone is denied.
  try {
    const ask = async (name: string) => (await navigator.permissions.query({ name: name as PermissionName })).state
    const [camera, microphone] = await Promise.all([ask('camera'), ask('microphone')])
    log(`game: Media state: Camera: ${camera}, Microphone: ${microphone}`)
    if (camera === 'granted' && microphone === 'granted') return true
    if (camera === 'denied') {
      bigInfo('{Biginfo_camerablockedormissing}')
      return false
    }
  } catch {
    log('game: permissions api not supported, try getusermedia')
  }
  try {
    const stream = await navigator.mediaDevices.getUserMedia({ video: true, audio: true })
    log('game: media granted')
    // The stream served only to get the permission; unless its tracks are stopped, camera and
    // microphone stay in use.
    for (const track of stream.getTracks()) track.stop()
    return true
  } catch {
    return false
  }
}
