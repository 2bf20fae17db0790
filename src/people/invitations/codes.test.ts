/*
 * Checks how an invitation code is read from an address and written into one, and for how long a
 * device asks about it. In the last test a visit is a new LinkCodes over one shared memory store,
 * so it knows what former visits have saved and nothing else.
 */
import { expect, test } from 'vitest'
import { memoryStorage } from '../../base/storage'
import { type CodeKeys, codeOf, LinkCodes, withCode } from './codes'

const HOUR = 3_600_000

test.each([
  ['/t/57?inv=A1', 'A1'],
  ['/c/12?cVilniusClub', 'cVilniusClub'],
  ['/t/57-inv-A1-inv-B', 'A1'],
  ['/?+a=b', 'a=b'],
  ['/?short', undefined],
  ['/?dealofthedayx', undefined],
  ['/?language=english', undefined],
])('%s holds the code %s', (path, code) => {
  expect(codeOf(new URL(path, 'http://site'))).toBe(code)
})

test.each(['/t/57', '/t/57?b=1#x', '/t/57?inv=former', '/t/57?cFormerCode'])(
  'a link made of %s is read, whatever its code is',
  path => {
    for (const code of ['c41c9af02b77', 'd41c9af02b77', 'AB', 'a+b=c&d'])
      expect(codeOf(new URL(withCode(`http://site${path}`, code)))).toBe(code)
  },
)

test('a code is asked until it is answered, for a day; closed without an answer, once more', () => {
  const store = memoryStorage<CodeKeys>()
  const checked = [
    { code: 'A', origin: 'team_1', sender: '5' },
    { code: 'B', origin: 'team_2', sender: 'me' },
  ]
  const visit = (hours: number, arrived?: string) => {
    const codes = new LinkCodes(new Set(store.json('invitations_known') as string[]), store, arrived, hours * HOUR)
    codes.take(
      checked.filter(({ code }) => codes.known.has(code)),
      'me',
    )
    return codes
  }
  expect(visit(0, 'B').next()).toBeUndefined()
  const first = visit(0, 'A')
  expect([first.next()?.code, first.next()]).toEqual(['A', undefined])
  // After 25 hours the code has outlived its day and is not offered. This visit came without a
  // code, so take saves nothing, and the store still holds A for the visits at 23 hours.
  expect(visit(25).next()).toBeUndefined()
  first.closed(checked[0]!)
  const again = visit(23)
  again.closed(again.next()!)
  expect(visit(23).next()).toBeUndefined()
  expect(visit(23).invitations.get('team_1')?.code).toBe('A')
})
