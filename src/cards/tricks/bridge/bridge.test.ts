/*
 * Checks, as plain text, which commands a choice of deals turns into and which scoring gives the
 * caption of the unit.
 */
import { expect, test } from 'vitest'
import { scoringUnit } from './captions'
import { commandsFor, type DealChoice } from './deal-commands'

// In the path rows `pos` 2 counts only beside a `set`: without one it falls back to 1, with one
// the set 57 also replaces the id as `dealset`.
test.each<[DealChoice, string[]]>([
  [{ kind: 'pool', id: 4 }, ['dealset pool=4']],
  [{ tour: 9, id: 1 }, ['setconv tourid=9']],
  [{ id: 'random' }, ['dealset dealset=random']],
  [{ id: 7, kind: 'path', sets: 3, progress: { pos: 2 } }, ['dealset dealset=7 path=7 pos=1 sets=3']],
  [{ id: 7, kind: 'path', progress: { set: 57, pos: 2, sets: 4 } }, ['dealset dealset=57 path=7 pos=2 sets=4']],
  [{ id: 1, event: { data: { boards: [{ name: 'a' }, { name: 'b' }] } } }, ['addboard a', 'addboard b']],
  [{ name: 'single' }, ['addboard single']],
])('the choice %o becomes %o', (choice, commands) => {
  expect(commandsFor(choice, (board: DealChoice) => board.name).map(command => command.join(' '))).toEqual(commands)
})

// A scoring that is given but has no unit yields an empty caption; the "mp" after it is not tried.
test('the first scoring that is given names the unit', () => {
  expect([scoringUnit('', 'IMPs', 'mp'), scoringUnit(undefined, 'board-a-match', 'mp')]).toEqual(['IMP', ''])
})
