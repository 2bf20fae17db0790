import { env } from '../../base/env'
import { checkMS, DAY_MS, daysLater } from '../../base/time'
import { phrases } from '../../lang/active'
import { localizePlain } from '../../lang/phrases'
import { timerHHMM } from '../../runtime/kit/times'
import type { RoomRecord } from './record'
import type { Room } from './room'

declare module '../../base/params' {
  interface CoreParams {
    /** Users with a higher number do not see the edition's closed room. */
    closedRoomUidLimit?: number
  }
}
declare global {
  interface Window {
    /** How the page that embeds the client arranges its hall. */
    projectHalls?: {
      guestNoTours?: boolean
      /** Locations that guests do not see. */
      guestHidden?: readonly string[]
      order?: readonly string[]
    }
  }
}

/** Who looks at the doors. */
export interface Viewer {
  uin: string | undefined
  isGuest: boolean
  closedRoomLimit: number
}

const CLOSED_ROOM = 'room_41'

/** Whether the hall in view shows the room as a door. */
export function isDoorShown(room: Room, viewed: Room, viewer: Viewer): boolean {
  const { hall } = viewed
  const isListed = hall.doors?.some(entry => entry === room.subId || entry.split('_').at(-1) === room.location)
  const isHere = viewed.type === 'team' || hall === viewed || (!viewed.full.dynamic && room.full.dynamic)
  return Boolean(isListed && isHere) && !isClosedTo(room, viewer)
}

function isClosedTo(room: Room, { uin, isGuest, closedRoomLimit }: Viewer): boolean {
  if (env.ZENTOLA && room.id === CLOSED_ROOM && (!uin || Number(uin) > closedRoomLimit)) return true
  const setup = isGuest ? globalThis.window?.projectHalls : undefined
  return Boolean(setup && ((setup.guestNoTours && room.isTourDoor) || setup.guestHidden?.includes(room.location)))
}

/** The door's place in the arrangement of the embedding page. */
export function doorOrder(room: Room): string {
  const order = globalThis.window?.projectHalls?.order
  if (!order) return ''
  const place = order.indexOf(room.location)
  return String(place < 0 ? 100 : place)
}

/** "Pref", or "19:30. Spring Cup" for what has its time. */
export function doorTitle(full: RoomRecord, now = Date.now()): string {
  const title = full.short ?? full.title ?? ''
  const time = checkMS(full.sessiontime ?? full.plantime ?? 0)
  return time > now - DAY_MS ? `${doorTime(time, now)}. ${title}` : title
}

/** The time of day today, "Tomorrow", else the date: "5 Mar". */
export function doorTime(time: number, now = Date.now(), language = phrases.language || 'en'): string {
  if (!time) return ''
  const day = (moment: number) => new Date(moment).toDateString()
  if (day(time) === day(now)) return timerHHMM(time)
  if (day(time) === day(daysLater(now, 1))) {
    const word = new Intl.RelativeTimeFormat(language, { numeric: 'auto' }).format(1, 'day')
    return word.charAt(0).toUpperCase() + word.slice(1)
  }
  return new Date(time).toLocaleDateString(language, { day: 'numeric', month: 'short' })
}

/** Whether the door names its game besides its title. */
export function namesGame({ gamephrase, short, title }: RoomRecord): boolean {
  const plain = (text = '') => localizePlain(text).replace(/[{}]/g, '').trim().toLowerCase()
  return Boolean(gamephrase) && plain(gamephrase) !== plain(short ?? title)
}
