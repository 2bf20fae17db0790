/*
 * Checks the seats through a whole table: makeTable builds one from records, feed sends further
 * changes as the service would, and the tests read the resulting elements and state. They cover
 * where seats stand, who is on them, and what plates, marks and arrows show. Time passes only
 * through the fixture's clock, so fading and expiry can be checked step by step.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { construct, isVisible } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import type { Game } from '../game'
import { makeTable } from '../table.fixture'
import { createBoardPlayers } from './board-players'

/**
 * A bridge table with the given number of sides; `type` and `group` stay the same throughout.
 */
const cards = (sides: number) => ({ group: 'cards', type: 'bridge', sides })
/**
 * Covers seats.all, which has four entries here even when three people play.
 */
const positions = ({ seats }: Game) => seats.all.map(({ position }) => position)

// A watcher of four looks from seat 2, so seat 0 is at (0 - 2 + 4) % 4 = 2, the top. Three players
// are still placed around four sides, which is why the unused fourth seat has a position too.
test.each([
  ['a watcher of four', undefined, '1,2,3,4', ['top', 'right', 'bottom', 'left']],
  ['a player of three', '2', '1,2,3', ['right', 'bottom', 'left', 'top']],
  ['somebody whose seat is kept', '2', '1,[2],3,4', ['right', 'bottom', 'left', 'top']],
])('%s sees the seats where they belong', async (_, uid, players, expected) => {
  // The number of sides follows from the seat strings, and a kept seat counts as one.
  const records = { players, game: cards(players.split(',').length) }
  // Without a uid the key is left out altogether, which makes the user a watcher.
  const { game } = await makeTable({ ...(uid && { uid }), records })
  expect(positions(game)).toEqual(expected)
})

test('sitting down turns the table, and tells of it; the first look does not', async () => {
  const { game, feed } = await makeTable({ uid: '7' })
  const placechanged = vi.fn()
  const holder = construct('')
  game.addRoute({ placechanged })
  game.view.requireLayout(1, holder)
  // The first records place the watcher at seat 2, so seat 1 is on the right. That is no change of
  // place, and the route stays silent.
  await feed({ game: cards(4), players: '1,*,3,4' })
  expect([placechanged.mock.calls.length, holder.dataset.position]).toEqual([0, 'right'])
  // Now user 7 has seat 1, which moves to the bottom and is told once.
  await feed({ players: '1,7,3,4' })
  expect([placechanged.mock.calls.length, holder.dataset.position]).toEqual([1, 'bottom'])
  // A seated user cannot turn the table, so the button for it is gone.
  expect([game.holder.getAttribute('sit'), isVisible(game.areas.navi.rotate)]).toEqual(['1', false])
})

test('whoever is given a seat keeps the window they write in: the rest would go to the table', async () => {
  const { feed } = await makeTable({ uid: '7', records: { game: cards(4), players: '1,*,3,4' } })
  const window = makeBigWindow({})
  // Removed even when the test fails, so that the window does not stay in the page for the next
  // one.
  onTestFinished(() => window.remove())
  await window.show()
  await feed({ players: '1,7,3,4' })
  expect(window.open).toBe(true)
})

test('seat strings of every kind', async () => {
  // In order: free, no seat, guest, anonymous robot, kept with an invitation, and a person whose
  // name contains a tag and a phrase in braces.
  const players = '*,-,:  anna MARIA,?3:a:b:r:UA:1500,[7]?,21:<img src=x> {Home}'
  const { game } = await makeTable({ uid: '7', records: { game: { group: 'board' }, players } })
  const [free, none, guest, anonymous, kept, person] = game.seats.players
  expect([free!.sitavail, isVisible(none!.elavatar), guest!.elnick.textContent]).toEqual([true, false, 'Anna'])
  // The robot's rating of 1500 is written on the seat, yet its value for colours is 0.
  expect([anonymous!.isRobot, anonymous!.hiddenIdentity, anonymous!.ratingValue]).toEqual([true, true, 0])
  expect([anonymous!.elrating.textContent, isVisible(anonymous!.elnick)]).toEqual(['1500', true])
  // A kept seat is not yet the user's place; it is found only when reservations are asked for.
  expect([kept!.reserved, kept!.invited, game.seats.myPlace, game.seats.getMyPlace(true)]).toEqual(['7', true, -1, 4])
  // Who has a seat kept is offered only that one.
  expect([free!.elsitin.textContent, kept!.elsitin.classList.contains('mine')]).toEqual(['', true])
  // Only the first word of the name is used, and it stays text: no element is made from it.
  expect([person!.elnickText.textContent, person!.elnickText.childElementCount]).toEqual(['<img', 0])
})

test('a secret seat holds against the public string until it is free again', async () => {
  const { game, feed } = await makeTable({ uid: '7', records: { game: cards(2), players: '?0:::::,?1:::::' } })
  // Seat 1 is told its secret id; the other seat stays anonymous.
  await feed({ secretplayer: '7' }, 1)
  // The public string of seat 1 changes, but the user still sits there and is known.
  await feed({ players: '?0:::::,?1:::::1500' })
  expect([game.seats.myPlace, game.seats.players[1]!.hiddenIdentity]).toEqual([1, false])
  // "*" frees the seat, which drops the secret as well.
  await feed({ players: '?0:::::,*' })
  expect(game.seats.myPlace).toBe(-1)
})

test('fewer seats hide the others and empty their hands', async () => {
  const { game, feed } = await makeTable({ uid: '4', records: { players: '1,2,3,4' } })
  const clear = vi.fn()
  game.hands.cardHolder[3] = { id: 3, count: 0, str: '', clear, getDebugStr: () => '', sizeControl() {}, resort() {} }
  // The user was on seat 3, so they lose their place along with it.
  await feed({ players: '1,2' })
  expect([game.holder.matches('.players_2:not(.players_4)'), clear.mock.calls.length]).toEqual([true, 1])
  expect([isVisible(game.seats.players[2]!.elavatar), game.seats.myPlace]).toEqual([false, -1])
})

test('bubbles, states, bids and chat lines are text, and go in time', async () => {
  const { game, feed, clock } = await makeTable({ uid: '1', records: { game: cards(2), players: '1,2' } })
  const [mine, other] = game.seats.players
  // The same "?" hides the text on the user's own seat and is cut off on the other one. "At 12:30"
  // keeps its colon, as "At 12" is no style name.
  await feed({ bubble0: '?Hello', bubble1: '?At 12:30', plrstate1: '!bad:s4', bids: 'h1,', contract: '1s4' })
  expect([isVisible(mine!.elbubble), other!.elbubble.textContent]).toEqual([false, 'At 12:30'])
  expect({ ...other!.elstate.dataset }).toMatchObject({ textstyle: 'bad', suit: 's' })
  expect(other!.elstate.classList.contains('contract')).toBe(true)
  await feed({ bids: '' })
  // The plate is already going but still holds its "1", so that it does not go blank while fading.
  expect([isVisible(mine!.elbid), mine!.elbid.textContent]).toEqual([false, '1'])
  other!.showChat('<img src=x onerror=alert(1)>')
  other!.showChat('again', 5000)
  // Two lines give a single line break; the tag in the first has become text.
  expect([...other!.elmsg.children].map(({ localName }) => localName)).toEqual(['br'])
  // The first line had the default 3000 ms and is gone, the second has 5000 ms and remains. The
  // faded bid has been emptied by now.
  await clock.advance(3000)
  expect([other!.elmsg.textContent, mine!.elbid.textContent]).toEqual(['again', ''])
})

test('the contract stands at its declarer, though the service does not repeat it there', async () => {
  const { game, feed } = await makeTable({ records: { game: cards(2), players: '1,2', contract: '1s4*' } })
  // For each seat the code on its state plate, or false where the plate is hidden.
  const states = () => game.seats.all.map(({ elstate }) => isVisible(elstate) && elstate.dataset.code)
  expect(states()).toEqual([false, 's4'])
  // A state of the seat's own covers the contract; once it is emptied, the contract of the moment
  // returns, here at its new declarer on seat 0.
  await feed({ plrstate1: 'claims' })
  expect(states()).toEqual([false, 'claims'])
  await feed({ plrstate1: '', contract: '0h2' })
  expect(states()).toEqual(['h2', false])
  await feed({ contract: '' })
  expect(states()).toEqual([false, false])
})

test('a bid that comes while the last one fades out stays', async () => {
  const { game, feed, clock } = await makeTable({ records: { game: cards(2), players: '1,2' } })
  // The emptying after the first bid is still pending when the second arrives, and it must not
  // wipe the new text.
  for (const bids of ['h1,', '', 'h2,']) await feed({ bids })
  await clock.advance(1000)
  expect(game.seats.players[0]!.elbid.textContent).toBe('2')
})

test('what belongs to a person at a seat ends with each change of person', async () => {
  const { game, feed } = await makeTable({ records: { players: '1,2' } })
  const [seat] = game.seats.players
  // Twice, because the scope after the first change is a new one and must end just as the first
  // did.
  for (const next of ['3', '4']) {
    const { stay } = seat!
    // The same person with a new neighbour: the stay goes on.
    await feed({ players: `${seat!.uid},5` })
    expect(stay.ended).toBe(false)
    await feed({ players: `${next},5` })
    expect(stay.ended).toBe(true)
  }
})

test('a game’s own way to write bids, loaded late, reaches the plates that stand already', async () => {
  const { game, feed } = await makeTable({ records: { game: cards(2), players: '1,2' } })
  await feed({ bids: '7H,', plrstate1: '8S' })
  // Added after the plates were drawn, so they have to be written again; the empty plate stays
  // empty.
  game.contracts.addWriter(code => ({ html: `own ${code}` }))
  const [first, second] = game.seats.players
  expect([first!.elbid, second!.elstate, second!.elbid].map(plate => plate.textContent)).toEqual([
    'own 7H',
    'own 8S',
    '',
  ])
})

// As text '0' is a score worth showing, while the number 0 and '+0' are not.
test.each([
  ['0', true],
  [0, false],
  ['+0', false],
  ['-3', true],
])('the score %j shows: %s', async (score, shows) => {
  const player = (await makeTable()).game.seats.checkPlayer(0)
  player.setScore(score)
  expect(isVisible(player.elscore)).toBe(shows)
})

test('presence marks, and the way back into the game', async () => {
  // Seat 0 is away by bit 0 of outs, seat 1 by its "a", seat 2 is disconnected, and seat 3 has an
  // "a" that gives way to the robot playing for it.
  const records = { players: '1,2,3,4', presence: ',a,d,a', robotplays: '3', outs: '1' }
  const { game, sent } = await makeTable({ uid: '1', records })
  const marks = game.seats.all.map(
    ({ elavatar }) =>
      elavatar.querySelector(':scope > :is(div, img).visible[class^=play_]:not(.play_nick)')?.classList[0],
  )
  expect(marks).toEqual(['play_presence', 'play_presence', 'play_offline', 'play_robot'])
  // The user sits on seat 0 and is out, so the way back is offered.
  expect(isVisible(game.areas.inButton)).toBe(true)
  game.areas.inButton.click()
  expect(sent).toEqual([`type=iamback item=${game.item}`])
})

test('whoever is disconnected themselves sees nobody marked by what was told before', async () => {
  const { game, feed } = await makeTable({ uid: '1', records: { players: '1,2', presence: ',a' } })
  const isMarked = () => game.seats.players[1]!.elavatar.querySelector('.play_presence.visible') !== null
  expect(isMarked()).toBe(true)
  // The user's own seat now says "d". The other seat's "a" is unchanged, but its mark goes.
  await feed({ presence: 'd,a' })
  expect(isMarked()).toBe(false)
})

test('a watcher of a board looks from the free seat, keeps the view, and may turn it', async () => {
  const { game, feed } = await makeTable({ records: { game: { group: 'board', sides: 2 }, players: '*,2' } })
  createBoardPlayers(game, game.areas.playZone)
  const below = () => game.view.boardPlayers?.findIndex(({ holder }) => holder.dataset.pos === 'bottom')
  // The free seat has moved to 1, yet the watcher keeps looking from seat 0 until they turn the
  // board.
  await feed({ players: '1,*' })
  expect(below()).toBe(0)
  game.externalAction('rotate')
  expect(below()).toBe(1)
})

test('an empty dialog leaves the user’s bid alone, although the box of before a lost connection still shows', async () => {
  const { game, feed } = await makeTable({ uid: '1', records: { game: cards(4), players: '1,2,3,4' } })
  // Makes the bidding box count as visible, although no dialog has opened it.
  vi.spyOn(game.extensions, 'isBidboxVisible', 'get').mockReturnValue(true)
  await feed({ bids: '2,,,' })
  await feed({ dialog: '' }, 0)
  expect(game.seats.getPlayer(0)?.bid).toBe('2')
})

test('the turn arrow makes way for a question, whichever is told first, and returns when nobody asks any more', async () => {
  const { game, feed } = await makeTable({ uid: '1', records: { game: cards(3), players: '1,2,3', state: 'whist' } })
  const hasArrow = () => game.seats.getPlayer(0)!.elarrow.matches('.visible')
  // First the question, then the arrow; further down the arrow is already showing when the
  // question comes.
  await feed({ dialog: 'whistpass' }, 0)
  await feed({ arrows: '0' })
  expect(hasArrow()).toBe(false)
  await feed({ dialog: '' }, 0)
  expect(hasArrow()).toBe(true)
  await feed({ dialog: 'whistpass' }, 0)
  expect(hasArrow()).toBe(false)
})
