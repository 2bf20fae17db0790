import { phraseWith } from '../../base/text'
import { readText } from '../../gate/read'
import { timerHHMMSS } from '../../runtime/kit/times'
import { isStoredId } from '../../runtime/pictures/addresses'

export type Group = Record<string, unknown>
/** The settings of a tournament by group, as `createtournament` takes them. */
export type Groups = { common: Group; conventions: Group } & Record<string, Group>

/** Sorts a form's values into their groups; the inner fields of sub-sheets ("common.time.add") are left out. */
export function groupValues(values: Readonly<Record<string, unknown>>): Groups {
  const groups: Groups = { common: {}, conventions: {} }
  for (const [name, value] of Object.entries(values)) {
    const full = name.includes('.') ? name : name.startsWith('_') ? `conventions.${name.slice(1)}` : `common.${name}`
    const [group = '', key = '', inner] = full.split('.')
    if (group !== 'description' && inner === undefined) (groups[group] ??= {})[key] = value
  }
  const { common } = groups
  // The icon of the game only stands in for a logo.
  if ('logo' in common && !isStoredId(readText(common.logo))) common.logo = ''
  if (common.starttime) common.startunixtime = Math.floor(new Date(readText(common.starttime)).getTime() / 1000)
  else if (common.startunixtime) common.startunixtime = Number(common.startunixtime)
  return groups
}

/** Whether the number of rounds means nothing under the chosen system. */
export function roundsAreIdle({ common: { movement } }: Groups, isDemo: boolean): boolean {
  return movement === 'auto' ? isDemo : Boolean(movement) && movement !== 'swiss'
}

/** Whether "common.movement=playoff" holds. */
export function holds(groups: Groups, condition: string): boolean {
  const words = Object.entries(groups).flatMap(([group, fields]) =>
    Object.entries(fields).map(([key, value]) => ` ${group}.${key}=${readText(value)}`),
  )
  return `${words.join('')} `.includes(` ${condition} `)
}

const FIVE_MINUTES = 300_000

/** Half an hour from now, on a round five minutes; ms. */
export const defaultStart = (now: number): number => Math.floor((now + 6 * FIVE_MINUTES) / FIVE_MINUTES) * FIVE_MINUTES

/** "2026-03-05T19:30", as a field for a local date and time holds it. */
export const localTime = (ms: number): string =>
  new Date(ms - new Date(ms).getTimezoneOffset() * 60_000).toISOString().slice(0, 16)

/** "🕒 1h 30m" for 5400. */
export const approxtimeStr = (seconds: number | undefined): string =>
  seconds ? `🕒 ${timerHHMMSS(seconds * 1000, true)}` : '🕒'

/** What the user is told of a tournament that starts in so many minutes; undefined: its start is not known. */
export function successText(minutes: number | undefined): string {
  if (minutes === undefined || minutes < 0) return '{Success}'
  return `{Success}. ${phraseWith('Startsinspan', timerHHMMSS(minutes * 60_000, true))}`
}
