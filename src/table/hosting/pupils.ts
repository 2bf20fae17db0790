/*
 * Shows a teacher the pupils who are in the lesson without a seat, and lets them be invited or
 * moved. The `ozu-liveusers` line reports its counts by an event; `check` combines them with the
 * seats and the phase of the game and lays out the whole block again. Both invite buttons and the
 * group buttons end in `call`. Drags share `sitting.dragged`: a pupil from the line goes into it
 * with a uid, while a drop on this block needs an occupied seat in it.
 */
import { log } from '../../base/log'
import { shortid } from '../../core/users/id'
import { innerFields } from '../../gate/protocol/command-line'
import { setContent } from '../../lang/phrases'
import { groupLabel } from '../../lobby/hall/companies'
import '../../people/liveusers'
import { makeVisible } from '../../runtime/kit/elements'
import type { Game } from '../game'
import { setDragGhost } from '../parts/invitations'
import type { Routes } from '../routes'
import { RecentButtons } from './recent'

const MOST_INVITED = 20

/** The pupils who have come to a lesson and do not sit. The teacher drags them to a seat, and back. */
export class Pupils implements Routes {
  private readonly line = document.createElement('ozu-liveusers')
  private readonly groups: RecentButtons
  private counts = { count: 0, total: 0 }

  constructor(private readonly game: Game) {
    this.groups = new RecentButtons(this.part('.groups'), game.scope, {
      game: 'bridge',
      list: 'teaching',
      field: 'pupils',
      most: 3,
      label: groupLabel,
      invite: ({ ids }) => this.call(ids),
    })
  }

  start(): void {
    const { line, game } = this
    Object.assign(line.dataset, {
      key: `${game.vgame.item}.pupils`,
      style: 'line',
      person: 'first',
      personsize: 40,
      alwayson: 1,
    })
    line.addEventListener('countchange', ({ detail }) => {
      this.counts = detail
      this.check()
    })
    this.part('.pupilscount').after(line)
    this.part('.invitepupils').onclick = this.part('.invitepupil').onclick = () => void this.invite()
    this.listenToDrags(game.areas.pupils)
    this.check()
  }

  private readonly check = (): void => {
    const { areas, operating, roles, phase, seats } = this.game
    const { pupils } = areas
    const { count, total } = this.counts
    const { inprogress } = phase
    void makeVisible(pupils, operating.isLesson && roles.isTeacher)
    pupils.classList.toggle('mini', inprogress)
    const home = inprogress ? areas.teachingPanel : areas.gameBrief
    // Prepending moves the element even when it is already there, which would disconnect and
    // reconnect the line inside it; hence the comparison.
    if (pupils.parentElement !== home) home.prepend(pupils)
    const seated = seats.all.flatMap(({ user }) => user?.id ?? []).join(',')
    // Written only on a change, as setting an attribute notifies its observers even when the value
    // is the same.
    if (this.line.dataset.exclude !== seated) this.line.dataset.exclude = seated
    const isEmpty = !inprogress && total === 0
    void makeVisible(this.part('.invitepupils'), isEmpty)
    void makeVisible(this.part('.strip'), !isEmpty)
    // The number is shown only when the line counts nobody although there is a total: count 0 of
    // total 5 gives `{Students}: 5`, count 2 of 5 an empty text.
    setContent(this.part('.pupilscount'), total > 0 && count === 0 ? `{Students}: ${total}` : '')
    this.part('.invitepupil').hidden = inprogress
    this.groups.show(!inprogress)
    for (const entry of this.line.querySelectorAll<HTMLElement>('[data-vid]')) entry.draggable = true
  }
  route_game = this.check
  route_state = this.check
  route_players = this.check

  private part(selector: string): HTMLElement {
    return this.game.areas.pupils.querySelector(selector)!
  }

  private async invite(): Promise<void> {
    const { invitations, item, info } = this.game
    const apiOptions = {
      origin: `game.${item}`,
      game: info.gameInfo.id,
      listhint: ['recentpartners', 'friends', 'all'],
    }
    this.call((await invitations.choose({ text: '{Students}', apiOptions, max: MOST_INVITED })).map(shortid))
  }

  private call(ids: readonly string[]): void {
    if (ids.length === 0) return
    if (window.ozuTableInvite) void window.ozuTableInvite(this.game.item, [...ids], { mode: 'invite' })
    else log(`game: no lobby — pupils not invited: ${ids.join()}`)
  }

  private listenToDrags(block: HTMLElement): void {
    const { sitting, seats, roles, commands } = this.game
    const draggedSeat = () => {
      const seat = sitting.dragged?.place
      // Seat 0 is a seat like the others, hence the comparison with undefined. A pupil dragged
      // from the line has no `place`, so dropping them back here does nothing.
      return roles.isTeacher && seat !== undefined && seats.getUser(seat) ? seat : undefined
    }
    block.ondragstart = event => {
      const element = (event.target as Element).closest<HTMLElement>('[data-vid]')
      const uid = element?.dataset.vid
      if (!element || !uid) return
      sitting.dragged = { element, uid }
      event.dataTransfer?.setData('text/plain', `user:${shortid(uid)}`)
      setDragGhost(event, element)
    }
    block.ondragover = event => {
      if (draggedSeat() === undefined) return
      // The browser allows a drop only where `dragover` is cancelled.
      event.preventDefault()
      block.classList.add('dropover')
    }
    block.ondragleave = () => block.classList.remove('dropover')
    block.ondrop = event => {
      // Read before `sitting.dragged` is cleared, since the seat comes from it.
      const seat = draggedSeat()
      block.classList.remove('dropover')
      if (seat === undefined) return
      event.preventDefault()
      sitting.dragged = undefined
      void commands.send('sitout', innerFields({ plno: seat }))
    }
  }
}
