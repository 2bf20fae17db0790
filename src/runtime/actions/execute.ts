import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { goLocation } from '../history'
import { loadHere, type ModuleName } from '../modules/loader'
import { withSpinner } from '../waiting'
import { tourEditor } from './features'

/** The features whose functions markup may call: data-execute="team.member". */
const FEATURES: ReadonlyMap<string, ModuleName> = new Map([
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
  const load = () => loadHere(module)
  const offered = await (click?.target instanceof HTMLElement ? withSpinner(click.target, load) : load())
  // What the method makes of the button stays.
  if (offered) await callFeature(offered, method, { ...options, target: element ?? undefined, ...element?.dataset })
}

/** Calls an export of a feature's module, else a member of its default object. */
async function callFeature(feature: object, method: string, options: object): Promise<void> {
  const offered = feature as Record<string, unknown>
  const main = offered.default as Record<string, unknown> | undefined
  const found = offered[method] ?? main?.[method]
  if (typeof found === 'function') await found.call(main, options)
  else log(`no ${method} is offered`)
}
