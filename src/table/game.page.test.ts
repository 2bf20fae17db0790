import { expect, onTestFinished, test, vi } from 'vitest'
import { page } from 'vitest/browser'
import { Bus } from '../base/bus'
import { ManualClock, sleep } from '../base/clock'
import { env } from '../base/env'
import { Scope } from '../base/scope'
import { tabStored } from '../base/storage'
import { core } from '../core/state'
import { login, session } from '../gate/session'
import type { RecordHandler, Subscription } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { startActions } from '../runtime/actions/start'
import { construct, isVisible } from '../runtime/kit/elements'
import { watchPresses } from '../runtime/kit/press'
import { defineModules, type ModuleTable } from '../runtime/modules/loader'
import { Director } from './hosting/director'
import { playersOfLink } from './parts/replay'
import { makeTable, type TestTable } from './table.fixture'
import { Vgame } from './vgame'

startActions()

const GAME = { id: 'DURAK', type: 'durak', group: 'cards', chainid: 'durak-base', sides: 3, back: '/durak' }
const PLAYING = { game: GAME, players: '11:Ann,12:Bob,13:Cid', state: 'play' }
const commandsOf = ({ sent }: TestTable) =>
  sent.map(line => /type=(\w+)/.exec(line)?.[1]).filter(name => name !== 'check')

async function answer(value: string): Promise<void> {
  const find = () => document.querySelector<HTMLElement>(`dialog[open] [data-closeselect="${value}"]`)!
  await expect.poll(find).not.toBeNull()
  find().click()
}

function hear(name: 'goroom' | 'wantsaction') {
  const heard = vi.fn()
  onTestFinished(Bus.on(name, heard))
  return heard
}

test('an item is one whatever it is called, and its kind is built once', async () => {
  const built = vi.fn()
  class Kind {
    constructor() {
      built()
    }
  }
  defineModules({ 'mods/poker': async () => ({ default: Kind }) } as unknown as ModuleTable)
  const { game } = await makeTable({ type: 'poker', records: { game: { group: 'poker' } } })
  expect(new Vgame({ id: `game_${game.item}` })).toBe(game.vgame)
  expect(Vgame.set(game.item, 'board')).toBe(game.vgame)
  expect([Vgame.set('1', 'football'), built.mock.calls.length]).toEqual([undefined, 1])
})

test('an item whose kind cannot be built is let go, and can be asked for again', async () => {
  const ready = () => Promise.reject(new Error('Import failed mods/chipoker'))
  defineModules({ 'mods/chipoker': async () => ({ ready }) } as unknown as ModuleTable)
  const vgame = new Vgame({ id: '5', type: 'chio', nosubscription: true })
  expect([await vgame.whenReady, Vgame.find('5')]).toEqual([undefined, undefined])
})

test("a director's result that was cancelled or corrected while it was being checked is not stored", async () => {
  const table = await makeTable({ uid: '5', records: PLAYING })
  const { areas } = table.game
  new Director(table.game).start()
  env.APIURL = '/api'
  const checks: ((reply: Response) => void)[] = []
  const asked = vi.spyOn(globalThis, 'fetch').mockImplementation(() => new Promise(answer => checks.push(answer)))
  onTestFinished(() => asked.mockRestore())
  const enter = (adj: string) => {
    areas.adjustPanel.querySelector('input')!.value = adj
    areas.find('.doadjust').click()
  }
  areas.find('.tdpanel > .adjust').click()
  enter('4S+1')
  areas.find('.adjustpanel > .cancel').click()
  areas.find('.tdpanel > .adjust').click()
  for (const adj of ['4S=', '4S=', '4S-1']) enter(adj)
  await expect.poll(() => checks.length).toBe(3)
  for (const answer of checks) answer(Response.json({ ok: true }))
  const results = () => table.sent.filter(line => line.includes('type=adjust')).map(decodeURIComponent)
  await expect.poll(results).toEqual([expect.stringContaining('"4S-1"')])
})

test('a private item opens only with the leave of the service', async () => {
  const table = await makeTable({ uid: '11' })
  table.reply = { ok: true }
  expect(await Vgame.set('game_gb12', 'game')?.whenReady.then(() => table.settle())).toBeUndefined()
  expect([table.sent, Vgame.find('gb12')]).toEqual([['type=askcome item=game_gb12'], undefined])
})

function endPlays(): void {
  wsGate.setLocal('_me', { plays: {} })
  for (const vgame of Vgame.all()) vgame.release()
}

test('tables come and go with the list of my games; one whose end is told stays, and its next round calls', async () => {
  const finished = await makeTable({ records: { state: 'finished' } })
  const lost = await makeTable({ records: { state: 'play' } })
  const ending = await makeTable({ records: { state: 'play' } })
  await import('./open')
  tabStored.remove('view')
  const mine = (...tables: (typeof finished)[]) => Object.fromEntries(tables.map(({ game }) => [game.vgame.item, {}]))
  const tell = (plays: object) => wsGate.setLocal('_me', { plays })
  onTestFinished(endPlays)
  tell({ ...mine(finished, lost, ending), game_71: { game: 'x.Y' }, game_72: { game: 'x.Y', withrobots: true } })
  await expect.poll(() => Vgame.findGame('71')?.isActive).toBe(true)

  tell({})
  await ending.feed({ state: 'finished' })
  for (const { clock } of [lost, ending]) await clock.advance(3000)
  expect([finished, lost, ending].map(({ game }) => game.DONE)).toEqual([false, true, false])

  await finished.feed({ state: 'play' })
  tell(mine(finished))
  await expect.poll(() => finished.game.isActive).toBe(true)
})

test.each([
  ['a guest', '-5', { type: 'uuid' }, '*,12:Bob', 'stays', false],
  ['a guest', '-5', { type: 'uuid' }, '*,12:Bob', 'looks elsewhere', false],
  ['a guest', '-5', { type: 'uuid' }, '11:Ann,12:Bob', 'stays', false],
  ['a guest', '-5', { type: 'uuid' }, '311:{Robot}::r,323:{Robot}::r', 'stays', true],
  ['a guest', '-5', { type: 'uuid' }, '311:{Robot}::r,323:{Robot}::r', 'sees its end', true],
  ['somebody else', '18', {}, '*,12:Bob', 'stays', true],
])('the table in front, where %s (%s, %j) has played, now %s, closes for who signs in and %s: %j', async (...given) => {
  const [, uid, raw, players, then, closes] = given
  const { game, clock, feed } = await makeTable({ records: { ...PLAYING, players } })
  await import('./open')
  const { uid: me } = session
  onTestFinished(() => {
    login({ uid: me })
    endPlays()
  })
  login({ uid, provider: 'socket', raw })
  wsGate.setLocal('_me', { plays: { [game.vgame.item]: {} } })
  await expect.poll(() => game.isActive).toBe(true)
  login({ uid: '17', provider: 'socket' })
  wsGate.setLocal('_me', { plays: {} })
  if (then === 'looks elsewhere') Bus.fire('swipeto', construct('.room'))
  if (then === 'sees its end') await feed({ state: 'finished' })
  await clock.advance(3000)
  expect(game.DONE).toBe(closes)
})

test('a press that was meant for the page before does nothing at a game that has come by itself', async () => {
  const { game } = await makeTable({ records: { state: 'play' } })
  await makeTable()
  await import('./open')
  onTestFinished(endPlays)
  const pressed = vi.fn()
  game.scope.listen(game.holder, 'click', pressed)
  const press = () => game.holder.dispatchEvent(new MouseEvent('click', { bubbles: true, detail: 1 }))
  const come = new Promise<void>(resolve => {
    addEventListener('swipechange', () => queueMicrotask(() => resolve(void press())), { once: true })
  })
  wsGate.setLocal('_me', { plays: { [game.vgame.item]: {} } })
  await come
  expect([game.isActive, pressed.mock.calls.length]).toEqual([true, 0])
})

test('after a reload the table that was in front comes back, of all my games', async () => {
  await import('./open')
  tabStored.set('view', 'game_73')
  wsGate.setLocal('_me', { plays: { game_73: {}, game_74: {} } })
  onTestFinished(endPlays)
  await Vgame.find('74')?.whenReady
  await expect.poll(() => Vgame.findGame('73')?.isActive).toBe(true)
})

test.each([
  ['a player asks once more after a pause', true, 2],
  ['a watcher is sent away', false, 1],
])('a topic is denied: %s', async (_, isPlaying, asked) => {
  const clock = new ManualClock()
  const held = new Set<object>()
  const subscribe = vi.spyOn(wsGate, 'subscribe').mockImplementation(() => {
    const subscription = { release: () => void held.delete(subscription) } as Subscription
    held.add(subscription)
    return subscription
  })
  const spies = [subscribe, vi.spyOn(session, 'isPlaying').mockReturnValue(isPlaying)] as const
  const vgame = new Vgame({ id: '75', clock })
  onTestFinished(() => {
    vgame.release()
    for (const spy of spies) spy.mockRestore()
  })
  const handlers = () => spies[0].mock.calls.flatMap(([topic, handler]) => (topic === 'game_75' ? [handler] : []))
  ;(handlers()[0] as RecordHandler)('DENIED', 'DONE', { type: 'done', minor: 'DONE', value: 'DENIED' })
  await clock.advance(3000)
  expect([handlers().length, held.size, vgame.DONE]).toEqual([asked, isPlaying ? 1 : 0, !isPlaying])
})

test('the title counts deals only while they are played, and is text', async () => {
  const { game, feed } = await makeTable({ records: { state: 'notstarted', game: { title: '<b>Club</b> (3/8)' } } })
  expect(game.areas.tableName.textContent).toBe('<b>Club</b>')
  await feed({ state: 'play', game: 'unreadable' })
  expect(game.areas.tableName.textContent).toBe('<b>Club</b> · {Dealno,3%2F8}')
  await feed({ game: {} })
  expect(game.areas.tableName.textContent).toBe('')
})

test('command lines', async () => {
  const { game, sent } = await makeTable({ uid: '11', records: { players: '*,12' } })
  await game.commands.send('sitout', { plno: 2, why: 'a`b' })
  await game.commands.send('start')
  await game.sitting.sitRequest(0)
  game.externalAction('send dialog c sa')
  expect(sent.map(line => line.replace(` item=${game.item}`, ''))).toEqual([
    'type=sitout data="%20plno%3D%602%60%20why%3D%60ab%60"',
    'type=start',
    'type=sit data="0"',
    'type=dialog data="c%20sa"',
  ])
  game.vgame.release()
  expect([await game.commands.send('start'), sent.length]).toEqual([{ ok: false, errcode: 'gamenotfound' }, 4])
})

test('a solo table keeps its commands, and offers its own undo', async () => {
  const solo = { move: vi.fn(), myplace: 2, getUndo: { action: 'again', caption: 'Again' } }
  const { game, sent } = await makeTable({ solo, records: { ...PLAYING, undo: '*' } })
  await game.commands.send('move', 'sa')
  game.areas.buttons.oneaction.click()
  expect([solo.move.mock.calls.flat(), sent]).toEqual([['move', 'sa', 'again', undefined], []])
  expect(isVisible(game.areas.buttons.undo)).toBe(false)
})

test('my turn calls me once, in whatever order the records come; a refused move leaves it mine', async () => {
  const called = hear('wantsaction')
  const table = await makeTable({ uid: '13', records: { waiting: '02', arrows: '2', ...PLAYING } })
  const { game, feed } = table
  await feed({ waiting: '02' })
  expect(called).toHaveBeenCalledTimes(1)
  table.reply = { ok: false }
  const move = game.commands.send('move', 'sa')
  const mine = () => [game.waitAction, isVisible(game.seats.players[2]!.elarrow)]
  expect(mine()).toEqual([false, false])
  await move
  expect(mine()).toEqual([true, true])
  await feed({ waiting: '0', arrows: '0' })
  expect(mine()).toEqual([false, false])
})

test('the banner names whom it waits for, and goes by its own time only', async () => {
  const { game, feed, clock } = await makeTable({ uid: '11', records: PLAYING })
  const shown = () => isVisible(game.areas.elbigstate) && game.areas.elbigstate.textContent
  await feed({ bigstate: { type: 'waiting', places: '0', text: 'thinking' } })
  expect(shown()).toBe(false)
  await feed({ bigstate: { places: [1, 2], text: '<i>thinking</i>', period: 5000 } })
  expect(shown()).toBe('Bob; Cid: <i>thinking</i>')
  await feed({ bigstate: 'Pause' })
  await clock.advance(6000)
  expect(shown()).toBe('Pause')
  await feed({ bigstate: { text: 'Soon', hidetime: clock.now() + 100 } })
  await clock.advance(100)
  expect(shown()).toBe(false)
})

test('undo by seat; giving up is told only when the service takes it', async () => {
  const table = await makeTable({ uid: '13', records: { undo: '5', giveup: ',,koks', ...PLAYING } })
  const { game } = table
  expect([isVisible(game.areas.buttons.undo), isVisible(game.areas.giveupButton)]).toEqual([true, true])
  await table.feed({ undo: '3' })
  expect(isVisible(game.areas.buttons.undo)).toBe(false)
  for (const ok of [false, true]) {
    table.reply = { ok }
    await game.undo.doGiveup('{Resign}')
    await table.settle()
    expect(game.get('gaveup') !== undefined).toBe(ok)
  }
})

test('a press that was meant for a button which a record has taken off does not count for the one in its place', async () => {
  const scope = new Scope()
  onTestFinished(() => scope.end())
  watchPresses(scope)
  // Nobody presses what is out of sight.
  await page.viewport(1000, 700)
  const table = await makeTable({ uid: '11', records: { ...PLAYING, undo: 1 } })
  const { undo, say } = table.game.areas.buttons
  // Nobody has meant a button that was not shown yet, or only for a moment.
  await sleep(100)
  const { left, top } = undo.getBoundingClientRect()
  const press = () =>
    say.dispatchEvent(new PointerEvent('click', { bubbles: true, detail: 1, clientX: left + 5, clientY: top + 5 }))
  wsGate.setLocal(table.game.vgame.item, { undo: '', needsay: 'TYP,,' })
  press()
  expect(commandsOf(table)).toEqual([])
  await expect.poll(() => press() && commandsOf(table)).toEqual(['say'])
})

test('what is pressed twice in one position is one wish to take back, and none once something was played', async () => {
  const { game, feed } = await makeTable({ uid: '11', records: { ...PLAYING, bids: ',,' } })
  const press = async () => {
    await game.undo.takeBack()
    return vi.mocked(wsGate.sendPlay).mock.lastCall![1]!.within!
  }
  const [first, again] = [await press(), await press()]
  expect([again === first, first.ended]).toEqual([true, false])
  await feed({ bids: 'pass,,' })
  const later = await press()
  expect([first.ended, later.ended]).toEqual([true, false])
  await feed({ state: 'finished' })
  expect(later.ended).toBe(true)
})

test('the question about an undo ends with the game', async () => {
  const { game, feed, sent } = await makeTable({ uid: '11', records: { undo: '*', ...PLAYING } })
  const isAsked = () => document.querySelector('#confirmwindow[open]') !== null
  game.areas.buttons.undo.click()
  await expect.poll(isAsked).toBe(true)
  await feed({ state: 'finished' })
  await expect.poll(isAsked).toBe(false)
  expect(sent.filter(line => line.includes('type=undo'))).toEqual([])
})

test('a re-entry costs what is agreed to, and ends with its game', async () => {
  const table = await makeTable({ uid: '11', records: { ...PLAYING, game: { ...GAME, tour: { id: '77' } } } })
  wsGate.setLocal('event_77', { full: { title: 'Cup', reentry: { price: 200 } }, phase: 'play' })
  const question = () => document.querySelector('#confirmwindow[open]')?.textContent
  table.game.commands.doReentry()
  await expect.poll(question).toContain('200')
  table.game.moments.end('game')
  await expect.poll(question).toBe(undefined)
  expect(commandsOf(table)).toEqual([])
})

test('whoever is asked whether they give up never pays more than the question said', async () => {
  const { game, feed, sent } = await makeTable({ uid: '11', records: { giveup: '1', ...PLAYING } })
  const isAsked = () => document.querySelector('#confirmwindow[open]') !== null
  game.areas.giveupButton.click()
  await expect.poll(isAsked).toBe(true)
  await feed({ giveup: 'mars' })
  await expect.poll(isAsked).toBe(false)
  expect(sent.filter(line => line.includes('resign'))).toEqual([])
})

test('a table that tells nothing of itself says so, until it does', async () => {
  const { game, clock, feed } = await makeTable()
  game.setModule('cards', {})
  const notice = game.areas.find('.tableloading')
  await clock.advance(10_000)
  expect([notice.checkVisibility(), notice.textContent]).toEqual([true, '{Noanswertryagain}'])
  await feed(PLAYING)
  expect(notice.checkVisibility()).toBe(false)
})

test('an extension is built once, and gets the values that came while it loaded in their order', async () => {
  const heard: string[] = []
  class Auction {
    constructor(
      _: unknown,
      private readonly options: { type: string },
    ) {
      heard.push(`new ${options.type}`)
    }
    parse(value: string) {
      heard.push(`${this.options.type} ${value}`)
    }
  }
  defineModules({ 'mods/auction': async () => ({ default: Auction }) } as unknown as ModuleTable)
  const { game, feed } = await makeTable()
  game.vgame.route('auction s1')
  await feed({ auction: 's1,pass', game: { chainid: 'Belot4-open' } })
  expect(heard).toEqual(['new little', 'little s1', 'little s1,pass'])
})

test('the contract shows in the status bar, and in the corner of what the kind builds later', async () => {
  const { game, feed } = await makeTable({ uid: '11', records: { contract: '2s4*', trump: 's', ...PLAYING } })
  const panel = construct('', game.areas.playZone)
  game.setTopPanel(panel)
  expect(panel.querySelector('.contract .who')?.textContent).toBe('→')
  expect(isVisible(game.contracts.trumpBadge!)).toBe(false)
  await feed({ game: { ...GAME, type: 'bridge' } })
  expect(game.contracts.contract).toMatchObject({ declarer: 2, bid: 's4*', level: 10, doubled: true, redoubled: false })
  expect([panel.querySelector('.contract'), isVisible(game.areas.contractBlock)]).toEqual([null, true])
})

test('listeners hear of a new size only, and not of one that cannot be', async () => {
  const { game, settle, clock } = await makeTable()
  const listener = vi.fn()
  game.sizing.addResizeListener(listener)
  game.setTopPanel(construct('', game.areas.playZone))
  await expect.poll(() => listener).toHaveBeenCalledTimes(1)
  game.holder.parentElement!.style.height = '150px'
  game.sizing.checkResize()
  await settle()
  await clock.advance(5000)
  expect(listener).toHaveBeenCalledTimes(1)
  game.holder.parentElement!.style.height = '300px'
  await expect.poll(() => listener).toHaveBeenCalledTimes(2)
  expect(game.sizing.tiny).toBe(true)
})

test('a watcher goes without a question, and nothing of the table stays', async () => {
  const room = hear('goroom')
  const table = await makeTable({ uid: '99', records: PLAYING })
  await table.game.leaving.goBack()
  expect([commandsOf(table), room.mock.calls]).toEqual([['come'], [['/durak']]])
  expect([Vgame.all(), table.game.holder.isConnected, table.game.scope.ended]).toEqual([[], false, true])
})

test.each([
  ['says no', {}, ['no'], { ok: true }, [], false],
  ['says no, where the service answers in a word', {}, ['no'], { word: 'ok' }, [], false],
  ['says yes', {}, ['yes'], { ok: true }, ['leave'], true],
  ['is kept by the service', {}, ['yes'], { ok: false, error: 'Not now' }, ['leave'], false],
  ['cancels', { escape: 1 }, ['cancel'], { ok: true }, [], false],
  ['thinks better of ending it', { escape: 1 }, ['escape', 'no'], { ok: true }, [], false],
  ['ends it for all', { escape: 1 }, ['escape', 'yes'], { ok: true }, ['escape'], true],
])('a player who wants to go and %s', async (_, more, answers, reply, commands, goes) => {
  const room = hear('goroom')
  const table = await makeTable({ uid: '11', records: { ...PLAYING, game: { ...GAME, ...more } } })
  table.reply = reply
  const going = table.game.leaving.goBack()
  for (const each of answers) await answer(each)
  await going
  expect([commandsOf(table), room.mock.calls.length > 0]).toEqual([commands, goes])
  if (!goes) expect(table.game.DONE).toBe(false)
})

test('a player goes of their own will once they have said yes', async () => {
  const { game } = await makeTable({ uid: '11', records: PLAYING })
  const going = game.leaving.goBack()
  await expect.poll(() => document.querySelector('dialog[open] [data-closeselect=yes]')).not.toBeNull()
  expect(game.leaving.isWanted).toBe(false)
  await answer('yes')
  await going
  expect(game.leaving.isWanted).toBe(true)
})

test('the table of a player who has left ends when the seat is free', async () => {
  const { game, feed } = await makeTable({ uid: '11', records: { ...PLAYING, state: 'finished' } })
  await game.leaving.goBack()
  expect(game.DONE).toBe(false)
  await feed({ players: '*,12,13' })
  expect(game.DONE).toBe(true)
})

test('whoever has left and come back keeps the table when the seat is freed', async () => {
  const { game, feed } = await makeTable({ uid: '11', records: { ...PLAYING, state: 'finished' } })
  await game.leaving.goBack()
  await makeTable({ uid: '11' })
  game.floatme()
  await feed({ players: '*,12,13' })
  expect(game.DONE).toBe(false)
})

test('a step back after the end of a table does not lead from it once more', async () => {
  const { game } = await makeTable({ uid: '11', records: PLAYING })
  const [back] = core.way
  expect(back).toBeDefined()
  game.vgame.release()
  expect(core.way).not.toContain(back)
})

test.each([
  ['a watcher is told', '99', true],
  ['a player is not', '11', false],
])('what is meant for who sees all hands: %s', async (_, uid, isTold) => {
  const { game, feed } = await makeTable({ uid, records: PLAYING })
  const heard = vi.fn()
  game.addRoute({ hint: heard })
  await feed({ hint: 'sa' }, 'kibi')
  expect(heard.mock.calls.length > 0).toBe(isTold)
})

test('a hidden page is called by a notification, which closes on return', async () => {
  const shown: { title: string; close(): void }[] = []
  class Fake {
    static permission = 'granted'
    close = vi.fn()
    constructor(readonly title: string) {
      shown.push(this)
    }
  }
  vi.stubGlobal('Notification', Fake)
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true)
  onTestFinished(() => void [hidden.mockRestore(), vi.unstubAllGlobals()])
  await makeTable({ uid: '11', records: { ...PLAYING, waiting: '0' } })
  await expect.poll(() => shown.length).toBe(1)
  Bus.fire('onresume')
  expect(shown[0]!.close).toHaveBeenCalled()
})

test.each([
  [{ h0: 'Ann', h2: 'Bob' }, 4, ':Ann,:,:Bob'],
  [{ sn: 'Sam', nn: '17:Ned' }, 2, '17:Ned,:Sam'],
  [{ h0: 'Ann' }, 0, ''],
  [{ h0: 'Ann', plrs: '1,2' }, 0, '1,2'],
])('the players of the link %j', (params, seats, players) => {
  expect(playersOfLink(params, seats)).toBe(players)
})
