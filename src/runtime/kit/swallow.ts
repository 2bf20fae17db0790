import type { End } from '../../base/scope'

/**
 * The next click of the page means nothing: a drag, a long press or a press beside a menu ends in it. The result takes
 * that back, for when no click has come.
 */
export function swallowNextClick(): End {
  const options = { capture: true, once: true }
  const swallow = (event: Event) => {
    event.stopImmediatePropagation()
    event.preventDefault()
  }
  window.addEventListener('click', swallow, options)
  return () => window.removeEventListener('click', swallow, options)
}
