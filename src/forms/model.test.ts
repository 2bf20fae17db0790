/*
 * Checks how loosely written schema entries become sheets and fields, and how options and values
 * come out as short texts. The schema cases use a helper that passes the same values both as
 * options and as flat data, except where the two have to differ.
 */
import { expect, test } from 'vitest'
import { datatypeSetContent, multipleText } from './display'
import { prepareData, readOptions, readSchema } from './model'
import type { EditEntry, EditOptions, EditSchema } from './schema'

const read = (schema: EditSchema, options: EditOptions = {}) =>
  readSchema(schema, options, prepareData(options.values), {})

// The near misses matter: a lower bound makes a number, but not with the type `numeric`; `boards`
// is a number in spite of its list; `text` under `_type` is not taken as a special kind; and a
// boolean default keeps a titled entry from becoming a group.
test.each<[string, EditEntry, string]>([
  ['a', true, 'checkbox'],
  ['a', 5, 'number'],
  ['a', '@gameset', 'datatype'],
  ['a', ['x', 'y'], 'select'],
  ['_a', ['x'], 'hidden'],
  ['*', 'Read this', 'comment'],
  ['boards', ['8'], 'number'],
  ['a', { min: 1, max: 30 }, 'number'],
  ['a', { type: 'numeric', min: 1 }, 'input'],
  ['a', { type: 'range', min: 1, max: 9 }, 'range'],
  ['a', { _type: 'text' }, 'select'],
  ['a', { __title: 'More', b: 1 }, 'group'],
  ['a', { __title: 'On', default: false }, 'checkbox'],
])('%s: %j is a %s', (key, entry, kind) => {
  expect(read({ [key]: entry })[0]?.fields[0]?.kind).toBe(kind)
})

// `e` comes first by its order of -1, `g` falls out because the schema has no `h`, and `d` is
// disabled. The 2 is the number of sheet `a`, not a depth.
test('groups make sheets depth first; their fields take dotted names and values', () => {
  const sheets = read(
    {
      localid: 'x',
      a: { type: 'tab', b: 0, c: { __title: 'C', paymodel: ['x'], d: 1 } },
      e: { __title: 'E', __order: -1, f: 0 },
      g: { ifonlyset: 'h' },
    },
    { values: { a: { b: 7 } }, noteditable: ['paymodel'], disable: ['d'] },
  )
  expect(
    sheets.map(({ prefix, previous, fields }) => [prefix, previous, fields.map(({ name }) => name).join()]),
  ).toEqual([
    ['', undefined, 'e,a'],
    ['e', 0, 'e.f'],
    ['a', 0, 'a.b,a.c'],
    ['a.c', 2, 'a.c.paymodel'],
  ])
  expect(sheets[2]?.fields[0]?.value).toBe(7)
  expect(sheets[3]?.fields[0]).toMatchObject({ kind: 'readonly', label: '{Entryfee}' })
})

test.each([0, false, ''])('a remembered %j is not overruled by the default', value => {
  expect(read({ a: { default: 1 } }, { values: { a: value } })[0]?.fields[0]?.value).toBe(value)
})

test('a value that is not on offer stays when it is in force, and gives way to the default when it is remembered', () => {
  // The data holds `gone` both times; only the presence of `options.values` makes it count as in
  // force.
  const read = (options: EditOptions) => {
    const schema = { a: { options: ['x', 'y'], default: 'y' } }
    const { value, options: shown } = readSchema(schema, options, { a: 'gone' }, {})[0]!.fields[0]!
    return [value, shown.map(option => option.value).join(' ')]
  }
  expect(read({ values: { a: 'gone' } })).toEqual(['gone', 'gone x y'])
  expect(read({ remembered: { a: 'gone' } })).toEqual(['y', 'x y'])
  // A form of the service has what is in force as its defaults.
  expect(readSchema({ a: { options: ['x'], default: 'own' } }, {}, {}, {})[0]?.fields[0]?.options).toHaveLength(2)
})

test('a lone text field wears its label as placeholder', () => {
  expect(read({ 'name#{Name}': '', _room: 1 })[0]?.fields[0]).toMatchObject({ label: '', placeholder: '{Name}' })
})

test('options lose their marks and gain phrases', () => {
  // The text loses a mark only where it carries the same one: "?5" drops it from both parts, "yes"
  // had none to drop.
  expect(readOptions(['?5', 'demo', 'M2', ['!1', 'yes']], 'tgames', true)).toEqual([
    { value: '5', text: '5' },
    { value: 'M2', text: '{Match}: 2 {game_num:2}' },
    { value: '1', text: '{Yes}' },
  ])
})

test('values are shown in short', () => {
  expect(['', '1 2 3', '1 2 3 4 5 6'].map(ids => datatypeSetContent('players', ids))).toEqual([
    '= SET =',
    '👤👤👤',
    '6👤',
  ])
  expect(datatypeSetContent('gameset', 'Bridge go pref')).toBe('⚓🐎')
  expect([0, 2, 4, 5].map(count => multipleText([...'abcde'].slice(0, count), 5))).toEqual([
    '{No}',
    'a; b',
    '4/5',
    '{All}',
  ])
})
