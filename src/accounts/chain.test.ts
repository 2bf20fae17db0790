/*
 * Runs `SignInChain` against a scripted world and compares what it says to the API, the gate and
 * the user, in order. Replies are queued with `answer`, one for each API call. The gate does not
 * answer by itself: a test calls `accepts` or `refuses` when it wants that, and time moves only
 * through the manual clock. The chain also writes to `core`, `env` and `session`, which outlive a
 * test and are therefore cleared before each one.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { Bus } from '../base/bus'
import { ManualClock } from '../base/clock'
import { env } from '../base/env'
import { memoryStorage, type StoredKeys, type TabKeys } from '../base/storage'
import { core, type SignInReply } from '../core/state'
import { logout, session } from '../gate/session'
import { NO_ANSWER, SignInChain } from './chain'
import type { SignInWorld, StartPage } from './world'

/**
 * The sign of the uid matters: the chain takes a negative one for a guest, as in GUEST below.
 */
const ANNA = { uid: '17', id: 'anna@site.example', token: 't17', long_token: 'l17', info: { showname: 'Anna' } }
const GUEST = { uid: '-5', type: 'uuid', guest: true, token: 'g5', long_token: 'lg5', info: { showname: '@owl' } }

/** A client whose API answers from `answers` by what was asked, and whose gate remembers what it was told. */
function makeWorld(stored: Partial<Record<keyof StoredKeys, object>> = {}) {
  // One list for all channels, so that the order between API requests, gate calls and messages can
  // be checked as well.
  const told: string[] = []
  const answers: ((request: Record<string, unknown>, path: string) => object | undefined)[] = []
  const clock = new ManualClock()
  const world: SignInWorld = {
    clock,
    stored: memoryStorage<StoredKeys>(),
    tab: memoryStorage<TabKeys>(),
    gate: {
      // `push` gives the new length; the cast only satisfies the type of the gate's method.
      login: token => told.push(`LOGIN ${token}`) as never,
      logout: () => told.push('LOGOUT') as never,
      setLocal: (_topic, records) => void told.push(`mine: ${Object.keys(records)}`),
    },
    async api(path, fields) {
      told.push(`${path} ${JSON.stringify(fields)}`)
      // With the queue empty this gives undefined, which the chain reads as no answer. A test that
      // queues too little therefore sees retries, not an exception.
      return answers.shift()?.(fields as Record<string, unknown>, path)
    },
    // The reply itself becomes `core.auth`, not a copy, so later changes by the chain show up in
    // the object that was passed in. For ANNA `env.AUTH` becomes "17:l17".
    keep(reply) {
      core.auth = reply
      env.AUTH = reply.long_token && `${reply.uid}:${reply.long_token}`
    },
    // A reply with only a long token signs the gate out, since there is nothing to sign in with.
    accept(reply) {
      world.keep(reply)
      if (reply.token) world.gate.login(reply.token)
      else world.gate.logout()
    },
    // The reply has no `go`, so asking for the start place leads nowhere unless a test replaces
    // this method.
    async command(line) {
      told.push(line)
      return { ok: true }
    },
    writeCookie: value => void told.push(`cookie ${value ?? 'ends'}`),
    tell: text => void told.push(`toast ${text}`),
    // The length after a push is at least 1, so the user agrees to each question.
    ask: async question => told.push(question) > 0,
    offer: () => void told.push('offer'),
    left: () => void told.push('windows close'),
    completed: () => {},
  }
  // The store is filled before the chain is made, as it would be when a page loads.
  for (const [key, value] of Object.entries(stored)) world.stored.setJson(key as 'allsigned', value)
  const chain = new SignInChain(world)
  return {
    chain,
    world,
    clock,
    /** What the API answers next; undefined: no answer. */
    answer: (...replies: (object | undefined)[]) => answers.push(...replies.map(reply => () => reply)),
    // Without `nostoretoken`, `autologin` or `token` the account counts as shared between tabs,
    // which `followDevice` requires.
    begin: (page: Partial<StartPage> = {}) => chain.begin({ params: {}, ...page }),
    accepts: (uid: string, token: string) => chain.onAuth({ ok: true, uid, token }),
    refuses: () => chain.onAuth({ ok: false, error: 'bad token' }),
    /** What was said to the service since the last look. */
    news: () => told.splice(0).filter(line => !/^(?:cookie|mine|getstartplace)/.test(line)),
    // Leaves the list as it is, unlike `news`, which empties it. Cookie lines must be read before
    // `news` is called, or they are gone.
    cookies: () => told.filter(line => line.startsWith('cookie')),
  }
}

beforeEach(() => {
  logout()
  core.auth = {}
  env.AUTH = undefined
})

/**
 * Gathers the places that must agree about the account: the session, the authorization in `env`
 * and `core.auth`.
 */
const who = () => ({ uid: session.uid, auth: env.AUTH, name: core.auth.info?.showname, server: core.auth.server })
const NOBODY = { uid: undefined, auth: undefined, name: undefined, server: false }
const guestRequest = '/signin {"type":"uuid","create":false}'

describe('a page begins', () => {
  // The second `begin` must send nothing, as a page begins once. The guest's uid is kept for the
  // tab, but a guest does not enter the lists of accounts that have signed in.
  test('as the guest of the device, when nothing is known', async () => {
    const { begin, answer, news, accepts, world } = makeWorld()
    answer({ ...GUEST })
    await begin()
    await begin()
    expect(news()).toEqual([guestRequest, 'LOGIN g5'])
    accepts('-5', 'g5')
    expect(who()).toEqual({ uid: '-5', auth: '-5:lg5', name: '@owl', server: true })
    expect([world.tab.get('GUESTUIN'), world.stored.get('allsigned'), world.stored.get('authsuccesslist')]).toEqual([
      '-5',
      undefined,
      undefined,
    ])
  })

  const anna = { lastsuccessauth: ANNA }
  const guest = { lastsuccessauth: GUEST }
  // Each row gives the store, the page, the API's replies and the exact lines expected. In the row
  // with Anna's refused cookie, the refusal ends in LOGOUT alone; with the guest's "-5:lg5" the
  // leading minus makes the chain ask for the device's guest afterwards. A confirmation link is
  // followed at once over a stored guest, but only after a question over a stored person.
  test.each<[name: string, stored: object, page: Partial<StartPage>, answers: (object | undefined)[], said: string[]]>([
    ['from the stored sign-in', anna, {}, [], ['LOGIN t17']],
    ['with a confirmation link alone', guest, { confirmkey: 'k' }, [ANNA], ['/signin {"confirmkey":"k"}', 'LOGIN t17']],
    [
      'as known, and asks before a link signs in another account',
      anna,
      { confirmkey: 'k' },
      [{ error: 'old' }],
      ['LOGIN t17', '{Confirmlink_question}', '/signin {"confirmkey":"k"}', 'toast old'],
    ],
    [
      'as known, after a link that ended',
      guest,
      { confirmkey: 'k' },
      [{ error: 'old' }],
      ['/signin {"confirmkey":"k"}', 'toast old', 'LOGIN g5'],
    ],
    [
      'as the provider says, whatever the cookie says',
      guest,
      { provided: { provider: 'google' }, cookie: '-5:lg5' },
      [ANNA],
      ['/sign_social {"provider":"google"}', 'LOGIN t17'],
    ],
    ['with the cookie', {}, { cookie: '17:l17' }, [ANNA], ['/signin {"cookauthorization":"17:l17"}', 'LOGIN t17']],
    [
      'with the stored token, when the API is away',
      anna,
      { cookie: '17:l17' },
      [undefined],
      ['/signin {"cookauthorization":"17:l17"}', 'LOGIN t17'],
    ],
    [
      'as nobody, when a person is refused',
      anna,
      { cookie: '17:l17' },
      [{ error: 'no' }],
      ['/signin {"cookauthorization":"17:l17"}', 'LOGOUT'],
    ],
    [
      'as a guest again, when the old one is refused',
      guest,
      { cookie: '-5:lg5' },
      [{ error: 'no' }, GUEST],
      ['/signin {"cookauthorization":"-5:lg5"}', 'LOGOUT', guestRequest, 'LOGIN g5'],
    ],
    ['signed out by the service', anna, { cookie: 'unlog' }, [GUEST], [guestRequest, 'LOGIN g5']],
    ['after all tries were used up', { lastsuccessauth: {} }, {}, [GUEST], [guestRequest, 'LOGIN g5']],
    [
      'with the token of the page around it',
      anna,
      { params: { token: 'fixed', showname: 'Ann' } },
      [],
      ['LOGIN fixed'],
    ],
    ['without a guest', {}, { params: { autologin: 'true' } }, [], []],
    ['with nothing at all', anna, { params: { nostoretoken: '1' } }, [], []],
  ])('%s', async (_name, stored, page, answers, said) => {
    const { begin, answer, news } = makeWorld(stored)
    // Copies, because `take` writes `server` into the reply: the shared constants would carry that
    // into later tests. An undefined reply stays undefined.
    answer(...answers.map(reply => reply && { ...reply }))
    await begin(page)
    expect(news()).toEqual(said)
  })

  // The request at 0 finds an empty queue, the one at 15,000 ms gets undefined and the one at
  // 30,000 ms gets the guest: three requests, then one login.
  test('again and again, while nothing answers', async () => {
    const { begin, answer, news, clock } = makeWorld()
    await begin()
    answer(undefined, { ...GUEST })
    await clock.advance(30_000)
    expect(news()).toEqual([guestRequest, guestRequest, guestRequest, 'LOGIN g5'])
  })
})

test('the stored sign-in is the account once the gate accepts it; the start place is asked once a tab', async () => {
  const { begin, accepts, world, chain } = makeWorld({ lastsuccessauth: ANNA })
  const commands: string[] = []
  const places: string[] = []
  const stopListening = Bus.on('goroom', place => void places.push(place))
  world.command = async line => {
    commands.push(line)
    return { go: 'room_20' }
  }
  await begin()
  // A stored sign-in is only a claim until the gate accepts its token.
  expect(who().server).toBe(false)
  accepts('17', 't17')
  expect(who()).toEqual({ uid: '17', auth: '17:l17', name: 'Anna', server: true })
  // The same acceptance again, as after a reconnection, is no news: neither the command nor the
  // move to the room may be repeated.
  chain.onAuth({ ok: true, uid: '17', token: 't17' })
  // The place arrives through a promise, so its continuation has to run before the lists are
  // compared.
  await Promise.resolve()
  expect([commands, places]).toEqual([['getstartplace'], ['room_20']])
  // The Bus is shared by the tests, and this listener would go on hearing their events.
  stopListening()
})

// The API's reply already sets `server` and the session, so the gate's acceptance brings no news,
// and only news leads to the question.
test('a new guest stays where the link led: no start place is asked', async () => {
  const { begin, answer, accepts, world } = makeWorld()
  answer({ ...GUEST })
  await begin()
  accepts('-5', 'g5')
  expect(world.tab.get('startplacedone')).toBeUndefined()
})

test('signing in and out on one page leaves the guest and nothing of the person', async () => {
  const { begin, answer, chain, news, accepts, world } = makeWorld()
  // Used in this order: the first guest, the mistyped password, Anna, and the guest after she
  // leaves. The `signOut` of the guest sends no request and so takes none.
  answer({ ...GUEST }, { error: 'Wrong password' }, { ...ANNA }, { ...GUEST })
  await begin()
  accepts('-5', 'g5')
  await chain.signOut()
  expect((await chain.request({ id: 'anna', password: 'x' })).error).toBe('Wrong password')
  expect(who().uid).toBe('-5')
  news()

  await chain.request({ id: 'anna', password: 'anna' })
  accepts('17', 't17')
  expect(who()).toEqual({ uid: '17', auth: '17:l17', name: 'Anna', server: true })
  expect(world.stored.get('authsuccesslist')).toBe('17')
  expect(Object.keys(world.stored.json('allsigned') as object)).toEqual(['17'])
  news()

  const leaving = chain.signOut()
  // Checked before awaiting: the person must be gone at once, not when the guest's request is
  // answered.
  expect(who()).toEqual(NOBODY)
  expect([world.stored.get('lastsuccessauth'), world.tab.get('authorization')]).toEqual([undefined, undefined])
  await leaving
  // The command has to go out before the gate is signed out, and the guest is asked for last.
  expect(news()).toEqual(['logout', 'LOGOUT', 'windows close', guestRequest, 'LOGIN g5'])
  expect(who()).toMatchObject({ uid: '-5', name: '@owl' })
})

// Anna's request is the second to be sent and the first to be answered. Taking her reply raises
// the chain's count of changes, so the guest's reply, asked for under the old count, is dropped.
test('an answer that comes too late never takes the place of the person', async () => {
  const { chain, world } = makeWorld()
  const late: ((reply: object) => void)[] = []
  world.api = () => new Promise(resolve => late.push(resolve))
  const asGuest = chain.begin({ params: {} })
  const asAnna = chain.request({ id: 'anna', password: 'anna' })
  late[1]!({ ...ANNA })
  await asAnna
  late[0]!({ ...GUEST })
  await asGuest
  expect(who()).toMatchObject({ uid: '17', name: 'Anna' })
})

test('an answer that is not wanted any more leaves the guest at the table', async () => {
  const { chain, begin, answer } = makeWorld()
  answer({ ...GUEST }, { ...ANNA })
  await begin()
  // The API did answer with Anna, but `isWanted` is false by then: the caller gets the error of a
  // missing answer, and her tokens are not taken.
  expect(await chain.request({ id: 'anna', password: 'anna' }, 'signin', () => false)).toEqual({ error: NO_ANSWER })
  expect(who()).toMatchObject({ uid: '-5', auth: '-5:lg5' })
})

describe('another tab', () => {
  const BORIS = { ...ANNA, uid: '19', token: 't19', long_token: 'l19', info: { showname: 'Boris' } }
  const renewed = { ...ANNA, token: 'new', long_token: 'l17-new' }

  /** Anna's page; then `other` is what another tab stores, undefined: it signed her out. */
  async function annaAnd(other: object | undefined) {
    const made = makeWorld({ lastsuccessauth: ANNA })
    await made.begin()
    made.accepts('17', 't17')
    made.news()
    // A function, so that each test can choose the moment of the change, also in the middle of a
    // request.
    const change = () =>
      other ? made.world.stored.setJson('lastsuccessauth', other) : made.world.stored.remove('lastsuccessauth')
    return { ...made, change, kept: () => (made.world.stored.json('lastsuccessauth') as SignInReply | undefined)?.uid }
  }

  // The columns are what the other tab stores, the uid expected afterwards and the lines said.
  // Renewed tokens for the same uid say nothing, as the gate connection can stay.
  test.each([
    ['signs her out', undefined, undefined, ['LOGOUT', 'windows close', 'toast {Signinended}']],
    ['signs Boris in', BORIS, '19', ['LOGOUT', 'LOGIN t19']],
    ['renews her tokens', renewed, '17', []],
  ])('%s', async (_name, other, uid, said) => {
    const { chain, change, kept, news, accepts } = await annaAnd(other)
    change()
    chain.followDevice()
    // The second call must find nothing new, otherwise the lines would appear twice.
    chain.followDevice()
    expect([news(), kept()]).toEqual([said, uid])
    if (uid) accepts(uid, 't')
    expect(who().uid).toBe(uid)
    // Also covers the silent case: this tab has to hold "l17-new", or its next renewal would send
    // the old token.
    expect(core.auth.long_token).toBe((other as SignInReply | undefined)?.long_token)
  })

  test.each<[name: string, late: object]>([
    ['accepted', ANNA],
    ['refused', { error: 'ended' }],
  ])('signs Boris in, while the renewal of her session is %s', async (_name, late) => {
    // `annaAnd` has emptied the record, so `cookies` shows only what is written or ended from here
    // on.
    const { chain, change, kept, refuses, world, cookies } = await annaAnd(BORIS)
    world.api = async () => {
      // Boris is stored while the request is under way, so either reply belongs to an account that
      // is no longer the device's.
      change()
      return { ...late }
    }
    refuses()
    // Joins the renewal that `refuses` has started and waits for it; no second request is sent.
    await chain.restore()
    expect([kept(), who().auth, cookies()]).toEqual(['19', '19:l19', []])
    // Storing afterwards must not write Anna back over Boris.
    chain.store()
    expect(kept()).toBe('19')
  })

  // A question remains only if both tabs still ask it. Here `password` is answered in the other
  // tab and `showname` in this one, so both end as false.
  test('has asked for the password, and this one does so no more', async () => {
    const asks = { nick: false, password: true, showname: true }
    const { chain, change } = await annaAnd({ ...renewed, needselect: { ...asks, password: false } })
    core.auth.needselect = { ...asks, showname: false }
    change()
    chain.store()
    expect(core.auth.needselect).toEqual({ nick: false, password: false, showname: false })
  })

  test('has newer tokens than those that the service refuses', async () => {
    const { chain, change, news, answer, kept } = await annaAnd(renewed)
    answer({ error: 'ended' }, { ...renewed, token: 'newest' })
    // The request leaves with "l17" before the next line stores "l17-new". Its refusal then
    // concerns a token that is no longer current, so the chain asks again with the new one and
    // does not end the sign-in.
    const restored = chain.restore()
    change()
    expect([await restored, kept()]).toEqual([true, '17'])
    expect(news().at(-1)).toBe('LOGIN newest')
  })
})

describe('a refused token', () => {
  // Leaves the gate's answer open: each test decides whether the stored token is refused or
  // accepted first.
  const refused = async (account: SignInReply) => {
    const made = makeWorld({ lastsuccessauth: account })
    await made.begin()
    made.news()
    return made
  }
  // The long token stays "l17" in these tests, because the renewed replies are copies of ANNA with
  // another `token`.
  const renewal = '/signin {"id":"17","long_token":"l17"}'

  test('is renewed at once, then no sooner than half a minute later, three times in all', async () => {
    const { refuses, answer, news, clock } = await refused(ANNA)
    // Nine replies for five expected renewals: one renewal too many would show as another LOGIN.
    const renewed = Array.from({ length: 9 }, (_, turn) => ({ ...ANNA, token: `new${turn}` }))
    answer(...renewed)
    refuses()
    await clock.advance(0)
    expect(news()).toEqual([renewal, 'LOGIN new0'])
    for (let turn = 1; turn <= 2; turn++) {
      refuses()
      // One millisecond short of the pause, to pin down its exact length.
      await clock.advance(29_999)
      expect(news()).toEqual([])
      await clock.advance(1)
      // Turn 1 gives new1 after the pause and new2 at once; turn 2 gives new3 and new4.
      expect(news()).toEqual([renewal, `LOGIN new${turn * 2 - 1}`])
      refuses()
      await clock.advance(0)
      expect(news()).toEqual([renewal, `LOGIN new${turn * 2}`])
    }
    refuses()
    // Long enough for a further attempt to show up, if one were still planned.
    await clock.advance(100_000)
    expect(news()).toEqual(['LOGOUT', 'windows close', 'toast {Signinended}', 'offer'])
    expect(who()).toEqual(NOBODY)
  })

  test('is renewed once for all who need it, every hour of two days, also when the clock is put back', async () => {
    const { refuses, accepts, answer, news, clock, chain } = await refused(ANNA)
    for (let hour = 0; hour < 50; hour++) {
      answer({ ...ANNA, token: `t${hour}` })
      refuses()
      // Shares the request that the refusal has just started, hence a single renewal line for each
      // hour.
      await chain.restore()
      expect(news()).toEqual([renewal, `LOGIN t${hour}`])
      // The acceptance resets the limits; without it the refusals would add up as in the test
      // before.
      accepts('17', `t${hour}`)
      // Hour 30 puts the clock ten hours back, the others one hour forward. The value is computed
      // before `now` is replaced, as a function that called `clock.now` would call itself.
      const now = clock.now() + (hour === 30 ? -10 : 1) * 3_600_000
      clock.now = () => now
    }
    expect(who().uid).toBe('17')
    // A page that has asked so often asks no more.
    refuses()
    await clock.advance(0)
    expect(news()).not.toContain(renewal)
  })

  test('waits for the API when that is away too', async () => {
    const { refuses, answer, news, clock } = await refused(ANNA)
    // The first renewal gets no answer, and the chain repeats it after its pause of 15 seconds.
    answer(undefined, { ...ANNA, token: 'new' })
    refuses()
    await clock.advance(15_000)
    expect(news()).toEqual([renewal, renewal, 'LOGIN new'])
  })

  test('is forgotten when the API refuses it too, and not while that is away', async () => {
    const { chain, answer, news, accepts } = await refused(ANNA)
    accepts('17', 't17')
    answer(undefined, { error: 'no' })
    // What the client does when a request comes back as "notauthorized".
    if (!(await chain.restore())) chain.forget('api')
    expect(who()).toMatchObject({ uid: '17', auth: '17:l17' })
    // This time the refusal has already ended the sign-in inside `restore`, so `forget` finds a
    // guest and the message appears once.
    if (!(await chain.restore())) chain.forget('api')
    expect(who()).toEqual(NOBODY)
    expect(news()).toEqual([renewal, renewal, 'LOGOUT', 'windows close', 'toast {Signinended}', 'offer'])
  })

  test('does not keep somebody who signs out while the API is away', async () => {
    const { chain, answer, news, accepts } = await refused(ANNA)
    accepts('17', 't17')
    answer(undefined)
    await chain.restore()
    // A retry is waiting here too, but "/signout" is the person's own wish and clears at once,
    // without the message or the offer.
    chain.forget('/signout')
    expect(who()).toEqual(NOBODY)
    expect(news()).toEqual([renewal, 'LOGOUT'])
  })

  test('gives way to the other token, and a person then has to sign in', async () => {
    const { chain, answer, news, refuses } = await refused(ANNA)
    // There is no long token, so once both tokens are refused nothing is left to renew with.
    answer({ uid: '18', token: 'first', alttoken: 'other' })
    await chain.request({ id: 'bob', password: 'bob' })
    refuses()
    refuses()
    // The first line is the password request. Each refusal then uses up one token: "other" is
    // tried after "first", and the second refusal clears the account.
    expect(news().slice(1)).toEqual(['LOGIN first', 'LOGIN other', 'LOGOUT', 'offer'])
    expect(who()).toEqual(NOBODY)
  })

  test("is not taken for another account's", async () => {
    const { accepts, news } = await refused(ANNA)
    // The token is Anna's but the gate names uid 18: the chain drops the account rather than adopt
    // the other uid.
    accepts('18', 't17')
    expect(news()).toEqual(['LOGOUT', 'offer'])
    expect(who()).toEqual(NOBODY)
  })
})
