/** The first element that matches, in the page's body or inside `root`. */
export function find<T extends Element = HTMLElement>(selector: string, root?: ParentNode): T | null {
  return (root ?? document.body)?.querySelector<T>(selector) ?? null
}

/** Every element that matches, in document order; none while the page has no body. */
export function findAll<T extends Element = HTMLElement>(selector: string, root?: ParentNode): T[] {
  return [...((root ?? document.body)?.querySelectorAll<T>(selector) ?? [])]
}

/**
 * Looks around an element: ".card^.title" is the title inside the closest card around it, ".title" the one inside
 * the element itself.
 */
export function findUp<T extends Element = HTMLElement>(element: Element, spec: string): T | null {
  const [first = '', second] = spec.split('^')
  if (second === undefined) return element.querySelector<T>(first)
  return element.closest(first)?.querySelector<T>(second) ?? null
}

let parking: HTMLElement | undefined

/** A hidden element in the body, where features park elements that they keep. */
export function invisibleBody(): HTMLElement {
  if (!parking) {
    parking = document.createElement('div')
    parking.className = 'display_none'
    document.body.append(parking)
  }
  return parking
}

/** Whether the element is drawn, and neither hidden nor faded out. */
export const isSeen = (element: Element): boolean =>
  element.checkVisibility({ opacityProperty: true, visibilityProperty: true })
