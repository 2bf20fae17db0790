/*
 * Tests the notation of the tails, the fitter over whole random deals, and the classic spiral. The
 * deals come from a seeded generator, so each run sees the same chains.
 */
import { expect, it } from 'vitest'
import { seededRandom } from '../../base/clock'
import { middleX, middleY, overlap } from '../../cards/layout/rects'
import { orient, readTails, writeTails } from './bones'
import { fullDeal, queryOf } from './chain.fixture'
import { layClassic } from './classic'
import { Fitter } from './fitter'

it('reads and writes tails, and turns a bone to the open end', () => {
  const tails = readTails('5634.53')
  expect(tails).toEqual([['56', '63', '34'], ['53']])
  expect([writeTails(tails), readTails('5.')]).toEqual(['5634.53', [[], []]])
  // Tail 1 is empty, so its open end is the first pip of the root, 5, and 35 is turned to 53.
  // Without a root nothing is turned.
  expect([orient(readTails('56.'), 1, '35'), orient([[], []], 0, '35')]).toEqual(['53', '35'])
})

it.each([
  [1000, 560, 2],
  [600, 230, 2],
  [360, 440, 2],
  [300, 380, 2],
  [1000, 560, 4],
])(
  'keeps all 28 bones apart in a field of %i by %i with %i tails, and never lets them grow',
  (width, height, count) => {
    const random = seededRandom(5)
    // One fitter serves all the deals, while the size limit starts afresh with each: a new deal
    // may be large again, but within a deal the bones may only shrink or stay.
    const fitter = new Fitter()
    for (let deal = 0; deal < 20; deal++) {
      let size = Number.POSITIVE_INFINITY
      for (const tails of fullDeal(random, count)) {
        const query = queryOf(width, height, tails)
        const fit = fitter.fit(query)
        fitter.remember(query, fit)
        // The fit also places targets for bones not yet played; these have no bone at their index
        // and are left out.
        const boxes = fit.placed.filter(({ tail, index }) => tails[tail]![index]).map(({ box }) => box)
        // A box is at fault if it leaves the field or overlaps an obstacle or a later bone by more
        // than 1. Looking only at later bones tests each pair once.
        const faults = boxes.filter(
          (box, index) =>
            Math.min(box.left, box.top, width - box.right, height - box.bottom) < 0 ||
            [...query.obstacles(fit.size), ...boxes.slice(index + 1)].some(other => overlap(box, other) > 1),
        )
        expect(faults, writeTails(tails)).toEqual([])
        expect(fit.size).toBeLessThanOrEqual(size)
        size = fit.size
      }
    }
  },
)

it('lays a double root across the middle, runs down an upright field, and holds still without a turn', () => {
  const fitter = new Fitter()
  const query = queryOf(400, 800, readTails('665.64'))
  // The root 66 is expected in the middle of the field, at 400 / 2 and 800 / 2.
  const fit = fitter.fit(query)
  const [root, next] = fit.placed
  expect([middleX(root!.box), middleY(root!.box), root!.orientation, next!.orientation]).toEqual([200, 400, 'l', 'd'])
  fitter.remember(query, fit)
  expect([fitter.isFrozen(query), fitter.isFrozen({ ...query, hasTurn: false })]).toEqual([false, true])
})

it('winds the classic spiral clockwise, at the size of its estimate', () => {
  const field = { width: 800, height: 500 }
  const { size, placed } = layClassic(field, readTails('01234560246.01352461503'), 120, false)
  // A Set keeps the order in which values first appear, so the joined letters tell the turns in
  // sequence.
  const turns = (tail: number) => [...new Set(placed.filter(item => item.tail === tail).map(item => item.orientation))]
  expect(size).toBeCloseTo(1300 / 36)
  expect([turns(0).join(''), turns(1).join('')]).toEqual(['rdl', 'lur'])
  expect(layClassic(field, readTails('123.14'), 120, false).size).toBe(48)
})
