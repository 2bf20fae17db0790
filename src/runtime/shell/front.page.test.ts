/*
 * Checks when `Front` may bring another table or window before the user and when it has to leave
 * them alone. A test describes what the user is doing through the flags of `mine`, events on the
 * window or text in a field, then makes a request of `front` and moves the manual clock to see
 * what was called and when. The elements and `mine` are shared and reset before each test, while
 * the clock and the front are new. Tests in which the page changes build a front of their own
 * around a `stack` whose `current` they can set.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { Bus } from '../../base/bus'
import { ManualClock, sleep } from '../../base/clock'
import { env } from '../../base/env'
import { markup } from '../../base/markup'
import { leavePlace } from '../../base/place'
import { Scope } from '../../base/scope'
import { login, logout } from '../../gate/session'
import { localBrowser } from '../client-pages'
import { makeBigWindow } from '../kit/bigwindow'
import { closeBigWindows } from '../kit/closing'
import { askConfirm } from '../kit/confirm'
import { hide } from '../kit/visibility'
import { isPageNeeded } from '../page-needed'
import { Front } from './front'
import type { Page, TableOnPage } from './page'

/**
 * Names of the requests that were carried out. Where two may come in either order, the tests sort
 * it before they compare.
 */
const went: string[] = []
const here = document.body.appendChild(document.createElement('div')) as HTMLElement as Page
/**
 * The table on `here`, one object for all tests. `isJustOver` is not among the flags that are
 * reset below, so the test that sets it also turns it off.
 */
const mine: TableOnPage = { waitAction: false }
const field = document.body.appendChild(document.createElement('input'))
const offer = here.appendChild(document.createElement('p'))
offer.dataset.asks = ''
offer.textContent = 'A draw?'
let game: Scope
let clock: ManualClock
let front: Front

/**
 * Without a table of its own, each call gets a new one that keeps waiting for a move. Carrying it
 * out only notes the name: the page in front stays `here`.
 */
const call = (name: string, table: TableOnPage = { waitAction: true }) => front.wantsMove(table, () => went.push(name))
/**
 * Every type is sent as a pointer event to the window, so a `keydown` made here has no `key`: it
 * is a sign of life, but no letter. `buttons` 1 means that the button is still held.
 */
const press = (type: string, buttons = 0) => dispatchEvent(new PointerEvent(type, { buttons }))

const ask = () => {
  press('pointerdown')
  void askConfirm('Resign?', game)
}

beforeEach(() => {
  leavePlace()
  went.length = 0
  game = new Scope()
  Object.assign(mine, { waitAction: false, isPlaying: false, isOver: false, isAsked: false })
  here.gameObject = mine
  field.value = ''
  delete field.dataset.addressee
  field.blur()
  offer.hidden = true
  clock = new ManualClock()
  // The last argument is the address the user came by. This one leads to no table; the test about
  // links passes one that does.
  front = new Front({ current: here }, clock, '/play')
})

// Until somebody has looked up, their letters are for nobody.
afterEach(() => clock.advance(1000))

// Each row gives a state and what ends it. No time limit may run out during the state: 9 s change
// nothing, and both requests are through within 2.5 s of its end. In the second row no `pointerup`
// ever comes; a move with no button held has to tell that the press is over.
test.each<[doing: string, begin: () => unknown, end: () => unknown]>([
  ['whose turn it is here', () => (mine.waitAction = true), () => (mine.waitAction = false)],
  ['whose release went to the menu of the browser', () => press('pointerdown', 1), () => press('pointermove')],
  [
    'who looks at another tab',
    () => vi.spyOn(document, 'hidden', 'get').mockReturnValue(true),
    () => vi.restoreAllMocks(),
  ],
])('a user %s is left alone until that is over', async (_, begin, end) => {
  await begin()
  call('table')
  front.expect('answer', () => went.push('answer'))
  await clock.advance(9000)
  expect(went).toEqual([])
  end()
  await clock.advance(2500)
  expect(went.sort()).toEqual(['answer', 'table'])
})

// Unlike the states above, these wear off by themselves once the user does nothing more.
test.each<[doing: string, begin: () => unknown, goOn: () => unknown]>([
  ['has begun a line', () => userEvent.type(field, 'see you'), () => userEvent.keyboard('!')],
  ['is asked about the game here', ask, () => press('wheel')],
  ['is asked by another player', () => (offer.hidden = false), () => press('pointerdown')],
  ['drags', () => press('pointerdown', 1), () => press('pointermove', 1)],
])('whoever %s is left alone while they go on with it, and not for ever', async (_, begin, goOn) => {
  await begin()
  call('table')
  front.expect('answer', () => went.push('answer'))
  // Each sign of life starts the wait anew. The last one comes at 27 s; at 36 s nobody has been
  // taken away yet, at 38 s both requests are through.
  for (let times = 0; times < 3; times++) {
    await clock.advance(9000)
    await goOn()
  }
  await clock.advance(9000)
  expect(went).toEqual([])
  await clock.advance(2000)
  expect(went.sort()).toEqual(['answer', 'table'])
  game.end()
})

test('a question keeps nobody from a game that goes on, and takes nobody from one', async () => {
  // The table here waits too, but its game is over, so that is a mere question and a running game
  // comes at once.
  Object.assign(mine, { waitAction: true, isOver: true })
  call('a running game', { waitAction: true, isPlaying: true })
  expect(went).toEqual(['a running game'])
  // Now the roles are turned: a game runs here, and neither an offer nor a finished table may
  // interrupt it, even in a minute.
  Object.assign(mine, { waitAction: false, isOver: false, isPlaying: true })
  call('play again?', { waitAction: true, isOver: true })
  call('a draw?', { isAsked: true, isPlaying: true })
  await clock.advance(60_000)
  expect(went).toEqual(['a running game'])
  mine.isPlaying = false
  await clock.advance(1000)
  expect(went.slice(1).sort()).toEqual(['a draw?', 'play again?'])
})

test('how a game has ended is seen before another table comes, and the same question takes nobody from it', async () => {
  // While `isJustOver` is set, even a running game has to wait.
  Object.assign(mine, { waitAction: true, isOver: true, isJustOver: true })
  call('play again?', { waitAction: true, isOver: true })
  call('a running game', { waitAction: true, isPlaying: true })
  await clock.advance(2000)
  expect(went).toEqual([])
  mine.isJustOver = false
  await clock.advance(60_000)
  // "play again?" never comes, since the table here is over and waits for the same answer.
  expect(went).toEqual(['a running game'])
})

// A move of the pointer prolongs the wait that the key began: 400 ms after it the table is still
// held back, 900 ms after it the table has come. What was announced through `expect` is not held
// back by the key at all.
test('a table waits for a user who has just pressed something; a game that was waited for does not', async () => {
  press('keydown')
  call('table')
  front.expect('game', () => went.push('game'))
  expect(went).toEqual(['game'])
  await clock.advance(1500)
  press('pointermove')
  await clock.advance(400)
  expect(went).toEqual(['game'])
  await clock.advance(500)
  expect(went).toEqual(['game', 'table'])
})

// Leaving a place 300 ms after the call does not cancel it, as the user was already on the way. In
// the test about tables that no longer wait, the user leaves 2.4 s after the call, and there it is
// dropped.
test('a turn that comes as the user is about to go elsewhere calls them there', async () => {
  press('keydown')
  call('table')
  await clock.advance(300)
  leavePlace()
  press('keydown')
  await clock.advance(1500)
  expect(went).toEqual([])
  await clock.advance(1000)
  expect(went).toEqual(['table'])
})

test('whoever has been at the table that calls them may leave it, also when the page was too busy to look', async () => {
  const lobby = document.createElement('div') as HTMLElement as Page
  const stack = { current: here }
  front = new Front(stack, clock, '/play')
  // Imitates a change of page: `current` is already the new page when the event tells of it, and
  // the event names both.
  const go = (page: Page) => {
    leavePlace()
    const prev = stack.current
    stack.current = page
    dispatchEvent(new CustomEvent('swipechange', { detail: { page, prev } }))
  }
  mine.waitAction = true
  call('turn', mine)
  // The clock jumps by 500 ms without running its timers, as on a page too busy to run them. The
  // front has to learn from the change itself that the user was at this table.
  const late = vi.spyOn(clock, 'now').mockReturnValue(clock.now() + 500)
  go(lobby)
  late.mockRestore()
  await clock.advance(60_000)
  mine.waitAction = false
  // The held button keeps the new game from coming by itself. Meanwhile the user visits the table
  // and leaves again, so nothing is left to do after the release.
  press('pointerdown', 1)
  front.begins(mine, () => went.push('game'))
  go(here)
  go(lobby)
  press('pointerup')
  await clock.advance(60_000)
  expect(went).toEqual([])
})

test('nobody is taken to a table that no longer waits, nor from where they went meanwhile', async () => {
  press('keydown')
  // Kept in a variable, because the flag of this same object is turned off after the call; the
  // front has to read it again before it moves.
  const table = { waitAction: true }
  call('played by phone', table)
  call('passed over')
  table.waitAction = false
  await clock.advance(1900)
  press('keydown')
  await clock.advance(500)
  leavePlace()
  await clock.advance(60_000)
  expect(went).toEqual([])
  // Dropping the old calls must not block later ones: this one is carried out at once.
  call('next turn')
  expect(went).toEqual(['next turn'])
})

test('a form that was begun makes room for the table that the user goes to, and comes back with its text', async () => {
  const form = makeBigWindow({ id: 'letter' }, markup`<textarea></textarea>`)
  // Putting the form aside must not settle this promise. It can settle only once, and the test
  // expects the `gone` that is given much later.
  const answer = form.promiseShow()
  await vi.waitUntil(() => form.open)
  form.querySelector('textarea')!.value = 'Dear Ann, '
  mine.isPlaying = true
  front.clearTable()
  await clock.advance(60_000)
  expect(form.open).toBe(false)
  mine.isPlaying = false
  await clock.advance(1000)
  expect([form.open, form.querySelector('textarea')!.value]).toEqual([true, 'Dear Ann, '])
  mine.isPlaying = true
  front.clearTable()
  form.querySelector('textarea')!.value = ''
  // The form is hidden for good while it is put aside, so the end of the game must not bring it
  // back.
  void hide(form, 'gone')
  expect(await answer).toBe('gone')
  mine.isPlaying = false
  await clock.advance(60_000)
  expect(form.open).toBe(false)
})

test('a form that made room for a table does not lie over what is asked there; an invitation comes meanwhile', async () => {
  const form = makeBigWindow({ id: 'comment' }, markup`<textarea></textarea>`)
  void form.promiseShow()
  await vi.waitUntil(() => form.open)
  form.querySelector('textarea')!.value = 'We play on Fridays'
  // A question at the table keeps the form away just as a running game does, but it does not hold
  // back the invitation, which opens once in the same minute.
  mine.isAsked = true
  front.clearTable()
  const invite = vi.fn(async () => {})
  void front.open(invite)
  await clock.advance(60_000)
  expect([form.open, invite.mock.calls.length]).toEqual([false, 1])
  mine.isAsked = false
  await clock.advance(1000)
  expect(form.open).toBe(true)
  closeBigWindows(true)
})

test('no window comes over a game that has just come, though its table does not say yet that it plays', async () => {
  const stack = { current: document.createElement('div') as HTMLElement as Page }
  const show = vi.fn(async () => {})
  front = new Front(stack, clock, '/play')
  // The new page comes to the front while `mine.isPlaying` is still false, and stays so for 5 s. A
  // window that went by the flag alone would open in this gap.
  front.begins(mine, () => (stack.current = here))
  void front.open(show)
  await clock.advance(5000)
  mine.isPlaying = true
  await clock.advance(60_000)
  expect(show).not.toHaveBeenCalled()
  mine.isPlaying = false
  await clock.advance(1000)
  expect(show).toHaveBeenCalledOnce()
})

test('a window whose occasion ends as the user is taken elsewhere does not open', async () => {
  const over = new Scope()
  const show = vi.fn(async () => {})
  mine.isPlaying = true
  const opened = front.open(show, { within: over })
  front.expect('next game', () => over.end())
  mine.isPlaying = false
  // Awaited before the clock moves: the callback of `expect` has to run without waiting for a
  // timer, and the end of its scope gives up the window with undefined.
  expect(await opened).toBeUndefined()
  await clock.advance(60_000)
  expect(show).not.toHaveBeenCalled()
})

test('a window that waits for one person does not open for the next', async () => {
  const show = vi.fn(async () => {})
  login({ uid: '17' })
  mine.isPlaying = true
  const opened = front.open(show)
  // From here on nobody is signed in and nothing is played, yet the window still has to stay
  // closed.
  logout()
  mine.isPlaying = false
  await clock.advance(60_000)
  expect(show).not.toHaveBeenCalled()
  login({ uid: '18' })
  // The change of session is announced by hand; after it the request made for the first person has
  // to resolve without a window.
  Bus.fire('sessionchanged')
  expect(await opened).toBeUndefined()
  await clock.advance(60_000)
  expect(show).not.toHaveBeenCalled()
  logout()
})

test('a window that belongs to a page waits until that page is in front', async () => {
  const page = document.createElement('div') as HTMLElement as Page
  page.className = 'swipe_page'
  const stack = { current: here }
  const show = vi.fn(async () => {})
  // The window is tied to a paragraph inside the page, not to the page itself, so the front has to
  // find out which page it belongs to.
  void new Front(stack, clock, '/play').open(show, { at: page.appendChild(document.createElement('p')) })
  await clock.advance(60_000)
  expect(show).not.toHaveBeenCalled()
  // No event tells of this change; the front has to notice it as the clock runs.
  stack.current = page
  await clock.advance(60_000)
  expect(show).toHaveBeenCalledOnce()
})

test('a window that nobody has pressed for waits until nothing is played and no other is open, then takes no key', async () => {
  let accepted = 0
  // Resolves once the window is shown, or with undefined when `within` ends first. Each window
  // gets a scope of its own unless one is passed.
  const open = (name: string, within = new Scope()) =>
    front.open(() => makeBigWindow({ id: name }, markup`<button class="default">${name}</button>`).show(), { within })
  const shown = () => [...document.querySelectorAll('dialog[open]')].map(({ id }) => id)
  const over = new Scope()
  mine.isPlaying = true
  const first = open('first')
  void open('second')
  const gone = open('gone', over)
  over.end()
  expect(await gone).toBeUndefined()
  await clock.advance(60_000)
  expect(shown()).toEqual([])
  mine.isPlaying = false
  await clock.advance(1000)
  await first
  // Nothing is played any more, but the first window is still open, and that alone keeps the
  // second one back.
  await clock.advance(60_000)
  expect(shown()).toEqual(['first'])
  const window = document.querySelector<HTMLDialogElement>('#first')!
  window.addEventListener('click', () => accepted++)
  // A key event made by a script has no default action in the browser, so a click on the button
  // can only come from the page's own handling of Enter.
  const type = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  await sleep(1100)
  type('Enter')
  expect(accepted).toBe(0)
  // Enter alone presses nothing in a window that came unasked. After Tab the same key counts.
  type('Tab')
  type('Enter')
  expect(accepted).toBe(1)
  closeBigWindows()
  await clock.advance(3000)
  await expect.poll(shown).toEqual(['second'])
  closeBigWindows()
})

test('a table that comes forward closes what lies over it, but not a letter while somebody writes it', async () => {
  const stack = { current: here }
  const there = document.createElement('div') as HTMLElement as Page
  // The page that comes forward already has a running game, so the letter must not stay open over
  // it.
  there.gameObject = { isPlaying: true }
  front = new Front(stack, clock, '/play')
  const letter = makeBigWindow({ id: 'letter' }, markup`<textarea></textarea>`)
  await letter.show()
  await userEvent.type(letter.querySelector('textarea')!, 'Dear Ann')
  letter.focus()
  const table = { waitAction: true }
  front.wantsMove(table, () => (stack.current = there))
  await clock.advance(9000)
  expect([stack.current === here, letter.open]).toEqual([true, true])
  // As with the other states that wear off, the table comes between 9 s and 11 s after the last
  // typing, and the letter closes with it. It comes back with its text once the user is on the
  // first page again and no table waits.
  await clock.advance(2000)
  expect([stack.current === there, letter.open]).toEqual([true, false])
  table.waitAction = false
  stack.current = here
  await clock.advance(3000)
  expect([letter.open, letter.querySelector('textarea')!.value]).toEqual([true, 'Dear Ann'])
  closeBigWindows(true)
})

test('whoever types in the frame of the shop is not heard, and has more time; another page there is left at once', async () => {
  env.CLIENTHOST = 'https://client.site.example'
  localBrowser('/shop/?ids=premium')
  const frame = await vi.waitUntil(() => document.querySelector<HTMLElement>('dialog[open] iframe'))
  // Keys pressed inside a frame from another site do not reach this page. With the focus there,
  // the call has to be held back for at least 150 s without any sign of life.
  frame.focus()
  call('table')
  await clock.advance(150_000)
  expect([went, isPageNeeded()]).toEqual([[], true])
  frame.blur()
  localBrowser('/user/17')
  await clock.advance(3000)
  expect([went, isPageNeeded()]).toEqual([['table'], false])
  closeBigWindows()
})

// Arriving by such a link holds off the user's own table for more than 9 s and at most 11 s,
// although they do nothing in that time.
test('who comes by a link to a table stays there for a while, and their own table waits', async () => {
  front = new Front({ current: here }, clock, '/g/31')
  expect(front.isArriving).toBe(true)
  call('my table')
  await clock.advance(9000)
  expect(went).toEqual([])
  await clock.advance(2000)
  expect([front.isArriving, went]).toEqual([false, ['my table']])
})

test('what is typed on when a game has come by itself is for nobody there', async () => {
  const stack = { current: here }
  const table = { waitAction: false }
  front = new Front(stack, clock, '/play')
  front.begins(table, () => (stack.current = document.createElement('div') as HTMLElement as Page))
  await clock.advance(300)
  expect(stack.current).not.toBe(here)
  await userEvent.type(field, 'I love')
  // A pause of 900 ms does not end the line, and its rest is swallowed too. After a full second
  // without keys, the field takes text again.
  await clock.advance(900)
  await userEvent.type(field, ' you')
  expect(field.value).toBe('')
  await clock.advance(1000)
  await userEvent.type(field, 'Hello')
  expect(field.value).toBe('Hello')
})

test('a talk with the same person goes on under a game that has come by itself; the end of a line for others presses nothing', async () => {
  const pressed = vi.fn()
  // Counts the keys that get as far as the document. A swallowed key must not show up here, or a
  // shortcut of the page could still react to it.
  document.addEventListener('keydown', pressed)
  onTestFinished(() => document.removeEventListener('keydown', pressed))
  field.dataset.addressee = '18'
  field.focus()
  front.begins({}, () => {})
  await clock.advance(300)
  await userEvent.keyboard('dear')
  expect([field.value, pressed.mock.calls.length]).toEqual(['dear', 4])
  // The same field now writes to somebody else, so the next five keys, with Enter among them,
  // leave both the text and the count of 4 as they were.
  field.dataset.addressee = 'game_31'
  await userEvent.keyboard(' all{Enter}')
  expect([field.value, pressed.mock.calls.length]).toEqual(['dear', 4])
})
