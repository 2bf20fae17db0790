import { log } from '../base/log'

interface Sheet {
  loaded: boolean
  failedAt?: number
  waiters: Set<() => void>
}

/** Whoever waits longer shows its window without the sheet, which may still come. */
const PATIENCE = 5000
/** So long the page does without a sheet that failed. */
const RETRY_AFTER = 30_000

const sheets = new Map<string, Sheet>()
let base: { folder: string; query: string } | undefined

/**
 * Loads a named style sheet once; the result completes when it is there, or when it failed or takes too long: whoever
 * waits shows its window all the same. A failed sheet is asked for again by a later call.
 */
export function cssInject(name: string): Promise<void> {
  return new Promise(resolve => {
    if (cssMustWait(name, resolve)) setTimeout(resolve, PATIENCE)
    else resolve()
  })
}

/** Whether the sheet is still loading; the callback then runs when it is there. */
export function cssMustWait(name: string, callback?: () => void): boolean {
  const known = sheets.get(name)
  const isDue = !known || (known.failedAt !== undefined && Date.now() - known.failedAt > RETRY_AFTER)
  const sheet = isDue ? request(name) : known
  if (sheet.loaded || sheet.failedAt !== undefined) return false
  if (callback) sheet.waiters.add(callback)
  return true
}

export const cssIsLoaded = (name: string): boolean => sheets.get(name)?.loaded ?? false

function request(name: string): Sheet {
  const sheet: Sheet = { loaded: false, waiters: new Set() }
  sheets.set(name, sheet)
  base ??= sheetBase()
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `${name.startsWith('https://') ? '' : base.folder}${name}.css${base.query}`
  const settle = () => {
    for (const waiter of sheet.waiters) waiter()
    sheet.waiters.clear()
  }
  link.onload = () => {
    sheet.loaded = true
    settle()
  }
  link.onerror = () => {
    log(`Style sheet ${name} failed`, 'warn')
    sheet.failedAt = Date.now()
    link.remove()
    settle()
  }
  document.head.append(link)
  return sheet
}

/** Sheets lie beside the page's first one, and are fetched for the same build as its scripts. */
function sheetBase() {
  const first = [...document.querySelectorAll<HTMLLinkElement>('link[rel=stylesheet]')].find(link =>
    link.href.includes('.css'),
  )
  const script = [...document.scripts].at(-1)?.src
  return {
    folder: first ? first.href.replace(/[^/]*$/, '') : '/css/',
    query: script ? new URL(script).search : '',
  }
}
