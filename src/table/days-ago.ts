import { checkMS, DAY_MS } from '../base/time'
import { readerLocale } from '../lang/region'

const localDay = (time: number) => Math.floor((time - new Date(time).getTimezoneOffset() * 60_000) / DAY_MS)

/** How long ago a time in seconds or a date text was, in days of the reader's calendar; empty for an unreadable one. */
export function daysAgoText(time: number | string, now = Date.now()): string {
  const days = localDay(now) - localDay(typeof time === 'number' ? checkMS(time) : Date.parse(time))
  if (Number.isNaN(days)) return ''
  if (days <= 1) return days === 1 ? '{Yesterday}' : '{Today}'
  return new Intl.RelativeTimeFormat(readerLocale(), { numeric: 'always' }).format(-days, 'day')
}
