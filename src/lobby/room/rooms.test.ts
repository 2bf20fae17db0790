/*
 * Checks the rules of rooms without building a lobby: how a written name becomes a room id, which
 * doors a hall shows, what a door says of its opening time, how a raw record is read and which
 * address a frame may take. Tests that need rooms make their own Rooms, but env.ZENTOLA is shared,
 * so a test that turns it on also turns it off.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { env } from '../../base/env'
import { doorTime, doorTitle, isDoorShown, type Viewer } from './door-rules'
import { prefixMe, roomIn } from './ids'
import { readRoom } from './record'
import { Rooms } from './room'
import { frameAddress } from './scenery'

test.each([
  ['9', 'room_9', 'room_9'],
  ['20', 'room_20', 'room_20'],
  ['3', 'room_3', 'team_3'],
  ['T77', 'event_77', 'event_77'],
  ['C5', 'team_5', 'team_5'],
  ['user_5', 'user_5', 'user_5'],
])('%s is %s, in the club editions %s', (text, main, clubs) => {
  expect(prefixMe(text)).toBe(main)
  // Of these names only the plain 3 moves, from room_3 to team_3; 9 and 20 stay rooms with the
  // flag on.
  env.ZENTOLA = true
  expect(prefixMe(text)).toBe(clubs)
  env.ZENTOLA = false
})

test('a room is one, whatever it is called', () => {
  const rooms = new Rooms()
  // toBe asks for the very same object, so what is set under one spelling is found under the
  // other.
  expect(rooms.set('9')).toBe(rooms.set('room.9'))
  expect(rooms.set('T77')).toBe(rooms.get('event_77'))
  expect([rooms.set('T77').location, rooms.set('C5').location]).toEqual(['T77', 'C5'])
  expect(['T5', 'T5/board/3', 'user_5', 'spring', 'game_5'].map(roomIn)).toEqual([
    'event_5',
    'event_5',
    'user_5',
    undefined,
    undefined,
  ])
})

test('doors stand in the hall that lists them', () => {
  const rooms = new Rooms()
  const viewer: Viewer = { uin: '17', isGuest: false, closedRoomLimit: 100 }
  const [hall, door, corner] = [rooms.set('20'), rooms.set('48'), rooms.set('39')]
  hall.doors = ['room_48', 'room_39']
  corner.full = { dynamic: true }
  const seen = (from = hall) => [door, corner].map(room => isDoorShown(room, from, viewer))
  expect(seen()).toEqual([true, true])
  expect(seen(rooms.set('9'))).toEqual([false, false])
})

test('an edition closes its room to late users, and an embedding page its tournaments to guests', () => {
  const rooms = new Rooms()
  const [hall, closed, cup] = [rooms.set('20'), rooms.set('41'), rooms.set('42')]
  hall.doors = ['room_41', 'room_42']
  cup.full = { plantime: 1 }
  vi.stubGlobal('window', { projectHalls: { guestNoTours: true } })
  env.ZENTOLA = true
  // Registered ahead of the expectations, so the flag and the stubbed window go back even when one
  // of them fails.
  onTestFinished(() => {
    env.ZENTOLA = false
    vi.unstubAllGlobals()
  })
  const seen = (uin?: string) =>
    [closed, cup].map(room => isDoorShown(room, hall, { uin, isGuest: !uin, closedRoomLimit: 100 }))
  // The limit itself still gets in: with 100, user 100 sees room 41 and user 101 does not.
  expect([seen('100'), seen('101'), seen()]).toEqual([
    [true, true],
    [false, true],
    [false, false],
  ])
})

test('doors tell when their room opens', () => {
  const now = new Date(2026, 5, 1, 12).getTime()
  const at = (day: number, hour: number) => new Date(2026, 5, day, hour, 30).getTime()
  expect(doorTime(at(1, 19), now, 'en')).toBe('19:30')
  expect(doorTime(at(2, 19), now, 'en')).toBe('Tomorrow')
  expect(doorTime(at(5, 19), now, 'en')).toBe('Jun 5')
  // plantime counts seconds while doorTime takes milliseconds, hence the division.
  expect(doorTitle({ title: 'Long', short: 'Cup', plantime: at(1, 19) / 1000 }, now)).toBe('19:30. Cup')
  expect(doorTitle({ title: 'Cup', plantime: at(1, 19) / 1000 }, at(9, 1))).toBe('Cup')
})

test('tomorrow is the next day also where the clocks are changed', () => {
  vi.stubEnv('TZ', 'Europe/Vilnius')
  onTestFinished(() => void vi.unstubAllEnvs())
  // March 29 has 23 hours there, so 24 hours after this moment it is already 0:30 on March 30.
  // Counting hours would call the 30th tomorrow; counting calendar days does not.
  const night = new Date(2026, 2, 28, 23, 30).getTime()
  const titles = [29, 30].map(day => doorTime(new Date(2026, 2, day, 0, 40).getTime(), night, 'en'))
  expect(titles).toEqual(['Tomorrow', 'Mar 30'])
})

test('the main record is read once, and nothing else is taken for one', () => {
  const full = readRoom({ id: 'room_5', title: 5, mayplay: '1', closed: '0', plantime: '17', back: '', other: {} })
  // toEqual passes over undefined fields, so closed and back may be either missing or undefined
  // here.
  expect(full).toEqual({ other: {}, id: 'room_5', itemid: 'room_5', title: '5', mayplay: true, plantime: 17 })
  expect([readRoom('NOTFOUND'), readRoom(null), readRoom([1])]).toEqual([undefined, undefined, undefined])
})

test.each([
  ['/tour/5', 'https://site.example/tour/5'],
  ['https://other.example/x', 'https://other.example/x'],
  ['javascript:alert(1)', undefined],
  ['data:text/html,x', undefined],
  [undefined, undefined],
])('a frame for %s shows %s', (given, expected) => {
  expect(frameAddress(given, 'https://site.example/pref')).toBe(expected)
})
