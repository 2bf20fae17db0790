import { expect, test } from 'vitest'
import { parseCommand } from '../../../service/command'
import { commandLine, encoded, type Fields, fieldLine, formText, json, nested, quoted, single } from './command-line'

const HOSTILE = `a" b='1' c=\`2\`\n%22`

test.each<[type: string, fields: Fields, line: string]>([
  ['void', {}, 'type=void'],
  ['reg', { reger: 5, on: true, robot: undefined }, 'type=reg reger=5 on=1'],
  ['friendgame', { mode: '', on: false }, 'type=friendgame mode= on=0'],
  [
    'chat',
    { recipient: quoted('17'), seed: single(''), data: encoded('Hi, "x"!\n') },
    `type=chat recipient="17" seed='' data="Hi%2C%20%22x%22!%0A"`,
  ],
  [
    'lecture',
    { data: nested({ game: 'PREF', media: single('optional') }, {}, { n: 1 }) },
    `type=lecture data="game=PREF media='optional' n=1"`,
  ],
  ['move', { data: encoded(formText({ plno: 2, why: 'a`b' })) }, 'type=move data="%20plno%3D%602%60%20why%3D%60ab%60"'],
])('%s %j', (type, fields, line) => {
  expect(commandLine(type, fields)).toBe(line)
  expect(parseCommand(line).type).toBe(type)
})

test.each([
  ['bare', HOSTILE],
  ['quoted', quoted(HOSTILE)],
  ['single', single(HOSTILE)],
  ['encoded', encoded(HOSTILE)],
  ['nested', nested({ title: single(HOSTILE), game: HOSTILE })],
])('a %s value adds no field', (_, data) => {
  const { fields } = parseCommand(commandLine('x', { data, end: 1 }))
  expect(Object.keys(fields)).toEqual(['data', 'end'])
})

test('nor does one inside another, which is read once more when its quotes are gone', () => {
  const { fields } = parseCommand(commandLine('x', { data: nested({ game: HOSTILE, title: single(HOSTILE) }) }))
  expect(fields.data).toBe("game=ab=1c=2%22 title='a b=1 c=2%22'")
})

test('structured values hold no blank', () => {
  expect(fieldLine({ event: 77, prefs: json({ system: 'two over one' }) })).toBe(
    String.raw`event=77 prefs={"system":"two\u0020over\u0020one"}`,
  )
})
