/*
 * Drives the gate's sign-in through a fake page, socket and clock, and compares the lines written,
 * the events told and the connection phase. A test plays the service by feeding AUTH lines to the
 * socket. AUTH lines name no sign-in, so answers are matched to LOGIN lines purely by order, which
 * is why the order of calls matters here. Reading `news()` also uses up the lines read, so a later
 * check sees just what was written since.
 */
import { expect, test } from 'vitest'
import { makeGate, makeOnline, URL_A } from './gate.fixture'
import type { HostedClient, HostedSession } from './hosted'

/**
 * Lets pending promises run without moving the clock: a token source that is a function is awaited
 * before its LOGIN can be written.
 */
const settle = async () => {
  for (let turn = 0; turn < 5; turn++) await Promise.resolve()
}

/** A token that ends `seconds` from `now`. */
const tokenUntil = (now: number, seconds: number) =>
  `head.${btoa(JSON.stringify({ exp: now / 1000 + seconds }))}.signature`

test('a sign-in asked for early goes out with every connection, once on each', async () => {
  const { gate, page, clock, told, notes } = makeGate({ uuid: 'device-1' })
  const events = told('auth')
  gate.login('secret-token-17')
  expect(notes).toEqual(['login() queued (secret-t…): no live connection yet, will send once one opens'])
  gate.connect(URL_A)
  page.socket.open()
  // Fetches the same token that went out when the socket opened, so the sign-in skips it and one
  // LOGIN remains.
  gate.login(() => 'secret-token-17')
  await settle()
  expect(page.socket.news()).toEqual(['LOGIN -tag=auth token=secret-token-17 uuid=device-1'])
  page.socket.receive('AUTH {"uid":17}')
  expect(events).toEqual([{ ok: true, uid: '17', token: 'secret-token-17' }])
  expect([gate.uid, gate.connPhase.detail, page.tabStored.get('gate:token')]).toEqual([
    '17',
    { authMode: 'token' },
    'secret-token-17',
  ])
  // Closing forgets the token that was sent, so the next socket may carry the same one again; the
  // last source asked for is kept and fetched anew.
  page.socket.drop()
  expect(gate.uid).toBeUndefined()
  await clock.advance(1000)
  page.socket.open()
  await settle()
  expect(page.socket.news()).toHaveLength(1)
})

// Only an `error` refuses. An answer without a uid, even one that cannot be parsed, is accepted as
// a guest.
test.each<[json: string, mode: string | null, phase: string]>([
  ['{"uid":"17"}', 'token', 'online'],
  ['{}', 'guest', 'online'],
  ['{broken', 'guest', 'online'],
  ['{"error":"bad token"}', null, 'authenticating'],
])('AUTH %s', (json, mode, phase) => {
  const { gate, page } = makeGate()
  gate.login('t').connect(URL_A)
  page.socket.open()
  page.socket.receive(`AUTH ${json}`)
  expect([gate.report().authMode, gate.connPhase.phase]).toEqual([mode, phase])
  // Whoever was refused may try again with another token, or go on as nobody.
  gate.logout()
  expect(gate.connPhase).toMatchObject({ phase: 'online', detail: { authMode: 'anonymous' } })
})

test('only the last sign-in counts, and a refused token may be tried again', async () => {
  const { gate, page, told } = makeOnline()
  const events = told('auth')
  gate.login('first').login('second')
  await settle()
  // Two LOGINs are out, so two answers are owed and the first is void. This one uses up that void
  // place: no event, no uid, and the sign-in still counts as under way.
  page.socket.receive('AUTH {"uid":"-5"}')
  expect([gate.uid, gate.isSigningIn]).toEqual([undefined, true])
  page.socket.receive('AUTH {"error":"busy"}')
  // The refusal cleared the token last sent; otherwise the same token would be skipped as already
  // sent.
  gate.login('second')
  await settle()
  page.socket.receive('AUTH {"uid":"18"}')
  expect(events).toEqual([
    { ok: false, error: 'busy' },
    { ok: true, uid: '18', token: 'second' },
  ])
})

test('what only the user may tell goes out before the sign-out, and again with the next connection', async () => {
  const { gate, page, socket, clock } = makeOnline('17')
  gate.on('leaving', () => void gate.call('push.unregister', null, { allowAnonymous: true, retry: true }))
  gate.logout()
  const [told, ...more] = socket.news()
  // The event `leaving` is told before LOGOUT is written, so the call still goes out under the old
  // user.
  expect([told, more]).toEqual([expect.stringMatching(/^CALL .* push.unregister $/), ['LOGOUT']])
  socket.drop()
  gate.login('token-18')
  await clock.advance(1000)
  page.socket.open()
  page.socket.receive('AUTH {"uid":"18"}')
  expect(page.socket.news()).toContain(told)
})

test('a sign-out always wins over the sign-in before it', async () => {
  const { gate, page, told, notes } = makeOnline()
  const events = told('auth')
  let give = (_token: string) => {}
  gate.login(() => new Promise(resolve => (give = resolve)))
  gate.logout()
  give('too-late-token')
  await settle()
  // Not even a LOGOUT: the connection was nobody's and no LOGIN had been written, so the service
  // has nothing to undo.
  expect(page.socket.news()).toEqual([])

  gate.login('sent-already').logout().login('the-next-one')
  await settle()
  expect(page.socket.news().map(line => line.split('=').at(-1))).toEqual(['sent-already', 'LOGOUT', 'the-next-one'])
  // Answers 'sent-already'. The sign-out made that answer void, and the next sign-in adds a valid
  // one behind it: two owed, the first to discard.
  page.socket.receive('AUTH {"uid":"17"}')
  expect(gate.uid).toBeUndefined()
  page.socket.receive('AUTH {"uid":"18"}')
  expect(gate.uid).toBe('18')
  const signedOut = { ok: false, error: 'signed out' }
  expect(events).toEqual([signedOut, signedOut, { ok: true, uid: '18', token: 'the-next-one' }])
  expect(notes.join('\n')).toMatch(/a logout came after.*AUTH discarded \(uid 17\)/s)
  // One was stopped before it was sent, the other was overtaken on the wire.
  expect(gate.report().loginsCancelled).toBe(2)
})

test("the tab's token signs in again, unless it is about to end", () => {
  const { gate, page, clock } = makeGate()
  // A stored token must outlast the next 30 seconds: 60 is enough and goes out, while the 20 below
  // is forgotten and the connection becomes nobody's at once.
  const living = tokenUntil(clock.now(), 60)
  page.tabStored.set('gate:token', living)
  gate.connect(URL_A)
  page.socket.open()
  expect(page.socket.news()).toEqual([`LOGIN -tag=auth token=${living}`])

  const other = makeGate()
  other.page.tabStored.set('gate:token', tokenUntil(clock.now(), 20))
  other.gate.connect(URL_A)
  other.page.socket.open()
  expect([other.page.socket.news(), other.page.tabStored.get('gate:token')]).toEqual([[], undefined])
  expect(other.gate.connPhase.phase).toBe('online')
})

test.each<[name: string, source: () => Promise<string | null>, reason: string]>([
  ['gives none', async () => null, 'login() gave no token'],
  ['fails', () => Promise.reject(new Error('offline')), 'the token source failed'],
])('a token source that %s leaves the connection to nobody', async (_name, source, reason) => {
  const { gate, page, notes, told } = makeGate()
  const errors = told('error')
  gate.login(source).connect(URL_A)
  page.socket.open()
  expect(gate.connPhase.phase).toBe('authenticating')
  await settle()
  expect(gate.connPhase.detail).toEqual({ authMode: 'anonymous' })
  expect(notes).toContain(`no login on this connection (${reason}) — anonymous`)
  // Giving no token is a normal outcome; only a source that throws or rejects is also told as an
  // error.
  expect(errors).toHaveLength(reason.includes('failed') ? 1 : 0)
})

test('the hosted session signs in, again after a refusal, and out', async () => {
  const { gate, page, clock } = makeGate()
  let change = (_event: string, _session: HostedSession | null) => {}
  const client: HostedClient = {
    auth: {
      onAuthStateChange: listener => (change = listener),
      getSession: async () => ({ data: { session: { access_token: 'hosted-1' } } }),
    },
  }
  gate.useSupabase(Promise.resolve(client)).connect(URL_A)
  page.socket.open()
  await settle()
  // The client and its session each come through a promise, so the chain before the LOGIN is
  // longer here.
  await settle()
  // The pause doubles with each refusal in a row: 2000 ms after the first, 4000 after the second.
  // One millisecond earlier nothing may be out. The LOGIN that ends a round is read at the start
  // of the next, and the last one below.
  for (const pause of [2000, 4000]) {
    expect(page.socket.news()).toEqual(['LOGIN -tag=auth token=hosted-1'])
    page.socket.receive('AUTH {"error":"busy"}')
    await clock.advance(pause - 1)
    expect(page.socket.news()).toEqual([])
    await clock.advance(1)
  }
  page.socket.receive('AUTH {"uid":"17"}')
  // A renewed token is sent though the user is already signed in. Its answer is still owed when
  // the session ends, so LOGOUT follows it.
  change('TOKEN_REFRESHED', { access_token: 'hosted-2' })
  change('SIGNED_OUT', null)
  expect(page.socket.news()).toEqual(['LOGIN -tag=auth token=hosted-1', 'LOGIN -tag=auth token=hosted-2', 'LOGOUT'])
  expect(gate.connPhase.detail).toEqual({ authMode: 'anonymous' })
})
