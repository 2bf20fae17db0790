/*
 * Runs a gate against a page, clock and sockets that the tests control, and checks when Health
 * sends a PING, measures the clock or gives a connection up. Advancing the clock runs the timers
 * that fall due, while replacing clock.now moves the device's time without running them. The
 * expected numbers follow from two rhythms counted from the opening: a keep-alive PING after 30 s
 * and a check every 5 s.
 */
import { expect, test } from 'vitest'
import { makeGate, makeOnline, URL_A } from '../gate.fixture'

const URL_B = 'wss://b.site/_connect'

test('the line is kept alive, measured, and told how long the user has been away', async () => {
  const { gate, page, clock, socket } = makeOnline()
  const ahead = 700
  socket.time = undefined
  // The answer takes 40 ms and carries the time of 20 ms earlier, the middle of the way. Health
  // compares it with that same middle, so the offset is exactly 700.
  socket.onLine = () => clock.after(40, () => socket.receive(`TIME ${clock.now() - 20 + ahead}`))
  await clock.advance(20_000)
  page.input()
  await clock.advance(41_000)
  expect(socket.news()).toEqual(['PING -idle=10000', 'PING -idle=40000'])
  expect([gate.clockOffset, gate.report().avgResponseMs]).toEqual([ahead, 40])
  // 41 s without input is under the 60 s of AWAY, so no PING follows. Later 60,001 ms is over it.
  page.input()
  expect(socket.news()).toEqual([])
  await clock.advance(60_001)
  socket.news()
  page.input()
  expect(socket.news()).toEqual(['PING -idle=0'])
})

test('an answer that was held up does not put the clocks wrong', async () => {
  const { gate, clock, socket } = makeOnline()
  let wait = 40
  socket.time = undefined
  socket.onLine = () => {
    const time = clock.now() + 700
    clock.after(wait, () => socket.receive(`TIME ${time + 20}`))
  }
  await clock.advance(30_000)
  wait = 4000
  await clock.advance(30_000)
  expect(gate.clockOffset).toBe(700)
})

test("the service's time and a dead line are found out though the device's clock was put back", async () => {
  const { gate, clock, socket, told } = makeOnline()
  const sick = told('sick')
  const serviceTime = clock.now.bind(clock)
  socket.time = serviceTime
  clock.now = () => serviceTime() - 3_600_000
  await clock.advance(30_000)
  expect(gate.clockOffset).toBe(3_600_000)
  socket.time = undefined
  await clock.advance(45_000)
  expect(sick).toHaveLength(1)
})

type Made = ReturnType<typeof makeOnline>

// A limit must be exceeded, and only a check notices: 10 s for LOGIN shows at 15 s, 20 s for
// SUBSCRIBE at 25 s. The silent line first needs the PING at 30 s, then 15 s more.
test.each<[name: string, trouble: (made: Made) => void, afterSeconds: number, reason: RegExp]>([
  ['a sign-in', ({ gate }) => gate.login('t'), 15, /^LOGIN unanswered for 15s$/],
  ['a subscription', ({ gate }) => gate.subscribe('room_9', () => {}), 25, /^SUBSCRIBE room_9 unanswered for 25s$/],
  ['a silent line', ({ socket }) => (socket.time = undefined), 45, /^no inbound at all for 15s after a PING$/],
])('%s left unanswered makes the connection sick', async (_name, trouble, afterSeconds, reason) => {
  const made = makeOnline()
  const { gate, page, clock, socket, told } = made
  const sick = told('sick')
  trouble(made)
  await clock.advance(afterSeconds * 1000 - 1)
  expect(sick).toEqual([])
  await clock.advance(1)
  expect(sick).toEqual([{ reason: expect.stringMatching(reason) }])
  expect([gate.connPhase.phase, socket.readyState]).toEqual(['sick', 2])
  // The socket never reports its close.
  await clock.advance(2500)
  expect([gate.connPhase.phase, page.sockets.length]).toEqual(['connecting', 2])
})

test('a hidden page is never judged', async () => {
  const { page, clock, socket, told } = makeOnline()
  const sick = told('sick')
  page.hidden = true
  socket.time = undefined
  await clock.advance(300_000)
  expect(sick).toEqual([])
})

test('calls that time out make the connection sick only when the gate does not answer either', async () => {
  const { gate, clock, socket, notes, told } = makeOnline('17')
  const sick = told('sick')
  const fail = () => gate.call('a', null, { timeoutMs: 100 }).catch(() => {})
  void fail()
  void fail()
  // The check at 5 s sends a PING; the one at 10 s sees the answer and sets the streak back to 0.
  // So two new timeouts are needed below, with a PING at 15 s that is given up at 30 s.
  await clock.advance(10_000)
  expect(notes.at(-1)).toMatch(/^2 consecutive call timeouts, but the gate answers PING/)
  void fail()
  void fail()
  socket.time = undefined
  await clock.advance(20_000)
  expect(sick).toEqual([{ reason: '2 consecutive call timeouts, and the PING sent after them unanswered for 15s' }])
})

test('a sick address is left for another; reconnects that heal nothing come to a pause', async () => {
  const { gate, page, clock, notes } = makeGate()
  const opened: string[] = []
  gate.on('open', ({ url }) => opened.push(url))
  gate.connect([URL_A, URL_B])
  page.sockets[0]?.open()
  page.sockets[1]?.drop()
  gate.subscribe('room_9', () => {})
  const openAll = async (ms: number) => {
    for (let passed = 0; passed < ms; passed += 500) {
      if (page.socket.readyState === 0) page.socket.open()
      await clock.advance(500)
    }
  }
  await openAll(200_000)
  expect(opened.slice(0, 4).map(url => url[6])).toEqual(['a', 'b', 'a', 'b'])
  expect(notes.filter(note => note.includes('healed nothing'))).toEqual([
    expect.stringMatching(
      /^sick connection \(SUBSCRIBE room_9 .* — 3 forced reconnects healed nothing; trying again in 5 min$/,
    ),
  ])
  expect(gate.report().forcedReconnects).toBe(3)
  // The 300 s pause counts from the third forced reconnect, so it ends within this stretch. The
  // fourth then starts a new pause, which keeps a fifth from following.
  await openAll(300_000)
  expect(gate.report().forcedReconnects).toBe(4)
})

test('a page that wakes up tests a silent socket, or leaves it', async () => {
  const { gate, page, clock, socket, notes } = makeOnline()
  await clock.advance(29_000)
  page.wake()
  expect(socket.news()).toEqual(['PING -idle=29000'])
  // Timers stood still while the device slept.
  const { now } = clock
  // A PING does not end the silence, only its answer does. So it still counts from the opening, 29
  // + 50 = 79 s, beyond the 45 s allowed.
  clock.now = () => now.call(clock) + 50_000
  page.wake()
  expect(notes.at(-1)).toBe('wake: keep-alive silent 79s — assuming a zombie socket')
  expect([socket.readyState, gate.connPhase.phase]).toEqual([2, 'sick'])
  await clock.advance(2000)
  expect(notes.some(note => note.endsWith('(4998)'))).toBe(true)
})

test('a device that wakes up runs its timers first, and leaves a silent socket all the same', async () => {
  for (const isAnswered of [false, true]) {
    const { page, clock, socket } = makeOnline()
    if (!isAnswered) socket.time = undefined
    const { now } = clock
    await clock.advance(29_000)
    clock.now = () => now.call(clock) + 3_600_000
    // The keep-alive timer finds the last tick overdue and leaves it as it is, but sends a PING.
    // Only an answer renews the tick, and that decides whether wake() keeps the socket.
    await clock.advance(1000)
    page.wake()
    expect(socket.readyState).toBe(isAnswered ? 1 : 2)
  }
})

test('a page that comes back keeps its socket though its timers ran once a minute', async () => {
  const { page, clock, socket } = makeOnline()
  page.hidden = true
  // The tick at 30 s sees a hidden page and allows 60 s times 1.5, so 90 s. The 59 s of silence
  // below would exceed the 45 s of a visible page.
  await clock.advance(30_000)
  socket.news()
  const { now } = clock
  clock.now = () => now.call(clock) + 59_000
  page.hidden = false
  page.wake()
  expect(socket.news()).toEqual(['PING -idle=89000'])
  expect(socket.readyState).toBe(1)
})
