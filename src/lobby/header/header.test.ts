/*
 * Checks the choice of badges and the rules for titles as plain functions, without a page. The
 * moment is passed in, so the results do not depend on when the tests run.
 */
import { expect, test } from 'vitest'
import { badgesOf } from './badges'
import { isRootTitle, plannedTime } from './title'

/**
 * Without `positive` an active thing counts as bad, which makes these two cards penalties.
 */
const pink = { id: 1, strid: 'pinkcard', picture: 'pink', active: 1 }
const yellow = { id: 2, strid: 'yellowcard', picture: 'yellow', active: 1 }
const bought = { id: 3, strid: 'premium', picture: 'crown', active: 1, positive: 1 }
const now = Date.UTC(2026, 5, 1)

// `validtill` is in seconds and `now` in milliseconds, so `now / 1000 - 1` ran out one second ago.
// The list names yellow first to show that the order of the things does not matter.
test.each<[string, Parameters<typeof badgesOf>[0], boolean, (string | undefined)[]]>([
  ['the pink card is the worse one', [yellow, pink], false, ['pink', undefined]],
  ['then the yellow', [yellow, { ...pink, active: 0 }], false, ['yellow', undefined]],
  ['cards run out', [{ ...pink, validtill: now / 1000 - 1 }], false, [undefined, undefined]],
  ['the premium as it was bought', [bought], true, [undefined, 'crown']],
  ['the premium without a thing', [], true, [undefined, '']],
])('%s', (_, loots, isPremium, expected) => {
  const { penalty, premium } = badgesOf(loots, isPremium, now)
  expect([penalty?.picture, premium?.picture]).toEqual(expected)
})

test('what is planned tells its time, another day with its date', () => {
  // Built in local time, so 19:30 holds in whatever time zone the test runs.
  const time = new Date(2026, 5, 1, 19, 30).getTime()
  const tour = { plantime: time / 1000, gamephrase: '{Bridge}' }
  expect(plannedTime(tour, time - 3_600_000)).toBe('19:30. {Bridge}')
  expect(plannedTime(tour, time - 2 * 86_400_000)).toMatch(/2026.* 19:30\. \{Bridge\}$/)
  expect(plannedTime({ ...tour, notime: 1 }, time)).toBe('')
})

// The second argument names the root, so "lions" counts as root beside "home" and an empty title.
test.each([
  [{ title: 'Home', location: 'home' }, true],
  [{ title: 'Club', location: 'lions' }, true],
  [{}, true],
  [{ title: 'Pref', location: 'pref' }, false],
])('%o is the root: %s', (title, expected) => {
  expect(isRootTitle(title, 'lions')).toBe(expected)
})
