/*
 * Fills fields inside and outside a dialog and asks after each step whether the page must stay.
 * Only fields that have had an input event are considered, and each question drops those that no
 * longer count.
 */
import { expect, test } from 'vitest'
import { isPageNeeded, keepForms } from './page-needed'

test('a text that was begun and a choice in an open window keep the page, until they are sent or given up', () => {
  keepForms()
  document.body.innerHTML = `<input name="line"><select name="hall"><option>a<option>b</select>
    <dialog><select name="kind"><option>a<option>b</select><textarea>Given</textarea></dialog>`
  const field = <E extends HTMLElement>(selector: string) => document.querySelector<E>(selector)!
  const enter = (selector: string, value: string) => {
    Object.assign(field(selector), { value })
    // Setting `value` from script fires no event, so the field would go unnoticed.
    field(selector).dispatchEvent(new Event('input', { bubbles: true }))
    return isPageNeeded()
  }
  const window = field<HTMLDialogElement>('dialog')
  window.show()
  // The prefilled textarea was never touched, and a choice outside a dialog does not count.
  expect([isPageNeeded(), enter('[name=hall]', 'b')]).toEqual([false, false])
  expect([enter('[name=line]', 'Dear Ann'), enter('[name=line]', '')]).toEqual([true, false])
  expect(enter('[name=kind]', 'b')).toBe(true)
  window.close()
  expect(isPageNeeded()).toBe(false)
})
