/*
 * Runs PrivateParts against a fake view whose answers follow the variables `seat` and `isPlayer`,
 * collecting what it tells in `told`. Each way of reopening starts from a fresh loss.
 */
import { expect, test } from 'vitest'
import { PrivateParts } from './private-parts'

test('a part that the user has lost is closed until it tells something new, is theirs again, or the line is new', async () => {
  const told: string[] = []
  let [seat, isPlayer] = ['2', false]
  const held = new Map([
    ['', new Set(['hands', 'state'])],
    ['2', new Set(['2_hand'])],
  ])
  const parts = new PrivateParts({
    held,
    mayHear: part => !isPlayer || part === seat,
    isOwn: part => isPlayer && part === seat,
    tell: (part, record, isGone) => void told.push(`${isGone ? 'no ' : ''}${part} ${record}`),
  })
  const leave = () => {
    isPlayer = false
    parts.close(part => part === '2')
    expect([told.splice(0), parts.isOpen('2'), parts.isOpen('')]).toEqual([['no 2 2_hand'], false, true])
  }
  const opened = async () => {
    // The retelling is queued as a microtask, so this await resumes only after it has run.
    await Promise.resolve()
    return [parts.isOpen('2'), told.splice(0)]
  }
  // "state" is absent because its name does not match FOR_WHOM; the public part sorts first.
  const all = [true, [' hands', '2 2_hand']]

  leave()
  parts.heard({ type: 'set', minor: '2_hand', value: '', secret: '2' })
  expect(await opened()).toEqual([false, []])
  parts.heard({ type: 'set', minor: '2_hand', value: 'sa', secret: '2' })
  expect(await opened()).toEqual(all)
  leave()
  parts.openAll()
  expect(await opened()).toEqual(all)
  leave()
  isPlayer = true
  // Nothing is lost here, but close() also reopens the user's own parts, silently, hence the
  // retell().
  parts.close(() => false)
  parts.retell()
  expect(await opened()).toEqual(all)
  seat = '1'
  expect(parts.isOpen('2')).toBe(false)
})
