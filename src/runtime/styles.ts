import { log } from '../base/log'
import { versions } from './version-check'

interface Sheet {
  state: 'loading' | 'loaded' | 'failed'
  waiters: Set<() => void>
}

/** Whoever waits longer shows its window without the sheet, which may still come. */
const PATIENCE = 5000
/** So long the page does without a sheet that failed, or until the network is back; each further time twice as long. */
const RETRY_AFTER = 2000
const LONGEST_RETRY = 60_000

const sheets = new Map<string, Sheet>()
let base: { folder: string; query: string } | undefined

/**
 * Loads a named style sheet once; the result completes when it is there, or when it failed or takes too long: whoever
 * waits shows its window all the same. A failed sheet is asked for again until it comes; nobody waits for that.
 */
export function cssInject(name: string): Promise<void> {
  return new Promise(resolve => {
    if (cssMustWait(name, resolve)) setTimeout(resolve, PATIENCE)
    else resolve()
  })
}

/** The same for an element in the page, which keeps its place but stays unseen meanwhile. */
export function dress(element: HTMLElement, name: string): void {
  if (!cssMustWait(name)) return
  element.dataset.bare = ''
  void cssInject(name).then(() => delete element.dataset.bare)
}

/** Whether the sheet is still loading; the callback then runs when it is there. */
export function cssMustWait(name: string, callback?: () => void): boolean {
  const sheet = sheets.get(name) ?? request(name)
  if (sheet.state !== 'loading') return false
  if (callback) sheet.waiters.add(callback)
  return true
}

export const cssIsLoaded = (name: string): boolean => sheets.get(name)?.state === 'loaded'

function request(name: string): Sheet {
  const sheet: Sheet = { state: 'loading', waiters: new Set() }
  sheets.set(name, sheet)
  load(name, sheet, RETRY_AFTER)
  return sheet
}

function load(name: string, sheet: Sheet, retryAfter: number): void {
  base ??= sheetBase()
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `${name.startsWith('https://') ? '' : base.folder}${name}.css${base.query}`
  const settle = (state: Sheet['state']) => {
    sheet.state = state
    for (const waiter of sheet.waiters) waiter()
    sheet.waiters.clear()
  }
  link.onload = () => settle('loaded')
  link.onerror = async () => {
    log(`Style sheet ${name} failed`, 'warn')
    link.remove()
    settle('failed')
    const again = () => {
      stop()
      load(name, sheet, Math.min(retryAfter * 2, LONGEST_RETRY))
    }
    const timer = setTimeout(again, retryAfter)
    const stop = () => {
      clearTimeout(timer)
      removeEventListener('online', again)
    }
    addEventListener('online', again)
    // One that went with its build does not come back.
    if (await versions.lost(link.href)) stop()
  }
  document.head.append(link)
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
