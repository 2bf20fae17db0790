/*
 * Plays the domino table in a real page: records are fed in as the server would tell them, targets
 * are clicked, and the tests read back the tails, the hands and the moves sent. open() prepares
 * the same position for every test, with an offer already shown. Several tests hold back the reply
 * to a move with a promise, so that other records arrive between the click and its answer. Others
 * drive the layout, the chain or the backs directly.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { fillSlot } from '../../base/slots'
import type { Card } from '../../cards/deck/card'
import { pretendSheet } from '../../cards/deck/table.fixture'
import { cardsModules } from '../../cards/modules'
import type { Reply } from '../../gate/types'
import { animate } from '../../runtime/animation/animate'
import { defineModules } from '../../runtime/modules/loader'
import { makeTable } from '../../table/table.fixture'
import Domino from './domino'
import '../../styles/cards.css'
import '../../styles/domino.css'

/**
 * Bone 35 may go to tail 1 and bone 46 to tail 0. Next to the opening bone 56 they are shown
 * turned, as 53 and 64, so that equal halves meet.
 */
const OFFER = { on: { plno: 0, cards: '35:1,46:0' }, doubles: 0 }

/**
 * In a hand text the dots part the groups by the first half: '...5.6..' has 5 in group 3 and 6 in
 * group 4, which makes 35 and 46. A plain number such as '7' tells how many hidden bones a seat
 * holds. In the tails text a dot parts the tails, so '56.' is one bone in tail 0 and an empty tail
 * 1.
 */
async function open(sides = 2, uid = '101') {
  pretendSheet()
  defineModules(cardsModules)
  const game = { id: 'DOMINO', type: 'domino', group: 'domino', chainid: 'domino-classic', sides, operator: '100' }
  const players = ['101:Me', '102:Bob', '103:Eve'].slice(0, sides).join()
  const table = await makeTable({ uid, records: { game, players, state: 'play' } })
  const domino = new Domino(table.game)
  domino.reveal.revealFirstFrame('notest')
  await table.feed({ '0_cardhand': '...5.6..', '1_cardhand': '7', pack: ',?14', dominotails: '56.', arrows: '0' })
  const shownTargets = async () => {
    domino.layoutStep('test')
    // 300 ms outlast the 250 ms of quiet after which the field shows its chain. The caller polls,
    // so the step is repeated until the targets match.
    await table.clock.advance(300)
    await table.settle()
    return [...domino.panel.querySelectorAll<HTMLElement>('.tailmove.shown')].map(target => target.dataset.bone).sort()
  }
  await table.feed({ move: OFFER })
  await expect.poll(shownTargets).toEqual(['53', '64'])
  // Lines sent without a data attribute are dropped, so the list holds the moves and the requests
  // for the position, in order.
  const moves = () => table.sent.flatMap(line => /data="(.*)"/.exec(decodeURIComponent(line))?.[1] ?? [])
  const hand = () =>
    domino.holders
      .hand(0)!
      .cards.map((card: Card) => card.str)
      .sort()
  return { table, domino, shownTargets, moves, hand }
}

it('leaves no back with the player who went out', async () => {
  const { table, domino } = await open()
  await table.feed({ '1_cardhand': '1' })
  // Six dots are seven empty groups: a hand that is told openly and has nothing in it.
  await table.feed({ '1_cardhand': '......' })
  expect(domino.holders.hand(1)!.count).toBe(0)
})

it('lets another hand show a bone that mine has lost while a drawn one was flying', async () => {
  const { table, domino, hand } = await open()
  // While the hand is held, the text without 35 has to wait, so the first check still finds both
  // bones. Once seat 1 shows 35, that bone must leave my hand despite the hold, or it would be in
  // two hands.
  domino.hands.holdHand(0, 1000)
  await table.feed({ '0_cardhand': '....6..', '1_cardhand': '6' })
  expect(hand()).toEqual(['35', '46'])
  await table.feed({ '1_cardhand': '...5...' })
  expect([hand(), domino.holders.hand(1)!.cards.map(card => card.str)]).toEqual([['46'], ['35']])
})

it('lays my bone at once, knows its echo, and offers the next targets', async () => {
  const { table, domino, shownTargets, moves, hand } = await open()
  domino.tails.target(1).holder.click()
  // No record has been fed since the click, so the bone lies in the chain and has left the hand
  // before any echo.
  expect([moves(), domino.tails.bones, hand()]).toEqual([['35 1'], [['56'], ['53']], ['46']])
  expect([domino.scoreGain(0, 5), domino.scoreGain(0, 0)]).toEqual([table.game.newLayout, false])
  // The length counts the bones of all tails: 56 and 53 make 2, which agrees with the chain, so
  // the echo adds nothing.
  await table.feed({ dominomove: { plno: 0, tail: 1, bone: '53', length: 2 } })
  await table.feed({ move: { on: { plno: 0, cards: '46:0' }, doubles: 2 } })
  await expect.poll(shownTargets).toEqual(['64'])
  expect([domino.tails.bones, domino.play.twoDoubles.checkVisibility()]).toEqual([[['56'], ['53']], true])
  // The chain already has its two bones, so another bone told with length 2 contradicts it, and
  // the page asks for the position.
  await table.feed({ dominomove: { plno: 1, tail: 1, bone: '52', length: 2 } })
  expect(moves()).toEqual(['35 1', 'checkposition'])
})

it('keeps an offer open when the bone that led to it is told afterwards', async () => {
  const { table, domino, shownTargets, moves } = await open()
  await table.feed({ move: { on: { plno: 0, cards: '46:0' } } })
  // Here 52 is the second bone and length 2 agrees, so no position is requested and the offer made
  // before it must survive.
  await table.feed({ dominomove: { plno: 1, tail: 1, bone: '52', length: 2 } })
  await expect.poll(shownTargets).toEqual(['64'])
  domino.tails.target(0).holder.click()
  expect(moves()).toEqual(['46 0'])
})

it('lets an operator choose where the bone of a player goes', async () => {
  // The uid is the operator of the game record and none of its players.
  const { domino, moves } = await open(2, '100')
  domino.tails.target(1).holder.click()
  expect(moves()).toEqual(['35 1'])
})

it('leaves a newer offer open when a bone of the last one is refused late', async () => {
  const { table, domino, shownTargets } = await open()
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  domino.tails.target(1).holder.click()
  // This offer arrives while the first move is unanswered. The refusal afterwards belongs to the
  // older offer and must not close this one.
  await table.feed({ move: { on: { plno: 0, cards: '46:0' }, doubles: 2 } })
  answer.resolve({ ok: false })
  await table.settle()
  await expect.poll(shownTargets).toEqual(['64'])
  expect(domino.play.twoDoubles.checkVisibility()).toBe(true)
})

it('leaves a bone that is on its way in the chain while the line brings what lay there before', async () => {
  const { table, domino } = await open()
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  domino.tails.target(1).holder.click()
  // An older position without 53 does not remove the bone while its answer is pending.
  await table.feed({ dominotails: '56.', state: 'play' })
  expect(domino.tails.bones).toEqual([['56'], ['53']])
  // '561.' reads as 56 and 61, each further digit adding a bone that begins with the half before
  // it. This text brings something new, so it replaces the pending bone as well.
  await table.feed({ dominotails: '561.' })
  expect(domino.tails.bones).toEqual([['56', '61'], []])
  answer.resolve({ ok: true })
  await table.settle()
  // The same text as before now counts in full, because the move has its answer.
  await table.feed({ dominotails: '56.' })
  expect(domino.tails.bones).toEqual([['56'], []])
})

it('takes a refused bone back, and offers it again', async () => {
  const { table, domino, shownTargets, moves, hand } = await open()
  table.reply = { ok: false }
  domino.tails.target(1).holder.click()
  await expect.poll(shownTargets).toEqual(['53', '64'])
  // The refusal returns the bone to the hand and also makes the page ask for the position.
  expect([moves(), domino.tails.bones, hand()]).toEqual([
    ['35 1', 'checkposition'],
    [['56'], []],
    ['35', '46'],
  ])
})

// In both cases the refusal comes too late to undo anything: either the same bone has since been
// told as played, or 35 belongs to a deal that is over and must not join the new hand of 15.
it.each([
  ['the clock has played it', { dominomove: { plno: 0, tail: 1, bone: '53', length: 2 } }, [['56'], ['53']], ['46']],
  ['another deal has begun', { event: 'newdeal', '0_cardhand': '.5......' }, [[], []], ['15']],
])('takes no refused bone back when %s', async (_, told, bones, held) => {
  const { table, domino, hand } = await open()
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  domino.tails.target(1).holder.click()
  await table.feed({ ...told, move: '' })
  answer.resolve({ ok: false, errcode: 'wrongmove' })
  await table.settle()
  expect([domino.tails.bones, hand()]).toEqual([bones, held])
})

it('leaves a bone in the chain whose answer was lost with the line, when the turn is over', async () => {
  const { table, domino, hand } = await open()
  const answer = Promise.withResolvers<Reply>()
  table.reply = answer.promise
  domino.tails.target(1).holder.click()
  await table.feed({ '0_cardhand': '....6..', dominotails: '56.53', move: '' })
  // A failure says that no answer came, not that the move was refused. The tails text has already
  // confirmed 53, so taking it back would be wrong.
  answer.resolve({ ok: false, failure: 'gate: withdrawn without its answer' })
  await table.settle()
  expect([domino.tails.bones, hand()]).toEqual([[['56'], ['53']], ['46']])
})

it('skips a move that cannot be read, and empties all tails for a new deal', async () => {
  const { table, domino } = await open()
  // The tails of the same feed still count: '554' gives 55 and 54, and the unreadable move changes
  // nothing. The new deal then keeps four tails, all empty.
  await table.feed({ dominotails: '554.53.52.51', dominomove: { plno: 1, tail: 9, bone: '<b' } })
  expect(domino.tails.bones).toEqual([['55', '54'], ['53'], ['52'], ['51']])
  await table.feed({ event: 'newdeal' })
  expect(domino.tails.bones).toEqual([[], [], [], []])
})

it('lets a bone that a new tails text has rebuilt glide from where it lay', async () => {
  const { table, domino, shownTargets } = await open()
  const lay = async (dominotails: string) => {
    await table.feed({ dominotails })
    await shownTargets()
    domino.chain.renderChain()
    return domino.tails.items[0]!.at(-1)!
  }
  // Bone 34 is the last of tail 0 in both texts, '5634.' being 56, 63, 34 and '56634.' being 56,
  // 66, 63, 34. The inserted double moves it, so it has to be set at its old transform first and
  // then sent to the new one.
  const before = (await lay('5634.')).applied
  const [set, to] = [vi.spyOn(animate, 'set'), vi.spyOn(animate, 'to')]
  onTestFinished(() => void vi.restoreAllMocks())
  const { holder, applied } = await lay('56634.')
  const transforms = (calls: [unknown, { transform?: string | undefined }, ...unknown[]][]) =>
    calls.flatMap(([element, { transform }]) => (element === holder && transform) || [])
  expect([transforms(set.mock.calls), transforms(to.mock.calls).at(-1)]).toEqual([[before], applied])
})

it('chooses the backs at a table of three, which has no top hand', async () => {
  const { domino } = await open(3)
  const { hooks, panel, holders } = domino
  // The shape of the panel depends on the browser window, so the expectation is taken from the
  // panel itself.
  const isUpright = panel.clientHeight > panel.clientWidth
  expect(holders.at('top')).toBeUndefined()
  expect([hooks.dominoBackScale, hooks.dominoSideBackScale].map(Boolean)).toEqual([!isUpright, !isUpright])
})

it('tells the halves above nine apart in the deck with pips', async () => {
  const { table, domino } = await open()
  await table.feed({ dominotails: '9ac.' })
  const halves = domino.tails.items[0]!.flatMap(({ holder }) => [...holder.children].map(half => half.textContent))
  // Bones 9a and ac: the letters stand for 10 and 12 and are written as numbers, while the half of
  // nine has no text.
  expect(halves).toEqual(['', '10', '10', '12'])
})

it('moves the scores to the plates in the very pass that finds the table turned', async () => {
  const { domino } = await open()
  domino.hooks.nickScore = true
  const turn = (width: number, height: number) => {
    domino.panel.style.cssText += `;position:fixed;width:${width}px;height:${height}px`
    // One step and no waiting, so a switch that needed a second pass would fail here.
    domino.layoutStep('resize')
    return domino.nickScoreOn
  }
  expect([turn(500, 900), turn(900, 500), turn(500, 900)]).toEqual([false, true, false])
})

it('freezes backs that keep changing their size, until the next deal', async () => {
  const { table, domino } = await open(3)
  const reports: string[] = []
  fillSlot('bugReport', text => void reports.push(text))
  await table.clock.advance(4000)
  const turned = (isUpright: boolean) => {
    domino.panel.style.cssText = `flex: none; min-height: 0; height: 500px; width: ${isUpright ? 400 : 600}px`
    domino.backs.mayGrow = true
    domino.backs.chooseBackScale()
    return domino.hooks.dominoBackScale
  }
  const startsUpright = domino.hooks.dominoBackScale === 0
  // The first turn always leaves the starting shape, so each of the nine would change the scale.
  // Six changes are followed and the last three keep the sixth value, which gives 101010 and then
  // 000 from an upright start.
  const scales = Array.from({ length: 9 }, (_, turn) => turned(startsUpright === (turn % 2 === 1)))
  expect(scales.join('')).toBe(startsUpright ? '101010000' : '010101111')
  expect(reports.filter(text => text.startsWith('domino backs: loop'))).toHaveLength(1)
  await table.feed({ event: 'newdeal' })
  // The new deal lifts the freeze: the scale follows the shape again, 0 when upright and 1 when
  // wide.
  expect([turned(true), turned(false)]).toEqual([0, 1])
})

it('dims a bone that comes into the hand after the offer has opened', async () => {
  const { table, domino } = await open()
  // Group 0 now holds a 1, which adds bone 01. It is not in the open offer, while 35 and 46 are
  // and stay undimmed.
  await table.feed({ '0_cardhand': '1...5.6..' })
  const dimmed = domino.holders.hand(0)!.cards.filter(bone => bone.matches('.unplayable'))
  expect(dimmed.map(bone => bone.str)).toEqual(['01'])
})

it('draws the chain with the deck of bones while the record of the game is damaged', async () => {
  const { table, domino } = await open()
  const { deck } = domino.holders.hand(0)!.cards[0]!
  await table.feed({ game: { id: 'X', type: 7, sides: 2 }, dominotails: '564.' })
  expect(domino.tails.items[0]!.map(({ holder }) => holder.dataset.domino_deck)).toEqual([deck, deck])
})
