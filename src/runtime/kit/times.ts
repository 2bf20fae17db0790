import { formatNumber, readerLocale } from '../../lang/region'

const SECOND = 1000

export const pad00 = (number: number): string => (number < 10 ? `0${number}` : String(number))

/**
 * A duration: 65000 is "01:05", an hour more "01:01:05"; from a day on, or with `words`, "1d 2h 5m" in the reader's
 * language. `seconds` adds them to words of less than an hour; `coarse` drops the minutes from 12 hours on.
 */
export function timerHHMMSS(ms: number, words = false, seconds = false, coarse = false): string {
  if (ms < 0) return '00:00'
  const total = Math.floor(ms / SECOND)
  const allHours = Math.floor(total / 3600)
  const minutes = coarse && allHours >= 12 ? 0 : Math.floor(total / 60) % 60
  const days = Math.floor(allHours / 24)
  if (!words && days === 0) {
    const parts = allHours > 0 ? [allHours, minutes, total % 60] : [minutes, total % 60]
    return parts.map(pad00).join(':')
  }
  const hours = allHours % 24
  const parts = [
    days > 0 && unitText(days, 'day'),
    hours > 0 && unitText(hours, 'hour'),
    minutes > 0 && unitText(minutes, 'minute'),
    seconds && hours === 0 && unitText(total % 60, 'second'),
  ]
  return parts.filter(Boolean).join(' ')
}

/** The clock time of a moment, now without one: "09:05" in every language. */
export const timerHHMM = (ms?: number): string =>
  new Date(ms || Date.now()).toLocaleTimeString('ru-RU', { hour: '2-digit', minute: '2-digit' })

/** "5m", and "5 мин" in languages that have no single letters for it. */
const unitText = (value: number, unit: 'day' | 'hour' | 'minute' | 'second') =>
  formatNumber(value, { style: 'unit', unit, unitDisplay: readerLocale().startsWith('en') ? 'narrow' : 'short' })
