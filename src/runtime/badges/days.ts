import { Bus } from '../../base/bus'
import { type Clock, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import { daysLater } from '../../base/time'
import { setContent } from '../../lang/phrases'
import { formatDate } from '../../lang/region'

declare module '../../base/bus' {
  interface BusEvents {
    /** Midnight has passed. */
    newday: undefined
  }
}

/** Timers stand still while the device sleeps; the date goes on. */
const LONGEST_WAIT = 60_000

let clock: Clock = systemClock

/** Dates as lists write them into `data-daystring`. */
export const days = {
  get TODAY() {
    return dayString(clock.now())
  },
  get YESTERDAY() {
    return dayString(daysLater(clock.now(), -1))
  },
}

export const dayString = (time: number): string => formatDate(time)

/** Titles that will read otherwise tomorrow, also those out of the page. */
const changing = new Set<WeakRef<HTMLElement>>()

/** Writes "Today", "Yesterday" or the date, and keeps that right. */
export function nameDay(title: HTMLElement, day: string): void {
  title.dataset.daystring = day
  if (drawDay(title, day)) changing.add(new WeakRef(title))
}

/** Tells whether the name holds for this day only. */
function drawDay(title: HTMLElement, day: string): boolean {
  const name = day === days.TODAY ? '{Today}' : day === days.YESTERDAY ? '{Yesterday}' : undefined
  setContent(title, name ?? day)
  return name !== undefined
}

/** Keeps the names of the days right while the page stays open over midnight. The result ends it. */
export function followDays(given: Clock = systemClock): () => void {
  clock = given
  const scope = new Scope()
  let today = days.TODAY
  const check = () => {
    if (today === days.TODAY) return
    today = days.TODAY
    log('New day arrived, refill chats')
    for (const held of changing) {
      const title = held.deref()
      if (!title || !drawDay(title, title.dataset.daystring ?? '')) changing.delete(held)
    }
    Bus.fire('newday')
  }
  const wait = () => {
    const now = clock.now()
    scope.after(clock, Math.min(LONGEST_WAIT, new Date(now).setHours(24, 0, 0, 0) - now), () => {
      check()
      wait()
    })
  }
  wait()
  scope.listen(document, 'visibilitychange', check)
  return () => scope.end()
}
