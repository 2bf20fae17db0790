/*
 * Checks the readers of tournament records and standings on small literal inputs. The cases pair
 * the forms in which the service may send a value with the one result expected, including missing
 * and malformed input.
 */
import { expect, test } from 'vitest'
import { readPhase } from '../../core/entering'
import { parseEntry, readParticipant, readPrize, readTour } from './records'
import { arePercentages, placeText, readStandings } from './standings'

// The last starred part is the captain, so "*1:*2" gives 2, and both lose their star. Empty parts
// between colons vanish.
test.each([
  ['[A%20B]7:*8', { name: 'A B', cap: '8', uins: ['7', '8'] }],
  [':*9::', { name: '', cap: '9', uins: ['9'] }],
  ['[100%]*1:*2', { name: '100%', cap: '2', uins: ['1', '2'] }],
  [undefined, { name: '', cap: '', uins: [] }],
])('entry %s', (text, entry) => expect(parseEntry(text)).toEqual(entry))

test('records are read in each of their forms', () => {
  expect([readPhase('reg'), readPhase({ id: 'reg' })]).toEqual(['reg', 'reg'])
  expect([readPrize('50000!'), readPrize(0), readPrize('none')]).toEqual([
    { amount: 50_000, isFixed: true },
    { amount: 0, isFixed: false },
    undefined,
  ])
  // A `team_id` of zero means no club, and the number of the record serves where an id is missing.
  expect(readParticipant({ uins: '?101,!102', team_id: 0 }, '5')).toMatchObject({
    id: '5',
    members: ['101', '102'],
    club: '',
  })
  expect(readTour({ club: { tid: 12, name: 'A', canjoin: 1 } }).club).toEqual({ id: '12', name: 'A', joining: 'open' })
  expect(readTour({ team: { tid: 12, canjoin: 'request' }, kind: 'team' })).toMatchObject({
    club: { joining: 'request' },
    isTeams: true,
  })
})

test('entries of a tie share their places', () => {
  const standings = readStandings('12:61.5:24 7:58.1:24,9:58.1:24 3:40:23')
  // Groups of one, two and one entries cover places 1, 2–3 and 4.
  expect(standings.map(placeText)).toEqual(['1', '2–3', '2–3', '4'])
  expect(standings.map(({ isFirstOfGroup }) => isFirstOfGroup)).toEqual([true, true, false, true])
})

// Without a known kind the looks decide: a sign or nothing but zeros speaks against percentages,
// and a blank score is passed over.
test.each([
  ['', '5:+12:20 8:-3:18', false],
  ['total', '5:61.2:24 8:48.8:24', false],
  ['', '5:0:0 8:0:0', false],
  ['odd', '5:61.2 8::3', true],
  ['MP', '5:0', true],
])('scores of kind "%s" like %s are percentages: %s', (kind, text, expected) => {
  expect(arePercentages(kind, readStandings(text))).toBe(expected)
})

// Both scores fit between 0 and 100, so only the game can decide.
test.each([
  ['bridge', true],
  ['chess', false],
])('without a kind of score, 3 and 1.5 at %s are percentages: %s', (game, expected) => {
  expect(arePercentages('', readStandings('5:3 8:1.5'), game)).toBe(expected)
})
