import { systemClock } from '../../base/clock'
import { logWarn } from '../../base/log'
import { slot } from '../../base/slots'
import { prefersStillness } from '../kit/visibility'
import { type CardElement, type CardPosition, moveCard } from './card-move'
import { countFrames } from './frames'
import { AnimationQueue } from './queue'
import { checkCardFacade } from './watchdog'

export type { CardElement, CardPosition } from './card-move'
export { FLIGHT_ID } from './flights'
export type { Position } from './placement'
export type { Appearance, HideOptions, Move } from './queue'

const reported = new Set<string>()

/** The page's one animation queue, with the entry that the card tables use. */
class PageAnimation extends AnimationQueue {
  /** Called after a card was placed. */
  onCard: ((card: CardElement, position: CardPosition, isAnimated: boolean) => void) | undefined = (...placed) =>
    checkCardFacade(this, ...placed)

  /** Brings a card to its place in the way that the position asks for; "error" when that is none. */
  card(card: CardElement, position: CardPosition): 'error' | undefined {
    return moveCard(this, card, position)
  }
}

export const animate = new PageAnimation({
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
