import { log } from '../../base/log'
import { showBugButton } from '../reports/bug-icon'

const SHOWN_MS = 5000

let areOn = false
let offTimer: ReturnType<typeof setTimeout> | undefined

/** A click on the bare page: shows the bug report icon for a while, for those who want it, or hides it again. */
export function toggleControls(): void {
  clearTimeout(offTimer)
  areOn = !areOn
  log(`Controls ${areOn ? 'ON' : 'OFF'}`)
  showBugButton(areOn)
  if (!areOn) return
  offTimer = setTimeout(() => {
    areOn = false
    showBugButton(false)
  }, SHOWN_MS)
}
