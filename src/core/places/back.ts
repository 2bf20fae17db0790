import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { stepBack } from '../../runtime/kit/windows'
import { type BackAction, core } from '../state'

/** Sets the one thing that the next back step does; without an action there is none. */
export function setBack(action?: BackAction): void {
  if (core.way.length === 1 && core.way[0] === action) return
  core.way = action ? [action] : []
}

/** A step back inside the client: closes the top window, or does what was set. False when there was nothing to do. */
export function goBack(): boolean {
  if (stepBack()) return true
  log(`Goback way: ${JSON.stringify(core.way)}`)
  const action = core.way.pop()
  if (!action) return false
  if (typeof action === 'function') {
    log('Go back action')
    action()
  } else if (typeof action === 'string') {
    log(`Go back fire ${action}`)
    Bus.fireNamed(action, undefined)
  } else Bus.fireNamed(action[0], action[1])
  return true
}
