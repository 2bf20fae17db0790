/*
 * Pins down in which order a scope closes what it owns, and that its timers do not outlive it.
 * Callbacks write words into an array, so one comparison checks order, count and absence together.
 */
import { expect, test } from 'vitest'
import { ManualClock } from './clock'
import { Scope } from './scope'

test('a scope closes what it owns once, newest first, and late comers at once', () => {
  const closed: string[] = []
  const scope = new Scope()
  scope.add(() => closed.push('first'))
  const early = scope.add(() => closed.push('early'))
  const child = scope.child()
  child.add(() => closed.push('child'))
  // The second call finds its end already deleted from the scope, so "early" is noted once.
  early()
  early()
  scope.end()
  scope.end()
  scope.add(() => closed.push('late'))
  expect(closed).toEqual(['early', 'child', 'first', 'late'])
  expect(child.ended).toBe(true)
})

test('a timer runs once, and not at all when it is cancelled or its scope has ended', async () => {
  const clock = new ManualClock()
  const scope = new Scope()
  const ran: string[] = []
  scope.after(clock, 10, () => ran.push('due'))
  scope.after(clock, 10, () => ran.push('cancelled'))()
  scope.after(clock, 30, () => ran.push('too late'))
  await clock.advance(20)
  scope.end()
  scope.after(clock, 0, () => ran.push('after the end'))
  await clock.advance(20)
  expect(ran).toEqual(['due'])
})
