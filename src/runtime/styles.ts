import { log } from '../base/log'
import { Retries } from '../base/retries'
import { versions } from './version-check'

interface Sheet {
  state: 'loading' | 'loaded' | 'failed'
  waiters: Set<() => void>
}

/** Whoever waits longer shows its window without the sheet, which may still come. */
const PATIENCE = 5000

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
  load(name, sheet)
  return sheet
}

function load(name: string, sheet: Sheet, retries = new Retries(), place?: ChildNode): void {
  base ??= sheetBase()
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `${name.startsWith('https://') ? '' : base.folder}${name}.css${base.query}`
  follow(link, name, sheet, retries)
  if (place) place.replaceWith(link)
  else document.head.append(link)
}

function follow(link: HTMLLinkElement, name: string, sheet: Sheet, retries = new Retries()): void {
  const settle = (state: Sheet['state']) => {
    sheet.state = state
    for (const waiter of sheet.waiters) waiter()
    sheet.waiters.clear()
  }
  link.onload = () => settle('loaded')
  link.onerror = async () => {
    log(`Style sheet ${name} failed`, 'warn')
    // What stands later in the page wins over it, also when it comes later.
    const place = document.createComment(name)
    link.replaceWith(place)
    settle('failed')
    let isGone = false
    void versions.lost(link.href).then(lost => (isGone = lost !== undefined))
    await retries.next()
    // One that went with its build does not come back.
    if (!isGone) load(name, sheet, retries, place)
  }
}

/** The page's own first sheet is asked for again like all others. */
export function keepFirstSheet(): void {
  base ??= sheetBase()
  const link = document.querySelector<HTMLLinkElement>('link[rel=stylesheet]')
  // The start page has seen that; a lost sheet, too, counts as one that is there.
  const isLost = link?.dataset.lost !== undefined
  if (!link || (link.sheet && !isLost)) return
  follow(link, 'main', { state: 'loading', waiters: new Set() })
  if (isLost) link.dispatchEvent(new Event('error'))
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
