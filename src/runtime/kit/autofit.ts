/**
 * Shrinks the font of single elements until their text fits. Two observers, made at the first call
 * and shared by all elements, refit on a change of size or of content. The map holds the inline
 * font size each element came with and also marks it as watched, so a second call does nothing.
 */
const inlineSizes = new WeakMap<Element, string>()
const FIT = '.autofitfont'
let sizes: ResizeObserver | undefined
let contents: MutationObserver | undefined

/** Keeps the element's text within its width by a smaller font, down to `--fit-min`. */
export function autofit<E extends HTMLElement | null | undefined>(element: E): E {
  if (!element || inlineSizes.has(element)) return element
  sizes ??= new ResizeObserver(entries => entries.forEach(({ target }) => fitFont(target as HTMLElement)))
  contents ??= new MutationObserver(fitChanged)
  inlineSizes.set(element, element.style.fontSize)
  sizes.observe(element)
  contents.observe(element, { childList: true, characterData: true, subtree: true })
  requestAnimationFrame(() => fitFont(element))
  return element
}

/**
 * Text nodes have no `closest`, so the search starts at their parent. The set fits an element
 * once, however many records name it.
 */
function fitChanged(changes: MutationRecord[]): void {
  const changed = new Set<HTMLElement>()
  for (const { target } of changes) {
    const element = target instanceof Element ? target : target.parentElement
    const fitted = element?.closest<HTMLElement>(FIT)
    if (fitted) changed.add(fitted)
  }
  for (const element of changed) fitFont(element)
}

function fitFont(element: HTMLElement): void {
  const inlineSize = inlineSizes.get(element)
  if (!element.isConnected || inlineSize === undefined) return
  // Measuring starts from the original size, so the text can also grow again when there is more
  // room.
  element.style.fontSize = inlineSize
  const { clientWidth, scrollWidth } = element
  // A width of 0 means that there is no layout to measure; the size observer calls again when it
  // gets one.
  if (clientWidth === 0 || scrollWidth <= clientWidth) return
  const style = getComputedStyle(element)
  const size = Number.parseFloat(style.fontSize) || 10
  const smallest = Number.parseFloat(style.getPropertyValue('--fit-min')) || 6
  // Both widths are rounded, and half a pixel too much would bring an ellipsis.
  const fitting = Math.floor((size * clientWidth * 10) / (scrollWidth + 1)) / 10
  // At 16px, with 100 px of room and 127 px of text, 16000 / 128 = 125 gives 12.5px. Below the
  // smallest size the text may overflow.
  element.style.fontSize = `${Math.max(smallest, fitting)}px`
}
