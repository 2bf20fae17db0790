/*
 * Feeds a run of solves to a watch on a hand-driven clock and compares the kinds it reports with
 * the expected list.
 */
import { expect, it } from 'vitest'
import { ManualClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { SizeWatch } from './size-watch'

/**
 * The parts of the signature that stay equal in all cases, so that only `panel` and `opened` can
 * tell two solves apart.
 */
const SAME = {
  compact: '',
  cards: '13',
  players: '4',
  deck: 'simplecolor',
  names: '',
  seats: '-',
  pinned: 'p0',
  predict: '',
}

// In the first case 107 is 7% above 100: past the 5% that makes a jump, yet within the 8% allowed
// to a first frame, so a single kind comes out.
it.each<[string, [height: number, opened: string, panel?: string][], string[]]>([
  [
    'a jump for no reason',
    [
      [100, 'a'],
      [107, 'a'],
    ],
    ['size jump'],
  ],
  [
    'small changes without end',
    [
      [100, 'a'],
      [102, 'a'],
      [100, 'a'],
    ],
    ['size churn'],
  ],
  [
    'a first frame far from the settled one',
    [
      [100, 'a'],
      [80, 'b'],
    ],
    ['firstframe'],
  ],
  [
    'nothing when the window was resized',
    [
      [100, 'a'],
      [80, 'a', '800x600/500'],
    ],
    [],
  ],
])('the card size is watched: %s', async (_, solves, expected) => {
  const clock = new ManualClock()
  const kinds: string[] = []
  const watch = new SizeWatch({
    clock,
    scope: new Scope(),
    hooks: { reportLayoutExtra: (_, kind) => kinds.push(kind) },
  })
  for (const [height, opened, panel = '1000x800/700'] of solves) {
    watch.note({ height, avatars: 4, pregame: false, signature: { panel, opened, ...SAME } })
  }
  // The first-frame check runs on a timer of 2500 ms, so the clock must get that far.
  await clock.advance(2500)
  expect(kinds).toEqual(expected)
})
