/*
 * Feeds service lines to a fake socket, or straight to the gate, and compares what handlers,
 * parsers and lookups get from them. A line is written into the mirror and told to its listeners
 * within the same call, so those changes can be checked at once. Replays of what is there already
 * run as microtasks and have to be awaited first. Records of a service topic count once the topic
 * is confirmed, hence the TOPIC lines ahead of the SET lines.
 */
import { expect, test } from 'vitest'
import { makeGate, makeOnline } from '../gate.fixture'
import type { Change } from '../types'

/**
 * One await is enough: the replay was queued as a microtask before it, so it runs ahead of the
 * code that follows.
 */
const settle = () => Promise.resolve()

/** A gate whose topic `t` is subscribed, with every change that its holder gets as "type record value". */
function follow(uid?: string) {
  const made = makeOnline(uid)
  const changes: string[] = []
  const handle = made.gate.subscribe('t', (value, minor, change) => {
    const shown = value instanceof Map ? Object.fromEntries(value) : value
    // The text is made right here because a map is handed over live: later MSET lines change the
    // same object, and a kept reference would show its last content.
    changes.push(`${change.type} ${minor} ${JSON.stringify(shown)}${change.gap ? ' gap' : ''}${change.secret ?? ''}`)
  })
  // Without this confirmation the writer would drop the records of `t`, as it drops `other.a` in
  // the table below.
  made.socket.receive('TOPIC t SUBSCRIBED')
  return { ...made, handle, changes }
}

// In the list case the first push has no cursor to compare with, so 9 is no gap. LIST then sets
// the cursor back to 4: 5 is taken, the second 5 is dropped as not newer, and 7 is taken but
// marked, since 6 is missing. In the map case `SET t.m 5` is refused, while SET without a value
// empties the map and tells it as an mset. Items work from left to right, so the lone `-` wipes
// `x`, and `y=2=3` is split at its first equals sign.
test.each<[name: string, lines: string[], changes: string[]]>([
  [
    'values, and continuation lines of the same topic',
    ['SET t.a.b {a:1}', '.c two words', 'VERSION 1', 'TIME 5', '.d', 'SEND t.e 1', '.lost 1'],
    ['set a.b {"a":1}', 'set c "two words"', 'set d null', 'send e "1"'],
  ],
  [
    'maps keep what is not named, and refuse values',
    ['SET t.m text', 'MSET t.m a=1 b -c  d=', 'MSET t.m -a', 'SET t.m 5', 'SET t.m', 'MSET t.m x=9 - y=2=3'],
    ['set m "text"', 'mset m {"a":"1","b":"","d":""}', 'mset m {"b":"","d":""}', 'mset m {}', 'mset m {"y":"2=3"}'],
  ],
  [
    'lists take each element once and tell of gaps',
    [
      'PUSH t.l -seq=9 first',
      'LIST t.l -seq=4 [1,2]',
      'PUSH t.l -seq=5 {"n":3}',
      'PUSH t.l -seq=5 again',
      'PUSH t.l -seq=7 4',
    ],
    ['push l "first"', 'snapshot l [1,2]', 'push l {"n":3}', 'push l "4" gap'],
  ],
  [
    'deletions are told whether or not there was anything',
    ['SET t.a 1', 'DEL t.a', 'DEL t.none', 'DEL t'],
    ['set a "1"', 'del a null', 'del none null', 'del null null'],
  ],
  [
    'comments, unknown verbs and other topics do nothing',
    ['; SET t.a 1', 'constructor t.a 1', 'SET other.a 1', '', 'LIST t.l -seq=1 {broken'],
    ['snapshot l []'],
  ],
  ['private parts reach the whole topic with their seat', ['SET t#2.hand AK'], ['set hand "AK"2']],
])('%s', (_name, lines, expected) => {
  const { socket, changes } = follow()
  socket.receive(...lines)
  expect(changes).toEqual(expected)
})

test('a line may come in pieces, and nothing of it survives its socket', async () => {
  const { gate, page, socket, changes, clock } = follow()
  socket.onmessage?.({ data: 'SET t.a o' } as never)
  gate.feed('SET _local.x 1')
  socket.onmessage?.({ data: 'ne\r\nSET t.b half' } as never)
  // Lines are cut at the line feed alone, so the carriage return stays in the value.
  expect(changes).toEqual(['set a "one\\r"'])
  expect(gate.get('_local.x')).toBe('1')
  socket.drop()
  await clock.advance(1000)
  page.socket.open()
  // Had `SET t.b half` outlived the drop, ` line` would complete it and a change of `b` would be
  // told.
  page.socket.receive(' line', 'TOPIC t SUBSCRIBED', 'SET t.c 1')
  expect(changes.slice(1)).toEqual(['set c "1"'])
})

test("the user's private records gather in _me, whatever their topic; orders are told on _command", async () => {
  const { gate, socket } = makeOnline('17')
  const heard: string[] = []
  const hear = (where: string) => (value: unknown, minor: string | null, change: Change) =>
    heard.push(`${where} ${minor}=${value}${change.topic ? ` of ${change.topic}` : ''}`)
  gate.subscribe('_me', hear('me'))
  gate.subscribe('_command', { logout: hear('command') })
  gate.addParser('user*', hear('mask'))
  await settle()
  socket.receive('TOPIC user#17 INCLUDED', 'SET user#17.crells 150', 'SET user#17.logout 1', 'SET user#18.crells 1')
  // `crells` is routed to `_me` before anybody is told, so the mask on `user*` misses it. `logout`
  // is an order and stays on `user#17`: masks are served first, then `_command`. Nothing comes of
  // `user#18`, as neither it nor `user` was confirmed.
  expect(heard).toEqual(['me crells=150', 'mask logout=1', 'command logout=1 of user#17'])
  expect(gate.get('_me.crells')).toBe('150')
})

test('parsers hear what is there already, private parts with their seat, and stop when removed', async () => {
  const { gate, socket } = makeOnline('17')
  const heard: string[] = []
  const hear = (_: unknown, minor: string | null, { secret, postfix }: Change) =>
    heard.push([minor, secret, postfix].join())
  socket.receive(
    'TOPIC user_5 INCLUDED',
    'SET user_5.b 1',
    '.10 1',
    '.2 1',
    'TOPIC user_5#x INCLUDED',
    'SET user_5#x.c 1',
  )
  gate.addParser('user_*', hear)
  gate.addParser('user_5', hear)
  // Removal compares the handler by identity, so this table goes without touching `hear` on the
  // same pattern. It is gone before its replay runs, and the replay checks for that.
  const gone = { b: hear }
  gate.addParser('user_5', gone).removeParser('user_5', gone)
  expect(heard).toEqual([])
  await settle()
  // Whole-number records come first, then the others as they were set. The mask gets the private
  // part as a topic of its own, with postfix `5#x`; the exact parser gets it after the main topic,
  // with `x` as the secret.
  expect(heard).toEqual(['2,,5', '10,,5', 'b,,5', 'c,,5#x', '2,,', '10,,', 'b,,', 'c,x,'])
  gate.removeParser('user_*', hear).removeParser('user_5', hear)
  socket.receive('SET user_5.d 1')
  expect(heard).toHaveLength(8)
})

test('a failing handler costs the others nothing', () => {
  const { gate, told, notes } = makeGate()
  const failures = told('handlererror')
  const heard: unknown[] = []
  const fail = () => {
    throw new Error('mine')
  }
  // The change event is emitted before parsers are served, so this failure is the first of the two
  // reported.
  gate.on('change', fail)
  gate.addParser('x', { a: [fail, value => heard.push(value)] })
  gate.setLocal('x', { a: 1 })
  expect(heard).toEqual([1])
  expect(failures.map(each => each.minor)).toEqual(['on:change', 'a'])
  expect(notes.join()).toMatch(/listener of 'change' failed.*handler failed on a/s)
})

test('reading a map as a value, or a value as a map, leaves a note', () => {
  const { gate, notes } = makeGate()
  gate.feed('MSET _x.map a=1\nSET _x.text b')
  expect(gate.getMap('_x.map')?.get('a')).toBe('1')
  expect(gate.get('_x.map')).toBeInstanceOf(Map)
  expect(gate.getMap('_x.text')).toBeUndefined()
  expect(gate.getMap('_x.none')).toBeUndefined()
  gate.setLocal('_x', { map: 1, constructor: 2 })
  // The record tables have no prototype; otherwise an inherited `constructor` could pass for a
  // record.
  expect(gate.get('_x.constructor')).toBe(2)
  // One note each from `get` on the map, `getMap` on the text, and `setLocal`, which leaves the
  // map as it is. A missing record is no mistake and leaves none.
  expect(notes).toHaveLength(3)
})
