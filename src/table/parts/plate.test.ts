/*
 * Checks `plateOf` against a table of codes, then the two widths of a long text. Each row may ask
 * for a compact form and override parts of the plain bridge game below.
 */
import { expect, test } from 'vitest'
import { type Compact, type PlateGame, plateOf } from './plate'

/**
 * "h" and "3" are known phrases on purpose: a strain must still be read as a strain, and a bare
 * number must stay a number.
 */
const game: PlateGame = {
  id: 'BRIDGE',
  type: 'bridge',
  writers: [],
  hasPhrase: key => ['dotrust', 'h', '3'].includes(key),
}

// Marks a row leaves out are not compared. The "constructor" row guards against finding a property
// that plain objects inherit.
test.each<[code: string, text: string, marks: object, compact?: Compact, more?: Partial<PlateGame>]>([
  ['s4', '4', { code: 's4', suit: 's' }],
  ['!H10**', '10', { code: 'h10', suit: 'h', doubled: '**' }],
  ['c0', '10', { suit: 'c' }],
  ['h', '', { suit: 'h' }],
  ['n', '{No_trump}', { suit: 'n' }],
  ['n', '{NT}', { suit: 'n' }, true],
  ['n3+1', '3{NT}+1', { suit: 'n' }],
  ['dk*', '{kapo}', { suit: 'd', doubled: '*' }],
  ['p', '{pass}', { code: 'pass' }],
  ['p', 'p', { code: 'pass' }, true],
  ['pass', '{pass}', { code: 'pass' }, 'compact'],
  ['-whist', '{whist}', { code: 'whist' }],
  ['XX', 'XX', { code: 'redouble' }],
  ['whistopened', '{whistopened}', {}],
  ['dotrust', '{dotrust}', { code: 'pass' }],
  ['-3', '-3', { code: '-3' }],
  ['Skip', 'Skip', { code: 'skip' }],
  ['constructor', 'constructor', {}],
  ['remiz', '{remiz1000}', { code: 'remiz' }, false, { type: 't1000' }],
  ['xx', '{Coinche_surcontre}', { code: 'redouble' }, false, { id: 'CONTREE' }],
  ['AG*', '{Coinche_generale}{Coinche_ta}', { suit: 'a', doubled: '*' }, false, { id: 'COINCHE' }],
  ['s6', 'six', { code: 's6', suit: 'h' }, false, { writers: [() => ({ html: 'six', suit: 'h' })] }],
])('%s is written "%s"', (code, content, marks, compact, more) => {
  expect(plateOf(code, { ...game, ...more }, compact)).toMatchObject({ content, ...marks })
})

test('a long text has a short one for upright screens', () => {
  expect(String(plateOf('pass/3', game).content)).toMatch(/hideinportrait">\{Allpassby\} 3<.*portraitonly">P\/3</)
})
