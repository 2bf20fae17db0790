/*
 * Drives a board in a real page from both sides: records are fed to its table as the service would
 * tell them, and mouse events go to its cells. The tests then compare the position shown, the
 * marks and the moves sent. `open` joins table and board and hands out the helpers for both. Where
 * timing matters, a test holds back the table's reply or advances its clock by hand, so that
 * refusals and delays come exactly when they are wanted.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { historyStr } from '../../base/log'
import { fillSlot } from '../../base/slots'
import type { Reply } from '../../gate/types'
import { makeTable, type TestTableOptions } from '../../table/table.fixture'
import Board from './board'
import './view-element'
import '../../styles/board.css'

const CHESS = { id: 'CHESS', type: 'chess', chainid: 'chess-blitz', board: 's8', sides: 2 }
const DRAUGHTS = { ...CHESS, id: 'DRAUGHTS', type: 'checkers', chainid: 'draughts-russian' }

/** "K4 p52" as a position. */
function position(figures: string, cells = 64): string {
  // One character per cell, "." for an empty one: "K4 p52" puts K at index 4 and p at index 52. An
  // empty text gives an empty board, since the empty word is filtered out.
  const all = Array.from({ length: cells }, () => '.')
  for (const word of figures.split(' ').filter(Boolean)) all[Number(word.slice(1))] = word[0]!
  return all.join('')
}

/**
 * The board is made before the records are fed, so it learns of them as changes, as in a running
 * page. The user is 17 and sits first unless a test says otherwise; `records` may replace the
 * players and the state.
 */
async function open(records: Record<string, unknown>, options: TestTableOptions = {}) {
  const table = await makeTable({ uid: '17', ...options })
  const board = new Board(table.game)
  await table.feed({ players: '17:Anna,18:Bob', state: 'play', ...records })
  const { surface } = board
  const mouse = (type: string, number: number, more: MouseEventInit = {}) => {
    const cell = surface.cells[number]!
    const { x, y } = cell.getBoundingClientRect()
    // A dispatched event is not aimed by its coordinates, so the target is chosen here: the figure
    // when it can be dragged, as under a real mouse, else the cell.
    const target = cell.figure?.hasAttribute('draggable_old') ? cell.figure : cell
    target.dispatchEvent(
      new MouseEvent(type, { bubbles: true, cancelable: true, clientX: x + 9, clientY: y + 9, ...more }),
    )
  }
  return {
    ...table,
    table,
    board,
    surface,
    mouse,
    tap: (...cells: number[]) =>
      cells.forEach(cell => ['mousedown', 'mouseup', 'click'].forEach(type => mouse(type, cell))),
    // The texts of the moves and set-up changes sent so far, decoded and in order; other lines
    // sent by the table are left out.
    data: () =>
      table.sent
        .flatMap(line => /type=(?:move|modpos).*data="(.*)"/.exec(line)?.slice(1) ?? [])
        .map(decodeURIComponent),
    // Waits for the mark of a movable figure, which need not be there yet when `feed` resolves.
    offered: () => vi.waitUntil(() => surface.mainboard.querySelector('[draggable_old]')),
  }
}

test('moves, takes and crowns as told; a path in parts keeps its marks; a wrong position changes nothing', async () => {
  const { feed, surface, board } = await open({ position: position('S9 s18 s36 k60'), game: DRAUGHTS, check: 'b' })
  expect(surface.cells[60]!.className).toContain('check')
  // "18-" names no goal and takes that figure off. The next part begins on 27, where this one
  // ended, so the marks grow to 9,27,45; 60-61 begins elsewhere and starts them anew.
  await feed({ figmove: '9-27;18-' })
  await feed({ figmove: '27-45-D;36-*' })
  // Three characters do not fill 64 cells, so the board keeps what it shows.
  await feed({ position: 'SSS' })
  expect([surface.boardPosition, board.marks.markers]).toEqual([position('D45 k60'), '9,27,45'])
  await feed({ figmove: '60-61' })
  expect([board.marks.markers, surface.mainboard.querySelector('.check')]).toEqual(['60,61', null])
})

test.each([
  ['before a game that runs', { state: 'notstarted', markers: '9,27' }, { state: 'play' }],
  ['after the end of a game', { state: 'finished', markers: '9,27' }, {}],
])('the last move is marked as told, also %s', async (_, first, then) => {
  const { feed, board } = await open({ game: CHESS, position: position('K0 k63') })
  await feed(first)
  await feed(then)
  expect(board.marks.markers).toBe('9,27')
})

test('what is told before its board is read once the board is there; the last move is marked also after the end', async () => {
  const start = position('K0 k99', 100)
  const { feed, board, surface } = await open({ state: 'finished', position: start, markers: 'a2,50', game: CHESS })
  // The name a2 depends on the width: 8 on a board of eight columns, 10 on one of ten. The marks
  // therefore have to be read again when the right board is told.
  expect(board.marks.markers).toBe('8,50')
  await feed({ position: start, markers: 'a2,50' })
  await feed({ game: { ...DRAUGHTS, board: 's10' } })
  expect([surface.boardPosition, board.marks.markers]).toEqual([start, '10,50'])
  await feed({ figmove: '99-88' })
  expect(board.marks.markers).toBe('99,88')
})

test('a move taken back while the line was away is no other game', async () => {
  const start = position('P8 P9 p52')
  const { feed, board, surface } = await open({ game: CHESS, position: start })
  await feed({ figmove: '8-16' })
  const before = surface.boardPosition
  for (const figmove of ['52-44', '9-17', '44-36']) await feed({ figmove })
  // The position now shown ends nothing, the one from three moves back ends the turn, and the one
  // before the first move ends the game.
  const over = [surface.boardPosition, before, start].map(told => board.whatIsOver({ position: told }))
  expect(over).toEqual([undefined, 'turn', 'game'])
})

test('whoever has turned the board and sits down has their men below', async () => {
  const { feed, game, surface } = await open({ game: CHESS, players: '18:Bob,', position: position('K0 k63') })
  const below = () => {
    // The king on cell 0 is White's and the one on 63 Black's; the larger `top` lies lower on the
    // screen.
    const [white, black] = [0, 63].map(cell => surface.cells[cell]!.getBoundingClientRect().top)
    return white! > black! ? 'white' : 'black'
  }
  const former = below()
  // Turned by hand while still a watcher. Taking a seat has to override this: second in the list
  // is Black here, first is White.
  game.view.rotate()
  await expect.poll(below).not.toBe(former)
  await feed({ players: '18:Bob,17:Anna', whiteside: 0 })
  await expect.poll(below).toBe('black')
  await feed({ players: '17:Anna,18:Bob' })
  await expect.poll(below).toBe('white')
})

test('Black sees the board turned, with every figure on its cell; one that is not is reported once', async () => {
  const { surface, clock, feed } = await open({ game: CHESS, whiteside: 1, position: position('K0 k63') })
  const reports: string[] = []
  fillSlot('bugReport', text => void reports.push(text))
  await clock.advance(1000)
  expect([surface.inverse, surface.cells[0]!.style.top, reports]).toEqual([true, '0%', []])
  // Puts one of the two figures off its cell without the board knowing. The moves below start from
  // empty cells, so they set off two more checks but do not put the figure right.
  surface.figs[0]!.holder.style.transform = 'none'
  for (const figmove of ['5-6', '6-7']) {
    await feed({ figmove })
    await clock.advance(1000)
  }
  expect(reports).toEqual([expect.stringContaining('1/2 figs misplaced')])
})

test.each([
  ['White', 'P48 r57 K4', 48, 57, 'N57 K4'],
  ['Black', 'p8 R1 k60', 8, 1, 'n1 k60'],
])(
  '%s cancels a promotion and chooses one; refused, it is taken back with what it took',
  async (_, figures, from, to, crowned) => {
    const start = position(figures)
    // "48[57]" lets the figure on 48 go to 57.
    const move = { on: { moves: `${from}[${to}]` } }
    const { table, surface, clock, tap, data, offered } = await open({ game: CHESS, position: start, move })
    const choose = async (selector: string) => {
      tap(from, to)
      const choice = surface.mainboard.querySelector<HTMLElement>(selector)!
      // A click right after the tap that opened the choice must not choose, or a double click
      // would promote by accident. The same click counts 300 ms later.
      choice.click()
      expect(choice.isConnected).toBe(true)
      await clock.advance(300)
      choice.click()
    }
    await offered()
    await choose('.upgradeglass')
    // Cancelling puts the pawn back, and nothing has been sent.
    expect([surface.boardPosition, data()]).toEqual([start, []])
    table.reply = { ok: false }
    await choose('[name=n]')
    // The knight is shown before the answer arrives. The colon in what was sent tells that the
    // move takes a figure; the refusal then has to bring back that figure as well as the pawn.
    expect([surface.boardPosition, data()]).toEqual([position(crowned), [`${from}:${to}!n`]])
    await offered()
    expect(surface.boardPosition).toBe(start)
  },
)

test('a choice of promotion stays open while all is told again, and closes with another position', async () => {
  const start = position('P48 K4')
  const move = { on: { moves: '48[56]' } }
  const { feed, surface, tap, offered } = await open({ game: CHESS, position: start, move })
  const choices = () => surface.mainboard.querySelectorAll('.upgrade').length
  await offered()
  tap(48, 56)
  // The two records may come in either order, and neither order may close the choice or take the
  // pawn back from 56.
  for (const records of [
    { move, position: start },
    { position: start, move },
  ])
    await feed(records)
  expect([choices(), surface.boardPosition]).toEqual([4, position('P56 K4')])
  // The king has moved, so this is no repetition: the choice belongs to a position that is gone.
  await feed({ position: position('P48 K5') })
  expect([choices(), surface.boardPosition]).toEqual([0, position('P48 K5')])
})

test.each([
  ['that waits for its choice', 'P48 P8 K4', '48[56]', [48, 56]],
  ['on its way', 'P48 P8 K4', '4[3,5]', [4, 3]],
])('a move %s gives way to the one that was played on another device', async (_, figures, moves, taps) => {
  const records = { game: CHESS, position: position(figures), move: { on: { moves } } }
  const { table, surface, tap, offered } = await open(records)
  // The reply is held open, so the other device's move arrives while this one is undecided.
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  await offered()
  tap(...taps)
  expect(surface.boardPosition).not.toBe(records.position)
  await table.feed({ figmove: '8-24' })
  await table.feed({ move: '' })
  // The refusal comes last. Taking the move back now must not restore the position from before
  // 8-24.
  answer.resolve({ ok: false })
  await table.settle()
  expect(surface.boardPosition).toBe(position('P48 P24 K4'))
})

test.each([
  ['a figure', { game: CHESS, position: position('P8 K4'), move: { on: { moves: '8[16,24],4[5]' } } }, '8-16'],
  ['a stone', { game: { type: 'go', board: 's8' }, position: position(''), move: { on: { moves: '*' } } }, '16'],
])('a press that began before the turn does not play %s, and the next one does', async (_, records, played) => {
  // Cell 16 can be reached from 8 alone, so a single click on the goal is enough to play 8-16.
  const { table, mouse, surface, data, tap } = await open(records)
  const { move } = records
  await vi.waitUntil(() => surface.mainboard.querySelector('.onlygoal, .free'))
  const press = () => surface.cells[16]!.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  await table.feed({ move: '' })
  // The press falls while there is no turn and its click after the turn has come: the player had
  // not seen the offer when pressing.
  press()
  await table.feed({ move })
  mouse('click', 16, { detail: 1 })
  expect(data()).toEqual([])
  press()
  tap(16)
  expect(data()).toEqual([played])
})

test.each([
  [{ cells: [5, 6] }, ['5']],
  [{ denycells: [5] }, ['7']],
  [{ moves: '*' }, ['5', '7']],
])('clicks place stones where %j allows', async (on, sent) => {
  const { table, tap, data } = await open({
    game: { type: 'go', board: 'g9' },
    position: position('s6', 81),
    move: { on },
  })
  // All three cells are tapped in each case. Cell 6 holds a stone, so it is not sent even where
  // `cells` names it.
  for (const cell of [5, 6, 7]) {
    tap(cell)
    await table.settle()
  }
  expect(data()).toEqual(sent)
})

test.each([
  [
    'a figure',
    { game: CHESS, position: position('P8 K4'), move: { on: { moves: '8[16]' } } },
    [8, 16],
    '8-16',
    'P16 K4',
  ],
  [
    'a stone',
    { game: { type: 'go', board: 's8' }, position: position('K4'), move: { on: { moves: '*' } } },
    [8],
    '8',
    'K4',
  ],
])(
  '%s is played once, and stays while the line brings what stood before; refused, it is taken back',
  async (_, records, taps, sent, shown) => {
    const { table, tap, data, surface, board } = await open(records)
    const answer = Promise.withResolvers<Reply>()
    table.reply = answer.promise
    // A stone comes from outside the board, so in that case there is no movable figure to wait
    // for.
    if (taps.length > 1) await vi.waitUntil(() => surface.mainboard.querySelector('[draggable_old]'))
    const isOpen = () => board.panel.hasAttribute('on')
    tap(...taps)
    const { position: before, move } = records
    // Both orders again: the old position and the old offer must neither undo the move nor open
    // the board for another.
    await table.feed({ position: before, move })
    await table.feed({ move, position: before })
    // With the answer still out, this tap must send nothing.
    tap(9)
    // The figure already stands on its goal, while the stone is not part of the position until it
    // is confirmed.
    expect([data(), surface.boardPosition, isOpen()]).toEqual([[sent], position(shown), false])
    answer.resolve({ ok: false })
    await table.settle()
    expect([surface.boardPosition, isOpen()]).toEqual([before, true])
  },
)

test('the founder goes through the figures by clicks, and cannot use light cells in draughts', async () => {
  const game = { ...DRAUGHTS, founder: '17' }
  const { tap, data, offered, feed, mouse } = await open({ game, state: 'notstarted', position: position('S0') })
  await offered()
  // Five taps on 18 go through white and black men, white and black kings, and back to empty. Cell
  // 20 is dark and takes a man; 19 is light and sends nothing.
  tap(18, 18, 18, 18, 18, 20, 19)
  // The same rule holds for dragging: 1 is light and refused, 9 is dark and gives "0-9".
  for (const to of [1, 9]) {
    mouse('mousedown', 0)
    mouse('mousemove', to)
    mouse('mouseup', to)
  }
  await feed({ state: 'play' })
  // Cell 22 is dark, so it is the running game and not the colour that stops this tap.
  tap(22)
  expect(data()).toEqual(['18-ws', '18-bs', '18-wd', '18-bd', '18-', '20-ws', '0-9'])
})

test("the other side's offer of a draw calls, and stands until it is withdrawn, whoever is to move", async () => {
  const { feed, board, table } = await open({ game: CHESS, position: position('K0 k63') })
  const called = vi.fn()
  onTestFinished(Bus.on('wantsaction', called))
  const isAsked = () => [board.controls.holder.querySelector('.drawoffer')!.hasAttribute('action'), table.game.isAsked]
  await feed({ draw: 'accept' })
  // The offer is told a second time together with a move, yet the call below is counted once.
  await feed({ move: { plno: 0, moves: '0-1' }, draw: 'accept' })
  await feed({ move: '' })
  expect([...isAsked(), called.mock.calls.length]).toEqual([true, true, 1])
  await feed({ draw: '' })
  expect(isAsked()).toEqual([false, false])
})

test('what the founder sets up stays while earlier changes are told, and goes when it is refused', async () => {
  const before = position('S0')
  const records = { game: { ...DRAUGHTS, founder: '17' }, state: 'notstarted', position: before }
  const { table, surface, tap, offered, feed } = await open(records)
  await offered()
  // The taps make S, s and D on 18. The line then tells S and s, which are older than what is
  // shown, so the founder's newer figure stays.
  tap(18, 18, 18)
  await feed({ position: position('S0 S18') })
  expect(surface.boardPosition).toBe(position('S0 D18'))
  await feed({ position: position('S0 s18') })
  tap(18)
  expect(surface.boardPosition).toBe(position('S0 d18'))
  // The line has already got as far as s18, so an empty 18 is no late echo of the taps, and the
  // board follows it.
  await feed({ position: before })
  expect(surface.boardPosition).toBe(before)
  table.reply = { ok: false }
  tap(18)
  // The refusal arrives after the tap has returned, hence the polling.
  await expect.poll(() => surface.boardPosition).toBe(before)
})

test('a watcher, also one who founded the table, draws arrows between two cells and takes the last one back', async () => {
  const { mouse, board } = await open({ game: { ...CHESS, founder: '99' } }, { uid: '99' })
  // The middle pair begins and ends on one cell and leaves no arrow. The others end in columns 1
  // and 2 of eight: 1.5 / 8 = 18.75% and 2.5 / 8 = 31.25%.
  for (const [from, to] of [
    [0, 9],
    [5, 5],
    [1, 18],
  ] as const) {
    mouse('mousemove', from, { buttons: 1 })
    mouse('mouseup', to)
  }
  const ends = () => [...board.panel.querySelectorAll('line')].map(line => line.getAttribute('x2'))
  expect(ends()).toEqual(['18.75%', '31.25%'])
  document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace', bubbles: true }))
  expect(ends()).toEqual(['18.75%'])
})

test('a replay steps, jumps, runs from the start again, stands still when paused, and shows what a jump took', async () => {
  const { game, board, surface, clock } = await open({ game: { chainid: 'draughts' } }, { replay: true, uid: '99' })
  // Black begins: d6-c5 is 43 to 34, then b4-d6 is 25 to 43 and takes the man on 34. With the
  // start that makes three frames; "nonsense" and what follows add none. The last marker names the
  // taken man and its cell.
  await board.parseProto('d6-c5.b4-d6.nonsense.a1-b2', { position: `${position('S25 s43')}!B` })
  const player = game.replay.protocol!
  expect([player.frames.length, surface.boardPosition, board.marks.markers]).toEqual([
    3,
    position('S43'),
    '25,43,34:bs',
  ])
  player.prevLog()
  expect(surface.boardPosition).toBe(position('S25 s34'))
  player.goFrame(2)
  // Playing from the last frame begins again at the start, which is shown at once.
  player.playPause()
  expect(surface.boardPosition).toBe(position('S25 s43'))
  await clock.advance(5000)
  expect([player.currentFrame, surface.boardPosition]).toEqual([2, position('S43')])
  // The first call starts the replay over and the second pauses it on frame 0, where it must still
  // be five seconds later.
  player.playPause()
  player.playPause()
  await clock.advance(5000)
  expect(player.currentFrame, 'paused').toBe(0)
})

test('a still board shows its position from either side, and places what lies over it', () => {
  const view = document.createElement('ozu-boardview')
  const over = document.createElement('div')
  Object.assign(over.dataset, { cell: '0', cellspan: '2' })
  view.append(over)
  view.position = 'sS'
  // Two of eight cells make 25%. Cell 0 lies in the bottom row, so a square of two rows above it
  // begins at 6 / 8 = 75%.
  expect([over.style.left, over.style.top, over.style.width]).toEqual(['0%', '75%', '25%'])
  // Changing the attributes is enough to draw anew: the same letters now stand for stones on 19
  // columns, seen from the other side. A figure is one cell wide, so 1800% moves it 18 columns, to
  // the far right.
  Object.assign(view.dataset, { board: 'g19', pov: '3' })
  const figures = [...view.querySelectorAll<HTMLElement>('.fig')].map(({ dataset, style }) => [
    dataset.figcode,
    style.transform,
  ])
  expect(figures).toEqual([
    ['bo', 'translate3d(1800%, 0%, 0px)'],
    ['wo', 'translate3d(1700%, 0%, 0px)'],
  ])
})

test('a board that is not square is noted in the log', async () => {
  const { board } = await open({ game: CHESS })
  board.panel.querySelector<HTMLElement>('.board')!.style.cssText = 'width: 300px; height: 280px'
  await expect.poll(historyStr).toContain('Adjusting board width 300x280')
  // The uneven size persists, but the log must not fill with the same note.
  expect(historyStr().match(/Adjusting board width/g)).toHaveLength(1)
})
