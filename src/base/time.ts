export const HOUR_MS = 3_600_000
export const DAY_MS = 24 * HOUR_MS

/** The same time of another day: the one on which the clocks are changed has 23 or 25 hours. */
export function daysLater(time: number, days: number): number {
  const date = new Date(time)
  return date.setDate(date.getDate() + days)
}

const LAST_SECONDS = 999_999_999_999

/** Milliseconds from a time that the service gives either in seconds or in milliseconds. */
export function checkMS(value: number | string): number {
  const time = Number(value)
  return time > LAST_SECONDS ? time : time * 1000
}
