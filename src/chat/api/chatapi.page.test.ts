/*
 * Tests how requests for chats turn into calls, command lines and subscriptions of a gate, both
 * with the chat service and with the game service alone. A fake gate notes each call in order and
 * answers from one mock, while publish and tell play the server's part. Tests that need the
 * service start from openService, which reports it as up and leaves the list of calls empty. The
 * tables of cases cover the naming of chats, on which the rest depends.
 */
import { expect, test, vi } from 'vitest'
import { ManualClock, sleep } from '../../base/clock'
import type { RecordHandler, Reply, Subscription } from '../../gate/types'
import { normalize } from '../message'
import { ChatApi } from './chatapi'
import { belongsTo, keyOf, legacyRecipient } from './keys'
import { whyNotSent } from './send'

/** A gate that notes its calls, and lets the test answer them and publish records. */
function open(isWanted: boolean) {
  const clock = new ManualClock()
  const calls: string[] = []
  // One handler for each topic: a second subscription to the same topic replaces the first, so a
  // published record reaches only the latest.
  const handlers = new Map<string, RecordHandler>()
  const listeners = new Map<string, (value: never) => void>()
  const reply = vi.fn<() => Promise<Reply>>(async () => ({ ok: true }))
  const api = new ChatApi(
    {
      clock,
      call: (method, args) => {
        // JSON leaves out undefined arguments, so the call for a newest page shows no before_seq
        // at all.
        calls.push(args ? `${method} ${JSON.stringify(args)}` : method)
        return reply()
      },
      sendCommand: line => {
        calls.push(line)
        return reply()
      },
      subscribe: (topic, handler) => {
        handlers.set(topic, handler as RecordHandler)
        return { release: () => void handlers.delete(topic) } as Subscription
      },
      on: (name, listener) => {
        listeners.set(name, listener)
        return () => {}
      },
    },
    () => isWanted,
  )
  const publish = (topic: string, minor: string, value: unknown) =>
    handlers.get(topic)?.(value, minor, { type: 'send', minor, value })
  const tell = (name: string, value: object) => listeners.get(name)?.(value as never)
  return { api, clock, calls, reply, publish, tell }
}

/**
 * Lets the waiting promise steps run. The api subscribes to chat.state only after it has awaited
 * whether the service is wanted, and a state published earlier would find no handler.
 */
const turn = () => sleep(0)

async function openService() {
  const opened = open(true)
  const decision = opened.api.viaService()
  await turn()
  opened.publish('chat.state', 'state', 'up')
  expect(await decision).toBe(true)
  return opened
}

// Only the ids of teams and rooms keep their kind in a command; tables and events are addressed by
// the bare id, and a private chat by the other person.
test.each([
  ['game_77', 'table:77', '77'],
  ['team_5', 'team:5', 'team_5'],
  ['room:3', 'room:3', 'room_3'],
  ['event_9', 'event:9', '9'],
  ['18', 'dm:17:18', '18'],
])('%s has the key %s, and commands go to %s', (id, key, recipient) => {
  expect([keyOf(id, '17'), legacyRecipient(key, '17')]).toEqual([key, recipient])
})

// Two people make the same chat in either order, also with the hyphens of negative ids and uuids:
// "-4-17" is -4 and 17. A message that names no chat belongs to the one it came for.
test.each([
  ['dm:17:18', '18-17', true],
  ['dm:17:18', 'dm:18:17', true],
  ['dm:17:18', '17-19', false],
  ['dm:17:-4', '-4-17', true],
  ['dm:17:a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11', 'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11-17', true],
  ['room:3', 'room:4', false],
  ['table:77', 'game_77', true],
  ['team:5', undefined, true],
])('to the chat %s belongs a message of %s: %s', (key, chatid, belongs) => {
  expect(belongsTo(key, chatid)).toBe(belongs)
})

test('a message gets its writer, its moment and an id', () => {
  const expected = { f: '15', avatarid: 'a7', nick: 'Ann', chatid: 'room:3', at: 9000, id: 'room:3/9000/15' }
  // The writer's field is taken apart at its colons, and a time of 9 seconds becomes 9000
  // milliseconds, which also goes into the id. In the next case an id as large as a moment in
  // milliseconds serves as that moment.
  expect(normalize({ f: '15:a7:Ann', time: 9 }, 'room:3')).toMatchObject(expected)
  expect(normalize({ sender: 1, id: 1_767_000_000_000 })).toMatchObject({ f: '1', at: 1_767_000_000_000 })
  expect(normalize(7)).toBeUndefined()
})

test('a chat service that says "up" too late is not used', async () => {
  const { api, clock, publish } = open(true)
  const decision = api.viaService()
  await turn()
  // Exactly the time the api waits for a state. The later "up" is still noted in serviceState, but
  // the mode has been decided.
  await clock.advance(3000)
  await decision
  publish('chat.state', 'state', 'up')
  expect([await api.viaService(), api.serviceState, (await api.del('room:9', '1')).error]).toEqual([
    false,
    'up',
    'unsupported',
  ])
})

test('a command is cut to whole characters, and whatever is no refusal counts as sent', async () => {
  const { api, calls, reply } = open(false)
  // The quote and 1998 letters make 1999 bytes. The last letter takes two in UTF-8, which would
  // give 2001, so it is left out whole instead of being split at 2000.
  await api.send('room:9', `"${'a'.repeat(1998)}я`, 's1')
  expect(calls).toEqual([`type=chat recipient="room_9" seed='s1' data="%22${'a'.repeat(1998)}"`])
  reply
    .mockResolvedValueOnce({ word: '' })
    .mockResolvedValueOnce({ error: 'Slow down' })
    .mockResolvedValueOnce({ ok: false, failure: 'REPLY error: No', error: 'No' })
  const results = []
  // Three replies serve four sends, as "system" has no recipient and fails before the gate is
  // called.
  for (const key of ['room:9', 'room:9', 'room:9', 'system']) results.push(await api.send(key, 'Hi'))
  expect(results.map(({ ok, error }) => ok || error)).toEqual([true, 'Slow down', 'No', 'no such chat'])
})

test("a refusal of the chat service has its reason, and the gate's own troubles are not for people to read", async () => {
  const { api, reply } = await openService()
  reply.mockRejectedValueOnce(new Error('Too fast')).mockRejectedValueOnce(new Error('gate: connection lost'))
  expect([whyNotSent(await api.send('table:77', 'a')), whyNotSent(await api.send('table:77', 'b'))]).toEqual([
    'Too fast',
    '{Messagenotsent}',
  ])
})

test('what was missed is asked for a page after the other', async () => {
  const { api, calls, reply } = await openService()
  const page = (...numbers: number[]) => ({ messages: numbers.map(seq => ({ seq, text: 'x' })) }) as object as Reply
  // The pages end before nothing, before 7 and before 5. The third begins at 3, below the wanted
  // 4, so no fourth is asked for, and message 3 is filtered out.
  reply.mockResolvedValueOnce(page(7, 8)).mockResolvedValueOnce(page(5, 6)).mockResolvedValueOnce(page(3, 4))
  expect((await api.historyFrom('team:5', 4)).messages.map(({ seq }) => seq)).toEqual([4, 5, 6, 7, 8])
  expect(calls.map(call => /before_seq":(\d+)/.exec(call)?.[1])).toEqual([undefined, '7', '5'])
})

test('a table is joined once for all holders, again when the service forgot it, and left by the last', async () => {
  const { api, calls, tell, publish } = await openService()
  const message = vi.fn()
  const [one, other] = [api.subscribe('table:77', { message }), api.subscribe('table:77', { message })]
  await Promise.all([one.joined, other.joined])
  tell('auth', { ok: true })
  // With the first join and the one after auth this makes three. The topic of table 78 adds none,
  // since nobody holds that table.
  tell('status', { topic: 'game_77#chat', event: 'DONE' })
  tell('status', { topic: 'game_78#chat', event: 'DONE' })
  publish('game_77#chat', 'allchat', [{ text: 'Hi' }, { text: 'Elsewhere', chatid: 'table:78' }])
  expect(message.mock.calls).toMatchObject([[{ text: 'Hi' }, true]])
  one.release()
  // Released twice, yet counted once: otherwise the table would be left while the other still
  // holds it.
  one.release()
  expect(calls).toEqual(Array(3).fill('chat.join {"key":"table:77"}'))
  other.release()
  expect(calls.slice(3)).toEqual(['chat.leave {"key":"table:77"}'])
})

test('a table released during its join is left, and its history is not delivered', async () => {
  const { api, calls, reply } = await openService()
  const message = vi.fn()
  const held = api.subscribe('table:77', { message })
  // The release falls into the running join, so the leave goes out at once and the reply with its
  // history comes too late for the handlers.
  reply.mockImplementationOnce(async () => {
    held.release()
    return { messages: [{ text: 'Hi' }] }
  })
  await held.joined
  expect(calls.map(call => call.split(' ')[0])).toEqual(['chat.join', 'chat.leave'])
  expect(message).not.toHaveBeenCalled()
})
