import { type Clock, sleep, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { tabStored } from '../../base/storage'
import { hideProblemBar, showProblemBar } from './problem-bar'

declare module '../../base/storage' {
  interface TabKeys {
    importReloadAt: string
  }
}

/**
 * The features that are opened by name, and what each one's module offers. A feature adds its entry by declaration
 * merging; the `modules.ts` of its folder says where it is found.
 */
// biome-ignore lint/suspicious/noEmptyInterface: features add their entries
export interface LazyModules {}

export type ModuleName = keyof LazyModules & string
export type ModuleTable = { readonly [K in ModuleName]?: () => Promise<LazyModules[K]> }

const modules: { [name: string]: (() => Promise<unknown>) | undefined } = {}

/** Tells where features are found. Called by `boot/`; a later table adds to the earlier ones. */
export function defineModules(table: ModuleTable): void {
  Object.assign(modules, table)
}

/** Whether this page has a feature that only some editions have, or that is not ours. */
export const hasModule = (name: string): boolean => modules[name] !== undefined

/** Opens a feature by name; undefined when this page has none of that name. */
export async function loadModule<K extends ModuleName>(name: K): Promise<LazyModules[K] | undefined> {
  const importer = modules[name]
  return importer && (importTry(importer, name) as Promise<LazyModules[K]>)
}

/** What loading needs of the page; handed in by tests. */
export interface LoaderPage {
  clock: Clock
  importAddress(address: string): Promise<unknown>
  /** Whether the file is gone from the server, the page being older than the last deploy. */
  isGone(address: string): Promise<boolean>
  reload(): void
}

const livePage: LoaderPage = {
  clock: systemClock,
  importAddress: address => import(/* @vite-ignore */ address),
  isGone: moduleGone,
  reload: () => location.reload(),
}

const RELOAD_PAUSE = 120_000
/** How the build takes one module out of a file that holds several: `import('./lobby.js').then(e=>e.n)`. */
const MEMBER = /\.then\(\(?([\w$]+)\)?\s*=>\s*\1\.([\w$]+)\)/
const failing = new Set<() => Promise<unknown>>()
const loaded = new WeakMap<() => Promise<unknown>, Promise<unknown>>()

/** Loads a module in spite of a flaky network, and reloads the page when a new deploy has replaced the file. */
export function importTry<T>(
  importer: () => Promise<T>,
  label = 'module',
  tries = 3,
  pause = 1000,
  page: LoaderPage = livePage,
): Promise<T> {
  // A retry goes to another address, which makes another instance: whoever asks later must get the same one.
  let loading = loaded.get(importer) as Promise<T> | undefined
  if (!loading) {
    loading = load(importer, label, tries, pause, page)
    loaded.set(importer, loading)
    loading.catch(() => loaded.delete(importer))
  }
  return loading
}

async function load<T>(
  importer: () => Promise<T>,
  label: string,
  tries: number,
  pause: number,
  page: LoaderPage,
): Promise<T> {
  failing.add(importer)
  let address: string | undefined
  for (let attempt = 1; attempt <= tries; attempt++) {
    try {
      const separator = address?.includes('?') ? '&' : '?'
      let module = address ? await page.importAddress(`${address}${separator}r=${attempt}`) : await importer()
      const member = address && MEMBER.exec(String(importer))?.[2]
      if (member) {
        // Other files know a shared one by its first address, which the browser does not ask for again on this page.
        if (mayReload(page) && reload(page, `${label} is in a shared file that is back`)) return new Promise(() => {})
        module = (module as Record<string, unknown>)[member]
      }
      failing.delete(importer)
      if (failing.size === 0) hideProblemBar()
      return module as T
    } catch (failure) {
      const { name, message } = failure instanceof Error ? failure : new Error(String(failure))
      log(`Module try ${label}. ${attempt} unsuccessful. ${name}: ${message}`)
      address ??= /https?:\/\/[^\s'"]+?\.m?js(?:\?[^\s'"]*)?/.exec(message)?.[0]
      if (attempt < tries) await sleep(attempt * pause, page.clock)
    }
  }
  if (address && (await reloadIfGone(address, label, page))) return new Promise(() => {})
  showProblemBar()
  throw new Error(`Import failed ${label}`)
}

async function reloadIfGone(address: string, label: string, page: LoaderPage): Promise<boolean> {
  if (!mayReload(page) || !(await page.isGone(address))) return false
  return reload(page, `${label} is gone from the server (${address}) — page is older than the deploy`)
}

const mayReload = ({ clock }: LoaderPage) => clock.now() - (Number(tabStored.get('importReloadAt')) || 0) > RELOAD_PAUSE

function reload(page: LoaderPage, reason: string): boolean {
  // A tab that cannot remember the reload would reload for ever.
  if (!tabStored.set('importReloadAt', String(page.clock.now()))) return false
  log(`importTry: ${reason}, reloading`)
  page.reload()
  return true
}

async function moduleGone(address: string): Promise<boolean> {
  const ask = (url: string) => fetch(url, { method: 'HEAD', cache: 'no-store' })
  try {
    return (await ask(address.replace(/[?&]r=\d+$/, ''))).status === 404
  } catch {
    // A refused request may also mean a lost network: then the page's own script does not answer either.
    const entry = document.querySelector<HTMLScriptElement>('script[type=module][src]')
    return entry
      ? ask(entry.src).then(
          answer => answer.ok,
          () => false,
        )
      : false
  }
}
