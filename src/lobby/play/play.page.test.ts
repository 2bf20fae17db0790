/*
 * Drives the play window, the pickers, the settings form and the trial bar through the real DOM,
 * with the gate's `sendPlay` under a spy. `wsGate.setLocal` plays the part of messages from the
 * service, mocked replies answer the commands, and the tests poll the open dialogs for the
 * outcome. After each test the dialogs, the `play` mock and the local storage are cleared. The
 * session, `env` and what the modules keep in memory live on through the whole run, so a test that
 * changes the user or a flag sets it back itself.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { fillSlot } from '../../base/slots'
import { setCatalog } from '../../core/catalog'
import { gamesTable } from '../../core/games-table'
import { fillMine } from '../../core/me/owner'
import { core } from '../../core/state'
import type { User } from '../../core/users/user'
import { selectgame } from '../../forms/tools'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { closeBigWindows } from '../../runtime/kit/windows'
import { CounterElement } from '../counter'
import type { EntryRecord } from './catalogue'
import { selectGame } from './pickers'
import { playHall } from './play'
import * as forms from './schemas'
import { askSettings } from './settings-form'
import { TableEntry } from './table-entry'
import { offerBeforeRated, renderTrial } from './trial'

const play = vi.spyOn(wsGate, 'sendPlay')
/**
 * Not reset between tests. The list of topics checked in the first test would also hold the calls
 * of any test placed before it.
 */
const subscribe = vi.spyOn(wsGate, 'subscribe')
/**
 * Looks inside open dialogs only. The `!` merely quiets the type: a missing element is still null,
 * which several tests check for.
 */
const $ = <E extends HTMLElement = HTMLSelectElement>(selector: string) =>
  document.querySelector<E>(`dialog[open] ${selector}`)!
const shown = (selector: string) => expect.poll(() => $(selector)).toBeTruthy()
/**
 * Looked up anew on every call, so it also holds when the tile has been drawn again.
 */
const tile = () => document.querySelector<HTMLElement>('[data-reger="5"]')!
/**
 * Joins both facts into one text, such as "true 3+1" for a pressed tile with that count, so one
 * poll checks them at the same moment.
 */
const state = () => expect.poll(() => `${tile().ariaPressed} ${tile().dataset.count}`)

/**
 * Setting a value from a script fires no event, so the change has to be announced by hand; it
 * bubbles to reach listeners on enclosing elements.
 */
function choose(name: string, value: string): void {
  $(`[name=${name}]`).value = value
  $(`[name=${name}]`).dispatchEvent(new Event('change', { bubbles: true }))
}

/**
 * Opens the form and returns a function that confirms it, so that a test can change fields in
 * between. Returning the promise `settings` itself would not do: awaiting `openForm` would then
 * wait for a dialog that nobody has closed yet.
 */
async function openForm(custom: forms.TableForm, game: string, club?: User) {
  // "bg-short" gives the hall "bg"; a name without a dash is taken whole.
  const entry: EntryRecord = { game, title: game, hallid: game.split('-')[0]!, custom }
  const settings = askSettings(entry, game.split('.'), club)
  await shown('button[default]')
  return async () => {
    document.querySelector<HTMLDialogElement>('dialog[open]')!.close('ok')
    return (await settings)?.result
  }
}

// User 17 is signed in for the whole run.
beforeAll(() => {
  session.uid = session.uid = '17'
  setCatalog(gamesTable)
  fillSlot('gateConnect', () => {})
})
afterEach(() => {
  // Any value but "ok" will do here, so that no form left open counts as confirmed.
  for (const window of document.querySelectorAll<HTMLDialogElement>('dialog[open]')) window.close('cancel')
  // Drops the recorded calls as well as the replies, so each test counts its own commands.
  play.mockReset()
  localStorage.clear()
})

test('a queue shows a click at once, takes it back unanswered, and follows the service', async () => {
  await playHall('chess')
  expect($('.regers').ariaBusy).toBe('true')
  wsGate.setLocal('regerdefine', { 5: { game: 'chess', title: 'Blitz', active: 1 } })
  await shown('[aria-busy=false] > [data-reger="5"]')
  wsGate.setLocal('reger_5', { c: '3' })
  await state().toBe('false 3')

  // A reply that never comes: the tile first shows the click as "3+1", then has to fall back to
  // "3" by itself.
  play.mockReturnValue(new Promise(() => {}))
  tile().click()
  await state().toBe('true 3+1')
  await state().toBe('false 3')
  // The plus sign says that this user is among those waiting: "+4" presses the tile and shows 4,
  // while the plain "3" above left it unpressed.
  wsGate.setLocal('reger_5', { c: '+4' })
  await state().toBe('true 4')

  // Leaving is refused: the user still waits.
  session.dynamic.regers = new Map([['5', '']])
  Bus.fire('regerschanged', undefined)
  // A refusal may bring a count too. The tile stays pressed and takes over the 2.
  play.mockResolvedValue({ ok: false, error: 'Too late', count: '2' })
  tile().click()
  await state().toBe('true 2')
  // After several counts and two clicks there is still one subscription for this queue.
  expect(subscribe.mock.calls.map(([topic]) => topic).filter(topic => topic.startsWith('reger_'))).toEqual(['reger_5'])

  wsGate.setLocal('_me', { regeta: { reger: '5', eta: 5, why: 'fast' } })
  await shown('.waitcard')
  // Sorted, because the order of the dialogs in the document does not matter here.
  expect([...document.querySelectorAll('dialog[open]')].map(({ id }) => id).sort()).toEqual([
    'regetawindow',
    'selectplay',
  ])
  // Taken before the next estimate arrives, so the click proves that a button already on screen
  // keeps working after the update.
  const cancel = $('.waitcard button')
  wsGate.setLocal('_me', { regeta: { reger: '5', eta: 4, why: 'fast' } })
  cancel.click()
  expect(play.mock.lastCall?.[0]).toBe('type=reg reger=5 on=0')
  await expect.poll(() => document.querySelector('#regetawindow[open]')).toBeNull()
})

test('a queue that nobody has described gets its name, and ends with the wait; a guest who signs in leaves it', async () => {
  await playHall('chess')
  // Puts the user into exactly these queues and then announces it; without arguments the user
  // waits nowhere.
  const waitIn = (...ids: string[]) => {
    session.dynamic.regers = new Map(ids.map(id => [id, '']))
    Bus.fire('regerschanged', undefined)
  }
  waitIn('99')
  closeBigWindows()
  // Queue 99 has had no `regerdefine`, yet the estimate must open the card. Its name follows with
  // the `info` below.
  wsGate.setLocal('_me', { regeta: { reger: '99', eta: 5, why: 'pool' } })
  await shown('.waitcard')
  wsGate.setLocal('reger_99', { info: { game: 'chess', title: 'Evening pool' } })
  expect($('.waitcard b').textContent).toBe('Evening pool')
  // A tournament stands in the same list: its entry is not the queue's.
  waitIn('99', '57')
  Bus.fire('guestleaves')
  // Compares the complete list of calls, so a command for entry 57 would fail the test.
  expect(play.mock.calls).toEqual([['type=reg reger=99 on=0', { shows: 'nothing' }]])
  // Another estimate was on its way while the user left.
  wsGate.setLocal('reger_99', { c: '-3' })
  wsGate.setLocal('_me', { regeta: { reger: '99', eta: 6, why: 'pool' } })
  await shown('.waitcard')
  // The late estimate has opened the card again; the empty list of queues is what closes it.
  waitIn()
  await expect.poll(() => document.querySelector('dialog[open]')).toBeNull()
})

test('the own settings of a queue come back as they were', async () => {
  await playHall('chess')
  wsGate.setLocal('regerdefine', { 5: { game: 'chess', title: 'Blitz', active: 1 } })
  await shown('[data-reger="5"]')
  // Awkward on purpose: a stake outside the schema's choices, a key the schema lacks, a value with
  // "=" in it and one with a space.
  const stored = ' stake=7 later=a=b time=3+2 bronstein'
  const schema = { stake: ['1', '2'], time: { __type: 'smarttimer' } }
  // Only the request for the options gets the schema; other commands get the stored settings in
  // their reply.
  play.mockImplementation(async line =>
    line.includes('getregeroptions') ? schema : { ok: true, reply: { 5: stored } },
  )
  tile().dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true }))
  await shown('button[default]')
  $('button[default]').click()
  await expect.poll(() => play.mock.lastCall?.[0]).toContain('setmyregersettings')
  const sent = decodeURIComponent(play.mock.lastCall![0])
  // Splits at a space only where a key and "=" follow, so "time=3+2 bronstein" stays whole. The
  // leading space yields an empty first piece, which any text contains.
  for (const pair of stored.split(/ (?=\w+=)/)) expect(sent).toContain(pair)
})

test('a queue that the service ends says why', async () => {
  await playHall('chess')
  wsGate.setLocal('regerdefine', { 5: { game: 'chess', title: 'Blitz', active: 1 } })
  await shown('[data-reger="5"]')
  wsGate.setLocal('reger_5', { c: '+7' })
  await state().toBe('true 7')
  wsGate.setLocal('reply_reg', { r: { id: '5', count: '6', error: 'Rating too low' } })
  await state().toBe('false 6')
  // Searches the whole body, since the message need not stand inside the play window.
  await expect.poll(() => document.body.textContent).toContain('Rating too low')
})

test("a room's own hall comes before the one last shown, which is found again elsewhere", async () => {
  const opened: (string | undefined)[] = []
  // An empty name stands for a place without a hall of its own: the third round finds "bridge"
  // again, the fifth "chess".
  for (const hall of ['chess', 'bridge', '', 'chess', '']) {
    await playHall(hall)
    opened.push($('.hallbar [aria-pressed=true]').dataset.hall)
  }
  expect(opened).toEqual(['chess', 'bridge', 'bridge', 'chess', 'chess'])
})

test('a queue for members asks whoever has no name for one', async () => {
  const checkAuth = vi.fn()
  fillSlot('checkAuth', checkAuth)
  await playHall('chess')
  wsGate.setLocal('regerdefine', { 5: { game: 'chess', title: 'Rated', active: 1, noguests: 1 } })
  await shown('[data-reger="5"]')
  // The user is absent just for the click and back on the line after it, so the tile must check
  // for a name at once, not after some wait.
  session.uid = undefined
  tile().click()
  session.uid = '17'
  expect([checkAuth.mock.calls, play.mock.calls]).toEqual([[['person']], []])
})

test('whoever signs in to play is not taken out of a queue in which they waited already', async () => {
  await playHall('chess')
  wsGate.setLocal('regerdefine', { 5: { game: 'chess', title: 'Blitz', active: 1 } })
  await shown('[data-reger="5"]')
  session.uid = undefined
  // Signing in brings the news that this user already waits in the queue. A click carried on
  // blindly would now take them out.
  fillSlot('checkAuth', async () => {
    session.uid = '17'
    wsGate.setLocal('reger_5', { c: '+7' })
  })
  tile().click()
  await state().toBe('true 7')
  // Lets the pending promises finish first; otherwise a command sent a moment later would escape
  // the check below.
  await new Promise(resolve => setTimeout(resolve))
  expect(play).not.toHaveBeenCalled()
})

test("an expert's mark says what the service knows, whoever has set it", async () => {
  // The first command fails and the second succeeds, one for each click on the mark below.
  const command = vi
    .spyOn(wsGate, 'sendCommand')
    .mockResolvedValueOnce({ error: 'busy' })
    .mockResolvedValueOnce({ ok: true })
  fillMine('expert', { available: true })
  await playHall('chess')
  const mark = $<HTMLInputElement>('.availability input')
  expect(mark.checked).toBe(true)
  fillMine('expert', { available: false })
  Bus.fire('loggedin')
  await expect.poll(() => mark.checked).toBe(false)
  mark.click()
  expect(mark.checked).toBe(true)
  // The click shows at once, and the "busy" reply then takes it back.
  await expect.poll(() => mark.checked).toBe(false)
  mark.click()
  await expect.poll(() => core.expert).toEqual({ available: true })
  expect([mark.checked, command.mock.calls.length]).toEqual([true, 2])
  // `afterEach` knows nothing of this spy or of the expert's record, so both are undone here.
  command.mockRestore()
  fillMine('expert', null)
})

test('a list of games that names a variant is still a question', async () => {
  const game = selectgame('draughts chess-blitz')
  await shown('[data-closeselect=chess-blitz]')
  $('[data-closeselect=chess-blitz]').closest('dialog')!.close('chess-blitz')
  expect(await game).toBe('chess-blitz')
})

test("a club's form has stakes first and no access limits, whatever was opened before", async () => {
  const club = { id: 'team_12', numericid: '12', itemid: 'team_12', currency: 'USD' } as User
  play.mockResolvedValue({ ok: true })
  // The same form is first opened without a club and then with one. Were the shared form altered
  // while opening, the second result would still carry `minr`.
  expect(await (await openForm(forms.shortPreferans, 'cards.PREFGAME.PREF'))()).toMatchObject({
    localid: 'prefmini',
    game: 'PREF',
    minr: '0',
  })
  const complete = await openForm(forms.shortPreferans, 'cards.PREFGAME.PREF', club)
  expect($('select').name).toBe('stake')
  expect($('[value=demo]')).toBeNull()
  choose('stake', '100')
  const result = await complete()
  expect(result).toMatchObject({ team: '12', stake: '100' })
  expect(result).not.toHaveProperty('minr')
})

test('the rent line tells of the last change, whichever answer comes last', async () => {
  // Keeps the reply to every request open, so that the test decides in which order they arrive.
  const answers: ((reply: Reply) => void)[] = []
  play.mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  await openForm(forms.shortGammon, 'bg-short')
  choose('mtype', '5')
  expect(decodeURIComponent(play.mock.lastCall![0])).toContain(' mtype=`5`')
  // The newest request is answered first with 50, then the older ones with 10. The line must stay
  // at 50.
  answers.pop()!({ rent: '50' })
  for (const late of answers) late({ rent: '10' })
  await shown('[data-labelfor=payforeveryone].visible')
  expect($('.crells').textContent).toBe('50')
})

test('nobody pays for the others by a switch that is not in view', async () => {
  play.mockResolvedValue({ rent: '50' })
  const complete = await openForm(forms.shortGammon, 'bg-short')
  await shown('[data-labelfor=payforeveryone].visible')
  $('[name=payforeveryone]').click()
  expect(await complete()).toMatchObject({ payforeveryone: 1 })
  // Without a rent the switch is out of view, so the choice made a moment ago must not count.
  play.mockResolvedValue({ ok: false })
  expect(await (await openForm(forms.shortGammon, 'bg-short'))()).toMatchObject({ payforeveryone: 0 })
})

test('a tournament may be of any hall that is named, also of one whose tables need no choice', async () => {
  const offered = async (action: 'newgame' | 'newtour') => {
    // Not awaited: the promise settles only once the window is answered or closed.
    void selectGame('bridge poker draughts board', { action })
    await shown('[data-closeselect]')
    const cards = [...document.querySelectorAll<HTMLElement>('dialog[open] [data-closeselect]')]
    closeBigWindows()
    return cards.map(card => card.dataset.closeselect)
  }
  // "close" belongs to the window itself. "board" is missing because it has no entries and is no
  // game by itself, while "poker" stands for its own game.
  expect(await offered('newtour')).toEqual(['close', 'bridge', 'poker', 'draughts'])
  expect(await offered('newgame')).not.toContain('poker')
})

test('the table that somebody made last is offered again to them alone', async () => {
  // Opens the picker and tells whether it has the card for repeating the last table.
  const again = async () => {
    void selectGame('bg')
    await shown('[data-closeselect]')
    const isOffered = $('[data-closeselect=lastgame]') !== null
    closeBigWindows()
    return isOffered
  }
  await playHall('bg')
  closeBigWindows()
  play.mockResolvedValue({ rent: '50' })
  const entry: EntryRecord = { game: 'bg-short', title: 'Backgammon', hallid: 'bg', custom: forms.shortGammon }
  // Left pending while the form is filled in; `made` settles after the "ok" further down.
  const made = new TableEntry(entry).click({ _extra: { invite: '18' } })
  await shown('[data-labelfor=payforeveryone].visible')
  $('[name=payforeveryone]').click()
  document.querySelector<HTMLDialogElement>('dialog[open]')!.close('ok')
  await made
  expect(play.mock.lastCall?.[0]).toContain('invite=18')
  expect(await again()).toBe(true)
  session.uid = '19'
  expect(await again()).toBe(false)
  // The rent is still 50, so the switch is in view for user 19. The 0 therefore shows that the
  // choice of user 17 is not carried over.
  expect(await (await openForm(forms.shortGammon, 'bg-short'))()).toMatchObject({ payforeveryone: 0 })
  session.uid = '17'
})

test("dealer's choice seats eight at most", async () => {
  const complete = await openForm(forms.cashGame, 'poker')
  choose('pokerrule', 'DEALERCHOICE')
  expect($('[name=limit]').disabled).toBe(true)
  expect(await complete()).toMatchObject({ mp: '8', pokermoney: 'cash' })
})

test('only the last list of trial games gets a bar, and a game that was played is not offered', async () => {
  // Switched on for this test alone and set back on its last line.
  env.KOBRINA = true
  play.mockResolvedValue({ ok: 1, newbie: 1, games: [{ id: 'PREF', played: 1, trial: 1 }] })
  const hall = document.body.appendChild(document.createElement('div'))
  // Both calls run at once on the same hall, so the first must not add its bar after the second
  // has taken over.
  await Promise.all([renderTrial(hall, [{ id: 'SKAK' }], '20'), renderTrial(hall, [{ id: 'PREF' }], '20')])
  expect(document.querySelectorAll('.trialbar')).toHaveLength(1)
  expect(await offerBeforeRated({ id: 'PREF' }, '20')).toBe(false)
  // An empty list takes the bar away that the earlier call has put there.
  await renderTrial(hall, [], '20')
  expect(document.querySelector('.trialbar')).toBeNull()
  env.KOBRINA = false
})

test('a counter that changes while it slides shows the last value alone', () => {
  const counter = document.body.appendChild(new CounterElement())
  counter.setContent(9)
  // Comes while the change to 9 may still be sliding. `textContent` joins the text of all
  // children, so a leftover 9 would show up beside the 10.
  counter.setContent(10)
  expect(counter.textContent).toBe('10')
})
