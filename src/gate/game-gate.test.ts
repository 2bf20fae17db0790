import { beforeEach, expect, test, vi } from 'vitest'
import { env } from '../base/env'
import { fillSlot } from '../base/slots'
import { GameGate } from './game-gate'
import { FakePage, URL_A } from './gate.fixture'

let page: FakePage
let gate: GameGate
let shown: unknown[]

beforeEach(() => {
  page = new FakePage()
  gate = new GameGate(page, { logging: () => {} })
  shown = []
  fillSlot('showResponse', reply => shown.push(reply))
  let isConnecting = false
  fillSlot('gateConnect', () => {
    if (isConnecting) return
    isConnecting = true
    gate.login('t').connect(URL_A)
  })
  env.UIN = '17'
  env.lastInteractTime = page.clock.now() - 5000
})

async function signIn() {
  await page.clock.advance(1000)
  page.socket.open()
  page.socket.receive('AUTH {"uid":"17"}')
  await page.clock.advance(0)
}

const commands = () => page.socket.news().filter(line => line.startsWith('CALL'))

test('only topics of the service and calls connect', () => {
  gate.subscribe('_me', () => {})
  expect(page.sockets).toHaveLength(0)
  gate.subscribe('room_9', () => {})
  expect(page.sockets).toHaveLength(1)
})

test("the user's commands wait for the connection and survive it; the client's own do not", async () => {
  gate.focusLosses = 3
  const sit = gate.play('type=sit')
  const alive = gate.play('type=void', true)
  await signIn()
  expect(commands()).toEqual([
    expect.stringMatching(/^CALL -tag=1 -idemp=\d+ ludrano.PLAY type=sit focus=3 $/),
    'CALL -tag=2 ludrano.PLAY type=void interacted=0 ',
  ])
  page.socket.drop()
  expect(await alive).toEqual({ ok: false, error: 'gate: connection lost' })
  await signIn()
  page.socket.receive('REPLY 1 {"ok":true,"toast":"Sit down"}')
  expect([await sit, shown]).toEqual([{ ok: true, toast: 'Sit down' }, [{ ok: true, toast: 'Sit down' }]])
})

test('nobody signed in, nothing to play', async () => {
  env.UIN = undefined
  expect([await gate.play('type=sit'), page.sockets.length]).toEqual([false, 0])
})

test.each<[reply: string, quiet: boolean, result: unknown, shown: unknown[]]>([
  [
    '{"ok":false,"error":"{Notfound}"}',
    false,
    { ok: false, error: '{Notfound}' },
    [{ ok: false, error: '{Notfound}' }],
  ],
  ['{"jump":"room_3"}', true, { jump: 'room_3' }, []],
  ['text', false, 'text', []],
  ['error: internal', false, null, []],
  ['error: REPLY error: Too late', false, null, [{ error: 'Too late' }]],
  ['error: REPLY error: Too late', true, null, []],
  ['error: REPLY error: service is not connected', false, null, [{ error: '{Noanswertryagain}' }]],
])('do: REPLY %s (quiet %s)', async (reply, quiet, result, expected) => {
  gate.subscribe('server', () => {})
  await signIn()
  const call = gate.do('type=chat', 'CHAT', { quiet })
  expect(commands()).toEqual(['CALL -tag=1 ludrano.CHAT type=chat '])
  page.socket.receive(`REPLY 1 ${reply}`)
  expect([await call, shown]).toEqual([result, expected])
})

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

test.each([
  ['at once', 0],
  ['after the command was parked', 13_000],
])("a command given while the socket is down is not the next user's, who signs in %s", async (_, later) => {
  const sit = gate.play('type=sit')
  const out = gate.do('type=logout')
  await page.clock.advance(later)
  env.UIN = '18'
  page.socket.open()
  page.socket.receive('AUTH {"uid":"18"}')
  await page.clock.advance(0)
  expect([await sit, await out, commands()]).toEqual([{ ok: false, error: expect.any(String) }, null, []])
})

test.each([
  ['{"uid":"17"}', 1],
  ['{"error":"bad token"}', 0],
])('a command of who takes the place of a guest is never done for the guest: AUTH %s', async (answer, count) => {
  env.UIN = '-5'
  gate.subscribe('server', () => {})
  page.socket.open()
  page.socket.receive('AUTH {"uid":"-5"}')
  gate.login('t17')
  env.UIN = '17'
  const greeting = gate.do('type=login')
  await page.clock.advance(3000)
  expect(commands()).toEqual([])
  page.socket.receive(`AUTH ${answer}`)
  await page.clock.advance(12_000)
  expect(commands()).toHaveLength(count)
  page.socket.receive('REPLY 1 {"ok":true}')
  expect(await greeting).toEqual(count ? { ok: true } : null)
})

test('a page that wakes up on a dead line sends commands on the next one; what was lost before is told', async () => {
  gate.subscribe('server', () => {})
  await signIn()
  const lost = gate.do('type=mute')
  const { now } = page.clock
  page.clock.now = () => now.call(page.clock) + 100_000
  page.wake()
  const invite = gate.do('type=invite')
  await page.clock.advance(2000)
  expect([await lost, shown]).toEqual([null, [{ error: '{Noanswertryagain}' }]])
  await signIn()
  expect(commands()).toEqual([expect.stringContaining('type=invite')])
  page.socket.receive('REPLY 2 {"ok":true}')
  expect(await invite).toEqual({ ok: true })
})

test("a remembered user's command waits for the sign-in, and one that is given up is told", async () => {
  fillSlot('gateConnect', () => {})
  gate.connect(URL_A)
  page.socket.open()
  const sit = gate.play('type=sit')
  await page.clock.advance(2500)
  gate.login('t')
  await page.clock.advance(0)
  page.socket.receive('AUTH {"uid":"17"}')
  await page.clock.advance(0)
  expect(commands()).toEqual([expect.stringContaining('type=sit')])
  await page.clock.advance(60_000)
  expect([await sit, shown]).toEqual([expect.objectContaining({ ok: false }), [{ error: '{Noanswertryagain}' }]])
})
