/*
 * Drives the opening of tables, the panel of running games and the sign for waiting tables on one
 * real page stack, with only the game and tile modules, the sign-in and the gate's replies faked.
 * Tests fire bus events as the rooms and the server would, give the promises time, then read which
 * page is in front. The stack, the panel and the list of open items live through the whole run, so
 * most tests use game numbers of their own and clear the waiting flags that they set.
 */
import { afterEach, beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { markup } from '../../base/markup'
import { fillSlot } from '../../base/slots'
import type { GameItem, GameItems, OpenGame } from '../../core/game-items'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { construct, hide } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { defineModules } from '../../runtime/modules/loader'
import { front } from '../../runtime/shell/front'
import type { Page } from '../../runtime/shell/page'
import { Sheets } from '../../runtime/shell/sheets'
import { MoveNotifier } from './move-notifier'
import { MyGames, type MyTable } from './my-games'
import { Tables } from './tables'

/** Game items that are tables at once. */
class Item implements GameItem {
  /**
   * Shared by all tests and never emptied: an item made in one test is still found in the next.
   */
  static readonly open: Item[] = []
  readonly game: OpenGame
  readonly whenReady: Promise<OpenGame>

  constructor({ id }: { id: string }) {
    this.game = { holder: construct('.playarea') as Page, isPlayer: false }
    this.game.holder.classGame = this.game
    this.game.holder.dataset.swipeid = id
    this.whenReady = Promise.resolve(this.game)
    Item.open.push(this)
  }
  static find = (id: string) => Item.open.find(({ game }) => game.holder.dataset.swipeid === id)
  static findGame = (id: string) => Item.find(id)?.game
  static all = () => Item.open
  /**
   * Gives back the item already open under this id, so that asking twice never makes a second
   * holder.
   */
  static set = (id: string) => Item.find(id) ?? new Item({ id })
}

const released: string[] = []
class Tile implements MyTable {
  readonly holder = construct('.table')
  readonly id = 'tile'
  module = ''
  /**
   * The item becomes the holder's id, which the test of the user's games reads to see which tiles
   * are shown.
   */
  setItem(item: string): void {
    this.holder.id = item
  }
  release(): void {
    released.push(this.holder.id)
    this.holder.remove()
  }
}

const stack = new Sheets()
const lobby: Page = construct('.mainarea')
const asked = vi.spyOn(wsGate, 'sendCommand')
const signIn = vi.fn()
let games: MyGames

/**
 * Long enough for the faked modules to load and for settled replies to work through their promise
 * chains.
 */
const turn = () => sleep(20)
/**
 * Presses a table as a room does and names the page then in front; the lobby has no swipeid here,
 * hence the word for it.
 */
const click = async (item: string, more: object = {}) => {
  const tile = { gameItem: item, module: 'cards', isbridge: false, freeKibi: false, askCome: true, ...more }
  Bus.fireNamed('userasktable', tile)
  await turn()
  return stack.current?.dataset.swipeid ?? 'lobby'
}

beforeAll(() => {
  defineModules({
    'mods/vgame': async () => ({ Vgame: Item satisfies GameItems, openGame: vi.fn(), routeGame: vi.fn() }),
    'mods/table': async () => ({ Table: Tile }),
  })
  fillSlot('checkAuth', signIn)
  document.body.append(stack.holder)
  stack.addPage(lobby)
  // The callback names tables before it is declared, which works because it runs only on a press,
  // after the setup is done.
  const moves = new MoveNotifier(stack, game => tables.bobUp(game))
  lobby.append(moves.element)
  const tables = new Tables(stack, lobby, moves)
  games = new MyGames(lobby)
})
// Without a uid the next test starts as a guest; tests that need a user set one themselves.
afterEach(() => {
  stack.act(lobby)
  asked.mockReset()
  signIn.mockReset()
  session.uid = undefined
})

test('a table opens when the service allows it, and only once', async () => {
  session.uid = '17'
  asked.mockResolvedValue({ ok: true })
  // An ok reply without allow is not a permission, so the lobby stays in front.
  expect(await click('game_1')).toBe('lobby')
  asked.mockResolvedValue({ ok: true, allow: 1 })
  expect(await click('game_1')).toBe('game_1')
  stack.act(lobby)
  // Forgets the calls but keeps the reply, so the next check counts only what reopening game_1
  // sends: nothing, for the table is still there.
  asked.mockClear()
  expect(await click('game_1')).toBe('game_1')
  expect(asked).not.toHaveBeenCalled()
  stack.act(lobby)
  expect(await click('game_2')).toBe('game_2')
  // The undefined entry is the lobby. The table game_1 is gone because the user was not playing
  // there.
  expect(stack.allPages().map(page => page.dataset.swipeid)).toEqual([undefined, 'game_2'])
})

test('of two tables that were asked for the last one is shown, whichever answer comes first', async () => {
  session.uid = '17'
  const answers: ((reply: Reply) => void)[] = []
  asked.mockImplementation(() => new Promise(resolve => answers.push(resolve)))
  await click('game_30')
  await click('game_31')
  // The second answer belongs to game_31. The one for game_30 comes later and must not even create
  // an item.
  answers[1]!({ ok: true, allow: 1 })
  await turn()
  answers[0]!({ ok: true, allow: 1 })
  await turn()
  expect([stack.current?.dataset.swipeid, Item.find('game_30')]).toEqual(['game_31', undefined])
})

test('whoever has no name may watch bridge where watching is free, and is asked for one elsewhere', async () => {
  expect(await click('game_3', { isbridge: true, freeKibi: true })).toBe('game_3')
  expect([signIn.mock.calls.length, asked.mock.calls.length]).toEqual([0, 0])
  stack.act(lobby)
  // A gate that is not connected does not keep the guest out: game_4 opens although the command
  // failed, after one request to sign in.
  asked.mockResolvedValue({ ok: false, failure: 'gate: not connected' })
  expect(await click('game_4', { isbridge: true })).toBe('game_4')
  expect([signIn.mock.calls.length, asked.mock.calls.length]).toEqual([1, 1])
})

test('the user’s games stand above the rooms until another user signs in', async () => {
  const plays = (value: object) => wsGate.setLocal('_me', { plays: value })
  const shown = () => Array.from(games.element.children, tile => tile.id)
  // The bare key 7 becomes game_7, and game_8 gets no tile because it is played with robots.
  plays({ 7: { module: 'cards', room: '9' }, game_8: { withrobots: true }, game_9: {} })
  await turn()
  expect(shown()).toEqual(['game_7', 'game_9'])
  plays({ game_9: {} })
  await turn()
  expect([shown(), released]).toEqual([['game_9'], ['game_7']])

  // The next user's records come before the word that the former one left.
  plays({ game_10: {} })
  // On loggedout the panel empties itself and then reads this record again; without it the new
  // user's tile would not come back.
  session.dynamic.plays = { game_10: {} }
  Bus.fire('loggedout')
  await turn()
  expect(shown()).toEqual(['game_10'])
  expect(lobby.classList.contains('mygames')).toBe(true)
})

test('the table at which the user plays stays when another one opens', async () => {
  await click('game_20', { askCome: false })
  // Marking the user as a player is what keeps game_20 in the stack; in the first test game_1 had
  // no such mark and gave way.
  Object.assign(Item.findGame('game_20')!, { isPlayer: true })
  await click('game_21', { askCome: false })
  expect(stack.allPages().map(page => page.dataset.swipeid)).toEqual([undefined, 'game_20', 'game_21'])
})

test.each([
  ['done', 'waitAction', 40],
  ['asked no more', 'isAsked', 44],
])('whoever is %s at the table that they chose is taken to the next that waits', async (_, why, id) => {
  // Inside this test the name front means the table in front and hides the imported function.
  const [front, other] = [id, id + 1].map(each => Item.set(`game_${each}`).game)
  // The notifier looks at the front page's gameObject and checks again on afterfromserver, so both
  // are needed for a change to be noticed.
  const tell = (game: OpenGame | undefined, state: object) => {
    Object.assign(game!, state)
    game!.holder.gameObject = game
    Bus.fire('afterfromserver', '')
  }
  stack.act(front!.holder)
  tell(other, { waitAction: true })
  // The notifier must first see the front table waiting: only the step from waiting to not waiting
  // counts as done and leads on, here from 40 to 41.
  tell(front, { [why]: true })
  tell(front, { [why]: false })
  await expect.poll(() => stack.current?.dataset.swipeid).toBe(`game_${id + 1}`)
  // The item stays in the shared list, so a flag left on would count as a waiting table in later
  // tests.
  tell(other, { waitAction: false })
})

test('the sign of a table that waits can be pressed over a form, which makes room for the table', async () => {
  const form = makeBigWindow({ id: 'letter' }, markup`<textarea></textarea>`)
  await form.show()
  form.querySelector('textarea')!.value = 'Dear Ann, '
  const { game } = Item.set('game_42')
  Object.assign(game, { waitAction: true })
  game.holder.gameObject = game
  Bus.fire('wantsaction', game)
  const sign = await vi.waitUntil(() => form.querySelector<HTMLElement>('.movenotifier.visible'))
  const { x, y } = sign.getBoundingClientRect()
  await sleep(300)
  // The topmost element at this point must be the sign itself; being visible would not prove that
  // it can be pressed over a modal window.
  expect(document.elementFromPoint(x + 5, y + 15)).toBe(sign)
  const clear = vi.spyOn(front(), 'clearTable')
  sign.click()
  expect(stack.current).toBe(game.holder)
  expect(clear).toHaveBeenCalledOnce()
  void hide(form)
  await vi.waitUntil(() => !form.open)
  // The page's start hands such events on.
  Bus.fire('bigwindowclose', undefined)
  // With no modal window left, the check moves the sign out of the form.
  expect(form.contains(sign)).toBe(false)
  Object.assign(game, { waitAction: false })
})

test('a turn that comes while a window covers its table is told there, and a press uncovers it', async () => {
  const { game } = Item.set('game_43')
  game.holder.gameObject = game
  stack.act(game.holder)
  const results = makeBigWindow({ id: 'results' }, 'Deal 1')
  await results.show()
  Object.assign(game, { waitAction: true })
  Bus.fire('wantsaction', game)
  // The sign appears only after the items have loaded, hence the wait.
  const sign = await vi.waitUntil(() => results.querySelector<HTMLElement>('.movenotifier.visible'))
  expect(sign.textContent).toMatch(/your ?move/i)
  sign.click()
  await vi.waitUntil(() => !results.open)
  Bus.fire('bigwindowclose', undefined)
  // The game still waits, but its table is now uncovered in front, and the count is of tables
  // elsewhere.
  expect(sign.matches('.visible')).toBe(false)
  Object.assign(game, { waitAction: false })
})
