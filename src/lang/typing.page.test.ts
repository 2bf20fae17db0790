import { afterAll, beforeAll, expect, test } from 'vitest'
import { Scope } from '../base/scope'
import { startTypingHelp } from './typing'

const scope = new Scope()
beforeAll(() => startTypingHelp(scope))
afterAll(() => scope.end())

test.each([
  ['text', 'hi :)', 'hi 🙂'],
  ['password', 'secret:)', 'secret:)'],
  ['url', 'a!s', 'a!s'],
])('in a field of type %s, %s becomes %s', (type, typed, expected) => {
  const field = document.body.appendChild(document.createElement('input'))
  field.type = type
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
