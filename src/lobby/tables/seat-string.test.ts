/*
 * Checks how the text of one seat becomes a typed entry; each row compares the reader's whole
 * result with the expected object.
 */
import { expect, test } from 'vitest'
import { readSeat } from './seat-string'

const anonymous = (place: string, robot: boolean, country: string, rating: number) => ({
  kind: 'anonymous',
  place,
  robot,
  country,
  rating,
})
const person = (text: string, reserved = false, invited = false) => ({
  kind: 'person',
  person: text,
  reserved,
  invited,
})
const UUID = '0ADE7A7A-1111-4222-8333-444455556666'

// A row with too few fields, `?1:too:few`, stays anonymous but loses even its seat number, because
// the pattern matches as a whole or not at all.
test.each([
  ['*', { kind: 'free' }],
  ['-', { kind: 'none' }],
  ['?', { kind: 'hidden' }],
  ['?2:x::r:lt:1500', anonymous('2', true, 'lt', 1500)],
  ['?::::de:-12', anonymous('', false, 'de', -12)],
  ['?0:::::', anonymous('0', false, '', 0)],
  ['?1:too:few', anonymous('', false, '', 0)],
  [':  élodie ANNE', { kind: 'guest', name: 'Élodie' }],
  ['17', person('17')],
  ['17:Anna [not 5]::I. Anna:lt', person('17:Anna [not 5]::I. Anna:lt')],
  ['[17:Anna [5]]', person('17:Anna [5]', true)],
  ['[17]?', person('17', true, true)],
  [`[${UUID}]`, person(UUID.toLowerCase(), true)],
])('the seat %j', (text, seat) => {
  expect(readSeat(text)).toEqual(seat)
})
