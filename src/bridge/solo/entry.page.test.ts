/*
 * Opens solo tables in a real page and checks which deal lies on them, which page is in front and
 * what the desk has stored. A test usually opens a table with `soloGo`, waits for `whenReady`,
 * then acts and compares the hands or boards. Sign-in, pages and stored work are shared by the
 * whole page, so the tests register clean-ups that remove tables or sign out. Changes that follow
 * an event or a click are polled, because they arrive later.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { generateUUID } from '../../base/identity'
import { leavePlace, place } from '../../base/place'
import { cardsModules } from '../../cards/modules'
import { login, logout } from '../../gate/session'
import { defineModules } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { tableModules } from '../../table/modules'
import { goEvent } from '../event/viewer'
import { bridgeModules } from '../modules'
import { zidir } from '../zidir'
import { soloFind, soloGo } from './entry'

test('a solo table that comes late stays behind for whoever has gone elsewhere, until they ask for it again', async () => {
  defineModules({ ...tableModules, ...cardsModules })
  swiper().setParent(document.body)
  const elsewhere = document.createElement('div')
  swiper().addPage(elsewhere)
  const data = { id: 'analysis', game: 'bridge', n: 'akq.jt9.876.5432' }
  const solo = soloGo(data, place())
  onTestFinished(() => solo.remove())
  // The user leaves after the table was asked for but before it is ready, so the place handed to
  // `soloGo` is out of date when the game arrives.
  leavePlace()
  const game = await solo.whenReady
  // Gives a table that would wrongly come forward a frame to do so before the check.
  await new Promise(requestAnimationFrame)
  expect([game?.isActive, swiper().current]).toEqual([false, elsewhere])
  soloGo(data, place())
  // `game` still comes from the first call, so this holds only if the second call brings the same
  // table forward instead of making another.
  await expect.poll(() => game?.isActive).toBe(true)
  await expect.poll(() => game?.areas.playArea.classList.contains('solotable')).toBe(true)
})

test('whoever gives up a deal of their own can press at once what lies beneath', async () => {
  defineModules({ ...tableModules, ...cardsModules })
  swiper().setParent(document.body)
  swiper().addPage(document.createElement('div'))
  const solo = soloGo({ id: 'analysis', game: 'bridge', n: 'akq.jt9.876.5432' }, place())
  onTestFinished(() => solo.remove())
  const game = await solo.whenReady
  // Without this wait the `false` below could mean that the table had never been in front.
  await expect.poll(() => game?.isActive).toBe(true)
  solo.remove()
  // Not polled on purpose: the page must be free as soon as `remove` returns.
  expect([game?.isActive, document.body.dataset.unreadPage]).toEqual([false, undefined])
})

test('a hand that was edited in a file with the results of several tables is kept with the file', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  const board = { n: 'k...', e: 'q...', s: 'j...', w: 't...' }
  const solo = soloGo({ id: 'results', payload: { boards: [{ ...board, protocols: [board, board] }, board] } })
  onTestFinished(() => solo.remove())
  await solo.whenReady
  const { own } = solo.deal.layouts
  // Adds the ace to the first hand, so "k..." becomes "ak..." in the expectation below.
  own.hands[0]?.add('sa')
  own.keepAsDealt()
  solo.keepEditedDeal()
  // The edited board keeps its place in the file with its other hands, and the second board stays
  // as it was.
  expect((await solo.desk.find('solo')).data?.payload.boards).toMatchObject([{ n: 'ak...', e: 'q...' }, { n: 'k...' }])
})

test("an event that a link opens leaves another table's file alone", async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  const board = { n: 'k...', e: 'q...', s: 'j...', w: 't...' }
  // Each board starts with a different card, so the hand on a table tells which file and which
  // board it shows: 9 is the second of this file, 2 and 3 belong to the event.
  const solo = soloGo({ id: 'file', payload: { boards: [{ ...board, protocols: [board, board] }, { n: '9...' }] } })
  onTestFinished(() => solo.remove())
  await solo.whenReady
  await goEvent({ boards: [{ n: '2...' }, { n: '3...' }] })
  onTestFinished(() => soloFind()?.remove())
  await soloFind()?.whenReady
  solo.icons.nextBoard.click()
  await expect.poll(() => solo.deal.layouts.own.startPBN).toMatch(/^9\.\.\./)
  // Had the click reached the event's table as well, it would show "3..." by now.
  expect(soloFind()?.deal.layouts.own.startPBN).toMatch(/^2\.\.\./)
})

test('a deal that somebody has shared takes no place of the own ones, also when its cards are changed', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  const own = soloGo({ id: 'analysis', payload: { n: 'k...' } })
  await own.whenReady
  own.remove()
  // The same id as the own deal, but the hand comes beside the id and not in a `payload`.
  const shared = soloGo({ id: 'analysis', n: 'a...', godmode: true })
  onTestFinished(() => shared.remove())
  await shared.whenReady
  shared.keepEditedDeal()
  // The desk of the removed table still serves, since `find` reads the stored records anew.
  expect((await own.desk.find('solo')).data?.payload).toMatchObject({ n: 'k...' })
})

test('on a shared device each person finds their own, whoever has left the table open', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  // Signing in also fires "loggedin", which the open table answers; signing out changes the
  // session without that event.
  const as = (uid?: string) => {
    if (uid) login({ uid, provider: 'socket' })
    else logout()
    if (uid) Bus.fire('loggedin')
  }
  // Looks the table up at each call instead of holding on to one deal, since the deal changes with
  // the person.
  const hands = () => soloFind('left')?.deal.layouts.own.startPBN
  onTestFinished(() => as())
  onTestFinished(() => soloFind('left')?.remove())
  as('18')
  await soloGo({ id: 'left', payload: { n: 'j...' } }).whenReady
  soloFind('left')?.remove()
  as('17')
  const solo = soloGo({ id: 'left', payload: { n: 'a...' } })
  await solo.whenReady
  as('18')
  // Person 18 signs in at the table that 17 left open and gets back the "j" of their own earlier
  // table.
  await expect.poll(hands).toMatch(/^j/)
  await solo.sources.begin({ payload: { n: 't...' } })
  as('17')
  await expect.poll(hands).toMatch(/^a/)
  as()
  expect(hands(), 'a sign-in that has ended takes nothing away').toMatch(/^a/)
  await solo.sources.begin({ payload: { n: 'q...' } })
  // The guest's new deal begins with "q", and what lay on the table before is not lost but goes
  // into `left`.
  expect(solo.progress.record.left).toMatchObject([{ PBN: expect.stringMatching(/^q/) }])
  as('18')
  // The guest's deal joins the work of whoever signs in next, behind their own: "t", then "q".
  await expect.poll(() => solo.boards.map(({ n }) => n)).toEqual(['t...', 'q...'])
  as('17')
  // The guest's deal has gone to 18, so 17 finds only their own.
  await expect.poll(() => solo.boards.map(({ n }) => n)).toEqual(['a...'])
})

// Records with wrong types, nulls in lists or no `boards`, and finally a bare string. Only the
// opening is checked, not which deal appears.
test.each<unknown>([
  { data: {}, boards: {}, currentBoard: 0 },
  { data: { payload: { n: 'never', boards: 5 } }, boards: 7 },
  { data: { payload: { n: 'a...' } }, boards: { 0: null }, left: [null, { boardIndex: 0 }], state: 'x' },
  { data: { payload: { boards: [null, 5, { n: 'a...' }] } } },
  {
    data: {
      payload: {
        boards: [
          { n: 'a...', protocols: [null, 5] },
          { n: 'k...', protocols: 5 },
        ],
      },
    },
  },
  'damaged',
])('a table opens whatever was stored for it: %j', async record => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  // A new id for each case, so that no record of another case or of this tab gets in between.
  const id = generateUUID()
  // Written straight to the store, past the desk, which would only write records of its own
  // making.
  await zidir('solo').put(record, id)
  const solo = soloGo({ id })
  onTestFinished(() => solo.remove())
  expect(await solo.whenReady).toBeDefined()
})

test('a table behind another page asks nothing of whoever signs in before they come to it', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  swiper().setParent(document.body)
  onTestFinished(logout)
  login({ uid: '17', provider: 'socket' })
  const solo = soloGo({ id: 'behind', payload: { n: 'a...' } })
  onTestFinished(() => solo.remove())
  await solo.whenReady
  const elsewhere = document.createElement('div')
  swiper().addPage(elsewhere)
  swiper().act(elsewhere)
  // Stands in for the window that asks for a deal, so the calls can be counted and nothing waits
  // for an answer.
  const asks = vi.spyOn(solo.editor, 'newBoard').mockResolvedValue()
  login({ uid: '18', provider: 'socket' })
  Bus.fire('loggedin')
  // Person 18 has nothing stored under this id. Waiting for the empty table makes sure that the
  // change of person is over before the next line checks that nobody was asked.
  await expect.poll(() => solo.deal.hasKnownCards).toBe(false)
  expect(asks).not.toHaveBeenCalled()
  // Coming to the table is what brings the question, and only once.
  await solo.vgame?.show()
  expect(asks).toHaveBeenCalledOnce()
})

test('boards that are pasted into a window that came back over another page bring their table forward', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  swiper().setParent(document.body)
  const solo = soloGo({ id: 'pasted', payload: { n: 'a...' } })
  onTestFinished(() => solo.remove())
  const game = await solo.whenReady
  const elsewhere = document.createElement('div')
  swiper().addPage(elsewhere)
  swiper().act(elsewhere)
  expect(game?.isActive).toBe(false)
  // Not awaited yet: it settles only after the window has been answered, which happens below.
  const asked = solo.editor.newBoard()
  const field = () => document.querySelector<HTMLTextAreaElement>('#newboardform[open] textarea')
  // The window comes from a module that is loaded on demand, so its field appears later.
  await expect.poll(field).toBeTruthy()
  field()!.value = 'AKQ JT9 876 5432'
  document.querySelector<HTMLElement>('#newboardform [name=ok]')?.click()
  await asked
  expect(game?.isActive).toBe(true)
})

test('on a shared device nobody goes on with the deal of the person before', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  // Without `data` only the id is given, so the hands that come back are those that the desk has
  // kept for the person signed in.
  const open = async (data?: object) => {
    const solo = soloGo({ id: 'shared', ...data })
    await solo.whenReady
    return { solo, hands: solo.deal.layouts.own.startPBN }
  }
  onTestFinished(logout)
  login({ uid: '17', provider: 'socket' })
  await open({ payload: { n: 'a...' } })
  // No "loggedin" is fired here: the change of person has to be noticed when the table is opened
  // again.
  login({ uid: '18', provider: 'socket' })
  // Four empty hands: 18 has left nothing here and must not see the "a" of 17.
  expect((await open()).hands).toBe('... ... ... ...')
  login({ uid: '17', provider: 'socket' })
  const { solo, hands } = await open()
  onTestFinished(() => solo.remove())
  expect(hands).toContain('a...')
})

test('a guest who signs in goes on with the deal on the table, and finds beside it what they had left there', async () => {
  defineModules({ ...tableModules, ...cardsModules, ...bridgeModules })
  onTestFinished(logout)
  login({ uid: '17', provider: 'socket' })
  const former = soloGo({ id: 'joined', payload: { n: 'a...' } })
  await former.whenReady
  // The deal of 17 stays stored after its table is gone; the guest then opens another under the
  // same id.
  former.remove()
  logout()
  const solo = soloGo({ id: 'joined', payload: { n: 'k...' } })
  onTestFinished(() => solo.remove())
  await solo.whenReady
  login({ uid: '17', provider: 'socket' })
  Bus.fire('loggedin')
  // Two boards with index 1 in front: the earlier deal of 17 comes first, and the guest's "k"
  // follows it and stays on the table.
  await expect
    .poll(() => [solo.boards.length, solo.boardIndex, solo.deal.layouts.own.startPBN])
    .toEqual([2, 1, expect.stringContaining('k...')])
})
