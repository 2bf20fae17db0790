/*
 * Exercises the animation queue without a browser: hand-made elements record each flight they are
 * asked to play, and a manual clock decides when time passes. Every test gets a fresh clock, page
 * state and queue, queues moves, advances the clock and then reads styles, recorded flights and
 * emergencies. The fake animations and the queue's own timers share that one clock, so the
 * millisecond counts in the expectations are exact.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { historyStr } from '../../base/log'
import type { Movable } from './placement'
import { AnimationQueue } from './queue'

let clock: ManualClock
let page: { isHidden: boolean; isStill: boolean; emergencies: string[] }
let queue: AnimationQueue

interface Piece extends Movable {
  /** What was animated: start, end, how long. */
  ways: { from: Keyframe; to: Keyframe; duration: number; easing: string | undefined }[]
  /** The platform never tells of the end. */
  isDeaf?: boolean
}

/**
 * Style starts with `zIndex` "5" so that a test can tell a restored layer from the lifted "999".
 */
function piece(str: string): Piece {
  const made: Piece = {
    localName: 'div',
    className: '',
    str,
    style: { transform: '', visibility: '', opacity: '', zIndex: '5' },
    dataset: {},
    ways: [],
    animate(keyframes, { duration, delay = 0, easing }) {
      // Only the first and last keyframes are kept; any in between are dropped.
      made.ways.push({ from: keyframes[0]!, to: keyframes.at(-1)!, duration: Number(duration), easing })
      let playState = 'running'
      let cancel = () => {}
      const finished = new Promise<void>((resolve, reject) => {
        // A deaf piece leaves `finished` pending and `playState` at "running", and its `cancel`
        // does nothing, so only the queue's own deadline can end the flight.
        if (made.isDeaf) return
        clock.after(Number(duration) + delay, () => {
          playState = 'finished'
          resolve()
        })
        // Landing cancels the animation even after a normal end; rejecting a promise that has
        // already resolved changes nothing.
        cancel = () => reject(new Error('cancelled'))
      })
      return {
        finished,
        // A getter, because the state is read again when the deadline comes; a copied value would
        // stay "running".
        get playState() {
          return playState
        },
        currentTime: 0,
        cancel: () => cancel(),
      }
    },
  }
  return made
}

/**
 * Counts flights, not arrivals: an element that was placed at once counts 0.
 */
const places = (pieces: readonly Piece[]) => pieces.map(({ ways }) => ways.length)
/**
 * Must match the text of `transformOf` to the space, since the tests compare strings.
 */
const at = (x: number) => `translate3d( ${x}px, 0px, 0 )`

beforeEach(() => {
  clock = new ManualClock()
  page = { isHidden: false, isStill: false, emergencies: [] }
  queue = new AnimationQueue({
    clock,
    // Read through functions, so a test can change `page` after the queue was built.
    isHidden: () => page.isHidden,
    prefersStillness: () => page.isStill,
    countFrames: () => () => 0,
    emergency: (_kind, text) => page.emergencies.push(text),
  })
})

describe('a chain', () => {
  test('plays in order, and places at once what is too far behind', async () => {
    const five = ['a', 'b', 'c', 'd', 'e'].map(piece)
    const arrived: string[] = []
    for (const each of five) queue.to(each, { x: 10, chain: 'table', after: () => arrived.push(each.str!) })
    // Lets the microtasks run without passing time. Four moves wait behind "a", more than the
    // three a chain tolerates, so "a" is placed without a flight; behind "b" only three are left,
    // and it flies.
    await clock.advance(0)
    expect(arrived).toEqual(['a'])
    expect(places(five)).toEqual([0, 1, 0, 0, 0])
    await clock.advance(150)
    expect(places(five)).toEqual([0, 1, 1, 0, 0])
    expect(queue.pending(five[4]!)).toBe(true)
    // "c", "d" and "e" take 150 ms each.
    await clock.advance(450)
    expect(arrived).toEqual(['a', 'b', 'c', 'd', 'e'])
    expect(queue.busy('table')).toBe(false)
  })

  test('a group moves together, and the next move waits for all of it', async () => {
    const [a, b, next] = [piece('a'), piece('b'), piece('next')]
    const trick = queue.to([a, b], { x: 10, chain: 'table', group: 7 })
    queue.hide(next, { chain: 'table' })
    await clock.advance(100)
    expect(places([a, b, next])).toEqual([1, 1, 0])
    await clock.advance(50)
    await trick
    expect(places([next])).toEqual([1])
  })

  test('a flush brings everything to its end; idle resolves with nothing to wait for', async () => {
    const [first, second, third] = [piece('1'), piece('2'), piece('3')]
    queue.to(first, { x: 10, chain: 'table' })
    queue.to(second, { x: 20, chain: 'table' })
    queue.hide(third, { chain: 'other' })
    await clock.advance(20)
    queue.flush()
    expect(second.style.transform).toBe(at(20))
    expect(second.ways).toEqual([])
    // The clock stands still after the flush, so these waits end only because the flush also
    // landed the flights under way.
    await queue.idle('table')
    await queue.idle('other')
    expect(third.style.visibility).toBe('hidden')
    await queue.idle('never used')
  })

  test('goes on when an animation never ends or a callback fails', async () => {
    const [deaf, next] = [piece('deaf'), piece('next')]
    deaf.isDeaf = true
    const after = () => {
      throw new Error('no')
    }
    queue.to(deaf, { x: 10, chain: 'table', after })
    queue.to(next, { x: 10, chain: 'table' })
    // The deadline is the 150 ms of the move plus a margin of 200 ms, so the next move starts at
    // 350 and not at 349.
    await clock.advance(349)
    expect(next.ways).toEqual([])
    await clock.advance(1)
    expect(next.ways).toHaveLength(1)
    expect(page.emergencies).toEqual(["after() threw 'no' on deaf"])
  })
})

describe('one element', () => {
  test('stands at its destination from the start, above the others while it flies', async () => {
    const card = piece('sa')
    queue.set(card, { x: 0 })
    queue.to(card, { x: 300, far: true })
    expect(card.style).toMatchObject({ transform: at(300), visibility: 'visible', zIndex: '999' })
    expect(card.ways).toEqual([expect.objectContaining({ duration: 186, easing: 'cubic-bezier(0.4, 0, 0.2, 1)' })])
    expect(card.ways[0]!.from.transform).toBe(at(0))
    await clock.advance(186)
    expect(card.style.zIndex).toBe('5')
  })

  // With `far` the length of the way sets the time up to a limit, 400 ms unless `max` says
  // otherwise; without it 1000 px still take 150 ms.
  test.each([
    { way: 201, move: { far: true, duration: 200 }, ms: 200 },
    { way: 1000, move: { far: true }, ms: 400 },
    { way: 1000, move: { far: { max: 300 } }, ms: 300 },
    { way: 1000, move: {}, ms: 150 },
  ])('a way of $way px takes $ms ms', ({ way, move, ms }) => {
    const card = piece('sa')
    queue.set(card, { x: 0 })
    queue.to(card, { x: way, ...move })
    expect(card.ways[0]!.duration).toBe(ms)
  })

  test('a new place ends its hiding and its waiting moves', async () => {
    const card = piece('sa')
    queue.hide(card)
    queue.to(card, { x: 1, chain: 'table' })
    await clock.advance(10)
    queue.hide(card)
    // No await follows before `set`, so this move is still waiting in its chain when the new place
    // arrives.
    queue.to(card, { x: 2, chain: 'other' })
    queue.set(card, { x: 50 })
    await clock.advance(500)
    expect(card.style).toMatchObject({ transform: at(50), visibility: 'visible' })
    expect(historyStr()).toContain('hide of sa superseded by a new position, kept visible')
  })

  test('a place that is no number is refused, and told', () => {
    const card = piece('sa')
    queue.set(card, { x: 5 })
    queue.set(card, { x: Number.NaN })
    expect(card.style.transform).toBe(at(5))
    expect(page.emergencies).toEqual(["bad transform 'translate3d( NaNpx, 0px, 0 )' for sa"])
  })
})

test('without motion everything is placed at once, and still in its order', async () => {
  page.isStill = true
  const [played, trick] = [piece('played'), piece('trick')]
  queue.to(played, { x: 10, chain: 'table' })
  queue.hide(trick, { chain: 'table' })
  await clock.advance(10)
  expect(played.style.transform).toBe(at(10))
  expect(trick.style.visibility).toBe('')
  // Each move still holds its turn for 150 ms, so the second is over at 300, within the 310 passed
  // here.
  await clock.advance(300)
  expect(trick.style.visibility).toBe('hidden')
  expect(places([played, trick])).toEqual([0, 0])
})

test('on a hidden page nothing waits', async () => {
  page.isHidden = true
  const [card, trick] = [piece('card'), piece('trick')]
  queue.to(card, { x: 10, chain: 'table' })
  queue.hide(trick, { chain: 'table' })
  await clock.advance(0)
  expect(card.style.transform).toBe(at(10))
  expect(trick.style.visibility).toBe('hidden')
})
