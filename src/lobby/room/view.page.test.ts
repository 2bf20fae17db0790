/*
 * Drives a whole room view in a page: record lines go into wsGate as if the service had sent them,
 * and the tests read which doors, tables and frames can then be seen. One view, built in
 * beforeAll, serves every test, so rooms and records carry over from one to the next. beforeEach
 * merely empties the list of places and returns to room_9; a test that changes anything else the
 * others lean on has to put it back.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { installCoreParams } from '../../base/params'
import { fillSlot } from '../../base/slots'
import { followMyRecords } from '../../core/me/records'
import { wsGate } from '../../gate/ws-gate'
import { defineModules, type ModuleTable } from '../../runtime/modules/loader'
import type { Page } from '../../runtime/shell/page'
import type { Manager } from '../manager/manager'
import { inviteTeam } from './actions'
import { createRoom, type RoomView } from './view'

const page: Page = document.createElement('div')
const places: string[] = []
let view: RoomView

/** Records as the service sends them; topics that the view follows are then heard. */
const tell = async (...lines: string[]) => {
  wsGate.feed(`${lines.map(line => `SET ${line}`).join('\n')}\n`)
  await turn()
}
const turn = () => sleep(20)
/**
 * The hall makes the record count as a place. Records without one, such as those of room_52 and
 * room_60 below, send the visitor home.
 */
const full = (id: string, more: object) => `${id}.full ${JSON.stringify({ id, hall: 'x', ...more })}`
/**
 * checkVisibility also sees a hidden ancestor, so an element in a hidden area does not count as
 * shown.
 */
const shown = (selector: string) =>
  [...view.holder.querySelectorAll<HTMLElement>(selector)].filter(element => element.checkVisibility())
const doors = () => shown('.roomdoor').map(door => door.querySelector('.title')?.textContent)

beforeAll(async () => {
  env.IMGPATH = env.IMGEMBEDPATH = env.MAGICSTORAGE = '/pics'
  installCoreParams({ id: 'ludr', tableviewstart: 'room_9' })
  followMyRecords()
  // Who comes back is signed in before the lobby stands.
  wsGate.feed('MSET _me.myteams - 12=cD$USD-12.5 14=C\n')
  await turn()
  Bus.on('golocation', place => places.push(place))
  const style = document.createElement('style')
  // The view hides things by class and attribute, and Scenery just toggles "visible" on its frame.
  // Without these rules such a frame would always count as shown.
  style.textContent = '[hidden], .display_none:not(.visible), .fade:not(.visible) { display: none }'
  document.head.append(style)
  document.body.append(page)
  // The manager has no rightpanel, so the optional calls that SidePanel makes on it do nothing.
  view = createRoom(page, { mainArea: page, bobUp: vi.fn() } as unknown as Manager)
  view.setViewRoom('9')
  view.onShow(true)
  await tell(full('room_9', { title: 'Home', location: 'home' }), 'roomdoors_9.doors [3,20]')
  // Told apart from the lines above, because rooms 3 and 20 are followed once the list of doors
  // has made them doors of room 9.
  await tell(
    full('room_3', { title: 'Bridge', location: 'bridge', back: 'home' }),
    full('room_20', { title: 'Pref', location: 'pref', back: 'home', baseroom: 'room_9' }),
    'room_20.plrs 17',
  )
})
beforeEach(async () => {
  // Emptied in place, since the golocation listener keeps pushing to this same array.
  places.length = 0
  view.setViewRoom('room_9')
  await turn()
})

test('a hall shows its rooms as doors, and follows them only while they are seen', async () => {
  expect(doors()).toEqual(['Bridge', 'Pref', '{Myteams}'])
  expect(shown('.counter').map(counter => counter.textContent)).toEqual(['', '17'])
  // The second door is Pref, room 20. Once it is open, room 3 is no longer seen as a door and must
  // not be followed.
  shown('.roomdoor')[1]?.click()
  expect(view.viewRoom?.id).toBe('room_20')
  expect(doors()).toEqual([])
  expect(view.rooms.set('3').isFollowed).toBe(false)
  view.onShow(false)
  expect(view.viewRoom?.isFollowed).toBe(false)
  view.onShow(true)
  expect(view.viewRoom?.isFollowed).toBe(true)
})

test('a room opens although the name of its picture has half a character', async () => {
  view.setViewRoom('room_49')
  // JSON.stringify writes the lone surrogate as an escape, so it reaches the view intact.
  // encodeURIComponent would throw on it; the address gets U+FFFD instead, which is EF BF BD in
  // UTF-8.
  await tell(full('room_49', { title: 'Torn', background: 'a\ud83d' }))
  expect(view.holder.querySelector<HTMLElement>('.background')?.style.backgroundImage).toContain('a%EF%BF%BD')
})

test('a room with a page of its own shows only that, and leaves the tables to the next room', async () => {
  view.setViewRoom('room_50')
  await tell(full('room_50', { title: 'Page', bgurl: '/pics/page.html' }))
  // Looked up after the record has come, because Scenery may put another frame element in place
  // when the address changes.
  const frame = view.holder.querySelector('iframe')
  expect([shown('iframe').length, shown('ozu-list').length, shown('.doors').length]).toEqual([1, 0, 0])
  expect(frame?.getAttribute('src')).toBe(`${location.origin}/pics/page.html`)
  view.setViewRoom('room_9')
  expect([shown('iframe').length, shown('ozu-list').length, shown('.doors').length]).toEqual([0, 1, 1])
  view.setViewRoom('room_51')
  // frameAddress refuses the scheme and gives undefined, so the room counts as having no page and
  // its tables stay.
  await tell(full('room_51', { title: 'Page', bgurl: 'javascript:top.done=1' }))
  expect([shown('iframe').length, shown('ozu-list').length]).toEqual([0, 1])
})

test.each([
  ['has ended', 'TOPIC room_52 DONE'],
  ['is no place', `SET room_52.full {"id":"room_52","title":"Old"}`],
])('a room that %s leads home, the home room nowhere', async (_, line) => {
  view.setViewRoom('room_52')
  wsGate.feed(`${line}\n`)
  await expect.poll(() => places).toEqual([''])
  view.setViewRoom('room_9')
  wsGate.feed('TOPIC room_9 DONE\n')
  // With this root, team_5 is the home room too, so its end must not ask for a place either.
  env.domainData = { root: 'C5' }
  view.setViewRoom('team_5')
  wsGate.feed('TOPIC team_5 DONE\n')
  // That nothing happens cannot be polled for, so a turn passes before the list is compared again.
  await turn()
  env.domainData = undefined
  expect(places).toEqual([''])
  // Room 9 was ended above; the tests that follow need its record again.
  wsGate.feed(`SET ${full('room_9', { title: 'Home', location: 'home' })}\n`)
})

test('the room of a person has no doors, no clubs, and not the tables of the room with the same number', () => {
  // Were the number taken as for a room, the topic would be games_20.list, the tables of room 20.
  view.setViewRoom('user_20')
  expect([shown('.roomdoor').length, view.clubs.area.checkVisibility(), view.tables.list.dataset.topic]).toEqual([
    0,
    false,
    '',
  ])
})

test('the clubs of the user stand in the home room', () => {
  // The record fed in beforeAll names 12 and 14, yet the area has one child, and a click on it
  // leads to team_12.
  expect(view.clubs.area.childElementCount).toBe(1)
  ;(view.clubs.area.firstElementChild as HTMLElement).click()
  expect(view.viewRoom?.id).toBe('team_12')
})

test('newcomers see what the embedding page has for them, in place of the home room', async () => {
  window.landHTML = '<h1 onclick="greet()">Welcome</h1>'
  const home = full('room_9', { title: 'Home again', location: 'home' })
  await tell(home)
  expect([shown('#land h1').map(title => title.outerHTML), shown('.doors').length]).toEqual([
    ['<h1 onclick="greet()">Welcome</h1>'],
    0,
  ])
  view.setViewRoom('room_3')
  expect([shown('#land').length, shown('ozu-list').length]).toEqual([0, 1])
  delete window.landHTML
})

test('a closed club says so to those who are not in it', async () => {
  view.setViewRoom('team_99')
  // The user's clubs are 12 and 14, so 99 is a club seen from outside.
  await tell(full('team_99', { title: 'Closed', tid: 99, closed: 1 }))
  expect(shown('.closedinfo').length).toBe(1)
  view.setViewRoom('room_98')
  expect(shown('.closedinfo').length).toBe(0)
})

test('a place that is found only after another was chosen stays behind', async () => {
  // Keeps the resolver of each request, so the test can answer them in an order of its own.
  const answers: ((item: string) => void)[] = []
  env.APIURL = '/api'
  const fetching = vi
    .spyOn(globalThis, 'fetch')
    .mockImplementation(() => new Promise(resolve => answers.push(item => resolve(Response.json({ item })))))
  const [spring, autumn] = [view.goroom('spring'), view.goroom('autumn')]
  await expect.poll(() => answers.length).toBe(2)
  // The later choice is answered first; the late answer for spring must then not move the view
  // from room_20 to room_3.
  answers[1]!('room_20')
  await autumn
  answers[0]!('room_3')
  await spring
  expect(view.viewRoom?.id).toBe('room_20')
  const winter = view.goroom('winter')
  await expect.poll(() => answers.length).toBe(3)
  // A room set directly also counts as a later choice, so the answer for winter is dropped.
  view.setViewRoom('room_9')
  answers[2]!('room_3')
  await winter
  expect(view.viewRoom?.id).toBe('room_9')
  fetching.mockRestore()
  env.APIURL = ''
})

test('a room that is no more has no door, and leads home at every visit', async () => {
  await tell('roomdoors_9.doors [3,20,60,61]')
  // Two ways for a room to be gone: 60 has a record that is no place, and the topic of 61 has
  // ended. Both doors must vanish.
  await tell('room_60.full {"id":"room_60","title":"Old"}')
  wsGate.feed('TOPIC room_61 DONE\n')
  await expect.poll(() => doors()).toEqual(['Bridge', 'Pref', '{Myteams}'])
  view.setViewRoom('room_60')
  await tell('room_60.full {"id":"room_60","title":"Old"}')
  await expect.poll(() => places).toContain('')
  await tell('roomdoors_9.doors [3,20]')
})

test('a room keeps what the lobby does not read itself', async () => {
  view.setViewRoom('team_70')
  await tell(full('team_70', { title: 'Club', tid: 70, members: 12 }))
  expect(view.viewRoom?.full.members).toBe(12)
})

test('the line of a tournament hears what was told while it loaded', async () => {
  defineModules({ 'custom/tourhead': async () => ({}) } as ModuleTable)
  view.setViewRoom('event_77')
  // The value comes while ozu-tourhead is still undefined, so TourLine has to keep it.
  await tell('event_77.easyreg 5', full('event_77', { title: 'Cup', tourid: 77 }))
  const setEasyReg = vi.fn()
  class Head extends HTMLElement {
    setEasyReg = setEasyReg
  }
  // Defining the element upgrades the one in the page and settles whenDefined, upon which TourLine
  // passes the kept value. It clears the value first, so a single call is expected.
  customElements.define('ozu-tourhead', Head)
  await expect.poll(() => setEasyReg.mock.calls.map(([value]) => String(value))).toEqual(['5'])
})

test('an invitation by e-mail goes out with its team, and its window closes', async () => {
  const api = vi.fn().mockResolvedValue({ ok: true })
  fillSlot('API', api)
  view.setViewRoom('room_71')
  await tell(full('room_71', { title: 'Team', team: 'team_7' }))
  await inviteTeam(view.viewRoom!, page)
  // Hides the global window for the rest of this test.
  const window = document.querySelector<HTMLDialogElement>('dialog[open]')!
  window.querySelector<HTMLInputElement>('[name=email]')!.value = 'ann@site.example'
  window.querySelector<HTMLElement>('button.default')!.click()
  await expect.poll(() => window.open).toBe(false)
  expect(api).toHaveBeenCalledWith('invite', { email: 'ann@site.example', team: 'team_7' })
})
