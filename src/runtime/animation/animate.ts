import { systemClock } from '../../base/clock'
import { logWarn } from '../../base/log'
import { slot } from '../../base/slots'
import { prefersStillness } from '../kit/visibility'
import { countFrames } from './frames'
import { AnimationQueue } from './queue'

export { FLIGHT_ID } from './flights'
export type { Position } from './placement'
export type { Appearance, HideOptions, Move } from './queue'

const reported = new Set<string>()

/** The page's one animation queue; card tables add their own entry to it. */
export const animate = new AnimationQueue({
  clock: systemClock,
  prefersStillness,
  isHidden: () => document.hidden,
  countFrames,
  emergency(kind, text) {
    logWarn(`animate: EMERGENCY ${text}`)
    if (reported.has(kind)) return
    reported.add(kind)
    slot('bugReport')?.(`animate: ${text}`)
  },
})

/** Card tables ask whether every placement goes through `animate.card`. */
export const useCardFacade = (): boolean => true

/** What was queued while nobody looked must not play when the user comes back. */
export function startAnimation(): void {
  document.addEventListener('visibilitychange', () => {
    if (!document.hidden) animate.flush()
  })
}
