import { Bus } from '../../base/bus'
import { coreParams } from '../../base/params'
import { isGuest, session } from '../../gate/session'
import { construct } from '../../runtime/kit/elements'
import { Door } from './door'
import type { Room, Rooms } from './room'

/** The home room leads everywhere. Most others have no doors: their tables wait unseen until that is known. */
const HOME_SKELETONS = 11

/** The doors of the hall in view. */
export class Doors {
  readonly area = construct('.doors')
  private readonly doors = new Map<Room, Door>()
  private readonly skeletons: HTMLElement[] = []
  private hall: Room | undefined
  /** The room for whose doors others stand in. */
  private awaited: Room | undefined

  constructor(
    private readonly rooms: Rooms,
    private readonly viewed: () => Room | undefined,
    private readonly open: (room: Room) => void,
    private readonly areTablesComing: () => boolean,
  ) {
    // "Tomorrow" has become today.
    Bus.on('newday', () => {
      for (const door of this.doors.values()) door.draw()
    })
  }

  isHall(room: Room): boolean {
    return room === this.hall
  }

  /** Follows the doors of another hall. */
  setHall(hall: Room): void {
    if (hall === this.hall) return
    this.hall?.unsubscribedoors()
    this.hall = hall
    hall.subscribedoors()
  }

  /** Shows a door for every room that the hall lists. */
  check(): void {
    const viewed = this.viewed()
    if (viewed && this.hall?.doors) {
      const listed = new Set(this.hall.doors.map(entry => this.rooms.set(entry)))
      for (const room of listed) {
        const door = this.doorOf(room)
        if (door.element.parentElement !== this.area) this.area.append(door.element)
      }
      for (const [room, door] of this.doors) {
        if (listed.has(room)) continue
        door.show(false, viewed)
        door.element.remove()
      }
      this.checkVisibility()
    }
    this.keepPlaces()
  }

  /** The places of doors may have waited for the tables. */
  tablesChanged(): void {
    if (this.awaited) this.keepPlaces()
  }

  checkVisibility(): void {
    const viewed = this.viewed()
    if (!viewed) return
    const viewer = {
      uin: session.uid,
      isGuest: isGuest(),
      closedRoomLimit: coreParams().closedRoomUidLimit ?? Number.POSITIVE_INFINITY,
    }
    for (const door of this.doors.values()) if (door.element.parentElement) door.check(viewed, viewer)
  }

  /** The room's record or count has changed. */
  redraw(room: Room): void {
    const door = this.doors.get(room)
    door?.draw()
    door?.count()
  }

  /** Nobody looks: the rooms behind the doors are not followed. */
  close(): void {
    for (const door of this.doors.values()) door.show(false, this.viewed())
  }

  private doorOf(room: Room): Door {
    let door = this.doors.get(room)
    if (!door) this.doors.set(room, (door = new Door(room, this.open)))
    return door
  }

  /** Until the doors have come, others stand in for them, so that the tables below do not jump. */
  private keepPlaces(): void {
    const viewed = this.viewed()
    const hasDoor = [...this.doors.values()].some(door => door.isVisible)
    if (viewed?.hall === viewed && viewed?.hasDoors && !viewed.doors) this.awaited = viewed
    // A room without doors lets their places go when its tables come: one change instead of two.
    else if (viewed !== this.awaited || hasDoor || !this.areTablesComing()) this.awaited = undefined
    const isAwaited = this.awaited !== undefined
    const count = viewed?.id === 'room_9' ? HOME_SKELETONS : 0
    this.area.classList.toggle('awaited', isAwaited && count === 0)
    while (isAwaited && this.skeletons.length < count) this.skeletons.push(construct('.roomdoor.skeletondoor'))
    this.skeletons.forEach((skeleton, at) => {
      if (isAwaited && at < count) this.area.append(skeleton)
      else skeleton.remove()
    })
  }
}
