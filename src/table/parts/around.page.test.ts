/*
 * Runs a whole table from outside: records are fed as the service would send them, buttons are
 * pressed as a user would, and then the page and the sent commands are compared. The `table`
 * helper gives most tests a game in play, and `t.reply` sets what the service answers next.
 * `settle` lets pending answers arrive, and the test's clock is moved by hand where a delay
 * matters. What is drawn later is polled for. Tests that change state shared between tables mostly
 * put it back when they finish.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { leavePlace } from '../../base/place'
import { chatModules } from '../../chat/modules'
import { addressee } from '../../core/addressee'
import { setCatalog } from '../../core/catalog'
import { gamesTable } from '../../core/games-table'
import { goBack } from '../../core/places/back'
import { core } from '../../core/state'
import { session, setUid } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import type { InvitingTable } from '../../people/invitations/table'
import { construct } from '../../runtime/kit/construct'
import { hide, isVisible } from '../../runtime/kit/elements'
import { askConfirm } from '../../runtime/kit/windows'
import { defineModules } from '../../runtime/modules/loader'
import { makeTable, type TestTable } from '../table.fixture'
import LittleInfo from '../windows/little-info'

/**
 * The place in the list is the seat, so the default user, 12, is Bob at seat 1, with Dot across at
 * seat 3.
 */
const FOUR = '11:Ann,12:Bob,13:Cid,14:Dot'

/**
 * `info` is merged into the default game record, while a `game` among the records would replace
 * that record whole, `info` included.
 */
async function table(records: Record<string, unknown> = {}, info: object = {}, uid = '12'): Promise<TestTable> {
  const game = { id: 'DURAK', type: 'durak', title: 'Evening', founder: '12', ...info }
  const t = await makeTable({ uid, records: { game, players: FOUR, state: 'play', ...records } })
  // The move controls are made outside the page and wait for a kind to place them. Here that is
  // done by hand, or `press` would not find the buttons of a dialog.
  t.game.areas.playZone.append(t.game.areas.moveControls)
  // Drops what was sent while the table was set up, so that a test compares only the commands it
  // caused itself.
  t.sent.length = 0
  return t
}

const actions = (panel: HTMLElement) => [...panel.querySelectorAll('button')].map(({ dataset }) => dataset.action)
const press = (t: TestTable, selector: string) => t.game.holder.querySelector<HTMLElement>(selector)!.click()
/**
 * Reduces a sent line to its command and data: `type=dialog item=5 data="pass"` becomes `dialog
 * pass`. Decoding comes last, so a quote that was encoded inside the data is kept.
 */
const commands = (t: TestTable) => t.sent.map(line => decodeURIComponent(line.replace(/^type=| item=\d+|data=|"/g, '')))

test('a dialog is answered once, and comes back when the answer is refused', async () => {
  const t = await table()
  const { dialog } = t.game.areas
  // The second argument is the seat the record is meant for. The user sits at 1, so a dialog for
  // seat 2 has to stay hidden.
  await t.feed({ dialog: 'whistpass' }, 2)
  expect(isVisible(dialog)).toBe(false)
  await t.feed({ dialog: 'whistpass' }, 1)
  expect([actions(dialog), t.game.waitAction]).toEqual([['whist', 'pass'], true])

  t.reply = { ok: false }
  press(t, '[data-action=pass]')
  // Checked before the answer has come: the press alone hides the dialog, which leaves no time for
  // a second one. The refusal then brings it back.
  expect([isVisible(dialog), t.game.waitAction]).toEqual([false, false])
  await t.settle()
  expect([isVisible(dialog), t.game.waitAction]).toEqual([true, true])

  t.reply = { ok: true }
  press(t, '[data-action=whist]')
  await t.settle()
  expect([isVisible(dialog), commands(t)]).toEqual([false, ['dialog pass', 'dialog whist']])
})

test('the turn and a question are told to whoever listens, each once', async () => {
  const t = await table()
  const told: (string | null)[] = []
  // Listens only to live regions, which screen readers speak, and collects the text of each node
  // that is added there.
  const listener = new MutationObserver(changes => {
    for (const { target, addedNodes } of changes)
      if ((target as Element).matches('[aria-live]'))
        told.push(...[...addedNodes].map(({ textContent }) => textContent))
  })
  listener.observe(document, { subtree: true, childList: true })
  onTestFinished(() => listener.disconnect())
  const question = { inquiry: { caption: 'Again?', offerer: 0, buttons: { agree: 'Gladly', refuse: 'Never' } } }
  await t.feed({ waiting: '1', ...question })
  // The same records again have to add nothing. The texts are sorted before they are compared,
  // because the order of the two announcements does not matter here.
  await t.feed({ waiting: '1', ...question })
  await expect.poll(() => told.toSorted()).toEqual(['Ann: Again?, Gladly, Never', '{Yourmove}'])
})

test('over the chat stands whose move it is, while the game lasts', async () => {
  defineModules(chatModules)
  const t = await table({ waiting: '1' })
  const sign = () => t.game.holder.querySelector('.turnsign')?.textContent
  await expect.poll(sign).toBe('{Yourmove}')
  // The question about another game makes `waitAction` true, but the sign stays empty, so it
  // cannot follow that flag alone. `waiting` is not sent again, yet the sign returns with the
  // state of play.
  await t.feed({ state: 'finished', dialog: 'onemore' })
  expect([t.game.waitAction, sign()]).toEqual([true, ''])
  await t.feed({ state: 'play' })
  expect(sign()).toBe('{Yourmove}')
})

// Both questions are open at once and both answers go out as `dialog`, so the reply to `agree`
// must close the inquiry alone and leave `waitAction` true for the other.
test("an answer to another player's question leaves the user's own choice open", async () => {
  const t = await table({ dialog: 'whistpass' })
  const { dialog, inquiry } = t.game.areas
  await t.feed({ inquiry: { caption: 'Again?' } })
  press(t, '[data-action=agree]')
  await t.settle()
  expect([isVisible(dialog), isVisible(inquiry), t.game.waitAction]).toEqual([true, false, true])
  press(t, '[data-action=whist]')
  await t.settle()
  expect([isVisible(dialog), commands(t)]).toEqual([false, ['dialog agree', 'dialog whist']])
})

// Without the players the table cannot know that seat 1 is the user's, so the dialog has to be
// kept until they come.
test('a private dialog that comes before the seats is shown when they come', async () => {
  const t = await makeTable({ uid: '12' })
  await t.feed({ dialog: 'take,leave' }, 1)
  await t.feed({ players: FOUR })
  expect([isVisible(t.game.areas.dialog), actions(t.game.areas.dialog)]).toEqual([true, ['take', 'leave']])
})

// The user looks from seat 1, so seat 3 is across and the arrow points up. Seen from seat 2, seat
// 3 is the next one around, which is drawn on the left. The inquiry is not sent again: the turn of
// the table has to redraw its caption.
test('the arrow of who asks turns with the table', async () => {
  const t = await table({}, { sides: 4 })
  const caption = () => t.game.areas.inquiry.querySelector('.caption')!.textContent
  await t.feed({ inquiry: { caption: 'Again?', offerer: 3 } })
  await expect.poll(caption).toBe('↑ Again?')
  t.game.view.setpov(2)
  await expect.poll(caption).toBe('← Again?')
})

test("an inquiry's caption and the brief's texts stay text", async () => {
  // Read as markup, this text would leave an element with `data-serveraction`, which the end of
  // the test looks for. The inquiry shows it exactly twice, once as the caption and once on its
  // single button.
  const hostile = '<img src=x data-serveraction=leave>'
  const t = await table({
    state: 'finished',
    conventions: hostile,
    inquiry: { caption: hostile, buttons: { go: hostile } },
  })
  await t.feed({ lastgame: { winner: 0, text: hostile, reason: hostile } })
  await expect.poll(() => t.game.areas.postGameBrief.textContent).toContain(hostile)
  expect(t.game.areas.inquiry.textContent).toBe(hostile + hostile)
  expect(t.game.holder.querySelector('[data-serveraction]')).toBeNull()
})

// The slider is not moved, so its default of 30 goes out, and as a `move` instead of the `dialog`
// that other answers use.
test('the cut goes out as a move with the place of the slider', async () => {
  const t = await table({ dialog: { code: 'makecut', data: { max: 36, default: 30 } } })
  press(t, '.cut button')
  expect(commands(t)).toEqual(['move cut 30'])
})

// Equal scores at seats 0 and 2 and at 1 and 3 are read as pairs. The user at seat 1 gets 3 : 5,
// and the players' own places stay empty. The field score of that side, 43.96, is rounded to 44%
// and goes before the title score. With 6,3,2,1 there are no pairs, so the badge empties and seat
// 2 shows its own 2.
test('pairs have their score on the badge, own side first; a field score goes before it', async () => {
  const t = await table()
  const { scoreBadge } = t.game.areas
  t.game.setModule('cards', {})
  await t.feed({ score: '5,3,5,3' })
  expect([scoreBadge.textContent, t.game.seats.players[0]?.elscore.textContent]).toEqual(['3 : 5', ''])
  await t.feed({ fieldscore: { scoring: 'MP', ns: 56.04, ew: 43.96 }, titlescore: 'x', score: '6,3,6,3' })
  expect(scoreBadge.querySelector('.scorevalue')?.textContent).toBe('44%')
  await t.feed({ fieldscore: '', score: '6,3,2,1' })
  expect([scoreBadge.textContent, t.game.seats.players[2]?.elscore.textContent]).toEqual(['', '2'])
})

// These scores look just like those of two pairs, so the look is not enough: the catalog of games
// is loaded to tell that this one is played alone. It is shared between tests and therefore reset
// afterwards.
test('where everybody plays alone, equal scores make no pairs', async () => {
  setCatalog(gamesTable)
  onTestFinished(() => setCatalog())
  const t = await table({}, { id: 'KING', type: 'king' })
  t.game.setModule('cards', {})
  await t.feed({ score: '-8,4,-8,4' })
  const { areas, seats } = t.game
  expect([areas.scoreBadge.textContent, ...seats.all.map(({ elscore }) => elscore.textContent)]).toEqual([
    '',
    '-8',
    '4',
    '-8',
    '4',
  ])
})

test('a title score stays through a change of players, until the next score', async () => {
  const t = await table({ score: '5,3,5,3' })
  const { scoreBadge } = t.game.areas
  await t.feed({ titlescore: '+12' })
  // Another name at seat 3 makes this a real change of players, which redraws the scores without a
  // new one having come.
  await t.feed({ players: FOUR.replace('Dot', 'Eve') })
  expect(scoreBadge.textContent).toContain('+12')
  await t.feed({ score: '6,3,6,3' })
  expect(scoreBadge.textContent).not.toContain('+12')
})

// User 99 has no seat and watches from seat 0, whose side has 340. An empty title takes the title
// away and the score returns. After one turn of the table the other pair is below, so 56% gives
// way to 44%.
test('the badge has the score again without a title, and the field score of the side below when a watcher turns the table', async () => {
  const t = await table({ score: '340,120,340,120' }, { id: 'BRIDGE', type: 'bridge', sides: 4 }, '99')
  const shown = () => t.game.areas.scoreBadge.querySelector('.scorevalue')?.textContent
  for (const [titlescore, text] of Object.entries({ 'Game 2': 'Game 2', '': '340' })) {
    await t.feed({ titlescore })
    expect(shown()).toBe(text)
  }
  await t.feed({ fieldscore: { scoring: 'MP', ns: 56, ew: 44 } })
  expect(shown()).toBe('56%')
  t.game.view.rotate()
  await expect.poll(shown).toBe('44%')
})

// The score comes while the game is still the helper's, where equal numbers count as pairs; the
// game record that follows changes the kind. The pair score then has to go, while a title or field
// score stays: -4 is that of seat 1's side. At bridge the badge keeps the own side's 3 alone.
test.each([
  ['PREF', 'pref', {}, ''],
  ['PREF', 'pref', { titlescore: '+12' }, '+12'],
  ['PREF', 'pref', { fieldscore: { ns: 4, ew: -4 } }, '-4'],
  ['BRIDGE', 'bridge', {}, '3'],
])('a score that is told before the game leaves no pairs at %s', async (id, type, own, text) => {
  const t = await table()
  const { scores, areas, seats } = t.game
  t.game.setModule('cards', {})
  await t.feed({ ...own, score: '5,3,5,3' })
  await t.feed({ game: { id, type } })
  const shown = areas.scoreBadge.querySelector('.scorevalue')?.textContent ?? ''
  expect([shown, scores.pairScoreOn, seats.players[0]?.elscore.textContent]).toEqual([text, false, ''])
})

// Ratings are listed by seat, so 1510 belongs to Bob at seat 1. The other players come before him,
// starting with Dot across the table.
test('the info box lists the players with their ratings', async () => {
  const t = await table({ conventions: 'Up to 21', ratings: ['', '3:1510', '', ''] }, { sides: 4 })
  const { holder } = new LittleInfo(t.game)
  await t.settle()
  expect(holder.textContent).toMatch(/Up to 21.*Dot.*Cid.*Ann.*1510/s)
})

test("a deal's result shows for a while, but not that of a deal from before the table was opened", async () => {
  const t = await table({ titlescore: '7' })
  const { scores, areas } = t.game
  const shown = (text: string) =>
    expect.poll(() => areas.scoreBadge.querySelector('.scorevalue')?.textContent).toBe(text)
  construct('.corner_box', areas.playZone).append(areas.scoreBadge)
  // The first deal told is taken as one from before the table was opened: it is remembered and not
  // shown, and telling it again later changes nothing.
  scores.showLastDeal(1, 'old')
  await t.clock.advance(5000)
  scores.showLastDeal(1, 'old')
  await shown('7')
  // A new deal shows its result first, its change within the next four seconds, and the title
  // score of 7 again after five more.
  scores.showLastDeal(2, 'all', { res: 'result', delta: 'change' })
  await shown('result')
  await t.clock.advance(4000)
  await shown('change')
  await t.clock.advance(5000)
  await shown('7')
})

// The request for `pool` comes before any panel is there, so the auction, installed first, stays
// shut and the pool opens on arrival. The third value is the box around them, which is seen only
// while one of them is open.
test('one little panel is open at a time, and one that was asked for opens when it comes', async () => {
  const t = await table({ infoshow: 'pool' })
  const [auction, pool] = ['auction', 'pool'].map(name => {
    const little = { holder: construct('.sample'), icon: construct('button') }
    t.game.panels.installLittle(name, little)
    return little
  })
  const open = () => [auction!.holder, pool!.holder, t.game.areas.littleBox].map(isVisible)
  expect(open()).toEqual([false, true, true])
  auction!.icon.click()
  expect(open()).toEqual([true, false, true])
  auction!.icon.click()
  expect(open()).toEqual([false, false, false])

  // A phone's step back closes what lies over the table, and asks nobody whether to leave.
  auction!.icon.click()
  // The first step back reports that it was handled and sends nothing. The second finds no panel
  // left to close, so it goes on to the table itself and sends `check`.
  expect([goBack(), open(), commands(t)]).toEqual([true, [false, false, false], []])
  goBack()
  expect(commands(t)).toEqual(['check'])
})

test('a wide bar that stands before its panels opens the auction, not what only tells about the table', async () => {
  const { panels } = (await table()).game
  // Any panel will do, but none exists yet, so the wish has to be kept. The seats come first and
  // are passed over for their `noauto`, the auction fulfils the wish, and the pool comes too late
  // to open.
  panels.showLittle('any')
  for (const name of ['seats', 'auction', 'pool']) {
    panels.installLittle(name, { holder: construct('.sample'), icon: undefined, noauto: name === 'seats' })
  }
  const open = ['seats', 'auction', 'pool'].filter(name => isVisible(panels.getLittle(name)!.holder))
  expect(open).toEqual(['auction'])
})

// `[11]?` is a seat kept for user 11, who is signed in here, so the table asks them to join. When
// the players then list 11 in that seat without a press here, `within` has to end, for that is
// what takes the invitation back.
test('whoever takes the seat that was kept for them at another device is no longer asked here', async () => {
  const inviteGame = vi.fn<(table: InvitingTable) => void>()
  defineModules({ 'mods/inv': async () => ({ inviteGame }) as never })
  const t = await table({ state: 'notstarted', players: '12:Bob,*,[11]?,*' }, {}, '11')
  await vi.waitUntil(() => inviteGame.mock.calls.length === 1)
  const { within } = inviteGame.mock.lastCall![0]
  expect(within.ended).toBe(false)
  await t.feed({ players: '12:Bob,*,11:Ann,*' })
  expect(within.ended).toBe(true)
})

test('before a game the founder invites and the operator starts, unless a seat is kept', async () => {
  const t = await table({ state: 'notstarted', players: '*,12:Bob,*,*' })
  // Names the buttons that can be pressed now, each by its first class.
  const offered = () =>
    [...t.game.areas.gameBrief.querySelectorAll('button.visible:enabled')].map(({ classList }) => classList[0])
  expect([isVisible(t.game.areas.gameBrief), offered()]).toEqual([true, ['invite']])
  await t.feed({ game: { title: 'Evening', operator: '12' }, players: FOUR })
  expect(offered()).toEqual(['startgame'])
  // A kept seat is neither free nor taken: there is nobody to invite to it, and the game cannot
  // start without its player.
  await t.feed({ players: '[11],12:Bob,13:Cid,14:Dot' })
  expect(offered()).toEqual([])
  await t.feed({ state: 'play' })
  expect(isVisible(t.game.areas.gameBrief)).toBe(false)
})

test('after a game the user thanks, then plays again; closing the brief gives the question back', async () => {
  const t = await table({ state: 'finished', needsay: ',TFG', dialog: 'onemore' })
  const { postGameBrief: brief, dialog } = t.game.areas
  // The ratings are the old and the new one: 11 stays at 1500, and 12 rises by 8 to 1508 and gets
  // the arrow. The higher score, that of 12, is listed first.
  const results = [11, 12].map(uin => ({ uin, score: uin, ratings: [1500, 1500 + (uin - 11) * 8] }))
  await t.feed({ lastgame: { winner: 3, match: { score: [3, 5] }, results } })
  await expect.poll(() => isVisible(brief)).toBe(true)
  // The service gives the score as 3 to 5 by sides; the user's side comes first here. Winner 3
  // sits across from the user at seat 1, so the game counts as won.
  expect(brief.querySelector('.totalscore.won')?.textContent).toBe('5:3')
  expect([...brief.querySelectorAll('.rating')].map(cell => cell.textContent)).toEqual(['1508↑', '1500'])
  // The sheet offers one thing at a time: thanks first, then another game. The dialog stays hidden
  // meanwhile, because the sheet asks the same question.
  const shown = () => [brief.querySelector('.say')!, brief.querySelector('.playmore')!, dialog].map(isVisible)
  expect(shown()).toEqual([true, false, false])
  press(t, '.postgamebrief .say')
  await t.settle()
  expect([shown(), commands(t)]).toEqual([[false, true, false], ['say TFG']])
  press(t, '.postgamebrief .close')
  // Another record after the sheet was closed must not open it again; only the end of the next
  // game does that.
  await t.feed({ players: FOUR })
  expect([isVisible(brief), isVisible(dialog)]).toEqual([false, true])
  // The next game ends just like this one.
  await t.feed({ state: 'play' })
  await t.feed({ state: 'finished' })
  expect(isVisible(brief)).toBe(true)
})

// The state text gives the reason as long as there is no `lastgame`, and the record's own reason
// replaces it. After the next game the sheet first waits for a new record, since the old one
// belongs to the game before. Three seconds later it opens even though none has come.
test('the words that end a game stand on its sheet, until that has a record of its own', async () => {
  const t = await table({ state: 'finished', bigstate: { type: 'endofgame', text: 'won on time', winner: 0 } })
  const { postGameBrief: brief } = t.game.areas
  await expect.poll(() => isVisible(brief) && brief.querySelector('.reason')?.textContent).toBe('won on time')
  await t.feed({ lastgame: { winner: 0, reason: 'resigned' }, bigstate: '' })
  await expect.poll(() => brief.querySelector('.reason')?.textContent).toBe('resigned')
  await t.feed({ event: 'newgame' })
  expect(isVisible(brief)).toBe(false)
  // The next game ends in the same way, and its record is not told again; or it is only late.
  await t.feed({ state: 'play' })
  await t.feed({ state: 'finished' })
  expect(isVisible(brief)).toBe(false)
  await t.clock.advance(3000)
  await expect.poll(() => isVisible(brief)).toBe(true)
})

// Winner 1 is a place in the record's own list of players, which is user 12. In the first row 12
// now sits at seat 0 and has still won; in the second, 13 has taken a seat since, did not play and
// is shown the champions.
test.each([
  ['has changed seats since', '12:Bob,11:Ann', '.victory'],
  ['came after the game', '11:Ann,13:Cid', '.champions'],
])('a game is won by those who played it: whoever %s', async (_, players, head) => {
  const t = await table({ state: 'finished', players }, {}, players.startsWith('12') ? '12' : '13')
  await t.feed({ lastgame: { winner: 1, players: ['11', '12'], total: { score: [1, 2] } } })
  const { postGameBrief: brief } = t.game.areas
  await expect.poll(() => brief.querySelector('.totalscore')?.textContent).toBe('2:1')
  expect(brief.querySelector(head)).not.toBeNull()
})

test('who plays again sees whom the table waits for, and the others see who is ready', async () => {
  const t = await table({ state: 'finished', dialog: 'onemore', players: '11:Ann,12:Bob' }, {}, '12')
  const { postGameBrief: brief, elbigstate } = t.game.areas
  // The table waits for seat 1, the user's own, so the sheet names Ann as ready. Once the question
  // is gone she is the one waited for. Her name stands in both texts, which is why the test also
  // checks that they differ.
  await t.feed({ lastgame: { winner: 0 }, bigstate: { type: 'waiting', places: '1' } })
  await expect.poll(() => brief.querySelector('.nextgame')?.textContent).toContain('Ann')
  const ready = brief.querySelector('.nextgame')!.textContent
  // A service that does not tell for whom it waits takes the question off after the answer.
  await t.feed({ dialog: '', bigstate: '' })
  const waits = brief.querySelector('.nextgame')!.textContent
  expect(waits).toContain('Ann')
  expect(waits).not.toBe(ready)
  // With the sheet closed, the same words move to the big state over the table, and the next game
  // takes them away.
  press(t, '.postgamebrief .close')
  expect([isVisible(brief), isVisible(elbigstate), elbigstate.textContent]).toEqual([false, true, waits])
  await t.feed({ state: 'play' })
  expect(isVisible(elbigstate)).toBe(false)
})

// User 99 has no seat. Where watching has no limits, the change of state sends one `kibi` unasked;
// with `premium` a button has to be pressed instead. It goes once watching is granted, and it is
// offered anew after the user has taken a seat and left it.
test('free watching is asked for once, and paid watching offered by a button', async () => {
  const t = await table({}, { kibi: 'nolimits' }, '99')
  t.game.setModule('cards', {})
  await t.feed({ state: 'bidding' })
  expect(commands(t)).toEqual(['kibi'])
  await t.feed({ game: { kibi: 'premium' } })
  expect(t.game.holder.querySelector('.kibiall.premium.visible')).not.toBeNull()
  t.game.kibitz.checkKibiAll(true)
  expect(t.game.holder.querySelector('.kibiall.visible')).toBeNull()
  await t.feed({ players: '99:Eva,12:Bob' })
  await t.feed({ players: '11:Ann,12:Bob' })
  expect(t.game.holder.querySelector('.kibiall.premium.visible')).not.toBeNull()
})

// The user at seat 1 pays the base of 10 times 3, which is 30. A balance of 5 is less, but
// `fiction` marks it as not yet known, so nothing is found short.
test('the rent is that of my seat, and a balance that is only a placeholder is not found short', async () => {
  const before = core.mycrells
  onTestFinished(() => void (core.mycrells = before))
  core.mycrells = { value: 5, fiction: true }
  const t = await table(
    { state: 'notstarted', rent: '0,30,0,0', rentinfo: { base: 10, mult: [1, 3] } },
    { rent: { value: 10 } },
  )
  const { stakes, areas } = t.game
  await t.clock.advance(1)
  expect([stakes.myRent, stakes.rentNotenough]).toEqual([30, false])
  expect(areas.gameBrief.textContent).toContain('30 (10 × 3)')
  core.mycrells = { value: 5 }
  // The question does not come up over another table.
  await makeTable({ uid: '12' })
  wsGate.setLocal('_me', { crells: 5 })
  await t.settle()
  await t.clock.advance(1)
  expect(stakes.rentNotenough).toBe(false)
  t.game.floatme()
  await expect.poll(() => stakes.rentNotenough).toBe(true)
})

// A balance of 30 against a rent of 30 has to pass, so only less than the rent is short. In the
// second row 0 would be short, but nobody is signed in any more who could pay.
test.each([
  ['a balance that is exactly the rent is enough', 30, '12'],
  ['whoever has just signed out is not asked to buy crells', 0, undefined],
])('%s', async (_, value, uid) => {
  const before = core.mycrells
  onTestFinished(() => void (core.mycrells = before))
  core.mycrells = { value }
  const t = await table({ state: 'notstarted', rent: '0,30,0,0' })
  setUid(uid, 'test')
  await t.clock.advance(1)
  expect([t.game.stakes.myRent, t.game.stakes.rentNotenough]).toEqual([30, false])
})

test("the cube is not offered while it is the opponent's", async () => {
  // `4:0` is a cube at 4 held by seat 0. It is the user's turn, so the holder is the only thing
  // that keeps the press from asking.
  const t = await table({ players: '11:Ann,12:Bob', cube: '4:0', move: { plno: 1 } }, { cube: true })
  press(t, '.cube')
  // Questions wait for each other: had the press asked one, it would be the first.
  void askConfirm('Next?')
  const question = await vi.waitUntil(() => document.querySelector<HTMLElement>('dialog[open]'))
  expect(question.querySelector('.questiontext')?.textContent).toBe('Next?')
  await hide(question, 'no')
  await t.feed({ cube: '4:1' })
  press(t, '.cube')
  await expect.poll(() => document.querySelector('dialog[open]')).not.toBeNull()
  await hide(document.querySelector('dialog[open]')!, 'yes')
  await expect.poll(() => commands(t)).toEqual(['cube'])
})

// A watcher may read the other table during the bidding. Once user 12, who plays at this one,
// signs in, the same record has to be hidden, and it shows again when the deal is finished. Before
// the next deal the strip stays with the team score but without the other table.
test('whoever has yet to play the deals of a team match reads nothing of the other table', async () => {
  const teams = [{ title: 'Lions' }, { title: 'Owls' }]
  const other = { team_score: '12,9', team_othertable: { tblno: 2, brief: '4♠ S =' } }
  const t = await table({ ...other, state: 'bidding' }, { teams }, '99')
  const strip = () => t.game.holder.querySelector<HTMLElement>('.teammatch')
  const shown = () => (strip() && isVisible(strip()!) ? strip()!.querySelector('.othertable')?.textContent : undefined)
  await expect.poll(shown).toContain('4♠ S =')
  session.uid = '12'
  Bus.fire('loggedin')
  await t.settle()
  expect(shown()).toBeUndefined()
  await t.feed({ state: 'finished' })
  expect(shown()).toContain('4♠ S =')
  await t.feed({ state: 'notstarted' })
  expect([isVisible(strip()!), shown()]).toEqual([true, undefined])
})

test('the menu of a seat opens only for whoever still waits for it', async () => {
  const t = await table({}, { operator: '99' }, '99')
  const offered = () => document.querySelector<HTMLElement>('[data-gameaction*=sitplayer]')?.dataset.gameaction
  const ask = async (seat: number) => {
    // Holds the answer back: `ask` returns once the click has been sent, and the function it gives
    // delivers the reply whenever the test wants.
    const answer = Promise.withResolvers<Reply>()
    t.reply = answer.promise
    t.game.sitting.sitinClick(seat)
    await expect.poll(() => commands(t).at(-1)).toContain(`placeclick ${seat}`)
    return () => answer.resolve({ ok: true, fastsit: [{ id: '7', name: 'Eve' }] })
  }
  const late = await ask(0)
  // The user has left the place before the answer comes, so it must open no menu.
  leavePlace()
  late()
  await t.settle()
  expect(offered()).toBeUndefined()
  // The answers arrive in reverse: first the one for seat 2, then the older one for seat 1. The
  // menu has to remain that of the last click, as the 2 in its action shows.
  const answers = [await ask(1), await ask(2)]
  for (const answer of answers.reverse()) answer()
  await t.settle()
  expect(offered()).toBe('send opcmd sitplayer 2 7')
})

// The first request for the secret fails by timeout. The table has to ask again by itself within
// the two seconds, and the second answer brings the button.
test('the operator can start the deal although the first question for it was never answered', async () => {
  const t = await table({ state: 'notstarted' })
  t.reply = { ok: false, failure: 'gate: call timed out' }
  await t.feed({ game: { operator: '12' } })
  await expect.poll(() => commands(t)).toContain('getopsecret')
  t.reply = { ok: true, action: 'dostartdeal' }
  await t.settle()
  await t.clock.advance(2000)
  await expect.poll(() => t.game.holder.querySelector('.operatorcenter button')?.checkVisibility()).toBe(true)
})

test('the teacher reads which deals are played, also when the chosen ones have run out', async () => {
  const { OZVENA } = env
  env.OZVENA = true
  onTestFinished(() => {
    env.OZVENA = OZVENA
  })
  // The user is both operator and teacher, and without a deal set the button tells of random
  // deals. The count in brackets is cut from a title, and a name the teacher chose goes before it.
  // An empty deal set means the chosen deals have run out, so that name must not linger.
  const t = await table({}, { type: 'bridge', operator: '12', teacher: '12' })
  const deals = () => t.game.areas.find('.tdeals').textContent
  await expect.poll(deals).toBe('{Randomboards}')
  await t.feed({ dealset: { title: 'My boards (1/4)' } })
  expect(deals()).toBe('My boards')
  t.game.operating.setDealsChoice({ name: 'What to lead' })
  await t.feed({ dealset: { title: 'My boards (2/4)' } })
  expect(deals()).toBe('What to lead')
  await t.feed({ dealset: '' })
  expect(deals()).toBe('{Randomboards}')
})

test('a press on the bare table ends a private talk only where its chat is seen', async () => {
  const { game } = await makeTable()
  // The addressee is shared by the whole page and not owned by a table, so the choice would carry
  // over into the next test.
  onTestFinished(() => addressee.reset())
  addressee.enter({ recipient: game.item })
  addressee.choose({ recipient: '18', kind: 'private' })
  // The same press is made twice. While the side panel does not show this table's chat, the
  // private talk goes on; once `panelServed` is set, the table becomes the addressee again.
  game.areas.playArea.click()
  expect(addressee.current?.recipient).toBe('18')
  game.areas.panelServed = true
  game.areas.playArea.click()
  expect(addressee.current?.recipient).toBe(game.item)
})
