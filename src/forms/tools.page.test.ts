/*
 * Drives forms and dialogs through the document as a user would, with presses and typed values,
 * and checks what their promises give. A test usually keeps the promise of `edit` or another
 * dialog unawaited, works on the open window, and awaits the result at the end. The helpers wait
 * for their element inside an open dialog, since windows may appear some time after the call.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { leavePlace } from '../base/place'
import { startActions } from '../runtime/actions/start'
import { closeBigWindows, stepBack } from '../runtime/kit/windows'
import { isPageNeeded } from '../runtime/page-needed'
import { askMenu, cancelEdit, edit, prepareEdit, select, selectgame, selectItem } from './tools'

beforeAll(() => startActions())
// The helpers look into whichever dialog is open, so a window left over from a failed test would
// be found by the next one.
afterEach(() => closeBigWindows())

/**
 * Polls until the element exists and then returns it; if it never comes, the wait fails the test.
 */
const find = <T extends HTMLElement = HTMLInputElement>(selector: string) =>
  vi.waitUntil(() => document.querySelector<T>(`dialog[open] ${selector}`))
const press = async (selector: string) => (await find(selector)).click()
/**
 * Assigning `value` from script fires no event, so the change is sent by hand, bubbling to
 * listeners above the field.
 */
async function type(name: string, value: string): Promise<void> {
  const field = await find(`[name="${name}"]`)
  field.value = value
  field.dispatchEvent(new Event('change', { bubbles: true }))
}

test('a form follows its values, gives them flat, and starts with them the next time', async () => {
  // Filled by the form during the edit; the exact comparison below expects just the one entry for
  // `tgames`.
  const resultNames = {}
  const schema = {
    localid: 'test',
    _title: 'no field',
    _glen: 1,
    _room: 1,
    glen: 8,
    rated: false,
    tgames: ['1', 'M2'],
    note: { type: 'input', default: '<b>{Yes}"', __visibleif: ({ rated }: Record<string, unknown>) => rated },
    timer: { __type: 'smarttimer', default: '3+2 bronstein hourglass' },
  }
  // Not awaited here, because the promise settles only once the form is finished.
  const first = edit(schema, { okbutton: 'Go', resultNames })
  const note = await find('[data-labelfor=note]')
  expect(note.classList.contains('visible')).toBe(false)
  await press('[name=rated]')
  expect(note.classList.contains('visible')).toBe(true)
  expect((await find('[data-sheetdata=timer]')).textContent).toBe('3+2 🤓⌛')
  await type('tgames', 'M2')
  // The clock takes 1 to 30 minutes, so 31 has to block OK and mark the group's line, not merely
  // the field inside it.
  await type('timer.main', '31')
  expect((await find('[default]')).disabled).toBe(true)
  expect((await find('[data-labelfor=timer]')).classList.contains('invalid')).toBe(true)
  await type('timer.main', '5')
  // Without an increment the bronstein delay drops out of the value, which leaves "5 hourglass".
  await type('timer.add', '0')
  await press('[default]')
  const values = { glen: '8', rated: 1, tgames: 'M2', note: '<b>{Yes}"', timer: '5 hourglass' }
  expect(await first).toMatchObject({ ...values, submit: 'ok' })
  expect(resultNames).toEqual({ tgames: '{Match}: 2 {game_num:2}' })

  // Opened with the same `localid` and confirmed untouched: the values entered before come back,
  // while `_room` follows the new schema and gives '2'.
  const second = edit({ ...schema, _room: 2 }, { okbutton: 'Go' })
  await press('[default]')
  expect(await second).toMatchObject({ ...values, room: '2' })
})

test('a value line is edited in a dialog of its own, and what was chosen there keeps the page and the form', async () => {
  // With `emptyall` and no value each box starts ticked, so pressing `b` takes it away and leaves
  // "a c".
  const days = { type: 'multiple', values: ['a', 'b', 'c'], emptyall: true }
  // `chess` is in the default but not among `allgames`; it has to survive the dialog and ends up
  // behind the offered games.
  const games = { __datatype: 'gameset', allgames: 'bridge poker', default: 'chess bridge' }
  const result = edit({ days, games }, { okbutton: 'Go' })
  await press('[data-name=days]')
  expect(isPageNeeded()).toBe(false)
  await press('.checklist [value=b]')
  // A press beside the window takes no choice away.
  document.querySelector<HTMLDialogElement>('dialog[open]:has(.checklist)')!.click()
  await press('.winbody .default')
  await find('.valueline[data-value="a c"]')
  expect(isPageNeeded()).toBe(true)
  // A click sent to the dialog element itself stands for a press beside its content; the form must
  // stay open for the next step.
  document.querySelector<HTMLDialogElement>('.formwindow[open]')!.click()
  await press('[data-name=games]')
  await press('.checklist [value=poker]')
  await press('.checklist + .buttons .default')
  await find('.valueline[data-value="bridge poker chess"]')
  await press('[default]')
  expect(await result).toEqual({ days: 'a c', games: 'bridge poker chess', submit: 'ok' })
  expect(isPageNeeded()).toBe(false)
})

test('with its own handler OK leaves the form open; cancelling gives nothing', async () => {
  const ondefault = vi.fn()
  const result = edit({ on: true }, { okbutton: 'Go', cancelbutton: 'No', ondefault })
  await press('[default]')
  // The handler gets the values without a `submit` entry, and the form is still there for the
  // cancel button to be pressed.
  expect(ondefault.mock.calls[0]?.[0]).toEqual({ on: true })
  await press('[data-closeselect=cancel]')
  expect(await result).toBeUndefined()
})

test('what was typed stays through a refusal, a press beside the window and a step back', async () => {
  // The first sending is refused with this text, the second accepted.
  const answers = ['Too old', true]
  const send = vi.fn(async () => answers.shift()!)
  const schema = { text: { type: 'text' }, more: { type: 'tab', __title: 'More', note: 'x' } }
  const result = edit(schema, { okbutton: 'Go', send })
  await type('text', 'Typed for an hour')
  const window = document.querySelector<HTMLDialogElement>('dialog[open]')!
  await press('[data-labelfor=more]')
  // Goes back from the sheet of `more` to the first one, numbered 0, without closing the form.
  stepBack()
  expect((await find('.sheet.visible')).dataset.sheet).toBe('0')
  window.click()
  await press('[default]')
  // The alert element is in the form from the start, so finding it proves nothing. Waiting until
  // one answer is used up and the spinner is gone makes sure its text is the refusal.
  await vi.waitUntil(() => answers.length === 1 && !window.querySelector('.spinner'))
  expect([(await find('[role=alert]')).textContent, (await find('textarea')).value]).toEqual([
    'Too old',
    'Typed for an hour',
  ])
  await press('[default]')
  expect(await result).toMatchObject({ text: 'Typed for an hour', submit: 'ok' })
  expect(send).toHaveBeenCalledTimes(2)
})

test('a refusal is told also to whoever has closed the form meanwhile', async () => {
  // Held open so that the form can be closed before the answer arrives.
  const answer = Promise.withResolvers<string>()
  const result = edit({ text: 'x' }, { okbutton: 'Go', send: () => answer.promise })
  await press('[default]')
  await press('.closebutton')
  expect(await result).toBeUndefined()
  answer.resolve('Too old')
  await vi.waitUntil(() => document.querySelector('.toast:popover-open')?.textContent === 'Too old')
})

test('a late yes to a form that was closed leaves the next one open', async () => {
  const answer = Promise.withResolvers<true>()
  const first = edit({ text: 'x' }, { okbutton: 'Go', send: () => answer.promise })
  await press('[default]')
  await press('.closebutton')
  expect(await first).toBeUndefined()
  const second = edit({ other: 'y' }, { okbutton: 'Go' })
  await find('[name=other]')
  answer.resolve(true)
  // Gives the handlers of the late answer a turn to run before the second form is confirmed;
  // otherwise its OK could come first and hide a wrongly closed form.
  await new Promise(resolve => setTimeout(resolve))
  await press('[default]')
  expect(await second).toMatchObject({ other: 'y', submit: 'ok' })
})

test('a prepared form that is cancelled at once does not stay; one that the user closes is not wanted any more', async () => {
  const form = prepareEdit()
  const close = async (how: () => unknown) => {
    // The listener is attached before closing so that the event cannot be missed.
    const hidden = new Promise(resolve => form.big.addEventListener('close', resolve, { once: true }))
    how()
    await hidden
    return [form.big.open, form.wanted.ended]
  }
  // Cancelled by the program: closed, but `wanted` has not ended, so the same form can be prepared
  // again. Closed directly, as below, it ends `wanted` too.
  expect(await close(() => cancelEdit(form))).toEqual([false, false])
  form.prepareEdit()
  await vi.waitUntil(() => form.big.open)
  expect(await close(() => form.big.close())).toEqual([false, true])
})

test('where there is nothing to choose, nothing is asked', async () => {
  // A single choice is returned without a window, and so is a name that already means one game;
  // `chess` gives undefined.
  expect(await select([['only', 'Only']])).toBe('only')
  expect(await Promise.all(['bg-long', 'poker', 'chess'].map(selectgame))).toEqual(['bg-long', 'poker', undefined])
})

test('games, menus and trees give what was pressed', async () => {
  const game = selectgame('pref bg')
  await press('[data-gosheet=bg]')
  await press('.sheet.visible [data-closeselect=bg-long]')
  expect(await game).toBe('bg-long')

  // Only the entry named in `visible` is left unhidden, hence the `:not([hidden])` in the press.
  const menu = askMenu({ id: 'm', title: 'M', items: ['open', 'delete!'] }, { visible: 'delete!' })
  await press('.menulist > :not([hidden])')
  expect(await menu).toBe('delete!')

  const leaf = selectItem({ items: [{ id: 'a', items: [{ id: 'x' }] }, { id: 'b' }] })
  await press('[data-closeselect=a]')
  await find('[data-closeselect=x]')
  // Closing the inner list leads back to the outer one, where `b` can still be chosen.
  await press('.closebutton')
  await press('[data-closeselect=b]')
  expect(await leaf).toEqual({ id: 'b' })
})

test('whoever goes elsewhere before a window or a form has come is not asked there', async () => {
  const asked = [
    askMenu({ items: ['open'] }),
    edit({ name: 'text' }),
    select([
      { action: 'a', name: 'A' },
      { action: 'b', name: 'B' },
    ]),
  ]
  // Called in the same turn as the three requests, so none of them has been answered yet. The menu
  // then reports 'cancel', the other two undefined.
  leavePlace()
  expect(await Promise.all(asked)).toEqual(['cancel', undefined, undefined])
  expect(document.querySelector('dialog[open]')).toBeNull()
})
