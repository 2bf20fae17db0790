import { sleep } from '../base/clock'
import { env } from '../base/env'
import { log } from '../base/log'
import { coreParams } from '../base/params'
import { slot } from '../base/slots'
import { tabStored } from '../base/storage'
import { tidyJson } from '../lang/typing'
import { importTry } from './modules/loader'

declare module '../base/storage' {
  interface TabKeys {
    /** The hash of the window that was open when the page was left. */
    session_hash: string
  }
}
declare global {
  interface Window {
    /** Address of a measuring script that the edition's page wants loaded. */
    googleTag?: unknown
  }
}

const MODULE_PAUSE = 500

/** Does what the markup and the address of a loaded page ask for. */
export function serveWishes(): void {
  const { googleTag } = window
  if (typeof googleTag === 'string' && !env.EXTERNALDOMAIN) {
    document.head.append(Object.assign(document.createElement('script'), { src: googleTag, async: true }))
  }
  for (const element of document.querySelectorAll<HTMLElement>('[data-onloadapi]')) {
    void slot('API')?.(element.dataset.onloadapi ?? '', {}, element)
  }
  for (const area of document.querySelectorAll<HTMLTextAreaElement>('textarea[data-type="JSON"]')) tidyJson(area)
  window.addEventListener('pagehide', keepWindowHash)
  void openNamedModule()
}

/** A reload brings the window back that was open. */
function keepWindowHash(): void {
  const window = document.querySelector<HTMLElement>('dialog.bigwindow[open][data-modalhash]')
  if (window) tabStored.set('session_hash', window.dataset.modalhash ?? '')
  // The page may have been left before, and come back from the browser's cache.
  else tabStored.remove('session_hash')
}

/** "#…/simulation?deal=5" starts the edition's module of that name with {deal: "5"}. */
async function openNamedModule(): Promise<void> {
  const hash = tabStored.get('session_hash') ?? location.hash.slice(1)
  tabStored.remove('session_hash')
  const [, name = '', query] = /^[^/]*\/([^?]+)\?(.*)$/s.exec(hash) ?? []
  const known = coreParams().knownModules ?? {}
  const load = Object.hasOwn(known, name) ? known[name] : undefined
  if (!load) return
  try {
    const module = (await importTry(load, `knownModules.${name}`)) as { onStart?(values: object): unknown }
    const values = Object.fromEntries(new URLSearchParams(query))
    log(`hash init ${name}: ${JSON.stringify(values)}`)
    await sleep(MODULE_PAUSE)
    await module.onStart?.(values)
  } catch (failure) {
    log(`hash import ${name} failed: ${failure}`)
  }
}
