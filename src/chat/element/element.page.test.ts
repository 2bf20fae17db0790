/*
 * Tests the chat element as a whole in a browser page. Records of the service are pushed in
 * through wsGate.feed, and where a test needs it a spy on wsGate.call catches what goes out and
 * answers when the test decides. The signed-in user is 17; a test that signs in others ends by
 * signing 17 in again, since beforeAll runs once. Kept lines and drafts go by the element's id, so
 * a second open() with the same id plays the part of a reload.
 */
import { afterEach, beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Bus } from '../../base/bus'
import { ManualClock } from '../../base/clock'
import { Addressee } from '../../core/addressee'
import { core } from '../../core/state'
import { login } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { openPeople } from '../../people/people.fixture'
import '../../styles/main.css'
import '../../styles/chat.css'
import { chatapi } from '../api/chatapi'
import type { ChatResult } from '../api/send'
import { assist } from '../assist/assist'
import type { ChatMessage } from '../message'
import { claimTab } from '../tab-cache'
import { OzuChat } from './element'

beforeAll(() => {
  openPeople('17:Anna', '18:Boris', '19:Cecilia')
  login({ uid: '17' })
})
// The storage is emptied after the elements have gone, so that no draft or kept line of one test
// turns up in the next.
afterEach(() => {
  for (const chat of document.querySelectorAll('ozu-chat')) chat.remove()
  vi.restoreAllMocks()
  vi.useRealTimers()
  core.myMutes.clear()
  sessionStorage.clear()
})

/**
 * Gives each chat a channel and an id of its own, unless the test names them, so that it does not
 * hear or restore what belongs to another.
 */
let made = 0

/**
 * The caller's dataset is spread last and overrides the defaults. All attributes are set before
 * the element enters the page, so it finds them there when it connects.
 */
function open(dataset: DOMStringMap = {}, addressee?: Addressee) {
  const chat = new OzuChat()
  chat.addressee = addressee
  const channel = `_talk${++made}`
  Object.assign(chat.dataset, { keep: '1', id: channel, channel, recipient: 'room_9', title: 'Home' }, dataset)
  chat.style.height = '300px'
  document.body.append(chat)
  // Lets queued microtasks run before the record goes in. The message is spread last, so its own
  // `f` replaces the default one.
  const say = async (message: object, record = 'message') => {
    await Promise.resolve()
    wsGate.feed(`SEND ${channel}.${record} ${JSON.stringify({ f: '18::Boris', ...message })}\n`)
  }
  const texts = () => [...chat.querySelectorAll('.message_text')].map(text => text.textContent)
  // Works without a wait: the command and its seed can be looked at on the next line.
  // userEvent.type, which some tests use instead, presses real keys one by one.
  const type = (text: string) => {
    chat.input.value = text
    chat.input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  }
  return { chat, say, texts, type, list: chat.querySelector('.chat_text')! }
}

/**
 * Three frames leave time for work that the element puts off to the next drawing.
 */
const frames = async () => {
  for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame)
}

test('the list keeps at most 300 lines while the reader is at its end, and the place of one who is not', async () => {
  const { say, texts, list } = open()
  for (let id = 1; id <= 310; id++) await say({ id, text: `line ${id}` })
  await frames()
  expect([texts().length, texts()[0]]).toEqual([259, 'line 52'])
  // Not compared with 0, because scrollTop may be a fraction while the two heights are rounded.
  expect(list.scrollHeight - list.scrollTop - list.clientHeight).toBeLessThan(2)
  list.scrollTop -= 500
  await frames()
  const place = list.scrollTop
  await say({ id: 311, text: 'news' })
  await frames()
  // One line more and nothing cut, and the reader who has scrolled up stays at the same place.
  expect([texts().length, list.scrollTop]).toEqual([260, place])
})

test('a new connection repeats the lines of a busy chat: none is shown twice, and what was deleted meanwhile goes', async () => {
  const { chat, say, texts } = open()
  for (let id = 1; id <= 200; id++) await say({ id, no: id, text: `line ${id}` })
  const repeated = [
    { f: '18::Boris', id: 1, no: 1, text: 'line 1' },
    { f: '18::Boris', id: 200, no: 200, text: '', type: 'deleted' },
  ]
  wsGate.feed(`LIST ${chat.dataset.channel}.message -seq=1 ${JSON.stringify(repeated)}\n`)
  expect(texts()).toHaveLength(200)
  expect(texts().at(-1)).not.toBe('line 200')
})

test('what was said at a table before the reader came, or while the line was down, stands in its place, once', async () => {
  const channel = 'game_71.chat'
  const { texts } = open({ channel })
  const line = (id: number) => ({ f: '18::Boris', id: `table:71#${id}`, time: 1000 + id, text: `line ${id}` })
  const tellAll = (...ids: number[]) => wsGate.feed(`SET game_71.allchat ${JSON.stringify(ids.map(line))}\n`)
  tellAll(1)
  for (const id of [2, 4]) wsGate.feed(`SEND ${channel} ${JSON.stringify(line(id))}\n`)
  tellAll(1, 2, 3, 4)
  await frames()
  expect(texts()).toEqual([1, 2, 3, 4].map(id => `line ${id}`))
})

test('a line that comes late stands at its time', async () => {
  const { say, texts } = open()
  // The index serves as id and the value as time, so the lines come in the order 1, 3, 2.
  for (const [id, time] of [1, 3, 2].entries()) await say({ id: `m${id}`, text: `at ${time}`, time })
  await expect.poll(texts).toEqual(['at 1', 'at 2', 'at 3'])
})

test('an own line goes below those that were heard before it', async () => {
  const { chat, say, texts, type } = open()
  vi.spyOn(wsGate, 'call').mockResolvedValue({ ok: true })
  type('hers')
  const { seed } = chat.querySelector<HTMLElement>('[data-seed]')!.dataset
  // Five seconds ahead of this clock, so that his line is surely later than the echo of hers. The
  // service's copy of hers is a second later still and has the seed of the echo: it moves that
  // line down instead of adding a third.
  const time = Date.now() / 1000 + 5
  await say({ id: 'm1', text: 'his', time })
  await expect.poll(texts).toEqual(['hers', 'his'])
  await say({ id: 'm2', f: '17::Anna', text: 'hers', seed, time: time + 1 })
  await expect.poll(texts).toEqual(['his', 'hers'])
})

test('a reload brings back the lines of the last half hour, the draft and its recipient', async () => {
  const { chat, say } = open({ id: 'kept' })
  // Half an hour is 1800 seconds: 1900 is just too old, while 1500 is still kept.
  await say({ id: 1, text: 'stale', time: Date.now() / 1000 - 1900 })
  await say({ id: 2, text: 'fresh', time: Date.now() / 1000 - 1500 })
  chat.selectRecipient('18', 'Boris', 'private')
  await userEvent.type(chat.input, 'Hel')
  const again = open({ id: 'kept' })
  // Lines that are restored do not count as unread.
  expect([again.texts(), again.chat.unread, again.chat.input.value]).toEqual([['fresh'], 0, 'Hel'])
  expect(again.chat.querySelector('.recipient ozu-person')?.getAttribute('data-id')).toBe('18')
})

test('a line that had no answer when the page was loaded again is in the input, until its copy comes', async () => {
  // A promise that never settles: the line is neither confirmed nor refused when the second chat
  // opens.
  const call = vi.spyOn(wsGate, 'call').mockReturnValue(new Promise(() => {}))
  const { chat, type } = open({ id: 'left' })
  chat.selectRecipient('18', 'Boris', 'private')
  type('late')
  const again = open({ id: 'left' })
  const title = () => again.chat.querySelector<HTMLElement>('.recipient')?.title
  expect([again.texts(), again.chat.input.value, title()]).toEqual([[], 'late', 'Boris'])
  // The seed is read out of the command that was sent. By it the copy is known as the waiting
  // line, which leaves the input and stands in the list.
  await again.say({ f: '17', text: 'late', seed: /seed='(\w+)'/.exec(call.mock.lastCall![0])![1] })
  expect([again.texts(), again.chat.input.value]).toEqual([['late'], ''])
})

test('lines without an answer are there after every reload, and may be sent again as the same ones', async () => {
  const call = vi.spyOn(wsGate, 'call').mockReturnValue(new Promise(() => {}))
  // One seed for each command, in the order of sending.
  const seeds = () => call.mock.calls.map(([line]) => /seed='(\w+)'/.exec(line)![1])
  let { chat, type } = open({ id: 'twice' })
  type('one')
  type('two')
  // Two rounds, because the first restore must itself save what the second needs.
  for (const _ of [1, 2]) {
    const again = open({ id: 'twice' })
    // The input has room for one line, the earliest; the other stands in the list as rejected, and
    // the "!" is its mark.
    expect([again.chat.input.value, again.chat.querySelector('.rejected')?.textContent]).toEqual(['one', 'two!'])
    ;({ chat, type } = again)
  }
  type('one')
  // The third command has the seed of the first: typing the restored text again repeats the same
  // line and makes no new one.
  expect([seeds()[2], chat.input.value]).toEqual([seeds()[0], ''])
})

test('what the assistant answers to one person is not shown to the next', async () => {
  let answer = (_: unknown) => {}
  // Filled in only when the call is made, so `answer` does nothing before type() has run.
  vi.spyOn(wsGate, 'call').mockReturnValue(new Promise(resolve => (answer = resolve)))
  // Makes 900 the assistant for this test. Restoring the mocks would not undo a plain assignment,
  // so it is put back by hand.
  Object.assign(assist, { uid: '900' })
  onTestFinished(() => {
    Object.assign(assist, { uid: '' })
    login({ uid: '17' })
  })
  const { chat, type, texts } = open()
  chat.selectRecipient('900', 'Assistant', 'private')
  type('Why did I lose my rating?')
  login({ uid: '18' })
  Bus.fire('loggedin')
  answer({ verdict: 'answer', text: 'Because you left three games' })
  // Without this wait the list could be empty merely because the answer had not been handled yet.
  await expect.poll(() => assist.busy).toBe(false)
  // The question has gone as well, not only the answer.
  expect(texts()).toEqual([])
})

test('a copy without an id confirms the line to whom it went, not the same words to another', async () => {
  const replies: ((reply: unknown) => void)[] = []
  vi.spyOn(wsGate, 'call').mockImplementation(() => new Promise(resolve => replies.push(resolve)))
  const { chat, type } = open()
  chat.addPrivateChannel('_talks.message')
  for (const [id, name] of Object.entries({ 18: 'Boris', 19: 'Cecilia' })) {
    chat.selectRecipient(id, name, 'private')
    type('ok')
  }
  // The copy has neither id nor seed, so words and chat are all there is to match by: 17-19 is the
  // talk with Cecilia.
  wsGate.feed('SEND _talks.message {"chatid":"17-19","f":"17","text":"ok"}\n')
  chat.input.value = 'next'
  // Both calls fail, but the line to Cecilia has been confirmed by its copy, and a late refusal no
  // longer marks it.
  for (const reply of replies) reply({ error: 'Too fast' })
  const marks = () => [...chat.querySelectorAll('.message_body')].map(line => line.classList.contains('rejected'))
  await expect.poll(marks).toEqual([true, false])
})

test('only the system writes markup, muted people are not heard, and lines out of sight are counted', async () => {
  const { chat, say, texts } = open()
  chat.badgeIcon = document.createElement('i')
  core.myMutes.set('19', '')
  for (const f of ['1', '18', '19']) await say({ f, text: '<b>Hi</b>' })
  await say({ readonly: 1 }, 'full')
  // Writer 1 gets real markup, so its tags do not show in the text; those of Boris stand as typed.
  // Cecilia is muted and absent, and the `full` record adds neither a line nor to the count.
  expect([texts(), chat.badgeIcon.dataset.badge]).toEqual([['Hi', '<b>Hi</b>'], '2'])
  core.myMutes.set('18', '')
  Bus.fire('mutes')
  // Muting somebody afterwards hides their lines by a class and leaves them in the list.
  expect(chat.querySelector('.nodisplay')?.getAttribute('data-author')).toBe('18')
  await expect.poll(() => chat.unread).toBe(0)
})

test('a line that fails after the user has typed on stays, marked; one that came back is sent', async () => {
  const failures: ((failure: Error) => void)[] = []
  const call = vi.spyOn(wsGate, 'call').mockImplementation(() => new Promise((_, reject) => failures.push(reject)))
  const { chat, say, texts, type } = open()
  type('lost')
  type('arrived')
  await say({ f: '17', text: 'arrived', seed: /seed='(\w+)'/.exec(call.mock.lastCall![0])![1] })
  // With something in the input the failed line has no place to return to, and must stay in the
  // list.
  chat.input.value = 'next'
  // Both calls fail, also that of the line whose copy is already here. Only the other may be
  // marked.
  for (const fail of failures) fail(new Error('gate: connection lost'))
  await expect.poll(() => chat.querySelector('.rejected')?.textContent).toBe('lost!')
  expect([texts(), chat.input.value, chat.querySelectorAll('.rejected').length]).toEqual([
    ['lost', 'arrived'],
    'next',
    1,
  ])
})

test('an element that was out of the page for long hears its chat again', async () => {
  const { chat, say, texts } = open()
  // Only setTimeout is faked, so promises go on as usual.
  vi.useFakeTimers({ toFake: ['setTimeout'] })
  chat.remove()
  // Long enough for the removed element to give up its channel, which the line "unheard" then
  // proves.
  vi.advanceTimersByTime(1000)
  vi.useRealTimers()
  await say({ text: 'unheard' })
  document.body.append(chat)
  await say({ text: 'heard' })
  expect(texts()).toEqual(['heard'])
})

test('the past of a chat that was left does not come into the next one', async () => {
  const answers: ((reply: ChatResult & { messages: ChatMessage[] }) => void)[] = []
  vi.spyOn(chatapi, 'viaService').mockResolvedValue(true)
  vi.spyOn(chatapi, 'history').mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  const { chat, texts } = open({ key: 'team:5' })
  await expect.poll(() => answers.length).toBe(1)
  chat.dataset.key = 'team:6'
  await expect.poll(() => answers.length).toBe(2)
  // The first answer belongs to team:5, which the chat has left by now, and the second to team:6.
  for (const [index, text] of ['left', 'here'].entries()) {
    answers[index]!({ ok: true, messages: [{ id: text, f: '18', text }] })
  }
  // Waits for the wanted line first; the exact comparison after it then shows that the other was
  // dropped.
  await expect.poll(texts).toContain('here')
  expect(texts()).toEqual(['here'])
})

test('what a guest has begun is there after the sign-in, and for nobody but whoever has signed in', () => {
  const provider = 'socket'
  login({ uid: '-1001', provider, raw: { guest: true } })
  const { chat } = open()
  chat.input.value = 'Anyone for'
  // The guest's text passes to whoever signs in. When 18 takes over from 17 it is put aside under
  // 17's name, and it comes back with 17.
  for (const [uid, text] of [
    ['17', 'Anyone for'],
    ['18', ''],
    ['17', 'Anyone for'],
  ]) {
    login({ uid, provider, raw: {} })
    Bus.fire('loggedin')
    expect(chat.input.value).toBe(text)
  }
  login({ uid: '17' })
})

test('what is written in private before the next sign-in does not join a line for many', () => {
  const { chat } = open()
  const write = (text: string) => {
    chat.input.value = text
    // Setting the value fires no event, so the element has to be told as if somebody had typed.
    chat.input.dispatchEvent(new InputEvent('input'))
  }
  write('Good evening, ')
  // From here the greeting of 17 waits, together with the room it was meant for.
  login({ uid: '-1001', provider: 'socket', raw: { guest: true } })
  Bus.fire('loggedin')
  chat.selectRecipient('18', 'Boris', 'private')
  write('only for you')
  login({ uid: '17', provider: 'socket', raw: {} })
  Bus.fire('loggedin')
  // The greeting stays out: joined to this text it would have turned words for the room into a
  // private line, or the reverse.
  expect([chat.input.value, chat.input.dataset.addressee]).toEqual(['only for you', '18'])
  login({ uid: '17' })
})

test('a line that another page of the user sent to all friends says so', async () => {
  const { chat, texts } = open({ showsource: '1' })
  chat.addPrivateChannel('_letters.message')
  // Feeds one record for each receiver, all with the same seed: to(18, 19) gives "to18,19" twice.
  const to = (...ids: number[]) => {
    for (const id of ids)
      wsGate.feed(`SEND _letters.message {"chatid":"17-${id}","f":"17","text":"x","seed":"to${ids}"}\n`)
  }
  await Promise.resolve()
  to(18, 19)
  to(18)
  // Three records make two lines, since the two with a common seed are one line to several people.
  expect(texts()).toEqual(['x', 'x'])
  expect([...chat.querySelectorAll('.message_source')].map(({ textContent }) => textContent)).toEqual([
    '→ {Friends}',
    '→ Boris',
  ])
})

test('a held Backspace erases the text and keeps its recipient, which a new press drops', async () => {
  // Time passes for the addressee only when the test advances this clock, so the presses below
  // count as quick ones however long they take.
  const clock = new ManualClock()
  const { chat } = open({}, new Addressee(clock))
  const title = () => chat.querySelector<HTMLElement>('.recipient')?.title
  chat.selectDefaultRecipient('friends', '{Friends}')
  chat.selectRecipient('18', 'Boris', 'private')
  // One press held for five repeats: two erase the letters, and the other three meet an empty
  // input without dropping Boris.
  await userEvent.type(chat.input, 'ab{Backspace>5/}')
  expect([chat.input.value, title()]).toEqual(['', 'Boris'])
  // One press too many is no wish to write to others.
  await userEvent.type(chat.input, '{Backspace}')
  expect(title()).toBe('Boris')
  // After a pause the same key on the empty input is meant, and the talk falls back to the default
  // recipient.
  await clock.advance(2000)
  await userEvent.type(chat.input, '{Backspace}')
  expect(title()).toBe('{Friends}')
})

test('a letter typed anywhere goes into the input, once', async () => {
  const { chat } = open({ catchkey: '1' })
  // Takes the focus to the list, so that the first letter has to be caught at the window.
  await userEvent.click(chat.querySelector('.chat_text')!)
  await userEvent.keyboard('hi')
  expect(chat.input.value).toBe('hi')
})

test('who was chosen before the name had come is not called by a number', () => {
  const { chat } = open()
  // The title is only the id again, so the name known for 18 is shown in its place.
  chat.selectRecipient('18', '18', 'private')
  expect(chat.querySelector<HTMLElement>('.recipient')?.title).toBe('Boris')
})

test('a line that was not delivered comes back with its recipient, and only to its writer', async () => {
  const { chat, type } = open()
  const replies: ((reply: unknown) => void)[] = []
  const call = vi.spyOn(wsGate, 'call').mockImplementation(() => new Promise(resolve => replies.push(resolve)))
  const input = () => [chat.querySelector<HTMLElement>('.recipient')?.title, chat.input.value]
  chat.selectRecipient('18', 'Boris', 'private')
  type('between us')
  replies.pop()?.({ error: 'Too fast' })
  await expect.poll(input).toEqual(['Boris', 'between us'])
  // Somebody else signs in between. The line must wait for its writer and not be left to 18.
  for (const uid of ['18', '17']) {
    login({ uid, provider: 'socket', raw: {} })
    Bus.fire('loggedin')
  }
  expect(input()).toEqual(['Boris', 'between us'])

  // Whoever turns to others instead of going on with it can send it again from its bubble, also after a sign-in.
  chat.selectRecipient()
  expect(input()).toEqual(['Home', ''])
  // The mark in the bubble opens the choices in a panel of the document, outside the chat element.
  await userEvent.click(chat.querySelector('.rejected .msg_status')!)
  await userEvent.click(document.querySelector('#dropdownpanel .chat_choice')!)
  // Sent again to Boris, although the chat itself is turned to the room by now.
  expect(call.mock.lastCall![0]).toMatch(/recipient="18".*between%20us/)
  replies.pop()?.({ error: 'Too fast' })
  await expect.poll(() => chat.querySelector('.rejected')).not.toBeNull()
  expect(input()).toEqual(['Home', ''])

  // Without an echo there is no bubble to mark, so the input would be the only place for the
  // refused line, and by then it belongs to 19.
  chat.dataset.noecho = ''
  type('between us')
  login({ uid: '19' })
  replies.pop()?.({ error: 'Too fast' })
  // Nothing is expected to change, so there is nothing to poll for; a few frames give a wrong
  // return the time to show.
  await frames()
  expect(chat.input.value).toBe('')
  login({ uid: '17' })
})

test('a refused line for many goes to whom its writer chooses beside it, a private one does not', async () => {
  const { chat, type } = open()
  const call = vi.spyOn(wsGate, 'call').mockResolvedValue({ error: 'Too fast' })
  chat.recipientOptions = () => [{ recipient: 'friends', title: 'Friends', kind: 'friends' }]
  // Entry 0 is one that the menu has of its own; the friends from recipientOptions come at 1.
  const choose = async (at: number) => {
    await userEvent.click(chat.querySelector('.recipient')!)
    await userEvent.click(document.querySelectorAll('#dropdownpanel .chat_choice')[at]!)
  }
  type('Who plays?')
  await expect.poll(() => chat.input.value).toBe('Who plays?')
  await choose(1)
  // The refused text is still in the input after the choice, and goes out to the friends.
  type(chat.input.value)
  expect(call.mock.lastCall![0]).toMatch(/recipient="friends".*Who%20plays/)

  chat.input.value = ''
  chat.selectRecipient('18', 'Boris', 'private')
  type('between us')
  await expect.poll(() => chat.input.value).toBe('between us')
  await choose(0)
  // A refused private text belongs to its recipient and does not follow to the next one.
  expect(chat.input.value).toBe('')
})

test('a line that was not delivered does not come into a private talk with somebody else', async () => {
  const { chat, type } = open()
  const call = vi.spyOn(wsGate, 'call').mockImplementation(async () => ({ error: 'Too fast' }))
  const refused = () => [...chat.querySelectorAll('.rejected')].map(({ textContent }) => textContent)
  type('for the room')
  // Runs before the refusal, which comes in a later microtask: the line for the room fails when
  // Boris is already chosen.
  chat.selectRecipient('18', 'Boris', 'private')
  await expect.poll(refused).toEqual(['for the room!'])
  type('for Boris')
  chat.selectRecipient('19', 'Cecilia', 'private')
  await expect.poll(refused).toEqual(['for the room!', 'for Boris!'])
  expect(chat.input.value).toBe('')
  type('between us')
  expect(call.mock.lastCall![0]).toContain('recipient="19"')
})

test('a line keeps its recipient: half typed, lost, sent again; and its copy takes it out of the input', async () => {
  const { chat, say, texts, type } = open()
  const replies: ((reply: unknown) => void)[] = []
  const call = vi.spyOn(wsGate, 'call').mockImplementation(() => new Promise(resolve => replies.push(resolve)))
  // Recipient, seed and text of the latest command, in this order.
  const last = () => /recipient="(.*?)" seed='(\w+)' data="(.*?)"/.exec(call.mock.lastCall![0])!.slice(1)
  const title = () => chat.querySelector<HTMLElement>('.recipient')?.title
  await userEvent.type(chat.input, 'Half')
  // The place changes under a half-typed line. The line still goes to room_9, and only after it is
  // sent does the chat turn to the table.
  Object.assign(chat.dataset, { recipient: 'game_5', recipientkind: 'table', title: 'Table' })
  expect(title()).toBe('Home')
  type('for the room')
  expect([last()[0], title()]).toEqual(['room_9', 'Table'])
  replies.pop()?.({ ok: true })

  chat.selectRecipient('18', 'Boris', 'private')
  type('between')
  const seed = last()[1]
  chat.selectRecipient('19', 'Cecilia', 'private')
  await userEvent.type(chat.input, 'Dear')
  replies.pop()?.({ error: 'Too fast' })
  await userEvent.click(await vi.waitUntil(() => chat.querySelector('.msg_status')))
  await userEvent.click(document.querySelector('#dropdownpanel .chat_choice')!)
  // Sending again from the bubble keeps seed and recipient, and leaves alone what is being written
  // to Cecilia.
  expect([last(), chat.input.value, title()]).toEqual([['18', seed, 'between'], 'Dear', 'Cecilia'])

  await userEvent.clear(chat.input)
  chat.selectRecipient('18', 'Boris', 'private')
  replies.pop()?.({ error: 'Too fast' })
  // Now the input is empty and turned to Boris again, so this refusal puts the line back there.
  await expect.poll(() => [chat.input.value, title()]).toEqual(['between', 'Boris'])
  // The copy shows that the line did arrive after all, so it leaves the input before it can be
  // sent twice.
  await say({ f: '17', text: 'between', seed })
  expect([texts(), chat.input.value, title()]).toEqual([['for the room', 'between'], '', 'Boris'])

  // A refusal may also come as a status after the copy. Its suggestion is offered as a choice and
  // goes into the input, still for Boris.
  wsGate.feed(`SET _me.messagestatus {"seed":"${seed}","status":"rejected","text":"No","suggest":["amid"]}\n`)
  await userEvent.click(chat.querySelector('.msg_status')!)
  await userEvent.click(document.querySelector('#dropdownpanel .chat_choice')!)
  expect([chat.input.value, title()]).toEqual(['amid', 'Boris'])
})

test('a tab that was somebody else’s shows nothing of theirs', () => {
  const stored = { chatuser: '18', ozuchat_default: '[]', ozuchat_default_draft: '{}', chat_game_1: '[]', other: '1' }
  for (const [key, value] of Object.entries(stored)) sessionStorage.setItem(key, value)
  claimTab()
  // The chat keys of 18 are gone and the tab is marked as 17's, while a key that is not of the
  // chat stays.
  expect({ ...sessionStorage }).toEqual({ chatuser: '17', other: '1' })
  sessionStorage.setItem('ozuchat_default', '[]')
  // Claimed again by the same user, the tab keeps its lines.
  claimTab()
  expect(sessionStorage.getItem('ozuchat_default')).toBe('[]')
})
