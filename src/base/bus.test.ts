/*
 * Checks the event bus against a page replaced by arrays: `posted` holds the names sent to the
 * window, `idle` the runs asked of the idle time. Nothing arrives by itself, so a test plays the
 * page's part by calling `runIdle` or `bus.received`.
 */
import { beforeEach, expect, test } from 'vitest'
import { EventBus } from './bus'

declare module './bus' {
  interface BusEvents {
    testevent: number
  }
}

let posted: string[]
let idle: (() => void)[]
let bus: EventBus
/**
 * `splice(0)` empties the list before running it, so a run requested meanwhile waits for the next
 * call.
 */
const runIdle = () => idle.splice(0).forEach(run => run())

beforeEach(() => {
  posted = []
  idle = []
  bus = new EventBus({ post: name => posted.push(name), whenIdle: run => idle.push(run), isComplete: () => true })
})

test('a firing reaches handlers that join it, and skips those that left', async () => {
  const calls: string[] = []
  const leaving = () => calls.push('leaving')
  const waiting = bus.next('testevent')
  bus.on('testevent', () => {
    bus.off('testevent', leaving)
    bus.on('testevent', () => calls.push('joined'))
  })
  bus.on('testevent', leaving)
  bus.fire('testevent', 1)
  bus.fire('testevent', 2)
  expect(await waiting).toBe(1)
  // Firing 1 adds one joiner and reaches it; firing 2 reaches that one and a second: 1 + 2 = 3.
  expect(calls).toEqual(['joined', 'joined', 'joined'])
})

test('"ready" runs at once in a complete document', () => {
  const values: string[] = []
  bus.on('ready', value => values.push(value))
  bus.fire('ready', 'again')
  expect(values).toEqual(['ready'])
})

test('idle functions run once, and a failing one costs the others nothing', () => {
  const calls: string[] = []
  const second = () => {
    // False even while it runs: a task leaves the batch before its call, so it can queue itself
    // again.
    calls.push(`second ${bus.isdelayed(second)}`)
    if (calls.length === 1) bus.delay(second)
  }
  const dropped = () => calls.push('dropped')
  bus.delay(() => {
    throw new Error('first')
  })
  bus.delay(second)
  bus.delay(second)
  bus.delay(dropped)
  bus.undelay(dropped)
  expect(idle).toHaveLength(1)
  runIdle()
  expect(bus.isdelayed(second)).toBe(true)
  runIdle()
  expect(calls).toEqual(['second false', 'second false'])
})

test('a name posted twice arrives once, and can be posted again from its handler', () => {
  let fired = 0
  bus.on('testevent', () => {
    if (++fired === 1) bus.delay('testevent')
  })
  expect(bus.delay('testevent')).toBe(true)
  bus.delay('testevent')
  expect(posted).toEqual(['testevent'])
  bus.received('testevent', {})
  // `received` forgets the name before firing; otherwise the handler's `delay` would post nothing.
  expect(posted).toEqual(['testevent', 'testevent'])
  expect(fired).toBe(1)
})
