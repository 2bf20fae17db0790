/*
 * Tests the task, its choice of runner numbers and the figures drawn from its averages. `start`
 * builds a task on a manual clock with fake workers that record what they are sent and whether
 * they were terminated; `post` plays the part of a runner by calling `take` directly. Time passes
 * only through `clock.advance`, so limits, pauses and redraws can be checked to the millisecond.
 */
import { expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import type { SolverWorker } from '../front'
import { ResultFigures } from './figures'
import { unflattenMetric } from './stat'
import { countRunners, Task } from './task'

function start(runners = 2) {
  const clock = new ManualClock()
  const signal = new AbortController()
  const workers: (SolverWorker & { got: object[]; isDead: boolean })[] = []
  const createWorker = () => {
    const worker = {
      got: [] as object[],
      isDead: false,
      postMessage: (message: object) => void worker.got.push(message),
      terminate: () => void (worker.isDead = true),
    } as (typeof workers)[number]
    workers.push(worker)
    return worker
  }
  const front = { createWorker, tasks: new Map() }
  const task = new Task(
    { distribution: { runners }, limits: { boards: 100, seconds: 60 }, signal },
    { front, clock, cores: 8, logging: false, log() {}, report() {} },
  )
  const post = (runner: number, boards: number, tricks = 0, state = '') => {
    // `progress` is empty but must be there, because `take` dismisses a runner whose message lacks
    // it.
    const message = {
      uniq: task.taskid,
      state,
      progress: {},
      result: { metric_count: boards, metrics: { 'a.tricks': tricks } },
    }
    task.take(message, workers[runner]!)
  }
  return { task, clock, signal, workers, front, post }
}

// Without a wish, 8 cores give (8 - 1) / 2 = 3.5, rounded down to 3; 2 cores give 0.5, which is
// raised to 1.
test.each([
  [undefined, 8, 3],
  [10, 8, 7],
  [undefined, 2, 1],
  [4, 1, 1],
])('the wish for %s runners on %i cores gives %i', (wish, cores, count) => {
  expect(countRunners(wish, cores)).toBe(count)
})

test('posts are added up until there are boards enough', () => {
  const { task, post, workers, front } = start()
  post(0, 10, 100)
  // The 999 tricks come with no boards and must not count: the average stays (100 + 260) / 40 = 9.
  post(1, 0, 999)
  post(1, 30, 260)
  expect([task.globalStat.parsed, task.progressPercent]).toEqual([{ a: { tricks: 9 } }, 40])
  post(0, 60)
  expect([task.state, front.tasks.size, workers.every(each => each.isDead)]).toEqual(['finished', 0, true])
})

test('runners that finish, abort or die leave, and the last one ends the task', () => {
  const { task, post, workers } = start(3)
  post(0, 1, 0, 'finished')
  post(1, 1, 0, 'aborted')
  expect([task.isfinished, workers.map(each => each.isDead)]).toEqual([false, [true, true, false]])
  task.take(undefined, workers[2]!)
  expect(task.isfinished).toBe(true)
})

test('silent runners are ended by the user at once, and by the time limit, in which a pause does not count', async () => {
  const broken = start()
  broken.signal.abort()
  expect(await broken.task.outcome).toEqual({ completed: false })
  const { task, clock, workers } = start()
  await clock.advance(30_000)
  task.pause()
  await clock.advance(120_000)
  task.pause()
  // 30 seconds before the pause and 29 after it make 59 of the 60 allowed; the 120 in between are
  // left out. Two more seconds pass the limit.
  await clock.advance(29_000)
  expect(workers[1]?.got.slice(1)).toEqual([{ action: 'pausecalculate' }, { action: 'resumecalculate' }])
  expect(task.isfinished).toBe(false)
  await clock.advance(2000)
  expect(task.isfinished).toBe(true)
})

test('redraws keep 200 ms apart, save the last', async () => {
  const { task, clock, post } = start()
  const times: number[] = []
  task.onRedraw = () => times.push(task.elapsed)
  post(0, 1)
  await clock.advance(50)
  post(1, 1)
  post(0, 1)
  await clock.advance(200)
  post(0, 100)
  await clock.advance(5000)
  // The two posts at 50 ms share one redraw at 200. The one at 250 would have to wait until 400,
  // but it completes the boards, and the end redraws at once.
  expect(times).toEqual([0, 200, 250])
})

test('a score follows the doubling and the vulnerability of its own line', () => {
  const figures = new ResultFigures({ contract: '4sEX,3nS', vul: 'all' })
  const scores = { '4sE.green.score': -420, '4sE.red.score_x': -790, '3nS.green.score': 400, '3nS.red.score': 600 }
  const tree = { contract: unflattenMetric(new Map(Object.entries(scores))) }
  const shown = () => figures.contracts(tree).map(({ key, score }) => `${key} ${score}`)
  // The rows are ordered by the plain `green.score`, 400 before -420, whatever score they show.
  expect(shown()).toEqual(['3nS 600', '4sE -790'])
  figures.vulnerability = 'ew'
  expect(shown()).toEqual(['3nS 400', '4sE -790'])
})

test('a suit is one lead until two of its cards differ; touching cards stay one', () => {
  const figures = new ResultFigures({ contract: '4hE' })
  const leads = (rates: Record<string, number>) => {
    const cards = Object.fromEntries(Object.entries(rates).map(([card, nsedge]) => [card, { nsedge, tricks: 10 }]))
    return figures.contracts({ contract: { '4hE': { cards } } })[0]?.leads.map(({ key }) => key)
  }
  const even = { SK: 0.3, SQ: 0.3, SJ: 0.3, S2: 0.3, D9: 0.2, D3: 0.2 }
  expect(leads(even)).toEqual(['s', 'd'])
  // The king, queen and jack touch and stay one row under the first of them, while the 2 stands
  // apart.
  expect(leads({ ...even, S2: 0.1 })).toEqual(['sk', 'd', 's2'])
  // The rates are equal again, but a suit that has once differed stays split.
  expect(leads(even)).toEqual(['sk', 's2', 'd'])
})
