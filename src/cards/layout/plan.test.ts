/*
 * Checks the layout rules as plain arithmetic on made-up measures, with no page involved. `hand`,
 * `seat` and `table` fill in a complete set of defaults, so a test names just what differs, and
 * `plan` runs `planLayout` on the result. Tests that hand an earlier plan back as `last` check
 * that a layout comes to rest instead of flipping. The last two tests call the box, clip and audit
 * helpers directly.
 */
import { describe, expect, test } from 'vitest'
import { boxAir, placeMessage, setReserve } from './boxes'
import { findIssues, type Seen, sayIssue, signatureOf } from './findings'
import type { HandMeasures, Measures, SeatMeasures } from './measures'
import { type Plan, planLayout } from './plan'
import { clipped, rectAt } from './rects'

/**
 * The open cards cover the whole box, and `box` and `cards` are the same object.
 */
const hand = (left: number, top: number, width: number, height: number, faces = 13): HandMeasures => {
  const box = rectAt(left, top, width, height)
  return { box, cards: box, faces, closed: 0, plannedHeight: height, shift: 0, modelTop: undefined }
}

const seat = (more: Partial<SeatMeasures> = {}): SeatMeasures => ({
  plate: undefined,
  isInHand: true,
  isBlank: false,
  sitinHeight: 0,
  bid: undefined,
  message: undefined,
  playedZ: undefined,
  lastTrickCards: 1,
  ...more,
})

/**
 * The merge is shallow: a test that passes `seats` with one seat has no others, and the four
 * default seats are gone.
 */
const table = (more: Partial<Measures> = {}): Measures => ({
  panel: { width: 800, height: 700 },
  card: { width: 60, height: 90 },
  deck: 'classic',
  players: 4,
  handCount: 13,
  newLayout: true,
  isBridge: true,
  isDomino: false,
  isStarted: true,
  hasSidePanel: false,
  arrowScale: 1,
  hands: {},
  seats: { bottom: seat(), left: seat(), top: seat(), right: seat() },
  corners: [],
  cornerZone: undefined,
  panelButton: undefined,
  lastTrick: { centreCards: 0, isBackInHands: false },
  controlsTop: undefined,
  banner: undefined,
  ...more,
})

const plan = (more: Partial<Measures>, last?: Plan) => planLayout(table(more), last)

describe('side hands', () => {
  // The bottom hand starts at 600, so the band for the left hand runs from `topEnd` to 600.
  const between = (topEnd: number, height: number) =>
    plan({ hands: { top: hand(100, 0, 600, topEnd), bottom: hand(100, 600, 600, 90), left: hand(8, 0, 80, height) } })
      .sides.left.top

  // 253 is the middle of the band: (106 + 600 - 200) / 2. Two pixels less of top hand and no
  // offset is set. A hand 550 high is put at 46 to end at 596, which is 4 clear of the bottom hand
  // but over the top one.
  test.each([
    [104, 200, undefined],
    [106, 200, 253],
    // Taller than the band: the bottom hand stays clear, the top hand does not.
    [100, 550, 46],
  ])('top hand down to %i, a hand %i high: top %s', (topEnd, height, top) => expect(between(topEnd, height)).toBe(top))

  test('at a table of three they are lifted once the game has started, and stay there', () => {
    const bottom = hand(100, 600, 600, 90)
    // It ends at 300 + 340 = 640, which is 40 past the bottom hand's top. A lift of 44 brings its
    // end to 596.
    const hands = { bottom, left: hand(8, 300, 80, 340) }
    expect(plan({ players: 3, hands, isStarted: false }).sides.left.shift).toBe(0)
    expect(plan({ players: 3, hands }).sides.left.shift).toBe(-44)
    // The same hand measured after the lift: 256 already contains the -44. If the plan took 256
    // for the unlifted place, it would see a clear hand and drop it again.
    const lifted = { ...hand(8, 256, 80, 340), shift: -44 }
    expect(plan({ players: 3, hands: { bottom, left: lifted } }).sides.left.shift).toBe(-44)
    expect(plan({ players: 3, hands, isDomino: true }).sides.left.shift).toBe(0)
  })
})

describe('the trick box', () => {
  test('is narrower and taller on a narrow bridge table', () => {
    expect(plan({}).trick.rect).toMatchObject({ width: 156, height: 200 })
    expect(plan({ panel: { width: 400, height: 700 } }).trick.rect).toMatchObject({ width: 120, height: 250 })
  })

  test('keeps its least width between two hands, and the earlier card lies under the later', () => {
    // The hands leave 10px, from 420 to 430. The box keeps 114 and is centred on that gap, at 425,
    // hence a shift of 25 from the panel's middle at 400.
    const { trick } = plan({
      hands: { left: hand(0, 200, 420, 200), right: hand(430, 200, 370, 200) },
      seats: { left: seat({ playedZ: 20 }), right: seat({ playedZ: 10 }) },
    })
    expect(trick).toMatchObject({ rect: { width: 114 }, shift: 25, isTight: true, covered: 'right' })
  })

  // The box is 156 wide and centred on 400, so it starts at 322. A hand that ends at 318 leaves
  // 4px and the box stays; with 3px left it moves.
  test.each([
    [318, 0],
    [319, 3],
  ])('beside a hand %i wide it moves by %i', (width, shift) =>
    expect(plan({ hands: { left: hand(0, 200, width, 200) } }).trick.shift).toBe(shift),
  )
})

// A left edge of 31 or 140 gives a corner of 28 or 137, three less. At 30 the corner is given up
// and the strip under the hand decides, in a panel 700 high: a hand that ends at 670 leaves 30px
// for a box 26 high, one that ends at 660 leaves 40px for 36, and one that ends at 690 leaves too
// little.
test.each([
  [hand(31, 600, 700, 90), {}, 'corner 28'],
  [hand(30, 600, 700, 90), {}, 'hidden'],
  [hand(30, 580, 700, 90), {}, 'under 88x26'],
  [hand(140, 570, 700, 90), {}, 'corner 137'],
  [hand(30, 570, 700, 90), {}, 'under 120x36'],
  [hand(30, 580, 700, 90), { lastTrick: { centreCards: 0, isBackInHands: true } }, 'hidden (cards are in hands)'],
  [hand(200, 600, 400, 90), { hasSidePanel: true }, 'side panel'],
])('the last trick finds its place: %#', (bottom, more, mode) =>
  expect(plan({ hands: { bottom }, ...more }).lastTrick.mode).toBe(mode),
)

test('an arrow keeps to a gap that a new one would not take', () => {
  const withGap = (gap: number) =>
    table({ seats: { bottom: seat({ playedZ: 0 }) }, hands: { bottom: hand(100, 445 + gap, 600, 90) } })
  // The gap of 43 is planned twice, and the sole difference is `wide` as the earlier plan: that is
  // what keeps the arrow in place.
  const wide = planLayout(withGap(54), undefined)
  expect(wide.arrows.bottom?.mode).toBe('gap')
  expect(planLayout(withGap(43), wide).arrows.bottom?.mode).toBe('gap')
  expect(planLayout(withGap(43), undefined).arrows.bottom?.mode).toBe('edge')
})

test('only what stands beside the top hand narrows its fan', () => {
  // The top hand spans 40 to 130. A corner item at 8 reaches down to 68 and so stands beside it;
  // at 500 it does not. Its right edge at 100, plus 4px of air, leaves 296 on either side of the
  // middle: 592.
  const fan = (top: number) =>
    plan({
      cornerZone: { w: 60, h: 60 },
      hands: { top: hand(100, 40, 600, 90) },
      corners: [{ side: 'left', rect: rectAt(8, top, 92, 60) }],
    }).fan
  expect([fan(8), fan(500)]).toEqual([
    { width: 680, top: 592 },
    { width: 680, top: 672 },
  ])
})

test('the compass and the top hand come to rest beside each other', () => {
  let last: Plan | undefined
  // Each round builds the page that the previous plan would have left: the top hand as wide as its
  // fan, the corner item as large as its room.
  const rooms = Array.from({ length: 6 }, () => {
    const [side, width] = [last?.cornerRoom ?? 90, last?.fan.top || 640]
    last = plan(
      {
        card: { width: 66, height: 90 },
        cornerZone: { w: 60, h: 60 },
        hands: { top: hand(400 - width / 2, 40, width, 90) },
        corners: [{ side: 'right', rect: rectAt(792 - side, 8, side, side) }],
      },
      last,
    )
    return `${last.cornerRoom} ${last.fan.top}`
  })
  // Two rounds may still move. After that a layout that swings between two states would put two
  // entries into the set.
  expect(new Set(rooms.slice(2)).size).toBe(1)
})

test('the centred buttons stay above the hand when their text would cover cards', () => {
  const buttons = (controlsTop: number) =>
    plan({
      hands: { top: hand(100, 40, 600, 300), bottom: hand(100, 600, 600, 90) },
      banner: rectAt(300, 0, 200, 60),
      controlsTop,
    }).buttons
  // Both results end 6px above something: the controls at 500, or the bottom hand at 600. With
  // controls at 380, a text 60 high would start at 320 and run into the top hand, which ends at
  // 340.
  expect([buttons(500), buttons(380)]).toEqual([
    { bottom: 494, hidesBanner: false },
    { bottom: 594, hidesBanner: true },
  ])
})

test('reserves, air, messages and clips', () => {
  // The answers match rounding up to a multiple of 4, so small changes in what is wanted often
  // leave the reserve alone.
  expect([77, 75, 81, 0].map(wanted => setReserve(80, wanted))).toEqual([80, 76, 84, 0])
  const card = { width: 70, height: 100 }
  expect([650, 900].map(width => boxAir({ card, panel: { width, height: 800 } }))).toEqual([0, 8])
  const size = { width: 100, height: 20 }
  // Centred on the plate the message would start at 30 - 50 = -20, so it is held at 2. Its height
  // is centred: 120 - 10 = 110.
  expect(placeMessage('left', rectAt(0, 100, 60, 40), size, { width: 400, height: 400 })).toEqual({ x: 2, y: 110 })
  expect(clipped(rectAt(10, 0, 60, 90), 'inset(0px 30px 0px 0px round 0px 5px)')).toEqual(rectAt(10, 0, 30, 90))
})

test('the audit names what overlaps, is cut off or squeezed', () => {
  const seen: Seen = {
    ...table(),
    own: 'bottom',
    trickBox: rectAt(322, 250, 156, 200),
    holders: { top: { box: rectAt(0, 0, 0, 0), plateHeight: 0, nickSize: 9 } },
    groups: new Map([
      ['hand_bottom', [300, 320, 340].map(left => rectAt(left, 620, 60, 90))],
      ['nick_bottom', [rectAt(300, 600, 80, 32)]],
      ['bidbox', [rectAt(300, 430, 200, 200)]],
    ]),
  }
  // The cards end at 710 in a panel 700 high, and the bid box reaches 10px into them. They lie
  // 20px apart at a width of 60, hence 33%. The order of the findings is part of the check.
  expect(findIssues(seen).map(sayIssue)).toEqual([
    'hand_bottomxedge 10px',
    'hand_bottomxbidbox 10px',
    'hand_bottom squeezed to 33% (700px free)',
    'nick_topxtiny 9px',
  ])
  // An overlap that wobbles by a pixel may keep its signature, while a larger change gives a new
  // one.
  const [twelve, thirteen, fourteen] = [12, 13, 14].map(px =>
    signatureOf('bridge', seen.panel, [{ a: 'a', b: 'b', px }]),
  )
  expect([twelve === thirteen, twelve === fourteen]).toEqual([true, false])
})
