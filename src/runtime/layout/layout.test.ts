/*
 * Runs the layout pass and its settle measurement against tables made of plain objects, on a clock
 * that moves only when a test advances it. A request enters through the table's watcher, waits 40
 * ms for others, runs layoutStep, and is checked again after 260 ms if the rectangles changed. The
 * measurement ends after 600 ms without a request and tells the same watcher. Clock, page, pass
 * and stats are made anew for every test, because an error switches a pass off for good.
 */
import { beforeEach, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { fillSlot } from '../../base/slots'
import { LayoutPass } from './pass'
import { LayoutStats } from './settle'
import type { LaidOutGame, LaidOutTable } from './table'

let clock: ManualClock
/**
 * Read through functions at each question, so a test may change it after the pass is built.
 */
let page: { choice: string | undefined; isTestApp: boolean; isTestAudience: boolean }
let pass: LayoutPass
let stats: LayoutStats
const reports: string[] = []

beforeEach(() => {
  reports.length = 0
  fillSlot('bugReport', text => reports.push(text))
  clock = new ManualClock()
  page = { choice: undefined, isTestApp: false, isTestAudience: false }
  stats = new LayoutStats({
    clock,
    // The stats and the pass need each other. The arrow functions look up the pass only when
    // called, so it may be assigned afterwards.
    passOf: game => pass.passOf(game),
    hook: (game, name, argument) => void pass.hook(game, name, argument),
    newLayout: () => true,
  })
  pass = new LayoutPass({
    clock,
    stats,
    choice: () => page.choice,
    isTestApp: () => page.isTestApp,
    isTestAudience: () => page.isTestAudience,
  })
})

/** A table that notes its passes; `step` is what a pass does. */
function tableOf(game: LaidOutGame = {}, step: (reasons: string) => void = () => {}) {
  const handlers = new Map<string, (argument: unknown) => void>()
  const heard: [string, unknown][] = []
  const watcher = {
    watch: (name: string, handler: (argument: unknown) => void) => void handlers.set(name, handler),
    call(name: string, argument?: unknown) {
      heard.push([name, argument])
      handlers.get(name)?.(argument)
    },
  }
  const passes: string[] = []
  const old: string[] = []
  const table: LaidOutTable & { rects: string } = {
    game: { watcher, newLayout: true, ...game },
    rects: '1',
    layoutStep(reasons: string) {
      passes.push(reasons)
      step(reasons)
    },
    // Reads the current value, so a step or a timer can move the table by setting rects.
    layoutRects: () => table.rects,
    layoutRequest: (reason: string) => void old.push(reason),
  }
  pass.attach(table)
  pass.attach(table)
  return { table, passes, old, heard, ask: (reason: unknown) => watcher.call('layout:request', reason) }
}

test('requests that come together make one pass, and the table is told when it has settled', async () => {
  const { passes, heard, ask } = tableOf()
  ask('size')
  ask({ reason: 'place' })
  await clock.advance(10)
  ask(undefined)
  // The one pass runs at 40. The last request came at 10, so the measurement ends at 610 and
  // reports 10 ms, from first to last request, without the quiet time.
  await clock.advance(2000)
  expect(passes).toEqual(['size,place,request'])
  expect(heard.at(-1)).toEqual(['layout:settled', { request: 3, ms: 10, pass: 'new', reasons: 'size,place,request' }])
  expect(stats.busy).toBe(false)
})

test('a table that never rests is left alone after four more passes', async () => {
  let turn = 0
  const { table, passes, ask } = tableOf({}, () => {
    table.rects = String(++turn)
  })
  // Moves the table between passes. What a step itself changes is already in the rectangles
  // remembered after it, and would cause no further pass.
  const restless = clock.every(100, () => {
    table.rects = String(++turn)
  })
  ask('size')
  // Passes run at 40, 300, 560, 820 and 1080. The fifth finds four rounds used up and sets no
  // timer.
  await clock.advance(40 + 4 * 260)
  expect(passes).toEqual(['size', 'recheck', 'recheck', 'recheck', 'recheck'])
  await clock.advance(5000)
  expect(passes).toHaveLength(5)
  restless()
})

test('the first error switches the pass off for every table, and is told once', async () => {
  const fail = () => {
    throw new Error('no seat 4')
  }
  const { passes, old, ask } = tableOf({}, fail)
  ask('size')
  await clock.advance(40)
  ask('place')
  // The failed pass hands its reasons to the old layout with a prefix. The later request goes
  // there directly, without waiting for the clock.
  expect([passes, old]).toEqual([['size'], ['fallback,size', 'place']])
  pass.disable('another')
  expect(reports).toEqual(['layout pass: error in layoutStep (size): no seat 4'])
})

test('in the test app an error is told once by its shape, and nothing falls back', async () => {
  page.isTestApp = true
  let seat = 0
  const { passes, old, ask } = tableOf({}, () => {
    throw new Error(`no seat ${++seat}`)
  })
  // "no seat 1" and "no seat 2" have the same shape once their digits are replaced, so two failed
  // passes make one report.
  for (const reason of ['size', 'size']) {
    ask(reason)
    await clock.advance(40)
  }
  expect([passes.length, old, reports.length]).toEqual([2, [], 1])
})

test.each<[string, LaidOutGame, Partial<typeof page>, boolean]>([
  ['cards', {}, {}, true],
  ['cards switched off in this browser', {}, { choice: '0', isTestApp: true }, false],
  ['poker', { ispoker: true }, { isTestAudience: true }, false],
  ['poker where chosen', { ispoker: true }, { choice: '1' }, true],
  ['domino', { isdomino: true }, {}, false],
  ['domino for testers', { isdomino: true }, { isTestAudience: true }, true],
])('%s', (_name, game, given, isEnabled) => {
  Object.assign(page, given)
  expect(pass.enabled(game)).toBe(isEnabled)
})

test('holders that moved after the last pass get two more before the table counts as settled', async () => {
  const { heard, ask } = tableOf({ cardsModule: { layoutStale: () => true } })
  ask('size')
  // The holders always count as stale, so the quiet ends at 600 and 1200 each ask for a pass. At
  // 1800 both extra passes are spent and the table is told.
  await clock.advance(600 * 3 + 100)
  expect(heard.map(([name, argument]) => (name === 'layout:request' ? argument : name))).toEqual([
    'size',
    'stale',
    'stale',
    'layout:settled',
  ])
})

test('a request that comes while a re-check is due is not lost', async () => {
  const { passes, ask } = tableOf({ newLayout: false })
  ask('size')
  await clock.advance(100)
  // The re-check due at 300 already holds the timer, so this request only adds its reason. The
  // re-check finds nothing moved, but runs a pass for the waiting reason.
  ask('cards')
  await clock.advance(1000)
  expect(passes).toEqual(['size', 'cards'])
})
