/*
 * Tests the pure calculations behind a hand: poker combinations, card places, wanted sizes, and
 * the model that measured hands are compared with. No page is needed, since the queries are plain
 * objects. Each group has a base query or builder, and a case overrides just the fields it is
 * about, so a change to a base value shifts the expected numbers of many cases.
 */
import { describe, expect, it } from 'vitest'
import { handCodes, readCode } from '../deck/code'
import { type BodyQuery, calcCardBody } from './card-body'
import { placeLines } from './card-spots'
import { compare, type Measured, type MeasuredHand, model, worthReporting } from './hand-model'
import { Poker, pokerComb } from './poker-comb'
import { withEdges } from './rects'
import { handBounds, type SizeQuery, sizeWanted } from './size-rules'

const valuesOf = (hand: string) => handCodes(hand, 'card').map(code => readCode(code!, 'card')!)

// The ace counts low in 5432a but does not link king and two, so qka23 is only a high card. Three
// hearts in a row are neither a flush nor a straight, which take five cards.
it.each([
  ['h5432a', Poker.FS],
  ['hakqjt', Poker.ROYAL],
  ['s7h7d7c7sk', Poker.FOUR],
  ['s7kh7kd7', Poker.FULL],
  ['hakq92', Poker.FLUSH],
  ['hakq', Poker.HIGH],
  ['hqkas23', Poker.HIGH],
  ['h98s765', Poker.STRAIGHT],
  ['s7h7d7', Poker.SET],
  ['s7kh7k', Poker.TWOPAIRS],
  ['cks7d7', Poker.PAIR],
])('finds the poker combination of %s', (hand, comb) => expect(pokerComb(valuesOf(hand))).toBe(comb))

describe('the places of cards', () => {
  const card = { width: 60, height: 80 }
  const line: BodyQuery = {
    ...{ card, box: card, element: { width: 600, height: 80 }, parentHeight: 700, gap: 9, lineHeight: 80 },
    ...{ count: 13, countSuits: 4, maxInSuit: 4, countLines: 1, rows: false, column: false, side: false },
    ...{ isHand: true, deck: 'simplecolor', iscards: true, isbridge: true, isdomino: false, maxPlayers: 4 },
    ...{ newLayout: true, pointerFine: true, hasSideRoom: false, options: {} },
    align: 'c',
    position: 'bottom',
  }
  // Runs both steps as one: the body gives the distances between cards, and the lines turn them
  // into a spot for each card, in the order of the hand.
  const place = (hand: string, change: Partial<BodyQuery>, rowSuits?: number[]) => {
    const query = { ...line, ...change }
    const suits = valuesOf(hand).map(({ suit }) => suit)
    return placeLines(query, calcCardBody(query), suits, rowSuits)
  }
  const HAND = 'akq2.t98.k42.a32'

  // The last card starts at 600 - 60 = 540 either way. Even steps are 540 / 12 = 45. For a mouse
  // the nine steps inside suits are 37 and the three between suits 69, and 9 * 37 + 3 * 69 is 540
  // again.
  it.each([
    [true, [0, 37, 74, 111, 180]],
    [false, [0, 45, 90, 135, 180]],
  ])('keep the suits apart for a mouse (%s), and every card wide enough for a finger', (pointerFine, lefts) => {
    // Checks the first suit, the start of the second and the last card; the order of the lefts is
    // left to the next test.
    expect(place(HAND, { pointerFine }).map(({ x }) => x)).toEqual(expect.arrayContaining([...lefts, 540]))
  })

  // Five widths with two alignments give ten cases, from cards that overlap heavily to a line with
  // room to spare.
  it.each([200, 320, 500, 900, 2000].flatMap(width => (['c', 'r'] as const).map(align => [width, align] as const)))(
    'lie whole and in order in a line of %i px, aligned %s',
    (width, align) => {
      const spots = place(HAND, { element: { width, height: 80 }, align })
      const lefts = spots.map(({ x }) => x)
      expect(lefts).toEqual(lefts.toSorted((a, b) => a - b))
      // The hundredth of a pixel allows for rounding in the divisions.
      expect([lefts[0]! > -0.01, lefts.at(-1)! + 60 < width + 0.01]).toEqual([true, true])
      expect(spots.filter(({ clipped }) => clipped)).toEqual([])
    },
  )

  // The second suit has no cards, so nothing gets y = 60. Rows are 60 apart and the last ends at
  // 180 + 80 = 260, the full height; the last card of each row ends at 60 + 60 = 120, the full
  // width.
  it('leave the row of a void empty, and stand against the right edge', () => {
    const rows = { rows: true, side: true, countLines: 4, countSuits: 3, maxInSuit: 2, count: 4 }
    const spots = place('ak..2.3', { ...rows, align: 'r', element: { width: 120, height: 260 } }, [0, 3, 2, 1])
    expect(spots.map(({ x, y }) => [x, y]).join(' ')).toBe('15,0 60,0 60,120 60,180')
  })
})

describe('the size of a hand', () => {
  const side: SizeQuery = {
    ...{ scaleHolder: false, isHand: true, side: true, domino: false, multiLine: true, column: false },
    ...{ onew: 50, oneh: 80, baseH: 80, n: 13, closed: 0, invisible: false, maxInSuit: 4, countSuits: 4 },
    ...{ dominoBackScale: 0, sideBoneK: 0.5, oppBoneH: 0, handCount: 13, capacity: undefined, deck: 'simplecolor' },
    ...{ gameState: 'cardplay', inprogress: true, sideRoom: 0, oppOpened: false, oppWidth: 120, tableWidth: 1000 },
    ...{ curW: undefined, curH: undefined, widthOnew: 0, maxSetWidth: 0, newLayout: false, place: undefined },
    peak: { n: 13, last: 13, maxInSuit: 5, countSuits: 4 },
  }
  // Counts only while its card width equals the query's onew of 50; the case with 40 gets 250
  // instead of 222.
  const place = { w: 222, h: 260, cw: 50, deck: 'simplecolor' }

  // Only the fields named in a case are compared. With cards of 50, a longest suit of four wants
  // 200, and one of eight stops at the limit of 300. A current width of 220 is kept instead of
  // 200, so that small differences do not resize the hand.
  it.each<[string, Partial<SizeQuery>, object]>([
    ['rows', {}, { w: 200, h: 260, maxWidth: 300 }],
    ['rows of a long suit', { maxInSuit: 8 }, { w: 300 }],
    ['rows that were wider', { maxSetWidth: 250 }, { w: 250 }],
    ['rows of nearly the same width', { curW: 220, widthOnew: 50 }, { w: 220 }],
    ['rows in their place', { newLayout: true, place }, { w: 222 }],
    ['rows whose place was for other cards', { newLayout: true, place: { ...place, cw: 40 } }, { w: 250 }],
    ['backs of nearly the same width', { closed: 5, n: 0, curW: 64 }, { w: 64, h: (64 * 142) / 62 }],
    ['a hand played out', { n: 0, curW: 200, curH: 260 }, { skip: true, collapse: true }],
    ['an empty hand before the game', { n: 0, gameState: 'notstarted' }, { w: 0, h: 0 }],
    ['a line', { side: false, multiLine: false }, { w: undefined, h: 80, maxWidth: undefined }],
  ])('for %s', (_, change, size) => expect(sizeWanted({ ...side, ...change })).toMatchObject(size))

  it('is bounded by the longest suit that the hand has had', () => {
    // The peak's five cards give 5 * 50 = 250, although the longest suit now has four, which would
    // be 200.
    expect(handBounds(side)).toMatchObject({ kind: 'rows', w: { min: 150, nice: 250, max: 300 } })
  })
})

describe('the model of the hands', () => {
  const panel = { left: 0, top: 0, width: 1000, height: 700 }
  // Builds a measurement with a single hand, 800 wide and 100 high; the case's own fields are
  // spread last and so win over the common ones.
  const measured = (at: string, top: number, hand: Partial<MeasuredHand>): Measured => {
    const actual = { ...withEdges({ left: 100, top, width: 800, height: 100 }), center: 500 }
    const common = { want: { h: 100 }, set: { h: 100 }, asked: true, avatar: 40, air: 0, minWidth: 0, actual }
    return { panel, vh: 800, card: [70, 100], hands: { [at]: { ...common, ...hand } } }
  }

  // With 50 kept free the bottom edge belongs at 700 - 50 = 650. A top of 553 ends at 653, three
  // off and allowed; 554 is four off and reported.
  it.each([
    [553, []],
    [554, ['bottom.bottom +4']],
  ])('allows three pixels: a hand at %i', (top, diffs) => {
    expect(compare(measured('bottom', top, { fan: 800, reserve: 50 })).diffs).toEqual(diffs)
  })

  it('pins the side hands of three seats, and centres those of four', () => {
    expect(model(measured('left', 0, { pinned: true, shift: 8 })).left).toMatchObject({ left: 10, top: 128 })
    // Centred means (700 - 100) / 2 = 300 from the top, and 990 leaves the same 10 to the edge as
    // on the left.
    expect(model(measured('right', 0, { centered: true })).right).toMatchObject({ right: 990, top: 300 })
  })

  it('forgives the older layout a hand that is sized late', () => {
    const diffs = ['left.width +9', 'left.set.w 80 vs 71', 'left.cards.top -5', 'top.top +4']
    // The first two entries tell of the same nine pixels of width, 80 against 71, and are dropped;
    // wrong positions are still reported.
    expect(worthReporting(diffs, false)).toEqual(diffs.slice(2))
  })
})
