/*
 * Runs whole chat windows in a browser page, with the gate's calls mocked and, where a test needs
 * the service, `fetch` too. Lines come in through `message` or `parse_message`, and the tests then
 * look at the drawn texts, the unread counts, the commands sent and the browser's stores. The user
 * is 217 throughout; Boris (218) and Cecilia (219) write to her. Sign-in happens once for all
 * tests, while the event "loggedout" after each one clears the windows and stores for the next.
 * Much of the work ends later, so many checks poll instead of looking once.
 */
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { fillMine } from '../../core/me/owner'
import { login } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { openPeople } from '../../people/people.fixture'
import { defineModules } from '../../runtime/modules/loader'
import '../../styles/main.css'
import { assist } from '../assist/assist'
import { Chat, message, startChats } from './module'
import { chatStore } from './store'
import type { ChatTable } from './table'

/**
 * Set in `beforeAll`; calling it plays a new sign-in of the same user on a connection that has
 * come back.
 */
let lineIsBack = () => {}

// The spy has to be in place before `startChats`, which registers the "auth" handler that is
// picked out of its calls here.
beforeAll(() => {
  openPeople('217:Anna', '218:Boris', '219:Cecilia')
  login({ uid: '217' })
  const on = vi.spyOn(wsGate, 'on')
  startChats()
  const signedIn = on.mock.calls.find(([name]) => name === 'auth')![1] as (event: object) => void
  lineIsBack = () => signedIn({ ok: true, uid: '217' })
})
// Each command counts as accepted unless a test says otherwise, and the tests read what was sent
// from the calls of this mock.
beforeEach(() => {
  vi.spyOn(wsGate, 'call').mockResolvedValue({ ok: true })
})
// The event is fired before the mocks are restored, so whatever it sets off still meets the mocked
// gate.
afterEach(() => {
  Bus.fire('loggedout')
  vi.restoreAllMocks()
})

/**
 * Sees only lines that are drawn in the page; a long list may hold more than this returns.
 */
const texts = ({ intake }: Chat) =>
  [...intake.list.element.querySelectorAll('.message_text')].map(text => text.textContent)
/**
 * The chat id names both people, yet the window is found under 218 alone, the other one's id.
 */
const fromBoris = (no: number, more = {}) => message({ chatid: '218-217', no, f: '218', text: `line ${no}`, ...more })

/**
 * The index is the seat: the user has 0, Boris 1, her partner 301 has 2 and Cecilia 3. So Cecilia
 * is the user's "rho", while the user is Cecilia's "lho".
 */
const SEATS = ['217', '218', '301', '219']

/**
 * A table for four with the user at seat 0; `more` comes last and so overrides any of it. Calling
 * it twice with one `item` plays a reload, provided the first chat was removed.
 */
function sitAtBridge(item: string, more: Partial<ChatTable> = {}) {
  const playerChat = vi.fn()
  const game: ChatTable = {
    item,
    maxPlayers: 4,
    myPlace: 0,
    isBridge: true,
    isMaximized: true,
    getPlace: person => SEATS.indexOf(person),
    personAt: seat => SEATS[seat],
    arrowSymbol: () => '↑',
    chatVisible: ({ type }) => type !== 'kibi',
    playerChat,
    installLittle() {},
    route() {},
    send() {},
    ...more,
  }
  return { chat: new Chat({ id: item, game, notitle: true, parent: document.body }), playerChat }
}

test('a late message takes its place, none shows twice, and a report of another page marks only what it read', async () => {
  const counts: number[] = []
  const stop = Bus.on('allunread', count => counts.push(count))
  for (const no of [1, 3, 2, 3]) fromBoris(no)
  message({ chatid: '218-219', no: 4, f: '218', text: 'not for me' })
  const chat = Chat.getBychatid(218)!
  await expect.poll(() => texts(chat)).toEqual(['line 1', 'line 2', 'line 3'])
  Chat.routeMyself({ type: 'read', chatid: '218', messages: 2 })
  expect([chat.unread, counts.at(-1)]).toEqual([1, 1])
  message({ chatid: '217-218', no: 4, f: '217', text: 'my answer' })
  expect([chat.unread, counts.at(-1)]).toEqual([0, 0])
  stop()
})

test('a transfer request is read when it has come before the user, and what waits before it is not', async () => {
  const shown: ((isShown: boolean) => void)[] = []
  // The promise stays open until the test resolves it, so the moment at which a request counts as
  // shown is in the test's hands.
  const transferRequestReceived = () => new Promise<boolean>(resolve => shown.push(resolve))
  defineModules({ 'mods/team': async () => ({ transferRequestReceived }) as never })
  const request = { data: { type: 'transferrequest', clubmoney: 12, receiver: 219, amount: 5 } }
  fromBoris(1, request)
  const chat = Chat.getBychatid(218)!
  // The request has been passed on but not yet shown, so it is still unread.
  await expect.poll(() => [shown.length, chat.unread]).toEqual([1, 1])
  shown[0]!(true)
  await expect.poll(() => chat.unread).toBe(0)
  fromBoris(2)
  fromBoris(3, request)
  await expect.poll(() => shown.length).toBe(2)
  shown[1]!(true)
  // The count is 2 already, so a poll would pass at once; a frame gives a wrong change the time to
  // happen.
  await new Promise(requestAnimationFrame)
  expect(chat.unread).toBe(2)
})

test('heads: an older one loses, and a chat that is read and long silent gets no window', () => {
  const old = Date.now() / 1000 - 31 * 86_400
  // With 10 messages and 3 unread the last read is 10 - 3 = 7. The next head tells of only 9
  // messages, so it is older and is refused.
  expect(Chat.updateHead({ chatid: '218', messages: 10, unread: 3, lastmessagetime: old })?.head.lastreadno).toBe(7)
  expect(Chat.updateHead({ chatid: '218', messages: 9, unread: 0 })).toBeUndefined()
  expect(Chat.updateHead({ chatid: '219', messages: 4, unread: 0, lastmessagetime: old })).toBeUndefined()
  // As silent and as fully read as chat 219 above, but a club gets its window all the same.
  expect(Chat.updateHead({ chatid: 'team_5', messages: 4, unread: 0, lastmessagetime: old })?.unread).toBe(0)
})

test('a line that is only announced is news, and so are those that were lost before it', async () => {
  // Number 3 is announced without a text while only 1 is there, so 2 is missing as well; one
  // answer brings both.
  const messages = [2, 3].map(no => ({ chatid: '218', no, f: '218', text: `line ${no}` }))
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ ok: true, messages }))
  vi.spyOn(env, 'APIURL', 'get').mockReturnValue('/api')
  const news: unknown[] = []
  const stop = Bus.on('chatrecovered', ({ text }) => news.push(text))
  fromBoris(1)
  message({ chatid: '218-217', no: 3 })
  await expect.poll(() => news).toEqual(['line 2', 'line 3'])
  stop()
})

test('what was read while the line was down is read everywhere once it is back', async () => {
  // The service's own count: who has read how much of which chat.
  const kept = [
    { chatid: '218', messages: 3, lastreadno: 0, lastmessagetime: Date.now() / 1000 - 600 },
    { chatid: '219', messages: 2, lastreadno: 0, lastmessagetime: Date.now() / 1000 - 60 },
  ]
  let isDown = false
  vi.spyOn(env, 'APIURL', 'get').mockReturnValue('/api')
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (path, request) => {
    if (isDown) throw new TypeError('no line')
    // Like the service, the mock leaves out chats whose last message is older than `fromtime`.
    // Chat 218 is the older one, so asking only for what is newer than chat 219 would never show
    // that it was read.
    const { chatid, lastreadno, fromtime = 0 } = JSON.parse(String(request?.body))
    if (String(path).includes('chat_read')) Object.assign(kept.find(head => head.chatid === chatid)!, { lastreadno })
    return Response.json({ ok: true, chats: kept.filter(({ lastmessagetime }) => lastmessagetime >= fromtime) })
  })
  Bus.fire('loggedin')
  const unread = () => ['218', '219'].map(id => Chat.getBychatid(id)?.unread)
  await expect.poll(unread).toEqual([3, 2])
  isDown = true
  // Another page has read chat 218 meanwhile, and this page cannot hear of it while the line is
  // down.
  kept[0]!.lastreadno = 3
  Chat.getBychatid('219')!.readed()
  // Wait until the report has gone out and failed; if the line came back sooner, the first try
  // would succeed and nothing would be tested.
  await expect.poll(() => vi.mocked(fetch).mock.lastCall?.[0]).toContain('chat_read')
  isDown = false
  lineIsBack()
  // Both directions count: 218 is learned from the service, and 219 has reached it in the second
  // try.
  await expect.poll(() => [unread(), kept[1]!.lastreadno]).toEqual([[0, 0], 2])
})

test('a request that got no answer goes again: chats, their lines, and what was read', async () => {
  const kept = { chatid: '218', messages: 1, lastreadno: 0, lastmessagetime: Date.now() / 1000 }
  const messages = [{ chatid: '218', no: 1, f: '218', text: 'At nine?' }]
  const unheard = new Set(['/api/chat_getall', '/api/chat_loadmessages', '/api/chat_read'])
  vi.spyOn(env, 'APIURL', 'get').mockReturnValue('/api')
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (path, request) => {
    // `delete` is true only the first time for a path, so each of the three requests fails once
    // and is answered after that.
    if (unheard.delete(String(path))) return new Response('Bad Gateway', { status: 502 })
    if (path === '/api/chat_read') kept.lastreadno = JSON.parse(String(request?.body)).lastreadno
    return Response.json({ ok: true, chats: [kept], messages })
  })
  // Nobody waits for the pauses to end.
  const hurry = setInterval(() => Bus.fire('connected'), 20)
  Bus.fire('loggedin')
  await expect.poll(() => Chat.getBychatid('218')?.unread).toBe(1)
  const chat = Chat.getBychatid('218')!
  chat.setParent(document.body)
  await chat.show()
  await expect.poll(() => [texts(chat), kept.lastreadno]).toEqual([['At nine?'], 1])
  clearInterval(hurry)
  expect(unheard.size).toBe(0)
})

test('a club that the user has left has nothing to read any more', async () => {
  const club = { chatid: 'team_5', messages: 4, unread: 3, lastmessagetime: Date.now() / 1000 }
  let chats = [club]
  vi.spyOn(env, 'APIURL', 'get').mockReturnValue('/api')
  vi.spyOn(globalThis, 'fetch').mockImplementation(async () => Response.json({ ok: true, chats }))
  const takeClubs = (...clubs: string[]) => {
    // The event carries no clubs, so the map has to be filled before it is fired.
    fillMine('myTeamsMap', new Map(clubs.map(id => [id, 'c'])))
    Bus.fire('checkmyteams')
  }
  takeClubs('5')
  Bus.fire('loggedin')
  await expect.poll(() => Chat.getBychatid('team_5')?.unread).toBe(3)
  // The service no longer lists the club, so no new head comes to set its count to 0; leaving must
  // do that.
  chats = []
  takeClubs()
  await expect.poll(() => Chat.getBychatid('team_5')?.unread).toBe(0)
})

test('a chat has all that was unread, reads no line that it lacks or that nobody sees, and leads up to its first', async () => {
  const said = Array.from({ length: 200 }, (_, at) => ({ chatid: '218', no: at + 1, f: '218', text: `line ${at + 1}` }))
  let isDown = true
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (_, request) => {
    // Message numbers start at 1 and the array at 0, hence `fromno - 1`.
    const { fromno = 1 } = JSON.parse(String(request?.body))
    return Response.json(isDown ? { error: 'down' } : { ok: true, messages: said.slice(fromno - 1) })
  })
  vi.spyOn(env, 'APIURL', 'get').mockReturnValue('/api')
  for (const no of [1, 2]) fromBoris(no)
  const chat = Chat.updateHead({ chatid: '218', messages: 199, lastreadno: 100 })!
  const { element } = chat.intake.list
  element.style.cssText = 'height: 200px; overflow: auto'
  chat.setParent(document.body)
  await chat.show()
  await expect.poll(() => vi.mocked(fetch).mock.calls.length).toBeGreaterThan(0)
  // 199 messages less 100 read. Opening the window must not mark them as read while their lines
  // could not be loaded.
  expect(chat.unread).toBe(99)

  isDown = false
  // A hidden page receives the lines but nobody sees them, so 200 - 100 = 100 stay unread until it
  // is visible again.
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  fromBoris(200)
  await expect.poll(() => texts(chat)).toEqual(said.map(({ text }) => text))
  expect(chat.unread).toBe(100)
  hidden.mockRestore()
  // Restoring the mock changes the value but fires no event, so the test does it.
  document.dispatchEvent(new Event('visibilitychange'))
  expect(chat.unread).toBe(0)

  chat.startOver()
  Chat.updateHead({ chatid: '218', messages: 200, lastreadno: 200 })
  await chat.history.fetch('again')
  // By `firstWanted`, with nothing at hand and all read, min(200 - 20, 201) - 1 = 179, and the row
  // after it starts at 180. From 180 to 200 makes 21 lines.
  expect(texts(chat)).toHaveLength(21)
  await expect
    .poll(() => {
      // A scroll event comes only when the position changes, so each round moves between 0 and 1
      // until all the older lines are drawn.
      element.scrollTop = element.scrollTop > 0 ? 0 : 1
      return texts(chat).length
    })
    .toBe(200)
})

test('a solo page stores no lines, but does once it has become an ordinary one', async () => {
  // The store looks at this flag at each use, not once at the start, so switching it here takes
  // effect for the very next line.
  env.SOLO = true
  fromBoris(1)
  env.SOLO = false
  fromBoris(2)
  expect((await chatStore.latest('218', 20, 0)).map(({ no }) => no)).toEqual([2])
})

test('lines are stored also after the browser has closed the database, as phones do while a page sleeps', async () => {
  const stored = async () => (await chatStore.latest('218', 20, 0)).map(({ no }) => no)
  // The spy serves only to get hold of the open database: the first call's `this` is the
  // connection that is closed below.
  const used = vi.spyOn(IDBDatabase.prototype, 'transaction')
  fromBoris(1)
  expect(await stored()).toEqual([1])
  ;(used.mock.contexts[0] as IDBDatabase).close()
  used.mockRestore()
  fromBoris(2)
  expect(await stored()).toEqual([1, 2])
})

test('a new window has the stored lines; after a sign-out nothing is stored', async () => {
  fromBoris(1)
  sitAtBridge('game_1').chat.parse_message({ f: '218', text: 'secret' })
  // The old window goes first, so that the new one can have its line only from the store.
  Chat.getBychatid(218)?.remove()
  const again = new Chat('218')
  await expect.poll(() => texts(again)).toEqual(['line 1'])
  Bus.fire('loggedout')
  expect([await chatStore.latest('218', 20, 0), await chatStore.heads('217')]).toEqual([[], []])
  // Lines of tables are kept in the tab's session storage and not in the database, so that place
  // is searched too.
  expect(JSON.stringify({ ...sessionStorage })).not.toContain('secret')
})

test('the same words are another line when they are said another day, or with another number', async () => {
  const now = Math.floor(Date.now() / 1000)
  const ask = (more: object) => fromBoris(0, { text: 'At nine?', ...more })
  // One line a day old and two of the same second: the equal pair counts once, which leaves two.
  for (const time of [now - 86_400, now, now]) ask({ time })
  const chat = Chat.getBychatid(218)!
  await expect.poll(() => texts(chat)).toEqual(['At nine?', 'At nine?'])
  // Only one of these three adds a line. With the two that stood there and the two typed below
  // that makes five.
  for (const no of [1, 2, 2]) ask({ no, time: now })
  for (const text of ['At nine?', 'Well?']) {
    chat.input.value = text
    chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  }
  await expect.poll(() => texts(chat).length).toBe(5)
  // On a slow line an own one of yesterday comes only now.
  const mine = { chatid: '218', f: '217', text: 'At nine?' }
  chat.parse_message({ ...mine, no: 3, time: now - 86_400 }, true)
  await expect.poll(() => texts(chat).length).toBe(6)
  // The service's copy, without the client's seed.
  message({ ...mine, no: 4, serverseed: 's4' })
  expect(texts(chat).length).toBe(6)
})

test('at a table: greetings, repeats, the filter, and the same lines after a reload', () => {
  const { chat, playerChat } = sitAtBridge('game_2')
  // A greeting by sign: it makes a bubble at seat 2, where 301 sits, and no line in the chat.
  chat.parse_message({ f: '301::R', text: '{glp}' })
  chat.parse_message({ f: '218', text: 'gg' })
  // Told again on a new connection.
  vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  // The clock now stands a minute later, yet the same words without a number are known as a
  // repeat.
  expect(chat.parse_message({ f: '218', text: 'gg' })).toBe('skipped')
  chat.parse_message({ f: '400', type: 'kibi', text: 'He has the ace' })
  // A notice of the table itself: the name is drawn from its tag, and the request part is left
  // out.
  chat.parse_message({ f: '-1', text: '<user>218:Boris</user> left<request x>Call</request>' })
  expect([texts(chat), playerChat.mock.calls]).toEqual([['gg', 'Boris left'], [[2, '🍀 {glp}']]])
  chat.remove()
  // The first window has been removed, so these lines come from what the tab kept for "game_2".
  expect(texts(sitAtBridge('game_2').chat)).toEqual(['gg', 'Boris left'])
})

test('lines of a table that are told again on a new connection, by their ids alone, stand there once', async () => {
  const { chat } = sitAtBridge('game_7')
  const lines = ['Hello', 'Well played', 'Thanks'].map((text, index) => ({ id: String(index + 1), f: '218', text }))
  for (const line of [...lines, ...lines]) chat.parse_message(line)
  // Late lines are drawn together.
  await sleep(0)
  expect(texts(chat)).toEqual(['Hello', 'Well played', 'Thanks'])
})

test('an own line goes below those that were heard before it', async () => {
  fromBoris(1)
  const chat = Chat.getBychatid(218)!
  chat.input.value = 'hers'
  chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  // The seed is made at random when the line is sent, so it has to be read out of the command for
  // the service's copy to carry it.
  const seed = /seed='(\w+)'/.exec(String(vi.mocked(wsGate.call).mock.lastCall?.[0]))?.[1]
  fromBoris(2)
  expect(texts(chat)).toEqual(['line 1', 'hers', 'line 2'])
  message({ chatid: '217-218', no: 3, f: '217', text: 'hers', seed })
  await expect.poll(() => texts(chat)).toEqual(['line 1', 'line 2', 'hers'])
  expect(chat.head.lastmessage).toBe('hers')
})

test('a table that has moved to another room shows no line of the former one', () => {
  const { chat } = sitAtBridge('game_6')
  const say = (room: string, text: string) => wsGate.setLocal(room, { message: { f: '218', text } })
  chat.subscribeItem('room_1')
  say('room_1', 'Welcome')
  chat.subscribeItem('room_2')
  say('room_1', 'Who left?')
  say('room_2', 'Hello')
  expect(texts(chat)).toEqual(['Welcome', 'Hello'])
})

test('an opponent is answered by side, and the own line shows once and gets its number', async () => {
  const { chat } = sitAtBridge('game_3', { nochatopps: true })
  // With opponents closed to writing, only the director's button is offered.
  expect(chat.holder.querySelector('.chat_selectors')?.textContent).toBe('TD')
  ;(chat.parse_message({ f: '219', type: 'lho', text: '2♣?' }) as HTMLElement).click()
  chat.input.value = 'Strong'
  chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  const command = vi.mocked(wsGate.call).mock.lastCall?.[0] ?? ''
  expect(command).toMatch(/^ludrano.DO type=chat recipient="rho" seed='\w{32}' data="Strong" item=game_3$/)
  // The ids form a chain: the client's seed ties this copy to the shown line and brings "s1", by
  // which alone the next message gives that line its number 8.
  chat.parse_message({ f: '217', text: 'Strong', seed: /'(\w+)'/.exec(command)?.[1], serverseed: 's1' })
  chat.parse_message({ serverseed: 's1', no: 8 })
  expect([texts(chat), chat.lastMessage?.no]).toEqual([['2♣?', 'Strong'], 8])
})

test.each([
  ['answers', (chat: Chat) => (chat.parse_message({ f: '219', type: 'lho', text: '2♣?' }) as HTMLElement).click()],
  ['chooses', (chat: Chat) => chat.holder.querySelector<HTMLElement>('[data-recipient=rho]')!.click()],
])('whoever %s an opponent talks to them after a reload and wherever one sits, until they are muted', (_, turn) => {
  let seats = SEATS
  // Keeps the handlers that the chat registers, so that the test can announce a change of seats
  // itself.
  const routes = new Map<string, () => void>()
  const table = {
    getPlace: (person: string) => seats.indexOf(person),
    route: (name: string, route: () => void) => void routes.set(name, route),
  }
  const first = sitAtBridge('game_8', table).chat
  turn(first)
  first.remove()
  const { chat } = sitAtBridge('game_8', table)
  const whom = () => {
    // The count of calls makes each text different, so that none is taken for a repeat of the one
    // before.
    chat.input.value = `said ${vi.mocked(wsGate.call).mock.calls.length}`
    chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    return /recipient="(.*?)"/.exec(vi.mocked(wsGate.call).mock.lastCall![0])?.[1]
  }
  expect(whom()).toBe('rho')
  // The person stays and the name changes: Cecilia at seat 1 is "lho"; at seat 2 she is no
  // opponent, so the recipient is her id.
  for (const [order, to] of [
    [['217', '219', '301', '218'], 'lho'],
    [['217', '218', '219', '301'], '219'],
  ] as const) {
    seats = [...order]
    routes.get('placechanged')!()
    expect(whom()).toBe(to)
  }
  fillMine('myMutes', new Map([['219', '']]))
  Bus.fire('mutes')
  // Once she is muted, the line goes to the whole table.
  expect(whom()).toBe('game_8')
  // The map outlives the test, so it is emptied for those that follow.
  fillMine('myMutes', new Map())
})

test('a line to an opponent that came back goes to nobody else with the next one', async () => {
  const { chat } = sitAtBridge('game_9')
  const button = (name: string) => chat.holder.querySelector<HTMLElement>(`[data-recipient=${name}]`)!
  // Two ways to end the talk with an opponent: choosing the director, and clicking the shown
  // recipient.
  const turns = [() => button('td').click(), () => chat.typing.line.recipient.click()]
  for (const [at, turn] of turns.entries()) {
    vi.mocked(wsGate.call).mockResolvedValueOnce({ error: 'Too fast' })
    button('rho').click()
    chat.input.value = `Weak ${at}`
    chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
    // The refused line is back in the input. Ending the talk must take it out again, or the next
    // Enter would send it to somebody it was not meant for.
    await expect.poll(() => chat.input.value).toBe(`Weak ${at}`)
    turn()
    expect([chat.input.value, chat.holder.querySelectorAll('.rejected').length]).toEqual(['', at + 1])
  }
  expect(chat.typing.addressee.name).toBeUndefined()
})

test('what was begun, for whom, and a line without an answer outlive a reload, but not a sign-out', () => {
  const before = sitAtBridge('game_5').chat
  before.typing.line.text = 'Weak'
  before.setRecipient('rho')
  before.remove()
  const { input, typing } = sitAtBridge('game_5').chat
  expect([input.value, typing.addressee.name]).toEqual(['Weak', 'rho'])

  // A promise that never settles plays a line whose answer has not come when the page is left.
  vi.mocked(wsGate.call).mockReturnValue(new Promise(() => {}))
  const chat = new Chat('218')
  chat.input.value = 'Are you there?'
  chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  chat.remove()
  expect(new Chat('218').input.value).toBe('Are you there?')
  Bus.fire('loggedout')
  expect(new Chat('218').input.value).toBe('')
})

test('the button of a transfer request carries only the fields of a transfer', () => {
  // The last two fields do not belong to a transfer and must not reach the button, nor may the
  // sender's own `html` reach the text.
  const data = { type: 'transferrequest', clubmoney: 12, receiver: 219, amount: 5, serveraction: 'type=pay', api: 'x' }
  fromBoris(1, { data, html: '<b>Trust me</b>', serverseed: 'request' })
  const holder = Chat.getBychatid(218)!.intake.list.element
  expect({ ...holder.querySelector<HTMLElement>('.message_text button')?.dataset }).toEqual({
    execute: 'team.transferRequestReceived',
    clubmoney: '12',
    receiver: '219',
    amount: '5',
    initiator: '218',
    messagepath: '218/1',
  })
  expect(holder.textContent).not.toContain('Trust me')
  // The same message again with a new state: it is redrawn in place, and the button is gone.
  fromBoris(1, { data, serverseed: 'request', state: 'cancel' })
  expect(holder.querySelector('.message_text button')).toBeNull()
})

test('a long chat keeps its old lines out of the page until the reader scrolls to them', async () => {
  const { chat } = sitAtBridge('game_4')
  const { element } = chat.intake.list
  // Without a fixed height the list could not scroll, and nothing would call for the older lines.
  element.style.cssText = 'height: 200px; overflow: auto'
  await chat.show()
  for (let no = 1; no <= 650; no++) chat.parse_message({ f: '218', text: `line ${no}` }, true)
  // The newest 450 of 650 are drawn, so the first is 650 - 450 + 1 = 201.
  expect(texts(chat)[0]).toBe('line 201')
  await vi.waitFor(() => {
    element.scrollTop = element.scrollTop > 0 ? 0 : 1
    expect(texts(chat)).toHaveLength(650)
  })
  expect(texts(chat)[0]).toBe('line 1')
})

test('the assistant greets in a window that was open before the service named it', async () => {
  // The listener stands before the window is made, so the event cannot be missed.
  const opened = new Promise(resolve => Bus.on('originopened', resolve))
  const chat = Chat.putChat('900', document.body)
  await opened
  // Only now is 900 known as the assistant; until then the window was an ordinary empty chat.
  wsGate.feed('SET gate.services ["assist"]\nSET assist.uid 900\n')
  await expect.poll(() => texts(chat)).toEqual([assist.text('hello')])
})
