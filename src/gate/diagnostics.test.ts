/*
 * Drives a gate on a fake page with a clock that the tests move by hand, and compares what the
 * gate says of itself: the one-line summary, the notes and events for anomalies, and the timing
 * report. The expected durations are therefore exact sums of the steps taken.
 */
import { expect, test } from 'vitest'
import { makeGate, makeOnline, URL_A } from './gate.fixture'

test('the gate in one line', async () => {
  const { gate, page, clock } = makeGate()
  expect(gate.summary()).toBe('no connection (down) · drops 0 · ping — avg of 0 · no user calls · auth none')
  gate.login('t').connect(URL_A)
  page.socket.open()
  await clock.advance(2000)
  expect(gate.summary()).toMatch(/auth none \(LOGIN pending 2s!\)$/)
  page.socket.receive('AUTH {"uid":"17","anonymous":true}', 'VERSION 1.4')
  const call = gate.call('a')
  await clock.advance(30)
  page.socket.receive('REPLY 1 x')
  await call
  // Up since the socket opened: 2000 + 30 + 3,700,000 ms is 3702 whole seconds, so 61 minutes,
  // shown as 1h1m.
  await clock.advance(3_700_000)
  expect(gate.summary()).toBe(
    `${URL_A} · 1.4 · up 1h1m · drops 0 · ping 0ms avg of 123 · call 30ms avg, 30ms max of 1 · auth token(anon)`,
  )
})

test('an anomaly is noted each time and told once a minute', async () => {
  const { socket, notes, told, clock } = makeOnline()
  const anomalies = told('anomaly')
  socket.receive('REPLY 7 x', 'REPLY 7 x', 'REPLY 7 x')
  expect(notes.filter(note => note.startsWith('ANOMALY'))[2]).toMatch(/^ANOMALY misrouted-reply \(#3\): .*\{"tag":7\}$/)
  expect(anomalies).toMatchObject([{ code: 'misrouted-reply', count: 1, phase: 'online', connected: true, url: URL_A }])
  // The pause is checked with `<`, so after exactly 60,000 ms the fourth anomaly is told again.
  await clock.advance(60_000)
  socket.receive('REPLY 7 x')
  expect(anomalies).toHaveLength(2)
})

test('the report tells when each step happened', async () => {
  const { gate, page, clock, notes } = makeGate()
  await clock.advance(100)
  gate.subscribe('room_9', () => {})
  gate.login('t').connect([URL_A])
  await clock.advance(40)
  page.socket.open()
  await clock.advance(10)
  page.socket.receive('TIME 1', 'TOPIC room_9 SUBSCRIBED')
  await clock.advance(20)
  page.socket.receive('AUTH {"uid":"17"}')
  // Dialled at 100, open at 140, TIME at 150, AUTH at 170: the 0.17s count from the page's start,
  // the other figures from the step before them.
  expect(notes.at(-1)).toBe(
    `connection ready 0.17s into the page (dial ${URL_A}): handshake 40ms, first TIME +10ms, LOGIN→AUTH 30ms`,
  )
  const { timings } = gate.report()
  // The topic was asked for at 100 and the socket opened at 140, so an earlier dial could have
  // saved 40 ms.
  expect(timings).toMatchObject({
    connectCalledAt: 100,
    handshake: { count: 1, minMs: 40, medianMs: 40, maxMs: 40 },
    firstSubscriptions: [{ topic: 'room_9', calledAt: 100, waitedMs: 50 }],
    prewarmCouldSaveMs: 40,
    attempts: [{ url: URL_A, how: 'dial', failed: null }],
  })
  expect(timings.current).toEqual({
    url: URL_A,
    how: 'dial',
    dialAt: 100,
    handshakeMs: 40,
    timeMs: 10,
    authMs: 30,
    firstDataMs: 10,
    readyAt: 170,
    readyMs: 70,
  })
})
