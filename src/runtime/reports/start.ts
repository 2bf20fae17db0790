import { env } from '../../base/env'
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { fillSlot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { loadModule, loadQuietly } from '../modules/loader'
import { isPageNeeded } from '../page-needed'
import { isNoise } from './admission'
import { judgeError } from './uncaught'

declare module '../../base/storage' {
  interface StoredKeys {
    /** Before this time, ms, no tab reports an error by itself. */
    nextforcetime: string
  }
  interface TabKeys {
    /** Set once this tab has met an uncaught error. */
    bugreportforced: string
  }
}
declare module '../modules/loader' {
  interface LazyModules {
    'mods/bugreport': typeof import('./bugreport')
  }
}

const PAUSE = 60_000
const MOST_REJECTIONS = 100

/** Why promises of this page failed that nobody waited for, oldest first. Reports tell them. */
export const unhandledRejections: unknown[] = []

/** Reports can be made from here on, and uncaught errors make them by themselves. */
export function startReports(): void {
  fillSlot('bugReport', bugReport)
  fillSlot('callBugReport', callBugReport)
  if (env.LOCALTEST) return
  window.addEventListener('error', onUncaught)
  window.addEventListener('unhandledrejection', ({ reason }) => noteRejection(reason))
}

/** Files a report by itself when there is a text; without one, asks the user for it. */
export function bugReport(text?: unknown, failure?: unknown): void {
  const given = typeof text === 'string' ? text : undefined
  if (given !== undefined && isNoise(given)) return
  const load = given === undefined ? loadModule : loadQuietly
  load('mods/bugreport')
    .then(module => module?.default(given, failure))
    .catch(problem => log(`bugreport: ${problem}`))
}

export const callBugReport = (): void => bugReport()

/** The first uncaught error of a tab is reported, unless another tab has reported one just now. */
export function onUncaught(event: ErrorEvent): void {
  const failure: unknown = event.error
  if (!failure) return
  const verdict = judgeError({
    text: String(failure),
    stack: failure instanceof Error ? failure.stack : undefined,
    file: event.filename,
    age: Date.now() - env.STARTTIME,
    domain: env.DOMAIN,
    isPhoneApp: bridge() !== null,
    isTranslated: () => document.querySelector('font[style*="vertical-align: inherit"]') !== null,
  })
  if (verdict.do === 'reload') isPageNeeded() || location.reload()
  else if (verdict.do === 'skip') log(verdict.why)
  else if (!tabStored.get('bugreportforced')) {
    tabStored.set('bugreportforced', '1')
    const now = Date.now()
    if (now < Number(stored.get('nextforcetime') ?? 0)) return
    stored.set('nextforcetime', String(now + PAUSE))
    bugReport(verdict.text, event)
  }
}

function noteRejection(reason: unknown): void {
  const { name, message, stack } = (reason ?? {}) as Partial<Error>
  if (!reason || String(name).includes('NotAllowedError')) return
  log(`Unhandled rejection: ${message || name || JSON.stringify(reason)}${stack ? `\n${stack}` : ''}`)
  if (unhandledRejections.length < MOST_REJECTIONS) unhandledRejections.push(reason)
}
