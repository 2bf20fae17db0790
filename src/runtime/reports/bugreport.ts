import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { appInfo } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { kobrLang } from '../../lang/start'
import { animate } from '../animation/animate'
import { getBrowserName } from '../client-pages'
import { closeDropDown } from '../kit/dropdown'
import { hide } from '../kit/elements'
import { cssInject } from '../styles'
import { Allowance, isNoise, isOlder } from './admission'
import { ReportForm } from './form'
import { takePicture } from './picture'
import type { ReportStart } from './record'
import { send } from './send'

declare global {
  interface WindowEventMap {
    /** The user has sent a report. */
    bugreportmanual: CustomEvent<{ text: string }>
  }
}

const STACK_LINES = 20

const allowance = new Allowance(systemClock)
let form: ReportForm | undefined
/** One report of the client's own at a time: another error meanwhile is most likely the same one. */
let isBusy = false
/** The next report of the user is being prepared. */
let isPreparing = false

/** Files a report with a text by itself; without a text, asks the user for it. */
export default async function callbugreport(given?: unknown, failure?: unknown): Promise<void> {
  const text = typeof given === 'string' ? given : undefined
  if (text !== undefined && isNoise(text, deployment.advertiserHost)) return
  if (given instanceof Event && given.target instanceof Element) {
    const window = given.target.closest('.bigwindow')
    if (window) void hide(window)
  }
  if (text === undefined ? isPreparing || form?.isOpen : isBusy) return
  if (text !== undefined) isBusy = true
  try {
    await (text === undefined ? askAndSend() : fileByItself(text, failure))
  } catch (problem) {
    log(`bugreport: ${problem}`)
  } finally {
    if (text !== undefined) isBusy = false
    document.getElementById('bugreporticon')?.style.removeProperty('opacity')
  }
}

/** The entry of a menu that offers a report. */
export function callbydropdown(): void {
  closeDropDown()
  Bus.delay(() => void callbugreport())
}

async function askAndSend(): Promise<void> {
  isPreparing = true
  const start = await prepare().finally(() => (isPreparing = false))
  if (!start) return
  form ??= new ReportForm()
  const text = await form.ask()
  if (!text) return
  window.dispatchEvent(new CustomEvent('bugreportmanual', { detail: { text } }))
  // The next one may be half written by then.
  if (await send({ ...start, text })) form.clear(text)
}

async function prepare(): Promise<Omit<ReportStart, 'text'> | undefined> {
  await Promise.all([kobrLang.waitLanguage(), cssInject('bugreport')])
  if (slot('coreState')?.().myBans.includes('bugreport')) return undefined
  log('Bug report pressed')
  const { stack = '' } = new Error('report')
  const body = snapshot()
  return { isForced: false, stack, body, shot: await takePicture() }
}

async function fileByItself(given: string, failure: unknown): Promise<void> {
  if (isOlder(appInfo()?.version, textOf(recordOf(wsGate.get('server.full')).releaseversion))) return
  const stack = errorOf(failure)?.stack ?? new Error('report').stack
  const isNobody = !session.uid && !env.isTauri
  if (!stack || env.LOCALTEST || isNobody || getBrowserName().includes('Android/5')) return
  const text = describe(given, failure)
  if (!allowance.take(text)) {
    log('Maximum forced bugreports reached, canceled')
    return
  }
  log(`Bug report ${allowance.count} forced: ${text}`)
  const start: ReportStart = { text: `FORCED ${text}`, isForced: true, stack, body: snapshot(), shot: null }
  await send(start)
}

/** The page as the user sees it, without what is still moving and without the menu that led here. */
function snapshot(): string {
  try {
    animate.flush()
  } catch (failure) {
    log(`bugreport: animate.flush failed: ${failure}`)
  }
  const body = document.body.outerHTML
  closeDropDown()
  return body
}

/** "no seat 4. error TypeError, x is undefined: <stack> at https://…/main.js:1:20" */
function describe(text: string, failure: unknown): string {
  const error = errorOf(failure)
  if (!error) return text
  const lines = error.stack?.split('\n').slice(0, STACK_LINES).join('\n')
  const place = failure instanceof ErrorEvent && failure.filename
  return (
    `${text}. error ${error.name}, ${error.message}` +
    (lines ? `:\n${lines}` : '') +
    (place ? ` at ${place}:${failure.lineno}:${failure.colno}` : '')
  )
}

function errorOf(failure: unknown): Error | undefined {
  const error: unknown = failure instanceof ErrorEvent ? failure.error : failure
  return error instanceof Error ? error : undefined
}
