import { env } from '../../base/env'
import { checkMS } from '../../base/time'
import { homeRoom } from '../../core/places/routes'
import { numberOf, recordOf, textOf } from '../../gate/read'
import { dayString } from '../../runtime/badges/days'
import { timerHHMM } from '../../runtime/kit/times'

/** What the header can show: a room, a club, a tournament, a chat. */
export interface TitleRecord {
  id?: string | undefined
  itemid?: string | undefined
  title?: string | undefined
  titleFull?: string | undefined
  location?: string | undefined
  /** "team", "tour" … */
  type?: string | undefined
  team?: unknown
  picture?: string | undefined
  icon?: string | undefined
  /** In seconds or milliseconds. */
  plantime?: number | undefined
  notime?: unknown
  gamephrase?: string | undefined
  /** How many a club has. */
  members?: number | undefined
}

const TEXTS = ['id', 'itemid', 'title', 'titleFull', 'location', 'type', 'picture', 'icon', 'gamephrase']

/** Reads a title that came as an event's value: a text is a title without more. */
export function readTitle(given: unknown): TitleRecord {
  const text = textOf(given)
  if (text !== undefined) return { title: text }
  const fields = recordOf(given)
  const texts = Object.fromEntries(TEXTS.map(name => [name, textOf(fields[name])]))
  return { ...fields, ...texts, members: numberOf(fields.members), plantime: numberOf(fields.plantime) }
}

const HALF_A_DAY = 43_200_000

/** "19:30. Bridge", with the date when that is not today. */
export function plannedTime({ plantime, notime, gamephrase }: TitleRecord, now = Date.now()): string {
  if (!plantime || notime) return ''
  const time = checkMS(plantime)
  const date = Math.abs(time - now) >= HALF_A_DAY ? `${dayString(time)} ` : ''
  return `${date}${timerHHMM(time)}${gamephrase ? `. ${gamephrase}` : ''}`
}

/** Whether the place is where the site begins: nothing lies behind it. */
export function isRootTitle({ location, title, itemid }: TitleRecord, root = env.domainData?.root): boolean {
  // An edition may begin in any room, and the way back from that one would lead to itself.
  if (root === undefined && itemid === homeRoom()) return true
  return (!location && !title) || location === 'home' || (root !== undefined && location === root)
}
