/*
 * Feeds one shownOnce handler five notices over three connections: the 10 told again as a record
 * on connection 2 is dropped, while the send on connection 3 is shown although its text repeats.
 */
import { expect, test } from 'vitest'
import type { Change } from '../../gate/types'
import { shownOnce } from './notices'

test('a notice that a new connection repeats is not shown again; a second like it is', () => {
  const shown: unknown[] = []
  let connection = 1
  const hear = shownOnce(
    value => shown.push(value),
    () => connection,
  )
  const tell = (type: Change['type'], value: unknown) => hear(value, 'toast', { type, minor: 'toast', value })
  tell('set', { change: 10 })
  tell('set', { change: 10 })
  connection = 2
  tell('set', { change: 10 })
  tell('set', { change: 5 })
  connection = 3
  tell('send', { change: 5 })
  expect(shown).toEqual([{ change: 10 }, { change: 10 }, { change: 5 }, { change: 5 }])
})
