import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { reportFailure } from '../../base/log'
import { fillSlot } from '../../base/slots'
import { wsGate } from '../../gate/ws-gate'
import { myTeamIds } from './my-door'
import type { RoomView } from './view'

declare module '../../base/bus' {
  interface BusEvents {
    /** The phone app's test builds show their version in the lobby. */
    versionblock: HTMLElement
  }
}

const CHECK_MS = 20_000
const CHECK_SHARE = 0.1

/** Lets the view follow what happens to the user, the connection and the lists. */
export function followEvents(view: RoomView): void {
  const { doors, controls, clubs, tables, rooms } = view
  Bus.on('goroom', location => void view.goroom(location))
  Bus.on('roomback', () => goBack(view))
  Bus.on('connected', () => view.restoreSubscriptions())
  Bus.on('refreshroom', () => {
    if (!view.viewRoom) return
    view.dropSubscriptions()
    view.updateObjects()
    view.restoreSubscriptions()
  })
  Bus.on('loggedin', () => controls.check())
  Bus.on(['loggedin', 'loggedout'], () => doors.checkVisibility())
  Bus.on('loggedout', () => clubs.show())
  Bus.on('checkmyteams', () => view.showClubs())
  // They may have been told before there was a lobby.
  clubs.show()
  const checkPointer = () => tables.checkPointer()
  Bus.on('listchanged', list => {
    if (list !== tables.active || !view.viewRoom) return
    tables.checkMany(view.viewRoom)
    controls.checkEmptiness()
    doors.tablesChanged()
    Bus.delay(checkPointer)
  })
  Bus.on('firstloaded', id => {
    if (id === view.viewRoom?.id.replace('user_', '')) view.updateObjects()
  })
  Bus.on('resolveorigin', question => {
    if (question.origin === 'club') question.object = view.viewRoom?.team
  })
  const version = document.getElementById('versionstatus')
  if (version) view.holder.append(version)
  Bus.on('versionblock', strip => view.holder.append(strip))
  fillSlot('roomTitleOf', id => rooms.get(`room_${id}`)?.full.title)
  watchSubscription(view)
}

/** A step back from the room, or from the page that stands in its place. */
function goBack({ road, viewRoom, rooms }: RoomView): void {
  const page = road.pages?.shown()
  if (page) Bus.fire('golocation', /^messages-/.test(page) ? 'messages' : '')
  else if (road.hasMyPages && myTeamIds().includes(viewRoom?.tid ?? '')) Bus.fire('golocation', 'my/teams')
  else if (viewRoom) {
    const { lback, back, hall, team } = viewRoom.full
    Bus.fire('golocation', lback ?? back ?? hall ?? (team && rooms.set(team).full.location) ?? '')
  }
}

/** Catches a room that stands there but follows nothing. Some pages look, and tell it once. */
function watchSubscription(view: RoomView): void {
  if (!env.LOCALTEST && Math.random() >= CHECK_SHARE) return
  const looking = setInterval(() => {
    if (!view.isLive || view.viewRoom?.isFollowed !== false) return
    clearInterval(looking)
    const gate = JSON.stringify(wsGate.report())
    reportFailure(new Error(`room: showed+subscribed but no live subscription (${view.viewRoom.id}) | gate: ${gate}`))
  }, CHECK_MS)
}
