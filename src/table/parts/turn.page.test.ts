/*
 * Checks when a table counts as waiting for its user and how often it calls them. Each case is a
 * list of steps played in order on a table from the fixture: a plain record is fed as if the
 * service had sent it, a function acts as the user or sets the next answer. In the end waitAction
 * is compared, in the first test together with the number of "wantsaction" events. Two further
 * tests look at open hands and at an operator who has no seat.
 */
import { expect, onTestFinished, test } from 'vitest'
import { Bus } from '../../base/bus'
import { makeTable, type TestTable } from '../table.fixture'

/**
 * The user is "11" in the first seat of the first table, so waiting for seat 0 means waiting for
 * them.
 */
const MINE = { waiting: '0' }
const THEIRS = { waiting: '1' }
const CONTINUE = { dialog: 'continue' }
/**
 * Returns a step. If the button is not there, the step throws and the case fails at that point.
 */
const press = (action: string) => (t: TestTable) =>
  t.game.holder.querySelector<HTMLElement>(`[data-action=${action}]`)!.click()
/**
 * Does not wait for the answer; the pause after each step lets it arrive.
 */
const move = (t: TestTable) => void t.game.commands.send('move', 'sa')
const refused = (t: TestTable) => {
  // Set before the move, which must already meet it.
  t.reply = { ok: false }
  move(t)
}
const inTime = (t: TestTable) => {
  // The feed is started but not awaited before the move goes out, so the move falls into the time
  // in which the turn is still being told.
  const told = t.feed(MINE)
  move(t)
  return told
}
const unanswered = (data: string) => (t: TestTable) => {
  // A promise that never settles keeps the command on its way for the rest of the case. The data
  // matters: with "sa" the table stops waiting for the user, with "dropit" it goes on.
  t.reply = new Promise(() => {})
  void t.game.commands.send('move', data)
}
const sheetAsks = async (t: TestTable) => {
  await t.feed({ dialog: 'onemore' })
  // The question is put by the sheet, so the step ends only when the dialog itself is hidden.
  await expect.poll(() => t.game.areas.dialog.matches('.nodisplay')).toBe(true)
}
/**
 * First feeds the possible moves, then reports them as offered without naming a seat.
 */
const offer = (text: string) => (t: TestTable) => t.feed({ move: text }).then(() => t.game.turn.offered())

/**
 * A record's keys are fed together in one go, so players, state and turn can change at once.
 */
type Step = Record<string, unknown> | ((t: TestTable) => unknown)

/** What happens at a table for two where the user has the first seat, whether it waits for them then, and how often they were called. */
test.each<[what: string, steps: Step[], waits: boolean, calls: number]>([
  ['a turn that is told twice', [MINE, MINE], true, 1],
  ['a turn that is told before who sits where', [{ players: '' }, MINE, { players: '11:Ann,12:Bob' }], true, 1],
  ['a turn that begins behind a question', [CONTINUE, MINE, { dialog: '' }], true, 2],
  ['a question that is withdrawn', [CONTINUE, { dialog: '' }], false, 1],
  ['a question that is answered', [CONTINUE, press('start')], false, 1],
  [
    'a second choice in the same turn',
    [MINE, { dialog: 'whistpass' }, press('whist'), { dialog: 'selectwhisttype' }],
    true,
    2,
  ],
  ['a choice that belongs to the turn', [MINE, { dialog: 'whistpass' }], true, 1],
  ['"no" to the opponent in my own turn', [MINE, { inquiry: { caption: 'Undo?' } }, press('disagree')], true, 1],
  ['a move after which it is still my turn', [MINE, move], true, 1],
  ['the next turn', [MINE, move, THEIRS, MINE], true, 2],
  ['the next turn, where the move before had no time to leave it', [MINE, offer('a'), move, offer('b')], true, 2],
  ['the next turn, while the answer to the last move is lost', [MINE, unanswered('sa'), THEIRS, MINE], true, 2],
  ['a move that is on its way', [MINE, unanswered('sa')], false, 1],
  ['a roll that is on its way', [MINE, unanswered('dropit')], true, 1],
  ['a move that was prepared, answered before the next turn is told', [THEIRS, inTime], true, 0],
  ['what the opponent asks in their own turn', [THEIRS, { inquiry: { caption: 'Undo?' } }], false, 1],
  ['a move that is refused', [MINE, refused], true, 2],
  [
    'whether robots shall play, while a seat is free',
    [{ players: '11:Ann,*', state: 'notstarted' }, { dialog: 'robots' }],
    false,
    0,
  ],
  [
    'whether the game shall start, while a seat is free',
    [{ players: '11:Ann,*', state: 'notstarted' }, { dialog: 'start' }, { dialog: 'start' }],
    false,
    1,
  ],
  [
    'the same, when the last one has come',
    [{ players: '11:Ann,*', state: 'notstarted' }, { dialog: 'start' }, { players: '11:Ann,12:Bob' }],
    true,
    1,
  ],
  [
    'the game that begins behind that question',
    [
      { players: '11:Ann,*', state: 'notstarted' },
      { dialog: 'robots' },
      { players: '11:Ann,12:Bob', state: 'play', ...MINE },
    ],
    true,
    1,
  ],
  ['whether I play again, which the sheet asks', [{ state: 'finished', lastgame: { winner: 1 } }, sheetAsks], true, 1],
  ['my turn when the game ends by itself', [MINE, { state: 'finished' }], false, 1],
  ['what I can move where nobody is named', [offer('a')], true, 1],
  ['an offer that stays told when the deal is over', [offer('a'), { state: 'dealcompleted' }], false, 1],
  ['what I can move, or leave, in the turn of another', [THEIRS, offer('a')], false, 0],
])('%s', async (_, steps, waits, calls) => {
  let called = 0
  // Counting begins before the table is made, so calls during its set-up count too; the returned
  // function takes the listener off after the case.
  onTestFinished(Bus.on('wantsaction', () => called++))
  const game = { id: 'DURAK', type: 'durak', sides: 2 }
  const t = await makeTable({ uid: '11', records: { game, players: '11:Ann,12:Bob', state: 'play' } })
  t.game.areas.playZone.append(t.game.areas.moveControls)
  for (const step of steps) {
    await (typeof step === 'function' ? step(t) : t.feed(step))
    // Each step must meet the settled result of the one before. In "the next turn", for example,
    // the first MINE calls once, the move and THEIRS end that turn, and the second MINE makes it
    // two.
    await t.settle()
  }
  // Compared as a pair, so that a failure shows both the state and the count.
  expect([t.game.waitAction, called]).toEqual([waits, calls])
})

// Seat 2 is to play in each row, while the user sits at 0 or, as dummy, at 2. The column "hand" is
// the seat whose cards are offered to the user, and undefined means that nothing is offered.
test.each<[who: string, game: object, players: string, hand: number | undefined, waits: boolean]>([
  ['the declarer', { id: 'BRIDGE', type: 'bridge', sides: 4 }, '11:Me,12:B,13:C,14:D', 2, true],
  ['dummy', { id: 'BRIDGE', type: 'bridge', sides: 4 }, '12:B,13:C,11:Me,14:D', undefined, false],
  ['dummy, who plays for the declarer', { id: 'BRIDGE', type: 'bridge', sides: 4 }, '12:B,13:C,11:Me,14:D', 0, true],
  ['who plays both open hands', { id: 'PREF', type: 'pref', sides: 3 }, '11:Me,12:B,13:C', 2, true],
  ['an operator who plays', { id: 'PREF', type: 'pref', sides: 3, operator: '11' }, '11:Me,12:B,13:C', 2, false],
])('an open hand is to play, and the user is %s', async (_, game, players, hand, waits) => {
  const t = await makeTable({ uid: '11', records: { game, players, state: 'cardplay', contract: '0s4', waiting: '2' } })
  // Compared with undefined because hand 0 is a real offer, the one that makes dummy play for the
  // declarer.
  if (hand !== undefined) t.game.turn.offered(hand)
  expect(t.game.waitAction).toBe(waits)
})

test('whoever operates a table is asked there, but called to no move of the players', async () => {
  // The operator "11" is not among the four players.
  const game = { id: 'BRIDGE', type: 'bridge', sides: 4, operator: '11' }
  const t = await makeTable({ uid: '11', records: { game, players: '12:A,13:B,14:C,15:D', state: 'play' } })
  // The offer alone must leave the operator uncalled; the question fed afterwards shows that the
  // same table can still wait for them.
  await offer('a')(t)
  expect(t.game.waitAction).toBe(false)
  await t.feed({ waitcontinue: { type: 'continue' } })
  expect(t.game.waitAction).toBe(true)
})
