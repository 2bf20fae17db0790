import { expect, test } from 'vitest'
import { chooseTable, type ModeInputs, modeOf } from './mode'

const desk: ModeInputs = {
  panelWanted: true,
  panelFits: true,
  collapsed: false,
  portrait: false,
  hasTabbar: true,
  guest: false,
  tester: false,
}
const phone = { ...desk, panelFits: false, portrait: true }
const none = { wide: false, tabbed: false, panelable: false, panelcollapsed: false }

test.each<[string, Partial<ModeInputs>, Partial<typeof none>]>([
  ['a desk shows the panel', desk, { wide: true }],
  ['a desk with the panel put away', { ...desk, collapsed: true, tester: true }, { panelcollapsed: true }],
  ['an edition without a panel', { ...desk, panelWanted: false }, {}],
  ['a phone has tabs', phone, { tabbed: true }],
  ['a guest on a phone has none', { ...phone, guest: true }, {}],
  ['a small landscape screen', { ...phone, portrait: false }, {}],
  ['the same for a tester', { ...phone, portrait: false, tester: true }, { panelable: true }],
])('%s', (_, inputs, expected) => {
  expect(modeOf({ ...desk, ...inputs })).toEqual({ ...none, ...expected })
})

test.each([
  ['no table of mine: the last seen', '', '', undefined, 'x', 'x'],
  ['another table waits', 'abc', 'ac', 'a', 'a', 'c'],
  ['only the current one waits', 'ab', 'a', 'a', 'a', 'b'],
  ['a single table leads to itself', 'a', 'a', 'a', 'a', 'a'],
  ['from the lobby to the last seen', 'abc', '', undefined, 'b', 'b'],
  ['from the lobby when that one is gone', 'abc', '', undefined, 'x', 'a'],
  ['from the lobby to the one that waits', 'abc', 'c', undefined, 'b', 'c'],
])('%s', (_, mine, waiting, current, remembered, expected) => {
  expect(chooseTable([...mine], table => waiting.includes(table), current, remembered)).toBe(expected)
})
