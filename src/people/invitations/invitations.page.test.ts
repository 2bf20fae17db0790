/*
 * Tests invitations in a page: records go in as if from the service, windows are found and pressed
 * in the document, and the outgoing command lines are compared with the expected ones. beforeAll
 * makes user 17 the current one and replaces wsGate.call, so that commands land in `sent` and get
 * `reply` as their answer. The tests share one registry of invitations, one session and one
 * document; afterEach clears up, and a test that changes session.uid puts it back itself. An id
 * reads as type, tournament, sender and recipient: tourpair.57.18.17 goes from 18 to 17.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { Entrance } from '../../core/entering'
import { core } from '../../core/state'
import { User } from '../../core/users/user'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { startActions } from '../../runtime/actions/start'
import { hide } from '../../runtime/kit/elements'
import { watchPresses } from '../../runtime/kit/press'
import { isAsked } from '../../runtime/kit/stack'
import { closeBigWindows, makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { openPeople } from '../people.fixture'
import { prepareInvitation } from './link-window'
import { confirmInvite, inviteTourPartner, lookForPartner } from './partner'
import { Myinvitation } from './partner-panel'
import { messengerLink, pathForm } from './share'
import { Invitation, setInvitations } from './start'
import { inviteGame } from './table'

const sent: string[] = []
let reply: object = { ok: true }

beforeAll(() => {
  startActions()
  watchPresses(new Scope())
  openPeople('17:Me', '18:Ann', '19:Boris', '20:Vera')
  session.uid = '17'
  Object.assign(env, { AUTH: '17:l', APIURL: '/api' })
  // The common start of the line is cut off to keep the expectations short. The answer is a copy,
  // so code that changes its reply does not change the one shared by later calls.
  vi.spyOn(wsGate, 'call').mockImplementation(async line => {
    sent.push(line.replace('ludrano.DO type=', ''))
    return { ...reply }
  })
})
// An empty full list removes what the registry holds and ends the scopes of those invitations.
// `sent` is emptied in place, because the replaced wsGate.call goes on pushing into that same
// array.
afterEach(() => {
  setInvitations([])
  closeBigWindows()
  sent.length = 0
  reply = { ok: true }
})

/**
 * It polls until the element exists and fails when the time is up, so finding a window is also the
 * check that it opens.
 */
const find = <T extends HTMLElement>(selector: string) => vi.waitUntil(() => document.querySelector<T>(selector))
const press = async (selector: string) => (await find(`dialog[open] ${selector}`)).click()
/**
 * Looks at the last line alone. A test that must rule out other commands compares `sent` itself.
 */
const lastSent = (line: string) => vi.waitFor(() => expect(sent.at(-1)).toBe(line))

test('while the window of one is on its way, that of the next waits for its answer', async () => {
  const invitation = (sender: number) => ({ id: `tourpair.57.${sender}.17`, isfriend: 1 })
  Invitation.set(invitation(18))
  // `fresh` turns false just before the window is shown, so the second record arrives while the
  // first window may still be on its way.
  await vi.waitUntil(() => Invitation.find('tourpair.57.18.17')?.fresh === false)
  Invitation.set(invitation(20))
  await find('#invitationpopup[open]')
  // Lets the delayed announcement for the second record have its turn. isAnnouncing is still set
  // by the first one, so the second must stay fresh until that is answered.
  await new Promise(resolve => Bus.delay(resolve as () => void))
  expect(Invitation.find('tourpair.57.20.17')?.fresh).toBe(true)
  await press('[data-closeselect=accept]')
  await lastSent('invite id=tourpair.57.18.17 viewed=1 action=accept fee=0')
  expect(sent).toHaveLength(1)
  await find('#invitationpopup[open][data-origin="tourpair.57.20.17"]')
})

test('of a burst, the first from a friend who is not blocked asks; a chosen fee goes back; a refusal leaves it open', async () => {
  const hostile = '<img src=x>{Yes}'
  core.myMutes.set('21', '')
  setInvitations([
    { id: 'tourpair.57.20.19', isfriend: 1 },
    { id: 'tourpair.57.20.17' },
    { id: 'tourpair.57.21.17', isfriend: 1 },
    { id: 'tourpair.57.18.17', isfriend: 1, paycrells: 15, basefee: 15, data: { name: hostile } },
    { id: 'x y action=accept.1.18.17' },
  ])
  // Two of the five records are not kept: the one from 20 to 19, which does not concern user 17,
  // and the one whose id contains spaces. Of the other three, 20 is no friend and 21 is muted, so
  // 18 is the one whose window opens.
  expect(Invitation.all.map(({ peer }) => peer)).toEqual(['20', '21', '18'])
  const fees = await find<HTMLSelectElement>('dialog[open] select')
  expect([...fees.options].map(({ value }) => value)).toEqual(['15', '8', ''])
  expect((await find('#invitationpopup .title')).textContent).toBe(hostile)
  fees.value = ''
  reply = { ok: false }
  await press('[data-closeselect=accept]')
  await lastSent('invite id=tourpair.57.18.17 viewed=1 action=accept fee=0')
  // accept sets `accepted` before the command goes out and takes it back when the reply is not ok.
  // The line is recorded before that reply is handled, hence the polling.
  await expect.poll(() => Invitation.findAccepted('tourpair.57')).toBeUndefined()
})

test('an invitation to a tournament names the entry, and what was not to be chosen is not asked for', async () => {
  Invitation.set({ id: 'tourpair.58.18.17', isfriend: 1, paycrells: 100, data: { id: 'tour_58' } })
  const fee = await find('#invitationpopup[open] .entryfee')
  // Nobody has told yet what it costs, so nobody can agree to it.
  expect(fee.textContent).toContain('?')
  await press('.default')
  await sleep(50)
  expect(sent).toEqual([])
  // No second press is made here: the one from before the price was known leads to a question that
  // names it, and the acceptance goes out after the yes to that.
  wsGate.feed('SET event_58.full {"title":"Cup","fee":5000}\n')
  await expect.poll(() => document.querySelector('#confirmwindow[open]')?.textContent).toMatch(/5.?000/)
  await press('[data-closeselect=yes]')
  await lastSent('invite id=tourpair.58.18.17 viewed=1 action=accept fee=0')
})

test('whoever is invited anew on other terms reads those', async () => {
  const invitation = { id: 'tourpair.60.18.17', isfriend: 1, data: { id: 'tour_60' } }
  Invitation.set({ ...invitation, payforpartner: 1 })
  await find('#invitationpopup[open] .terms > span')
  // This record has no data.id, so isOnOtherTerms does not count it as a new invitation, although
  // it lacks payforpartner. The next one has data.id and differs in that term, so the old
  // invitation is removed and a new one with its own window takes its place.
  Invitation.set({ id: invitation.id, viewed: 0 })
  expect(Invitation.find(invitation.id)?.full.payforpartner).toBe(true)
  Invitation.set(invitation)
  await expect.poll(async () => (await find('#invitationpopup[open] .entryfee')).textContent).toContain('?')
  expect(document.querySelector('#invitationpopup .terms > span')).toBeNull()
})

test('what has begun while the price was on its way is not covered by the invitation', async () => {
  Invitation.set({ id: 'tourpair.59.18.17', isfriend: 1, data: { id: 'tour_59' } })
  // Without this wait the letter might open before the announcement has started, and the test
  // would not cover a window that opens while the price is loading.
  await new Promise(resolve => Bus.delay(resolve as () => void))
  const letter = makeBigWindow({ id: 'letter' }, 'Dear Ann')
  await letter.show()
  wsGate.feed('SET event_59.full {"title":"Cup","fee":5000}\n')
  await sleep(500)
  expect([...document.querySelectorAll('dialog[open]')]).toEqual([letter])
  // The announcement was held back, not dropped: once the letter is gone, the invitation opens
  // with the price that arrived meanwhile.
  closeBigWindows()
  expect((await find('#invitationpopup[open] .entryfee')).textContent).toMatch(/5.?000/)
})

test('the invitation that was pressed last is not exchanged for one that loads longer, which opens once', async () => {
  // Neither record has isfriend, so isNews is false and no window comes by itself. What opens here
  // comes from the popup calls below.
  setInvitations([{ id: 'tourpair.62.18.17', data: { id: 'tour_62' } }, { id: 'tourpair.63.20.17' }])
  const [slow, quick] = Invitation.all
  // Both calls load the same window, but the second replaces `lastWish`, so the first finds its
  // own scope outdated and opens nothing. The wish for the quick one then ends the scope of the
  // second call, whose window has to follow after the quick one.
  const pressed = [slow!.popup(), slow!.popup()]
  void quick!.popup()
  const window = await find('#invitationpopup[open]')
  wsGate.feed('SET event_62.full {"title":"Cup","fee":5000}\n')
  await sleep(300)
  expect(window.dataset.origin).toBe(quick!.id)
  await press('[data-closeselect=close], dialog[open] .closebutton')
  await find(`#invitationpopup[open][data-origin="${slow!.id}"]`)
  await press('[data-closeselect=close], dialog[open] .closebutton')
  await Promise.all(pressed)
})

test.each([
  ['61', () => Invitation.set({ id: 'tourpair.61.18.17', isfriend: 1, data: { id: 'tour_61' } }), 'action=accept'],
  ['60', () => prepareInvitation({ code: 'A1', origin: 'tour_60', sender: '18' }).then(show => show()), 'register'],
])('a press on a price that changes under it enters no tournament: %s', async (tour, invite, command) => {
  const cost = (fee: number) => wsGate.feed(`SET event_${tour}.full ${JSON.stringify({ title: 'Cup', fee })}\n`)
  // prepareInvitation waits for the people as well as for the tournament. Resolving this at once
  // leaves the price as the thing that the test controls.
  const known = vi.spyOn(User, 'whenloaded').mockResolvedValue([])
  void invite()
  // The price is fed again at every poll until the window shows it, so it does not matter when the
  // window begins to listen.
  await vi.waitUntil(() => {
    cost(50)
    return document.querySelector('.invitewindow[open]')?.textContent.includes('50')
  })
  const button = await find('.invitewindow[open] .default')
  const { x, y } = button.getBoundingClientRect()
  // The event carries a position and a click count as a press by hand does; a plain click() call
  // would have no position.
  const click = () =>
    button.dispatchEvent(new PointerEvent('click', { bubbles: true, detail: 1, clientX: x + 5, clientY: y + 5 }))
  await vi.waitUntil(() => !document.querySelector('[data-unread]'))
  // The press comes as the price changes, also when the page is slow to draw.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(performance.now())
  // With performance.now standing still, no time passes by that clock between the new price and
  // the click. Such a press must send nothing.
  cost(5000)
  await expect.poll(() => find('.invitewindow[open]').then(({ textContent }) => textContent)).toMatch(/5.?000/)
  click()
  clock.mockRestore()
  await sleep(50)
  expect(sent.filter(line => line.includes(command))).toEqual([])
  await vi.waitUntil(() => !document.querySelector('[data-unread]'))
  click()
  // It could be read by now, but whoever was about to press still has the former one in mind.
  const question = await find('#confirmwindow[open]')
  expect([question.textContent, sent.filter(line => line.includes(command))]).toEqual([
    expect.stringMatching(/5.?000/),
    [],
  ])
  // Closes the question with the same value that its yes button would give. Exactly one command
  // may follow, although the button was clicked twice.
  void hide(question, 'yes')
  await vi.waitFor(() => expect(sent.filter(line => line.includes(command))).toHaveLength(1))
  const notice = await find('.toast')
  await expect.poll(() => notice.textContent).toContain('Youareregistered')
  // The notice may still be in the page when the next case runs. Emptied, it cannot satisfy that
  // case with its old text.
  notice.textContent = ''
  known.mockRestore()
})

test('whoever gets into a tournament beside the window of a link pays nothing there, and is not asked again', async () => {
  const known = vi.spyOn(User, 'whenloaded').mockResolvedValue([])
  const open = async () => (await prepareInvitation({ code: 'A1', origin: 'tour_63', sender: '18' }))()
  wsGate.setLocal('event_63', { full: { title: 'Cup', fee: 50 } })
  const answer = open()
  await find('#linkinvitation[open]')
  // User 17 is now among the participants while the window is still open. accept sees tour.isIn
  // and skips tour.enter, so nothing is sent and the answer is still "accepted". The second open()
  // returns "no" before it makes a window.
  wsGate.setLocal('event_63', { p: new Map([['17', '']]) })
  await press('.default')
  expect([await answer, await open(), sent]).toEqual(['accepted', 'no', []])
  known.mockRestore()
})

test('an invitation that moves up as the one above it is taken back is not answered by the press on that', async () => {
  const panel = document.createElement('div')
  panel.id = 'mygamespanel'
  document.body.append(panel)
  // The test presses by coordinates, so the cards need their real layout.
  await cssInject('invitations')
  setInvitations([{ id: 'tourpair.57.18.17' }, { id: 'tourpair.57.20.17' }])
  const { x, y } = (await find('.invitation [data-action=cancel]')).getBoundingClientRect()
  const place = { bubbles: true, detail: 1, clientX: x + 5, clientY: y + 5 }
  // The element is looked up at the moment of the click. After the drop, the card of 20 lies where
  // that of 18 was, and the same point hits its button.
  const click = () => document.elementFromPoint(x + 5, y + 5)!.dispatchEvent(new PointerEvent('click', place))
  await vi.waitUntil(() => !document.querySelector('[data-unread]'))
  wsGate.feed('SET user_17.invitation 1\n')
  Invitation.drop('tourpair.57.18.17')
  click()
  await vi.waitUntil(() => !document.querySelector('[data-unread]'))
  // The first click landed on a card that had just moved there, so it must not cancel anything.
  // Once data-unread is gone, the same click counts.
  expect(sent).toEqual([])
  click()
  await lastSent('invite id=tourpair.57.20.17 action=cancel')
  panel.remove()
})

test('an invitation that was seen on another device does not come before the user here', async () => {
  // The second record does not replace the first, whose `full` still says that it was not viewed.
  // It is `fresh`, set to false before the delayed announcement runs, that keeps the window away.
  for (const viewed of [0, 1]) Invitation.set({ id: 'tourpair.57.18.17', isfriend: 1, viewed })
  await sleep(500)
  expect(document.querySelector('dialog[open]')).toBeNull()
})

test('whoever closes the window of a link without an answer is asked again', async () => {
  const known = vi.spyOn(User, 'whenloaded').mockResolvedValue([])
  const open = async () => {
    const show = await prepareInvitation({ code: 'A1', origin: 'user_20', sender: '18' })
    const answer = show()
    return { answer, window: await find('#linkinvitation[open]') }
  }
  const refused = await open()
  refused.window.querySelector<HTMLElement>('[data-closeselect=no]')!.click()
  const closed = await open()
  // Closed without a value, the window gives neither "accept" nor "no", and showInvitation turns
  // that into "left".
  hide(closed.window)
  expect([await refused.answer, await closed.answer]).toEqual(['no', 'left'])
  known.mockRestore()
})

test('an invitation that was taken back while there was no line goes with the next list', async () => {
  const ids = () => Invitation.all.map(({ id }) => id)
  for (const sender of [18, 20]) Invitation.set({ id: `tourpair.57.${sender}.17` })
  Bus.fire('connected')
  await lastSent('invitations/get')
  // Invitation.set stamps this one with the current count of lists in `heard`. The one from 18
  // keeps the older count, by which expectAll tells what to forget.
  Invitation.set({ id: 'tourpair.57.20.17' })
  await expect.poll(ids).toEqual(['tourpair.57.20.17'])
})

test('the element shows what matches, and hides its surroundings when nothing does', async () => {
  const around = document.body.appendChild(document.createElement('section'))
  around.innerHTML = '<ozu-invitations data-origin="57" data-scope="mine" data-closest="section"></ozu-invitations>'
  // One of the three fits: the second belongs to tournament 58, and the third was sent by 20, not
  // by the user. The snippet shows the peer, so 57.17.18 reads "Ann".
  setInvitations(['57.17.18', '58.17.19', '57.20.17'].map(id => ({ id: `tourpair.${id}` })))
  expect((await find('.invsnippet')).parentElement?.textContent.trim()).toBe('Ann')
  // An accepted record makes Invitation.set drop the invitation, and its removal fires
  // invitationschanged. The check does not wait, so the section must be hidden by the time set
  // returns.
  Invitation.set({ id: 'tourpair.57.17.18', state: 'accepted' })
  expect(around.hidden).toBe(true)
  around.remove()
})

test('the panel offers partners who are not invited yet, takes an invitation back, and invites a typed nick', async () => {
  const fast = [18, 19, 20].map(uin => ({ uin, nick: `n${uin}` }))
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, fast }))
  Invitation.set({ id: 'tourpair.57.17.18' })
  await Myinvitation.make('tourpair.57')
  const offered = () => [...document.querySelectorAll<HTMLElement>('[data-uin]')].map(({ dataset }) => dataset.uin)
  expect(offered()).toEqual(['19'])
  await press('[data-revoke]')
  // User 18 is offered again as soon as the invitation is taken back, without another request for
  // the list.
  expect([offered(), sent]).toEqual([['18', '19'], ['invite id=tourpair.57.17.18 action=revoke']])
  wsGate.setLocal('event_57', { full: { title: 'Cup' } })
  ;(await find<HTMLInputElement>('[name=username]')).value = 'a "b'
  await press('[name=inputuser]')
  await lastSent('invite invtype=tourpair tourid=57 user="a%20%22b" action=make')
  // The next person on this page has partners of their own.
  session.uid = '19'
  Bus.fire('loggedout')
  expect(offered()).toEqual([])
  session.uid = '17'
  vi.unstubAllGlobals()
})

test('whoever asks a partner to play agrees to the price of now', async () => {
  const cost = (fee: number) => wsGate.feed(`SET event_65.full ${JSON.stringify({ title: 'Cup', fee })}\n`)
  void confirmInvite({ tourid: 65, user: '18' })
  await vi.waitUntil(() => {
    cost(50)
    return document.querySelector('#confirminvite[open] .conditions')?.textContent.includes('50')
  })
  cost(5000)
  await press('[data-closeselect=confirm]')
  const question = () => document.querySelector('#confirmwindow[open] .questiontext')?.textContent
  await expect.poll(question).toMatch(/5.?000/)
  // It may change again while the question stands open.
  cost(7000)
  await press('[data-closeselect=yes]')
  // The yes was given to 5000 and does not hold for 7000, so the question comes again with the new
  // price. As that gets a no, no invitation is made at all.
  await expect.poll(question).toMatch(/7.?000/)
  await press('[data-closeselect=no]')
  await sleep(50)
  expect(sent.filter(line => line.includes('action=make'))).toEqual([])
})

test.each<[string, boolean, (tourid: number) => unknown]>([
  [
    'the list of partners',
    false,
    tourid => inviteTourPartner({ tourid, within: new Entrance(`${tourid}`, place()).offer.moment }),
  ],
  ['the terms for one', true, tourid => confirmInvite({ tourid, user: '18' })],
  ['the wish to be found', false, lookForPartner],
  [
    "another's invitation",
    false,
    tourid => Invitation.set({ id: `tourpair.${tourid}.18.17`, isfriend: 1, data: { id: `tour_${tourid}` } }),
  ],
])('whoever has entered meanwhile needs no partner any more: %s closes', async (_, isQuestion, open) => {
  wsGate.setLocal('event_66', { full: { title: 'Cup' } })
  void open(66)
  const window = await find<HTMLDialogElement>('dialog[open]')
  // Who only looks through a list goes to a table that calls them.
  expect(isAsked()).toBe(isQuestion)
  // This time the user's own record tells of the entry, not the list of participants as in the
  // test with tournament 63. The window must close by itself, without a press.
  wsGate.setLocal('user_17', { event_66: { state: 'reg' } })
  await vi.waitUntil(() => !window.open)
  // All four cases use tournament 66, so the next one has to start with the user not entered.
  wsGate.setLocal('user_17', { event_66: '' })
})

test('looking for a partner, and answering a table', async () => {
  void lookForPartner(57)
  wsGate.setLocal('event_57', { full: { fee: 50 } })
  expect((await find('dialog[open] label:has([name=pays])')).textContent).toContain('50')
  await press('[name=pays]')
  await press('[data-closeselect=look]')
  await lastSent('event event=57 action=lookforpartner pay=1 on=1')

  const send = vi.fn()
  let seat = 2
  const table = { item: '101', gameInfo: { title: 'Evening' }, founder: '18', club: null, seat: () => seat, send }
  const answer = async (choice: string) => {
    const asked = inviteGame({ ...table, within: new Scope() })
    // The seat changes after the table has asked. It is 3 when the second question opens and 4
    // when that is accepted, so "sit" with 4 proves that seat() is read at the answer.
    seat++
    await press(`[data-closeselect=${choice}]`)
    await asked
  }
  await answer('never')
  await answer('accept')
  expect(send.mock.calls).toEqual([
    ['invitereply_never', '18'],
    ['sit', 4],
  ])
})

test('a link keeps its code where queries are dropped', () => {
  // The first form moves the code into the path, where codeOf finds it after "-inv-". The form
  // with "inv=" stays as it is.
  expect(['/t/57?A1', '/t/57?inv=A1'].map(pathForm)).toEqual(['/t/57-inv-A1', '/t/57?inv=A1'])
})

test.each([
  ['whatsapp', 'whatsapp://send?text=A%2B%20%26%20b%2C%20%2Fc%3F1'],
  ['telegram', 'tg://msg_url?url=%2Fc%3F1&text=A%2B%20%26%20b'],
] as const)('%s gets the text and the link encoded', (messenger, link) => {
  expect(messengerLink(messenger, '/c?1', 'A+ & b')).toBe(link)
})
