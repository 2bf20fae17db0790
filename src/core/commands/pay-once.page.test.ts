/*
 * Checks that a payment without an answer is not silently made twice. The tests drive `payOnce`
 * and `payByCommand` with fake senders and judge by three things: whether the sender ran, what the
 * caller got back, and what is left in localStorage under `payment_<uid>_<what>`. Some write such
 * an entry by hand, as a reload or another tab would leave it. An entry whose `until` lies ahead
 * blocks the payment, and one whose `until` has passed by less than a day leads to a question.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { hide } from '../../runtime/kit/elements'
import { closeBigWindows } from '../../runtime/kit/windows'
import { payByCommand, payOnce, tellUnanswered } from './pay-once'
import { showResponse } from './show-response'

const HOUR = 3_600_000

// The register lives in localStorage and its keys carry the user's id, so entries written by hand
// below start with `payment_17_`.
beforeEach(() => {
  localStorage.clear()
  session.uid = '17'
})

// A question left open would be taken by the next test for its own, since all look for
// `#confirmwindow[open]`.
afterEach(() => void closeBigWindows(true))

/** A payment that ends when told to. */
function payment(what: string) {
  let end = (_reply: Reply) => {}
  // With no former entry nothing is awaited before `send`, so it has run, and `end` is set, by the
  // time `payment` returns.
  const send = vi.fn(() => new Promise<Reply>(resolve => (end = resolve)))
  return { send, result: payByCommand(what, send), end: (reply: Reply) => end(reply) }
}

test('while a payment has no answer, the same one is held back for this person, and its windows say so', async () => {
  const [first, second, other] = [payment('prize 77'), payment('prize 77'), payment('prize 78')]
  expect([await second.result, second.send.mock.calls.length]).toEqual([{ ok: false, told: true }, 0])
  expect(other.send).toHaveBeenCalledOnce()
  const place = document.body.appendChild(document.createElement('p'))
  tellUnanswered(place, 'prize 77')
  expect(place.textContent).not.toBe('')
  // Another id gives another key, `payment_18_prize 77`, so the first user's entry does not hold
  // this one back.
  session.uid = '18'
  expect(payment('prize 77').send).toHaveBeenCalledOnce()
  // The window's text is looked up for whoever is signed in when it is redrawn, so user 17 must be
  // back before the answer comes.
  session.uid = '17'
  first.end({ ok: true })
  await first.result
  expect(place.textContent).toBe('')
  expect(payment('prize 77').send).toHaveBeenCalledOnce()
})

test('a payment that got no answer, or was left behind by a reload, is repeated only after a question', async () => {
  const pay = vi.fn(async () => 'paid')
  const answer = async (name: string) => {
    const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
    await hide(question, name)
  }
  // A result that is no answer keeps the entry but sets `until` to now, so the next attempt asks
  // at once.
  await payOnce(
    'lost',
    async () => 'no answer',
    () => false,
  )
  const declined = payOnce('lost', pay, Boolean)
  await answer('no')
  expect([await declined, pay.mock.calls.length]).toEqual([undefined, 0])
  // Still under way for an hour: refused without a question, so nothing has to be answered here.
  localStorage.payment_17_left = JSON.stringify({ until: Date.now() + HOUR })
  expect(await payOnce('left', pay, Boolean)).toBeUndefined()
  localStorage.payment_17_left = JSON.stringify({ until: Date.now() - HOUR })
  const agreed = payOnce('left', pay, Boolean)
  await answer('yes')
  expect([await agreed, localStorage.payment_17_left]).toEqual(['paid', undefined])
})

test('what another tab has paid meanwhile is not paid again by a question that stood open here', async () => {
  const pay = vi.fn(async () => 'paid')
  const key = 'payment_17_prize'
  for (const isTold of [true, false]) {
    localStorage[key] = JSON.stringify({ idemp: 'a', until: Date.now() - HOUR })
    const asked = payOnce('prize', pay, Boolean)
    const question = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>('#confirmwindow[open]'))
    // While the question is open, a second press returns undefined at once and opens no other.
    expect(await payOnce('prize', pay, Boolean)).toBeUndefined()
    localStorage.removeItem(key)
    // Browsers send `storage` events only to other documents, so the test fires it itself. Without
    // the event, the entry is read again after "yes", and its missing `idemp` voids the answer.
    if (isTold) window.dispatchEvent(new StorageEvent('storage', { key }))
    else await hide(question, 'yes')
    expect([await asked, pay.mock.calls.length]).toEqual([undefined, 0])
  }
})

test('whether to pay again is not answered after its moment, nor when money has moved meanwhile', async () => {
  const pay = vi.fn(async () => ({ ok: true }))
  const question = () => document.querySelector<HTMLDialogElement>('#confirmwindow[open]')
  const game = new Scope()
  const moved = () => wsGate.setLocal('_me', { crells: 4950 })
  // The balance case runs first, because a scope that has ended would refuse "prize" before any
  // question.
  for (const [what, happens] of [
    ['prize', moved],
    ['chips', () => game.end()],
  ] as const) {
    localStorage[`payment_17_${what}`] = JSON.stringify({ idemp: 'a', until: Date.now() - HOUR })
    const asked = payByCommand({ what, within: game }, pay)
    await vi.waitUntil(question)
    happens()
    expect([await asked, question(), pay.mock.calls]).toEqual([{ ok: false, told: true }, null, []])
    // The next press asks anew.
    expect(localStorage[`payment_17_${what}`]).toBeDefined()
  }
})

test.each([
  ['gate: call timed out (tag=3)', 'payment_17_fee'],
  ['gate: connection lost', 'payment_17_fee'],
  ['gate: withdrawn without its answer: what the call was for is over', 'payment_17_fee'],
  ['gate: withdrawn: what the call was for is over', undefined],
  ['gate: not connected', undefined],
  ['service is not connected', undefined],
])('after "%s" the register holds %s', async (failure, held) => {
  // The caller gets the same reply in every row; only the register shows whether the payment may
  // have been done.
  expect(await payByCommand('fee', async () => ({ ok: false, failure }))).toEqual({ ok: false, told: true })
  expect(Object.keys(localStorage).find(key => key.startsWith('payment_'))).toBe(held)
})

test('what the service answers to a payment is no news for whoever is here by then', async () => {
  const { result, end } = payment('fee')
  session.uid = '18'
  // The entry is removed under the key it was made with, that of user 17, though 18 is here by
  // now.
  end({ ok: false, needcrells: 30 })
  expect([await result, Object.keys(localStorage)]).toEqual([{ ok: false, told: true }, []])
})

test('what the service asks about a game is asked until that ends, and "yes" is not meant for the next one', async () => {
  fillSlot('showResponse', showResponse)
  const call = vi.spyOn(wsGate, 'call').mockResolvedValue({ confirm: { title: 'Undo for 10?', action: 'type=undo' } })
  const game = new Scope()
  await wsGate.sendPlay('type=undo', { within: game })
  const question = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>('#confirmwindow[open]'))
  game.end()
  await vi.waitUntil(() => !question.open)
  // The one call is the command that led to the question; a "yes" would have sent `type=undo` a
  // second time.
  expect(call).toHaveBeenCalledOnce()
  call.mockRestore()
})
