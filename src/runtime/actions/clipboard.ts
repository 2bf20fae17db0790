/*
 * Writes a text to the system clipboard and confirms it on screen after success; without a
 * clipboard nothing happens, and a failure is just logged.
 */
import { log } from '../../base/log'
import { setContent } from '../../lang/phrases'
import { construct, prefersStillness } from '../kit/elements'
import { toast } from '../kit/toast'

const BUBBLE_MS = 1300

/** Copies a text and says so beside the element; "*" stands for the element's own text. */
export async function toClipboard(element: HTMLElement, given: string): Promise<void> {
  const text = given === '*' ? element.textContent.trim() : given
  if (!navigator.clipboard) return
  log(`Toclipboard ${text}`)
  try {
    await navigator.clipboard.writeText(text)
  } catch (failure) {
    log(`Toclipboard failed: ${(failure as Error).message}`)
    return
  }
  const { left, top, width } = element.getBoundingClientRect()
  // An element without width, a hidden one for instance, gives the bubble no place to stand.
  if (width === 0) return toast('{Copied}')
  if (!prefersStillness()) element.animate({ scale: [1, 1.06, 1] }, 200)
  // A modal dialog covers the body, so the bubble has to live inside it.
  const bubble = construct('span.copiedbubble', element.closest('dialog[open]') ?? document.body)
  setContent(bubble, '{Copied}')
  // The element's middle: left 100 and width 40 give 120px.
  bubble.style.left = `${left + width / 2}px`
  bubble.style.top = `${top}px`
  setTimeout(() => bubble.remove(), BUBBLE_MS)
}
