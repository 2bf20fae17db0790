/*
 * Plays single turns of GammonLogic on small hand-made boards and checks which steps it offers,
 * how many pips a turn needs, and what playing and undoing leave behind. A board is a text with
 * one character per cell: `at` writes it and `begin` starts a turn of side 0 on it. The last test
 * reads the lazy tree of moves built over the same logic.
 */
import { expect, it } from 'vitest'
import { GammonLogic } from './logic'
import { CELL_COUNT, parsePos, START_POSITIONS } from './position'
import { lazyTree, type MoveNode } from './tree'

/** A position text from the cells that are not empty. */
const at = (cells: Record<number, string>) =>
  Array.from({ length: CELL_COUNT }, (_, cell) => cells[cell] ?? '.').join('')

const begin = (rules: string, cells: Record<number, string>, dice: string, all?: string, fromhead?: number) => {
  const logic = new GammonLogic(rules)
  logic.start(at(cells), 0, dice, all, fromhead)
  return logic
}

// Upper case is side 0, lower case side 1. B stands for one checker, but after a leading 2 it is A
// that does. A "?" gives the first checker of the stack to the other side without raising the
// count: "?C" is [1, 0], or [1, 0, 0] after the 2.
it.each([
  ['.Bc?C', [[], [0], [1, 1], [1, 0]]],
  ['2.Ab?C', [[], [0], [1, 1], [1, 0, 0]]],
  ['A?b', [[], [0]]],
])('reads the position %s', (text, stacks) => {
  expect(parsePos(text)).toEqual([...stacks, ...Array(CELL_COUNT - stacks.length).fill([])])
})

it.each(Object.entries(START_POSITIONS))('begins %s with as many checkers on either side', (_, text) => {
  const checkers = parsePos(text).flat()
  expect(text).toHaveLength(CELL_COUNT)
  // filter(Boolean) keeps the checkers of side 1, which must be half of them.
  expect(checkers.filter(Boolean).length * 2).toBe(checkers.length)
})

it('enters from the bar first', () => {
  const logic = begin('short', { 0: 'D', 12: 'c', 24: 'B' }, '61')
  expect(logic.singles()).toEqual([{ from: 24, to: 17, die: 6, dist: 6, kill: false }])
  // The 1 would enter on 12, which two rivals hold, so the 6 has to enter on 17. The same checker
  // can then go on to 18, hence 6 + 1 = 7.
  expect([logic.need, logic.destinations(24), logic.destinations(0)]).toEqual([7, [17, 18], []])
})

it('plays the larger die when only one can be played', () => {
  const logic = begin('short', { 12: 'B', 23: 'c' }, '65')
  // Either die can be played, to 17 or 18, but both ways on lead to 23, which two rivals hold.
  expect([logic.need, logic.steps()]).toEqual([6, [{ from: 12, to: 18 }]])
})

it('takes the smaller die first, and both back', () => {
  const logic = begin('short', { 12: 'B', 0: 'c' }, '65')
  expect(logic.play(12, 22)).toBe(false)
  // The 11 pips take both dice, so naming the 6 alone is refused.
  expect(logic.play(12, 23, [6])).toBe(false)
  expect(logic.play(12, 23)).toBe(true)
  expect([logic.history[0]?.dice, logic.path, logic.left, logic.complete]).toEqual([[5, 6], '12-23', [], true])
  // Both dice went in one play, so one undo gives them back and a second finds nothing.
  expect([logic.undo(), logic.undo(), logic.left, logic.required]).toEqual([true, false, [6, 5], 11])
})

it('plays what is left of a roll', () => {
  // Two threes are left, so the need is 3 + 3.
  expect(begin('short', { 12: 'C' }, '33', '33').need).toBe(6)
  expect(begin('long', { 0: 'O', 6: 'B' }, '66', '666', 1).steps()).toContainEqual({ from: 0, to: 6 })
})

it('closes six points in a row only behind a rival checker that has passed', () => {
  // The 3 is all that can be played; from cell 20 it would close the row.
  const row = { 10: 'B', 13: 'b', 16: 'b', 18: 'B', 19: 'B', 20: 'C', 21: 'B', 22: 'B' }
  const moves = (cells: Record<number, string>) =>
    begin('long', cells, '63')
      .steps()
      .map(({ from }) => from)
  // Rivals on 13 and 16 stop the checker on 10. Cell 20 holds two, so it stays filled when one of
  // them goes to 23.
  expect(moves(row)).toEqual([18, 19])
  expect(moves({ ...row, 5: 'b' })).toEqual([18, 19, 20])
})

it('grows the tree of moves as it is read', () => {
  const logic = begin('short', { 12: 'C', 18: 'b' }, '65')
  const root = lazyTree(logic, '65')
  expect(root.moves).toBe(root.moves)
  // Reading the moves must leave the logic as it was.
  expect(logic.path).toBe('')
  const walk = (node: MoveNode): string[] =>
    node.moves?.flatMap(child => {
      const { source, dest, kill } = child.prevmove!
      const step = `${source}${kill ? '×' : '-'}${dest}`
      return child.moves ? walk(child).map(rest => `${step} ${rest}`) : [step]
    }) ?? []
  expect(walk(root)).toEqual(['12-17 12×18', '12-17 17-23', '12×18 12-17', '12×18 18-23'])
  expect(root.moves?.[0]).toMatchObject({ parent: root, dices: '6' })
  // The 6 enters on 17, which is held. A root without a play has an empty list, while the end of a
  // played turn has no list.
  expect(lazyTree(begin('short', { 24: 'B', 17: 'c' }, '66'), '6666').moves).toEqual([])
})
