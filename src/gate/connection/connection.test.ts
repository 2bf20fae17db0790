/*
 * Checks how the connection picks an address, dials, races, waits and recovers, using fake sockets
 * that open, fail or drop on request and a clock moved by hand. A connect leads to an adopted
 * early socket, a race or a single dial; every failure or drop then leads to a pause and the next
 * dial. Expected times are exact because the random factor of the pause is fixed: unless a test
 * changes it, a pause lasts just its nominal length. page.socket is the newest socket and
 * page.sockets holds them all in order of opening.
 */
import { expect, test } from 'vitest'
import { FakeSocket, makeGate, makeOnline, URL_A } from '../gate.fixture'

const URL_B = 'wss://b.site/_connect'
const URL_C = 'wss://c.site/_connect'

test('one address: dialled at once, and the page is told each step once', () => {
  const { gate, page, told } = makeGate()
  const phases = told('progress')
  // The null and the empty address are dropped, which leaves one, so there is no race.
  gate.connect([null, { url: '' }, { url: URL_A }])
  expect(page.socket.subprotocol).toBe('simpleplay')
  page.socket.open()
  expect(phases).toEqual([
    { phase: 'target', detail: { url: URL_A }, online: false },
    { phase: 'connecting', detail: { url: URL_A, attempt: 1 }, online: false },
    { phase: 'authenticating', detail: null, online: true },
    { phase: 'online', detail: { authMode: 'anonymous' }, online: true },
  ])
})

test('no address: an error, and nothing else', () => {
  const { gate, page, told } = makeGate()
  const errors = told('error')
  gate.connect([])
  // Waking normally dials at once, but without addresses there is nothing to dial.
  page.wake()
  expect(String(errors[0]?.error)).toBe('Error: gate: no valid address to connect to')
  expect([gate.connPhase.phase, page.sockets.length]).toEqual(['idle', 0])
})

test('several addresses without known speeds race; the second is measured and closed; the next load needs no race', async () => {
  const { gate, page, clock, told } = makeGate()
  const speeds = told('speedtest')
  gate.connect([{ url: URL_A }, { url: URL_B, priority: 2 }, URL_C])
  expect(gate.connPhase).toEqual({ phase: 'racing', detail: { targets: 3 }, online: false })
  // All three are opened before any time passes, the one with the higher priority first.
  const [b, a, c] = page.sockets as [FakeSocket, FakeSocket, FakeSocket]
  expect(b.url).toBe(URL_B)
  await clock.advance(40)
  a.open()
  await clock.advance(20)
  b.open()
  // The first to open wins. The second is closed (readyState 2) once its 60 ms are noted, so the
  // race also yields a speed for the loser.
  expect([gate.activeUrl, a.readyState, b.readyState]).toEqual([URL_A, 1, 2])
  expect(speeds).toEqual([
    { url: URL_A, ms: 40 },
    { url: URL_B, ms: 60 },
  ])
  // The third never answers; the race closes it without disturbing the winner.
  await clock.advance(5000)
  expect([c.readyState, gate.connPhase.online]).toEqual([2, true])

  // A new gate that shares just the stored speeds dials the faster address alone, although the
  // slower one is named first.
  const next = makeGate()
  next.page.stored.set('gate:speed', page.stored.get('gate:speed') ?? '')
  next.gate.connect([URL_B, URL_A])
  expect(next.page.sockets.map(socket => socket.url)).toEqual([URL_A])
  const later = makeGate()
  // After 25 hours the same speeds are too old, so both addresses race again.
  await later.clock.advance(25 * 3_600_000)
  later.page.stored.set('gate:speed', page.stored.get('gate:speed') ?? '')
  later.gate.connect([URL_B, URL_A])
  expect(later.page.sockets).toHaveLength(2)
})

test('a race that nobody wins goes on with single dials', async () => {
  const { gate, page, clock } = makeGate()
  gate.connect([URL_A, URL_B])
  page.sockets[0]?.drop()
  await clock.advance(5000)
  // The lost race counts as one failed dial. One is less than two addresses, so the short 200 ms
  // pause applies instead of a doubled one.
  expect(gate.connPhase).toEqual({ phase: 'waiting', detail: { retryInMs: 200, attempt: 1 }, online: false })
  await clock.advance(200)
  expect(page.sockets.map(socket => socket.url)).toEqual([URL_A, URL_B, URL_B])
})

/** Times of the dials, in ms after the first, when every dial fails at once. */
async function failingDials(addresses: string[], ms: number) {
  // Speeds that never expire, stored for every address, keep connect() from racing, so each dial
  // is a single one.
  const { gate, page, clock } = makeGate({ speedTtlMs: Number.POSITIVE_INFINITY })
  const dials: (string | number)[] = []
  const begin = clock.now()
  gate.on('connecting', ({ url }) => {
    dials.push(url[6] as string, clock.now() - begin)
    // The event is sent before the socket is made. The drop has to wait for a microtask, or it
    // would hit the previous socket or none.
    queueMicrotask(() => page.socket.drop())
  })
  page.stored.setJson('gate:speed', Object.fromEntries(addresses.map(url => [url, { ms: 1, ts: begin }])))
  gate.connect(addresses)
  await clock.advance(ms)
  return dials
}

test('failed dials: pauses double with each round over the addresses', async () => {
  // With one address each failure ends a round: 500 doubles to 1000, 2000, 4000 and 8000, then
  // 16,000 is cut to 15,000.
  expect(await failingDials([URL_A], 46_000)).toEqual([
    'a',
    0,
    'a',
    1000,
    'a',
    3000,
    'a',
    7000,
    'a',
    15_000,
    'a',
    30_000,
    'a',
    45_000,
  ])
  // Within a round the pauses are 200 ms. The third failure ends the round and waits 1000, so the
  // next begins at 400 + 1000 = 1400, and the one after at 1800 + 2000 = 3800.
  expect(await failingDials([URL_A, URL_B, URL_C], 3800)).toEqual([
    'a',
    0,
    'b',
    200,
    'c',
    400,
    'a',
    1400,
    'b',
    1600,
    'c',
    1800,
    'a',
    3800,
  ])
})

test.each<[name: string, trouble: (socket: FakeSocket) => void, ms: number, note: RegExp | undefined]>([
  ['a dial without an answer', () => {}, 8000, /not answered in 8000ms/],
  ['an error whose close never comes', socket => socket.fail(), 300, undefined],
])('%s is given up', async (_name, trouble, ms, note) => {
  const { gate, page, clock, notes } = makeGate()
  gate.connect(URL_A)
  const first = page.socket
  trouble(first)
  await clock.advance(ms)
  // The handler is removed as well, so a late open of the abandoned socket cannot bring it back
  // into use.
  expect([gate.connPhase.phase, first.readyState, first.onopen]).toEqual(['waiting', 2, null])
  if (note) expect(notes.join('\n')).toMatch(note)
  await clock.advance(1000)
  page.socket.open()
  expect(gate.connPhase.phase).toBe('online')
})

test('an address that cannot be dialled at all is told and passed', async () => {
  const { gate, page, clock, told } = makeGate()
  const errors = told('error')
  const { openSocket } = page
  // Stands for a socket constructor that throws. No socket exists then, so no close event would
  // ever lead to the next dial; the failure itself must start the pause.
  page.openSocket = () => {
    throw new SyntaxError('no such address')
  }
  gate.connect(URL_A)
  expect(errors).toMatchObject([{ url: URL_A, error: { message: 'no such address' } }])
  page.openSocket = openSocket
  await clock.advance(1000)
  expect(page.sockets).toHaveLength(1)
})

test('after a drop the first healthy address is dialled soon; after a restart of the gate dials stay close', async () => {
  const { page, clock, socket } = makeOnline()
  page.random = () => 0.99
  socket.drop()
  // The random factor is nearly at its greatest: 500 × (0.5 + 0.99) = 745.
  await clock.advance(745)
  expect(page.sockets).toHaveLength(2)
  page.socket.drop(1001)
  // Code 1001 caps the pause at 700 for a while, at most 700 × 1.49 = 1043 ms here. Without the
  // cap it would double with every failure and miss the 1050 ms steps.
  for (let dials = 3; dials < 10; dials++) {
    await clock.advance(1050)
    expect(page.sockets).toHaveLength(dials)
    page.socket.drop()
  }
})

test('the pause after a drop is short again once a connection has stood', async () => {
  const { page, clock, socket } = makeOnline()
  socket.drop()
  for (const pause of [500, 1000, 2000]) {
    await clock.advance(pause)
    page.socket.drop()
  }
  await clock.advance(4000)
  // Opening resets the pause. The drop that follows waits 500 ms again, not the 8000 that would
  // have come next.
  page.socket.open()
  page.socket.drop()
  await clock.advance(500)
  expect(page.sockets).toHaveLength(6)
})

// openAt is relative to the moment of connect(). The second case differs from the known address in
// a capital letter and the default port, and still counts as the same.
test.each<[name: string, early: object, ready: boolean, reason: string | undefined]>([
  ['still opening', { url: `${URL_A}` }, false, undefined],
  ['open, with frames', { url: 'wss://A.site:443/_connect', openAt: -50 }, true, undefined],
  ['dead', { url: URL_A, dead: true }, true, 'closed before connect()'],
  ['another protocol', { url: URL_A, sub: 'chat' }, true, 'another subprotocol: chat'],
  ['another address', { url: URL_B }, true, `not one of the addresses: ${URL_B}`],
  ['forgotten by the gate', { url: URL_A, openAt: -45_001 }, true, 'open and idle too long'],
])('an early socket: %s', (_name, { openAt, ...early }: { openAt?: number }, ready, reason) => {
  const { gate, page, clock, notes } = makeGate()
  const socket = new FakeSocket(URL_A)
  if (ready) socket.open()
  const now = clock.now()
  const opened = openAt !== undefined && { openAt: now + openAt }
  // Text with two lines, a blank one and a binary frame: the gate must get through all of them and
  // still learn the version.
  const buf = ['TIME 5\nVERSION 7', '\n', new Blob()]
  // The fields of the case come last, so they replace the defaults.
  page.early = { sub: 'simpleplay', at: now - 90, ws: socket, buf, ...early, ...opened }
  gate.connect(URL_A)
  expect(page.early).toBeUndefined()
  if (reason) {
    expect(notes).toContain(`early socket not used (${reason})`)
    // A refused early socket is closed and an ordinary dial takes its place.
    expect([socket.readyState, page.sockets.length]).toEqual([2, 1])
    return
  }
  expect(page.sockets).toHaveLength(0)
  // This one opens after connect(), so the gate must have put its own handlers on it by then.
  if (!ready) socket.open()
  expect(gate.connPhase.phase).toBe('online')
  if (!ready) return
  // What was received before the gate was there says nothing about the clock.
  expect([gate.report().version, gate.clockOffset, socket.sent]).toEqual(['7', 0, ['PING -idle=0']])
  // Begun 90 ms ago and opened 50 ms ago: the handshake took 40 ms, however late the gate took the
  // socket over.
  expect(gate.report().timings.current).toMatchObject({ how: 'early', handshakeMs: 40 })
})

test('the other addresses are measured now and then, without touching the connection', async () => {
  const { gate, page, clock } = makeGate()
  gate.connect([URL_A, URL_B])
  page.sockets[0]?.open()
  // The second address loses the race without a speed, which leaves it to be measured later.
  page.sockets[1]?.drop()
  await clock.advance(20 * 60_000)
  // Hides the test function of vitest within this test; here it is the socket that measures.
  const test = page.socket
  expect([test.url, page.sockets.length]).toEqual([URL_B, 3])
  await clock.advance(30)
  test.open()
  expect([test.readyState, gate.connectionSpeeds, gate.activeUrl]).toEqual([2, { [URL_A]: 0, [URL_B]: 30 }, URL_A])
})

test('without a network the page is told so, and the waking page dials at once', async () => {
  const { gate, page, clock, socket, told } = makeOnline()
  const phases = told('progress')
  // Must be set before the drop, so that the pause is shown as offline from the start and the page
  // hears it just once.
  page.isOffline = true
  socket.drop()
  page.networkLost()
  expect(phases).toEqual([{ phase: 'offline', detail: null, online: false }])
  // Still inside the 500 ms pause, so the dial that follows comes from waking and not from the
  // timer.
  await clock.advance(400)
  page.isOffline = false
  page.wake()
  // The first wake ended the pause and dialled. This one finds that dial still young and leaves it
  // alone.
  page.wake()
  expect(page.sockets).toHaveLength(2)
  page.wake()
  await clock.advance(2900)
  page.wake()
  expect(page.sockets).toHaveLength(2)
  // At 2900 ms the dial was still given time; at 3900 it is too old, so waking closes it and opens
  // a third socket.
  await clock.advance(1000)
  page.wake()
  expect([page.sockets.length, page.sockets[1]?.readyState]).toEqual([3, 2])
  page.socket.open()
  expect(gate.connPhase.phase).toBe('online')
  // Neither the pause cut short nor the abandoned dial may leave a timer behind that opens another
  // socket.
  await clock.advance(60_000)
  expect(page.sockets).toHaveLength(3)
})
