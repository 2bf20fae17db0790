/*
 * Runs a real Rightpanel on a real Sheets stack in the browser, with a stub as the chat element
 * that notes what the panel asks of it. Before a test the user 17 signs in, a page "room" comes to
 * the front, and the panel is built beside it. Tests then bring pages forward, click, resize the
 * viewport, or feed server lines into wsGate. They read the outcome from the DOM, from the noted
 * calls and from the shared addressee. Much of the panel's work runs in later callbacks, so many
 * steps wait a turn or poll before they compare.
 */
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page as browser } from 'vitest/browser'
import { Bus } from '../base/bus'
import { sleep } from '../base/clock'
import { env } from '../base/env'
import { installCoreParams } from '../base/params'
import { stored } from '../base/storage'
import { addressee } from '../core/addressee'
import { followMyRecords } from '../core/me/records'
import { User } from '../core/users/user'
import { login, logout, session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { openPeople } from '../people/people.fixture'
import type { Page } from '../runtime/shell/page'
import { Sheets } from '../runtime/shell/sheets'
import { Rightpanel } from './rightpanel'
import '../people/liveusers'

let stack: Sheets
let panel: Rightpanel
/** What the panel has asked of its chat. */
let asked: string[]

/**
 * Stands in for the chat element. A channel that is added leaves "+key" and one that is removed
 * "-key", so the order of calls can be compared as plain strings. The handlers look up `asked`
 * when they are called, so a fresh array per test is enough.
 */
class Chat extends HTMLElement {
  addChannel = (key: string) => void asked.push(`+${key}`)
  removeChannel = (key: string) => void asked.push(`-${key}`)
  addPrivateChannel = () => {}
  addGroupChannel = () => {}
  removeGroupChannel = () => {}
  receiveExternal = (line: { text: string }) => void asked.push(line.text)
}

// An element name can be defined only once per document, so the stub is registered here and not
// before each test. It must exist before the first panel, whose constructor creates an ozu-chat.
beforeAll(async () => {
  followMyRecords()
  customElements.define('ozu-chat', Chat)
  installCoreParams({ id: 'ludr', useRightPanel: true })
  openPeople('17:Anna', '18:Boris', '19:Cecilia')
  stored.set('testaudience', '1')
})
// The order matters: the viewport decides whether the shell is wide, and the panel's constructor
// takes stack.current as its page and last place, so "room" has to be added first. The closing
// turn lets the constructor's whenDefined callbacks run.
beforeEach(async () => {
  await browser.viewport(1200, 800)
  asked = []
  login({ uid: '17', provider: 'socket', raw: {} })
  stack = new Sheets()
  stack.setParent(document.body)
  Object.assign(stack.shell.holder.style, { display: 'flex', height: '800px' })
  await turn()
  stack.addPage(makePage('room'))
  panel = new Rightpanel(document.createElement('div'), stack)
  // Whether the chat stands under the lists or among the tabs depends on this height: 700px leaves
  // it under them, 400px does not.
  Object.assign(panel.holder.style, { width: '300px', height: '700px' })
  await turn()
})
// The gate's records, storage and the addressee outlive a panel. Without this a club or recipient
// chosen in one test would decide where the next one writes.
afterEach(() => {
  document.body.replaceChildren()
  wsGate.dropLocal('_me')
  stored.remove('lastGroupKey')
  addressee.reset()
})
const writesTo = () => addressee.current?.recipient

/**
 * Long enough for promise callbacks and zero timers, such as the delayed look for a hall after a
 * page change.
 */
const turn = (ms = 20) => sleep(ms)

function makePage(name: string, inside = ''): Page {
  const page: Page = document.createElement('div')
  page.dataset.swipeid = name
  page.innerHTML = inside
  return page
}
/**
 * Hidden cells are left out because the list of people in the hall keeps its tab in the DOM,
 * merely hidden, while its count is 0.
 */
const tabs = () => [...panel.tabs.querySelectorAll<HTMLElement>('.tabcell')].filter(cell => !cell.hidden)
const captions = () => tabs().map(cell => cell.querySelector('.ellipsis')?.textContent || cell.title)

test('serves the page in front: its panels become tabs, its doubles go, its chat is ours', () => {
  const table = makePage('', '<div class="status"></div><div class="little"><i class="score"></i></div>')
  table.className = 'playarea'
  const [status, little, score] = ['.status', '.little', '.score'].map(name => table.querySelector<HTMLElement>(name)!)
  const served: boolean[] = []
  // Registering comes before the page is on the stack: a registration may wait, and takes effect
  // once its page is in front.
  const registration = panel.register(table, {
    chat: { key: 'game_5.chat', recipient: 'game_5', kind: 'table' },
    hide: status,
    onServe: on => served.push(on),
  })!
  stack.addSheet(table)
  registration.addTab({ object: score!, caption: 'Score' })
  // Offering the same object again is ignored, so it gets one tab and keeps the home noted the
  // first time.
  registration.addTab({ object: score!, caption: 'Score' })
  expect([panel.isServing(table), score!.parentElement]).toEqual([false, little])

  stack.act(table)
  expect([panel.isServing(table), panel.tabs.open, status!.style.display]).toEqual([true, score, 'none'])
  expect(panel.chat.dataset.channel).toBe('game_5.chat')
  expect(stack.shell.holder.classList.contains('ontable')).toBe(true)

  // Leaving undoes what serving did: the score returns to the parent noted by addTab, and the
  // status gets back its former inline display, here an empty string.
  stack.act('room')
  expect([score!.parentElement, status!.style.display, served]).toEqual([little, '', [true, false]])
  expect([panel.chat.dataset.channel, captions()]).toEqual([undefined, ['{Friends}']])

  stack.act(table)
  // Here the page is still in front, so the tabs must go home through the removal itself and not
  // through a page change.
  registration.unregister()
  expect([score!.parentElement, panel.isServing(table)]).toEqual([little, false])
})

test('the room is followed only while it is in front', () => {
  const room = stack.current!
  panel.setRoomChannel('room_9.chat', 'Home', room)
  stack.act(makePage('other'))
  stack.act(room)
  // Followed at once since the room is in front, dropped for the other page, followed again on
  // return. The filter leaves out the user's other channels.
  expect(asked.filter(line => line.includes('room_9'))).toEqual(['+room_9.chat', '-room_9.chat', '+room_9.chat'])
})

test('a table that has no chat leaves it to the room, and to the friends before there is one', () => {
  const [room, table] = [stack.current!, makePage('')]
  panel.register(table, { chat: { kind: 'none' } })
  stack.act(table)
  expect(panel.chat.dataset).toMatchObject({ recipient: 'friends', title: '{Friends}' })
  expect(panel.chat.dataset.recipientkind).toBeUndefined()
  // The table stays in front. Registering the room is enough to turn the chat from the friends to
  // room_9, because kind "none" leaves the place to talk in to the room.
  panel.register(room, { chat: { recipient: 'room_9', kind: 'room' } })
  panel.setRoomChannel('room_9.chat', 'Home', room)
  expect([panel.chat.dataset.recipient, asked.filter(line => line.includes('room_9'))]).toEqual([
    'room_9',
    ['+room_9.chat'],
  ])
})

test('what is written in a room is for the own group, in a club’s room and at a table for those', async () => {
  const [room, table] = [stack.current!, makePage('')]
  const lobby = panel.register(room, { chat: { recipient: 'room_9', kind: 'room' } })
  panel.register(table, { chat: { recipient: 'game_5', kind: 'table' } })
  const whom = [writesTo()]
  panel.selectGroup(14)
  lobby?.setChat({ recipient: 'team_14', kind: 'room' })
  whom.push(writesTo())
  lobby?.setChat({ recipient: 'room_9', kind: 'room' })
  for (const page of [table, room]) {
    stack.act(page)
    whom.push(writesTo())
  }
  // In order: the plain room gives friends, the club's room gives team_14, the table game_5, and
  // the plain room friends again. No list of friends has been told yet, and that does not count as
  // having none.
  expect(whom).toEqual(['friends', 'team_14', 'game_5', 'friends'])
  // One friend less is not yet none.
  for (const [told, to] of [
    ['18 19', 'friends'],
    ['-18', 'friends'],
    ['-18', 'friends'],
    ['-19', 'room_9'],
  ]) {
    wsGate.feed(`SET _me.allfriends ${told}\n`)
    // From 18 and 19, taking 18 away twice still leaves 19. Only when 19 goes too is the list
    // known to be empty, and lines turn to the room.
    expect([told, writesTo()]).toEqual([told, to])
  }
  // Whoever was online is a friend, also where nobody tells the list.
  for (const online of ['18=', '-18']) {
    wsGate.feed(`MSET _me.friendsonline ${online}\n`)
    expect([online, writesTo()]).toEqual([online, 'friends'])
  }
  logout()
  Bus.fire('sessionchanged')
  // A guest has no usual recipient, so the room's own one remains, although a friend had been seen
  // online before.
  expect(writesTo()).toBe('room_9')
})

test('shows the people of a club, until somebody else signs in', async () => {
  User.setTeam(12)?.setShowName('<b>Club</b> {Home}')
  wsGate.feed('MSET _me.myteams - 12=C 14=C\n')
  await turn()
  tabs()[0]!.click()
  // The second click arrives as a reclick on the open tab, and that is what opens the menu of
  // clubs.
  tabs()[0]!.click()
  const entry = document.querySelector<HTMLElement>('.dropdown [data-teamswitch="12"]')!
  // The name carries a tag and braces on purpose: it must appear letter by letter, neither parsed
  // as HTML nor translated like a caption.
  expect(entry.textContent).toBe('<b>Club</b> {Home}')
  entry.click()
  expect([panel.friends.dataset.key, stored.get('lastGroupKey')]).toEqual(['team_12.online', '12'])
  expect(writesTo()).toBe('team_12')

  logout()
  wsGate.dropLocal('_me')
  Bus.fire('sessionchanged')
  expect([panel.friends.dataset.key, stored.get('lastGroupKey')]).toEqual(['_me.friendsonline', undefined])
  expect(panel.friends.dataset.menu).toBe('')
})

test('the list stays with the own club that was visited, another one goes with its room, and lines go to neither', async () => {
  const lobby = panel.register(stack.current, { chat: { recipient: 'room_9', kind: 'room' } })
  wsGate.feed('SET _me.allfriends 18\nMSET _me.myteams - 14=C\n')
  await turn()
  const listed = () => [panel.friends.dataset.key, writesTo()]
  // 14 is among the user's clubs and 15 is not. After the visit to 15 the list therefore falls
  // back to 14, while lines go to the friends both times.
  for (const club of [14, 15]) {
    panel.selectGroup(club)
    expect(panel.friends.dataset.key).toBe(`team_${club}.online`)
    panel.selectGroup()
    expect(listed()).toEqual(['team_14.online', 'friends'])
  }
  // The club that was merely visited is offered as a recipient, but is not taken as one by itself.
  expect(panel.chat.recipientOptions?.().map(({ recipient }) => recipient)).toEqual(['team_14', 'friends'])
  lobby?.unregister()
  // After a reload.
  panel = new Rightpanel(document.createElement('div'), stack)
  panel.register(stack.current, { chat: { recipient: 'room_9', kind: 'room' } })
  await turn()
  expect(listed()).toEqual(['team_14.online', 'friends'])
})

test('a club that the user has left gives way to friends', async () => {
  const tellClubs = async (clubs: string) => {
    wsGate.feed(`MSET _me.myteams ${clubs}\n`)
    await turn()
  }
  await tellClubs('- 14=C')
  panel.selectGroup(12)
  await tellClubs('15=C')
  // News about the user's own clubs must not end a visit: 12 is not among them, yet its list stays
  // while its room is in view.
  expect(panel.friends.dataset.key).toBe('team_12.online')
  panel.selectGroup()
  for (const _ of [1, 2]) tabs()[0]!.click()
  document.querySelector<HTMLElement>('.dropdown [data-teamswitch="14"]')!.click()
  expect([panel.friends.dataset.key, writesTo()]).toEqual(['team_14.online', 'team_14'])
  // The club that was only looked at is left.
  panel.selectGroup(15)
  panel.selectGroup()
  addressee.reset()
  panel.register(stack.current, { chat: { recipient: 'room_9', kind: 'room' } })
  await tellClubs('-15')
  // 15 was visited last, but 14 was picked from the menu. Losing 15 brings back that pick, and
  // losing 14 as well leaves the friends.
  expect([panel.friends.dataset.key, writesTo()]).toEqual(['team_14.online', 'team_14'])
  await tellClubs('-14')
  expect([panel.friends.dataset.key, writesTo()]).toEqual(['_me.friendsonline', 'friends'])
})

test('who is in the hall shows while no friend is online', async () => {
  wsGate.setLocal('server', { groupchat: 0 })
  const hall = makePage('hall', '<ozu-hall data-id="_hall"></ozu-hall>')
  stack.act(hall)
  await turn()
  expect(captions()).toEqual(['{Friends}'])
  wsGate.feed('MSET _hall.online - 17= 19=\n')
  await turn()
  // The user, 17, is not counted, so 19 alone makes the count 1. With no friend online that opens
  // the other list, as nobody has pressed a tab.
  expect(panel.tabs.open).not.toBe(panel.friends)
  // The wait has to begin before the line is fed, or the event could pass unheard.
  const blinked = Bus.next('friendsblinked')
  wsGate.feed('MSET _me.friendsonline - 18=\n')
  await blinked
  expect([panel.tabs.open === panel.friends, panel.friends.dataset.count]).toEqual([true, '1'])
})

test('the people of a hall that was left are counted no more', async () => {
  const countIn = (hall: string) =>
    panel.holder.querySelector<HTMLElement>(`[data-key="${hall}.online"]`)?.dataset.count
  for (const hall of ['_hall1', '_hall2']) {
    stack.act(makePage(hall, `<ozu-hall data-id="${hall}"></ozu-hall>`))
    wsGate.feed(`MSET ${hall}.online - 18=\n`)
    await expect.poll(() => countIn(hall)).toBe('1')
  }
  // Two people are now in the hall that was left. If its record were still followed, the count
  // would turn to 2.
  wsGate.feed('MSET _hall1.online - 18= 19=\n')
  await turn()
  expect(countIn('_hall2')).toBe('1')
})

test('friends who went while there was no line are not shown as online', async () => {
  // The spy must be in place before the club is selected, since it notes only later calls of `on`.
  // Those listeners are then called by hand to play a lost line and a new sign-in.
  const on = vi.spyOn(wsGate, 'on')
  panel.selectGroup(15)
  wsGate.feed('MSET team_15.online - 18= 19=\n')
  await expect.poll(() => panel.friends.dataset.count).toBe('2')
  const happens = (event: string, value: object) => {
    for (const [name, listener] of on.mock.calls) if (name === event) (listener as (value: object) => void)(value)
  }
  happens('close', { code: 1006 })
  happens('auth', { ok: true })
  // After the sign-in no people are told again, so the two counted before must vanish instead of
  // lingering.
  await expect.poll(() => panel.friends.dataset.count).toBe('')
  on.mockRestore()
})

test('a tap on a person turns the chat to them', async () => {
  wsGate.feed('MSET _me.friendsonline - 18=\n')
  await turn()
  panel.friends.querySelector<HTMLElement>('.viewelement .name')!.click()
  expect(addressee.current).toEqual({ recipient: '18', title: 'Boris', kind: 'private' })
})

test('the chat stands under the lists where there is room, else among the tabs', async () => {
  expect(panel.chat.parentElement).toBe(panel.holder)
  panel.holder.style.height = '400px'
  // Polled, because the panel takes note of the new height some time after the style has changed.
  await expect.poll(captions).toEqual(['{Friends}', '{Chat}'])
  panel.holder.style.height = '700px'
  await expect.poll(captions).toEqual(['{Friends}'])
  expect(panel.chat.parentElement).toBe(panel.holder)
})

test('on phones lists and chat are pages behind the tab bar', async () => {
  // Other editions lead from that tab to their page of messages.
  env.OZVENA = true
  // Runs even if an expectation fails, so the shared flag does not leak into later tests.
  onTestFinished(() => {
    env.OZVENA = false
  })
  const homes = () => [panel.tabs.parentElement, panel.chat.parentElement]
  await browser.viewport(400, 800)
  await expect.poll(() => stack.shell.tabbed).toBe(true)
  expect(homes()).toEqual([panel.peoplePage, panel.chatPage])
  expect([stack.shell.goto('people'), stack.current]).toEqual([true, panel.peoplePage])
  await browser.viewport(1200, 800)
  await expect.poll(() => stack.shell.wide).toBe(true)
  expect(homes()).toEqual([panel.holder, panel.holder])
  // The people page was in front when the column came back. It has lost its lists to the panel, so
  // the last real page replaces it.
  expect(stack.current?.dataset.swipeid).toBe('room')
})

test('on its own page the chat keeps the room behind it, and always has somebody to write to', async () => {
  const room = stack.current!
  await browser.viewport(400, 800)
  await expect.poll(() => stack.shell.tabbed).toBe(true)
  const registration = panel.register(room, { chat: { recipient: 'room_9' } })
  panel.setRoomChannel('room_9.chat', 'Home', room)
  stack.shell.goto('chat')
  expect(panel.chat.dataset.recipient).toBe('room_9')
  // One "+" and no "-": going to the chat's page leaves the room as the place behind it, so its
  // channel is neither dropped nor added twice.
  expect(asked.filter(line => line.includes('room_9.chat'))).toEqual(['+room_9.chat'])
  registration?.unregister()
  // With the room's registration gone, the chat's page falls back to the group the user has
  // chosen, by default the friends.
  expect(panel.chat.dataset.recipient).toBe('friends')
})

test('lines of the client itself go to the chat', () => {
  panel.pushEther({ text: 'Sent', system: true })
  expect(asked).toContain('Sent')
  session.uid = undefined
})
