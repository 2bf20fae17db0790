/*
 * Drives modal windows, questions and notices in a real browser page, with key presses and clicks,
 * and reads the outcome from the dialogs themselves. The tests share one document, one stack of
 * windows, one Bus and one session, so windows are closed by force after every test, and spies,
 * added fields and sign-ins are undone within the test that made them. A window is usually opened
 * through a helper that waits until it takes input. Where a late close event could change the
 * outcome, the test waits for it before it checks.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Bus } from '../../base/bus'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { login, logout } from '../../gate/session'
import { onClick } from '../actions/click'
import { startInput } from '../input/start'
import { putBegunAside } from './closing'
import { openUncalled } from './stack'
import { hide } from './visibility'
import {
  askConfirm,
  type BigWindow,
  closeBigWindows,
  closeTopBigwindow,
  getTopBigWindow,
  leaveWindows,
  makeBigWindow,
  stepBack,
  toast,
} from './windows'

/** The platform tells that a window has closed with the next frame, whenever that comes. */
const closed = () => new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))
/**
 * Runs for the whole file, because the tests press real keys.
 */
const input = startInput()
afterAll(() => input.end())

// Without true the advertisement and a begun form would stay open and lie above the windows of the
// next test. The close events are awaited before the elements go, so that none is left to arrive
// in the next test.
afterEach(async () => {
  closeBigWindows(true)
  await closed()
  for (const window of document.querySelectorAll('.bigwindow:not(#confirmwindow)')) window.remove()
})

/**
 * The promise of promiseShow settles only with the answer, so a test that needs the window open
 * has to poll for it.
 */
const opened = (window: HTMLElement) => expect.poll(() => (window as HTMLDialogElement).open).toBe(true)

/**
 * A window that has just opened carries an inline pointer-events value for a while. Waiting for
 * show() alone would let a test act too early, when a step back, for instance, does not yet close
 * the window.
 */
async function open(window: BigWindow): Promise<BigWindow> {
  await window.show()
  await expect.poll(() => window.style.pointerEvents).toBe('')
  return window
}

test('the last window shown is on top; closing it gives the one below its turn', async () => {
  const [first, second] = [await open(makeBigWindow('One')), await open(makeBigWindow('Two'))]
  const returned = vi.fn()
  first.onreturn = returned
  // The spy lets the calls through. It is set after both windows are open, so it records only what
  // the closing tells.
  const told = vi.spyOn(Bus, 'delay')
  expect(Number(second.style.zIndex) - Number(first.style.zIndex)).toBe(1)
  expect(getTopBigWindow()).toBe(second)
  hide(second)
  await closed()
  expect([getTopBigWindow(), returned.mock.calls.length]).toEqual([first, 1])
  expect(told.mock.calls).toEqual([['bigwindowclose']])
  told.mockRestore()
})

// The first click of the pair hides the window in the first case, and the second click must then
// reach nobody: the count is 1. Where the window stays, both clicks are heard.
test.each([
  ['closes its window presses nothing beneath', true, 1],
  ['leaves its window open counts twice', false, 2],
])('a double click that %s', async (_, closes, count) => {
  const window = await open(makeBigWindow(markup`<button class="go">Go</button>`))
  if (closes) window.onclick = () => void hide(window)
  const heard = vi.fn()
  // Listening on the document in the capture phase also counts a click that lands beneath the
  // window.
  document.addEventListener('click', heard, true)
  await userEvent.dblClick(window.querySelector('.go')!)
  document.removeEventListener('click', heard, true)
  expect(heard).toHaveBeenCalledTimes(count)
})

test('the closing of a window that is filled anew at once is told to whoever had it before', async () => {
  const [former, next] = [vi.fn(), vi.fn()]
  const window = await open(makeBigWindow({ repeatid: 'person' }, 'Anna'))
  window.onHide = former
  hide(window)
  // The same repeatid gives the same element, so this sets a new onHide before the close event of
  // the first showing has come. That event still belongs to the former handler, hence 1 and 0
  // calls.
  makeBigWindow({ repeatid: 'person' }, 'Boris').onHide = next
  await open(window)
  await closed()
  expect([former, next].map(hidden => hidden.mock.calls.length)).toEqual([1, 0])
})

test('showing an open window again brings it to the top without closing it', async () => {
  const [first, second] = [await open(makeBigWindow('One')), await open(makeBigWindow('Two'))]
  const hidden = vi.fn()
  first.onHide = hidden
  await open(first)
  // A closing would be told only with a later frame, so checking the handler at once would prove
  // nothing.
  await closed()
  expect([getTopBigWindow(), first.open, second.open]).toEqual([first, true, true])
  // The stack's own account is not enough: this asks the browser which dialog is really painted
  // and hit at the centre of the page.
  expect(document.elementFromPoint(innerWidth / 2, innerHeight / 2)?.closest('dialog')).toBe(first)
  expect(hidden).not.toHaveBeenCalled()
})

test('a window gives the value that it closes with', async () => {
  const window = makeBigWindow({ id: 'answer' }, 'Well?')
  // A window with an id is made once, and a second call returns it with its old content. With a
  // repeatid it is filled anew instead.
  expect(makeBigWindow({ id: 'answer' }, 'Another')).toBe(window)
  expect(window.textContent).toBe('Well?')
  const first = window.promiseShow()
  await opened(window)
  window.close('yes')
  // Shown again before the platform has told of the closing: each caller gets his own answer.
  const second = window.promiseShow()
  expect(await first).toBe('yes')
  await opened(window)
  // The close event of the first showing arrives by now and must not end the second one.
  await closed()
  expect(window.open).toBe(true)
  // Closing without a value counts as "cancel".
  hide(window)
  expect(await second).toBe('cancel')
})

test('a card has a title, a body and a close control, and takes new ones', async () => {
  // A title given as a plain string is text: its tags are read back as characters. The same holds
  // for the body below, where "two & three" keeps its ampersand.
  const window = makeBigWindow({ repeatid: 'card', title: '<b>Anna</b>' }, markup`<i>one</i>`)
  expect(window.querySelector('.title')?.textContent).toBe('<b>Anna</b>')
  expect(window.querySelectorAll('[data-closeselect=close]').length).toBe(1)
  window.setWinBody({ title: 'Boris', html: 'two & three' })
  expect([window.querySelector('.title')?.textContent, window.querySelector('.winbody')?.textContent]).toEqual([
    'Boris',
    'two & three',
  ])
  const again = makeBigWindow({ repeatid: 'card', title: 'Cecilia' }, 'four')
  expect([again === window, window.querySelector('.winbody')?.textContent]).toEqual([true, 'four'])
})

test('Enter presses the main button once, but not from a control that takes it itself', async () => {
  const pressed = vi.fn()
  const content = markup`<input name="a"><textarea></textarea><select><option>1</select><input type="date">
    <button class="other">No</button><button class="default">Yes</button>`
  // The window is filled twice on purpose. Were a key handler added with each filling, one Enter
  // in the input would press the button twice.
  makeBigWindow({ repeatid: 'enter' }, content)
  const window = await open(makeBigWindow({ repeatid: 'enter' }, content))
  window.querySelector<HTMLElement>('.default')!.onclick = pressed
  // The numbers are running totals. Enter in the input presses the main button, the next four
  // controls keep Enter for themselves and leave the total at 1, and the main button itself adds
  // one press, not two.
  for (const [selector, presses] of [
    ['input', 1],
    ['textarea', 1],
    ['select', 1],
    ['[type=date]', 1],
    ['.other', 1],
    ['.default', 2],
  ] as const) {
    window.querySelector<HTMLElement>(selector)?.focus()
    await userEvent.keyboard('{Enter}')
    // The selector is compared as well, so that a failure names the control.
    expect([selector, pressed.mock.calls.length]).toEqual([selector, presses])
  }
})

test('whoever is typing when a window comes does not answer it by that', async () => {
  const field = document.body.appendChild(document.createElement('input'))
  // Time stands still unless the test moves it, so the intervals do not depend on how fast the
  // browser types. It is fixed before the window opens, so that opening and key presses share one
  // clock.
  const now = vi.spyOn(performance, 'now').mockReturnValue(5000)
  field.focus()
  const window = await open(makeBigWindow(markup`<button class="default">Accept</button>`))
  const accepted = vi.fn()
  window.querySelector('button')!.onclick = accepted
  await userEvent.keyboard(' {Enter}')
  now.mockReturnValue(5900)
  await userEvent.keyboard('a line goes on')
  // Enter is still no answer 1800 ms after the opening, as the typing has gone on. At 7000 it is
  // one, though only 200 ms after the last press: typing on cannot put off the answer for ever.
  now.mockReturnValue(6800)
  await userEvent.keyboard('{Enter}')
  expect(accepted).not.toHaveBeenCalled()
  now.mockReturnValue(7000)
  await userEvent.keyboard('{Enter}')
  expect(accepted).toHaveBeenCalledOnce()
  now.mockRestore()
  field.remove()
})

test('Escape closes a window, but never one that waits for an answer', async () => {
  const asking = await open(makeBigWindow(markup`<button data-closeselect="cancel">Cancel</button>`))
  // A browser may close a dialog on a repeated Escape even where the page has refused the first,
  // hence three presses.
  await userEvent.keyboard('{Escape}{Escape}{Escape}')
  await closed()
  expect([asking.open, closeTopBigwindow(), getTopBigWindow(true)]).toEqual([true, undefined, false])
  const plain = await open(makeBigWindow('Plain'))
  await userEvent.keyboard('{Escape}')
  await closed()
  expect([plain.open, asking.open]).toEqual([false, true])
  // The platform counts windows that open one after the other without the user's doing as one.
  const many = [await open(makeBigWindow('One')), await open(makeBigWindow('Two')), await open(makeBigWindow('Three'))]
  await userEvent.keyboard('{Escape}')
  await closed()
  expect(many.map(window => window.open)).toEqual([true, true, false])
  // Asked for by an element inside it, a window closes also from below others.
  await open(makeBigWindow('Above'))
  // The same window refused to close at the call without an element above. A button inside it
  // names it as the one meant, and the window on top is passed over.
  expect(closeTopBigwindow(asking.querySelector('button'))).toBe(asking)
})

test('a step back that was on its way when a form came back by itself does not close it', async () => {
  const form = await open(makeBigWindow(markup`<textarea></textarea>`))
  form.querySelector('textarea')!.value = 'Dear Ann'
  // Needs the text in the field: a form with nothing entered is not begun, and there would be
  // nothing to bring back.
  const bringBack = putBegunAside()!
  await openUncalled(async () => bringBack())
  // The form has opened without the user's doing and does not take input yet, so this step back
  // was meant for what was there before. Once pointer-events is cleared, the same call closes it.
  stepBack()
  expect(form.open).toBe(true)
  await expect.poll(() => form.style.pointerEvents).toBe('')
  stepBack()
  expect(form.open).toBe(false)
})

test('an invalid field blocks the buttons that depend on it', () => {
  // The window is never shown: an empty required field must block the button from the moment the
  // window is made.
  const window = makeBigWindow(markup`<input name="a" required><button default>Go</button>`)
  expect([window.dataset.validityform, window.querySelector('button')?.disabled]).toEqual(['1', true])
})

test('the advertisement and a form that was begun outlive the closing of all windows', async () => {
  const form = makeBigWindow(markup`<textarea></textarea>`)
  form.classList.add('formwindow')
  const all = [await open(makeBigWindow({ id: 'ad' }, 'Ad')), await open(makeBigWindow('Other')), await open(form)]
  // The text makes the form begun, so it has to be there before the first closing. Only the forced
  // closing takes it and the advertisement away.
  form.querySelector('textarea')!.value = 'Dear Ann'
  closeBigWindows()
  expect(all.map(window => window.open)).toEqual([true, false, true])
  closeBigWindows(true)
  expect(all.some(window => window.open)).toBe(false)
})

/**
 * Finds the question only while it is open, since its element stays in the page between questions.
 */
const question = () => document.querySelector<HTMLElement>('#confirmwindow[open]')
const asks = (text: string) => expect.poll(() => question()?.querySelector('.questiontext')?.textContent).toBe(text)

test('a question is true only for Yes, and its text stays text', async () => {
  for (const [value, answer] of [
    ['yes', true],
    ['no', false],
    [undefined, false],
  ] as const) {
    const asked = askConfirm('Leave <b>Anna</b>?')
    await asks('Leave <b>Anna</b>?')
    // The name that a screen reader announces must be the question itself, with its tags as plain
    // characters.
    const name = question()!.getAttribute('aria-labelledby')
    expect(document.getElementById(name ?? '')?.textContent).toBe('Leave <b>Anna</b>?')
    hide(question()!, value)
    expect(await asked).toBe(answer)
  }
})

test('questions are asked one after the other, and each ends with what it is about', async () => {
  const [game, deal, other] = [new Scope(), new Scope(), new Scope()]
  const resign = [game, game, other].map(each => askConfirm('Resign?', each))
  const answers = [askConfirm('Delete?'), askConfirm('Claim?', deal), askConfirm('Pay?')]
  await asks('Resign?')
  // Ends the question on screen and also the second one, which still waits for its turn. The third
  // has the same text but belongs to another scope and is asked next.
  game.end()
  // Both answers are awaited first, because the text alone cannot tell the third question from the
  // first.
  expect(await Promise.all(resign.slice(0, 2))).toEqual([false, false])
  await asks('Resign?')
  hide(question()!, 'yes')
  await asks('Delete?')
  // "Claim?" is still waiting here, so it ends with false and is never seen: after "Delete?" comes
  // "Pay?".
  deal.end()
  hide(question()!, 'yes')
  await asks('Pay?')
  Bus.fire('loggedout')
  expect(await Promise.all([resign[2], ...answers])).toEqual([true, true, false, false])
})

/**
 * Without an uid the session merely ends, with no call of leaveWindows. The event has to follow
 * login or logout, so that its listeners find the new state.
 */
const enter = (uid?: string) => {
  if (uid) login({ uid, provider: 'socket' })
  else logout()
  Bus.fire('sessionchanged')
}

test("a person's window stays for them after a sign-out, and closes when somebody else signs in", async () => {
  enter('17')
  const window = await open(makeBigWindow('My balance'))
  enter()
  enter('17')
  expect(window.open).toBe(true)
  enter('19')
  expect(window.open).toBe(false)
  enter()
})

test('what somebody has begun is out of sight when they leave, also for a guest, and comes back to nobody else', async () => {
  // Reads a constant that is declared further down, so it may be called only once the balance
  // window exists. Until then the letter is checked alone.
  const isOpen = () => [letter, balance].map(window => window.open)
  // A deliberate sign-out: leaveWindows comes between the logout and the event, and takes the
  // windows out of sight at once.
  const signOut = () => {
    logout()
    leaveWindows()
    Bus.fire('sessionchanged')
  }
  const guestComes = () => {
    login({ uid: '-5', provider: 'socket', raw: { type: 'uuid' } })
    Bus.fire('sessionchanged')
  }
  enter()
  // A guest opens it, and it is theirs from their sign-in on.
  const letter = await open(makeBigWindow({ title: 'Letter' }, markup`<textarea></textarea>`))
  enter('17')
  letter.querySelector('textarea')!.value = 'Dear Anna'
  signOut()
  expect(letter.open).toBe(false)
  guestComes()
  expect(letter.open).toBe(false)
  enter('17')
  expect(letter.open).toBe(true)

  // Their session has only ended: they may go on, but no guest may.
  const balance = await open(makeBigWindow('My balance'))
  enter()
  expect(isOpen()).toEqual([true, true])
  guestComes()
  expect(isOpen()).toEqual([false, false])
  // The letter comes back because something was typed into it. The balance held nothing begun and
  // stays closed.
  enter('17')
  expect(isOpen()).toEqual([true, false])

  signOut()
  // Another person in between ends the claim for good: the letter does not come back even to its
  // owner.
  enter('19')
  enter('17')
  expect(letter.open).toBe(false)
  enter()
})

test('one press opens a question and does not answer it', async () => {
  const button = document.body.appendChild(document.createElement('button'))
  const answers: boolean[] = []
  const yes = () => question()!.querySelector('[name=yes]')!
  document.addEventListener('click', onClick)
  button.onclick = async () => void answers.push(await askConfirm('Delete?'))
  button.focus()
  // Holds Enter down so that it repeats five times. The first press opens the question, and the
  // repeats must not press its "Yes".
  await userEvent.keyboard('{Enter>5/}')
  await asks('Delete?')
  // The place has to be measured while the question is open, as a closed dialog has no box.
  const { left, top } = yes().getBoundingClientRect()
  await userEvent.keyboard('{Escape}')
  await expect.poll(question).toBeNull()
  // The second half of a double click comes where "Yes" is now.
  button.style.cssText = `position: fixed; left: ${left}px; top: ${top}px`
  await userEvent.dblClick(button)
  await asks('Delete?')
  expect(answers).not.toContain(true)
  await userEvent.click(yes())
  await expect.poll(() => answers.at(-1)).toBe(true)
  document.removeEventListener('click', onClick)
  button.remove()
})

test('a request is sent once until its answer, which closes only the window that asked', async () => {
  // Holds the resolver of each request, so the test decides when an answer arrives.
  const replies: ((reply: object) => void)[] = []
  fillSlot('API', () => new Promise(resolve => replies.push(resolve)))
  const make = () => makeBigWindow({ id: 'sending' }, markup`<button data-apirequest="/pay">Pay</button>`)
  const window = await open(make())
  const press = async () => {
    for (let time = 0; time < 3; time++) await userEvent.click(window.querySelector('button')!)
  }
  await press()
  expect(replies).toHaveLength(1)
  hide(window)
  await closed()
  await open(make())
  // The answer to the first showing comes during the second one and must leave it open, though it
  // is the same element.
  replies[0]!({ ok: true })
  await closed()
  expect(window.open).toBe(true)
  // Three more clicks make one more request, so there are two in all.
  await press()
  replies[1]!({ ok: true })
  await expect.poll(() => window.open).toBe(false)
  expect(replies).toHaveLength(2)
})

test('a notice takes the place of the former one for its own full time, above every window', async () => {
  vi.useFakeTimers()
  toast('One', 'short')
  vi.advanceTimersByTime(1000)
  toast('Two', 'short')
  const notice = document.querySelector('.toast')!
  // "Two" came at 1000, so this is 2400, when the time of "One" is long over. A timer left from
  // "One" would have closed the notice; its own ends before 2600.
  vi.advanceTimersByTime(1400)
  expect([notice.textContent, notice.matches(':popover-open')]).toEqual(['Two', true])
  vi.advanceTimersByTime(200)
  expect(notice.matches(':popover-open')).toBe(false)
  toast('#code')
  expect(notice.matches(':popover-open')).toBe(false)
  vi.useRealTimers()
})

test('a hidden control takes no focus, and the one that closes the window none by itself', async () => {
  // The hidden paragraph takes the input and the main button out of reach, which leaves the close
  // control of the title. The focus must then stay on the dialog.
  const window = makeBigWindow({ title: 'Replay' }, markup`<p hidden><input><button class="primary">Start</button></p>`)
  await open(window)
  expect(document.activeElement).toBe(window)
})

test('under a window a notice is told inside it, where a reader hears it', async () => {
  const window = await open(makeBigWindow(markup`<p>Form</p>`))
  toast('Refused')
  // While a modal dialog is open the rest of the page is inert, so a live region outside it would
  // not be announced.
  await expect.poll(() => window.querySelector('[aria-live]')?.textContent).toBe('Refused')
})

test('a window that closes below the top one gives nobody a turn', async () => {
  const windows = [await open(makeBigWindow('One')), await open(makeBigWindow('Two')), await open(makeBigWindow('Top'))]
  const returned = vi.fn()
  for (const window of windows) window.onreturn = returned
  // Brings the middle window to the top only to get a promise of its closing. Showing "Top" again
  // puts it back below before it is hidden.
  const gone = windows[1]!.promiseShow()
  await windows[2]!.show()
  hide(windows[1]!)
  await gone
  expect(returned).not.toHaveBeenCalled()
})

test('an empty window has its close control, and a notice of the chat its markup', () => {
  expect(makeBigWindow({ closebutton: true }).querySelectorAll('.closebutton')).toHaveLength(1)
  toast(markup`<b>Anna</b>: hi`, { chat: true })
  // Content made with markup keeps its tags, while the chat sign is put before it.
  expect(document.querySelector('.toast')?.innerHTML).toBe('💬 <b>Anna</b>: hi')
})
