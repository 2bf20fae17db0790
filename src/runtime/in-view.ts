/** An element that wants to know whether it can be seen; its owner lets `visibilityObserver()` observe it. */
interface WatchedElement extends Element {
  toggleVisibility?(isInView: boolean): void
  /** The last answer. */
  _visibility?: boolean
}

let observer: IntersectionObserver | undefined

/** One observer for all elements: a hall shows hundreds of people. */
export const visibilityObserver = (): IntersectionObserver =>
  (observer ??= new IntersectionObserver(entries => {
    const latest = new Map(entries.map(({ target, isIntersecting }) => [target as WatchedElement, isIntersecting]))
    for (const [element, isInView] of latest) {
      element._visibility = isInView
      element.toggleVisibility?.(isInView)
    }
  }))
