/*
 * Runs real holders on a fake table in a browser page and checks what can be seen: boxes,
 * visibility, styles and hand texts. Each test calls `open` first, which replaces the shared table
 * and clock; the helpers then add holders to that table's play area. Cards are given as hand
 * texts, `settled` waits until the table has come to rest, and time passes for the holders by
 * advancing the manual clock. After each test the table's scope ends and the global choices are
 * put back.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { ManualClock } from '../../base/clock'
import { fillSlot } from '../../base/slots'
import { animate } from '../../runtime/animation/animate'
import { hands } from '../../runtime/input/hands'
import { setAttr } from '../../runtime/settings'
import { setDefaultDeck } from '../deck/choice'
import type { CardHost } from '../deck/host'
import { type FakeTable, fakeTable, settled } from '../deck/table.fixture'
import { Cardholder, type HolderOptions } from './cardholder'

/**
 * Both are undefined until `open` has run, so no holder can be made before it.
 */
let table: FakeTable
let clock: ManualClock

// The deck and the setting are not tied to a table. Left changed, they would alter card shapes and
// sort order in the tests that follow.
afterEach(() => {
  setDefaultDeck('card', 'simplecolor')
  setAttr('trumpleft', false)
  table.scope.end()
})

/**
 * The given fields are spread last, so a test can override the defaults, the clock among them.
 */
function open(given: Partial<CardHost> = {}) {
  clock = new ManualClock()
  table = fakeTable({ clock, ...given })
}

/**
 * The style is appended to `cssText`, so that inline styles which the constructor has set survive.
 * A `scale` in the options wins over the 1 given here.
 */
function holderAt(id: string | number, style: string, options: HolderOptions = {}): Cardholder {
  const made = new Cardholder(table, id, { scale: 1, ...options })
  made.holder.style.cssText += `position:absolute;${style}`
  table.playArea.append(made.holder)
  return made
}

/**
 * Seat 0 is the central hand at the bottom, seat 1 a side hand at the left. Calling `onlayout` is
 * what makes `isSide` true for seat 1; without it the orientation stays undefined.
 */
function hand(seat: 0 | 1): Cardholder {
  const style = seat ? 'left:0;top:100px' : 'left:0;right:0;bottom:0'
  const made = holderAt(seat, style, { plno: seat, sort: 'always', suitsplit: true, resizeIfSide: true })
  made.onlayout(seat ? 'left' : 'bottom', seat ? 'side' : 'central')
  return made
}

/** The codes of the cards that are seen, from left to right. */
const seen = () =>
  [...table.pack!.allSet]
    .filter(card => card.checkVisibility({ visibilityProperty: true, opacityProperty: true }))
    .sort((a, b) => a.getBoundingClientRect().left - b.getBoundingClientRect().left)
    .map(card => card.str)
    .join(' ')

// The second `setStr` names the same five cards: none is taken in and none dropped, so it gives
// undefined instead of 5. With trump d the order changes only once `trumpleft` is on, when d9
// moves from third place to the front.
it('lays a hand out sorted inside its element, and knows the box of its cards', async () => {
  open({ trump: 'd' })
  const mine = hand(0)
  expect([mine.setStr('c2ad9hkst'), mine.setStr('c2ad9hkst')]).toEqual([5, undefined])
  expect(mine.cardsRect()).toBeUndefined()
  await settled(table)
  expect(seen()).toBe('st hk d9 ca c2')
  expect(mine.cardsRect()!.right).toBeCloseTo(mine.find('c2')!.getBoundingClientRect().right, 0)
  expect([mine.placedStale, mine.sizeStale]).toEqual([false, false])

  setAttr('trumpleft', true)
  Bus.fire('optionchanged', { name: 'trumpleft' })
  await settled(table)
  expect(seen()).toBe('d9 ca c2 st hk')
})

// An empty text on an empty holder gives false. Then "sakq?12" means three open cards beside a
// pack of twelve, while "12" alone means twelve closed cards: the badge goes, and the picture
// stops at #10 though the count is 12. The card h2 is not listed, so removing it lowers the closed
// count to 11.
it('turns a hand face down and back, and hides the cards that have left', async () => {
  open()
  const other = hand(1)
  expect(other.setStr('')).toBe(false)
  other.setStr('sakq?12')
  await settled(table)
  expect(other.holder.textContent).toBe('12')
  other.setStr('12')
  await vi.waitUntil(() => seen() === '')
  expect([other.str, other.holder.style.backgroundImage]).toEqual(['12', 'url("/svg/cardback/v.svg#10")'])
  expect(other.holder.querySelector('.cardholder_count')!.checkVisibility()).toBe(false)
  other.remove(table.pack!.getCard('h2'))
  expect(other.count).toBe(11)
  other.setStr('sa')
  await settled(table)
  expect([seen(), other.holder.style.backgroundImage]).toEqual(['sa', ''])
})

// The other hand asks for sa and h2 but gets only h2, since sa lies visible in the viewer's own
// hand. The trick's id "0move" is not all digits, so it is no hand and may take sk.
it("gives a card to the trick, but none of the viewer's to another hand", async () => {
  open()
  const [mine, other] = [hand(0), hand(1)]
  const trick = holderAt('0move', 'left:400px;top:300px', { capacity: 1 })
  mine.setStr('sak')
  await settled(table)
  other.setStr('sah2')
  trick.setStr('sk')
  await settled(table)
  expect([mine.str, other.str, trick.str]).toEqual(['sa', 'h2', 'sk'])
  expect(trick.find('sk')!.getBoundingClientRect().left).toBeCloseTo(trick.holder.getBoundingClientRect().left, 0)
  other.placeToCenter(trick.cards, { remove: true, move: true })
  await settled(table)
  expect([trick.count, seen()]).toEqual([0, 'h2 sa'])
})

// The 0 in "sa0q" is an empty spot, giving sa, a gap and sq. Place 0 is taken, so the first try
// gives 0; the second moves sq into the gap and leaves its old place empty. The drop fills that
// place and reaches the limit of three. Removing sa leaves a gap because cards follow it, but once
// no card is left the gaps go too, and the count is 0.
it('keeps empty spots, fills them with drops, and takes no more than it can show', () => {
  open()
  const line = holderAt('0_1', 'width:400px', { keepSpot: true, maxVisible: 3 })
  const card = (code: string) => table.pack!.getCard(code)!
  line.setStr('sa0q')
  expect([line.appendone(card('sq'), { pos: 0 }), line.appendone(card('sq'), { pos: 1 })]).toEqual([0, 1])
  expect([line.str, line.holder.canDrop()]).toEqual(['sasq-', true])
  line.holder.onDrop(card('H2'))
  expect([line.str, line.holder.canDrop()]).toEqual(['sasqh2', false])
  line.remove(card('sa'))
  expect(line.str).toBe('-sqh2')
  for (const code of ['h2', 'sq']) line.remove(card(code))
  expect(line.count).toBe(0)
})

// After `moveTo` the cards are laid out on the other hand. Only `clear` forgets that target, so
// without it the next cards would still go there.
it('moves its cards onto another hand, and is at home again for the next ones', async () => {
  open()
  const left = hand(1)
  left.setStr('10')
  const talon = holderAt('talon', 'left:400px;top:200px', { capacity: 3, prefix: 'talon_', align: 'l' })
  const edge = async (cards: string, goal?: Cardholder) => {
    talon.setStr(cards)
    if (goal) talon.moveTo(goal)
    await settled(table)
    return talon.cards[0]!.getBoundingClientRect().left
  }
  left.holder.dataset.position = 'left'
  expect(await edge('sak', left)).toBeCloseTo(left.getRect().left, 0)
  talon.clear()
  expect(await edge('hak')).toBeCloseTo(talon.holder.getBoundingClientRect().left, 0)
})

// The second spot differs from the first by less than a pixel and counts as no change. The shift
// of -20 is taken from top 120, which gives 100; without the spot the shift itself becomes the
// top.
it('stands on its spot, follows a shift from there, and keeps the shift without the spot', () => {
  open()
  const left = hand(1)
  const { style } = left.holder
  expect([left.setSpot({ left: 8.2, top: 120 }), left.setSpot({ left: 8, top: 119.7 })]).toEqual([true, false])
  left.setSideShift(-20)
  expect([style.left, style.top, left.spot?.top]).toEqual(['8px', '100px', 100])
  left.setSpot(undefined)
  expect([style.left, style.top]).toEqual(['', '-20px'])
})

// The dots part the suits, from spades to clubs. The lowest card of each ends its group, so sq,
// h9, d5 and c2 are the four that no other card covers.
it('shows the large pip only on the cards that nothing covers', async () => {
  open()
  const mine = hand(0)
  mine.setStr('akq.jt9.8765.432')
  await settled(table)
  expect(mine.cards.flatMap(card => (card.matches('.uncovered') ? card.str : [])).sort()).toEqual([
    'c2',
    'd5',
    'h9',
    'sq',
  ])
})

// The last height is read without waiting for the table to settle: `setStr` itself has to size a
// collapsed hand.
it('collapses an emptied hand after two seconds, and sizes it at once when cards come', async () => {
  open()
  const other = hand(1)
  other.setStr('sak')
  await settled(table)
  for (const card of other.cards) other.remove(card)
  await settled(table)
  expect(other.holder.offsetHeight).toBeGreaterThan(0)
  await clock.advance(2000)
  expect(other.holder.offsetHeight).toBe(0)
  other.setStr('hak')
  expect(other.holder.offsetHeight).toBeGreaterThan(0)
})

it('redraws and resizes the cards of an open table for another deck', async () => {
  open()
  const mine = hand(0)
  mine.setStr('st')
  await settled(table)
  const ten = mine.find('st')!
  setDefaultDeck('card', '/atlas')
  expect(ten.style.backgroundImage).toContain('atlas.svg#s1')
  setDefaultDeck('card', 'backcolor')
  await settled(table)
  expect([ten.textContent, ten.style.backgroundImage]).toEqual(['10', ''])
  expect(ten.offsetWidth / ten.offsetHeight).toBeCloseTo(0.8, 1)
})

// The checks wait on the manual clock, so it is advanced by hand, and each step is followed by a
// settle for any placing it sets off.
it('finds a held card that has vanished, and shows it again', async () => {
  open()
  const mine = hand(0)
  mine.setStr('sa')
  await settled(table)
  await clock.advance(1000)
  await settled(table)
  animate.off(mine.cards)
  await clock.advance(3000)
  await settled(table)
  await clock.advance(3000)
  await settled(table)
  expect(seen()).toBe('sa')
})

// The text ".5.23" leaves suit 0 empty and gives tiles 15, 22 and 23. Each box must be wider than
// high and start no higher than the one before it ends, with half a pixel allowed for rounding.
it('lays the open tiles of a side seat one under another', async () => {
  open({ isdomino: true, isbridge: false, iscards: false, suits: '0123456789ABCDEFGHIJ', handCount: 15 })
  const other = hand(1)
  other.holder.style.minHeight = '300px'
  other.setStr('.5.23')
  await settled(table)
  const boxes = other.cards.map(tile => tile.getBoundingClientRect())
  expect(other.str).toBe('152223')
  expect(boxes.every((box, at) => box.width > box.height && box.top >= (boxes[at - 1]?.bottom ?? 0) - 0.5)).toBe(true)
})

/**
 * The result of `hands()` is dropped: it is called for its effect, ahead of the focus and the
 * input event. The event bubbles so that listeners above the field hear it too.
 */
function beginToType(): HTMLElement {
  const input = table.playArea.appendChild(document.createElement('input'))
  hands()
  input.focus()
  input.dispatchEvent(new InputEvent('input', { bubbles: true }))
  return input
}

// At 450 pixels while typing, the cards keep their first height and the skip is noted. At 600 they
// are solved anew, although the field still has the focus.
it('keeps the card size while the screen keyboard is up', () => {
  open()
  const { pack } = hand(0)
  const height = pack.unifiedHeight
  pack.onresize({ contentRect: { width: 1000, height: 150 } })
  beginToType()
  pack.onresize({ contentRect: { width: 1000, height: 450 } })
  expect([pack.unifiedHeight, pack.keyboardSkip]).toEqual([height, true])
  pack.onresize({ contentRect: { width: 1000, height: 600 } })
  expect(pack.unifiedHeight).toBeLessThan(height)
})

// Here the play area itself is made lower, and `onresize` gets no measured box. The new height is
// put off while the field has the focus and is solved within 500 ms of its loss.
it('solves after typing for a window that was made lower meanwhile', async () => {
  open()
  const { pack } = hand(0)
  const height = pack.unifiedHeight
  const input = beginToType()
  table.playArea.style.height = '450px'
  pack.onresize()
  expect(pack.unifiedHeight).toBe(height)
  input.blur()
  await clock.advance(500)
  expect(pack.unifiedHeight).toBeLessThan(height)
})

// All three animations share one chain, so the card's flight to opacity 1 is still waiting when
// `clear` frees the card. Its late end must not leave the card on show.
it('hides a freed card that a waiting flight shows again', async () => {
  open()
  const mine = hand(0)
  mine.setStr('sa')
  await settled(table)
  const [card] = mine.cards
  const chain = {}
  void animate.hide(card!, { chain, duration: 0 })
  void animate.to(mine.holder, { x: 0, y: 0, chain, duration: 600 })
  const flight = animate.to(card!, { x: 10, y: 10, opacity: 1, chain })
  mine.clear()
  await flight
  await expect.poll(seen).toBe('')
})

// The loop breaks both hands twice. The side hand gets its 150px back each time, yet the reports
// hold one entry per kind, the central one with the first width, 312.
it('gives a side hand its lost width limit back, and reports each kind of broken size once', async () => {
  open()
  const reports: string[] = []
  fillSlot('bugReport', text => void reports.push(text))
  const [mine, side] = [hand(0), hand(1)]
  mine.setStr('c2ad9')
  side.setStr('sakqh2')
  await settled(table)
  side.pack.sideRoom = 150
  for (const width of [312, 280]) {
    mine.holder.style.maxWidth = `${width}px`
    side.holder.style.maxWidth = ''
    for (const holder of [mine, side]) holder.checkInvariants()
    expect(side.holder.style.maxWidth).toBe('150px')
  }
  expect(reports).toEqual([
    'cardholder invariant: 0 inline max-width 312px on central hand',
    expect.stringContaining('1 side hand without width limit while sideRoom=150'),
  ])
})

// The hand stands at 100, so the slide to 140 starts 40 pixels above its new place. From 140 to
// 400 the way is 260 pixels, and no animation starts. Running slides are finished first, so that
// only a new one is counted.
it('slides a closed side hand to its new place, unless the way is long', () => {
  open({ hooks: { smoothSide: true } })
  const side = hand(1)
  side.setStr('12')
  const slideTo = (top: number) => {
    for (const slide of side.holder.getAnimations()) slide.finish()
    side.setSideTop(top)
    return side.holder.getAnimations().map(({ effect }) => (effect as KeyframeEffect).getKeyframes()[0]!.transform)
  }
  expect([slideTo(140), slideTo(400)]).toEqual([['translateY(-40px)'], []])
})
