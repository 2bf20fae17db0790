import { setContent } from '../lang/phrases'
import { icon } from '../runtime/icons'

/** What an empty list says, and what can be done about it: the caption of each button, and what it does. */
export interface EmptyOffer {
  text: string
  main?: readonly [caption: string, press: () => void] | undefined
  other?: readonly [caption: string, press: () => void] | undefined
}

/** Lies over an empty list of people. */
export class EmptyCover {
  private element: HTMLElement | undefined
  private shown = ''

  constructor(private readonly parent: Element) {}

  show(offer: EmptyOffer | undefined): void {
    const wanted = offer ? [offer.text, offer.main?.[0], offer.other?.[0]].join('\n') : ''
    // Made anew it would fade in again.
    if (wanted === this.shown) return
    this.shown = wanted
    this.element?.remove()
    this.element = offer && makeCover(offer)
    if (this.element) this.parent.append(this.element)
  }
}

function makeCover({ text, main, other }: EmptyOffer): HTMLElement {
  const cover = make('div', 'emptylist')
  cover.innerHTML = icon('users').html
  cover.append(make('p', 'soft', text))
  if (main) cover.append(make('button', 'primary', ...main))
  if (other) cover.append(make('button', 'control blue', ...other))
  return cover
}

function make(tag: 'p' | 'div' | 'button', name: string, text = '', press?: () => void): HTMLElement {
  const element = document.createElement(tag)
  element.className = name
  setContent(element, text)
  if (press) element.onclick = press
  return element
}
