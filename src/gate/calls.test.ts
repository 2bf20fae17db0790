/*
 * Checks how calls become CALL lines on the wire, how replies find their call by tag, and what
 * happens to calls that cannot go out, lose their connection or wait for a sign-in. The tests play
 * the service: they feed lines into a fake socket and move a fake clock, then read what was
 * written and how each call ended. Reading news() also uses it up, so a test reads it once just to
 * discard earlier lines. Endings arrive through promise callbacks, which must get a turn before
 * they are compared.
 */
import { expect, test } from 'vitest'
import { makeGate, makeOnline, URL_A } from './gate.fixture'

/**
 * Gives promise callbacks several turns without moving the clock. One turn is not enough for a
 * held call, whose promise is resolved with another promise.
 */
const settle = async () => {
  for (let turn = 0; turn < 5; turn++) await Promise.resolve()
}

/** What became of a call: its value or its failure's text. */
function outcome(call: Promise<unknown>) {
  const seen: { value?: unknown; failure?: string } = {}
  // The object is returned empty and filled later. Handling the failure here also keeps an
  // expected refusal from surfacing as an unhandled rejection.
  call.then(
    value => (seen.value = value),
    failure => (seen.failure = failure.message),
  )
  return seen
}

// A bare 5 stays text and an empty reply becomes null. After "error:" the rest is trimmed, so
// nothing behind it still rejects, with an empty message.
test.each<[reply: string, seen: object]>([
  ['5', { value: '5' }],
  ['', { value: null }],
  ['{"ok":true}', { value: { ok: true } }],
  ['error:   no such table ', { failure: 'no such table' }],
  ['error:', { failure: '' }],
])('REPLY %s', async (reply, expected) => {
  const { gate, socket } = makeOnline('17')
  const first = outcome(gate.call('chat.send', { text: 'a\nb' }))
  const second = outcome(gate.call('ludrano.DO type=login'))
  // JSON escapes the line feed, so the command stays on one line. The second line ends in a space
  // because the separator is written even without arguments.
  expect(socket.news()).toEqual(['CALL -tag=1 chat.send {"text":"a\\nb"}', 'CALL -tag=2 ludrano.DO type=login '])
  // The answers come in reverse order, so only the tag can pair them with their calls.
  socket.receive(`REPLY 2 ${reply}`, 'REPLY 1 first')
  await settle()
  expect([first, second]).toEqual([{ value: 'first' }, expected])
})

test('calls that cannot go out are refused with the reason', async () => {
  const { gate, page, clock } = makeGate()
  const offline = outcome(gate.call('a'))
  gate.login('t').connect(URL_A)
  page.socket.open()
  page.socket.receive('AUTH {"error":"no"}')
  const refused = outcome(gate.call('b'))
  gate.logout()
  page.socket.news()
  const nobody = outcome(gate.call('c'))
  // A call that wants no reply resolves to false when refused, where the others reject.
  expect(await gate.send('d')).toBe(false)
  void gate.call('e', null, { allowAnonymous: true, noReply: true })
  expect(page.socket.news()).toEqual(['CALL -tag=0 e '])
  expect([offline.failure, refused.failure, nobody.failure]).toEqual([
    'gate: not connected',
    'gate: connected but not authenticated yet',
    'gate: call needs a logged-in connection (pass { allowAnonymous: true } if the gate allows anon_call)',
  ])
  const lost = outcome(gate.call('f', null, { allowAnonymous: true }))
  page.socket.drop()
  await clock.advance(0)
  // The pause after a drop is at least 250 ms, so these 100 ms run out before the next dial. The
  // call was never written, hence "not connected" rather than "call timed out".
  const waiting = outcome(gate.call('g', null, { allowAnonymous: true, retry: true, timeoutMs: 100 }))
  await clock.advance(100)
  expect([lost.failure, waiting.failure]).toEqual([
    'gate: connection lost',
    expect.stringMatching(/^gate: not connected \(/),
  ])
})

test('calls made during a sign-in wait for its end', async () => {
  const { gate, page } = makeGate()
  gate.login('t').connect(URL_A)
  page.socket.open()
  const call = outcome(gate.call('a'))
  // Had the call been written too early, it would be swallowed here and missing from the next
  // check. It gets its tag only when it is made again after AUTH.
  page.socket.news()
  page.socket.receive('AUTH {"uid":"17"}')
  expect(page.socket.news()).toEqual(['CALL -tag=1 a '])
  page.socket.receive('REPLY 1 done')
  await settle()
  expect(call.value).toBe('done')
})

test('a call that outlives its connection keeps its number, and its time runs on', async () => {
  const { gate, page, clock, socket, notes, told } = makeOnline('17')
  const orphans = told('orphanreply')
  const kept = outcome(gate.call('ludrano.PLAY a', null, { retry: true }))
  const slow = outcome(gate.call('ludrano.PLAY b', null, { retry: true, timeoutMs: 3000 }))
  const [first, second] = socket.news()
  // The idemp number is fixed when the call is made, so the line written after the reconnect must
  // equal this one exactly.
  expect(first).toMatch(/^CALL -tag=1 -idemp=\d+ ludrano.PLAY a $/)
  socket.drop()
  const later = outcome(gate.call('ludrano.PLAY c', null, { retry: true }))
  await clock.advance(1000)
  page.socket.open()
  page.socket.receive('AUTH {"uid":"17"}')
  // The first line is the new sign-in. Parked calls follow in the order they were made, including
  // the third, which is written here for the first time.
  expect(page.socket.news().slice(1)).toEqual([first, second, expect.stringMatching(/-tag=3 -idemp=\d+ .* c $/)])
  page.socket.receive('REPLY 1 done', 'REPLY 1 done', 'REPLY 3 done')
  // With the 1000 ms before the reconnect this makes 3000: writing a call again does not restart
  // its timer.
  await clock.advance(2000)
  page.socket.receive('REPLY 2 late', 'REPLY 0 x', 'REPLY 99 foreign')
  await settle()
  expect([kept.value, later.value, slow.failure]).toEqual([
    'done',
    'done',
    'gate: call timed out (tag=2 ludrano.PLAY b after 3000ms)',
  ])
  // The repeated reply to 1 and the late one to 2 carry tags issued here. 99 lies above the last
  // tag, 3, so it counts as misrouted, while tag 0 raises no event.
  expect(orphans.map(each => [each.tag, each.issued])).toEqual([
    [1, true],
    [2, true],
    [99, false],
  ])
  expect(notes).toContain('3 parked calls re-sent')
  expect(gate.report().anomalies).toEqual({ 'misrouted-reply': 1 })
})

test("one user's waiting command is never carried out as another's", async () => {
  const { gate, page, clock, socket } = makeOnline('17')
  const written = outcome(gate.call('ludrano.PLAY type=annulate', null, { retry: true }))
  socket.drop()
  const command = outcome(gate.call('ludrano.PLAY type=resign', null, { retry: true }))
  gate.login('token-18')
  await clock.advance(1000)
  page.socket.open()
  page.socket.receive('AUTH {"uid":"18"}')
  await settle()
  // The first command was written before the drop and may have been carried out, so it reports the
  // lost connection. The second never left, so the change of user is the reason given.
  expect([written.failure, command.failure]).toEqual([
    'gate: connection lost',
    'gate: the user who made this call is no longer signed in',
  ])
  expect(page.socket.news()).toEqual(['LOGIN -tag=auth token=token-18'])
})

test('a line feed in a method never makes two lines', () => {
  const { gate, socket } = makeOnline('17')
  void gate.call('a\nLOGOUT').catch(() => {})
  // The whole command is held back, not just the part after the line feed.
  expect(socket.news()).toEqual([])
  expect(gate.report().anomalies).toEqual({ 'embedded-newline': 1 })
})
