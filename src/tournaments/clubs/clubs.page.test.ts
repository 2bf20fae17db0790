/*
 * Tests the windows of a club together with transfers, card payments, banners, hints and uploads,
 * by pressing real buttons in a page while `fetch` is replaced. Most of the waiting is for
 * elements or texts to appear, and where a time limit matters a manual clock is moved by hand. The
 * page, the session, `localStorage` and what is known of transfer requests outlive a single test.
 * For that reason windows are closed after each test, and the request tests use message paths of
 * their own.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { ManualClock, sleep } from '../../base/clock'
import { env } from '../../base/env'
import { isUUID } from '../../base/identity'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { enterPayment, unansweredPayment } from '../../core/commands/pay-once'
import { fillMine } from '../../core/me/owner'
import { answerRequest, outcomeOf, requestTold } from '../../core/transfer-requests'
import { User } from '../../core/users/user'
import { login, logout, session } from '../../gate/session'
import { hide } from '../../runtime/kit/elements'
import { watchPresses } from '../../runtime/kit/press'
import { type BigWindow, closeBigWindows } from '../../runtime/kit/windows'
import { defineModules } from '../../runtime/modules/loader'
import { isPageNeeded } from '../../runtime/page-needed'
import { front } from '../../runtime/shell/front'
import { Banners } from '../shop/ads'
import { pay } from '../shop/card-window'
import { shopPath } from '../shop/shopping'
import { standInGateway } from '../shop/stand-in-gateway'
import { uploadByLink } from '../shop/upload'
import { teamMember } from './account/window'
import { baseTeamOptions, checkMaxLimit } from './admin/editors'
import { creditEnd, teamAdmin } from './admin/window'
import { fieldOf } from './amount-field'
import { chargeClubAccount } from './charge'
import { buttonOf, partOf, refreshHints } from './club'
import { provideHints } from './hints'
import { transferRequestReceived } from './requests'
import { teamTransferTo } from './transfer'

/**
 * The windows below are found by this id: '#deposit_team_7' by the whole of it,
 * '#baseteamoptions_7' by its number.
 */
const club = () => User.set('team_7', { name: 'Owls', nopicture: true })!

/**
 * Waits until the element has left the document, which is later than its closing; a new transfer
 * could otherwise meet the old window.
 */
const transferClosed = () => vi.waitUntil(() => !document.querySelector('#transfer'))

afterEach(async () => {
  // The mocks are restored last, so a request that a closing window still makes does not reach the
  // network.
  closeBigWindows(true)
  await transferClosed()
  vi.restoreAllMocks()
})

test('an exchange rounds against the buyer, and keeps to its limits', async () => {
  env.APIURL = '/api'
  // One crell brings 3 in club money, and between 0.5 and 100 crells may be spent.
  const exchange = { rate: 3, crell_min: 0.5, crell_max: 100 }
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ ok: true, allowed: true, exchange }))
  await chargeClubAccount(club())
  const window = partOf(document.body, '#deposit_team_7')
  const type = (name: string, value: string) => {
    // The event has to bubble, because the window listens for input and not the field.
    Object.assign(fieldOf(window, name), { value }).dispatchEvent(new Event('input', { bubbles: true }))
    const shown = ['pay_amount', 'pay_crell_amount'].map(each => fieldOf(window, each).value)
    return [...shown, buttonOf(window, 'pay').disabled]
  }
  // 10 / 3 is 3.333…, rounded up to 3.34 crells.
  expect(type('pay_amount', '10')).toEqual(['10', '3.34', false])
  expect(type('pay_crell_amount', '2.5')).toEqual(['7.5', '2.5', false])
  // 1 / 3 rounds up to 0.34 crells, which is below the minimum of 0.5, so paying is disabled
  // although the amounts are filled in.
  expect(type('pay_amount', '1')).toEqual(['1', '0.34', true])
})

test('whoever deletes a club reads how much is in it by now', async () => {
  env.APIURL = '/api'
  // Read anew for each answer, so assigning it later changes what the next reading finds.
  let crell_balance = 0
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => {
    return Response.json({ ok: true, allowed_actions: { remove: 1 }, crell_balance })
  })
  await teamAdmin(club())
  buttonOf(partOf(document.body, '#baseteamoptions_7'), 'remove').click()
  // The text is polled, since a question can be open before it shows the expected words.
  const answer = async (words: string, value: string) => {
    const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
    await expect.poll(() => question.textContent).toContain(words)
    void hide(question, value)
  }
  // The money comes in after the window was opened with 0, while the first question is still
  // unanswered.
  crell_balance = 500
  await answer('Delete', 'yes')
  await expect.poll(() => document.querySelector('#confirmwindow[open]')?.textContent).toContain('500')
  // Another 400 arrive while the user is reading 500. The yes to 500 must therefore lead to a new
  // question and not to the deletion.
  crell_balance = 900
  await answer('500', 'yes')
  await answer('900', 'no')
  // The last answer was no, so no address with 'remove' in it may have been called.
  expect(asked.mock.calls.filter(([address]) => String(address).includes('remove'))).toEqual([])
})

/** Transfers that are answered when told to; `lines` is what the chat says of their requests. */
function holdTransfers(lines: object[] = []) {
  env.APIURL = '/api'
  const held: { idemp: string; amount: number; answer(reply: Response): void }[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    (address, request) =>
      new Promise(answer => {
        // Only the transfer itself is kept waiting. Its body is stored together with `answer`, by
        // which a test replies when it wants to; other requests are answered at once.
        if (address === '/api/moneytransfer') held.push({ ...JSON.parse(String(request?.body)), answer })
        else answer(Response.json({ ok: true, messages: lines }))
      }),
  )
  return held
}

function type(window: Element, amount: string): void {
  Object.assign(fieldOf(window, 'amount'), { value: amount }).dispatchEvent(new Event('input', { bubbles: true }))
}

const question = () => document.querySelector('#transferrequestconirm[open]')

async function acceptRequest(request: Parameters<typeof transferRequestReceived>[0]): Promise<Element> {
  // Not awaited, because the question that it opens is answered by the press below.
  void transferRequestReceived(request)
  buttonOf(await vi.waitUntil(question), 'accept').click()
  return vi.waitUntil(() => document.querySelector('#transfer[open]'))
}

const bob = () => User.set('5', { name: 'Bob', nopicture: true })!

test('a transfer without an answer can only be repeated as it was, and a late answer still counts', async () => {
  const held = holdTransfers()
  // Time passes only through `advance`, so the 20 seconds without an answer take no real time.
  const clock = new ManualClock()
  await teamTransferTo({ user: bob(), team: club() }, clock)
  const window = partOf(document.body, '#transfer')
  type(window, '3')
  // Enters a payment of 2 for the same club and member, as if another tab had sent it. The key has
  // to be spelled as the transfer window spells it.
  const answered = enterPayment(`transfer ${club().id} 5`, { idemp: 'other tab', amount: 2 })
  buttonOf(window, 'send').click()
  // The first press sends nothing and puts the other payment's 2 in place of the typed 3.
  expect([held, fieldOf(window, 'amount').value]).toEqual([[], '2'])
  answered(true)
  buttonOf(window, 'send').click()
  await clock.advance(20_000)
  // After 20 seconds without an answer the amount is locked, so a repetition cannot carry a
  // different one.
  expect(fieldOf(window, 'amount').readOnly).toBe(true)
  buttonOf(window, 'send').click()
  // Both requests carry the same `idemp`, which marks the second as a repetition of the first.
  expect(held.map(({ idemp }) => idemp)).toEqual(['other tab', 'other tab'])
  // It is the first request that is answered, after the second has gone out, and it still
  // completes the transfer.
  held[0]!.answer(Response.json({ ok: true, cancelable: true }))
  await expect.poll(() => partOf(window, '.donepane').hidden).toBe(false)
  await clock.advance(10_000)
  // The reply allowed cancelling, but the button is gone when another 10 seconds have passed.
  expect(buttonOf(window, 'cancel').hidden).toBe(true)
})

test('a transfer for which something else is to be paid first was not made', async () => {
  const held = holdTransfers()
  // Keeps the shop from opening for the crells that the reply asks for.
  vi.spyOn(front(), 'open').mockResolvedValueOnce(undefined)
  await teamTransferTo({ user: bob(), team: club() })
  const window = partOf(document.body, '#transfer')
  type(window, '3')
  buttonOf(window, 'send').click()
  held[0]!.answer(Response.json({ crells: { need: 5, forclub_id: 7 } }))
  await expect.poll(() => fieldOf(window, 'amount').readOnly).toBe(false)
  // Such a reply is an answer: the amount can be edited again, and no payment is left to be
  // repeated.
  expect(unansweredPayment(`transfer ${club().id} 5`)).toBeUndefined()
})

test('a transfer without an answer stands in the way of no other amount, nor of a request', async () => {
  const held = holdTransfers()
  // `false` ends the payment without an answer, so it is kept and the window opens with its 100.
  enterPayment(`transfer ${club().id} 5`, { idemp: 'lost', amount: 100 })(false)
  await teamTransferTo({ user: bob(), team: club() })
  const window = partOf(document.body, '#transfer')
  expect(fieldOf(window, 'amount').value).toBe('100')
  // Giving up the old payment frees the field for a different amount, which then gets an `idemp`
  // of its own.
  buttonOf(window, 'drop').click()
  type(window, '7')
  buttonOf(window, 'send').click()
  expect(held).toMatchObject([{ amount: 7 }])
  expect(held[0]!.idemp).not.toBe('lost')
  void hide(window)
  await transferClosed()
  const request = { clubmoney: club().id, initiator: '5', receiver: '5', amount: '30', messagepath: '5/1' }
  buttonOf(await acceptRequest(request), 'send').click()
  // The request is paid with its own 30, neither the lost 100 nor the 7 still under way.
  await expect.poll(() => held[1]).toMatchObject({ amount: 30 })
})

test('a transfer that was given up and has moved all the same is told, and settles its request', async () => {
  const held = holdTransfers()
  const clock = new ManualClock()
  const open = new Scope()
  const onMoved = vi.fn()
  const request = { path: '5/4', open }
  await teamTransferTo({ user: bob(), team: club(), amount: 100, request, onMoved }, clock)
  const window = partOf(document.body, '#transfer')
  buttonOf(window, 'send').click()
  await vi.waitUntil(() => held.length === 1)
  await clock.advance(20_000)
  // Dropping the transfer does not stop the request that was already sent; its answer comes only
  // on the next line.
  buttonOf(window, 'drop').click()
  held[0]!.answer(Response.json({ ok: true }))
  await expect.poll(() => document.querySelector('.toast')?.textContent).toContain('100')
  // The caller learns that the money has moved, although the user had given the transfer up.
  expect(onMoved).toHaveBeenCalledWith(true)
})

test('a request that was settled elsewhere closes, and is asked and paid no more', async () => {
  const held = holdTransfers()
  const request = { clubmoney: club().id, initiator: '5', receiver: '5', amount: '30' }
  void transferRequestReceived({ ...request, messagepath: '5/2' })
  await vi.waitUntil(() => question())
  // Another device has cancelled the request, so the open question must close by itself.
  requestTold('5/2', 'cancel')
  await vi.waitUntil(() => !question())
  // This call can be awaited, as it ends without a question once the outcome is known.
  await transferRequestReceived({ ...request, messagepath: '5/2' })
  expect(question()).toBeNull()
  const transfer = await acceptRequest({ ...request, messagepath: '5/3' })
  requestTold('5/3', 'accept')
  await transferClosed()
  // The button is taken from a window that has already left the page. Even this press may send
  // nothing.
  buttonOf(transfer, 'send').click()
  expect(held).toEqual([])
})

test('an answer to a request that the service refused is told again', async () => {
  env.APIURL = '/api'
  const told: string[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_address, request) => {
    told.push(JSON.parse(String(request?.body)).newstate)
    // The first answer is refused, from the second on they are accepted.
    return Response.json({ ok: told.length > 1 })
  })
  answerRequest('5/6', 'accept')
  await sleep(50)
  // The message tells of no outcome, which shows that the earlier answer was not taken, and so it
  // is sent again.
  requestTold('5/6', undefined)
  await expect.poll(() => told).toEqual(['accept', 'accept'])
})

test('a request that was refused here without a line and paid elsewhere stays paid', async () => {
  env.APIURL = '/api'
  // The request fails before any reply, so the service may never have heard of the refusal.
  const post = vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'))
  answerRequest('5/12', 'reject')
  await expect.poll(() => post.mock.calls.length).toBe(1)
  requestTold('5/12', 'accept')
  requestTold('5/12', 'accept')
  // What was told from elsewhere replaces the refusal made here. The single call shows that the
  // refusal was not sent again.
  expect([outcomeOf('5/12'), post.mock.calls.length]).toEqual(['accept', 1])
})

test.each([
  ['accept', '5/5'],
  ['reject', '5/9'],
])('a request that was settled elsewhere while this page slept is not paid here: %s', async (state, messagepath) => {
  const lines: object[] = []
  const held = holdTransfers(lines)
  const request = { clubmoney: club().id, initiator: '5', receiver: '5', amount: '30', messagepath }
  const transfer = await acceptRequest(request)
  // Added after the transfer window has opened, so it can be found only by asking the chat again
  // at the press. For '5/9' the line has the number 9.
  lines.push({ no: Number(messagepath.slice(2)), state })
  buttonOf(transfer, 'send').click()
  await transferClosed()
  expect(held).toEqual([])
})

test('a request that is paid on two devices at once is one transfer', async () => {
  const held = holdTransfers()
  for (const path of ['5/7', '5/7', '5/8']) {
    // Emptying the storage makes each round a device that knows nothing of the payment before it.
    localStorage.clear()
    const request = { clubmoney: club().id, initiator: '5', receiver: '5', amount: '30', messagepath: path }
    // Counted before the press, so that the wait below ends with the request of this round.
    const [transfer, before] = [await acceptRequest(request), held.length]
    buttonOf(transfer, 'send').click()
    await vi.waitUntil(() => held.length > before)
    void hide(transfer)
    await transferClosed()
  }
  const [first, second, other] = held.map(({ idemp }) => idemp)
  // Both rounds for '5/7' give the same `idemp` without shared storage, so it has to follow from
  // the request. '5/8' gives a different one.
  expect([isUUID(first), second === first, other === first]).toEqual([true, true, false])
})

test("a debt is paid off by the member's receiving as much", async () => {
  env.APIURL = '/api'
  const result = { account: { balance: -30 }, actions: true, allowed_actions: { fire: 'balance -30' } }
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ ok: true, result }))
  await teamMember(club(), bob())
  partOf(document.body, '#user_team [data-action=payoff]').click()
  const window = await vi.waitUntil(() => document.querySelector('#transfer[open]'))
  // A balance of -30 is offered as a transfer of 30, the amount that brings it to zero.
  expect(fieldOf(window, 'amount').value).toBe('30')
})

test('a double click gives a member a rank, and does not take it back', async () => {
  env.APIURL = '/api'
  const presses = new Scope()
  watchPresses(presses)
  const asked: unknown[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    if (String(address).endsWith('managemember')) asked.push(JSON.parse(String(init?.body)).action)
    // The rights turn with each stored change: before the first the member can be upgraded, after
    // it downgraded. The second button thus appears where the first one was.
    const allowed_actions = { manage: true, [asked.length % 2 ? 'downgrade_player' : 'upgrade_helper']: true }
    return Response.json({ ok: true, result: { account: { balance: 0 }, allowed_actions } })
  })
  await teamMember(club(), bob(), { admin: true })
  // Waits until the page takes presses again; a click sent earlier would prove nothing about the
  // double click.
  const window = 'body:not([data-unread]) #user_team[open]:not([style*=pointer-events])'
  await vi.waitUntil(() => document.querySelector(window))
  partOf(document.body, '#user_team [data-action=manage]').click()
  const { x, y, width, height } = partOf(document.body, '[data-action=manage_upgrade_helper]').getBoundingClientRect()
  // Both clicks use the centre of the first button, as a hand that does not move would.
  const [clientX, clientY] = [x + width / 2, y + height / 2]
  const click = async (action: string, detail: number) => {
    await vi.waitUntil(() => document.querySelector(`[data-action=manage_${action}]`))
    const button = partOf(document.body, `[data-action=manage_${action}]`)
    button.dispatchEvent(new PointerEvent('click', { bubbles: true, detail, clientX, clientY }))
  }
  // A double click takes no longer when the page is slow to draw.
  vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  await click('upgrade_helper', 1)
  // `detail` counts the clicks of one series, so 2 marks this as the second half of a double
  // click.
  await click('downgrade_player', 2)
  await expect.poll(() => partOf(document.body, '.managepanel').hasAttribute('disabled')).toBe(false)
  // The downgrade was pressed but not sent.
  expect(asked).toEqual(['upgrade_helper'])
  presses.end()
})

test('a member is removed only after a yes', async () => {
  env.APIURL = '/api'
  const result = { account: { balance: 0 }, actions: true, allowed_actions: { manage: true, fire: true } }
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ ok: true, result }))
  // Opening the member's window also calls `fetch`, so only requests to change a member are
  // counted.
  const removals = () => asked.mock.calls.filter(([address]) => address === '/api/team_managemember').length
  await teamMember(club(), bob(), { admin: true })
  const answered: number[] = []
  for (const answer of ['no', 'yes']) {
    // A question that is just closing is not asked again.
    const question = await vi.waitUntil(() => {
      partOf(document.body, '#user_team [data-action=manage_fire]').click()
      return document.querySelector<HTMLElement>('#confirmwindow[open]')
    })
    // Counted before the answer is given: the second 0 shows that the earlier no removed nobody.
    answered.push(removals())
    void hide(question, answer)
    await vi.waitUntil(() => !document.querySelector('#confirmwindow[open]'))
  }
  expect(answered).toEqual([0, 0])
  await expect.poll(removals).toBe(1)
})

test("a manager's note that was not stored is nobody else's", async () => {
  env.APIURL = '/api'
  const result = { account: { balance: 0, comment: '' }, actions: true, allowed_actions: { comment: true } }
  const stored = vi.fn()
  vi.spyOn(globalThis, 'fetch').mockImplementation(async address => {
    // Writes are told apart from readings by the address, and none is expected in this test.
    if (address === '/api/teamadmin_updateuser') stored()
    return Response.json({ ok: true, result })
  })
  const noteOf = async (manager: string) => {
    login({ uid: manager })
    await teamMember(club(), bob(), { admin: true })
    return fieldOf(partOf(document.body, '#user_team'), 'comment')
  }
  const note = await noteOf('17')
  // There is no `change` event after the input, so the note is typed but not yet stored.
  Object.assign(note, { value: 'Owes me 50' }).dispatchEvent(new Event('input', { bubbles: true }))
  // The next manager opens the same member on the same page and must not see the draft.
  expect((await noteOf('19')).value).toBe('')
  closeBigWindows(true)
  // The draft has survived the closing of the windows and comes back to its author.
  expect((await noteOf('17')).value).toBe('Owes me 50')
  expect(stored).not.toHaveBeenCalled()
  logout()
})

test('a note that was stored is left to the other managers', async () => {
  env.APIURL = '/api'
  const account = { balance: 0, comment: '' }
  const stored: unknown[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, init) => {
    if (address === '/api/teamadmin_updateuser') {
      // The stored data goes into the account that later answers hold, as it would with a real
      // service.
      Object.assign(account, JSON.parse(String(init?.body)).data)
      stored.push(account.comment)
    }
    return Response.json({ ok: true, result: { account, actions: true, allowed_actions: { comment: true } } })
  })
  login({ uid: '21' })
  await teamMember(club(), bob(), { admin: true })
  const window = document.querySelector<BigWindow>('#user_team')!
  const note = () => fieldOf(window, 'comment')
  Object.assign(note(), { value: 'Owes me 50' }).dispatchEvent(new Event('input', { bubbles: true }))
  // This event is what has the note stored, unlike the `input` event before it.
  note().dispatchEvent(new Event('change', { bubbles: true }))
  await expect.poll(() => stored).toEqual(['Owes me 50'])
  // Stands for another manager's change; returning to the window must show it in place of the
  // stored note.
  account.comment = 'Has paid'
  window.onreturn?.()
  await expect.poll(() => note().value).toBe('Has paid')
  closeBigWindows(true)
  await sleep(50)
  // Closing the window must not write the old note over the newer one. The short sleep gives such
  // a request time to appear.
  expect(stored).toEqual(['Owes me 50'])
  logout()
})

/** The card window; the bank asks the payer over it, and every payment is declined. */
async function openCardWindow() {
  login({ uid: '17' })
  Object.assign(env, { APIURL: '/api', LOCALTEST: false })
  const start = { ok: true, client_token: 'token', crell_amount: 5 }
  const asked: string[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(async address => {
    asked.push(String(address))
    return Response.json(address === '/api/pay_start' ? start : { error: 'Declined' })
  })
  // Covers the whole page, as a bank's own question would, and a click on it confirms the payment.
  const bank = Object.assign(document.createElement('button'), { style: 'position:fixed;inset:0;z-index:999999' })
  const form = {
    isPaymentMethodRequestable: () => true,
    on() {},
    teardown: async () => {},
    clearSelectedPaymentMethod: vi.fn(),
    async requestPaymentMethod() {
      document.body.append(bank)
      // Holds the payment open until the bank is clicked, which lets a test do something in
      // between.
      await new Promise(confirmed => (bank.onclick = confirmed))
      bank.remove()
      return { nonce: 'once', type: 'CreditCard' }
    },
  }
  vi.spyOn(standInGateway, 'create').mockResolvedValue(form)
  await pay({ deposit: 5 })
  return { bank, form, asked, press: () => partOf(document.body, '#payframe button.pay').click() }
}

async function payWithBank() {
  const { press, ...opened } = await openCardWindow()
  press()
  // A modal dialog lies above any z-index. Finding the bank at this point shows that the card
  // window has given way to it.
  await expect.poll(() => document.elementFromPoint(5, 5)).toBe(opened.bank)
  return opened
}

test('nobody pays by a card form after the session has ended', async () => {
  const { press, asked } = await openCardWindow()
  const offered = vi.fn()
  fillSlot('checkAuth', async () => offered())
  logout()
  press()
  await expect.poll(() => offered).toHaveBeenCalledOnce()
  // The user is asked to log in and the button becomes free again, so nothing is left hanging.
  await expect.poll(() => partOf<HTMLButtonElement>(document.body, '#payframe button.pay').disabled).toBe(false)
  expect(asked).toEqual(['/api/pay_start'])
  closeBigWindows(true)
})

test('a card form that met the same payment from elsewhere pays no more, however that one ends', async () => {
  login({ uid: '17' })
  // The same payment is begun elsewhere and has no outcome yet.
  const answered = enterPayment('card 5')
  const { press, bank } = await openCardWindow()
  press()
  await expect.poll(() => partOf(document.body, '#payframe .status').textContent).toBe('{Outcomeunknown}')
  // It ends well there. Pressing again must neither ask the bank nor free the button, or the user
  // would pay twice.
  answered(true)
  press()
  await sleep(0)
  expect([bank.isConnected, partOf<HTMLButtonElement>(document.body, '#payframe button.pay').disabled]).toEqual([
    false,
    true,
  ])
  closeBigWindows(true)
})

const closeCardWindow = async () => {
  await hide(partOf(document.body, '#payframe'))
  // The window counts as closed only when the page is no longer held for a payment.
  await vi.waitUntil(() => !isPageNeeded())
}

test.each([
  ['closes the card window', closeCardWindow],
  [
    'leaves it to a guest',
    () => {
      // The session passes to a guest while the card window stays open.
      login({ uid: '-5', raw: { type: 'uuid' } })
      Bus.fire('sessionchanged')
    },
  ],
])("whoever %s while the bank asks doesn't pay", async (_, leave) => {
  const { bank, asked } = await payWithBank()
  const status = partOf(document.body, '#payframe .status')
  // Its number is written into a frame of the gateway.
  partOf(document.body, '#payframe .cardform').append(document.createElement('iframe'))
  await leave()
  // The bank confirms after the payer has left, and that yes must not become a payment.
  bank.click()
  await expect.poll(() => status.textContent).toBe('{Paymentfailed}')
  expect(asked).toEqual(['/api/pay_start'])
  await closeCardWindow()
})

test('the bank can ask the payer over the card window, and a declined card is not offered again', async () => {
  const { bank, form } = await payWithBank()
  bank.click()
  await expect.poll(() => form.clearSelectedPaymentMethod).toHaveBeenCalledOnce()
  // After the bank's question the window is modal again, having stepped back for it.
  expect(document.querySelector('#payframe:modal')).not.toBeNull()
})

test('a lost payment by card is repeated after one question, and not forgotten while nothing is paid', async () => {
  login({ uid: '17' })
  // Leaves a payment without an answer, so the next press has to ask before it repeats it.
  enterPayment('card 5')(false)
  const { press, bank, form, asked } = await openCardWindow()
  const status = partOf(document.body, '#payframe .status')
  const payAgain = async () => {
    press()
    await hide(await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]')), 'yes')
  }
  const confirm = form.requestPaymentMethod
  // The card fails before anything is sent to the service. The lost payment is therefore as open
  // as it was and has to stay remembered.
  form.requestPaymentMethod = () => Promise.reject(new Error('no card'))
  await payAgain()
  await expect.poll(() => status.textContent).toBe('{Paymentfailed}')
  expect([unansweredPayment('card 5') !== undefined, asked]).toEqual([true, ['/api/pay_start']])
  form.requestPaymentMethod = confirm
  await payAgain()
  await vi.waitUntil(() => bank.isConnected)
  bank.click()
  await expect.poll(() => asked).toEqual(['/api/pay_start', '/api/pay_dopayment'])
  // A declined payment has been answered, so nothing uncertain remains to be repeated.
  await expect.poll(() => unansweredPayment('card 5')).toBeUndefined()
  closeBigWindows(true)
})

test('a banner can be closed only at the end of its countdown', async () => {
  session.uid = '17'
  fillMine('pays', null)
  vi.spyOn(MediaQueryList.prototype, 'matches', 'get').mockReturnValue(false)
  const clock = new ManualClock()
  await new Banners({ script: '', blockId: '' }, clock).showBanner()
  const close = partOf(document.body, '#ad[open] [data-closeselect=cancel]')
  // One millisecond short of 9.5 seconds the button is still hidden; the next step reaches the
  // limit.
  await clock.advance(9499)
  expect(close.hidden).toBe(true)
  await clock.advance(1)
  expect(close.hidden).toBe(false)
})

test("an editor stores what its user has changed, and not another manager's change undone", async () => {
  env.APIURL = '/api'
  const sent: object[] = []
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (address, request) => {
    const { name, picture, maxlimit } = JSON.parse(String(request?.body))
    // Only addresses with 'set' in them store something; the other requests are readings.
    if (/set/.test(String(address))) sent.push({ name, picture, maxlimit })
    return Response.json({ ok: true, maxlimit: 5 })
  })
  // Refreshing the club brings a new name, as if another manager had just changed it.
  vi.spyOn(User.prototype, 'refresh').mockImplementation(async () => club().fetchResult({ name: 'Night Owls' }))
  const store = async (opened: Promise<void>, change: (window: Element) => void = () => {}) => {
    await opened
    const window = await vi.waitUntil(() => document.querySelector('dialog[open]'))
    change(window)
    buttonOf(window, 'store').click()
    await vi.waitUntil(() => !document.querySelector('dialog[open]'))
  }
  await store(checkMaxLimit(club()))
  // The limit was opened and stored unchanged, so there was nothing to send.
  expect(sent).toEqual([])
  await store(baseTeamOptions(club()))
  // The untouched name goes out as the refreshed one and does not bring 'Owls' back. `pop` empties
  // the list for the next check.
  expect(sent.pop()).toMatchObject({ name: 'Night Owls' })
  await store(baseTeamOptions(club()), window => {
    partOf(window, '.clublogo img').dataset.value = 'a'.repeat(32)
  })
  // Only the picture was changed by the user. `toEqual` passes over the undefined `maxlimit`.
  expect(sent).toEqual([{ name: 'Night Owls', picture: 'a'.repeat(32) }])
})

test('every change in a club has the hints filled anew', async () => {
  defineModules({ 'mods/hints': () => import('../../people/hints/hint') })
  const fill = vi.fn()
  const stop = Bus.on('fillhints', fill)
  await refreshHints()
  await expect.poll(() => fill).toHaveBeenCalled()
  // Forgets the first filling, so that the count at the end belongs to the second call alone.
  fill.mockClear()
  await refreshHints()
  stop()
  expect(fill).toHaveBeenCalledOnce()
})

test('a hint goes with the right to do what it says', async () => {
  defineModules({ 'mods/hints': () => import('../../people/hints/hint') })
  const place = document.body.appendChild(document.createElement('div'))
  place.id = 'hints'
  session.uid = '17'
  // The state 'D' comes with the hint for uploading and 'M' goes without it, which the two halves
  // of the test compare.
  club().setMe('state', 'D')
  provideHints({ team: club(), headersArea: place })
  await refreshHints()
  await expect.poll(() => place.querySelector('[data-execute="upload.doupload"]')).not.toBeNull()
  club().setMe('state', 'M')
  // The changed state is noticed through this event; the hints are not refreshed by hand again.
  Bus.fire('checkmyteams')
  await expect.poll(() => place.querySelector('[data-execute="upload.doupload"]')).toBeNull()
  place.remove()
  session.uid = undefined
})

test('the address of the shop page holds what was asked, encoded', () => {
  expect(shopPath({ ids: 'crells', reason: 'a&b', needcrells: 5 })).toMatch(
    /^\/shop\/crells\?separate=1&ids=crells&reason=a%26b&.*needcrells=5&use_widget=1$/,
  )
  // A single id becomes part of the path, while two leave it bare and are joined by an encoded
  // comma.
  expect(shopPath({ ids: 'crells premium' })).toMatch(/^\/shop\/\?separate=1&ids=crells%2Cpremium&/)
})

test('a credit without a date ends on the first of next month', () => {
  // Months count from 0, so this is 31 January. Merely adding a month to that day would run past
  // the end of February.
  expect(creditEnd('1', new Date(2027, 0, 31))).toEqual(new Date(2027, 1, 1, 12))
})

test('who opens an upload by a link reads who gets the file, and sends nothing without a yes', async () => {
  Object.assign(env, { APIURL: '/api', AUTH: '17:t' })
  const fetched = vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ ok: true }))
  await uploadByLink(club().itemid, 'papers')
  const window = partOf(document.body, '#upload[open]')
  expect(window.textContent).toContain('Owls')
  const choose = () => {
    // A file input takes a `FileList`, which a script can get by way of a `DataTransfer`.
    const files = new DataTransfer()
    files.items.add(new File(['mine'], 'passport.pdf'))
    const picker = partOf<HTMLInputElement>(window, 'input')
    picker.files = files.files
    picker.dispatchEvent(new Event('change'))
  }
  const answer = async (value: 'no' | 'yes') => {
    // A question that is just closing is not asked again.
    const question = await vi.waitUntil(() => {
      choose()
      return document.querySelector<HTMLElement>('#confirmwindow[open]')
    })
    expect(question.textContent).toMatch(/passport\.pdf.*Owls/)
    hide(question, value)
    await vi.waitUntil(() => !document.querySelector('#confirmwindow[open]'))
  }
  await answer('no')
  // Choosing the file and saying no must not have sent anything, not even the name of the file.
  expect(fetched).not.toHaveBeenCalled()
  await answer('yes')
  await vi.waitUntil(() => fetched.mock.calls.length === 1)
})
