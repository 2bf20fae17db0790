/** One click on its way through the vocabulary of `data-…` attributes. */
export interface Click {
  readonly event: MouseEvent
  /** Something other than these steps deals with the click: no card opens by itself, nothing closes on it. */
  handled: boolean
}

/** "end": the click is dealt with. "break": no element further out is asked. Nothing: the next step is. */
export type Outcome = 'end' | 'break' | undefined
export type Step<E extends HTMLElement = HTMLElement> = (element: E, click: Click) => Outcome

/** Ends a click for the page and for the platform. */
export function claim({ event }: Click): 'end' {
  event.stopPropagation()
  event.preventDefault()
  return 'end'
}
