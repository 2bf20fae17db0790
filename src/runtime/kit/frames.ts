/**
 * Shows another address, or none, and gives the frame that does. A frame that is itself sent elsewhere leaves its
 * former address in the browser's history, where it uses up a back step; a new one in its place does not.
 */
export function replaceFrame<T extends HTMLElement>(old: T, address?: string): T {
  const frame = old.cloneNode() as T
  if (address) frame.setAttribute('src', address)
  else frame.removeAttribute('src')
  old.replaceWith(frame)
  return frame
}
