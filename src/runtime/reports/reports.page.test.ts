import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { historyStr, log } from '../../base/log'
import { fillSlot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { supabaseLoaded } from '../../gate/hosted'
import { session } from '../../gate/session'
import { phrases } from '../../lang/active'
import { fill } from '../../lang/dictionary'
import { type BigWindow, leaveWindow } from '../kit/stack'
import { defineModules } from '../modules/loader'
import callbugreport from './bugreport'
import { onUncaught } from './start'

interface Posted {
  address: string
  form: FormData
}

const posted: Posted[] = []
let petition: () => Response
const SECRET = 'k7-long-secret'

beforeEach(() => {
  posted.length = 0
  petition = () => Response.json({ pid: 42 })
  phrases.dictionary = fill(new Map(), {})
  session.uid = '17'
  Object.assign(env, { AUTH: `17:${SECRET}`, APIURL: 'https://api.site', OZVENA: false })
  fillSlot('API', async () => ({ ok: true }))
  stored.set('lastUid' as 'UUID', JSON.stringify({ long_token: SECRET }))
  vi.stubGlobal('fetch', async (address: string, { body }: RequestInit = {}) => {
    if (!(body instanceof FormData)) return new Response('')
    posted.push({ address, form: body })
    return petition()
  })
})
afterEach(() => vi.unstubAllGlobals())

const form = () => document.querySelector<HTMLDialogElement>('#bugreport')!
const area = () => form().querySelector('textarea')!
const sendButton = () => form().querySelector<HTMLButtonElement>('[name=ok]')!
const notice = () => document.querySelector('.toast')?.textContent
const press = (key: string, more: KeyboardEventInit = {}) =>
  area().dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true, ...more }))

async function open(): Promise<{ done: Promise<void> }> {
  const done = callbugreport()
  await expect.poll(() => form()?.open).toBe(true)
  return { done }
}

function type(text: string): void {
  area().value = text
  area().dispatchEvent(new Event('input', { bubbles: true }))
}

test('a report of the user goes out without secrets, and the user is told', async () => {
  log(`AUTH=17:${SECRET} and ${SECRET}`)
  const page = Object.assign(document.createElement('div'), {
    classGame: {
      bugReportData() {
        throw new Error('the table is broken')
      },
    },
  })
  page.dataset.swipetop = 'true'
  document.body.append(page)
  const { done } = await open()
  type('too short')
  expect(sendButton().disabled).toBe(true)
  press('Enter', { ctrlKey: true })
  expect(form().open).toBe(true)
  type('the table jumped')
  press('Enter', { ctrlKey: true })
  await done
  expect(posted.map(({ address }) => address)).toEqual(['https://api.site/petition'])
  const [{ form: sent }] = posted as [Posted]
  expect(sent.get('vt_report')).toBe('the table jumped')
  expect(sent.get('vt_uid')).toBe('17')
  expect(sent.get('html')).toContain('<html')
  expect([...sent.values()].join('\n')).not.toContain(SECRET)
  expect(notice()).toContain('(#42)')
  expect(area().value).toBe('')
})

test.each([
  ['the service fails', () => new Response('', { status: 500 })],
  ['the service refuses', () => Response.json({ ok: false, error: 'full' })],
  ['the answer is a page', () => new Response('<html>', { status: 200 })],
])('when %s, the user hears it and keeps the text', async (_name, answer) => {
  petition = answer
  const { done } = await open()
  type('the table jumped')
  sendButton().click()
  await done
  expect(notice()).toMatch(/failed/i)
  expect(area().value).toBe('the table jumped')
})

test('Escape ends the report, and the next one can begin', async () => {
  const { done } = await open()
  press('Escape')
  await done
  expect([form().open, posted]).toEqual([false, []])
  const next = await open()
  press('Escape')
  await next.done
})

test('a report that was not sent waits for whoever wrote it, and for nobody else', async () => {
  const read = async (uid: string) => {
    session.uid = uid
    const { done } = await open()
    const text = area().value
    if (!text) type('My partner is rude')
    press('Escape')
    await done
    return text
  }
  expect([await read('18'), await read('18'), await read('19')]).toEqual(['', 'My partner is rude', ''])
})

test('a report that a guest has begun is read by nobody but who signs in over it', async () => {
  session.uid = undefined
  const guests = await open()
  type('My partner is rude')
  session.uid = '18'
  Bus.fire('sessionchanged')
  press('Escape')
  await guests.done
  session.uid = undefined
  const next = await open()
  expect(area().value).toBe('')
  press('Escape')
  await next.done
})

test('a report that waits for whoever has begun it keeps nobody else from theirs', async () => {
  const { done } = await open()
  type('My partner is rude')
  leaveWindow(form() as BigWindow)
  session.uid = '19'
  const next = await open()
  await done
  expect([area().value, posted]).toEqual(['', []])
  press('Escape')
  await next.done
})

test('the client files one report by itself, and none while nobody is signed in', async () => {
  session.uid = undefined
  await callbugreport('somebody unknown', new Error('no'))
  session.uid = '17'
  await callbugreport('first', new TypeError('x is undefined'))
  await callbugreport('second', new Error('no'))
  expect(posted.map(({ form: sent }) => sent.get('vt_report'))).toEqual([
    expect.stringMatching(/^FORCED first\. error TypeError, x is undefined:/),
  ])
  expect(historyStr()).toContain('Maximum forced bugreports reached, canceled')
})

test('an uncaught error reports itself: the first of a tab, and one a minute across tabs', async () => {
  const filed = vi.fn(async () => {})
  defineModules({ 'mods/bugreport': async () => ({ default: filed, callbydropdown: () => {} }) })
  env.DOMAIN = 'site.example'
  const filename = 'https://s.site.example/main.js'
  const fail = (message: string) => onUncaught(new ErrorEvent('error', { filename, error: new Error(message) }))
  const openTab = () => tabStored.remove('bugreportforced')
  openTab()
  stored.remove('nextforcetime')
  fail('first')
  fail('second')
  openTab()
  fail('in another tab')
  stored.set('nextforcetime', String(Date.now() - 1))
  fail('later there')
  openTab()
  fail('in a third tab')
  await expect.poll(() => filed).toHaveBeenCalledTimes(2)
  expect(filed.mock.calls.map(([text]: unknown[]) => String(text).split('\n')[0])).toEqual([
    '--JS-- Error: first',
    '--JS-- Error: in a third tab',
  ])
})

test('the hosted service gets neither the stores nor the sign-in', async () => {
  env.OZVENA = true
  const calls: [string, { message: string; files: { name: string; data: string }[] }][] = []
  supabaseLoaded({
    auth: { onAuthStateChange: () => undefined, getSession: async () => ({ data: { session: null } }) },
    async call(name, args) {
      calls.push([name, args as (typeof calls)[0][1]])
      return { data: { ok: true, issue_number: 7 } }
    },
  })
  const { done } = await open()
  type(`it said authorization: Bearer ${SECRET}`)
  sendButton().click()
  await done
  const [[name, { message, files }]] = calls as [(typeof calls)[0]]
  expect([name, message]).toEqual(['secure_report_petition', 'it said [redacted]'])
  expect(files.map(file => file.name)).toEqual(['history.log.gz', 'vars.json', 'dom.html.gz', 'page.html.gz'])
  const variables = JSON.parse(atob(files[1]!.data))
  expect(variables.vt_url).toBe(location.href)
  expect(Object.keys(variables).filter(key => /storage|vt_auth|vt_myself|vt_params/.test(key))).toEqual([])
  expect(notice()).toContain('(#7)')
})
