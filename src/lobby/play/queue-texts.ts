import { numberOf, recordOf } from '../../gate/read'
import { formatNumber } from '../../lang/region'

/** What a queue's counter ("3" or "3+1") shows until the service has counted the user in or out. */
export function adjustCount(count: string, isJoining: boolean): string {
  if (!count) return isJoining ? '1' : ''
  const [first = '', second] = count.split('+')
  if (isJoining) return `${first}+${(Number(second) || 0) + 1}`
  if (second !== undefined) return `${first}+${Math.max(0, Number(second) - 1)}`
  return Number(first) > 1 ? String(Number(first) - 1) : ''
}

const SHORT_WAITS = [5, 10, 15, 20, 30, 45]

/** A wait as roughly as anybody cares to know it. */
export function waitCaption(seconds: number): string {
  if (seconds < 53) {
    const distance = (wait: number) => Math.abs(wait - seconds)
    return `${SHORT_WAITS.reduce((best, wait) => (distance(wait) < distance(best) ? wait : best))}{sec}`
  }
  const halves = Math.floor((seconds + 15) / 30)
  return `${halves < 4 ? formatNumber(halves / 2) : Math.floor((seconds + 30) / 60)}{min}`
}

/** The line for a `waitest` record, {"premium":20,"all":100}; those who pay wait less. */
export function waitEstimate(value: unknown, user: 'premium' | 'club' | 'all'): string {
  const given = (kind: string) => {
    const seconds = numberOf(recordOf(value)[kind])
    return seconds !== undefined && seconds >= 0 ? seconds : undefined
  }
  const all = given('all') ?? given('club') ?? given('premium')
  const club = given('club') ?? all
  const seconds = { all, club, premium: given('premium') ?? club }[user]
  return seconds === undefined ? '' : `{Waiting} ~${waitCaption(seconds)}`
}
