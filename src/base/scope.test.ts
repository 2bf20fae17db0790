import { expect, test } from 'vitest'
import { Scope } from './scope'

test('a scope closes what it owns once, newest first, and late comers at once', () => {
  const closed: string[] = []
  const scope = new Scope()
  scope.add(() => closed.push('first'))
  const early = scope.add(() => closed.push('early'))
  const child = scope.child()
  child.add(() => closed.push('child'))
  early()
  early()
  scope.end()
  scope.end()
  scope.add(() => closed.push('late'))
  expect(closed).toEqual(['early', 'child', 'first', 'late'])
  expect(child.ended).toBe(true)
})
