import { afterAll, beforeAll, expect, test } from 'vitest'
import { Scope } from '../base/scope'
import { startTypingHelp } from './typing'

const scope = new Scope()
beforeAll(() => startTypingHelp(scope))
afterAll(() => scope.end())

test.each<[type: string, autocomplete: AutoFill, typed: string, expected: string]>([
  ['text', 'off', 'hi :)', 'hi 🙂'],
  ['password', '', 'secret:)', 'secret:)'],
  ['text', 'current-password', 'secret:)', 'secret:)'],
  ['url', '', 'a!s', 'a!s'],
])('in a field of type %s, autocomplete "%s", %s becomes %s', (type, autocomplete, typed, expected) => {
  const field = document.body.appendChild(document.createElement('input'))
  Object.assign(field, { type, autocomplete })
  field.value = typed
  field.dispatchEvent(new InputEvent('input', { bubbles: true }))
  expect(field.value).toBe(expected)
})

test('a JSON area says when it holds none, and is tidied when left', () => {
  const area = document.body.appendChild(document.createElement('textarea'))
  area.dataset.type = 'JSON'
  const type = (text: string) => {
    area.value = text
    area.dispatchEvent(new InputEvent('input', { bubbles: true }))
  }
  type('{"a":')
  expect(area.validationMessage).toBe('Bad json')
  type('{"a":1}')
  area.dispatchEvent(new FocusEvent('focusout', { bubbles: true }))
  expect([area.validationMessage, area.value]).toEqual(['', '{\n     "a": 1\n}'])
})
