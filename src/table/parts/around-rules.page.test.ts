/*
 * Checks the small rules around a table by calling their functions with plain values, without
 * building a table. Most cases compare a text or a list with the one expected; the last moves a
 * clock by hand, so that a minute passes at once.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { isChatVisible } from '../chat/filter'
import { EffectHistory } from '../effects/confetti'
import { seatCompany } from '../hosting/companies'
import { contractText } from '../hosting/director'
import { claimText } from '../hosting/operator'
import { dealSource } from '../windows/conventions'
import { queueText } from '../windows/rent'
import { settingsSummary } from './pregame'

// Seats count around a table of four, and -1 is a watcher. For seat 0 the opponents of seat 2 are
// the others, since 2 sits across. Seat 3 has seat 0 on its left, as 3 + 1 wraps to 0, and seat 1
// has it on its right. The last row shows that writers see their own line although `toplaces`
// leaves them out.
test.each([
  [{ type: 'opps', pos: 2 }, 0, false],
  [{ type: 'opps', pos: 1 }, 0, true],
  [{ type: 'lho', pos: 3 }, 0, true],
  [{ type: 'lho', pos: 1 }, 0, false],
  [{ type: 'rho', pos: 1 }, 0, true],
  [{ type: 'kibi' }, 0, false],
  [{ type: 'kibi' }, -1, true],
  [{ pos: 2, toplaces: [1, 3] }, 0, false],
  [{ pos: 2, toplaces: [1, 3] }, -1, true],
  [{ pos: 0, toplaces: [1] }, 0, true],
])('the line %j is shown at seat %i: %s', (message, myPlace, isShown) => {
  expect(isChatVisible(message, { myPlace, isPlayer: myPlace >= 0, maxPlayers: 4 })).toBe(isShown)
})

// The target of 21 is missing from the result because the conventions already name it.
test('the settings tell what the conventions do not', () => {
  const settings = { movetime: 30, addon: 5, deals: 8, target: 21 }
  expect(settingsSummary(settings, 'up to 21; 18 trumps')).toBe('⏱ 30{sec}/{move} +5{sec} · 8 {deal_num:8}')
})

test.each([
  [{}, '{Randomboards}'],
  [{ title: 'Club · Spring (3/24)' }, 'Club · Spring{Dealno,3%2F24}'],
  [{ title: 'Spring', total: 24, left: 24 }, 'Spring{Deals}: 24'],
])('the deal set %j reads %s', (dealset, text) => {
  expect(dealSource(dealset).html.replace(/<[^>]+>/g, '')).toBe(text)
})

// A short queue is drawn with a figure for each person; a longer one gives the user's number, or
// the length when the user is not in it. The last of seven reads #7 and not #7/7.
test.each([
  ['', '{Waiting}'],
  ['a me b', '{Queue}: 👤🧑👤'],
  ['a b me c d e f', '{Queue}: #3/7'],
  ['a b c d e f me', '{Queue}: #7'],
  ['a b c d e f', '{Queue}: 6'],
])('the queue "%s" reads %s', (queue, text) => {
  expect(queueText(queue.split(' ').filter(Boolean), 'me', true)).toBe(text)
})

// The user has place 3, counted from 0, so c follows at 0, d at 1 and a at 2. The result counts
// from 1 and leaves the user out: 3, 1, 2 for a, c and d.
test('a company keeps its order around the table', () => {
  expect(seatCompany(['a', 'me', 'c', 'd'], 'me', 3, 4).map(({ seat }) => seat)).toEqual([3, 1, 2])
})

test("the operator's claim marks the totals that make the contract", () => {
  expect([claimText([5, 3], 2, 9, true), claimText([3, 2, 1], 0, 6, false)]).toEqual(['5????..', '3???..'])
})

// Ten tricks less the six of the base make level 4, the two stars become `xx`, and declarer 0 is
// N.
test('an adjustment begins with the level of the bid', () => {
  const contract = { declarer: 0, bid: 'n4**', suit: 'n', level: 10, doubled: false, redoubled: true, str: '' }
  expect(contractText(contract, 6)).toBe('4nxxN')
})

// The number 1 and the string '1' have to count as the same player, since the echo may bring
// either; player 2 has a history of their own.
test("the service's echo of a wish bursts no second time within a minute", async () => {
  const clock = new ManualClock()
  const history = new EffectHistory(clock)
  const repeats = (plno: number | string) => history.repeats({ code: 'GLP', plno, dealno: 3 })
  expect([repeats(1), repeats('1'), repeats(2)]).toEqual([false, true, false])
  await clock.advance(61_000)
  expect(repeats(1)).toBe(false)
})
