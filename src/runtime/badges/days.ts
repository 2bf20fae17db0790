import { type Clock, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { DAY_MS } from '../../base/time'
import { setContent } from '../../lang/phrases'
import { formatDate } from '../../lang/region'
import { findAll } from '../queries'

const AFTER_MIDNIGHT = 3000

/** Dates as lists write them into `data-daystring`. */
export const days = {
  /** Some moment of this day. */
  now: 0,
  get TODAY() {
    return dayString(days.now)
  },
  get YESTERDAY() {
    return dayString(days.now - DAY_MS)
  },
}

export const dayString = (time: number): string => formatDate(time)

/** Keeps the names of the days right while the page stays open over midnight. The result ends it. */
export function followDays(clock: Clock = systemClock): End {
  let end: End
  const arrive = () => {
    const now = (days.now = clock.now())
    end = clock.after(new Date(now).setHours(24, 0, 0, 0) + AFTER_MIDNIGHT - now, () => {
      arrive()
      log('New day arrived, refill chats')
      for (const title of findAll('.listdaytitle[data-daystring]')) {
        const day = title.dataset.daystring ?? ''
        setContent(title, day === days.YESTERDAY ? '{Yesterday}' : day)
      }
    })
  }
  arrive()
  return () => end()
}
