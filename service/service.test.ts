/*
 * Tests the service mostly from outside, over real HTTP and websockets, and reaches into its
 * memory where a state is hard to bring about by messages. A test starts its own service, connects
 * clients to the gate, sends lines and waits for the lines that should come back. Whatever was
 * opened is noted in one shared list and ended after the test. The service's list of faults shows
 * whether it blamed the client.
 */
import { IncomingMessage, ServerResponse } from 'node:http'
import { connect as dial, Socket } from 'node:net'
import { afterEach, expect, it } from 'vitest'
import { WebSocket } from 'ws'
import { answerHttp } from './api'
import { Clubs } from './areas/clubs/clubs'
import { Tables } from './areas/tables'
import { type RunningService, startService } from './start'

/**
 * Has the form that readDevice demands, lower-case hex in groups of 8, 4, 4, 4 and 12; other texts
 * are refused.
 */
const DEVICE = '1f3a5b7c-0000-4000-8000-000000000001'
const ends: (() => unknown)[] = []

afterEach(async () => {
  // Runs backwards, so that clients are cut before the service they hang on stops. The splice
  // empties the list, so that the next test ends nothing twice.
  for (const end of ends.splice(0).reverse()) await end()
})

async function start(): Promise<RunningService> {
  const running = await startService()
  // The function is stored bare and later called without its object, so it must not need "this".
  ends.push(running.stop)
  return running
}

/** A client that does nothing but send lines and wait for those it expects. */
async function connect(gate: string, protocol = 'simpleplay') {
  const socket = new WebSocket(gate, protocol)
  // Keeps all lines from the start, so that a test may ask for one that has already come.
  const lines: string[] = []
  const waiting = new Set<() => void>()
  let closeCode: number | undefined
  const wake = () => waiting.forEach(check => check())
  socket.on('message', data => {
    // One message may carry several lines. The last line break goes first, since "A\nB\n" would
    // otherwise split into "A", "B" and an empty line.
    lines.push(...String(data).replace(/\n$/, '').split('\n'))
    wake()
  })
  socket.on('close', code => {
    closeCode = code
    wake()
  })
  ends.push(() => socket.terminate())
  // Waits until read gives something other than undefined, looking again after each message and at
  // the close. A wait for a line that never comes is not ended by the close; it lasts until the
  // test times out.
  const until = <T>(read: () => T | undefined) =>
    new Promise<T>(done => {
      const check = () => {
        const value = read()
        if (value === undefined) return
        waiting.delete(check)
        done(value)
      }
      // Added before the first check: one that succeeds at once must already be in the set to take
      // itself out.
      waiting.add(check)
      check()
    })
  // A refused handshake rejects here, which the test of wrong subprotocols relies on. The error
  // listener stays on, so a later error does not throw.
  await new Promise((open, fail) => socket.on('open', open).on('error', fail))
  return {
    lines,
    send: (...texts: string[]) => texts.forEach(text => socket.send(`${text}\n`)),
    /** The first line that begins so, or has the pattern, now or later. */
    line: (start: string | RegExp) =>
      until(() => lines.find(line => (typeof start === 'string' ? line.startsWith(start) : start.test(line)))),
    closed: () => until(() => closeCode),
  }
}

it('gives a new device a guest, mirrors topics and answers calls', async () => {
  const { address, gate, service } = await start()
  const post = async (path: string, fields: object) =>
    (
      await fetch(`${address}/_api${path}`, {
        method: 'POST',
        headers: { 'Content-Type': 'application/json' },
        body: JSON.stringify({ uuid: DEVICE, ...fields }),
      })
    ).json() as Promise<Record<string, unknown>>
  const guest = await post('/signin', { type: 'uuid', create: false })
  expect(guest).toMatchObject({ guest: true, type: 'uuid', uid: expect.stringMatching(/^-\d+$/) })
  expect(await post('/signin', { id: 'Anna@site.example', password: 'anna' })).toMatchObject({ uid: '17' })
  expect(await post('/signin', { id: '17', long_token: 'l18' })).toEqual({ error: '{Wrongpassword}' })
  expect(await post('/get_head', { ids: ['17', 'team_12', '9999'] })).toMatchObject({
    result: [{ id: '17', country: 'lt' }, { id: 'team_12' }],
    notfound: ['9999'],
  })

  const client = await connect(gate)
  await client.line('TIME ')
  // The first three lines are sent before signing in and meet three cases: a topic with records,
  // one that does not exist, and the private topic of somebody else.
  client.send(
    'SUBSCRIBE room_9',
    'SUBSCRIBE nosuch',
    'SUBSCRIBE user#17',
    `LOGIN -tag=auth token=${guest.token} uuid=${DEVICE}`,
  )
  expect(await client.line('SET room_9.full')).toContain('"title":"{Home}"')
  expect(client.lines.indexOf('TOPIC room_9 SUBSCRIBED')).toBeLessThan(
    client.lines.findIndex(line => /^SET room_9/.test(line)),
  )
  await client.line('TOPIC nosuch NOTFOUND')
  await client.line('TOPIC user#17 DENIED')
  expect(await client.line('AUTH')).toBe(`AUTH {"uid":"${guest.uid}"}`)
  expect(await client.line(`SET user#${guest.uid}.pays`)).toContain('"premium":0')
  client.send('CALL -tag=1 ludrano.DO type=login ', 'CALL -tag=0 ludrano.DO type=bye', 'PING -idle=5')
  expect(await client.line('REPLY 1')).toBe(`REPLY 1 {"data":{"uin":"${guest.uid}"}}`)
  // Neither the wrong password nor the refused topics above count as faults.
  expect(service.faults).toEqual([])
})

it('does a marked command once and seats the person for all to see', async () => {
  const { gate, service } = await start()
  const table = [...service.world.tables.values()].find(({ freeSeat }) => freeSeat >= 0)!
  const [anna, watcher] = await Promise.all([connect(gate), connect(gate)])
  watcher.send(`SUBSCRIBE gbrief_${table.id}`)
  // The watcher must be following the table before the seat is taken.
  await watcher.line(`SET gbrief_${table.id}.players`)
  anna.send('LOGIN -tag=auth token=t17')
  // Both calls carry the mark 17 under different tags: each gets its reply, but the person may be
  // at the table only once.
  const sit = `-idemp=17 ludrano.PLAY type=sit item=${table.item} focus=0 `
  anna.send(`CALL -tag=1 ${sit}`, `CALL -tag=2 ${sit}`)
  expect(await anna.line('REPLY 1')).toBe('REPLY 1 ')
  expect(await anna.line('REPLY 2')).toBe('REPLY 2 ')
  expect(table.people.filter(({ id }) => id === '17')).toHaveLength(1)
  // Allows both spellings, because publishPlays drops the prefix when the item ends in an even
  // digit: "game_104" becomes "104", "game_105" stays.
  await anna.line(new RegExp(`^SET user#17.plays {"(game_)?${table.id}":{`))
  await watcher.line(/^SET gbrief_.*players .*17:Anna Ivanova/)
})

it('lists the chats that a person has pinned and the people blocked', async () => {
  const anna = await connect((await start()).gate)
  anna.send(
    'LOGIN -tag=auth token=t17',
    'CALL -tag=1 chat.pin {"key":"team:12","on":true}',
    'CALL -tag=2 chat.block {"person":"19","on":true}',
    'CALL -tag=3 chat.list {}',
  )
  // The third reply shows that the first two calls took effect. The chat pinned as "team:12" is
  // listed as "team_12".
  expect(JSON.parse((await anna.line('REPLY 3')).slice('REPLY 3'.length))).toMatchObject({
    items: expect.arrayContaining([expect.objectContaining({ chatid: 'team_12', pinned: true })]),
    blocked: ['19'],
  })
})

it('refuses what a silenced member writes in the chat of the club, by either road', async () => {
  const { gate, service } = await start()
  const clubs = service.area(Clubs)
  clubs.memberOf(clubs.find('12')!, '17')!.mute = Date.now()
  const anna = await connect(gate)
  anna.send(
    'LOGIN -tag=auth token=t17',
    'CALL -tag=1 chat.send {"key":"team:12","text":"one"}',
    'CALL -tag=2 ludrano.DO type=chat recipient="team_12" data="two"',
  )
  for (const tag of [1, 2]) expect(await anna.line(`REPLY ${tag}`)).toContain('{Accessdenied}')
})

it('withdraws an invitation whose seat was taken back', async () => {
  const { gate, service } = await start()
  const { table } = service.area(Tables).make({ id: 9000, game: 'bridge', seats: [] })
  table.extra = { ...table.extra, founder: '17' }
  const [anna, boris] = [await connect(gate), await connect(gate)]
  boris.send('LOGIN -tag=auth token=t19')
  anna.send(
    'LOGIN -tag=auth token=t17',
    'CALL -tag=1 ludrano.PLAY type=sit item=9000 focus=1 data=0',
    `CALL -tag=2 ludrano.PLAY type=gameinvite item=9000 focus=1 data="place='2' items='user_19'"`,
  )
  // The invitation must have arrived before it is withdrawn. It does not vanish then, but is sent
  // again with "removed":true.
  await boris.line(/^SET user#19\.invitation .*game\.9000/)
  anna.send('CALL -tag=3 ludrano.PLAY type=removeplayer item=9000 focus=1 data="place=2 user=19"')
  await boris.line(/^SET user#19\.invitation .*game\.9000.*"removed":true/)
})

it('says what a client did wrong', async () => {
  const { gate, service } = await start()
  const client = await connect(gate)
  client.send('SUBSCRIBE room_9.full', 'HELLO', 'LOGIN -tag=auth token=t17')
  client.send(
    'CALL -tag=1 ludrano.DO type=fly ',
    'CALL -tag=2 ludrano.PLAY type=void ',
    'CALL -tag=3 ludrano.DO item=7 ',
  )
  expect(await client.line('REPLY 3')).toBe('REPLY 3 error: the first field is not "type"')
  // Five of the six lines are wrong; only the LOGIN is good. The count comes before the next
  // connection, because a wrong subprotocol is noted as a fault too.
  expect(service.faults).toHaveLength(5)
  await expect(connect(gate, 'other')).rejects.toThrow('400')
})

it('stays up whatever it is sent, and takes no websocket of a foreign page', async () => {
  const { address, gate } = await start()
  const upgrade = 'HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket'
  for (const head of [`GET // ${upgrade}`, `GET /other ${upgrade}`, 'GET http://[ HTTP/1.1\r\nHost: localhost']) {
    const socket = dial(Number(new URL(address).port), '127.0.0.1')
    socket.write(`${head}\r\n\r\n`)
    expect(String(await new Promise(answer => socket.once('data', answer)))).toMatch(/^HTTP\/1.1 4/)
    // Ends with a reset rather than a normal close; on an upgraded socket, a reset that nobody
    // hears would end the process.
    socket.resetAndDestroy()
  }
  const foreign = new WebSocket(gate, 'simpleplay', { origin: 'https://other.example' })
  expect(String(await new Promise(fail => foreign.on('error', fail)))).toContain('403')
  const client = await connect(gate)
  // Names that every plain object inherits must not be taken for commands. The answer about "core"
  // shows that the service still works after them.
  client.send('constructor', '__proto__', 'SUBSCRIBE core')
  await client.line('TOPIC core SUBSCRIBED')
})

it('blames nobody for a page that closed while it asked', async () => {
  const { service } = await start()
  const ask = async (end: (request: IncomingMessage) => unknown) => {
    const given = { method: 'POST', url: '/_api/get_head', headers: { 'content-type': 'application/json' } }
    // A request without a network, so that the test decides how its body ends.
    const request = Object.assign(new IncomingMessage(new Socket()), given)
    const answered = answerHttp(service, request, new ServerResponse(request))
    end(request)
    await answered
    return service.faults
  }
  expect(await ask(request => request.destroy(new Error('aborted')))).toEqual([])
  // Here the body arrives whole but is broken JSON, which is the client's fault. The push of "{"
  // returns true, so the push of null follows and ends the body.
  expect(await ask(request => request.push('{') && request.push(null))).toHaveLength(1)
})

it('fails on demand', async () => {
  const { address, gate, service } = await start()
  const turn = (switches: object) => fetch(`${address}/_service`, { method: 'POST', body: JSON.stringify(switches) })
  const client = await connect(gate)
  await turn({
    refuseLogin: 'bad token',
    notFound: { topic: 'room_3', times: 1 },
    reply: { type: 'void', replies: [{ jump: 'room_3' }] },
  })
  // The switch for room_3 holds for one time, so the first SUBSCRIBE fails and the second
  // succeeds.
  client.send('SUBSCRIBE room_3', 'LOGIN -tag=auth token=t17', 'SUBSCRIBE room_3')
  await client.line('TOPIC room_3 NOTFOUND')
  await client.line('TOPIC room_3 SUBSCRIBED')
  await client.line('AUTH {"error":"bad token"}')
  service.switches.refuseLogin = ''
  // The scripted reply is taken before any area is asked for the command.
  client.send('LOGIN -tag=auth token=t17', 'CALL -tag=1 ludrano.PLAY type=void interacted=1 ')
  await client.line('REPLY 1 {"jump":"room_3"}')
  service.restart()
  expect(await client.closed()).toBe(1001)
  const second = await connect(gate)
  await turn({ drop: true })
  // A drop sends no close frame, which the client reports as 1006; the restart above closes
  // properly with 1001.
  expect(await second.closed()).toBe(1006)
})

it('keeps the words of a watcher who sees all hands from the players', async () => {
  const { gate, service } = await start()
  // Robots hold all four seats, so the person can only watch.
  const seats = ['robot', 'robot', 'robot', 'robot']
  service.area(Tables).make({ id: 9000, game: 'bridge', seats, record: { kibi: 'nolimits' } })
  const watcher = await connect(gate)
  watcher.send('LOGIN -tag=auth token=t17', 'SUBSCRIBE game_9000')
  await watcher.line('SET game_9000.state bidding')
  const say = (tag: number, text: string) => `CALL -tag=${tag} ludrano.DO type=chat recipient="9000" data="${text}"`
  // The order matters: the first text is said before the watcher turns on "kibi" and goes out as
  // ordinary chat, the second comes after it and is marked.
  watcher.send(say(1, 'hello'), 'CALL -tag=2 ludrano.PLAY type=kibi item=9000 focus=1', say(3, 'bidslam'))
  expect(await watcher.line(/^SEND game_9000\.chat .*hello/)).not.toContain('"kibi"')
  expect(await watcher.line(/^SEND game_9000\.chat .*bidslam/)).toContain('"type":"kibi"')
})
