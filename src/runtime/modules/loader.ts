import { type Clock, sleep, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { place } from '../../base/place'
import { tabStored } from '../../base/storage'
import { isPageNeeded } from '../page-needed'
import { startAgain } from '../start-again'
import { type VersionCheck, versions } from '../version-check'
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

/** The same for a press that opens something: nothing when the user has gone elsewhere before the feature came. */
export async function loadHere<K extends ModuleName>(name: K): Promise<LazyModules[K] | undefined> {
  const from = place()
  const feature = await loadModule(name)
  return from.ended ? undefined : feature
}

/** The same for what nobody waits for: when it does not come, the page stays as it is and tells nothing. */
export async function loadQuietly<K extends ModuleName>(name: K): Promise<LazyModules[K] | undefined> {
  const importer = modules[name]
  return importer && (importQuietly(importer, name) as Promise<LazyModules[K]>)
}

/** What loading needs of the page; handed in by tests. */
export interface LoaderPage {
  clock: Clock
  importAddress(address: string): Promise<unknown>
  isReplaced: VersionCheck['isReplaced']
  /** A file does not come: what follows from that. */
  lost: VersionCheck['lost']
  reload(): void
}

const livePage: LoaderPage = {
  clock: systemClock,
  importAddress: address => import(/* @vite-ignore */ address),
  isReplaced: versions.isReplaced,
  lost: address => versions.lost(address),
  reload: startAgain,
}

const RELOAD_PAUSE = 120_000
/** How the build takes one module out of a file that holds several: `import('./lobby.js').then(e=>e.n)`. */
const MEMBER = /\.then\(\(?([\w$]+)\)?\s*=>\s*\1\.([\w$]+)\)/
const failing = new Set<() => Promise<unknown>>()
const loaded = new WeakMap<() => Promise<unknown>, Promise<unknown>>()

/** Why a module did not come; browsers name the file in their own words. */
class ImportFailure extends Error {
  constructor(
    label: string,
    readonly address: string | undefined,
  ) {
    super(`Import failed ${label}`)
  }
}

/** Loads a module in spite of a flaky network. When a newer build has replaced the file, the page takes that. */
export async function importTry<T>(
  importer: () => Promise<T>,
  label = 'module',
  tries = 3,
  pause = 1000,
  page: LoaderPage = livePage,
): Promise<T> {
  try {
    return await loadOnce(importer, label, tries, pause, page)
  } catch (failure) {
    const { address } = failure as ImportFailure
    const lost = address && (await page.lost(address))
    if (lost === 'reloading') return new Promise(() => {})
    if (!lost) showProblemBar()
    throw failure
  }
}

/** The same for an ornament or for what is asked for ahead: its failure reloads nothing and shows nothing. */
export const importQuietly = <T>(importer: () => Promise<T>, label: string): Promise<T> =>
  loadOnce(importer, label, 3, 1000, livePage)

/** A retry goes to another address, which makes another instance: whoever asks later must get the same one. */
function loadOnce<T>(
  importer: () => Promise<T>,
  label: string,
  tries: number,
  pause: number,
  page: LoaderPage,
): Promise<T> {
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
        if (reloadForShared(page, label)) return new Promise(() => {})
        module = (module as Record<string, unknown>)[member]
      }
      failing.delete(importer)
      if (failing.size === 0) hideProblemBar()
      return module as T
    } catch (failure) {
      const { name, message } = failure instanceof Error ? failure : new Error(String(failure))
      log(`Module try ${label}. ${attempt} unsuccessful. ${name}: ${message}`)
      address ??= /https?:\/\/[^\s'"]+?\.m?js(?:\?[^\s'"]*)?/.exec(message)?.[0]
      if (address && (await page.isReplaced(address))) break
      if (attempt < tries) await sleep(attempt * pause, page.clock)
    }
  }
  throw new ImportFailure(label, address)
}

function reloadForShared({ clock, reload }: LoaderPage, label: string): boolean {
  const isRecent = clock.now() - (Number(tabStored.get('importReloadAt')) || 0) <= RELOAD_PAUSE
  // A tab that cannot remember the reload would reload for ever.
  if (isRecent || isPageNeeded() || !tabStored.set('importReloadAt', String(clock.now()))) return false
  log(`importTry: ${label} is in a shared file that is back, reloading`)
  reload()
  return true
}
