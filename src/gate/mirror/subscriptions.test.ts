/*
 * Plays the service's side of a subscription on a fake socket and a hand-driven clock, and checks
 * which requests go out and what the holders hear. The tests follow a topic from its first holder
 * to its last, through ends and retries, and across a lost connection. `news()` hands out the
 * lines sent since it was last asked, so each call also clears the way for the next check. Time
 * passes only through `clock.advance`, which makes the moments of the retries exact.
 */
import { expect, test } from 'vitest'
import { Engine } from '../engine'
import { FakePage, makeGate, makeOnline, URL_A } from '../gate.fixture'
import type { Change } from '../types'

const settle = () => Promise.resolve()

function listener() {
  const changes: string[] = []
  const hear = (value: unknown, minor: string | null, { type }: Change) => changes.push(`${type} ${minor} ${value}`)
  return { changes, hear }
}

test('a topic is asked for once, replayed to later holders, and given up with the last', async () => {
  const { gate, socket } = makeOnline()
  const one = listener()
  const two = listener()
  const first = gate.subscribe('room_9', one.hear)
  socket.receive('TOPIC room_9 SUBSCRIBED', 'SET room_9.b 1', '.a 2', '.7 3')
  const second = gate.subscribe(' room_9.a ', two.hear)
  // Released before the turn is over, so its replay finds the handle released and gives nothing,
  // although it shares `two.hear` with the second holder.
  const tooLate = gate.subscribe('room_9', two.hear)
  tooLate.release()
  socket.receive('SET room_9.a 4', 'SET room_9.b 5')
  expect(two.changes).toEqual([])
  await settle()
  // The snapshot was taken on subscribing and still says 2, though the mirror holds 4 by now; the
  // later change waited behind it. `b` is filtered out, because this handle is for record `a`
  // alone.
  expect(two.changes).toEqual(['snapshot a 2', 'set a 4'])
  expect(one.changes).toEqual(['set b 1', 'set a 2', 'set 7 3', 'set a 4', 'set b 5'])
  expect([second.get(), first.get('b'), first.state]).toEqual(['4', '5', { 7: '3', a: '4', b: '5' }])

  first.release()
  first.release()
  // Three holders made one request. The repeated release does nothing, and the topic stays because
  // the second handle still holds it.
  expect(socket.news()).toEqual(['SUBSCRIBE room_9'])
  second.release()
  expect(socket.news()).toEqual(['UNSUBSCRIBE room_9'])
  // The answer to an earlier request must not bring the topic back.
  socket.receive('TOPIC room_9 SUBSCRIBED', 'SET room_9.a 6')
  expect(gate.get('room_9.a')).toBeUndefined()
})

test('what the gate gives by itself is kept without holders', () => {
  const { gate, socket } = makeOnline('17')
  socket.receive('TOPIC user_17 INCLUDED', 'SET user_17.regers 1')
  gate.subscribe('user_17', () => {}).release()
  expect(socket.news()).toEqual([])
  expect(gate.get('user_17.regers')).toBe('1')
})

test('an end is told once, and the topic asked for again in growing pauses until it is back', async () => {
  const { gate, socket, clock, notes } = makeOnline()
  const { changes, hear } = listener()
  gate.subscribe('game_3', hear)
  socket.receive('TOPIC game_3 SUBSCRIBED', 'SET game_3.a 1', 'TOPIC game_3 DONE')
  const asked: number[] = []
  const begin = clock.now()
  socket.onLine = line => {
    if (line !== 'SUBSCRIBE game_3') return
    asked.push((clock.now() - begin) / 1000)
    socket.receive('TOPIC game_3 DONE')
  }
  await clock.advance(95_000)
  // The pauses are 1, 2, 4, 8, 16, 30 and 30 seconds: doubling would give 32 for the sixth, but
  // the maximum cuts it. The next request would be due at 121, beyond the 95 seconds played here.
  expect(asked).toEqual([1, 3, 7, 15, 31, 61, 91])
  // The end came again after every retry, but an end equal to the one told last is kept from the
  // holders.
  expect(changes).toEqual(['set a 1', 'done DONE DONE'])

  const late = listener()
  socket.onLine = undefined
  gate.subscribe('game_3', late.hear)
  await settle()
  // The old records outlive the end, so a late holder gets them first and then the end. They go
  // when the topic is confirmed anew, as the check on `game_3.a` shows.
  expect(late.changes).toEqual(['snapshot a 1', 'done DONE DONE'])
  socket.receive('TOPIC game_3 SUBSCRIBED', 'SET game_3.b 2')
  expect(gate.get('game_3.a')).toBeUndefined()
  expect(notes.at(-1)).toMatch(/^game_3 is back \(was DONE, \d+ retr/)
  await clock.advance(60_000)
  // The first request, the seven retries and one more that the late holder set off. The minute
  // after the return adds none, so the pending retry was stopped.
  expect(socket.news().filter(line => line.startsWith('SUB'))).toHaveLength(9)
})

test('a refusal before the sign-in is through is not believed', async () => {
  const { gate, page, clock } = makeGate()
  const { changes, hear } = listener()
  gate.subscribe('team_1', hear)
  gate.login('t').connect(URL_A)
  page.socket.open()
  expect(page.socket.news()).toEqual(['SUBSCRIBE team_1', 'LOGIN -tag=auth token=t'])
  page.socket.receive('TOPIC team_1 DENIED', 'AUTH {"uid":"17"}')
  // No time passes, so the new request cannot come from the one-second retry of a withheld end:
  // the completed sign-in causes it.
  await clock.advance(0)
  expect(page.socket.news()).toEqual(['SUBSCRIBE team_1'])
  expect(changes).toEqual([])
  page.socket.receive('TOPIC team_1 DENIED', 'TOPIC team_1 NOTFOUND', 'TOPIC team_1 NOTFOUND')
  // After the sign-in the same refusal is believed. A different end is told as well, its
  // repetition is not.
  expect(changes).toEqual(['done DONE DENIED', 'done DONE NOTFOUND'])
})

test('after a restart of the gate, topics that are not found yet are asked for every second', async () => {
  const { gate, page, socket, clock, notes } = makeOnline()
  const { changes, hear } = listener()
  gate.subscribe('game_3', hear)
  socket.drop(1001)
  await clock.advance(700)
  page.socket.onLine = line => {
    if (line.startsWith('SUBSCRIBE')) page.socket.receive('TOPIC game_3 NOTFOUND')
  }
  page.socket.open()
  await clock.advance(14_900)
  // One request on opening and one for each of the next 14 seconds. Withheld ends are retried
  // after a fixed second, whatever the number of attempts.
  expect(page.socket.news().filter(line => line.startsWith('SUB'))).toHaveLength(15)
  expect(changes).toEqual([])
  // The note is written on the first attempt alone, or the log would fill with one line per
  // second.
  expect(notes.filter(note => note.includes('withheld'))).toEqual([
    'game_3 NOTFOUND right after a gate restart — withheld, asking again',
  ])
  await clock.advance(1000)
  // The request at 15 seconds gets the same answer, but now it counts and is told.
  expect(changes).toEqual(['done DONE NOTFOUND'])
})

test('a new connection rebuilds what is held, and keeps what only this page knows', async () => {
  const { gate, page, socket, clock, told } = makeOnline('17')
  const anomalies = told('anomaly')
  const room = gate.subscribe('room_9', () => {})
  gate.subscribe('_solo_1', () => {})
  gate.subscribe('_me', () => {})
  socket.receive('TOPIC room_9 SUBSCRIBED', 'MSET room_9.plrs 1 2', 'TOPIC user_17 INCLUDED', 'MSET user_17.regers 1 2')
  gate.feed('STATUS _solo_1 SUBSCRIBED\nSET _solo_1.deal AK\n')
  gate.setLocal('_me', { crells: 5 })
  socket.drop()
  // Losing the connection alone throws nothing away; the page can show the old values until the
  // new socket opens.
  expect(gate.get('room_9.plrs')).toBeDefined()
  await clock.advance(1000)
  page.socket.open()
  // The handle reads the mirror's own table, which was emptied in place, so it needs no new handle
  // to see later values.
  expect(room.state).toEqual({})
  expect([gate.get('_me.crells'), gate.get('_solo_1.deal')]).toEqual([undefined, 'AK'])
  expect(page.socket.news()).toEqual(['SUBSCRIBE room_9', 'LOGIN -tag=auth token=token-17'])

  page.socket.receive('AUTH {"uid":"17"}', 'TOPIC user_17 INCLUDED', 'MSET user_17.regers 2 3')
  // MSET adds to a map that exists, so a leftover from the old connection would show as a stray
  // `1`.
  expect([...(gate.getMap('user_17.regers')?.keys() ?? [])]).toEqual(['2', '3'])
  // The gate believes we still have what was just thrown away.
  page.socket.receive('TOPIC room_9 ALREADY')
  // ALREADY brings no records, and the mirror is empty by now. Giving the topic up and asking
  // again makes the service send them once more.
  expect(page.socket.news()).toEqual(['UNSUBSCRIBE room_9', 'SUBSCRIBE room_9'])
  expect(anomalies.map(each => each.code)).toEqual(['snapshot-lost'])
  page.socket.receive('TOPIC room_9 UNSUBSCRIBED', 'TOPIC room_9 SUBSCRIBED', 'MSET room_9.plrs 2')
  expect([...(room.getMap('plrs')?.keys() ?? [])]).toEqual(['2'])
})

test('nothing is left of topics that came and went', () => {
  const page = new FakePage()
  const engine = new Engine(page, { logging: () => {} })
  engine.connect(URL_A, {})
  page.socket.open()
  for (let id = 0; id < 100; id++) {
    const handle = engine.subscriptions.subscribe(`game_${id}`, () => {})
    // The private part is never confirmed itself; its record is accepted because its main topic
    // is.
    page.socket.receive(`TOPIC game_${id} SUBSCRIBED`, `SET game_${id}#1.hand A`)
    handle.release()
    // The late record arrives after the release and has to be refused, since writing it would open
    // a new table that nobody would drop.
    page.socket.receive(`SET game_${id}.late 1`, `TOPIC game_${id} UNSUBSCRIBED`)
  }
  expect(engine.mirror.names()).toEqual([])
})

test('a private part that the service closes holds nothing, and the followers of its topic hear of it', () => {
  const { gate, socket } = makeOnline()
  const heard: unknown[] = []
  gate.subscribe('game_5', (value, record, { secret }) => heard.push([secret, record, value]))
  socket.receive('TOPIC game_5 SUBSCRIBED', 'SET game_5.state play', 'SET game_5#kibi.hand A')
  socket.receive('TOPIC game_5#kibi DENIED')
  // Closing the part is told as a deletion without a record name, marked with the part's secret,
  // so that a holder does not take it for the end of the whole topic.
  expect(heard.slice(1)).toEqual([
    ['kibi', 'hand', 'A'],
    ['kibi', null, null],
  ])
  expect([gate.get('game_5.state'), gate.get('game_5#kibi.hand')]).toEqual(['play', undefined])
})

test('a topic that was given up twice before any answer is asked for by its next holder', () => {
  const { gate, socket } = makeOnline()
  for (let round = 0; round < 2; round++) gate.subscribe('gbrief_102', () => {}).release()
  socket.receive('TOPIC gbrief_102 SUBSCRIBED', 'TOPIC gbrief_102 UNSUBSCRIBED', 'TOPIC gbrief_102 SUBSCRIBED')
  // Throws away the requests of the two rounds, so that the check below sees the third holder's
  // alone.
  socket.news()
  gate.subscribe('gbrief_102', () => {})
  // The last answer said SUBSCRIBED, but it belongs to a round already given up. Taking it as
  // still valid would leave this holder without a request.
  expect(socket.news()).toEqual(['SUBSCRIBE gbrief_102'])
})
