/*
 * Draws one room of a hall as a link tile and decides when that room's topic is followed. The
 * owner calls check, which sets the tile's order and hands the verdict of the door rules to show,
 * and show subscribes or unsubscribes the room. Changes of the record and the player count reach
 * the tile when the owner calls draw and count.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { toRoute } from '../../core/places/routes'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { getHiresIcon } from '../../runtime/pictures/addresses'
import { doorOrder, doorTitle, isDoorShown, namesGame, type Viewer } from './door-rules'
import type { Room } from './room'

const ICON = 192

/** A click on a link to a room opens it here; like any link it opens in another tab when asked to. */
export function follow(event: MouseEvent, open: () => void): void {
  event.stopPropagation()
  // Returning before preventDefault leaves the click to the browser, which uses the href; elements
  // around the link still do not hear it.
  if (event.ctrlKey || event.metaKey || event.shiftKey) return
  event.preventDefault()
  open()
}

/** The tile through which a hall shows one of its rooms. While it is seen, it follows the room's topic. */
export class Door {
  readonly element = construct('a.roomdoor.grayhover.skeletondoor')
  private readonly icon = construct('span.sign', this.element)
  private readonly picture = construct('img.picture[alt=][draggable=false]', this.icon)
  private readonly text = construct('span.text', this.element)
  private readonly title = construct('span.title', this.text)
  private readonly details = construct('span.details', this.text)
  private readonly counter = construct('span.counter.hideempty', this.details)
  private readonly here = construct('span.here {herenow}', this.details)
  private readonly game = construct('span.game.hideempty', this.details)
  private readonly anonymous = construct('span.anonymous.hideempty', this.details)
  isVisible = false

  constructor(
    readonly room: Room,
    open: (room: Room) => void,
  ) {
    this.element.dataset.roomid = room.location
    this.element.addEventListener('click', event => follow(event, () => open(room)))
    this.draw()
    this.count()
  }

  draw(): void {
    const { room } = this
    // Set before the record is known, so that a skeleton door is already a working link.
    this.element.setAttribute('href', `/${toRoute(room.id, room.full.location ?? room.location)}`)
    this.element.hidden = !this.isVisible || room.notfoundReason !== undefined
    if (!room.isKnown) return
    const { full } = room
    this.element.classList.remove('skeletondoor')
    const text = doorTitle(full)
    setContent(this.title, text)
    // A time in front makes the two differ: "19:30. cup" is not "cup", so the class goes.
    this.title.classList.toggle('capfirst', full.short !== undefined && text === full.short)
    setContent(this.anonymous, full.anonymous)
    const address = getHiresIcon(full.icon, ICON)
    // The src property would give the resolved absolute address, so the attribute is compared as
    // written.
    if (address && this.picture.getAttribute('src') !== address) this.picture.setAttribute('src', address)
    this.picture.hidden = !address
    setContent(this.game, namesGame(full) ? full.gamephrase : '')
  }

  count(): void {
    const { players } = this.room
    this.counter.dataset.q = String(players)
    // Zero gives an empty text, which also hides the label beside it; 17 shows both.
    this.counter.textContent = players && !env.VIZIDOVOVADI ? String(players) : ''
    this.here.hidden = !this.counter.textContent
  }

  /** Shows the door when the room in view has it. */
  check(viewed: Room, viewer: Viewer): void {
    this.element.style.order = doorOrder(this.room)
    this.show(isDoorShown(this.room, viewed, viewer), viewed)
  }

  show(on: boolean, viewed: Room | undefined): void {
    if (on === this.isVisible) return
    this.isVisible = on
    log(`Make door ${this.room.location} visible: ${on}`)
    this.element.hidden = !on
    // The room in view stays subscribed when its door is hidden; otherwise closing the doors would
    // cut off the room the user is in.
    if (on || this.room === viewed) this.room.subscribe()
    else this.room.unsubscribe()
  }
}
