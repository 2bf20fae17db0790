/*
 * Checks the scoring and reading of contracts, then runs simulations with a stub solver on a clock
 * moved by hand. `startRun` collects the posts and the solver's calls, and each breath lasts 100
 * ms of that clock, so the tests can tell how many boards and posts fall into a given time.
 */
import { expect, test } from 'vitest'
import { ManualClock, seededRandom } from '../base/clock'
import { scoreContract } from '../cards/deal/scores'
import type { NextPlays } from './bridge/solver'
import { readContracts } from './contracts'
import { type Progress, Simulation, type SimulationRequest } from './simulation'

// Scores are undoubled, doubled and redoubled. 4h with 6 tricks is four down: 4 × 50 = 200,
// doubled 100 + 200 + 200 + 300 = 800, redoubled 1600.
test.each([
  ['4s', 10, false, [420, 590, 880]],
  ['3n', 9, true, [600, 750, 1000]],
  ['6s', 12, false, [980, 1210, 1620]],
  ['4h', 6, false, [-200, -800, -1600]],
  ['2d', 9, true, [110, 380, 1160]],
  ['1c', 7, false, [70, 140, 230]],
  ['7n', 13, true, [2220, 2490, 2980]],
  ['3h', 7, true, [-200, -500, -1000]],
])('%s with %i tricks, vulnerable %s', (bid, tricks, isVulnerable, scores) => {
  const contract = { level: Number(bid.charAt(0)), strain: bid.charAt(1) }
  expect(scoreContract(contract, tricks, isVulnerable)).toEqual(scores)
})

test('contracts are read once each, from North-South’s side', () => {
  // X and XX are dropped, so `4sEXX` repeats `4sE`; `9sN` and the empty item yield nothing.
  // `level` comes out as the tricks needed: 4 + 6 = 10.
  const contracts = readContracts('4sE,5sEX, 4sEXX,9sN,,3nS')
  expect(contracts.map(({ code, level, declarer }) => [code, level, declarer])).toEqual([
    ['4sE', 10, 1],
    ['5sE', 11, 1],
    ['3nS', 9, 2],
  ])
  // Indexed by the declarer's tricks, first not vulnerable, then vulnerable; East's gain is
  // negative for North-South.
  expect(contracts[0]!.scores[10]).toEqual([
    [-420, -590, -880],
    [-620, -790, -1080],
  ])
})

/** A run whose solver gives every leader three tricks with his highest spade and four with everything else. */
function startRun(request: Partial<SimulationRequest>, answer?: () => object) {
  const clock = new ManualClock()
  const posts: Progress[] = []
  const boards: string[] = []
  const plays = [
    { suit: 'H', rank: 'A', equals: ['K'], score: 4 },
    { suit: 'S', rank: '7', equals: [], score: 3 },
  ]
  const run = new Simulation(
    { calculate: true, uniq: '7', requestid: 1, ...request },
    {
      now: () => clock.now(),
      random: seededRandom(1),
      nextPlays: (board, trump, _plays, solutions) => {
        boards.push(`${board.charAt(0)}${trump}${solutions}`)
        return (answer?.() ?? { player: 'N', tricks: { ns: 0, ew: 0 }, plays }) as NextPlays
      },
      post: progress => posts.push(progress),
      log: () => {},
      breathe: () => new Promise(resolve => clock.after(100, resolve)),
    },
  )
  return { run, clock, posts, boards, ended: run.run() }
}

test('contracts that share strain and declarer share a solution; the anchor hand’s leads are scored', async () => {
  const distribution = { contract: '4sE,5sE,4sE,3nW', known: 2 }
  const { clock, posts, boards, ended } = startRun({ distribution, maxboards: 1 })
  await clock.advance(100)
  await ended
  // South leads against both spade contracts, so one call serves them. He is the known hand, seat
  // 2, and is asked with 3; North's lead against 3nW is asked with 1 and gets no card metrics.
  expect(boards).toEqual(['Ss3', 'Nn1'])
  expect(posts).toHaveLength(1)
  const { result, ...post } = posts[0]!
  expect(post).toMatchObject({ uniq: '7', requestid: 1, state: 'finished', finished: true, progress: { percent: 100 } })
  // The leader's best card takes 4 tricks, which leaves East 13 - 4 = 9, one short of 4sE. After
  // S7 he has 13 - 3 = 10: 4sE is made, 5sE still fails.
  expect(result.metrics).toMatchObject({
    'contract.4sE.tricks': 9,
    'contract.4sE.nsedge': 1,
    'contract.4sE.green.score': 50,
    'contract.5sE.red.score_xx': 1000,
    'contract.3nW.nsedge': 0,
    'contract.4sE.cards.HK.tricks': 9,
    'contract.4sE.cards.S7.nsedge': 0,
    'contract.5sE.cards.S7.nsedge': 1,
  })
  expect(Object.keys(result.metrics).some(name => name.startsWith('contract.3nW.cards'))).toBe(false)
})

test('posts carry only what was added, at the first board, at every tenth and at the end', async () => {
  const { clock, posts, ended } = startRun({ distribution: { contract: '1nN' }, maxboards: 25 })
  await clock.advance(2500)
  await ended
  // `boards` is the running total, the other two cover the time since the last post: boards 2 to
  // 10 add 9 counts and 9 × 9 = 81 tricks.
  expect(
    posts.map(({ result }) => [result.boards, result.metric_count, result.metrics['contract.1nN.tricks']]),
  ).toEqual([
    [1, 1, 9],
    [10, 9, 81],
    [20, 10, 90],
    [25, 5, 45],
  ])
})

test('a run that finds no deal posts once a second', async () => {
  // No hand can hold more than 37 high card points, so no deal ever fits.
  const { run, clock, posts } = startRun({ distribution: { contract: '1nN', 'n.hcp': '38+' } })
  await clock.advance(2500)
  run.stop()
  expect(posts.map(({ progress }) => [progress.boards, Math.floor(progress.elapsed)])).toEqual([
    [0, 0],
    [0, 1],
    [0, 2],
  ])
})

test('pause, resume and stop take effect at once', async () => {
  const { run, clock, posts, boards } = startRun({ distribution: { contract: '1nN' } })
  await clock.advance(250)
  run.pause()
  expect(posts.at(-1)).toMatchObject({ state: 'pause', result: { boards: 3 } })
  await clock.advance(10_000)
  expect(boards).toHaveLength(3)
  void run.resume()
  await clock.advance(100)
  expect(boards.length).toBeGreaterThan(3)
  // Taken before `stop`, so a post made by stopping itself would fail the test too.
  const { length } = posts
  run.stop()
  await clock.advance(10_000)
  expect(run.ended).toBe(true)
  expect(posts).toHaveLength(length)
})

test.each([
  ['the deadline passes during a pause', { distribution: { contract: '1nN' }, maxtime: 1000 }],
  ['there is no contract to score', { distribution: {} }],
  ['two hands hold the same card', { distribution: { contract: '1nN', n: 'a...', s: 'a...' } }],
])('a last post comes when %s', async (_, request) => {
  const { run, clock, posts } = startRun(request)
  if (!run.ended) run.pause()
  // Twice the first case's `maxtime`, so that run is resumed with its time used up.
  await clock.advance(2000)
  if (!run.ended) void run.resume()
  await clock.advance(200)
  expect(posts.at(-1)).toMatchObject({ state: 'finished' })
})

test('a solver that fails ends in one post; the run can be taken up again', async () => {
  // Read at each call, so the same run meets a working solver after `resume`.
  let isFailing = true
  const failure = { error: -98, message: 'Solver failed' }
  const { run, clock, posts } = startRun({ distribution: { contract: '1nN' }, maxboards: 2 }, () =>
    isFailing ? failure : { plays: [] },
  )
  await clock.advance(1000)
  expect(posts.map(({ state }) => state)).toEqual(['aborted'])
  isFailing = false
  void run.resume()
  await clock.advance(1000)
  expect(posts.at(-1)).toMatchObject({ state: 'finished', result: { boards: 2 } })
})
