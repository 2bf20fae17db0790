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

/** Whether the feature is part of this build; a control that would open a missing one is not shown. */
export const hasModule = (name: string): boolean => modules[name] !== undefined

/** Opens a feature by name; undefined when this build has none of that name. */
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
      const module = address ? await page.importAddress(`${address}${separator}r=${attempt}`) : await importer()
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
  const last = Number(tabStored.get('importReloadAt')) || 0
  const now = page.clock.now()
  if (now - last <= RELOAD_PAUSE || !(await page.isGone(address))) return false
  // A tab that cannot remember the reload would reload for ever.
  if (!tabStored.set('importReloadAt', String(now))) return false
  log(`importTry: ${label} is gone from the server (${address}) — page is older than the deploy, reloading`)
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
