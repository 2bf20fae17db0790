/*
 * Plays a user's commands against a gate on a fake page: the tests open and drop sockets, write
 * the service's answers and move the clock, then look at what was sent, what the command's promise
 * gave and what the user was shown. Most of them turn on one question: whether a command may still
 * go out, or go out again, after a lost line, a change of user, an ended moment or a long sleep.
 * The tags in the replies count the commands of a test in the order they were given.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { Scope } from '../base/scope'
import { fillSlot } from '../base/slots'
import { GameGate } from './game-gate'
import { FakePage, URL_A } from './gate.fixture'
import { session } from './session'
import type { SendOptions } from './types'

let page: FakePage
let gate: GameGate
/**
 * What the user was shown, in order, gathered from the `showResponse` slot.
 */
let shown: unknown[]

// A fresh page and gate for each test, with user 17 at the keyboard. Slots and session are shared
// by the whole process, so they are filled anew here.
beforeEach(() => {
  page = new FakePage()
  gate = new GameGate(page, { logging: () => {} })
  shown = []
  fillSlot('showResponse', reply => shown.push(reply))
  fillSlot('ME', () => ({ type: session.uid === '-5' ? 'uuid' : '' }))
  // The slot may be called for each command or topic, but one `connect` is enough.
  let isConnecting = false
  fillSlot('gateConnect', () => {
    if (isConnecting) return
    isConnecting = true
    gate.login('t').connect(URL_A)
  })
  session.uid = '17'
  env.lastInteractTime = page.clock.now() - 5000
})

/**
 * The second at the start gives a dropped connection time to dial again, so that `page.socket` is
 * the new one. The last step of 0 ms lets waiting promises run, and with them the held commands go
 * out.
 */
async function signIn(uid = '17') {
  await page.clock.advance(1000)
  page.socket.open()
  page.socket.receive(`AUTH {"uid":"${uid}"}`)
  await page.clock.advance(0)
}

/**
 * Takes what was sent since it was last asked, so a bare `commands()` clears the lines that do not
 * matter.
 */
const commands = () => page.socket.news().filter(line => line.startsWith('CALL'))

// Subscribing to `_me` opens no socket, while `room_9` does.
test('only topics of the service and calls connect', () => {
  gate.subscribe('_me', () => {})
  expect(page.sockets).toHaveLength(0)
  gate.subscribe('room_9', () => {})
  expect(page.sockets).toHaveLength(1)
})

// The user's command carries an `-idemp` number, and after the drop it is still answered under tag
// 1 on the second socket. The automatic one has no such number and fails as soon as the line is
// lost.
test("the user's commands wait for the connection and survive it; the client's own do not", async () => {
  gate.focusLosses = 3
  const sit = gate.sendPlay('type=sit')
  const alive = gate.sendPlay('type=void', { automatic: true })
  await signIn()
  expect(commands()).toEqual([
    expect.stringMatching(/^CALL -tag=1 -idemp=\d+ ludrano.PLAY type=sit focus=3 $/),
    'CALL -tag=2 ludrano.PLAY type=void interacted=0 ',
  ])
  page.socket.drop()
  expect(await alive).toEqual({ ok: false, failure: 'gate: connection lost' })
  await signIn()
  page.socket.receive('REPLY 1 {"ok":true,"toast":"Sit down"}')
  expect([await sit, shown.at(-1)]).toEqual([
    { ok: true, toast: 'Sit down' },
    { ok: true, toast: 'Sit down' },
  ])
})

// Without a user the command fails at once and does not even open a socket.
test('nobody signed in, nothing to play', async () => {
  session.uid = undefined
  expect([await gate.sendPlay('type=sit'), page.sockets.length]).toEqual([{ ok: false }, 0])
})

const FAILED = { ok: false, failure: expect.any(String) }
const LATE = { ok: false, failure: 'REPLY error: Too late', error: 'Too late' }
const AWAY = { ok: false, failure: 'REPLY error: service is not connected' }
/**
 * What the user sees in place of a technical failure.
 */
const NO_ANSWER = { error: '{Noanswertryagain}' }

// Each row gives the reply, the `shows` option, the result for the caller and what the user sees.
// `needcrells` makes `ok` false without any error, a plain word comes back as `word`, and an empty
// reply counts as done. Left out, `shows` lets failures be seen; a service that is away is then
// told as no answer, and with 'reply' as it is.
test.each<[reply: string, shows: SendOptions['shows'], result: object, told: object[]]>([
  ['{"error":"{Notfound}"}', undefined, { ok: false, error: '{Notfound}' }, [{ ok: false, error: '{Notfound}' }]],
  ['{"jump":"room_3"}', 'nothing', { ok: true, jump: 'room_3' }, []],
  ['{"needcrells":30}', 'nothing', { ok: false, needcrells: 30 }, []],
  ['text', 'nothing', { word: 'text' }, []],
  ['', 'nothing', { ok: true, word: '' }, []],
  ['error: internal', 'nothing', { ok: false, failure: 'internal' }, []],
  ['error: REPLY error: Too late', undefined, LATE, [LATE]],
  ['error: REPLY error: Too late', 'nothing', LATE, []],
  ['error: REPLY error: service is not connected', undefined, AWAY, [NO_ANSWER]],
  ['error: REPLY error: service is not connected', 'reply', AWAY, [AWAY]],
])('REPLY %s, of which the user sees %s', async (reply, shows, result, told) => {
  gate.subscribe('server', () => {})
  await signIn()
  const call = gate.sendCommand('type=chat', { verb: 'CHAT', shows })
  expect(commands()).toEqual(['CALL -tag=1 ludrano.CHAT type=chat '])
  page.socket.receive(`REPLY 1 ${reply}`)
  expect([await call, shown]).toEqual([result, told])
  // Compared by identity: the two rows that share `AWAY` set the outage time, and the others leave
  // it at 0.
  expect(gate.lastOutageTime).toBe(result === AWAY ? page.clock.now() : 0)
})

test('after a lost line a command goes out only while its moment lasts, though it was written before', async () => {
  // Two moments of one table: `over` ends while its commands wait, `turn` lasts.
  const table = new Scope()
  const [over, turn] = [table.child(), table.child()]
  // The wording tells the caller whether the command can have reached the service: `move` was
  // written before the drop, the others were not.
  const NOT_DONE = { ok: false, failure: expect.stringContaining('withdrawn:') }
  const MAY_BE_DONE = { ok: false, failure: expect.stringContaining('withdrawn without its answer') }
  gate.subscribe('server', () => {})
  await signIn()
  const written = gate.sendPlay('type=move', { within: over })
  expect(commands()).toHaveLength(1)
  page.socket.drop()
  const waiting = gate.sendPlay('type=resign', { within: over })
  await page.clock.advance(13_000)
  const early = gate.sendPlay('type=undo', { within: over })
  const kept = gate.sendPlay('type=draw', { within: turn })
  let settle = () => {}
  // While the table is in doubt its commands are held, even once the user is signed in, because it
  // is not yet known which moments are over.
  table.doubt = new Promise<void>(resolve => (settle = resolve))
  await signIn()
  over.end()
  await page.clock.advance(0)
  expect(commands()).toEqual([])
  // Cleared before the promise resolves, so that whoever waited on it finds no doubt left.
  table.doubt = undefined
  settle()
  await page.clock.advance(0)
  // Of the four commands just `draw` goes out, as its moment still lasts; it was the fourth given,
  // so its reply has tag 4.
  expect(commands()).toEqual([expect.stringContaining('type=draw')])
  expect(await Promise.all([written, waiting, early])).toEqual([MAY_BE_DONE, NOT_DONE, NOT_DONE])
  expect(shown).not.toContainEqual(NO_ANSWER)
  page.socket.receive('REPLY 4 {"ok":1}')
  expect(await kept).toEqual({ ok: 1 })
})

// The last command is 19 s old at the first check, under the limit of 20 s, and 20 s old at the
// second, so one `void` is sent.
test('the service hears that the user is there, unless a command told it', async () => {
  gate.subscribe('server', () => {})
  await signIn()
  void gate.sendCommand('type=x')
  commands()
  await page.clock.advance(19_000)
  gate.checkAlive(20_000)
  await page.clock.advance(1000)
  gate.checkAlive(20_000)
  expect(commands()).toEqual([expect.stringContaining('PLAY type=void interacted=')])
})

// The sign-in is refused, and the call is held for 12,000 ms in all: at 11,999 it still waits, and
// one more fails it.
test('a call does not wait for a sign-in for ever', async () => {
  const failed = vi.fn()
  gate.call('a').catch(failed)
  page.socket.open()
  page.socket.receive('AUTH {"error":"bad token"}')
  await page.clock.advance(11_999)
  expect(failed).not.toHaveBeenCalled()
  await page.clock.advance(1)
  expect(failed.mock.calls[0]?.[0].message).toBe('gate: connected but not authenticated yet')
})

// User 17 gives both commands before any socket is open, and then 18 signs in: neither may go out
// in the name of 18. If the change comes at once nothing is shown; after 13 s the owner has
// already been told, once for the two commands.
test.each([
  ['at once', 0, []],
  ['after its owner was told that no answer came', 13_000, [NO_ANSWER]],
])("a command given while the socket is down is not the next user's, who signs in %s", async (_, later, told) => {
  const sit = gate.sendPlay('type=sit')
  const out = gate.sendCommand('type=logout')
  await page.clock.advance(later)
  session.uid = '18'
  page.socket.open()
  page.socket.receive('AUTH {"uid":"18"}')
  await page.clock.advance(0)
  expect([await sit, await out, commands(), shown]).toEqual([FAILED, FAILED, [], told])
})

// The session changes between the command and its reply. Coming from 17 the reply is not shown to
// 18, but a guest, here -5, may have become 18 by this very command, so it is shown.
test.each([
  ['17', 0],
  ['-5', 1],
])('what comes of a command is shown to who gave it, and a guest may have signed in since: %s', async (uid, times) => {
  session.uid = uid
  gate.subscribe('server', () => {})
  await signIn(uid)
  const enter = gate.sendCommand('type=register')
  session.uid = '18'
  page.socket.receive('REPLY 1 {"needcrells":30}')
  expect([await enter, shown.length]).toEqual([{ ok: false, needcrells: 30 }, times])
})

// The socket is signed in as the guest when 17 gives a command, so it must wait for the new AUTH.
// If that names 17 it goes out once; if it is refused the command fails, and is not sent under the
// guest's sign-in.
test.each([
  ['{"uid":"17"}', 1],
  ['{"error":"bad token"}', 0],
])('a command of who takes the place of a guest is never done for the guest: AUTH %s', async (answer, count) => {
  session.uid = '-5'
  gate.subscribe('server', () => {})
  page.socket.open()
  page.socket.receive('AUTH {"uid":"-5"}')
  gate.login('t17')
  session.uid = '17'
  const greeting = gate.sendCommand('type=login')
  await page.clock.advance(3000)
  expect(commands()).toEqual([])
  page.socket.receive(`AUTH ${answer}`)
  await page.clock.advance(12_000)
  expect(commands()).toHaveLength(count)
  page.socket.receive('REPLY 1 {"ok":true}')
  expect(await greeting).toEqual(count ? { ok: true } : FAILED)
})

test('a page that wakes up on a dead line sends commands on the next one; what was lost before is told', async () => {
  gate.subscribe('server', () => {})
  await signIn()
  const lost = gate.sendCommand('type=mute')
  const { now } = page.clock
  // Moves the time by 100 s without running any timers, as when a computer sleeps; the old method
  // is called on its clock to keep its `this`.
  page.clock.now = () => now.call(page.clock) + 100_000
  page.wake()
  const invite = gate.sendCommand('type=invite')
  await page.clock.advance(2000)
  // `mute` was written on the dead line and is given up and told, while `invite`, given after
  // waking, waits for the next socket and is answered under tag 2.
  expect([await lost, shown]).toEqual([FAILED, [NO_ANSWER]])
  await signIn()
  expect(commands()).toEqual([expect.stringContaining('type=invite')])
  page.socket.receive('REPLY 2 {"ok":true}')
  expect(await invite).toEqual({ ok: true })
})

// Both commands have 200 ms of patience and no line. The one whose moment has ended fails as well,
// and the user is told of each; a later sign-in sends neither.
test('a command is given up when the line does not come in time, and the user told', async () => {
  gate.subscribe('server', () => {})
  await signIn()
  page.socket.drop()
  const registers = gate.sendPlay('type=reg', { patienceMs: 200 })
  const moment = new Scope()
  const former = gate.sendPlay('type=friendgame', { patienceMs: 200, within: moment })
  moment.end()
  await page.clock.advance(200)
  expect([await registers, (await former).ok, shown]).toEqual([FAILED, false, [NO_ANSWER, expect.anything()]])
  await signIn()
  expect(commands()).toEqual([])
})

// Nine hours pass at once. `move` was written before and `sit` was waiting, and both are too old
// to be sent afterwards; `reg` is given after the leap, so its time starts there and it goes out
// under tag 3.
test('a command that waited while the computer slept is too late, also if it was written before', async () => {
  gate.subscribe('server', () => {})
  await signIn()
  const written = gate.sendPlay('type=move')
  page.socket.news()
  page.socket.drop()
  const waiting = gate.sendPlay('type=sit')
  await page.clock.advance(12_000)
  const { now } = page.clock
  page.clock.now = () => now.call(page.clock) + 9 * 3_600_000
  const waitsForLine = gate.sendPlay('type=reg')
  page.wake()
  await signIn()
  expect(commands()).toEqual([expect.stringContaining('type=reg')])
  expect([await written, await waiting]).toEqual([FAILED, FAILED])
  page.socket.receive('REPLY 3 {"ok":true}')
  expect(await waitsForLine).toEqual({ ok: true })
})

test("a remembered user's command waits for the sign-in, and one that is given up is told", async () => {
  // The empty slot keeps the gate from logging in by itself, so the socket is open without a LOGIN
  // until the test sends one 2.5 s later.
  fillSlot('gateConnect', () => {})
  gate.connect(URL_A)
  page.socket.open()
  const sit = gate.sendPlay('type=sit')
  await page.clock.advance(2500)
  gate.login('t')
  await page.clock.advance(0)
  page.socket.receive('AUTH {"uid":"17"}')
  await page.clock.advance(0)
  expect(commands()).toEqual([expect.stringContaining('type=sit')])
  // The command went out but gets no reply; within a minute it is given up and the user is told.
  await page.clock.advance(60_000)
  expect([await sit, shown]).toEqual([FAILED, [NO_ANSWER]])
})

// An equal command that is still unanswered gives back the same promise, and the notice from
// `tellPresent` in between does not break that. Another scope makes it a new one.
test('a command pressed again before its answer is the same one; after another, in another moment or answered it is new', async () => {
  const [turn, next] = [new Scope(), new Scope()]
  const first = gate.sendPlay('type=claim', { within: turn })
  gate.tellPresent()
  expect(gate.sendPlay('type=claim', { within: turn })).toBe(first)
  void gate.sendPlay('type=claim', { within: next })
  // Of 1, 1, 0, 1 the second is merged with the first, but the last follows a different setting
  // and must be sent, or the service would be left at 0.
  for (const on of [1, 1, 0, 1]) void gate.sendPlay(`type=reg on=${on}`)
  await signIn()
  const sent = commands().map(line => /type=\S+(?: on=\d)?/.exec(line)?.[0])
  expect(sent).toEqual(['type=claim', 'type=interact', 'type=claim', 'type=reg on=1', 'type=reg on=0', 'type=reg on=1'])
  // Tag 6 is the last `reg on=1`; once it is answered, the same press is a new command.
  page.socket.receive('REPLY 6 {"ok":true}')
  await page.clock.advance(0)
  void gate.sendPlay('type=reg on=1')
  await page.clock.advance(0)
  expect(commands()).toHaveLength(1)
})
