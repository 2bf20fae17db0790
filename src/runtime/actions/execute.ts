import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { goLocation } from '../history'
import { loadModule, type ModuleName } from '../modules/loader'
import { setSpinner } from '../waiting'
import { callFeature, tourEditor } from './features'

/** The features whose functions markup may call: data-execute="team.member". */
const FEATURES = new Map([
  ['bugreport', 'mods/bugreport'],
  ['expert', 'mods/expert'],
  ['tools', 'mods/tools'],
  ['toureditnew', 'mods/touredit_tools'],
  ['tg', 'mods/tg'],
  ['inv', 'mods/inv'],
  ['usersview', 'mods/usersview'],
  ['team', 'mods/team'],
  ['chat', 'mods/chat'],
  ['teamadmin', 'mods/teamadmin'],
  ['userinfo', 'mods/userinfo'],
  ['upload', 'mods/upload'],
])

export interface ActionOptions {
  /** The action, instead of the element's `data-execute`. */
  execute?: string
  [name: string]: unknown
}

/**
 * Runs an action by its name: "team.member" calls `member` of the clubs, "edit" a form tool. The function gets the
 * options, with every data attribute of the element among them and the element as `target`.
 */
export async function execute(
  event?: Event | string | null,
  element?: HTMLElement | null,
  options: ActionOptions = {},
): Promise<void> {
  const action = options.execute ?? element?.dataset.execute ?? (typeof event === 'string' ? event : '')
  log(`Executing ${action}`)
  const click = event instanceof Event ? event : undefined
  click?.stopPropagation()
  click?.preventDefault()
  const [first = '', second] = action.split('.')
  const [feature, method] = second === undefined ? ['tools', first] : [first, second || 'default']
  if (feature === 'golocation') return goLocation(method)
  if (feature === 'login' || (second === undefined && first === 'login')) return Bus.fire('signin')
  const module = feature === 'touredit' ? tourEditor() : FEATURES.get(feature)
  if (method === 'signout' && (second === undefined || !module)) return slot('signout')?.()
  if (!module) return
  const pressed = click?.target instanceof HTMLElement ? click.target : undefined
  if (pressed) setSpinner(pressed, true)
  try {
    await loadModule(module as ModuleName)
  } finally {
    if (pressed) setSpinner(pressed, false)
  }
  // What the method makes of the button stays.
  await callFeature(module, method, { ...options, target: element ?? undefined, ...element?.dataset })
}
