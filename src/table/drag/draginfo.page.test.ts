/*
 * Drives a real `Draginfo` with made-up mouse and touch events on a small table, and checks what
 * its hooks are told and which marks and transforms stay. `offer` builds the table, starts a move
 * and gives back helpers that send events by element id; `heard` gathers drops and returns in
 * order. The module's `scope` owns that setup, and a second `offer` replaces it.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { fillSlot } from '../../base/slots'
import { animate } from '../../runtime/animation/animate'
import { construct } from '../../runtime/kit/construct'
import { setAttr } from '../../runtime/settings'
import { type Draggable, Draginfo, type MoveParams } from './draginfo'

let scope: Scope
afterEach(() => scope.end())

/** Elements a, b, c above targets x, y, z; `moves` says where each may go: { a: 'xy' }. */
function offer(moves: Record<string, string>, params: MoveParams = {}) {
  scope = new Scope()
  const root: Draggable = construct('.table', document.body)
  scope.add(() => root.remove())
  const all: Record<string, Draggable> = {}
  for (const [at, id] of [...'abcxyz'].entries()) {
    all[id] = construct(`.${at < 3 ? 'solid_card' : 'place'}`, root)
    all[id].id = id
    all[id].style.cssText = `position:fixed;width:50px;height:50px;left:${(at % 3) * 100}px;top:${at < 3 ? 0 : 100}px`
  }
  const clock = new ManualClock()
  const heard: string[] = []
  const input = new Draginfo({ scope, clock, isSolo: false, isMyTimeRunning: () => true }, params.type)
  input.cb = {
    onDrop: (element, target) => heard.push(`${element.id}>${(target as HTMLElement).id}`),
    onCancelDrag: element => heard.push(`${element.id} back`),
  }
  for (const [id, targets] of Object.entries(moves))
    input.makeDraggable(
      all[id]!,
      [...targets].map(target => all[target]!),
    )
  input.startMove(params)
  // Measured once, before anything moves: events go to where an element first lay, and `mouse`
  // itself reads no layout, which the spy in the first test would notice.
  const points = new Map(Object.entries(all).map(([id, element]) => [id, element.getBoundingClientRect()]))
  const mouse = (type: string, id: string, shift = 0, button = 0) => {
    const { x, y } = points.get(id)!
    return all[id]!.dispatchEvent(
      new MouseEvent(type, {
        bubbles: true,
        cancelable: true,
        clientX: x + 20 + shift,
        clientY: y + 20 + shift,
        button,
      }),
    )
  }
  const tap = (id: string) => ['mousedown', 'mouseup', 'click'].forEach(type => mouse(type, id))
  const drag = (from: string, to: string) => [mouse('mousedown', from), mouse('mousemove', to), mouse('mouseup', to)]
  const marked = (name: string) => [...root.querySelectorAll(`.${name}`)].map(({ id }) => id).join('')
  return { all, clock, heard, input, root, mouse, tap, drag, marked }
}

test('a drag begins after five pixels, reads no layout, and drops on a target or goes back', () => {
  const { all, heard, mouse, drag, marked } = offer({ a: 'xy', b: 'y' })
  mouse('mousedown', 'a')
  const measure = vi.spyOn(Element.prototype, 'getBoundingClientRect')
  // The shift counts on both axes: 4 is about 5.7 pixels in a straight line and must not start a
  // drag yet, 5 must.
  mouse('mousemove', 'a', 4)
  expect([all.a!.style.transform, marked('legalmove')]).toEqual(['', 'xy'])
  mouse('mousemove', 'a', 5)
  expect(all.a!.style.transform).toBe('translate(5px, 5px)')
  mouse('mousemove', 'y')
  expect(marked('dragover')).toBe('y')
  expect(measure).not.toHaveBeenCalled()
  measure.mockRestore()
  mouse('mouseup', 'z')
  expect([all.a!.style.transform, marked('legalmove'), marked('dragover')]).toEqual(['', '', ''])
  drag('a', 'y')
  expect(heard).toEqual(['a back', 'a>y'])
})

// In the third row `x` becomes a goal with `a`, is struck out with `b`, and stays out with `c`
// because `markGoals` remembers it as shared. Only `y` is left, for `a`.
test.each<[string, Record<string, string>, MoveParams, string, string[]]>([
  ['two taps', { a: 'xy', b: 'xy' }, {}, 'ay', ['a>y']],
  ['another element is taken instead', { a: 'xy', b: 'xy' }, {}, 'abx', ['a back', 'b>x']],
  ['a target that one element can reach', { a: 'xy', b: 'x', c: 'x' }, {}, 'xy', ['a>y']],
  ['a fast move', { a: 'x', b: 'xy' }, { fastmove: true }, 'a', ['a>x']],
  ['a lone element is picked already', { a: 'xy' }, {}, 'y', ['a>y']],
])('%s', (_name, moves, params, taps, expected) => {
  const { heard, tap } = offer(moves, params)
  for (const id of taps) tap(id)
  expect(heard).toEqual(expected)
})

test('an element with several places of one target goes there by a tap, or dropped beside it, and can be put back', () => {
  const { all, heard, tap, drag } = offer({ a: 'xx', b: 'xx' }, { type: 'card', fastmove: true })
  Object.assign(all.x!, { surroundings: all.y })
  drag('a', 'z')
  drag('a', 'y')
  tap('b')
  expect(heard).toEqual(['a back', 'a>x', 'b>x'])
})

test.each<[string, Record<string, string>, MoveParams, string, string]>([
  ['a goal', { a: 'x', b: 'y' }, {}, 'x', 'a>x'],
  ['an element', { a: 'x', b: 'y' }, { fastmove: true }, 'a', 'a>x'],
  ['the second of two places', { a: 'xy', b: 'xy' }, {}, 'ay', 'a>y'],
])('the other half of a double press on %s plays nothing of the next move, and later presses do', async (...row) => {
  const [_name, moves, params, taps, played] = row
  const { all, heard, input, tap } = offer(moves, params)
  for (const id of taps) tap(id)
  const last = taps.at(-1)!
  input.initMove()
  input.makeDraggable(all.b!, [all.z!])
  // Without the guard the extra tap would play: after `x` or `y` that target is the only goal of
  // `c`, and after `a` that element has one place, `z`, with `fastmove` on.
  input.makeDraggable(last === 'a' ? all.a! : all.c!, [last === 'a' ? all.z! : all[last]!])
  input.startMove({ fastmove: true })
  tap(last)
  expect(heard).toEqual([played])
})

// `pressGoal` wants everything touched since the last move to be the goal's own element or the
// pressed place, so `c` blocks `x` both times. In `bxax` the press on `a` takes it up, and the
// last `x` places it.
test.each<[string, Record<string, string>, string, string[]]>([
  ['one that cannot move', { a: 'x', b: 'yz' }, 'cxx', []],
  ['one that cannot go there', { a: 'x', b: 'yz' }, 'bxx', ['b back']],
  ['the one that can', { a: 'x', b: 'yz' }, 'bxax', ['b back', 'a>x']],
])('a target moves nothing by itself for whoever has turned to %s', (_, moves, taps, expected) => {
  const { heard, input, root, tap } = offer(moves)
  root.mydraggable = input
  for (const id of taps) tap(id)
  expect(heard).toEqual(expected)
})

test('what was pressed before the move was offered counts for it', () => {
  for (const [early, expected] of [
    ['c', []],
    ['a', ['a>x']],
    ['x', ['a>x']],
  ] as const) {
    const { all, heard, input, root, tap } = offer({ a: 'x', b: 'yz' })
    root.mydraggable = input
    // Ends the move but does not empty `touched`; only a move that is made does. So an early press
    // on `c` still blocks `x` later, while an empty place is not noted when the input is inactive.
    input.clear()
    tap(early)
    input.makeDraggable(all.a!, [all.x!])
    input.makeDraggable(all.b!, [all.y!, all.z!])
    input.startMove({})
    tap('x')
    expect(heard).toEqual(expected)
    // Each row needs its own end: `afterEach` sees only the last scope, and an earlier table would
    // stay on the page.
    scope.end()
  }
})

test('after a double press where the piece has gone, the piece can only be taken up', () => {
  const { all, heard, input, tap } = offer({ a: 'x', b: 'xy' }, { fastmove: true })
  tap('a')
  all.a!.myParent = all.x!
  // With `y` as its one place, `fastmove` would play `a` at the tap, so the unchanged list shows
  // that it was held back. With `yz` the tap takes `a` up and `z` gets it.
  for (const [targets, expected] of [
    ['y', ['a>x']],
    ['yz', ['a>x', 'a>z']],
  ] as const) {
    input.initMove()
    input.makeDraggable(
      all.a!,
      [...targets].map(id => all[id]!),
    )
    input.makeDraggable(all.b!, [all.y!, all.z!])
    input.startMove({ fastmove: true })
    tap('a')
    tap('z')
    expect(heard).toEqual(expected)
  }
})

test.each([
  ['wheel', 1],
  ['menu', 2],
  ['way back', 3],
  ['way forward', 4],
])('the button for the %s plays nothing', (_, button) => {
  const { heard, mouse } = offer({ a: 'x', b: 'x' }, { fastmove: true })
  // `a` has one place and `fastmove` is on, so a main-button press would play at once. Both events
  // must also come back true: the browser keeps its own use of the button.
  expect([mouse('mousedown', 'a', 0, button), mouse('mouseup', 'a', 0, button), heard]).toEqual([true, true, []])
})

test('a press that rolls a little, or ends on its own cell, is a tap', () => {
  const { all, heard, mouse, tap } = offer({ a: 'xy', b: 'xy' })
  mouse('mousedown', 'a')
  mouse('mousemove', 'a', 6)
  // Six pixels have begun a drag, so `a back` is heard, yet `a` stays taken up and the next tap on
  // `x` places it.
  mouse('mouseup', 'a', 6)
  tap('x')
  // Makes `c` the cell that `b` lies in: letting go there after a detour over `y` is a tap too.
  all.b!.myParent = all.c!
  mouse('mousedown', 'b')
  mouse('mousemove', 'y')
  mouse('mouseup', 'c')
  tap('y')
  expect(heard).toEqual(['a back', 'a>x', 'b back', 'b>y'])
})

test('an element lands on what is under the pointer, though the table has changed its size', () => {
  const { all, heard, mouse } = offer({ a: 'xy', b: 'xy' })
  mouse('mousedown', 'a')
  mouse('mousemove', 'y')
  all.x!.style.left = '100px'
  all.y!.style.left = '0px'
  // Still aims at the point 120, 120 where `y` first lay. `x` is there now, so it gets the card
  // although the event is sent to `y`.
  mouse('mouseup', 'y')
  expect(heard).toEqual(['a>x'])
})

test('a lone element leaves the rest of the page alive, and once played it neither follows nor comes back', () => {
  const { all, heard, input, mouse, drag, marked } = offer({ a: 'xy' })
  expect([mouse('mousedown', 'z'), mouse('mouseup', 'z'), mouse('click', 'z')]).toEqual([true, true, true])
  expect(marked('legalmove')).toBe('xy')
  drag('a', 'x')
  const { transform } = all.a!.style
  mouse('mousemove', 'z')
  input.clear()
  expect([heard.at(-1), all.a!.style.transform, marked('dragged')]).toEqual(['a>x', transform, ''])
})

test('a refusal, or the end of the move, puts a dragged element back', () => {
  const { all, heard, input, mouse, drag } = offer({ a: 'x', b: 'x' })
  input.canDrop = () => false
  drag('a', 'x')
  mouse('mousedown', 'b')
  mouse('mousemove', 'x')
  input.clear()
  expect([heard, all.a!.style.transform, all.b!.style.transform]).toEqual([['a back', 'b back'], '', ''])
})

test('a card is confirmed by a second press; groups are selected whole when they are small', () => {
  const { all, heard, input, tap, marked } = offer({ a: 'x', b: 'x' }, { type: 'card', fastmove: true })
  setAttr('confirmcardmove', true, 'onstart')
  scope.add(() => setAttr('confirmcardmove', false, 'onstart'))
  for (const id of 'abb') tap(id)
  expect(heard).toEqual(['b>x'])
  input.startMove({ groups: [{ cards: [all.a!, all.b!] }, { cards: [all.c!] }], max: 2 })
  // `a` selects its whole group, as two cards are within `max`; `b` then takes itself out. The
  // first `c` belongs to another group and only clears the selection, the second selects.
  expect([...'abcc'].map(id => [tap(id), marked('marked')][1])).toEqual(['ab', 'a', '', 'c'])
})

test('hints come after the second miss, and by themselves to whoever waits', async () => {
  const { clock, tap } = offer({ a: 'x', b: 'x' }, { bounceInterval: 30 })
  const bounces: string[] = []
  fillSlot('bounce', (element, delay) => bounces.push(`${element.id}${delay}`))
  tap('c')
  expect(bounces).toEqual([])
  await clock.advance(15_000)
  expect(bounces).toEqual(['a0', 'b50'])
  tap('c')
  // One second short of the interval of 30: the count is 4 from the first round and the second
  // miss, and grows only with the last second.
  await clock.advance(29_000)
  expect(bounces).toHaveLength(4)
  await clock.advance(1000)
  expect(bounces).toHaveLength(6)
})

test('an element whose place was laid anew while it was held goes to the new one', () => {
  const { all, mouse } = offer({ a: 'x', b: 'x' })
  const element = all.a!
  const at = (x: number) => `translate3d(${x}px, 0px, 0px)`
  animate.set(element, { x: 10 })
  mouse('mousedown', 'a')
  mouse('mousemove', 'x')
  // Lays the element anew in mid-drag. It must go on following the pointer, and only the failed
  // drop takes it to 30 rather than back to 10.
  animate.set(element, { x: 30 })
  mouse('mousemove', 'z')
  expect(element.style.transform).not.toBe(at(30))
  mouse('mouseup', 'z')
  expect(element.style.transform).toBe(at(30))
})

test('a press on another element of the same holder chooses that one', () => {
  const { all, heard, tap } = offer({ a: 'xy', b: 'xy' })
  // Spreads `x` over all three cards, so the press on `b` also lies within a target of the held
  // `a`, and must still not play `a` there.
  Object.assign(all.x!.style, { top: 0, width: '300px' })
  all.a!.owner = all.b!.owner = { holder: all.x }
  for (const id of 'aby') tap(id)
  expect(heard).toEqual(['a back', 'b>y'])
})

// The last one: a mouse is not listened to for a while after a touch.
test('a second finger that brushes the screen drops nothing', () => {
  const { all, heard } = offer({ a: 'xy', b: 'y' })
  const touch = (type: string, ...ids: string[]) => {
    const touches = ids.flatMap((id, identifier) => {
      if (!id) return []
      const { x, y } = all[id]!.getBoundingClientRect()
      return new Touch({ identifier, target: all.a!, clientX: x + 20, clientY: y + 20 })
    })
    all.a!.dispatchEvent(new TouchEvent(type, { bubbles: true, cancelable: true, touches }))
  }
  touch('touchstart', 'a')
  touch('touchmove', 'x')
  touch('touchstart', 'x', 'c')
  touch('touchend', 'x')
  expect(heard).toEqual([])
  touch('touchmove', 'y')
  // It stays longer than the first one.
  touch('touchend', '', 'x')
  // The first finger is gone from `touches`, so its last known place `y` counts, not `x` under the
  // remaining one.
  expect(heard).toEqual(['a>y'])
})
