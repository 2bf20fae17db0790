/*
 * Runs the tournament pages while the tests play the service. Records are put into the gate with
 * `wsGate.setLocal`, and requests are either held by `holdRequests` until a test answers them or
 * answered by a mock. Time inside a tournament moves with a `ManualClock`, whereas windows and
 * polling run in real time. The tests share the gate, the document and the signed-in user, which
 * is why a tournament built here has its scope ended and an element added to the page is removed
 * again.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { ManualClock, seededRandom, sleep } from '../base/clock'
import { env } from '../base/env'
import { Scope } from '../base/scope'
import { askOnce } from '../core/commands/asking'
import { core } from '../core/state'
import { User } from '../core/users/user'
import { login, logout } from '../gate/session'
import type { Reply } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { hide } from '../runtime/kit/elements'
import { watchPresses } from '../runtime/kit/press'
import { closeBigWindows } from '../runtime/kit/windows'
import { defineModules, type ModuleTable } from '../runtime/modules/loader'
import { swiper } from '../runtime/shell/swiper'
import { Draft } from './editor/draft'
import { DirectorTools, upgradeLimits } from './head/director'
import { Tourhead } from './head/head'
import { MyBlock } from './head/my-block'
import { Partners } from './head/partners'
import { PrizeLine } from './head/prize'
import { Registration } from './head/registration'
import { canRegNow } from './head/rules'
import { Tournament } from './head/tournament'
import type { PageViews } from './head/views'
import { ParticipantsElement } from './lists/participants'
import { TourItem } from './lists/tile'
import { TeambarElement } from './team/bar'

/** Requests of the page, each waiting to be answered. */
function holdRequests() {
  // Requests stand in the order in which they were made. `answer` fulfils one with a JSON
  // response; `lose` rejects it, as a broken connection would.
  const held: { address: string; body: unknown; answer(reply: object): void; lose(): void }[] = []
  env.APIURL = '/api'
  vi.spyOn(globalThis, 'fetch').mockImplementation(
    (address, request) =>
      new Promise((resolve, lose) => {
        // Bodies are parsed so that a test can compare fields instead of text.
        const body = request?.body && JSON.parse(String(request.body))
        held.push({ address: String(address), body, lose, answer: reply => resolve(Response.json(reply)) })
      }),
  )
  // The list stays live: requests made later appear in it too.
  return held
}

// This undoes the spies on `fetch`, the gate and `performance`. It does not clear records that a
// test has put into the gate, so a later test with the same id may find them.
afterEach(() => vi.restoreAllMocks())

test('a silent topic is asked for by HTTP, only while its tournament is shown', async () => {
  const held = holdRequests()
  const clock = new ManualClock()
  // This one ends before its three seconds are over, so only the second tournament may appear
  // among the requests.
  new Tournament('1', clock).scope.end()
  const tour = new Tournament('../2', clock)
  await clock.advance(3000)
  // The id travels as one path segment, with its slash written as "%2F".
  expect(held.map(({ address }) => address)).toEqual(['/api/tour/..%2F2'])
  held[0]!.answer({ entries: { 5: '7:8' } })
  await expect.poll(() => tour.archived?.entries).toEqual(new Map([['5', '7:8']]))
  tour.scope.end()
})

test('a topic that comes late is not overruled by the archive', async () => {
  const held = holdRequests()
  const clock = new ManualClock()
  const tour = new Tournament('4', clock)
  const refused = vi.fn()
  tour.on('error', refused)
  await clock.advance(3000)
  // The topic speaks after the archive was asked and before it answers. The "notfound" that
  // follows must then neither raise `error` nor touch the title.
  wsGate.setLocal('event_4', { full: { title: 'Late' } })
  held[0]!.answer({ error: 'notfound' })
  // The archive's reply has been read once a later one has.
  const later = askOnce('/later', {})
  held[1]!.answer({ ok: true })
  await later
  expect([tour.state.full.title, tour.archived, refused.mock.calls]).toEqual(['Late', undefined, []])
  tour.scope.end()
})

test('a round that was sat out, and the places of a tournament that began anew, are forgotten after an outage', async () => {
  const clock = new ManualClock()
  const tour = new Tournament('5', clock)
  const records = { full: { title: 'Cup' }, phase: 'play', round: '2' }
  // Resting players, break and placing are sent this once; the second sending below leaves them
  // out.
  wsGate.setLocal('event_5', { ...records, restplayers: '17,19', timer: { kind: 'break' }, placing: '17 19' })
  await expect.poll(() => tour.state.resting).toEqual(['17', '19'])
  wsGate.dropLocal('event_5')
  await clock.advance(10_000)
  // During the outage itself the last known values stay, since silence does not say that they have
  // changed.
  expect(tour.state.resting).toEqual(['17', '19'])
  wsGate.setLocal('event_5', records)
  await clock.advance(10_000)
  const { resting, placing, isBreak, round } = tour.state
  // Round "2" came both times and stays. What the returned topic no longer mentions has been
  // emptied.
  expect({ resting, placing, isBreak, round }).toEqual({ resting: [], placing: [], isBreak: false, round: '2' })
  tour.scope.end()
})

test('a tournament that was followed through outages and new beginnings is known as one that is opened now', async () => {
  // The fixed seed gives the same forty steps in each run, so a failure can be repeated.
  const [random, clock] = [seededRandom(5), new ManualClock()]
  // Records that may be present in one step and empty in the next.
  const passing = {
    round: '2',
    timer: { until: 1_999_999_000, kind: 'break' },
    tables: '3',
    roundready: '1',
    restplayers: '17,18',
    standings: '1:5:2 2:4:2',
    placing: '17 18',
    canrestore: '1',
    myregistration: '1',
    muteroom: '1',
    prize: '50000',
    sponsors: '5 6',
    brief: 'Soon',
    lobby: { open: true },
    robots: [{ uid: '1' }],
  }
  // Two fields are left out of the comparison; the rest of the state has to match in full.
  const known = ({ state: { werePlaying: _were, wasInRegistration: _was, ...state } }: Tournament) => state
  const told = () => Object.entries(passing).map(([record, value]) => [record, random() < 0.5 ? value : ''] as const)
  const tour = new Tournament('14', clock)
  for (let step = 0; step < 40; step++) {
    const records = told()
    const isOutage = random() < 0.5
    if (isOutage) wsGate.dropLocal('event_14')
    const phase = random() < 0.5 ? 'reg' : 'play'
    // Without an outage an empty text is sent and has to clear the old value. After an outage the
    // record is simply absent, which must have the same effect.
    const sent = records.filter(([, value]) => value || !isOutage)
    wsGate.setLocal('event_14', { full: { title: 'Cup' }, phase, ...Object.fromEntries(sent) })
    await clock.advance(10_000)
    // This tournament sees only the present records, so it is the measure for the one that lived
    // through all the steps.
    const fresh = new Tournament('14', clock)
    await clock.advance(0)
    expect(known(tour)).toEqual(known(fresh))
    // A mistake common to both tournaments would pass the comparison above, so the prize is also
    // checked against what was really sent.
    expect(tour.state.prize?.amount).toBe(records.find(([record]) => record === 'prize')![1] ? 50_000 : undefined)
    fresh.scope.end()
  }
  tour.scope.end()
})

test('a notice or an invitation that the service keeps is told once, not at each visit', () => {
  const [told, invited] = [vi.fn(), vi.fn()]
  const visit = () => {
    const tour = new Tournament('8', new ManualClock())
    tour.on('toast', told)
    tour.on('mylobby', invited)
    return tour
  }
  // The first visit hears "Soon" and the invitation, then ends. Both records are still in the gate
  // when the second visit begins.
  const first = visit()
  wsGate.setLocal('event_8', { toast: 'Soon' })
  wsGate.setLocal('_me', { lobby: { event: '8', kind: 'invite', from: '18' } })
  first.scope.end()
  const second = visit()
  wsGate.setLocal('event_8', { toast: 'Now' })
  second.scope.end()
  // "Soon" appears once although two tournaments were open to it, and only the new text "Now" is
  // told at the second visit.
  expect(told.mock.calls.flat()).toEqual(['Soon', 'Now'])
  expect(invited).toHaveBeenCalledTimes(1)
})

test('an older estimate does not overwrite a newer one', async () => {
  const held = holdRequests()
  const view = { window: document.body, groups: () => ({ common: {}, conventions: {} }), draw() {}, close() {} }
  const draft = new Draft({ game: 'chess' }, view)
  // Both estimates are under way at once: `held[0]` belongs to the older, `held[1]` to the newer.
  const [older, newer] = [draft.estimate(), draft.estimate()]
  // The answers come in reverse order, so a draft that took whichever came last would end with
  // "max20".
  held[1]!.answer({ model: { id: 'each3000' } })
  await newer
  held[0]!.answer({ model: { id: 'max20' } })
  await older
  expect(draft.request()).toMatchObject({ model_id: 'each3000', price: 100_000 })
})

test('an estimate that comes while a price is agreed to does not change what is ordered', async () => {
  const held = holdRequests()
  const view = { window: document.body, groups: () => ({ common: {}, conventions: {} }), draw() {}, close() {} }
  const draft = new Draft({ game: 'chess', model: { id: 'each3000' } }, view)
  const balance = core.mycrells
  // The balance belongs to the whole program, so it is put back even when the test fails.
  onTestFinished(() => void (core.mycrells = balance))
  // Enough for the price of 100,000, so that the order gets as far as its question.
  core.mycrells = { value: 1_000_000 }
  const estimate = draft.estimate()
  // The estimate is the first request and still unanswered; the order becomes the second, and only
  // after the question is answered.
  void draft.submit()
  const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
  // The estimate brings another model while the question is open.
  held[0]!.answer({ model: { id: '3000gtd100k' } })
  await estimate
  void hide(question, 'yes')
  await expect.poll(() => held.length).toBe(2)
  // The order keeps the model and price that stood when the question was opened, and so does the
  // draft itself.
  expect([held[1]!.body, draft.model?.id]).toMatchObject([{ model_id: 'each3000', price: 100_000 }, 'each3000'])
})

// An `error` outweighs `ok`, and a reply that says nothing counts as a refusal.
test.each([
  [{ ok: true }, 'done'],
  [{ ok: true, error: 'No' }, 'refused'],
  [{}, 'refused'],
  [{ needcrells: 50 }, 'diverted'],
])('a late reply %j still counts, as "%s"', async (reply, is) => {
  const held = holdRequests()
  const [clock, overdue] = [new ManualClock(), vi.fn()]
  const outcome = askOnce('/addtourprize', {}, { clock, overdue })
  // The minute calls `overdue` once, but it neither settles the outcome nor sends the request
  // again: the reply still decides, and `held` has one entry.
  await clock.advance(60_000)
  held[0]!.answer(reply)
  expect([(await outcome).is, overdue.mock.calls.length, held.length]).toEqual([is, 1, 1])
})

test.each([
  [{ uid: '17' }, 'unknown'],
  [{ uid: '-5', provider: 'socket', raw: { type: 'uuid' } } as const, 'done'],
])('when %j has asked and somebody with a name is here by the answer, that is "%s"', async (asker, is) => {
  const held = holdRequests()
  login(asker)
  const outcome = askOnce('/addtourprize', {})
  // Somebody else signs in between request and answer. After user 17 the outcome is then
  // "unknown"; after the nameless "-5" the same reply still counts as "done".
  login({ uid: '18' })
  held[0]!.answer({ ok: true })
  expect((await outcome).is).toBe(is)
})

/**
 * User 17, who signs in below, is one of the members. Sending the same team with other members
 * therefore means that 17 has left it.
 */
const ownTeam = { id: 5, uins: '17,18', state: 'none', canreg: true, name: 'Owls' }

// Each row has the way of entering, the tournament's id, further fields of its `full` record, a
// part of the request that is expected, and the team that the service knows of, if there is one.
test.each<[string, string, object, string, object?]>([
  ['alone', '61', {}, 'register'],
  ['with a small team', '62', { teams: { mini: true } }, 'register'],
  ['with their team', '63', { teams: true }, 'tour_regteam', ownTeam],
  ["with a club's team", '64', { teams: true }, 'tour_regmyteam'],
])('whoever enters %s pays once, however late their entry is told', async (_, id, more, request, participant) => {
  login({ uid: '17' })
  env.APIURL = '/api'
  const sent: string[] = []
  // The first entry is refused; the test later replaces this reply by a success.
  let reply: Reply = { ok: false, error: 'Closed' }
  // Commands of the gate and HTTP requests both end here, so `sent` counts entries whichever way
  // they take. The `getme` question is answered but not counted, as it costs nothing.
  const ask = async (line: string) => {
    if (line.includes('getme')) return { ok: true, canregister: !participant, participant }
    sent.push(line)
    return reply
  }
  vi.spyOn(wsGate, 'sendCommand').mockImplementation(ask)
  vi.spyOn(globalThis, 'fetch').mockImplementation(async address => Response.json(await ask(String(address))))
  const clock = new ManualClock()
  const tour = new Tournament(id, clock)
  const { panel } = new MyBlock(tour, new Registration(tour, new Partners(tour), document.body), {
    hasTables: false,
  } as PageViews)
  const button = panel.querySelector('button')!
  wsGate.setLocal(`event_${id}`, { full: { title: 'Cup', fee: 50, ...more }, phase: 'reg', canreg: 1 })
  // The button is ready once it shows the fee of 50 and is enabled.
  const canPress = () => vi.waitUntil(() => button.textContent.includes('50') && !button.disabled)

  await canPress()
  // The loop runs once for each of the two letters. The second click comes while the first entry
  // is still on its way and must not send another.
  for (const _ of 'ab') button.click()
  await expect.poll(() => sent).toEqual([expect.stringContaining(request)])
  // After the refusal the same button can be pressed again.
  await canPress()
  reply = { ok: true, team_id: 5 }
  button.click()
  await expect.poll(() => sent.length).toBe(2)
  // The entry has now succeeded, but the user's own record has not come yet. Neither this wait nor
  // five seconds of the tournament's clock may free the button: the third click must leave the
  // count at two, one refused entry and one accepted.
  await sleep(50)
  await clock.advance(5000)
  button.click()
  await sleep(50)
  expect(sent).toHaveLength(2)
  // Only this record tells the page about the entry, and the button goes.
  wsGate.setLocal('user_17', { [`event_${id}`]: { state: 'reg' } })
  await expect.poll(() => button.hidden).toBe(true)
  tour.scope.end()
  logout()
})

test('nobody pays for a team that they have left while they were asked about its fee', async () => {
  login({ uid: '17' })
  const held = holdRequests()
  const tour = new Tournament('65', new ManualClock())
  vi.spyOn(tour, 'command').mockResolvedValue({ ok: true })
  const records = { phase: 'reg', canreg: 1, participant_5: ownTeam }
  wsGate.setLocal('event_65', { full: { title: 'Cup', teams: true, fee: 50 }, ...records })
  await vi.waitUntil(() => canRegNow(tour.state))
  // An offer without a price stands for a user who has not read the fee, so registering has to ask
  // first.
  const offer = { ...tour.entrance.offer, price: undefined }
  void new Registration(tour, new Partners(tour), document.body).register(offer)
  const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
  // The team is still there under the same number, but 17 is no longer in it. The open question
  // loses its ground and closes without an answer.
  wsGate.setLocal('event_65', { participant_5: { ...ownTeam, uins: '18,19' } })
  await vi.waitUntil(() => !question.isConnected || !question.matches('[open]'))
  expect(held).toEqual([])
  tour.scope.end()
  logout()
})

// The rows differ in how the service speaks of the new team: it either names the team in its
// answer, or allows registration while the user's entry has the state "none".
test.each([
  ['67', { participant: ownTeam }, {}],
  ['66', { canregister: true }, { state: 'none' }],
])("a club's team that has only been created can be registered at once: %s", async (id, answer, entry) => {
  login({ uid: '17' })
  const tour = new Tournament(id, new ManualClock())
  vi.spyOn(tour, 'command').mockResolvedValue({ ok: true, canregister: true })
  vi.spyOn(tour.entrance, 'enter').mockImplementation(async () => {
    // Once the team has been created the service gives the answer of this row instead of the
    // earlier one.
    vi.spyOn(tour, 'command').mockResolvedValue({ ok: true, ...answer })
    return { ok: true, team_id: 5 }
  })
  wsGate.setLocal(`event_${id}`, { full: { title: 'Cup', teams: true }, phase: 'reg', canreg: 1 })
  await vi.waitUntil(() => canRegNow(tour.state))
  tour.entrance.follow()
  const registered = new Registration(tour, new Partners(tour), document.body).register(tour.entrance.offer)
  await sleep(50)
  wsGate.setLocal('user_17', { [`event_${id}`]: entry })
  // Registering has to finish by itself. If it kept waiting for an entry in the state "reg",
  // `sleep` would win the race after two seconds.
  expect(await Promise.race([registered.then(() => 'free'), sleep(2000)])).toBe('free')
  tour.scope.end()
  logout()
})

test('a fee that has just changed is asked about, until the user has agreed to the one of now', async () => {
  login({ uid: '17' })
  const clock = new ManualClock()
  const tour = new Tournament('8', clock)
  // Each entry is refused, so the user stays unregistered and the button can be used again.
  const command = vi.spyOn(wsGate, 'sendCommand').mockResolvedValue({ error: 'Closed' })
  const { panel } = new MyBlock(tour, new Registration(tour, new Partners(tour), document.body), {
    hasTables: false,
  } as PageViews)
  const question = () => vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
  // Waits until the button shows the new fee before it clicks, so each press is made on a price
  // that could be read, however briefly.
  const press = async (fee: number) => {
    wsGate.setLocal('event_8', { full: { id: 'event_8', title: 'Cup', fee }, phase: 'reg', canreg: 1 })
    const button = panel.querySelector('button')!
    await vi.waitUntil(() => button.textContent.includes(String(fee)) && !button.disabled)
    button.click()
  }
  // The first fee has replaced no other, so this press enters without a question.
  await press(50)
  await expect.poll(() => command.mock.calls.length).toBe(1)
  // The fee leaps from 50 to 500 just before the press, so a question has to come instead of an
  // entry.
  await press(500)
  const asked = await question()
  // The fee changes once more under the open question. The "yes" that follows was meant for 500,
  // so the user is asked again with 600 and nothing is sent.
  wsGate.setLocal('event_8', { full: { id: 'event_8', title: 'Cup', fee: 600 } })
  void hide(asked, 'yes')
  await vi.waitUntil(() => asked.textContent.includes('600'))
  await hide(await question(), 'no')
  expect(command).toHaveBeenCalledTimes(1)
  // After five seconds the fee of 600 is no longer fresh, and a press on it enters directly.
  await clock.advance(5000)
  await press(600)
  await expect.poll(() => command.mock.calls.length).toBe(2)
  tour.scope.end()
  logout()
})

test('a press on what stood there does not enter when registration opens under it', async () => {
  login({ uid: '17' })
  const scope = new Scope()
  watchPresses(scope)
  // The test sets this time itself, so the interval between a change on the page and a press is
  // exact.
  let now = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  const head = new Tourhead()
  head.dataset.tourid = '15'
  document.body.append(head)
  const register = vi.spyOn(Registration.prototype, 'register').mockResolvedValue()
  const full = { title: 'Cup', fee: 100 }
  // Registration is closed and a prize is shown, so the prize line stands where the button will
  // come.
  wsGate.setLocal('event_15', { full, phase: 'wait', canreg: 0, prize: 50_000, td: '5' })
  const shown = (selector: string) =>
    vi.waitUntil(() => [...head.querySelectorAll(selector)].find(each => each.checkVisibility()))
  // The position is taken now, while the prize line is there, and used for both presses later.
  const { x, y } = (await shown('.prizeline')).getBoundingClientRect()
  // It has been seen.
  await new Promise(requestAnimationFrame)
  // Events are dated by the real clock, which must not come near this one.
  now += 60_000
  wsGate.setLocal('event_15', { phase: 'reg', canreg: 1 })
  const button = await shown('[data-action=reg]')
  // A `detail` of 1 marks a click made with a pointer; one from the keyboard has 0. The point lies
  // a little inside the corner of the former prize line.
  const press = () =>
    button.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1, clientX: x + 40, clientY: y + 10 }))
  // No time has passed since the button appeared, so this press was aimed at the prize line.
  press()
  expect(register).not.toHaveBeenCalled()
  // The change counts from the frame that shows it.
  await new Promise(requestAnimationFrame)
  // By now the button has been in view for 300 milliseconds, and the same press at the same point
  // enters.
  now += 300
  press()
  expect(register).toHaveBeenCalledTimes(1)
  head.remove()
  scope.end()
  logout()
})

test('what was asked about an entry is not answered after the start, nor when it has gone', async () => {
  login({ uid: '17' })
  const question = () => document.querySelector('dialog[open]')
  const held = holdRequests()
  const tellEntry = (id: string, entry: unknown) => wsGate.setLocal('user_17', { [`event_${id}`]: entry })
  const begin = (id: string) => wsGate.setLocal(`event_${id}`, { phase: 'play' })
  // Only somebody who has an entry can leave, so the entry is told first.
  const leave = (tour: Tournament) => {
    tellEntry(tour.id, { state: 'reg' })
    void new Registration(tour, new Partners(tour), document.body).leave()
  }
  // Each row has an id, an action that opens a question, the news that takes away its reason, and
  // further fields of the `full` record. The first three questions end with the start of play, the
  // last one when the entry is gone.
  for (const [id, ask, news, more] of [
    ['9', leave, begin, {}],
    ['10', (tour: Tournament) => new DirectorTools(tour).buttons.delete.click(), begin, {}],
    ['11', (tour: Tournament) => void new Partners(tour).find(tour.entrance.offer), begin, { service: 'cups' }],
    ['12', leave, (id: string) => tellEntry(id, ''), {}],
  ] as const) {
    const tour = new Tournament(id, new ManualClock())
    const command = vi.spyOn(tour, 'command').mockResolvedValue({ ok: true })
    // User 17 is also named as a director, which the row with `DirectorTools` needs.
    wsGate.setLocal(`event_${id}`, { full: { title: 'Cup', td: '17', ...more }, phase: 'reg', canreg: 1 })
    ask(tour)
    await vi.waitUntil(question)
    news(id)
    // Nobody answers the window; the news alone has to close it.
    await expect.poll(question).toBe(null)
    // A question that closes in this way counts as "no": neither a command nor a request goes out.
    expect([command.mock.calls, held]).toEqual([[], []])
    tour.scope.end()
  }
  logout()
})

test('what costs money is agreed to at its price of now, and only while it can be had', async () => {
  login({ uid: '17' })
  const tour = new Tournament('33', new ManualClock())
  const call = vi.spyOn(wsGate, 'askService').mockResolvedValue({ ok: true })
  const full = { title: 'Cup', pairs: 1, service: 'cups', fee: 50 }
  wsGate.setLocal('event_33', { full, phase: 'reg', canreg: 1, prize: 50_000, robots: [{ uid: 'r1', partner: 1 }] })
  // Waits for the window with this id and closes it with a choice, as its button would.
  const answer = async (window: string, choice: string) =>
    hide(await vi.waitUntil(() => document.querySelector<HTMLElement>(`#${window}[open]`)), choice)

  void new Partners(tour).find(tour.entrance.offer)
  await answer('tourfindpartner', 'robot')
  const robot = await vi.waitUntil(() => document.querySelector<HTMLElement>('#tourrobotpartner[open]'))
  // The fee rises while the list of robots is open. Choosing one then leads to a question, since
  // 50 was the price that the user had read.
  wsGate.setLocal('event_33', { full: { ...full, fee: 500 } })
  void hide(robot, 'robot:r1')
  const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
  // The same happens once more under the question: the "yes" comes after the fee has become 600,
  // so the question returns with that number.
  wsGate.setLocal('event_33', { full: { ...full, fee: 600 } })
  void hide(question, 'yes')
  await expect.poll(() => question.textContent).toContain('600')
  await answer('confirmwindow', 'no')
  expect(call).not.toHaveBeenCalled()

  new PrizeLine(tour).element.click()
  const isOffered = () => document.querySelector('#tourprize[open]') !== null
  await expect.poll(isOffered).toBe(true)
  // A prize cannot be added to a tournament that is over, so its window closes by itself.
  wsGate.setLocal('event_33', { phase: 'finished' })
  await expect.poll(isOffered).toBe(false)
  tour.scope.end()
  logout()
})

test("whoever chooses a club's team has read the price of the button that they pressed", async () => {
  login({ uid: '17' })
  const held = holdRequests()
  const tour = new Tournament('34', new ManualClock())
  const cost = (fee: number) => wsGate.setLocal('event_34', { full: { title: 'Cup', teams: true, fee }, phase: 'reg' })
  cost(50)
  // Set directly, so that the test need not play the service's answer about the user's rights.
  tour.state.canRegisterTeam = true
  await expect.poll(() => tour.entrance.price?.value).toBe(50)
  // Plays the window in which a club is chosen. The fee rises from 50 to 5000 meanwhile, after the
  // button was pressed at the old price.
  const select = async () => {
    cost(5000)
    return '12'
  }
  defineModules({ 'mods/tools': async () => ({ select }) } as unknown as ModuleTable)
  void new Registration(tour, new Partners(tour), document.body).register(tour.entrance.offer)
  await expect.poll(() => held.length).toBe(1)
  // The first request asks for teams; its answer offers the one that `select` returns.
  held[0]!.answer({ teams: [['12', 'Owls']] })
  const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]'))
  // The pattern allows for one separator between the thousands, which depends on the region.
  expect(question.textContent).toMatch(/5.?000/)
  await hide(question, 'yes')
  // The order goes out only after the "yes", with both ids as numbers.
  await expect.poll(() => held[1]?.body).toMatchObject({ tour_id: 34, team_id: 12 })
  tour.scope.end()
  logout()
})

test('an invitation into a pair waits until the game is over, and can come again', async () => {
  login({ uid: '17' })
  swiper().setParent(document.body)
  // A plain element with a `gameObject` serves as the page of a table where a game is being
  // played.
  const table = Object.assign(document.createElement('div'), { gameObject: { isPlaying: true } })
  swiper().addPage(table)
  const tour = new Tournament('12', new ManualClock())
  const call = vi.spyOn(tour, 'lobbyCall').mockResolvedValue({ ok: true, invites: ['18'] })
  const answers = () => call.mock.calls.filter(([method]) => method === 'answer')
  new Partners(tour)
  wsGate.setLocal('event_12', { lobby: { open: true } })
  const invited = () => document.querySelector<HTMLElement>('#lobbyinvite[open]')
  // The invitation comes as a raw line of the gate, and the same line is fed twice in this test:
  // the second must count as a new invitation.
  const invite = () => wsGate.feed('SET user_17.lobby {"event":"12","kind":"invite","from":"18"}\n')
  invite()
  // Long enough for a window to open if the game did not hold it back.
  await sleep(300)
  expect(invited()).toBe(null)
  // The end of the game lets the waiting invitation through, without its being sent again.
  table.gameObject.isPlaying = false
  void hide(await vi.waitUntil(invited), 'decline')
  await expect.poll(() => answers().length).toBe(1)
  wsGate.setLocal('event_12', { full: { title: 'Cup', fee: 50 } })
  invite()
  // Who accepts pays the entry, at the price that was read.
  const window = await vi.waitUntil(invited)
  expect(window.querySelector('[data-closeselect=accept]')!.textContent).toContain('50')
  // The window showed 50, so accepting it now leads to a question about the fee of 500. After "no"
  // the count of answers stays at one, the earlier refusal.
  wsGate.setLocal('event_12', { full: { title: 'Cup', fee: 500 } })
  void hide(window, 'accept')
  void hide(await vi.waitUntil(() => document.querySelector<HTMLElement>('#confirmwindow[open]')), 'no')
  await sleep(100)
  expect(answers().length).toBe(1)
  tour.scope.end()
  table.remove()
  logout()
})

test('the last event that the lobby keeps is no news: whom it asks, and who has lost their place, it says now', async () => {
  login({ uid: '17' })
  const [tour, toast] = [
    new Tournament('35', new ManualClock()),
    () => document.querySelector('.toast')?.textContent ?? '',
  ]
  // What the lobby replies when asked how things stand. The test changes it between events, so
  // event and reply can disagree, and the reply has to win.
  let now: object = { unit: 5, members: [17, 18] }
  const call = vi.spyOn(wsGate, 'askService').mockImplementation(async () => ({ ok: true, ...now }))
  new Partners(tour)
  wsGate.setLocal('event_35', { full: { title: 'Cup' }, lobby: { open: true } })
  // Sends one event and waits until the page has asked the lobby because of it. Clearing the calls
  // first makes each event count from zero; the short sleep leaves time for the reply to be shown.
  const tell = async (event: object) => {
    call.mockClear()
    wsGate.setLocal('user_17', { lobby: { event: '35', ...event } })
    await expect.poll(() => call.mock.calls.length).toBe(1)
    await sleep(50)
  }
  await expect.poll(() => tour.state.unit).toBeDefined()
  // The lobby says that 17 and 18 already form a unit, so this invitation opens no window and the
  // withdrawal reports no lost place.
  await tell({ kind: 'invite', from: '18' })
  await tell({ kind: 'withdrawn', from: '19' })
  expect([document.querySelector('#lobbyinvite[open]'), toast()]).toEqual([
    null,
    expect.not.stringContaining('Youarenot'),
  ])
  // Now the unit is gone and 20 invites. The window has to open although the event speaks of 18,
  // and the lost place is reported.
  now = { invites: ['20'] }
  await tell({ kind: 'withdrawn', from: '18' })
  const window = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>('#lobbyinvite[open]'))
  expect(toast()).toContain('Youarenotregistered')
  // With no invitations left in the reply, the open window closes.
  now = {}
  await tell({ kind: 'withdrawn', from: '20' })
  await vi.waitUntil(() => !window.open)
  // Whose invitation was accepted, the entry alone tells, and it may go before the event comes.
  for (const [isGone, reason, said] of [
    [true, 'closed', 'Registrationclosed'],
    [false, '', 'Youarenotregistered'],
  ] as const) {
    wsGate.setLocal('user_17', { event_35: { state: 'reg', players: ['17', '18'] } })
    await expect.poll(() => tour.state.entry).toBeDefined()
    // In one case the entry disappears before the event arrives, in the other it is still there.
    // The message is expected either way.
    if (isGone) wsGate.setLocal('user_17', { event_35: '' })
    await expect.poll(() => tour.state.entry === undefined).toBe(isGone)
    await tell({ kind: 'withdrawn', from: '18', reason })
    expect(toast()).toContain(said)
  }
  // They leave by themselves, and somebody invites them in vain.
  wsGate.setLocal('user_17', { event_35: { state: 'reg', players: ['17', '18'] } })
  await sleep(50)
  // The entry goes without an event, because the user has left. An invitation that is later
  // withdrawn as "closed" must not be taken for the loss of that old place.
  wsGate.setLocal('user_17', { event_35: '' })
  await tell({ kind: 'invite', from: '21' })
  await tell({ kind: 'withdrawn', from: '21', reason: 'closed' })
  expect(toast()).not.toContain('Registrationclosed')
  tour.scope.end()
  closeBigWindows(true)
  logout()
})

test('a team may enter as soon as the registration opens, and again when it was dissolved', async () => {
  login({ uid: '17' })
  const tour = new Tournament('11', new ManualClock())
  const command = vi.spyOn(tour, 'command').mockResolvedValue({ ok: true, canregister: false })
  // Sets the service's answer before the records arrive, because these make the page ask. It
  // returns the poll, so that each line below can state what it expects.
  const told = (records: Record<string, unknown>, canregister: boolean) => {
    command.mockResolvedValue({ ok: true, canregister })
    wsGate.setLocal('event_11', records)
    return expect.poll(() => canRegNow(tour.state))
  }
  // A team with 17 in it that is already registered, so there is nothing left to enter.
  const mine = { participant_5: { id: 5, uins: '17,18', state: 'reg' } }
  await told({ full: { title: 'Cup', teams: true }, phase: 'reg', canreg: 1, ...mine }, false).toBe(false)
  // An empty record dissolves the team, and the right to register has to be asked for anew.
  await told({ participant_5: '' }, true).toBe(true)
  await told({ phase: 'wait' }, false).toBe(false)
  await told({ phase: 'reg' }, true).toBe(true)
  tour.scope.end()
  logout()
})

test('who wants more places is led to the shop by an answer, not by its absence', async () => {
  const held = holdRequests()
  const shop = vi.fn()
  defineModules({ 'mods/shopping': async () => ({ shopping: shop }) })
  const tour = new Tournament('31', new ManualClock())
  // Returns how often the shop has been opened so far, a running total: 0 after the lost request,
  // 1 after the refusal.
  const ask = async (answer: () => void) => {
    const asked = upgradeLimits(tour, document.createElement('button'))
    answer()
    await asked
    return shop.mock.calls.length
  }
  expect(await ask(() => held.at(-1)!.lose())).toBe(0)
  expect(await ask(() => held.at(-1)!.answer({ ok: false }))).toBe(1)
  tour.scope.end()
})

test('whoever is dragged into the seating of the next round is not put into the one that begins meanwhile', async () => {
  const [held, send] = [holdRequests(), vi.spyOn(wsGate, 'sendPlay').mockResolvedValue({ ok: true })]
  const bar = new TeambarElement()
  bar.dataset.participant = '13_5'
  document.body.append(bar)
  // Players 17 and 18 have the seats, which leaves 19 in reserve, ready to be dragged.
  wsGate.setLocal('event_13_t_5', { full: { name: 'Owls' }, players: '17,18,19', seating: '3:17,18' })
  const act = (type: string, target: string) =>
    bar.querySelector(target)!.dispatchEvent(new DragEvent(type, { bubbles: true }))
  await vi.waitUntil(() => bar.querySelector('[data-uin="19"]'))
  act('dragstart', '[data-uin="19"]')
  // The round begins between the start of the drag and the drop. The drop was meant for the next
  // seating and must send nothing.
  wsGate.setLocal('event_13_t_5', { tables: [{ id: 17 }, { id: 18 }] })
  act('drop', '[data-place="1"]')
  expect([held.length, send.mock.calls.length]).toEqual([0, 0])
  // A drag that starts during play is meant for this round, so the same drop now sends a
  // substitution. Place "1" is the second seat, as places count from 0.
  act('dragstart', '[data-uin="19"]')
  act('drop', '[data-place="1"]')
  expect(send.mock.calls[0]?.[0]).toContain('substitute')
  bar.remove()
})

test('a team is listed with its own picture, also when that is told later', async () => {
  const [early, late] = ['a', 'b'].map(sign => sign.repeat(32))
  User.set('team_31', { name: 'Owls', picture: early })
  const team = { uins: '17,18', state: 'reg', name: 'Owls' }
  // Both the entry and its team have the number 31, which ties the row to the user record
  // "team_31" set above.
  wsGate.setLocal('event_31', { phase: 'reg', participant_31: { ...team, id: 31, team_id: 31 } })
  const list = new ParticipantsElement()
  list.dataset.tourid = '31'
  document.body.append(list)
  const shown = () => expect.poll(() => list.querySelector<HTMLElement>('.unit img')?.dataset.magicid)
  await shown().toBe(early)
  // The list already stands; it has to follow the change of picture without a new record of the
  // tournament.
  User.get('team_31')!.setPicture(late)
  await shown().toBe(late)
  list.remove()
})

test('a tile keeps its topic when it is moved, and lets go when it is removed', async () => {
  const subscribe = vi.spyOn(wsGate, 'subscribe')
  const tile = new TourItem()
  tile.dataset.topic = '_event_3'
  const resolved = vi.fn()
  tile.addEventListener('itemresolved', resolved)
  document.body.append(tile)
  for (const title of ['A', 'B']) {
    wsGate.setLocal('_event_3', { full: { title } })
    await expect.poll(() => tile.querySelector('.tourtitle')?.textContent).toBe(title)
    // Moving an element takes it out of the document and puts it back, so the tile is told of
    // both. It must not subscribe a second time or report `itemresolved` again.
    document.body.prepend(tile)
  }
  expect([subscribe.mock.calls.length, resolved.mock.calls.length]).toEqual([1, 1])
  tile.remove()
  // Letting go happens some time after the removal, which is what allows a moved tile to keep its
  // topic; hence the poll.
  await expect.poll(() => tile.dataset.subscribed).toBeUndefined()
})

test('of thousands who take part those near the screen are listed, also when a cancelled tournament begins anew', async () => {
  // Players "1000" to "5999", far more than a screen can show.
  const players = new Map(Array.from({ length: 5000 }, (_, index) => [String(1000 + index), '1']))
  wsGate.setLocal('event_7', { full: { title: 'Cup' }, phase: 'reg', p: players })
  const list = new ParticipantsElement()
  list.dataset.tourid = '7'
  document.body.append(list)
  const listed = () => list.querySelectorAll('.unit').length
  await expect.poll(listed).toBeGreaterThan(100)
  // The two bounds leave the exact number to the layout: more than a handful, yet less than half
  // of all.
  expect(listed()).toBeLessThan(2500)
  wsGate.setLocal('event_7', { phase: 'cancelled' })
  await expect.poll(listed).toBe(0)
  // The players are not sent again, so the list has to come back from what the gate still holds.
  wsGate.setLocal('event_7', { phase: 'reg' })
  await expect.poll(listed).toBeGreaterThan(100)
  list.remove()
})
