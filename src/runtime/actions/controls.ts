import { log } from '../../base/log'
import { hide, show } from '../kit/elements'
import { getAttr } from '../settings'

const SHOWN_MS = 5000

let areOn = false
let offTimer: ReturnType<typeof setTimeout> | undefined

/** A click on the bare page: shows the bug report icon for a while, for those who want it, or hides it again. */
export function toggleControls(): void {
  clearTimeout(offTimer)
  areOn = !areOn
  log(`Controls ${areOn ? 'ON' : 'OFF'}`)
  const icon = getAttr('bugreporticonvisible') && document.getElementById('bugreporticon')
  if (!icon) return
  if (!areOn) {
    hide(icon)
    return
  }
  show(icon)
  offTimer = setTimeout(() => {
    areOn = false
    hide(icon)
  }, SHOWN_MS)
}
