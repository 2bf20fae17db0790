/*
 * Runs HeldRecords on a hand-driven clock through two losses of knowledge: first of the whole
 * table, then of one private part. `hear` feeds it single changes, `tellAll` a full table, and
 * `gone` collects what it asks to be emptied.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../base/clock'
import type { Change } from '../gate/types'
import { HeldRecords } from './held-records'

test.each([
  ['a card played', 'cardmove'],
  ['a trick taken back', 'unflop'],
])('what a new connection does not bring again is taken off the table, once all is told: %s', async (_, event) => {
  const clock = new ManualClock()
  const gone: [part: string, records: readonly string[]][] = []
  let isOnline = true
  const records = new HeldRecords({
    clock,
    isTold: () => isOnline && records.has('game'),
    empty: (part, names) => gone.push([part, names]),
  })
  const hear = (minor: string | null, value: unknown, secret?: string, type: Change['type'] = 'set') =>
    records.heard({ type, minor, value, ...(secret && { secret }) })
  const tellAll = () => {
    hear('game', { type: 'bridge' })
    hear('bigstate', 'Wait')
    hear('closed', '')
    hear('toast', 'Hello', undefined, 'send')
    hear(event, '1sa', undefined, 'send')
    hear('dialog', 'start', '0')
    hear('0_hand', 'sak', '0')
  }
  tellAll()

  isOnline = false
  records.awaitAnew()
  hear('game', { type: 'bridge' })
  await clock.advance(60_000)
  expect(gone).toEqual([])
  isOnline = true
  hear('0_hand', 'sa', '0')
  // Two checks in a row, a second apart, must find the table told before anything is emptied, so
  // three seconds are enough.
  await clock.advance(3000)
  expect(gone.splice(0)).toEqual([
    ['', ['bigstate', 'cardmoves']],
    ['0', ['dialog']],
  ])
  expect([records.hasPart('0'), records.hasPart('kibi')]).toEqual([true, false])

  tellAll()
  // A deletion without a name makes the whole part '0' awaited. The empty dialog that follows
  // clears `held` alone, so it is still reported as gone.
  hear(null, null, '0', 'del')
  // By now the seat may be another's: the table is told even so.
  hear('dialog', '', '0')
  await clock.advance(3000)
  expect(gone).toEqual([['0', ['0_hand', 'dialog']]])
})
