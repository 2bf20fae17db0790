import { env } from '../../base/env'

/** Rooms by these numbers are the same in every edition. */
const OWN_ROOMS = [9, 20]

/** The topic that a short form of a room's id stands for: "T77" is "event_77", "C5" "team_5", "3" "room_3". */
export function prefixMe(text: string): string {
  const number = text.trim() ? Number(text) : 0
  if (number) return `${(env.ZENTOLA || env.OZVENA) && !OWN_ROOMS.includes(number) ? 'team' : 'room'}_${number}`
  return text.replace(/^T(?=\d+$)/, 'event_').replace(/^C(?=\d+$)/, 'team_')
}

/** The number of a topic, or whatever stands behind its first "_". */
export const postfixOf = (topic: string): string => topic.split('_').slice(1).join('_')

export type RoomType = 'team' | 'room' | 'event'

export const typeOf = (topic: string): RoomType | undefined =>
  /^(team|room|event)_/.exec(topic)?.[1] as RoomType | undefined

/** The room of a resolved location: "T77/board/3" begins with the tournament's. Undefined when it names none. */
export function roomIn(item: string): string | undefined {
  const place = /^(?:(?:room|team|event|user)_|[TC])\d+/.exec(item)?.[0]
  return place && prefixMe(place)
}
