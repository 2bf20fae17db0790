/*
 * Checks card movement by where the browser really draws the cards, not by what was asked for.
 * Each test gets a fresh table and an empty `reports`, which collects the texts sent to the
 * `bugReport` slot, so a test can demand silence or an exact complaint. Most tests drive the
 * shared `animate`; the last builds its own Flights with a hand-driven clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { fillSlot } from '../../base/slots'
import type { CardElement, CardPosition } from './card-move'
import { animate } from './cards'
import { Flights } from './flights'

const reports: string[] = []
let table: HTMLElement

beforeEach(() => {
  reports.length = 0
  fillSlot('bugReport', text => reports.push(text))
  table = document.createElement('div')
  table.style.cssText = 'position: relative; width: 600px; height: 300px'
  document.body.append(table)
})
// The cards are children of the table and leave the page with it.
afterEach(() => table.remove())

function card(str: string): CardElement {
  const made = document.createElement('div') as CardElement
  made.str = str
  made.className = 'solid_card'
  // At left 0 and top 0, the measured place equals the card's translation alone.
  made.style.cssText = 'position: absolute; left: 0; top: 0; width: 40px; height: 60px'
  table.append(made)
  return made
}

/**
 * Measured from the table's corner, so the place of the table on the page does not matter;
 * rounding absorbs fractions of a pixel.
 */
const placeOf = (element: Element) => {
  const { left, top } = element.getBoundingClientRect()
  const home = table.getBoundingClientRect()
  return [Math.round(left - home.left), Math.round(top - home.top)]
}
/** On a busy machine the queue's own clock may end a flight before the platform does. */
const arrived = (element: Element) => Promise.allSettled(element.getAnimations().map(({ finished }) => finished))

test('a card flies to its place, comes back from hiding, and is not moved twice', async () => {
  const ace = card('sa')
  animate.card(ace, { left: 100, top: 20, notransition: true })
  expect(placeOf(ace)).toEqual([100, 20])
  expect(ace.getAnimations()).toHaveLength(0)

  animate.card(ace, { left: 400, top: 20, scale: 1, rotate: 0 })
  // The same target again must not start a second flight, hence one animation below.
  animate.card(ace, { left: 400, top: 20, scale: 1, rotate: 0 })
  expect(ace.getAnimations()).toHaveLength(1)
  // The flight has to start from where the card stood, at 100px.
  expect((ace.getAnimations()[0]!.effect as KeyframeEffect).getKeyframes()[0]?.transform).toContain('100px')
  await arrived(ace)
  expect(placeOf(ace)).toEqual([400, 20])

  animate.card(ace, { left: 400, top: 20, hide: true })
  await vi.waitFor(() => expect(getComputedStyle(ace).visibility).toBe('hidden'))
  // Without `hide` the card must be visible at once, so this is checked without waiting.
  animate.card(ace, { left: 400, top: 20 })
  expect(getComputedStyle(ace).visibility).toBe('visible')
  expect(reports).toEqual([])
})

test('cards of one move travel together on the chain of their table', async () => {
  const game = {}
  const cards = ['sa', 'sk', 'sq'].map(card)
  for (const [index, each] of cards.entries()) {
    animate.card(each, { left: index * 50, top: 0, notransition: true })
    // The first two cards share move 5 and the third has move 6; the common `game` puts them on
    // one chain.
    Object.assign(each, { owner: { game }, moving: index < 2 ? 5 : 6 })
    animate.card(each, { left: 300, top: 100 })
  }
  expect(animate.busy(game)).toBe(true)
  await Promise.resolve()
  // The cards of move 5 are under way while that of move 6 still waits for its turn.
  expect(cards.map(each => each.getAnimations().length)).toEqual([1, 1, 0])
  await animate.idle(game)
  expect(cards.map(placeOf)).toEqual([0, 1, 2].map(() => [300, 100]))
})

test('a virtual place only starts the next way; an impossible one is refused and told', () => {
  const king = card('sk')
  // The card is still drawn at 0,0; just `lastTransform` remembers 50,50 as the start of the next
  // flight.
  animate.card(king, { left: 50, top: 50, mode: 'virtual' })
  expect(placeOf(king)).toEqual([0, 0])
  expect(king.lastTransform).toEqual({ transform: 'translate3d( 50px, 50px, 0 )' })
  expect(animate.card(king, { left: 0, top: Number.NaN })).toBe('error')
  // A missing `left` is refused just as NaN is, and each refusal makes its own report.
  expect(animate.card(king, { top: 50 } as CardPosition)).toBe('error')
  expect(reports).toEqual([expect.stringContaining('BadAnimate'), expect.stringContaining('BadAnimate')])
})

test('a card that is placed while it bounces is no fault', () => {
  const queen = card('hq')
  // Equal keyframes over a minute hold the offset still, and "add" lays it over the card's own
  // place: 10 + 9 gives 19.
  queen.animate({ transform: ['translateY(9px)', 'translateY(9px)'] }, { duration: 60_000, composite: 'add' })
  animate.card(queen, { left: 90, top: 10, notransition: true })
  expect([placeOf(queen), reports]).toEqual([[90, 19], []])
})

test('a card that does not stand where it was put is told once', () => {
  const cards = ['ha', 'hk'].map(card)
  for (const each of cards) {
    // Somebody else's rule wins over the card's own style.
    const foreign = new CSSStyleSheet()
    // An important rule beats the inline style, so the card is measured at 7,0 instead of 90,10.
    foreign.replaceSync('.solid_card { transform: translateX(7px) !important }')
    document.adoptedStyleSheets = [foreign]
    animate.card(each, { left: 90, top: 10, notransition: true })
    // With the rule gone the card's own style shows, which proves that it was set correctly.
    document.adoptedStyleSheets = []
    expect(placeOf(each)).toEqual([90, 10])
  }
  // Both cards were displaced, yet there is one report, for the first.
  expect(reports).toEqual([expect.stringMatching(/set didn't stick on ha: want 90,10 got 7,0/)])
})

test('for somebody who wants no motion, frames are counted no longer than a card takes', async () => {
  // Stands for the function that ends the frame count; calls to it are what the test counts.
  const stop = vi.fn(() => 0)
  const clock = new ManualClock()
  const flights = new Flights({ clock, prefersStillness: () => true, countFrames: () => stop, emergency() {} })
  // Not awaited, because time stands still until the clock is advanced by the flight's 200 ms.
  void flights.fly(card('sa'), { from: {}, to: {}, duration: 200 })
  await clock.advance(200)
  expect(stop).toHaveBeenCalledOnce()
})
