import { sleep } from '../../base/clock'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { prefersStillness } from '../../runtime/kit/visibility'
import { ended } from './motion'

const rolling = new WeakSet<Element>()

/** Turns the element over and makes the change while its edge faces the reader. The change is made in any case. */
export async function rollTo(element: HTMLElement, change: () => void): Promise<void> {
  const before = rolling.has(element) || document.hidden || prefersStillness() ? 0 : element.offsetWidth
  if (!before) return change()
  rolling.add(element)
  const turned = (degrees: number) => ({ rotate: `x ${degrees}deg`, opacity: degrees ? 0.15 : 1 })
  try {
    try {
      await within(400, element.animate([turned(0), turned(90)], { duration: 160, easing: 'ease-in' }))
    } finally {
      change()
    }
    const after = element.offsetWidth
    const back = [element.animate([turned(-90), turned(0)], { duration: 160, easing: 'ease-out' })]
    if (Math.abs(after - before) > 1) {
      back.push(element.animate({ width: [`${before}px`, `${after}px`] }, { duration: 240, easing: 'ease-out' }))
    }
    await Promise.all(back.map(animation => within(600, animation)))
  } catch (failure) {
    log(`rollTo failed: ${messageOf(failure)}`)
  } finally {
    rolling.delete(element)
  }
}

/** A page that is hidden meanwhile ends no animation. */
async function within(ms: number, animation: Animation): Promise<void> {
  await Promise.race([ended(animation), sleep(ms)])
  animation.cancel()
}
