/** The short animations of the whole client. Floors below reach them as methods of elements, and through slots. */
import { fillSlot } from '../../base/slots'
import { rectWithoutTransform } from '../../runtime/kit/visibility'
import { arrowHint } from './arrow'
import { makeCool } from './confetti'
import { dust } from './dust'
import { bounce, explode, flashSuccess, puff, shake, showBubble, slideUp } from './motion'
import { flipHolder } from './rearrange'
import { rollTo } from './roll'
import { flyThanks } from './thanks'

export { arrowHint, explode, flipHolder, flyThanks, makeCool, puff, rollTo }

const METHODS = {
  bounce,
  dust,
  explode,
  flashSuccess,
  getRectWithoutTransform: rectWithoutTransform,
  puff,
  shake,
  showBubble,
  slideUp,
}

for (const [name, method] of Object.entries<(element: never, ...given: never[]) => unknown>(METHODS)) {
  // A plain function, not an arrow, because `this` must be the element it is called on:
  // card.shake() runs shake(card).
  const value = function (this: Element, ...given: never[]) {
    return method(this as never, ...given)
  }
  // Not enumerable, so the names stay out of for...in loops over elements; writable and
  // configurable, so a method can be replaced or defined again.
  Reflect.defineProperty(Element.prototype, name, { value, writable: true, configurable: true })
}
for (const [name, value] of Object.entries({ arrowHint, flipHolder, makeCool, rollTo }))
  Reflect.set(window, name, value)

// The slot passes the delay as a bare number of milliseconds, while bounce takes animation
// options.
fillSlot('bounce', (element, delay = 0) => bounce(element, { delay }))
fillSlot('shake', shake)
fillSlot('arrowHint', arrowHint)
