/*
 * Tests what the help assistant says to each kind of reply, that it takes one question at a time,
 * and when it asks for a hint. Each test gets a new assistant on a fake gate; the storage is set
 * up anew as well, since the language outlives the instance there.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import type { Subscription } from '../../gate/types'
import { Assist } from './assist'

const call = vi.fn<(method: string, question?: unknown) => Promise<unknown>>()
let assist: Assist

beforeEach(() => {
  sessionStorage.clear()
  localStorage.setItem('assistlang2', 'en')
  call.mockReset()
  // An empty subscription is enough here, as only start subscribes; the test that calls it brings
  // one with a release.
  assist = new Assist({ call, subscribe: () => ({}) as Subscription })
})

// An error is told before any verdict, and an answer without text counts as a failure. The text of
// another verdict is shown only when a language comes with it.
test.each<[object, RegExp]>([
  [{ error: 'hourlimit' }, /^That's a lot of questions/],
  [{ error: 'broken' }, /^Sorry/],
  [{ verdict: 'answer' }, /^Sorry/],
  [{ verdict: 'strange', text: 'x' }, /^I don't know/],
  [{ verdict: 'offtopic', text: 'Nein', lang: 'de' }, /^Nein$/],
  [{ error: 'toolong', lang: 'de' }, /^Das ist mir/],
  [{ error: 'toolong', lang: 'other' }, /^That's a bit long/],
])('the reply %j is told as %s', async (reply, text) => {
  call.mockResolvedValue(reply)
  expect(await assist.ask('Why?')).toMatchObject({ text: expect.stringMatching(text) })
})

test('one question at a time, and none is suggested that was asked', async () => {
  call.mockResolvedValue({ verdict: 'unknown', text: 'x', suggestions: ['HOW do I sit at a table'] })
  const [first, second] = await Promise.all([assist.ask('how do i sit at a table'), assist.ask('And?')])
  // The suggestion differs from the asked question only in its capitals, so it is dropped. The
  // starters step in, also without that question: two of three.
  expect(first).toMatchObject({ suggestions: ['How do I find a partner?', 'Where should a newcomer start?'] })
  expect([second, call.mock.calls.length]).toEqual([{ busy: true }, 1])
})

test('whoever signs in next is greeted too, and offered every question in the language of the page', async () => {
  const released = { release() {} } as Subscription
  assist = new Assist({ call, subscribe: () => released })
  assist.start()
  call.mockResolvedValue({ text: 'x', lang: 'de' })
  await assist.ask('Wie setze ich mich an einen Tisch?')
  await assist.hint()
  // The German question is one of the three starters, so two are left until the logout.
  expect([assist.hintWanted(), assist.text('starters').length]).toEqual([false, 2])
  Bus.fire('loggedout')
  expect([assist.hintWanted(), assist.text('starters').length, localStorage.getItem('assistlang2')]).toEqual([
    true,
    3,
    null,
  ])
})

test('a hint is asked for only when the page has changed', async () => {
  call.mockResolvedValue({ verdict: 'offtopic', text: 'x' })
  expect(await assist.hint()).toMatchObject({ text: assist.text('hello') })
  expect(await assist.hint()).toBeUndefined()
  document.body.insertAdjacentHTML(
    'beforeend',
    '<p data-help="table.start">Start</p><p data-help="table.back" hidden>x</p>',
  )
  await assist.hint()
  // The hidden control is not among the anchors.
  expect(call.mock.lastCall?.slice(0, 2)).toMatchObject(['assist.hint', { anchors: ['table.start'], lang: 'en' }])
})
