/*
 * Types keys and checks which of them `isShortcut` leaves to a table while a control, a menu or a
 * window competes for them. A listener on the window records the free ones in `heard`; `press`
 * moves the focus, empties that record, types and returns what was recorded.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { closeDropDown, dropDownMenu } from './dropdown'
import { isShortcut } from './shortcuts'
import { closeBigWindows, makeBigWindow } from './windows'

const CONTROLS = `<button>Undo</button><a href="#x">Link</a><i role="button" tabindex="0">Face</i><textarea></textarea>
  <select><option>One<option>Two</select><input type="checkbox"><input type="radio"><input type="date">`

const heard = vi.fn()
let scope: Scope
let table: HTMLElement

beforeEach(() => {
  document.body.innerHTML = `<main>${CONTROLS}</main>`
  table = document.querySelector('main')!
  scope = new Scope()
  scope.listen<KeyboardEvent>(window, 'keydown', event => isShortcut(event, table) && heard(event.key))
})
afterEach(() => {
  scope.end()
  heard.mockReset()
  closeDropDown()
  closeBigWindows(true)
  document.body.replaceChildren()
})

const press = async (selector: string, keys: string) => {
  // The selector `nothing` matches no element, so with it the focus stays where it was.
  document.querySelector<HTMLElement>(selector)?.focus()
  heard.mockReset()
  await userEvent.keyboard(keys)
  return heard.mock.calls.flat()
}

test('a control that has the focus keeps the keys that it knows', async () => {
  const keys = '{Backspace}{ArrowLeft} {Enter}'
  const all = ['Backspace', 'ArrowLeft', ' ', 'Enter']
  // The row `nothing` has to come first, while no control has been focused yet. A radio knows the
  // space and the arrows, for example, which leaves Backspace and Enter free.
  const free: Record<string, string[]> = {
    nothing: all,
    button: all.slice(0, 2),
    i: all.slice(0, 2),
    a: all.slice(0, 3),
    textarea: [],
    select: [],
    '[type=date]': [],
    '[type=checkbox]': ['Backspace', 'ArrowLeft', 'Enter'],
    '[type=radio]': ['Backspace', 'Enter'],
  }
  for (const [selector, expected] of Object.entries(free)) {
    expect([selector, await press(selector, keys)]).toEqual([selector, expected])
  }
})

test('an open menu and a window have all keys, but for what stands in that window', async () => {
  dropDownMenu(markup`<span>One</span>`, null, { target: table })
  expect(await press('nothing', '{ArrowDown}')).toEqual([])
  document.querySelector<HTMLElement>('[role=menuitem]')!.focus()
  // `isShortcut` refuses as long as a dropdown is visible, so a key heard here shows that the menu
  // closed when the focus went to the button.
  expect(await press('button', '{ArrowDown}')).toEqual(['ArrowDown'])
  expect(document.activeElement?.textContent).toBe('Undo')
  const around = makeBigWindow(markup`<p>Window</p>`)
  await around.show()
  expect(await press('nothing', '{ArrowDown}')).toEqual([])
  // The window stays on top, but now it contains the table, and that is what frees the key.
  around.append(table)
  expect(await press('nothing', '{ArrowDown}')).toEqual(['ArrowDown'])
})
