import { markup } from '../base/markup'
import { hide } from '../runtime/kit/elements'
import { type BigWindow, makeBigWindow } from '../runtime/kit/windows'

let offersBig: BigWindow | undefined

/** Adds an offer to the window of offers, which takes its title from the first. */
export function addOffer(element: Element, title?: string): void {
  offersBig ??= makeBigWindow(title ? { title } : {}, markup`<div class="offers"></div>`)
  offersBig.querySelector('.offers')?.append(element)
}

export const showOffers = (): void => void offersBig?.show()

export const hideOffers = (): void => {
  if (offersBig) void hide(offersBig)
}
