/*
 * Connects the document's events to their handlers; the two capture listeners see an event before
 * the bubbling `onClick`.
 */
import { startAutoSpinner } from './auto-spinner'
import { onClick } from './click'
import { rememberPress } from './target-steps'

/** Lets the page's markup act. */
export function startActions(): void {
  startAutoSpinner()
  document.addEventListener('pointerdown', rememberPress, { capture: true })
  document.addEventListener('click', onClick)
}
