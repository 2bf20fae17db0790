/*
 * Pins the conversions of board records in both directions: out to the quoted command data, and in
 * from texts and files, with refusals giving undefined.
 */
import { expect, test } from 'vitest'
import { handsOfDeal, libraryRows, mktoserver, normVul, readDeals } from './boards'

test.each([
  [{ n: 'akq...', vulnerable: 'None' }, "diagram='akq... - - -'"],
  [
    { ...handsOfDeal('E:A... K... Q... J10...'), vulnerable: 'NS', dealer: 'E' },
    "diagram='JT... A... K... Q...' v=ns d=E",
  ],
  [{ n: "a' src=x '" }, undefined],
  [{ n: 'a', dealer: 'N x=1' }, undefined],
  [{ n: 'a', vulnerable: 'ns x=1' }, undefined],
  [{ data: 'no hands' }, undefined],
])('the board %j is sent as %s', (board, data) => expect(mktoserver(board)).toBe(data))

// A dash counts as a stated "None", so board 2 keeps it, while the missing value of board 16 falls
// back on the number and gives "EW".
test('a vulnerability that is not given follows the number of the board', () => {
  expect([normVul('Both', 1), normVul('-', 2), normVul(undefined, 16), normVul('', 17)]).toEqual([
    'All',
    'None',
    'EW',
    'None',
  ])
  expect(libraryRows([{}, {}, { deal: 'N:a' }])[2]).toEqual({ dealno: 3, deal: 'N:a', dealer: 'S', vul: 'EW', pbn: '' })
})

test.each(['[Event "no deals"]', '{"a": 1}', '', '- - -', '2 3 4 5 6'])('%j holds no deals', text =>
  expect(readDeals(text)).toBeUndefined(),
)
