import { expect, test } from 'vitest'
import { ManualClock } from '../base/clock'
import { Scope } from '../base/scope'
import { Moments } from './moments'

function makeMoments() {
  const moments = new Moments({ scope: new Scope(), clock: new ManualClock(), owners: new Set() })
  /** Gives what the table hears. */
  const tell = (minor: string, value: unknown, secret?: string) =>
    moments.hear({ type: 'set', minor, value, ...(secret && { secret }) })?.value
  return { moments, tell }
}

test('an offer ends when it is withdrawn or replaced itself, or the turn is over', () => {
  const { moments, tell } = makeMoments()
  tell('move', 'discard', '0')
  const discard = moments.offer('move')
  tell('bidbox', 'contract', '0')
  const contract = moments.offer('bidbox', 'onebidbox')
  expect([discard.ended, moments.offer('move') === discard, moments.offer() === contract]).toEqual([false, true, true])
  tell('move', 'discard', '0')
  expect(moments.offer('move')).toBe(discard)
  tell('bidbox', '', '0')
  expect([discard.ended, contract.ended, moments.turn.ended]).toEqual([false, true, false])
  tell('move', 'another', '0')
  const another = moments.offer()
  expect([discard.ended, another.ended]).toEqual([true, false])
  moments.end('turn')
  expect([another.ended, moments.offer()]).toEqual([true, moments.turn])
  tell('move', 'another', '0')
  expect([moments.offer().ended, moments.offer() === moments.turn]).toEqual([false, false])
})

test('who plays for several seats hears the latest offer that stands, in whatever order they are told', () => {
  const { tell } = makeMoments()
  expect(tell('move', 'west', '3')).toBe('west')
  expect(tell('move', 'north', '0')).toBe('north')
  expect(tell('move', '', '3')).toBe(undefined)
  expect(tell('move', 'east', '1')).toBe('east')
  expect(tell('move', '', '1')).toBe('north')
  expect(tell('move', '', '0')).toBe('')
  expect(tell('hands', '', '0')).toBe('')
})
