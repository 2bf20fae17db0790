import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { sleep } from '../base/clock'
import { env } from '../base/env'
import { Scope } from '../base/scope'
import { fillSlot } from '../base/slots'
import { session } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { hide } from '../runtime/kit/elements'
import { closeBigWindows } from '../runtime/kit/windows'
import { Entrance } from './entering'
import type { Choice } from './ways-in'

/** What reaches the service. */
const sent: string[] = []
let answer: () => Promise<unknown> = async () => ({ ok: true })
let tour = '500'
let place = new Scope()

beforeEach(() => {
  place = new Scope()
  localStorage.clear()
  sent.length = 0
  answer = async () => ({ ok: true })
  tour = String(Number(tour) + 1)
  session.uid = '17'
  Object.assign(env, { AUTH: '17:t', APIURL: '/api' })
  vi.spyOn(wsGate, 'call').mockImplementation(line => {
    sent.push(line.replace(/^ludrano\.(?:DO|PLAY) type=/, '').replace(/ focus=.*/, ''))
    return answer()
  })
  vi.spyOn(window, 'fetch').mockImplementation(async (address, request) => {
    const { tour_id, team_id } = JSON.parse(String(request?.body))
    sent.push(`${address} ${tour_id} ${team_id}`)
    return Response.json({ ok: true, team_id })
  })
})
afterEach(() => {
  place.end()
  closeBigWindows(true)
  vi.restoreAllMocks()
})

const tell = (records: object) => wsGate.setLocal(`event_${tour}`, records as Record<string, unknown>)
const question = () => document.querySelector<HTMLElement>('#confirmwindow[open]')
const asked = (words: RegExp) => vi.waitUntil(() => words.test(question()?.textContent ?? '') && question())
const settled = () => sleep(50)

const robot = { uid: 'r1', system: 'sayc' }
const service = { service: 'cups' }
const lobby = { lobby: { open: true } }
const ways: [string, Choice, object, object, string][] = [
  ['alone', { as: 'player', code: 'A1' }, {}, {}, 'register event=T on=1 invitationcode=A1'],
  ["in a service's own tournament", { as: 'player' }, service, {}, 'cups.reg event=T on=1'],
  ['with a robot', { as: 'player', robot }, service, {}, 'cups.reg event=T on=1 robot=r1'],
  ['with a robot of the lobby', { as: 'player', robot }, service, lobby, 'lobby.register event=T robot=1'],
  ['with a partner', { as: 'host', partner: 18 }, {}, {}, 'invite invtype=tourpair tourid=T user=18 action=make'],
  ["with a service's partner", { as: 'host', partner: 18 }, service, {}, 'cups.invite event=T user="18" action=make'],
  ['with a partner of the lobby', { as: 'host', partner: 18 }, service, lobby, 'lobby.register event=T with=18'],
  ['with one who looks', { as: 'host', partner: 18, isLooking: true }, service, lobby, 'lobby.link event=T to=18'],
  ['to be found', { as: 'host' }, service, {}, 'cups.lookingpartner event=T on=1'],
  ['as whom the lobby asks', { as: 'partner', from: '18' }, service, lobby, 'lobby.answer event=T from=18'],
  [
    'invited',
    { as: 'invited', id: 'a.1', fee: 0, isPaid: false },
    {},
    {},
    'invite id=a.1 viewed=1 action=accept fee=0',
  ],
  ['by a link', { as: 'linked', code: 'A1' }, {}, {}, 'register invitationcode=A1 tour=T'],
  ['with a team', { as: 'team', team: '5' }, {}, {}, '/api/tour_regteam T 5'],
  ["with a club's team", { as: 'clubteam', team: '12' }, {}, {}, '/api/tour_regmyteam T 12'],
  ['again at the table', { as: 'loser', table: '31' }, {}, {}, 'move item=31 data="reentry"'],
]

test.each(ways)(
  'whoever enters %s pays what they have read, while it can be had',
  async (_, choice, more, records, line) => {
    const expected = expect.stringContaining(line.replace('T', tour))
    const entrance = new Entrance(tour, place)
    const cost = (fee: number) => tell({ full: { title: 'Cup', fee, ...more } })

    // Nobody has told yet what it costs.
    void entrance.enter(choice, entrance.offer)
    await settled()
    expect([question(), sent]).toEqual([null, []])
    tell({ phase: 'reg', ...records })
    cost(50)
    await hide(await asked(/50/), 'no')

    expect((await entrance.enter(choice, entrance.offer)).ok).toBe(true)
    expect(sent.splice(0)).toEqual([expected])

    const { offer } = entrance
    cost(5000)
    const pays = entrance.enter(choice, offer)
    const window = await asked(/5.?000/)
    cost(7000)
    void hide(window, 'yes')
    await asked(/7.?000/)
    expect(sent).toEqual([])
    void hide(window, 'yes')
    await pays
    expect(sent.splice(0)).toEqual([expected])

    // What was offered or asked before the start is not for afterwards.
    const late = entrance.offer
    void entrance.enter(choice)
    await asked(/7.?000/)
    tell({ phase: 'play' })
    await vi.waitUntil(() => !question())
    await entrance.enter(choice, late)
    expect([question(), sent]).toEqual([null, []])
  },
)

test.each([
  ["the player's own record", () => wsGate.setLocal('user_17', { [`event_${tour}`]: { state: 'reg' } })],
  ['the list of players', () => tell({ p: new Map([['17', '']]) })],
])('an entry without an answer is not repeated at another price, nor after it has come by %s', async (_, tellEntry) => {
  const entrance = new Entrance(tour, place)
  tell({ full: { title: 'Cup', fee: 50 }, phase: 'reg' })
  answer = async () => Promise.reject(new Error('gate: connection lost'))
  const enter = () => entrance.enter({ as: 'player' }, entrance.offer)
  await enter()
  expect(sent).toHaveLength(1)

  const repeated = enter()
  const again = await asked(/Payment_again/)
  tell({ full: { title: 'Cup', fee: 5000 } })
  void hide(again, 'yes')
  await hide(await asked(/5.?000/), 'no')
  await repeated
  expect(sent).toHaveLength(1)

  // At the table it is the same entry.
  void entrance.enter({ as: 'loser', table: '31' })
  await asked(/Payment_again/)
  tellEntry()
  await vi.waitUntil(() => !question())
  expect(Object.keys(localStorage).filter(key => key.startsWith('payment_'))).toEqual([])
  expect(sent).toHaveLength(1)
  wsGate.setLocal('user_17', { [`event_${tour}`]: '' })
})

test('what the service asks before it takes an entry ends when that costs something else', async () => {
  const entrance = new Entrance(tour, place)
  tell({ full: { title: 'Cup', fee: 50 }, phase: 'reg' })
  answer = async () => ({ ok: false, confirm: { title: 'Both at once?', action: 'type=register sure=1' } })
  void entrance.enter({ as: 'player' }, entrance.offer)
  await asked(/Both at once/)
  tell({ full: { title: 'Big cup', fee: 50 } })
  await settled()
  expect(question()).not.toBeNull()
  tell({ full: { title: 'Big cup', fee: 5000 } })
  await vi.waitUntil(() => !question())
  expect(sent).toHaveLength(1)
})

test('a guest who signs in to enter goes on with it, and only whoever has signed in agrees to the price', async () => {
  const entrance = new Entrance(tour, place)
  let isGuest = true
  fillSlot('ME', () => ({ type: isGuest ? 'uuid' : '' }))
  answer = async () => (isGuest ? { ok: false, errcode: 'guest' } : { ok: true })
  tell({ full: { title: 'Cup', fee: 50 }, phase: 'reg' })
  const enter = (signIn: () => void) => {
    isGuest = true
    fillSlot('checkAuth', async () => signIn())
    return entrance.enter({ as: 'player' }, entrance.offer)
  }
  expect([(await enter(() => {})).ok, sent.splice(0).length]).toEqual([false, 1])
  for (const [choice, count] of [
    ['no', 1],
    ['yes', 2],
  ] as const) {
    const entered = enter(() => (isGuest = false))
    await hide(await asked(/50/), choice)
    expect([(await entered).ok, sent.splice(0).length]).toEqual([choice === 'yes', count])
  }
})

test.each<[string, Choice, object, string]>([
  ['enters with a team', { as: 'team', team: undefined }, {}, '/api/tour_regteam'],
  ['is in already', { as: 'player' }, { p: new Map([['17', '']]) }, 'register'],
])(
  'a guest who signs in as somebody who %s has nothing more to press, and reads no refusal',
  async (_, choice, records, line) => {
    let isGuest = true
    fillSlot('ME', () => ({ type: isGuest ? 'uuid' : '' }))
    fillSlot('checkAuth', async () => void (isGuest = false))
    answer = async () => ({ ok: false, errcode: 'guest' })
    tell({ full: { title: 'Cup' }, phase: 'reg', ...records })
    const entrance = new Entrance(tour, place)
    await entrance.enter(choice, entrance.offer)
    expect(sent).toEqual([expect.stringContaining(line)])
  },
)

test.each([
  ['costs more', { full: { title: 'Cup', fee: 5000 } }, /5.?000/, 0],
  ['has begun', { phase: 'play' }, undefined, 0],
  ['is as it was', {}, undefined, 1],
])(
  'what was pressed while the line was away waits until the tournament is told anew: it %s',
  async (_, news, question, count) => {
    const on = vi.spyOn(wsGate, 'on')
    const happens = (event: string) => {
      for (const [name, listener] of on.mock.calls)
        if (name === event) (listener as (value: object) => void)({ ok: true })
    }
    const entrance = new Entrance(tour, place)
    tell({ full: { title: 'Cup', fee: 50 }, phase: 'reg' })
    happens('close')
    const entered = entrance.enter({ as: 'invited', id: 'a.1', isPaid: false }, entrance.offer)
    happens('auth')
    await settled()
    expect(sent).toEqual([])
    tell(news)
    if (question) await hide(await asked(question), 'no')
    await entered
    expect(sent).toHaveLength(count)
  },
)

test.each([
  [{ fee: 50 }, '', 50, ''],
  // A buy-in is a number, or has the club's part beside it.
  [{ buyin: { value: '100+10', clubmoney: 12 }, fee: 50 }, '', '100+10', '12'],
  [{ buyin: { value: 0 }, fee: '50' }, '', 50, ''],
  [{ reentry: { price: 200 } }, '', undefined, undefined],
  [{ reentry: { price: 200 } }, 'out', 200, ''],
  [{ reentry: { price: 200 }, fee: 50 }, 'out', 50, ''],
])('%j costs whoever is "%s" %s', (full, state, value, clubmoney) => {
  tell({ full: { title: 'Cup', ...full } })
  wsGate.setLocal('user_17', { [`event_${tour}`]: state && { state } })
  const entrance = new Entrance(tour, place)
  expect([entrance.price?.value, entrance.price?.clubmoney]).toEqual([value, clubmoney])
})

test.each<[string, Choice]>([
  ['out', { as: 'player' }],
  ['play', { as: 'loser', table: '31' }],
])('whoever comes back agrees to what that costs, while their entry says "%s"', async (state, choice) => {
  tell({ full: { title: 'Cup', reentry: { price: 200 } }, phase: 'play' })
  wsGate.setLocal('user_17', { [`event_${tour}`]: { state } })
  const entered = new Entrance(tour, place).enter(choice)
  await asked(/200/)
  // Somebody else has entered, which takes the question from nobody.
  tell({ p: new Map([['18', '']]) })
  await settled()
  await hide(question()!, 'yes')
  expect((await entered).ok).toBe(true)
})

test('whoever comes back presses nothing until their new entry is told, though the last one is emptied before', async () => {
  const tellEntry = (entry: unknown) => wsGate.setLocal('user_17', { [`event_${tour}`]: entry })
  tellEntry({ state: 'out' })
  const entrance = new Entrance(tour, place)
  entrance.follow()
  const came = vi.fn()
  void entrance.entryCame().then(came)
  for (const entry of ['', { state: 'out', place: '12' }, '']) tellEntry(entry)
  await settled()
  expect(came).not.toHaveBeenCalled()
  tellEntry({ state: 'reg' })
  await settled()
  expect(came).toHaveBeenCalledOnce()
})
