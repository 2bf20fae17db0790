/*
 * Connects what the user does with a seat's elements to the table's actions. The handlers are set
 * once, when the seat is made, and read the player anew at each event, since people come and go
 * while the elements stay. Clicks go mostly to the sitting logic. A long press opens a menu whose
 * entries carry ready command lines, and a drag leaves its source in game.sitting.dragged, which
 * the seats it passes over consult.
 */
import { type Markup, markup } from '../../base/markup'
import { place } from '../../base/place'
import { fixedEncodeURIComponent } from '../../base/text'
import { type Fields, innerFields } from '../../gate/protocol/command-line'
import { listOf, readText, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { dropDownMenu } from '../../runtime/kit/dropdown'
import { markHandled } from '../handled'
import { readBySeat } from '../records'
import type { Player } from './player'

/** Gives a seat's elements their answers to clicks, long presses and drags. */
export function listenToSeat(player: Player): void {
  const { game, place, elavatar, elPerson, elbid, elstate } = player
  // Marks the click as handled before acting on it, so that handlers further out can tell.
  const on = (element: HTMLElement, act: (event: MouseEvent) => unknown) => {
    element.onclick = event => {
      markHandled(event)
      act(event)
    }
  }
  for (const element of [player.elsitin, elPerson]) on(element, () => game.sitting.sitinClick(place))
  // A free seat without a picture is still a ring to click on.
  elavatar.onclick = event => {
    // Only a click on the ring itself counts; clicks on elements inside the avatar bubble up here
    // too.
    if (event.target === elavatar && player.sitavail) game.sitting.sitinClick(event)
  }
  // On a compact table a click on a name brings the title bar.
  player.elnickText.onclick = event => {
    if (!elavatar.closest('.compacttable')) game.sitting.sitinClick(event)
  }
  on(player.elremovebutton, () => player.removePlayer())
  on(player.elscore, event => game.around.scoreClick?.(event))
  on(elbid, () => game.ext.auction_center?.bidClick?.({ plno: place, code: elbid.dataset.code }))
  elstate.onclick = () => {
    // The plate opens the bidding only while it shows a contract, and not for an operator whose
    // clicks have another use here.
    if (!(game.around.operator && game.roles.canOperate) && elstate.classList.contains('contract'))
      game.ext.auction_center?.toggleShow?.()
  }
  const onlongpress = (event: MouseEvent) => void openSeatMenu(player, event)
  for (const element of [elavatar, elPerson, player.elnick]) Object.assign(element, { onlongpress })
  listenToDrags(player)
}

function listenToDrags(player: Player): void {
  const { game, place, elavatar, elbox } = player
  elavatar.ondragstart = event => {
    // An empty seat has nothing to drag, while one that is merely kept does.
    if (!player.user && !player.reserved) return event.preventDefault()
    const dragged = { element: elavatar, place, uid: player.uid }
    game.sitting.dragged = dragged
    // If the person leaves during the drag, it is dropped. The comparison by identity spares a
    // newer drag that has begun since.
    player.stay.add(() => {
      if (game.sitting.dragged === dragged) game.sitting.dragged = undefined
    })
    event.dataTransfer?.setData('text/plain', `place:${place}`)
    if (event.dataTransfer) event.dataTransfer.effectAllowed = 'move'
    game.around.setDragGhost?.(event, player.elPerson)
  }
  // At a board the face stands without its box.
  for (const target of [elbox, elavatar]) {
    target.ondragover = event => {
      if (!acceptDrop(player)) return
      // Elements refuse drops by default; cancelling the event is what allows one here.
      event.preventDefault()
      elbox.classList.add('dropover')
    }
    target.ondragleave = target.ondrop = () => elbox.classList.remove('dropover')
  }
}

function acceptDrop({ game, place, user, reserved }: Player): boolean {
  const { dragged } = game.sitting
  if (!dragged) return false
  // Something dragged from outside the seats has no place. It needs an id, a teacher and a seat
  // without a user.
  if (dragged.place === undefined) return Boolean(dragged.uid) && game.roles.isTeacher && !user
  // From seat to seat, anybody's drag may go to another seat that is empty or kept; only a teacher
  // may drop on a seated person.
  return dragged.place !== place && (!user || Boolean(reserved) || game.roles.isTeacher)
}

async function openSeatMenu(player: Player, event: MouseEvent): Promise<void> {
  const { game, place: seat, uid, user, stay } = player
  if (!user) return
  // Remembered before the wait below, so that the menu does not open after the user has gone
  // elsewhere.
  const from = place()
  const entry = (command: string, more: Fields, content: Markup | string) => {
    // The whole command line is encoded because it travels inside an attribute.
    const line = game.commands.mkserver(command, innerFields({ place: seat, user: uid, ...more }))
    return markup`<span data-serveraction="${fixedEncodeURIComponent(line)}">${content}</span>`
  }
  const entries = player.canManageSit ? [entry('removeplayer', {}, '{Remove}')] : []
  // The service is asked only for team mates, so other menus open without that request.
  const substitutes = isTeamMate(player) ? await askSubstitutes(player) : []
  if (substitutes.length > 0) entries.push(markup`<b class="disabled">{Substitution}</b>`)
  for (const id of substitutes) {
    entries.push(entry('askreplace', { newuser: id }, fillPlayerHTML(id, { noinfo: true, fullname: true, size: 32 })))
  }
  // The stay was taken before the wait: if the person changes meanwhile, the menu belongs to a
  // scope that has ended.
  if (!game.DONE && !from.ended) dropDownMenu(markup`${entries}`, event, { origin: game.item, within: stay })
}

function isTeamMate({ game, uid }: Player): boolean {
  const { tour } = game.info.gameInfo
  // Substitutes exist only in a team tournament for which the user is registered.
  if (!session.uid || !uid || !tour?.teams || !session.isReged(tour.id)) return false
  // The user's own event record lists the team, and the seated person must be in it.
  return readBySeat(recordOf(wsGate.getMy(`event_${tour.id}`)).players).includes(uid)
}

async function askSubstitutes({ game, place }: Player): Promise<string[]> {
  // No answer, or one without users, gives an empty list and so no heading in the menu.
  return listOf((await game.commands.send('askreplacelist', innerFields({ place })))?.users).map(readText)
}
