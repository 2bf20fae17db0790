/*
 * Runs the user records over a manual clock, an in-memory store and a made-up service, so that
 * waiting, repeats and redraws need neither real time nor a network. `beforeEach` opens an empty
 * book over them. A test then fills `heads` or `store`, makes records through `User`, moves the
 * clock and looks at `asked`, `store` and `shown`. The session, the team map and the phrases live
 * outside the book: the uid is reset before each test, and tests that fill the other two empty
 * them at their end.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { Bus } from '../../base/bus'
import { ManualClock, sleep } from '../../base/clock'
import { memoryStore } from '../../base/indexed'
import { session } from '../../gate/session'
import { phrases } from '../../lang/active'
import { core } from '../state'
import type { HeadsAnswer, StoredUser, UserHead } from './book'
import { openUsers, User } from './user'

const DAY = 86_400_000
/**
 * `readUserText` drops a picture of any length but 32.
 */
const PICTURE = 'a'.repeat(32)

let clock: ManualClock
let store: ReturnType<typeof memoryStore<StoredUser>>
/**
 * One entry for each request, so that one request for three ids differs from three requests.
 */
let asked: (readonly string[])[]
let heads: Record<string, UserHead>
/**
 * The service then answers undefined, a failure that is repeated; an id missing from `heads` is a
 * proper answer, "not found".
 */
let isAway: boolean
let answerMs: number
let shown: Record<string, Record<string, unknown>>

/**
 * An empty head `{}` still counts as known, since only a missing entry is falsy.
 */
const answer = (ids: readonly string[]): HeadsAnswer => ({
  heads: ids.flatMap(id => (heads[id] ? [{ id, ...heads[id] }] : [])),
  notfound: ids.filter(id => !heads[id]),
})

beforeEach(() => {
  clock = new ManualClock()
  store = memoryStore<StoredUser>()
  asked = []
  heads = {}
  isAway = false
  answerMs = 0
  shown = {}
  session.uid = undefined
  openUsers({
    clock,
    store,
    fetchHeads: async ids => {
      asked.push(ids)
      // The answer waits on the manual clock too, so it comes only when a test advances far
      // enough. Without a delay no timer is set.
      if (answerMs > 0) await sleep(answerMs, clock)
      return isAway ? undefined : answer(ids)
    },
    isHosted: () => false,
    faceAddress: id => `face/${id}`,
    page: {
      // Page updates come a frame later: tests advance by 20 ms before they read `shown`.
      nextFrame: run => void clock.after(16, run),
      refresh: (itemid, fields) => {
        shown[itemid] = { ...shown[itemid], ...fields }
      },
      redrawPicture: () => {},
      announce: () => {},
    },
  })
})

const put = (record: StoredUser) => store.put(record, record.id)

describe('finding records', () => {
  // "team.5" has its dot turned into "_". "t5" is no number, "tour" is no known kind, 0 is
  // excluded as an id, and "[-]" is an empty seat once its brackets are off.
  test.each([
    ['17', '17'],
    ['user_17', '17'],
    ['team.5', 'team_5'],
    ['A0EEBC99-9C0B-4EF8-BB6D-6BB9BD380A11', 'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'],
    ['t5', undefined],
    ['tour_5', undefined],
    ['0', undefined],
    ['?', undefined],
    ['[-]', undefined],
    ['', undefined],
  ])('set(%j) makes %j', (given, id) => {
    expect(User.set(given)?.id).toBe(id)
  })

  test('there is one record for each id; clubs are found by their number too', () => {
    const club = User.setTeam(5)
    // `get` hands "t5" to the book as it is, though `set` would refuse it.
    expect([User.get('t5'), User.getTeam('5'), User.set('team_5')]).toEqual([club, club, club])
    expect([club?.itemid, User.set('17')?.itemid, User.get('18')]).toEqual(['team_5', 'user_17', undefined])
  })

  test("a list's text tells a person's name and picture", () => {
    // The fourth field is not "r", so it is read as the official name: "ivanova anna" becomes "I.
    // Anna".
    const anna = User.set(`[17:Anna:${PICTURE}:ivanova anna:ru]`)!
    expect([anna.getShowName, anna.picture, anna.officialName, anna.regionEmoji]).toEqual([
      'Anna',
      PICTURE,
      'I. Anna',
      '🇷🇺',
    ])
    expect(User.set('61:@Dice')?.getPicture).toBe('dice')
    // Only "@" followed by word characters names an icon. With slashes and dots the name falls
    // through to its first character, "@", and does not become a picture address.
    expect(User.set('62:@//other.host/x.png')?.getPicture).toBe('/svg/avatars/sign.svg#@')
    expect(User.set('5:Bot::r')).toMatchObject({ isrobot: true, getPicture: '/svg/icons/robot.svg' })
    // The uid must be set first: `set` skips the robot mark only for the id of the session.
    session.uid = '17'
    expect(User.set('17:Anna::r')?.isrobot).toBe(false)
    expect(User.set('8:Not [17]')).toMatchObject({ id: '8', name: 'Not [17]' })
    expect(User.set('9:{Home} & "Friends"')?.getShowName).toBe('{Home} & "Friends"')
  })
})

describe('loading', () => {
  test('people met within a second are asked for at once', async () => {
    heads = { 5: { showname: 'Ben' }, 6: { showname: 'Eva' } }
    const all = User.whenloaded(['5', '6', '7'])
    await clock.advance(900)
    expect(asked).toEqual([])
    await clock.advance(200)
    expect(asked).toEqual([['5', '6', '7']])
    expect((await all).map(user => user?.name)).toEqual(['Ben', 'Eva', undefined])
    expect(User.whenloaded('5')).toBeUndefined()
    // The promise resolves before the page is told; this lets the frame pass.
    await clock.advance(20)
    expect(shown.user_5).toEqual({ showname: 'Ben', firstname: 'Ben' })
    expect((await store.get('5'))?.name).toBe('Ben')
  })

  test('what the device knows is shown; only old, nameless or faceless records are asked for again', async () => {
    const kept = { name: 'Ben', picture: 'p' }
    await put({ id: '5', ...kept, lastfetchtime: clock.now() - 10 * DAY })
    await put({ id: '6', ...kept, lastfetchtime: clock.now() - 15 * DAY })
    await put({ id: '7', ...kept })
    // Only a day old and with a picture, so the name "?8" is what makes it be asked for.
    await put({ id: '8', name: '?8', picture: 'p', lastfetchtime: clock.now() - DAY })
    // A time in the future does not count as fresh, or the record would stay unasked for over a
    // year.
    await put({ id: '9', ...kept, lastfetchtime: clock.now() + 400 * DAY })
    expect((await User.whenloaded('5'))?.getShowName).toBe('Ben')
    await User.whenloaded(['6', '7', '8', '9'])
    await clock.advance(1000)
    expect(asked).toEqual([['6', '7', '8', '9']])
  })

  test('a newer name wins over the stored one and is kept', async () => {
    await put({ id: '5', name: 'Old', picture: 'p', lastfetchtime: clock.now() })
    // The name is set before the stored record has been read, so `applyStored` skips the name but
    // still takes the picture.
    const ben = User.set('5:New')!
    await clock.advance(100)
    expect([ben.name, ben.picture, (await store.get('5'))?.name]).toEqual(['New', 'p', 'New'])
  })

  test('who is renamed has the new name on an open page, and an old text does not bring the old one back', async () => {
    heads = { 5: { showname: 'Ben' } }
    User.set('5')
    await clock.advance(1100)
    heads = { 5: { showname: 'Benjamin' } }
    // A text with another name only raises a doubt, which the service settles for "5". Guests are
    // not asked for, so "-5" becomes Olga by the text alone.
    for (const text of ['5:Benjamin', '5:Ben', '5:Ben', '-5:@owl', '-5:Olga']) User.set(text)
    await clock.advance(1100)
    User.set('5:Ben')
    await clock.advance(1100)
    expect([User.get('5')?.name, User.get('-5')?.name]).toEqual(['Benjamin', 'Olga'])
    // The first loading, the doubt about "Benjamin", and the doubt about the late "Ben".
    expect(asked).toHaveLength(3)
  })

  test('a slow service is asked for each person once, and again for who has changed meanwhile', async () => {
    answerMs = 5000
    User.set('5')
    await clock.advance(1000)
    User.set('6')
    await clock.advance(1000)
    // The request for "5" runs from 1000 to 6000 ms and this call comes at 2000, so its answer may
    // be outdated: the id is queued again.
    User.get('5')?.fetch()
    await clock.advance(10_000)
    expect(asked).toEqual([['5'], ['6'], ['5']])
  })

  test('a failing service releases those who wait, and is asked again after 30 s', async () => {
    isAway = true
    heads = { 5: { showname: 'Ben' } }
    const waiting = User.whenloaded('5')
    await clock.advance(1000)
    expect((await waiting)?.name).toBeUndefined()
    isAway = false
    // The request failed at 1000 ms, so the repeat is due at 31,000.
    await clock.advance(30_000)
    expect([asked.length, User.get('5')?.name]).toEqual([2, 'Ben'])
  })

  test('unknown ids are forgotten, guests and robots never asked for', async () => {
    await put({ id: '9', name: 'Gone' })
    await User.whenloaded('9')
    await clock.advance(1000)
    expect(await store.get('9')).toBeUndefined()
    User.addRobots([{ uid: '11', name: 'Robo' }])
    expect((await User.whenloaded('-5'))?.id).toBe('-5')
    expect((await User.whenloaded('11'))?.name).toBe('Robo')
    // Longer than the 30 s of a repeat, so a late request would show up as well.
    await clock.advance(40_000)
    expect(asked).toEqual([['9']])
  })

  test('a guest who has become somebody is not remembered as the guest', async () => {
    const id = 'a0eebc99-9c0b-4ef8-bb6d-6bb9bd380a11'
    heads = { [id]: { name: 'Nora' } }
    await put({ id, name: '@fox', picture: 'fox', lastfetchtime: clock.now() })
    User.set(id)
    await clock.advance(1000)
    expect(User.get(id)?.name).toBe('Nora')
  })

  test('the first loading is told once', async () => {
    const told: string[] = []
    const end = Bus.on('firstloaded', id => void told.push(id))
    // The stored record and the service's answer both arrive, yet the event may come once only.
    heads = { 5: {} }
    await put({ id: '5', name: 'Ben' })
    User.set('5')
    await clock.advance(2000)
    end()
    expect(told).toEqual(['5'])
  })
})

describe('what a record shows', () => {
  test('another guest is called after their icon', () => {
    expect([User.set('-5:@tiger')?.getShowName, User.set('-5')?.name]).toEqual(['Tiger', '@tiger'])
  })

  test('the own record is called Me until it has a name', () => {
    session.uid = '17'
    expect(User.myself?.getShowName).toMatch(/Me|Я/i)
    User.myself?.setShowName('Anna B')
    expect([User.myself?.getShowName, User.myself?.firstname, User.set('18')?.getShowName]).toEqual([
      'Anna B',
      'Anna',
      '',
    ])
  })

  test('the picture falls back to the letter of the last name', () => {
    const anna = User.set('17:Anna Ivanova')!
    expect(anna.getPicture).toBe('/svg/avatars/sign.svg#I')
    anna.setPicture('p1')
    expect([anna.getPicture, anna.imgorder]).toEqual(['p1', '0'])
    // Allowed without any argument because the id is a number and there is a name to take the
    // letter from.
    anna.setPicture()
    expect(anna.getPicture).toBe('/svg/avatars/sign.svg#I')
    anna.picture_id = 'f1'
    expect(anna.getPicture).toBe('face/f1')
  })

  test('ratings come with or without a rank', () => {
    const ben = User.set('5')!
    ben.setRating('Bridge', '12:1650')
    ben.setRating('chess', '1500')
    expect(ben.games).toEqual(
      new Map([
        ['bridge', { rank: 12, rating: 1650 }],
        ['chess', { rating: 1500 }],
      ]),
    )
  })

  test("a former user's place in a club is nobody else's", () => {
    session.uid = '17'
    const club = User.setTeam(12)!
    club.setMe('state', 'D')
    club.setBalance(-12.5)
    // State "D" makes a captain and admin. A helper needs "C", or a captain whom the club's own
    // record names too, and this club names none.
    expect([club.isCaptain, club.canAdmin, club.isHelper, club.mybalance]).toEqual([true, true, false, -12.5])
    session.uid = '18'
    expect([club.isCaptain, club.mystate, club.isMember]).toEqual([false, undefined, false])
    core.myTeamsMap.set('12', 'M')
    expect(club.isMember).toBe('M')
    core.myTeamsMap.clear()
  })

  test('who runs a club is who the service named last', async () => {
    session.uid = '17'
    await put({ id: 'team_12', name: 'Owls', picture: 'p', admins: '17 19', capid: '17', lastfetchtime: clock.now() })
    const club = User.setTeam(12)!
    await clock.advance(0)
    expect([club.isCaptain, club.canAdmin]).toEqual([true, true])
    // Letters are compared with their case, so "c" grants nothing; a told state also outranks the
    // stored lists that name "17".
    club.setMe('state', 'c')
    expect([club.isCaptain, club.isHelper, club.canAdmin]).toEqual([false, false, false])
    // Admins without a `capuin` clear the stored captain, so the first admin, "19", takes the
    // place.
    heads.team_12 = { name: 'Owls', admins: '19' }
    void club.refresh()
    await clock.advance(0)
    expect(club.captain?.id).toBe('19')

    // Another page has only what this device kept: it asks.
    await put({ id: 'team_14', name: 'Aces', picture: 'p', admins: '17', lastfetchtime: clock.now() })
    await clock.advance(DAY)
    User.setTeam(14)
    await clock.advance(1000)
    expect(asked.at(-1)).toContain('team_14')
  })

  test('the demo club gives its entrance balance, and is open to all', () => {
    const club = User.setTeam(1)!
    club.setFieldValue('entrance_balance', 100)
    session.uid = '17'
    expect(club.mybalance).toBe(100)
    // Zero is a known balance and wins over the entrance balance of 100.
    club.setMe('balance', 0)
    expect(club.mybalance).toBe(0)
    club.setFieldValue('strid', 'demo')
    expect([club.isMember, club.canAdmin]).toEqual([true, true])
  })
})

test("a record is found by its number; whom the service's lists call by a phrase is called so in the reader's words", async () => {
  User.set('8:{Teacher}')
  phrases.dictionary = new Map(Object.entries({ Robot: 'Робот', Teacher: '<b>Учитель</b>', Home: 'Домой' }))
  User.phrasesCame()
  await clock.advance(20)
  expect(shown.user_8).toMatchObject({ showname: 'Учитель' })
  // Where the record was there before the list, the page hears of it too.
  User.set('10')?.fetchResult({ id: 10, name: '{Teacher}' })
  // The name is the same as before, so nothing changes in the record; that it is now known as a
  // phrase is what makes `set` tell the page.
  User.set('10:{Teacher}')
  await clock.advance(20)
  expect(shown.user_10).toMatchObject({ showname: 'Учитель' })
  // Nobody can hide behind what shows as nothing.
  expect(User.set('9:{?nobody}')?.getShowName).toBe('{?nobody}')
  // What somebody calls themselves is no phrase.
  User.get('8')?.fetchResult({ id: 8, name: '{Home}' })
  // "Home" is in the dictionary, but the phrase noted for "8" is "{Teacher}", so this name stays
  // as written.
  expect(User.get('8')?.getShowName).toBe('{Home}')
  const robot = User.set('7:{Robot} Kim')
  expect([User.get(7), robot?.name, User.getNick('7'), robot?.isrobot]).toEqual([robot, 'Робот Kim', 'Робот Kim', true])
  phrases.dictionary = undefined
})
