/*
 * Runs Host in the test's own thread with real solvers and collects what it posts. startHost notes
 * which loader was called and lets a test replace the fast one. The plain engine loads
 * synchronously, so its answers are there as soon as send returns; the fast one loads behind a
 * promise, and tests that use it have to wait before they look.
 */
import { expect, test } from 'vitest'
import { seededRandom, sleep } from '../base/clock'
import { Engine } from './bridge/engine'
import { DDSolver } from './bridge/solver'
import { Host, type HostMessage } from './host'

/**
 * Two cards a hand, one spade and one heart, keep each solve small.
 */
const BOARD = 'N:A.2.. K.3.. Q.4.. J.5..'

function startHost(load: () => Promise<DDSolver> = () => new DDSolver().load()) {
  const posts: Record<string, unknown>[] = []
  const loaded: string[] = []
  const host = new Host({
    now: () => performance.now(),
    random: seededRandom(1),
    post: message => posts.push(message as Record<string, unknown>),
    log: () => {},
    breathe: async () => {},
    load: () => {
      loaded.push('solver')
      return load()
    },
    loadPlain: () => {
      loaded.push('dds')
      return new DDSolver().attach(Engine.loadPlain())
    },
  })
  return { posts, loaded, send: (...messages: HostMessage[]) => messages.forEach(message => host.receive(message)) }
}

/**
 * The requestid is derived from the key, "r1" for "1", so a test can tell that both came back.
 */
const ask = (uniq: string, more: object = {}) => ({
  uniq,
  requestid: `r${uniq}`,
  action: 'nextPlays',
  board: BOARD,
  ...more,
})
/** The engine's file takes its time on a busy machine. */
const answered = (posts: unknown[], count: number) => expect.poll(() => posts.length).toBe(count)

test('answers wait for the engine and come in order, each with its request', async () => {
  const { posts, loaded, send } = startHost()
  const first = ask('1', { trump: 'n', plays: [], declarer: 'S' })
  // All four arrive before the load can settle, so the three questions are queued and replayed in
  // order. The last board is incomplete and gets a refusal without holding up the others.
  send({ action: 'engine', engine: 'solver' }, first, { uniq: '2', board: BOARD }, ask('3', { board: 'N:A' }))
  expect(posts).toEqual([])
  await answered(posts, 3)
  expect(loaded).toEqual(['solver'])
  expect(posts.map(({ uniq }) => uniq)).toEqual(['1', '2', '3'])
  expect(posts[0]).toMatchObject({ requestid: 'r1', origin: first, player: 'N' })
  expect(posts[1]).toMatchObject({ N: { N: 1, E: 1, S: 1, W: 1 }, H: { N: 1, E: 1 } })
  expect(posts[2]).toMatchObject({ error: -14 })
})

test('the first message decides the engine', () => {
  const { posts, loaded, send } = startHost()
  // A question that comes first settles on the plain engine, and the later wish for "solver" is
  // ignored. The second question repeats the first one's board, so it is answered from the cache
  // under its own uniq.
  send(ask('1'), { action: 'engine', engine: 'solver' }, ask('2'))
  expect(loaded).toEqual(['dds'])
  expect(posts.map(({ player }) => player)).toEqual(['N', 'N'])
})

test('an engine that does not load, or breaks later, gives way to the plain one and says so once', async () => {
  const failing = startHost(() => Promise.reject(new Error('no file')))
  failing.send({ action: 'engine', engine: 'solver' }, ask('1'))
  // Two posts: the notice of failure, then the queued question, replayed once the plain engine is
  // in place.
  await answered(failing.posts, 2)
  expect(failing.posts).toMatchObject([
    { action: 'enginefail', message: 'no file' },
    { uniq: '1', player: 'N' },
  ])

  // Loads without trouble and throws only when a deal is asked for, which is the later kind of
  // failure.
  const broken = {
    deal: () => {
      throw new Error('trap')
    },
  } as unknown as Engine
  const { posts, send } = startHost(async () => new DDSolver().attach(broken))
  send({ action: 'engine', engine: 'solver' })
  // Lets the load's promise settle; otherwise the questions would still be queued when the posts
  // are checked.
  await sleep(0)
  // The same question twice: the first meets the failure and gets the error, which is not cached,
  // so the second is solved by the plain engine.
  send(ask('1'), ask('1'))
  expect(posts).toMatchObject([
    { action: 'enginefail', message: 'trap' },
    { uniq: '1', error: -98 },
    { uniq: '1', player: 'N' },
  ])
})

test('a message that cannot be handled is answered too', () => {
  const { posts, send } = startHost()
  // A number where a string belongs makes the work throw; Host turns that into an answer with
  // error -98.
  const distribution = { n: 5 as unknown as string }
  send({ uniq: '1', action: 'generate', distribution }, { uniq: '2', calculate: true, distribution }, { uniq: '3' })
  expect(posts).toMatchObject([
    { uniq: '1', error: -98 },
    { uniq: '2', error: -98 },
    { uniq: '3', error: -99 },
  ])
})

test('a simulation leaves room for questions; a second one has to wait', async () => {
  const { posts, send } = startHost()
  const run = { calculate: true as const, distribution: { contract: '1nN' }, maxboards: 3 }
  // While "run" is under way, "late" is dropped without a post, not queued, whereas the question
  // is answered between two steps of the simulation.
  send({ ...run, uniq: 'run' }, { ...run, uniq: 'late' }, ask('1'))
  expect(posts.map(({ uniq }) => uniq)).toEqual(['run', '1'])
  await expect.poll(() => posts.at(-1)).toMatchObject({ uniq: 'run', state: 'finished' })
  expect(posts.some(({ uniq }) => uniq === 'late')).toBe(false)
  // The first simulation has ended, so this one is accepted and posts at once.
  send({ ...run, uniq: 'next' })
  expect(posts.at(-1)).toMatchObject({ uniq: 'next' })
  // Ends the simulation just started, so it does not run on after the test.
  send({ action: 'stopcalculate' })
})
