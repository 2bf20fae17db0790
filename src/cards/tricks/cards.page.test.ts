/*
 * Drives a card table in a real browser page and checks where its cards lie and which moves it
 * sends. A test builds a table with the fixture, feeds it records, presses cards, and then reads
 * the holders and the lines in `sent`. The user has uid 103 and, unless a test seats other
 * players, sits at seat 2 of four, seat 1 of three or seat 0 of two. The tests advance the clock
 * by hand, but the drag input loads in its own time, so its state is polled for.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { stored } from '../../base/storage'
import type { Reply } from '../../gate/types'
import { defineModules } from '../../runtime/modules/loader'
import { setAttr } from '../../runtime/settings'
import type { Draggable } from '../../table/drag/draginfo'
import { type Card, isMoving } from '../deck/card'
import { type CardsTable, DEAL, makeCards } from './cards.fixture'

// Some tests compare rectangles on the screen, so they need a window of one known size.
beforeAll(() => page.viewport(1000, 700))

/**
 * The hands are told closed but for seat 0, and a second record then gives the user at seat 2 the
 * cards of DEAL[2]. The spread comes last, so a test can replace the contract or the hands, but
 * that second record is fed all the same.
 */
async function bridge(records = {}): Promise<CardsTable> {
  const table = await makeCards('bridge', 4, {
    records: { contract: '2s4', hands: `${DEAL[0]},?13,?13,?13`, ...records },
  })
  await table.feed({ '2_cardhand': DEAL[2] }, 2)
  return table
}

const cardOf = ({ cards }: CardsTable, code: string) => cards.holders.getCards(code)[0]!
/**
 * A hand has its seat as id, such as "2", and the place of its played card adds "move", as in
 * "2move". A card without an owner gives undefined.
 */
const holderOf = (table: CardsTable, code: string) => cardOf(table, code).owner?.id
/**
 * Lines that are no move are dropped, because a failed match falls back to an empty list. The
 * result grows over a whole test, so a later check names the earlier moves too.
 */
const moves = ({ sent }: CardsTable) =>
  sent.flatMap(line => /type=move.*data="(.*)"/.exec(decodeURIComponent(line))?.[1] ?? [])

/**
 * A card in flight has no steady place to press, so the table comes to rest first. The click lands
 * near the left edge of the card, and `force` skips the wait for the card to become clickable.
 */
async function press(table: CardsTable, code: string): Promise<void> {
  await table.rest()
  await userEvent.click(cardOf(table, code), { position: { x: 8, y: 24 }, force: true })
}

/**
 * Feeding an offer is not enough: the drag input may still be loading, and a press before it is
 * active would not play the card.
 */
async function offer(table: CardsTable, on: object): Promise<void> {
  await table.feed({ move: { on } }, table.game.seats.myPlace)
  await expect.poll(() => table.game.input.dragInfo?.active).toBe(true)
}

/**
 * One record at a time, awaited in turn, since the order decides who led. In "3d9" the first
 * character is the seat and the rest is the card.
 */
async function play(table: CardsTable, ...played: string[]): Promise<void> {
  for (const cardmove of played) await table.feed({ cardmove })
}

// Seat 3 leads the nine of diamonds and seat 0 takes the trick with the ace. Each hand falls from
// 13 cards to 12 as its card is played, not when the trick is swept.
test('a trick is played from open and closed hands, and swept after a second', async () => {
  const table = await bridge()
  const { cardHolder, lastMove } = table.cards.holders
  await play(table, '3d9', '0da', '1dt', '2d2')
  expect(cardHolder.map(hand => hand.count)).toEqual([12, 12, 12, 12])
  await table.feed({ trickdone: 0 })
  // The trick must still lie there after 999 milliseconds and be gone one millisecond later.
  await table.clock.advance(999)
  expect(holderOf(table, 'da')).toBe('0move')
  await table.clock.advance(1)
  expect(table.cards.holders.playedSeats).toEqual([])
  // The last trick is kept by seat, not in the order of play: seat 3 led, yet its nine comes last.
  expect(lastMove.slice(0, 4).map(place => place.str)).toEqual(['da', 'dt', 'd2', 'd9'])
  expect(table.cards.holders.trickLast.matches('.visible')).toBe(true)
  const hasArrow = () => table.game.seats.players[0]!.elarrow.matches('.visible')
  expect(hasArrow()).toBe(true)
  // The deal is over, and the hands lie open.
  await table.feed({ arrows: '' })
  // Seat 0 wins this trick too, but the deal ends with it, so sweeping it must not bring the arrow
  // back.
  await play(table, '0ck', '1c8', '2c7', '3c6')
  await table.feed({ trickdone: 0, state: 'dealcompleted' })
  await table.clock.advance(1000)
  expect(hasArrow()).toBe(false)
})

test.each([
  ['2s4', '9/4'],
  ['1s4', '4/9'],
])('the tricks of the contract %s read %s, those of the declarer first', async (contract, read) => {
  // The record names the tricks of seats 0 and 2 first. With "9,4" a declarer at seat 2 reads 9/4,
  // and one at seat 1 reads 4/9.
  const { game, feed } = await bridge({ contract })
  await feed({ tricks: '9,4' })
  expect(game.areas.contractBlock.querySelector('.tricks')?.textContent).toBe(read)
})

// The user is not seated at first, since uid 103 is missing from the players. The cards are shown,
// but the offer stays shut until the user replaces Eve at seat 2. No second offer is fed, so the
// table has to keep the first one and look at it again when the players change.
test('whoever is shown a hand can play from it only when they sit there', async () => {
  const players = '101:Ann,102:Bob,104:Eve,105:Dan'
  const table = await makeCards('bridge', 4, { records: { players, hands: '13,13,?13,13' } })
  await table.feed({ '2_hand': DEAL[2], move: { on: { plno: 2, cards: '*' } } }, 2)
  await table.settle()
  expect([table.cards.holders.hand(2)?.isOpened(), table.cards.input.isMoveOn]).toEqual([true, false])
  await table.feed({ players: players.replace('104:Eve', '103:Me') })
  await expect.poll(() => table.game.input.dragInfo?.active).toBe(true)
})

test('a card that returns to a closed hand does not open it', async () => {
  const table = await bridge()
  // A record with a seat and no card, here "3", takes back what that seat played. The hand is
  // known by its count alone, so the nine ends up with no owner instead of lying open in it.
  await play(table, '3d9', '3')
  expect([table.cards.holders.hand(3)?.isOpened(), holderOf(table, 'd9')]).toEqual([false, undefined])
})

test('the last card of an open hand returns to it when it is taken back, though the hand was told before', async () => {
  const table = await bridge({ cardmoves: '3s2,0s3,1s4' })
  const hand = { '2_cardhand': 'sa' }
  await table.feed(hand, 2)
  await play(table, '2sa')
  await table.feed({ trickdone: 2 })
  await table.clock.advance(3000)
  // The hand is told again while its ace still lies in the finished trick. The undo that follows
  // must nevertheless move the ace back to the hand.
  await table.feed(hand, 2)
  // This brings back the four cards of the finished trick, and the next record then takes the ace
  // alone from it.
  await table.feed({ unflop: { plno: 2, cards: '3s2,0s3,1s4,2sa' } })
  await table.feed({ undocardmove: '2sa' })
  await table.rest()
  expect(holderOf(table, 'sa')).toBe('2')
})

test('the hand of the next deal, and the offer to lead, may come before its event', async () => {
  const table = await bridge()
  // Four open hands, as at the end of a deal. The queen of diamonds lies at seat 1 here, so
  // finding it at seat 2 later proves that the new hand was taken.
  await table.feed({ hands: DEAL.join() })
  await table.feed({ '2_cardhand': DEAL[1], move: { on: { plno: 2, cards: 'dq' } } }, 2)
  // Neither event may wipe the hand and the offer that came just before it, although both clear
  // away the old deal.
  for (const event of ['newgame', 'newdeal']) await table.feed({ event })
  // The closed record says "?13" for seat 2 as well, but that hand must stay open.
  await table.feed({ hands: '?13,?13,?13,?13', state: 'bidding' })
  const { cardHolder } = table.cards.holders
  expect(cardHolder.map(hand => [hand.count, hand.isOpened()])).toEqual([0, 1, 2, 3].map(seat => [13, seat === 2]))
  expect(holderOf(table, 'dq')).toBe('2')
  await expect.poll(() => table.game.input.dragInfo?.drags.has(table.cards.holders.cards.getCard('dq')!)).toBe(true)
})

test('an offer of the last deal that stays told is gone in the next one, though a hand comes before its event', async () => {
  const table = await bridge()
  // Unlike in the test before, this offer came long before the new hand and apart from it. It
  // therefore belongs to the old deal and must end with the event, while the hand survives.
  await offer(table, { plno: 2, cards: '*' })
  await table.clock.advance(2000)
  await table.feed({ '2_cardhand': DEAL[1] }, 2)
  await table.feed({ event: 'newdeal' })
  await table.feed({ hands: '?13,?13,?13,?13', state: 'bidding' })
  expect([holderOf(table, 'dq'), table.game.input.dragInfo?.active]).toEqual(['2', false])
})

test('a new deal forgets where the cards were, and their marks', async () => {
  const table = await bridge()
  await table.rest()
  const card = cardOf(table, 'st')
  // The mark and the remembered place are shown to exist first, as otherwise their absence after
  // the new deal would prove nothing.
  card.dataset.mistake = '-1'
  expect(card.onScreen).toBeTruthy()
  await table.feed({ event: 'newdeal' })
  expect([card.onScreen, card.dataset.mistake]).toEqual([undefined, undefined])
})

test('whoever takes the last trick but one has the arrow, though their hand was told before their card', async () => {
  const table = await bridge({ hands: '?2,?2,?2,?2' })
  await table.feed({ '2_cardhand': 'sak' }, 2)
  await play(table, '2sa', '3s5', '0st')
  // Seat 1 is told to hold one card before its d6 arrives. Taking another one off for d6 would
  // leave that hand looking empty, and yet there is still a trick to lead to, so the arrow must
  // appear.
  await table.feed({ hands: '?1,?1,?1,?1' })
  await play(table, '1d6')
  await table.feed({ trickdone: 1 })
  await table.clock.advance(1000)
  expect(table.game.seats.players[1]!.elarrow.matches('.visible')).toBe(true)
})

test('a trick stays for whoever leads next, until he plays', async () => {
  const table = await bridge()
  await play(table, '3d9', '0da', '1dt', '2d2')
  // Seat 0 leads next, but the real player of that lead is seat 2, the user. The trick then waits
  // for the user's card, well beyond the usual second.
  await table.feed({ trickdone: { plno: 0, next: 0, next_real: 2 } })
  await offer(table, { plno: 0, cards: 'st98' })
  await table.clock.advance(5000)
  expect(table.cards.trick.isShown).toBe(true)
  await press(table, 's9')
  // The press plays from the hand of seat 0, and that lead also clears the old trick: seat 0 is
  // the one seat left with a played card.
  expect([moves(table), table.cards.holders.playedSeats]).toEqual([['s9'], [0]])
})

// With a claim, seats 0 and 2 still hold cards when the deal ends, so the waiting trick is swept.
// With one card in each hand the trick was the last one, and it stays to be seen.
test.each([
  ['goes', 'a claim', DEAL[0], DEAL[2]],
  ['stays', 'its last trick', 'da', 'd2'],
])('the trick of whoever would lead next %s when the deal ends by %s', async (becomes, _, dummy, own) => {
  const table = await bridge({ hands: `${dummy},?1,?1,?1` })
  await table.feed({ '2_cardhand': own }, 2)
  await play(table, '3d9', '0da', '1dt', '2d2')
  await table.feed({ trickdone: { plno: 0, next: 0, next_real: 2 } })
  await table.feed({ state: 'dealcompleted' })
  await table.clock.advance(1000)
  expect(table.cards.trick.isShown).toBe(becomes === 'stays')
})

test('a trick that waited for a player goes when somebody else has taken the seat', async () => {
  const table = await bridge()
  await play(table, '3d9', '0da', '1dt', '2d2')
  // The user would lead next, so the trick waits. Once uid 103 is gone from seat 2 there is nobody
  // here to wait for, and the trick goes within a second.
  await table.feed({ trickdone: { plno: 2, next: 2 } })
  await table.clock.advance(5000)
  await table.feed({ players: '11:Ann,12:Bob,15:Sub,14:Dan' })
  await table.clock.advance(1000)
  expect(table.cards.holders.playedSeats).toEqual([])
})

test('the trick that a reconnection brings is not swept in place of the finished one', async () => {
  const table = await bridge({ cardmoves: '3d9,0da,1dt,2d2' })
  await table.feed({ trickdone: 1 })
  // The new trick arrives while the sweep of the old one is still due. That sweep must not take
  // the jack of clubs with it.
  await table.feed({ cardmoves: '1cj' })
  await table.clock.advance(2000)
  expect(holderOf(table, 'cj')).toBe('1move')
})

test('a card that follows a reconnection lies on top of the trick', async () => {
  const table = await bridge()
  await play(table, '3d9', '0da')
  await table.feed({ cardmoves: '3d9,0da' })
  await play(table, '1dt')
  const { holders } = table.cards
  // Sorting the seats by their stacking gives the order of play, with the newest card highest. The
  // ten of seat 1 has to go above the two cards that the reconnection laid down afresh.
  expect([3, 0, 1].toSorted((a, b) => holders.stackingOf(a) - holders.stackingOf(b))).toEqual([3, 0, 1])
})

test('the last trick that a reconnection brings outlasts the end of a trick whose cards were never seen', async () => {
  const table = await bridge()
  // There are no cards on the table to sweep here. When the second is over, the empty trick must
  // not overwrite the last trick that was told in the meantime.
  await table.feed({ trickdone: 1 })
  await table.feed({ cardmoves: '', tricklast: '3d9,0da,1dt,2d2' })
  await table.clock.advance(2000)
  expect(table.cards.holders.lastMove.slice(0, 4).map(place => place.str)).toEqual(['da', 'dt', 'd2', 'd9'])
})

test('the talon card that led a trick stays in the last trick', async () => {
  const table = await makeCards('pref', 3, { records: { hands: '?10,?10,?10', cardmoves: '0da,1dk,2dt' } })
  await table.feed({ trickdone: 0 })
  // The entry without a seat, d7, is the talon card, and it goes to the fifth place. The fourth
  // reads "0" because three players leave it empty.
  await table.feed({ tricklast: 'd7,0da,1dk,2dt' })
  await table.clock.advance(2000)
  const lastTrick = () => table.cards.holders.lastMove.map(place => place.str)
  expect(lastTrick()).toEqual(['da', 'dk', 'dt', '0', 'd7'])
  await play(table, '0sa', '1sk', '2sq')
  await table.feed({ trickdone: 0 })
  await table.clock.advance(2000)
  // The next trick had no talon card, so the fifth place must be emptied and not keep d7.
  expect(lastTrick()).toEqual(['sa', 'sk', 'sq', '0', '0'])
})

test('cards played while the table was loading lie in the trick', async () => {
  const table = await bridge({ cardmoves: '3d9,0da,1dt' })
  // The first two entries complete a trick and end it, and the other two begin the next one. After
  // catching up, ck and c8 lie there at once, although the clock has not moved.
  table.game.vgame.missedEvents.push(['cardmove', '2d2'], ['trickdone', 0], ['cardmove', '0ck'], ['cardmove', '1c8'])
  table.cards.trick.catchUp()
  expect(table.cards.holders.cardMove.map(place => place.cards[0]?.str)).toEqual(['ck', 'c8', undefined, undefined])
})

test('a refused card comes back and can be played again', async () => {
  const table = await bridge()
  await offer(table, { plno: 2, cards: 'sak' })
  // The refusal has to undo both the card's place and the state of the input, or the next press,
  // on the king, would send nothing.
  table.reply = { ok: false, error: 'busy' }
  await press(table, 'sa')
  await expect.poll(() => [moves(table), holderOf(table, 'sa')]).toEqual([['sa'], '2'])
  table.reply = { ok: true }
  await press(table, 'sk')
  expect([moves(table), holderOf(table, 'sk')]).toEqual([['sa', 'sk'], '2move'])
})

test('a refused card comes back although it was played before it was drawn', async () => {
  const table = await bridge()
  await offer(table, { plno: 2, cards: 'sak' })
  table.reply = { ok: false, error: 'busy' }
  const card: Card & Draggable = table.cards.holders.cards.getCard('sa')!
  // A hidden card has not been drawn, so the move is made through the drag input directly instead
  // of by a press. The way back must not depend on the card having a place on the screen.
  card.hide()
  table.game.input.dragInfo!.doMove(card, card.dropHolders![0]!)
  await table.settle()
  await expect.poll(() => [moves(table), holderOf(table, 'sa')]).toEqual([['sa'], '2'])
})

test('a card whose answer was lost lies where the records tell', async () => {
  const table = await bridge()
  await offer(table, { plno: 2, cards: 'sak' })
  // The answer is held back, so the records can tell the card's place before the call fails. The
  // late failure must then leave the card alone: the service already has it in the trick.
  const lost = Promise.withResolvers<Reply>()
  table.reply = lost.promise
  await press(table, 'sa')
  await table.feed({ cardmoves: '2sa' })
  await table.feed({ move: '' }, 2)
  lost.resolve({ ok: false, failure: 'gate: withdrawn without its answer: what the call was for is over' })
  await table.settle()
  expect([moves(table), holderOf(table, 'sa')]).toEqual([['sa'], '2move'])
})

test('a card that comes back when others are offered is dimmed like the rest of the hand', async () => {
  const table = await bridge()
  await offer(table, { plno: 2, cards: 'sak' })
  table.reply = Promise.withResolvers<Reply>().promise
  await press(table, 'sa')
  await table.feed({ move: { on: { plno: 2, cards: 'ht98' } } }, 2)
  // The king was playable under the first offer, so its dimming shows that the new offer has been
  // taken in before the ace returns.
  await expect.poll(() => cardOf(table, 'sk').matches('.unplayable')).toBe(true)
  await table.feed({ undocardmove: '' })
  await expect.poll(() => [holderOf(table, 'sa'), cardOf(table, 'sa').matches('.unplayable')]).toEqual(['2', true])
})

test('the last card of a hand comes back when it is refused', async () => {
  const table = await bridge()
  // Playing this card empties the hand, and the refusal must still find the hand to put it back
  // in.
  await table.feed({ '2_cardhand': 'sa' }, 2)
  await offer(table, { plno: 2, cards: 'sa' })
  table.reply = { ok: false }
  await press(table, 'sa')
  await expect.poll(() => [moves(table), holderOf(table, 'sa')]).toEqual([['sa'], '2'])
})

test('the analysis may come before the contract; a card played after its end foretells no result', async () => {
  const table = await bridge({ contract: '' })
  const { prognosis } = table.cards.dd
  // The score comes before there is a contract to measure it against. Four spades need 10 tricks,
  // so 13 gives "+3" once the contract is known.
  await table.feed({ ddnextplay: { plays: [{ suit: 'S', rank: 'A', score: 13 }], next: 2, level: 10 } })
  await table.feed({ contract: '2s4' })
  expect(prognosis.textContent).toBe('+3')
  await table.feed({ ddnextplay: '' })
  // The analysis has been withdrawn, so playing the very card that it scored must leave the
  // forecast empty.
  await offer(table, { plno: 2, cards: 'sa' })
  await press(table, 'sa')
  expect([moves(table), prognosis.textContent]).toEqual([['sa'], ''])
})

test('an offer that is withdrawn while the drag input loads does not open', async () => {
  const table = await bridge()
  // Routed without waiting, so the withdrawal arrives while the drag input may still be loading.
  // An input that opened for the offer it was loaded for would let the ace go.
  table.game.vgame.route({ move: { on: { plno: 2, cards: 'sa' } } })
  table.game.vgame.route({ move: '' })
  await table.game.input.getDragInfo()
  await press(table, 'sa')
  expect(moves(table)).toEqual([])
})

test('a card chosen in advance must follow suit, and goes half a second after its offer', async () => {
  const table = await bridge()
  await table.clock.advance(60_000)
  await play(table, '1dq')
  // The queen of diamonds was led and the user holds diamonds, so the ace of spades may not be
  // chosen. The king follows suit and gets the mark.
  await press(table, 'sa')
  await press(table, 'dk')
  expect(['sa', 'dk'].map(code => cardOf(table, code).dataset.premove)).toEqual([undefined, '1'])
  await offer(table, { plno: 2, cards: 'dk42' })
  // Nothing may go yet at 500 milliseconds; the ten that follow are enough for the card to leave.
  // The word "premoved" before its code tells it from an ordinary move.
  await table.clock.advance(500)
  expect(moves(table)).toEqual([])
  await table.clock.advance(10)
  expect(moves(table)).toEqual(['premoved dk'])
})

test('a lead during the pause returns when the service does not confirm it', async () => {
  const table = await bridge({ cardmoves: '3d9,0d3,1dt,2dk' })
  Object.assign(table.cards.instant, { isOffered: true })
  // The user has won the trick and leads during the pause of a second. The ace is sent and laid
  // down at once, but no record confirms it, so it must be back in the hand three seconds later.
  await table.feed({ trickdone: { plno: 2, next: 2, pause: 1000 } })
  await press(table, 'sa')
  expect([moves(table), holderOf(table, 'sa')]).toEqual([['premoved sa'], '2move'])
  await table.clock.advance(3000)
  expect(holderOf(table, 'sa')).toBe('2')
})

test('where each card is confirmed, none goes at one press: neither chosen in advance nor during the pause', async () => {
  setAttr('confirmcardmove', true, 'onstart')
  // The setting outlives the table, so it is put back for the tests that follow.
  onTestFinished(() => void setAttr('confirmcardmove', false, 'onstart'))
  const table = await bridge()
  Object.assign(table.cards.instant, { isOffered: true })
  await table.clock.advance(60_000)
  await play(table, '1dq')
  await press(table, 'dk')
  await offer(table, { plno: 2, cards: 'dk42' })
  // The king was pressed before the offer. Without confirmation it would have gone half a second
  // after it.
  await table.clock.advance(1000)
  expect(moves(table)).toEqual([])
  // The earlier press counts as the choice, so this one confirms it, and the move goes out as an
  // ordinary one.
  await press(table, 'dk')
  expect(moves(table)).toEqual(['dk'])
  await play(table, '2dk', '3d9', '0d3')
  await table.feed({ move: '' }, 2)
  await table.feed({ trickdone: { plno: 2, next: 2, pause: 1000 } })
  // The same rule holds during the pause: the first press chooses the ace, and the second sends
  // it.
  await press(table, 'sa')
  expect(moves(table)).toEqual(['dk'])
  await press(table, 'sa')
  expect(moves(table)).toEqual(['dk', 'premoved sa'])
})

test('a discard of two is sent when exactly two are chosen, though the offer was told again meanwhile', async () => {
  const table = await makeCards('pref', 3, { records: { hands: '10,ak.akq7.a.kq,10' } })
  const { doDropButton } = table.cards.input
  const on = { plno: 1, cards: 'sakhakq7', multi: 2 }
  await offer(table, on)
  await press(table, 'sa')
  expect(doDropButton.disabled).toBe(true)
  // The same offer again must not drop the ace that is already chosen. If it did, h7 would be the
  // first card of two and the button would stay disabled.
  table.game.vgame.route({ move: { on } })
  await table.game.input.getDragInfo()
  await press(table, 'h7')
  await userEvent.click(doDropButton)
  expect(moves(table)).toEqual(['sa,h7,'])
})

test.each([
  ['belot', { groups: '', min: 2, max: 2 }],
  ['pref', { cards: '*', multi: 2 }],
])('any cards of a hand can be chosen, though it came after the offer: %s', async (game, on) => {
  const table = await makeCards(game, 4)
  const { doDropButton } = table.cards.input
  await table.feed({ '2_cardhand': 'sa' }, 2)
  await offer(table, { plno: 2, ...on })
  // h7 was not in the hand when the offer came. Neither offer names single cards, so the new card
  // must become choosable without being offered again.
  await table.feed({ '2_cardhand': 'sakh7' }, 2)
  await press(table, 'sa')
  await press(table, 'h7')
  await userEvent.click(doDropButton)
  expect(moves(table)).toEqual(['sa,h7,'])
})

test('each beating card stays under the card that it beats, and the defender picks them all up', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sa.h7,6' } })
  await table.feed({ hands: 'sah7,6', battle: { except: 0, lines: ['s6'] } })
  await table.feed({ bmove: { cards: 'c6d6', from: 1, on: [2, 1] } })
  await table.feed({ bmove: { cards: 'sa', from: 0, line: 1, on: [0] } })
  const { battle, holders } = table.cards
  expect([battle.line(0)?.str, battle.line(1)?.str, holders.hand(1)?.count]).toEqual(['s6d6c6', 'sa--', 4])
  // The defender held h7 and picks up s6, d6, c6 and the ace, which makes five.
  await table.feed({ bflop: { to: 0 } })
  expect([holders.hand(0)?.cards.length, battle.getCards()]).toEqual([5, []])
})

test('the card that beats the second attack lies under it at once, though another one is thrown in meanwhile', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sah8,6' } })
  await table.feed({ hands: 'sah8,6', battle: { except: 0, lines: ['s6h7'] } })
  await offer(table, { plno: 0, cards: 'sa:B10,h8:B11' })
  await press(table, 'h8')
  const { battle } = table.cards
  expect(battle.line(1)?.str).toBe('-h8')
  // The told battle has a second attack on it but does not know h8 yet. The card laid down ahead
  // of the answer must survive that, and the line grows to three places.
  await table.feed({ bmove: { cards: 'd6', from: 1, on: [2] }, battle: { except: 0, lines: ['s6h7d6', ''] } })
  expect(battle.line(1)?.str).toBe('-h8-')
})

test('a card that beats either attack goes at one press', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sah8,6' } })
  await table.feed({ hands: 'sah8,6', battle: { except: 0, lines: ['s6h7'] } })
  // Two targets joined by "+" would suit the ace equally, and one press must be enough without
  // asking which.
  await offer(table, { plno: 0, cards: 'sah8:B10+B11' })
  await press(table, 'sa')
  expect(moves(table)).toEqual(['sa'])
})

test('the attacking card is on its way when "Take" is offered, without waiting for an idle page', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sah7,6' } })
  await table.rest()
  // The feeds are not awaited before the checks, because awaiting them would give the page the
  // idle time that the card must not need.
  const fed = [
    table.feed({ bmove: { cards: 's6', from: 1, on: [0] } }),
    table.feed({ move: { on: { plno: 0, cards: 'sa:B10' }, special: 'beru' } }, 0),
  ]
  expect(table.cards.special.specButtons.get('beru')?.checkVisibility()).toBe(true)
  expect(isMoving(cardOf(table, 's6'))).toBe(true)
  await Promise.all(fed)
})

test('"Take" goes with the press on it, and comes back when it is refused', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sah7,6' } })
  await table.feed({ battle: { except: 0, lines: ['s6'] } })
  await offer(table, { plno: 0, cards: 'sa:B10' })
  await table.feed({ move: { on: { plno: 0, cards: 'sa:B10' }, special: 'beru' } }, 0)
  const take = table.cards.special.specButtons.get('beru')!
  table.reply = { ok: false }
  // The second round shows that the button still works after it has come back, and does not merely
  // look that way.
  for (const _ of [1, 2]) {
    await expect.poll(() => take.checkVisibility()).toBe(true)
    take.click()
    expect(take.checkVisibility()).toBe(false)
  }
  expect(moves(table)).toEqual(['bid beru', 'bid beru'])
})

test('the declarer and the opponent next to the viewer show the tricks of their sides', async () => {
  const table = await bridge({ contract: '1s4', tricks: '3:x,5' })
  // Seats 0 and 2 have 3 tricks and seats 1 and 3 have 5. The count stands once for each side, at
  // seats 1 and 2, and the other two stay blank.
  expect(table.game.seats.all.map(player => player.tricksCount.textContent)).toEqual(['', '5', '3', ''])
})

test('the side panel takes contract and tricks, and the analysis stays within reach without a status bar', async () => {
  // This must precede the table, because the fixture sets the side panel off when nothing is
  // stored.
  stored.set('sidepanel', '1')
  onTestFinished(() => void stored.set('sidepanel', '0'))
  const table = await bridge({ contract: '0s4', tricks: '10,1', ddsolution: { S: { S: 10 }, N: { E: 6, W: 5 } } })
  const { sidePanel, dd, corners } = table.cards
  await table.rest()
  await expect.poll(() => sidePanel.element.querySelector('.sp_our.made')?.textContent).toBe('10')
  const lateAuction = { holder: document.createElement('div'), icon: document.createElement('button') }
  // Installed after the side panel has taken over, so it must be hidden on arrival.
  table.game.panels.installLittle('auction', lateAuction)
  expect(lateAuction.holder.dataset.tabhidden).toBe('1')
  // South's 10 tricks in spades make level 4, since a contract counts from six. East's 6 in no
  // trumps would be level 0, so the lowest contract stands there. West's 5 adds no action of its
  // own.
  expect([...dd.ddSolution.querySelectorAll<HTMLElement>('[data-action]')].map(cell => cell.dataset.action)).toEqual([
    'dd_2S4',
    'dd_1N1',
  ])
  // The same table is tried in both states, since the icon is placed anew at each call.
  const homes = [true, false].map(isServed => {
    Object.assign(table.game.areas, { panelServed: isServed })
    table.game.areas.placeActivityIcons()
    return dd.icon.closest('.corner_right, .little_icons')
  })
  expect(homes).toEqual([corners.rightBox, table.game.areas.littleIcons])
})

test('the score of a duel is a plate in the status bar, and in the corner a column with mine at the bottom', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sah7,6', score: '3,12' } })
  const { areas, watcher } = table.game
  const { scoreBadge } = areas
  await table.rest()
  expect([scoreBadge.dataset.wood, scoreBadge.textContent]).toEqual(['1', '3 : 12'])
  // The flag is set before the call, so that whoever hears the call finds the new state.
  areas.panelServed = true
  watcher.call('panelserve', true)
  const [mine, theirs] = [...scoreBadge.querySelectorAll('[data-sc]')].map(side => side.getBoundingClientRect())
  expect([scoreBadge.dataset.wood, scoreBadge.parentElement]).toEqual([undefined, table.cards.corners.cornerBox])
  // One pixel is allowed for rounding.
  expect(mine!.top).toBeGreaterThanOrEqual(theirs!.bottom - 1)
})

test('a score on the plate stands under the name', async () => {
  const table = await makeCards('durak', 2, { records: { hands: 'sah7,6' } })
  const player = table.game.seats.getPlayer(1)!
  player.setScore('12')
  player.elbox.toggleAttribute('data-nickscore', true)
  await table.rest()
  const [nick, score] = [player.elnick, player.elscore].map(part => part.getBoundingClientRect())
  expect(score!.left).toBe(nick!.left)
  expect(score!.top).toBeGreaterThanOrEqual(nick!.bottom - 1)
  // The second line must fit into the box without making it taller.
  expect(player.elbox.offsetHeight).toBe(48)
})

test('a debt can be read also at the seat that is to play', async () => {
  const { game } = await makeCards('king', 4, { records: { score: '4,8,-20,8', arrows: '2' } })
  const score = game.seats.players[2]!.elscore
  const light = (colour: string) => {
    // A colour without a fourth number is opaque. A translucent one gives NaN, which is greater
    // than nothing, so the check cannot pass on a colour that lets its background through.
    const [red = 0, green = 0, blue = 0, opacity = 1] = (colour.match(/[\d.]+/g) ?? []).map(Number)
    const [r, g, b] = [red, green, blue].map(part => (part / 255) ** 2.2) as [number, number, number]
    return opacity < 1 ? Number.NaN : 0.05 + 0.2126 * r + 0.7152 * g + 0.0722 * b
  }
  // The text is divided by the background, so it must be the lighter of the two. White on black
  // gives 1.05 / 0.05, or 21, and dark text on a light ground falls below 1.
  const contrast = () => {
    const { color, backgroundColor } = getComputedStyle(score)
    return light(color) / light(backgroundColor)
  }
  await expect.poll(() => score.parentElement!.querySelector('.onturn')).not.toBeNull()
  expect(score.textContent).toBe('-20')
  await expect.poll(contrast).toBeGreaterThan(4.5)
})

test("a watcher's click on a card of the trick opens no settings", async () => {
  const openSettings = vi.fn()
  // Uid 999 has no seat, so this user only watches.
  const table = await makeCards('bridge', 4, { uid: '999', records: { hands: `${DEAL[0]},?13,?13,?13` } })
  defineModules({ 'mods/customize': async () => ({ default: openSettings }) as never })
  await play(table, '3d9')
  await press(table, 'd9')
  await table.rest()
  expect(openSettings).not.toHaveBeenCalled()
})

test('a click on the last trick enlarges it beside the own hand, and one there or elsewhere puts it back', async () => {
  const table = await bridge({ tricklast: '3d9,0d3,1dt,2d2' })
  const { trickLast, lastMove } = table.cards.holders
  const own = table.cards.holders.at('bottom')!.holder
  // Each round opens the last trick with the same card. The first closes it by that card again and
  // the second by the corner of the panel, which are two different click handlers.
  for (const closer of [lastMove[3]!.cards[0]!, table.cards.panel]) {
    await table.rest()
    await userEvent.click(lastMove[3]!.cards[0]!, { force: true })
    expect(trickLast.classList.contains('clicked')).toBe(true)
    await table.rest()
    expect(trickLast.getBoundingClientRect().bottom).toBeLessThanOrEqual(own.getBoundingClientRect().top)
    await userEvent.click(closer, { force: true, position: { x: 3, y: 3 } })
    expect(trickLast.classList.contains('clicked')).toBe(false)
  }
})

test('the buttons of a move do not lie on the viewer’s bid, and hide no arrow but theirs', async () => {
  const records = { bids: 'pass,120,pass', hands: '?3,sakq,?3', arrows: '0,1' }
  const table = await makeCards('t1000', 3, { records })
  const { game } = table
  await table.feed({ move: { on: { plno: 1, cards: 'sakq' }, special: 'remiz1000' } }, game.seats.myPlace)
  const button = game.areas.moveControls.querySelector('.specialmove.visible')!
  await table.rest()
  const bid = game.seats.getPlayer(game.seats.myPlace)!.elbid
  expect(bid.textContent).toBe('120')
  expect(bid.getBoundingClientRect().bottom).toBeLessThanOrEqual(button.getBoundingClientRect().top)
  // Both seats have the turn, but the buttons lie where the arrow of seat 1 would be, so that one
  // alone gives way.
  expect([0, 1].map(seat => game.seats.getPlayer(seat)!.elarrow.checkVisibility())).toEqual([true, false])
})
