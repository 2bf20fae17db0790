import { log, logWarn } from '../../base/log'
import type { End } from '../../base/scope'

/** A window that is being resized tells of every frame; the log needs only the first ones. */
const MOST_NOTICES = 300

let notices = 0
let observer: ResizeObserver | undefined

/** Notes in the log a board that is not square. The sizes come with the notice, so the page is never measured. */
export function watchSquareness(board: Element): End {
  if (!globalThis.ResizeObserver) log('NO ResizeObserver')
  else observer ??= new ResizeObserver(noteOblong)
  observer?.observe(board)
  return () => observer?.unobserve(board)
}

function noteOblong(entries: readonly ResizeObserverEntry[]): void {
  if (++notices > MOST_NOTICES) return
  for (const { width, height } of entries.map(entry => entry.contentRect))
    if (width !== height) logWarn(`Adjusting board width ${width}x${height}`)
}
