import { markup } from '../base/markup'
import { hide } from '../runtime/kit/elements'
import { type BigWindow, makeBigWindow } from '../runtime/kit/windows'

let offersBig: BigWindow | undefined

/** Adds an offer to the window of offers. */
export function addOffer(element: Element): void {
  offersBig ??= makeBigWindow(markup`<div class="offers"></div>`)
  offersBig.firstElementChild?.append(element)
}

export const showOffers = (): void => void offersBig?.show()

export const hideOffers = (): void => {
  if (offersBig) void hide(offersBig)
}
