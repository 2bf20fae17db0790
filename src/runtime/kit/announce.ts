import { type Content, setContent } from '../../lang/phrases'
import { getTopBigWindow } from './closing'
import { construct } from './construct'

/** A reader hears only what comes into a region that it knows already. */
const NOTICED_MS = 100
const KEPT_MS = 5000

let region: HTMLElement | undefined

/** Tells whoever listens to the page instead of looking at it; the focus stays where it is. */
export function announce(content: Content): void {
  region ??= construct('.announcer[aria-live=polite]')
  // Under a window nothing is heard.
  const host = getTopBigWindow() ?? document.body
  if (region.parentElement !== host) host.append(region)
  const line = document.createElement('p')
  setContent(line, content)
  setTimeout(() => region?.append(line), NOTICED_MS)
  setTimeout(() => line.remove(), KEPT_MS)
}
