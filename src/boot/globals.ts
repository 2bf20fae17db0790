import { type Env, env } from '../base/env'
import { log } from '../base/log'
import { modules } from '../base/registry'
import { doFromOutside, playFromOutside } from '../core/commands/outside'
import { type Crells, core } from '../core/state'
import { User } from '../core/users/user'
import { session, setUid } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { localize } from '../lang/phrases'
import { kobrLang } from '../lang/start'
import * as kit from '../runtime/kit/elements'
import { doSelect, fillSelect } from '../runtime/language-picker'
import { gameLoaders } from '../runtime/modules/game-modules'
import { ELEMENT_METHODS, IMAGE_METHODS, type Methods } from './element-methods'
import { NAMES, VALUES } from './page-names'

/*
 * What the page around the client, and the game service in its replies, reach by name. Our own code imports what it
 * uses.
 */

/** Makes the client's names known. To be called once the page knows where it runs. */
export function installGlobals(): void {
  Object.assign(modules, (window as { modules?: object }).modules, { user: User })
  for (const [name, value] of Object.entries(NAMES)) put(window, name, { value, writable: true })
  Object.assign(wsGate, { play: playFromOutside, do: doFromOutside })
  for (const [name, get] of Object.entries(VALUES)) put(window, name, { get })
  for (const name of Object.keys(env) as (keyof Env)[]) put(window, name, accessorOf(name))
  put(window, 'UIN', { get: () => session.uid, set: (uid?: string) => setUid(uid, 'page') })
  put(window, 'MYCRELLS', {
    get: () => core.mycrells,
    set: (crells: Crells) => Object.assign(core, { mycrells: crells }),
  })
  // Whoever plays without the service puts loaders of his own in the place of ours.
  for (const name of Object.keys(gameLoaders) as (keyof typeof gameLoaders)[]) put(window, name, loaderOf(name))
  Object.assign(kobrLang, { translate: (text: string) => localize(text), fillSelect, doSelect })
  installMethods(Element.prototype, ELEMENT_METHODS)
  installMethods(HTMLDialogElement.prototype, { show: kit.show })
  installMethods(HTMLImageElement.prototype, IMAGE_METHODS)
  followConsole()
}

/** Whatever the scripts around us log belongs to the session too. */
function followConsole(): void {
  const show = console.log.bind(console)
  console.log = (...given: unknown[]) => {
    log(given.map(written).join(' '))
    // Debug pages show every line of the log themselves.
    if (!env.DEBUG) show(...given)
  }
}

/** Some objects, such as modules, have no text form and throw when asked for one. */
function written(value: unknown): string {
  try {
    return String(value)
  } catch {
    return Object.prototype.toString.call(value)
  }
}

const accessorOf = <K extends keyof Env>(name: K): PropertyDescriptor => ({
  get: () => env[name],
  set(value: Env[K]) {
    env[name] = value
  },
})

const loaderOf = (name: keyof typeof gameLoaders): PropertyDescriptor => ({
  get: () => gameLoaders[name],
  set(loader) {
    gameLoaders[name] = loader
  },
})

function installMethods(prototype: Element, methods: Methods): void {
  for (const [name, method] of Object.entries(methods)) {
    const value = function (this: Element, ...given: never[]) {
      return method(this as never, ...given)
    }
    // Elements may have a member of their own by that name.
    put(prototype, name, { value, writable: true })
  }
}

function put(holder: object, name: string, property: PropertyDescriptor): void {
  // A page that has declared the name as a variable keeps it: such a one cannot be replaced.
  if (Object.getOwnPropertyDescriptor(holder, name)?.configurable === false) log(`The page has its own ${name}`)
  else Object.defineProperty(holder, name, { ...property, configurable: true })
}
