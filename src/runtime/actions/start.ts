import { startAutoSpinner } from './auto-spinner'
import { onClick } from './click'
import { rememberPress } from './target-steps'

let isCancelled = false

/** The click that ends a drag is none: whoever took the press as a move says so. */
export function cancelNextClick(): void {
  isCancelled = true
}

/** Lets the page's markup act. */
export function startActions(): void {
  startAutoSpinner()
  document.addEventListener('click', swallowCancelled, { capture: true })
  document.addEventListener('pointerdown', rememberPress, { capture: true })
  document.addEventListener('click', onClick)
}

function swallowCancelled(event: Event): void {
  if (!isCancelled) return
  isCancelled = false
  event.stopImmediatePropagation()
  event.preventDefault()
}
