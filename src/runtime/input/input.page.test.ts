/*
 * Drives the page's input handling in a real browser: keys, presses beside a menu, right clicks,
 * touches and fields that store themselves. One scope holds the listeners of startInput() and
 * startLongPress() for all tests and ends after the last. Real keys and clicks come from
 * `userEvent`; events are built by hand where a test needs exact coordinates, a bare right click
 * or a malformed key. After each test the menu and the windows are closed and the body is emptied,
 * so a test builds its own page.
 */
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { markup } from '../../base/markup'
import { leavePlace } from '../../base/place'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { closeDropDown, dropDownMenu } from '../kit/dropdown'
import { closeBigWindows, makeBigWindow } from '../kit/windows'
import type { LongPressed } from './context-menu'
import { onKey } from './keys'
import { startLongPress } from './long-press'
import { startInput } from './start'

let scope: Scope
const turn = (ms = 20) => sleep(ms)
/**
 * The panel counts only while it is shown as a popover; null stands for a closed panel as well as
 * for none.
 */
const menu = () => document.querySelector<HTMLElement>('#dropdownpanel:popover-open')
const element = <E extends HTMLElement = HTMLElement>(selector: string) => document.querySelector<E>(selector)!

beforeAll(() => {
  scope = startInput()
  startLongPress(scope)
})
afterAll(() => scope.end())
afterEach(() => {
  closeDropDown()
  closeBigWindows(true)
  document.body.replaceChildren()
})

test('Escape closes the menu and leaves the window below it', async () => {
  const window = makeBigWindow('Window')
  await window.show()
  dropDownMenu(markup`<span>One</span>`, null, { target: window })
  expect(menu()?.parentElement).toBe(window)
  await userEvent.keyboard('{Escape}')
  expect([menu(), window.open]).toEqual([null, true])
})

test('Escape empties a search field before it closes the window', async () => {
  const window = makeBigWindow(markup`<input type="search" value="anna">`)
  await window.show()
  const field = window.querySelector('input')!
  field.focus()
  // One Escape does one thing: the first finds 'anna' and empties the field, the second finds it
  // empty and closes the window.
  await userEvent.keyboard('{Escape}')
  expect([field.value, window.open]).toEqual(['', true])
  await userEvent.keyboard('{Escape}')
  expect(window.open).toBe(false)
})

test('a menu that the keyboard opened gives it back to where it was', async () => {
  document.body.innerHTML = '<button>More</button>'
  const button = element('button')
  button.onclick = event => dropDownMenu(markup`<span>One</span><span>Two</span>`, event, { target: button })
  button.focus()
  // Enter on the focused button arrives as its click. One step down ends on 'Two', so the menu
  // must have put the focus on 'One' when it opened.
  await userEvent.keyboard('{Enter}{ArrowDown}')
  expect(document.activeElement?.textContent).toBe('Two')
  await userEvent.keyboard('{Escape}')
  expect([menu(), document.activeElement]).toEqual([null, button])
})

test('a menu closes when what it was opened for has ended', () => {
  let seat = new Scope()
  const open = () => dropDownMenu(markup`<span>Remove</span>`, null, { target: document.body, within: seat })
  // `seat` is read when an end runs, not when this list is made, so the first of them ends the
  // scope of its own round.
  for (const end of [() => seat.end(), leavePlace, () => Bus.fire('loggedout')]) {
    open()
    seat = new Scope()
    // The former one is not about this one's seat.
    open()
    expect(menu()).not.toBeNull()
    end()
    expect(menu()).toBeNull()
  }
  // A menu for a scope that has ended must not open at all, as that end can no longer close it.
  seat.end()
  open()
  expect(menu()).toBeNull()
})

test('a press beside the menu closes it and does nothing else', async () => {
  document.body.innerHTML = '<button style="position:fixed;left:300px;top:300px">Elsewhere</button>'
  const clicked = vi.fn()
  element('button').onclick = clicked
  dropDownMenu(markup`<span>One</span>`, new MouseEvent('click', { clientX: 5, clientY: 5 }))
  await userEvent.click(element('button'))
  expect([menu(), clicked.mock.calls.length]).toEqual([null, 0])
  // The press that closed the menu was kept from the button. After this pause the same press has
  // to arrive, so the holding back must not last.
  await turn(80)
  await userEvent.click(element('button'))
  expect(clicked).toHaveBeenCalledOnce()
})

test('typing beside any field goes to the chat of the page in front', async () => {
  document.body.innerHTML =
    '<p class="mainarea" data-swipetop="true"><input class="chat_input"></p><input id="other"><button></button>'
  const chat = element<HTMLInputElement>('.chat_input')
  // A shortcut and an arrow are not typing and leave the focus alone.
  await userEvent.keyboard('{Control>}a{/Control}{ArrowUp}')
  expect(document.activeElement).toBe(document.body)
  // The focus has to move before the browser enters the letter, or the chat would get 'i' without
  // the 'h'.
  await userEvent.keyboard('hi')
  expect([document.activeElement, chat.value]).toEqual([chat, 'hi'])
  element('#other').focus()
  await userEvent.keyboard('x')
  expect(chat.value).toBe('hi')
  // On a button the space bar is a press, so the chat must not take it.
  element('button').focus()
  await userEvent.keyboard(' ')
  expect(document.activeElement).toBe(element('button'))
})

test('a field stores itself; the last value wins, an invalid one stays', async () => {
  const sent: string[] = []
  fillSlot('API', async (_, fields) => {
    sent.push((fields as { value: string }).value)
    await turn(30)
    return { ok: true }
  })
  document.body.innerHTML = '<p data-origin="user_17"><input name="city" data-onchangeapi="/set" pattern="\\D*"></p>'
  element('input').focus()
  await userEvent.keyboard('abc5')
  await expect.poll(() => sent.at(-1)).toBe('abc')
  // Longer than the 30 ms of a reply, so a request with the invalid 'abc5' would have shown up by
  // now.
  await turn(60)
  // 'a' goes out at once; what is typed during its request replaces the waiting value. Whether
  // 'ab' is sent as well depends on the speed of typing, so just the first and the last are
  // compared.
  expect([sent[0], sent.at(-1)]).toEqual(['a', 'abc'])
})

test('a right click offers a bug report, but not on fields, links and elements with an answer of their own', async () => {
  document.body.innerHTML = '<p>Page</p><a href="#"><b>link</b></a><input><i><u>own</u></i><s><em>board</em></s>'
  const own = vi.fn()
  element<LongPressed>('i').onlongpress = own
  element('s').addEventListener('contextmenu', event => event.preventDefault())
  // 'b' and 'u' lie inside the link and the element with its own answer: both are found by looking
  // upwards from the target. For 'em' the listener on its parent has already prevented the
  // default.
  for (const [selector, opens] of [
    ['p', true],
    ['b', false],
    ['input', false],
    ['u', false],
    ['em', false],
  ] as const) {
    element(selector).dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
    // The menu opens in a timeout, as no button is held in this event.
    await turn()
    expect([selector, menu() !== null]).toEqual([selector, opens])
    closeDropDown()
  }
  expect(own).toHaveBeenCalledOnce()
})

test('a touch that stays is a long press, one that moves is none', () => {
  vi.useFakeTimers()
  document.body.innerHTML = '<p>Page</p>'
  const target = element<LongPressed>('p')
  target.onlongpress = vi.fn()
  const touch = (type: string, clientX: number) => {
    const touches = [new Touch({ identifier: 1, target, clientX, clientY: 5 })]
    target.dispatchEvent(new TouchEvent(type, { bubbles: true, touches }))
  }
  touch('touchstart', 5)
  // From 5 to 16 is 11 pixels and ends the press; 5 to 14 below is 9 and still counts as staying.
  touch('touchmove', 16)
  vi.advanceTimersByTime(600)
  expect(target.onlongpress).not.toHaveBeenCalled()
  touch('touchstart', 5)
  touch('touchmove', 14)
  vi.advanceTimersByTime(600)
  expect(target.onlongpress).toHaveBeenCalledOnce()
  vi.useRealTimers()
  element('p').click()
})

test('what only calls itself a button or a box is pressed by the keys of one', async () => {
  const pressed: string[] = []
  for (const role of ['button', 'checkbox']) {
    const control = Object.assign(document.createElement('span'), { role, tabIndex: 0, textContent: role })
    control.onclick = () => pressed.push(role)
    document.body.append(control)
    control.focus()
    await userEvent.keyboard('{Enter} ')
  }
  // Enter and the space bar both press a button, but a checkbox answers to one of the two keys, as
  // the browser's own does to the space bar.
  expect(pressed).toEqual(['button', 'button', 'checkbox'])
})

test('a key event without a key, as a browser sends when it fills in a form, is passed over', () => {
  // Called directly, because an error in a listener is reported by the browser and not thrown to
  // whoever dispatches the event. A plain `Event` has no `key`, so it reads as undefined.
  expect(() => onKey(new Event('keydown') as KeyboardEvent)).not.toThrow()
})
