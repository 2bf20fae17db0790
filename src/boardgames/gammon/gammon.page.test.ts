/*
 * Plays whole turns on a real page: open builds a table with a Gammon on it, feeds it records and
 * hands back helpers to click cells and read the commands sent. What table.reply holds is the
 * answer to later commands; a promise that is left open there stands for a slow line. Time passes
 * by the table's own clock, which the tests advance themselves. Several tests let records arrive
 * while an own step is still unanswered, and check which of the two the board believes.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import type { Reply } from '../../gate/types'
import { makeTable } from '../../table/table.fixture'
import Gammon from './gammon'
import { START_POSITIONS } from './position'
import '../../styles/bg.css'

const pos = START_POSITIONS.short!
/**
 * Place 0 is to play 6 and 5. The tests take the checker from cell 12 by the 6 to 18 or by the 5
 * to 17; both ways end on 23.
 */
const MOVE = { plno: 0, dices: '65', pos, mtree: 'w65MSMRRXSX[0[3]1[2]]' }
/**
 * The board after the single step 12-18.
 */
const AFTER_SIX = 'f...D.F....cB....fBd...F....'

async function open(records: Record<string, unknown>) {
  const game = { id: 'SBG', type: 'bg', group: 'bg', chainid: 'bg-short', bgtype: 'short', sides: 2, cube: true }
  const table = await makeTable({ uid: '101', records: { game, players: '101:Me,102:Bob', state: 'play', bgpos: pos } })
  const gammon = new Gammon(table.game)
  const { surface, controls, dice } = gammon
  // Fed after the Gammon exists, so these records reach it as news, unlike those given to
  // makeTable.
  await table.feed(records)
  // Keeps what stands in the data attribute of each sent line. A line without one yields an empty
  // array, which flatMap drops.
  const moves = () => table.sent.flatMap(line => /data="(.*)"/.exec(decodeURIComponent(line))?.[1] ?? [])
  const click = async (cell: number) => {
    surface.cells[cell]!.holder.click()
    await table.settle()
  }
  return { table, gammon, surface, controls, dice, moves, click }
}

it('calls the player to their next roll, though the line was down while the other side moved', async () => {
  // Place 0 is me: open seats user 101 first.
  const { table } = await open({ move: MOVE, waiting: '0' })
  const called = vi.fn()
  onTestFinished(Bus.on('wantsaction', called))
  void table.game.commands.send('move', 'domove')
  // The value of waiting is "0" before and after, so comparing it would show no change. That the
  // turn went round has to be noticed by other means.
  await table.feed({ move: { plno: 0, waitdrop: 1 }, waiting: '0' })
  expect(called).toHaveBeenCalledOnce()
})

it('plays a step, takes it back, plays two at once and confirms by Enter', async () => {
  const { table, surface, controls, dice, moves, click } = await open({ move: MOVE })
  // Swaps the dice, so the click on 12 plays the 5 first and goes to 17; unswapped it would go to
  // 18.
  dice.holder.click()
  await click(12)
  // One click has used up both dice: the step 17-23 followed the first by itself, as the ids below
  // show.
  expect(dice.dices.map(die => die.dataset.used)).toEqual(['100', '100'])
  // Gets past the 390 ms after which the step-back button appears.
  await table.clock.advance(400)
  controls.rollback.click()
  controls.rollback.click()
  expect(surface.position).toBe(pos)
  // Names the goal and not the checker: 18 is where the 6 leads from 12.
  await click(18)
  // A button that has the focus is pressed by the key itself.
  controls.rollback.focus()
  // A dispatched key event causes no click of its own, so a domove can only come from the page's
  // key handler. One is expected for the two Enters.
  for (const target of [controls.rollback, document]) {
    target.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }))
  }
  // Each command names the whole way so far, not just the last step. The empty id is the start,
  // reached when both steps are taken back.
  const ids = ['12-17', '12-17-17-23', '12-17', '', '12-18', '12-18-18-23']
  expect(moves()).toEqual([...ids.map(id => `movenode ${id}`), 'domove'])
})

it('plays the other die by a right click', async () => {
  const { gammon, surface, moves } = await open({ move: MOVE })
  // The query "all" matches everywhere, so returning its result for each query makes the page
  // believe in a mouse, whatever device runs the test.
  const mouse = matchMedia('all')
  const spy = vi.spyOn(window, 'matchMedia').mockReturnValue(mouse)
  onTestFinished(() => spy.mockRestore())
  // The right click is ignored without this flag, which normally depends on the test audience.
  gammon.isTestLook = true
  surface.cells[12]!.holder.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true }))
  expect(moves()[0]).toBe('movenode 12-17')
})

it('sends a forced move by itself once its dice could be read; when it is refused, takes it back and waits', async () => {
  const { table, surface, dice, moves, click } = await open({})
  await table.feed({ move: { ...MOVE, mtree: 'w65MS[0]' } })
  // After 900 ms the step is out but its confirmation is not; that follows within the next 200.
  // The pause leaves time to see the dice.
  await table.clock.advance(900)
  expect([moves(), dice.holder.checkVisibility()]).toEqual([['movenode 12-18'], true])
  // Set between the two commands, so the refusal hits domove and not the step before it.
  table.reply = { ok: false }
  await table.clock.advance(200)
  await table.settle()
  expect([moves().slice(1), surface.position]).toEqual([['domove'], pos])
  table.reply = { ok: true }
  // After the refusal the same step must wait for a click and not go out by itself again.
  await click(12)
  expect(surface.position).toBe(AFTER_SIX)
})

it('leaves the steps of an unconfirmed move to the user when all is told again', async () => {
  const { table, controls, moves, click } = await open({ move: MOVE })
  await click(18)
  // The records repeat my own two steps. The move is complete, yet no domove may follow, since the
  // user has not confirmed it.
  await table.feed({ bgcurrent: '12-18-18-23', move: MOVE })
  expect([moves().includes('domove'), controls.ok.checkVisibility()]).toEqual([false, true])
  // The same on a page opened afresh: the steps are already known, so nothing is sent and OK is on
  // offer.
  const again = await open({ bgcurrent: '12-18-18-23', move: MOVE })
  expect([again.moves(), again.controls.ok.checkVisibility()]).toEqual([[], true])
})

it('keeps a step that was on its way when the line was lost, and gives a refused one back', async () => {
  const { table, surface, dice, click } = await open({ move: MOVE })
  // The answer stays open until the test resolves it, so the step is still on its way when the
  // next records come.
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  await click(18)
  const stepped = surface.position
  // These records still describe the time before the step, and name the dice in the other order.
  // The board keeps the step, and the dice stay 6 and 5, both used.
  await table.feed({ bgpos: pos, bgcurrent: '', move: MOVE, bgdices: 'w56' })
  expect([surface.position, stepped === pos]).toEqual([stepped, false])
  expect(dice.dices.map(({ dataset }) => [dataset.value, dataset.used])).toEqual([
    ['6', '100'],
    ['5', '100'],
  ])
  // The refusal, not the older position, is what takes the step back.
  answer.resolve({ ok: false })
  await table.settle()
  expect(surface.position).toBe(pos)
})

it('takes a refused step off the board also when the game has ended meanwhile', async () => {
  const { table, surface, click } = await open({ move: MOVE })
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  await click(18)
  // With the move gone there is no turn left to return to, but the refused step still has to leave
  // the board.
  await table.feed({ move: '', state: 'finished' })
  answer.resolve({ ok: false })
  await table.settle()
  expect(surface.position).toBe(pos)
})

it('leaves my next roll open when a step of the last move is refused late', async () => {
  const { table, controls, click } = await open({ move: MOVE })
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  await click(18)
  await table.feed({ move: { plno: 0, waitdrop: 1 } })
  // This refusal belongs to the move before. Clearing up after it must not take away the button
  // that the new record has brought.
  answer.resolve({ ok: false })
  await table.settle()
  expect(controls.roll.checkVisibility()).toBe(true)
})

it('takes no report for the last word while a later step is on its way', async () => {
  const { table, surface, controls, click } = await open({ move: MOVE })
  const answers: ((reply: Reply) => void)[] = []
  await click(18)
  for (let step = 0; step < 2; step++) {
    // Each step back gets a promise of its own: the first returns to 12-18, the second to the
    // start.
    table.reply = new Promise(resolve => answers.push(resolve))
    controls.rollback.click()
  }
  answers[0]!({ ok: true })
  await table.settle()
  // This is the echo of the first step back. The second is unanswered, so the board must stay at
  // the start and not jump forward again.
  await table.feed({ bgcurrent: '12-18' })
  expect(surface.position).toBe(pos)
  answers[1]!({ ok: true })
  await table.settle()
  await table.feed({ bgcurrent: '' })
  // With nothing of mine on its way any more, the very same report counts and is played.
  await table.feed({ bgcurrent: '12-18' })
  expect(surface.position).toBe(AFTER_SIX)
})

it('plays from the other side of the board', async () => {
  const move = { plno: 1, dices: '65', pos, mtree: 'b65LFLGGAFA[0[3]1[2]]' }
  // The players are listed the other way round, which seats me at place 1, with the black
  // checkers.
  const { surface, moves, click } = await open({ players: '102:Bob,101:Me', move })
  expect(moves()).toEqual([])
  await click(11)
  // Black runs towards lower cells: the 6 leads from 11 to 5 and the 5 on to 0. One click again
  // brings both steps.
  expect([moves(), surface.position]).toEqual([['movenode 11-5', 'movenode 11-5-5-0'], 'g...D.F....bC....f.d...F....'])
})

it('mirrors the steps of the other side, also told twice, until a later position comes', async () => {
  const move = { plno: 1, dices: '65', pos, mtree: 'b65LFFA[0[1]]' }
  const { table, surface, moves } = await open({ bgcurrent: '11-5', move })
  const stepped = 'f...DbF....bC....f.d...F....'
  expect(surface.position).toBe(stepped)
  // The move comes again without its steps. Starting over from pos would make the step vanish from
  // the board.
  await table.feed({ move })
  expect(surface.position).toBe(stepped)
  // The new position already contains the step, which must therefore not be played on top of it
  // once more.
  await table.feed({ bgpos: stepped, bgcurrent: '' })
  expect([moves(), surface.position]).toEqual([[], stepped])
})

it('keeps my roll button when it comes during the throw of the other side', async () => {
  const { table, controls, moves } = await open({ move: MOVE })
  await table.feed({ move: { plno: 1, dices: '65', pos, mtree: 'b65[]' } })
  await table.feed({ move: { plno: 0, waitdrop: 1 } })
  // Long enough for the throw to run out; its end must not hide the button that came meanwhile.
  await table.clock.advance(1000)
  expect(controls.roll.checkVisibility()).toBe(true)
  controls.roll.click()
  expect(moves()).toEqual(['dropit'])
  // The other side's roll is theirs.
  await table.feed({ move: { plno: 1, waitdrop: 1 } })
  // The list still holds a single dropit, so this click has sent nothing.
  controls.roll.click()
  expect(moves()).toEqual(['dropit'])
})

it('finds the moves itself in the edition that asks for no trees', async () => {
  env.KOBRINA = true
  // The flag is shared by the whole module, so it is put back; later tests would otherwise run in
  // this edition too.
  onTestFinished(() => void (env.KOBRINA = false))
  const { table, surface, moves, click } = await open({ move: MOVE })
  // Dice, position and rules come along in openmove. The page answers "notree" and then plays from
  // moves it has found itself.
  await table.feed({ openmove: { plno: 0, dices: '65', pos, rules: 'short', all: '65' }, move: { ...MOVE, all: '65' } })
  await click(12)
  expect([moves(), surface.position]).toEqual([['notree', 'movenode 12-18'], AFTER_SIX])
})

it('shows who can no longer win, until the game is over', async () => {
  const { table, gammon } = await open({ bghopeless: '1' })
  // A value of 1 lights the first element and 0 the second; the end of the game puts out both.
  const shown = () => ['.bghopeless', '.hopeless_caption'].map(name => !!gammon.panel.querySelector(`${name}.visible`))
  expect(shown()).toEqual([true, false])
  await table.feed({ bghopeless: '0' })
  expect(shown()).toEqual([false, true])
  await table.feed({ state: 'finished' })
  expect(shown()).toEqual([false, false])
})
