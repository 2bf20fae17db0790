/*
 * Plays through the auction, the bidding box and the claims at a fixture table in a browser page.
 * A test builds the table from records, feeds it more of them, clicks or types, and then looks at
 * the elements and often at the lines that were sent. `table.reply` decides how a line is
 * answered, so it has to be set before the action it is meant for.
 */
import { expect, test } from 'vitest'
import { userEvent } from 'vitest/browser'
import Claim from '../../cards/claims/claim'
import { type CardsTable, DEAL, makeCards } from '../../cards/tricks/cards.fixture'
import { defineModules } from '../../runtime/modules/loader'
import { bridgeModules } from '../modules'

defineModules(bridgeModules)

const BIDDING = { state: 'bidding', deal: { number: 1, dealer: 0 }, hands: `13,13,${DEAL[2]},13` }
/**
 * The item number is cut off before decoding, so the lines can be compared as plain text.
 */
const sentOf = ({ sent }: CardsTable) => sent.map(line => decodeURIComponent(line.replace(/ item=\d+/, '')))

/**
 * Polls until the element is there, since parts of the table may appear some time after a record;
 * the second look is then not null. An element that does not come fails the test here.
 */
async function find(table: CardsTable, selector: string): Promise<HTMLElement> {
  const look = () => table.game.areas.playArea.querySelector<HTMLElement>(selector)
  await expect.poll(look).not.toBeNull()
  return look()!
}

test('an explained bid goes out whole, and comes back to be made again when refused', async () => {
  const bidbox = { type: 'bridge', plno: 2, first: 'c1', spec: 'pass' }
  const table = await makeCards('bridge', 4, { records: BIDDING })
  await table.feed({ bidbox }, 2)
  const me = table.game.seats.getPlayer(2)!
  table.reply = { ok: false }
  ;(await find(table, '.bidbox.visible [data-code=s1]')).click()
  // `!s` in the text goes out as a spade sign, and the call itself gets a `!` in front.
  await userEvent.keyboard(' 5+ !s')
  // A line that comes back tells the record again.
  table.game.extensions.bidbox?.parse(bidbox)
  const yes = await find(table, '.bidconfirm .yes')
  // The key is for the menu.
  table.game.areas.find('.tablemenu').focus()
  // Neither key may confirm or cancel the bid while the menu has the focus; the single line sent
  // at the end comes from the click on `yes`.
  await userEvent.keyboard('{Enter}{Escape}')
  yes.click()
  // The bid counts at once, before the answer; the refusal then empties the seat's bid and brings
  // the box back.
  expect([me.bid, table.game.extensions.isBidboxVisible]).toEqual(['s1', false])
  await find(table, '.bidbox.visible .bidchoices:not([hidden])')
  expect([me.bid, sentOf(table)]).toEqual(['', ['type=move data="bid !s1 5+ ♠\uFE0F"']])
})

test('explanations: the partner is kept in the dark, a first click alerts, a second explains', async () => {
  const records = { ...BIDDING, auction: '0c1,d1,s1,', auction_b: 'n1c1d1s', bidexplain: [0, 'strong', 1, '!<b>weak'] }
  const table = await makeCards('bridge', 4, { records })
  const cell = (bidno: number) => find(table, `.auction.centered [data-bidno="${bidno}"]`)
  const [partners, theirs, mine] = [await cell(0), await cell(1), await cell(2)]
  const onTray = await find(table, '.tray_bid[data-bidno="0"]')
  // Call 0 is the partner's, so its note is held back in the grid and on the tray. From the note
  // on call 1 the `!` is taken off as the alert, and the `<b>` stays plain text.
  expect([partners.title, onTray.dataset.expl, theirs.title]).toEqual(['', undefined, '<b>weak'])
  await table.feed({ bidexplain: [0, 'strong', 1, 'weak'] }, 2)
  expect([partners.title, onTray.dataset.expl]).toEqual(['strong', 'strong'])

  // An alert that was refused is none.
  table.reply = { ok: false }
  // The alert shows at once and goes again when the refusal arrives.
  mine.click()
  expect(mine.matches('.alert')).toBe(true)
  await expect.poll(() => mine.matches('.alert')).toBe(false)
  table.reply = { ok: true }
  mine.click()
  await find(table, '.tray_bid.alert[data-bidno="2"]')
  // The call is alerted by now, so this click opens the window for a text.
  mine.click()
  table.reply = { ok: false }
  await userEvent.type(await find(table, '#bidexplain[open] [name=explanation]'), 'five{Enter}')
  await expect
    .poll(() => sentOf(table))
    .toEqual([
      'type=addexplain data="bid=s1 bidno=2 explanation=!"',
      'type=addexplain data="bid=s1 bidno=2 explanation=!"',
      'type=addexplain data=" bid=`s1` bidno=`2` explanation=`five`"',
    ])
  // It was refused, so the text is there again.
  expect(await find(table, '#bidexplain[open] [value=five]')).toHaveProperty('value', 'five')

  // What was said of a bid that was taken back does not explain the one in its place.
  await table.feed({ auction: '0c1,h1,', auction_b: 'n1c1h' })
  // Call 1 is now `h1` instead of `d1`, and the new list has no note for it.
  await table.feed({ bidexplain: [0, 'strong'] }, 2)
  expect((await cell(1)).title).toBe('')
})

test('a claim previews its score, and a word of the deal before does not stand', async () => {
  const table = await makeCards('bridge', 4, { records: { deal: { number: 1 }, contract: '2s4', claim: 'cancel' } })
  ;(await find(table, '.claimbox.visible .offer')).click()
  await table.feed({ claim: '9.!?' })
  ;(await find(table, '.claimbox .cover:not([hidden])')).click()
  const score = await find(table, '.claimpanel[open] .claimscore')
  // Ten tricks in four spades, not vulnerable: 4 × 30 and 300 for the game make 420. Nine are one
  // short, which costs 50.
  expect(score.textContent).toBe('+420')
  ;(await find(table, '.claimpanel [data-total="9"]')).click()
  expect(score.textContent).toBe('-50')
  ;(await find(table, '.doclaim')).click()
  expect(sentOf(table)).toEqual(['type=claim data="cancel"', 'type=claim data="9"'])
})

test("an operator's claim leaves no button behind", async () => {
  const game = { type: 'bridge', group: 'cards', sides: 4, operator: '7' }
  const table = await makeCards('bridge', 4, { uid: '7', records: { game, contract: '2s4' } })
  const claim = new Claim(table.game)
  claim.parse('9.!?')
  claim.panelClaim()
  // `close` does not bubble, so the listener catches it on its way down. It is set before the
  // click, or the event could be missed.
  const closed = new Promise(done => table.game.areas.playArea.addEventListener('close', done, { capture: true }))
  ;(await find(table, '.doclaim')).click()
  await closed
  await table.settle()
  expect([sentOf(table).at(-1), claim.holder.matches('.visible')]).toEqual(['type=claim data="10"', false])
})

test('the tray shows the auction, though its own record is behind or does not come', async () => {
  const table = await makeCards('bridge', 4, { records: { ...BIDDING, auction: '0c1,d1,2' } })
  const tray = await find(table, 'ozu-tray')
  // The cards are read line by line, seat by seat. That equals the order of the auction here
  // because no seat has called twice.
  const calls = () => [...tray.querySelectorAll<HTMLElement>('.tray_bid')].map(({ dataset }) => dataset.code).join()
  await expect.poll(calls).toBe('c1,d1')
  // The grid's auction now has three calls and `auction_b` still two, so the tray goes by the
  // longer one.
  await table.feed({ auction: '!1s', auction_b: 'n1c1d' })
  await expect.poll(calls).toBe('c1,d1,s1')
  // Of the next deal the service tells the auction alone.
  for (const record of [{ event: 'newdeal' }, { auction: '1' }, { auction: '!1h' }]) await table.feed(record)
  await expect.poll(calls).toBe('h1')
})

test('a press on the auction begins a puzzle, and opens no window that explains nothing', async () => {
  let isStarting = true
  // True for the first press and false after it, until `isStarting` is set again.
  const auctionClick = () => isStarting && !(isStarting = false)
  const solo = { move: () => true, auctionClick }
  const records = { ...BIDDING, auction: '0c1,d1,2', auction_b: 'n1c1d' }
  const table = await makeCards('bridge', 4, { solo, records })
  const isExplaining = () => table.game.areas.playZone.querySelector('#bidexplain[open]') !== null
  for (const call of ['.auction.centered [data-bidno="1"]', '.tray_bid[data-bidno="1"]']) {
    isStarting = true
    const element = await find(table, call)
    element.click()
    await table.settle()
    // The press was used up by the puzzle, and call 1 has no note, so no window opened.
    expect([isStarting, isExplaining()]).toEqual([false, false])
  }
  ;(await find(table, '.tray_bid[data-bidno="1"]')).click()
  await expect.poll(isExplaining).toBe(true)
})

test('the seats say what the auction tells of them, unless the service does', async () => {
  const table = await makeCards('pref', 3, { records: { ...BIDDING, hands: '10,10,10', auction: '0s6,pass,c6,' } })
  const said = () => table.game.seats.all.slice(0, 3).map(({ bid }) => bid)
  // Seat 0 is to call again, so its `s6` is left out.
  await expect.poll(said).toEqual(['', 'pass', 'c6'])
  await table.feed({ state: 'cardplay' })
  expect(said()).toEqual(['', '', ''])
  // The service's own `bids` win over the auction, which would give `pass` for seat 1.
  await table.feed({ state: 'bidding', bids: ',,c6' })
  expect(said()).toEqual(['', '', 'c6'])
})

test('a previewed auction outlasts the next card, and goes after its time', async () => {
  const hands = `${DEAL[0]},13,${DEAL[2]},13`
  const table = await makeCards('bridge', 4, { records: { hands, contract: '2s1', auction: '2s1,pass,pass,pass' } })
  await find(table, 'ozu-tray')
  await table.feed({ auctionpreview: 1 })
  await find(table, '.floatingauction.shown')
  await table.feed({ cardmove: '3d9' })
  await table.settle()
  const { playZone } = table.game.areas
  expect(playZone.querySelector('.floatingauction.shown')).not.toBeNull()
  // The preview stands for `PREVIEW_MS`, 5000 in the view; a longer one there needs a longer step
  // here.
  await table.clock.advance(5000)
  await table.settle()
  expect([playZone.querySelector('.floatingauction.shown'), playZone.dataset.centerauctionvisible]).toEqual([null, ''])
})

// Up to three cards give the bids 0 to 3, without the excepted 2.
test.each([
  [{ type: 'updown', cardscount: 3, except: [2] }, ['0', '1', '3']],
  [{ type: 'coinche' }, ['double', 'pass']],
])('the box for %j offers %j', async (bidbox, codes) => {
  const table = await makeCards('bridge', 4, { records: { ...BIDDING, bidbox } })
  // On a slow new line the state may come last.
  await table.feed({ state: '' })
  await table.feed({ state: 'bidding' })
  const buttons = [...(await find(table, '.bidbox.visible')).querySelectorAll<HTMLElement>('button:enabled')]
  expect(buttons.map(({ dataset }) => dataset.code)).toEqual(codes)
  buttons.at(-1)!.click()
  expect(sentOf(table)).toEqual([`type=move data="bid ${codes.at(-1)}"`])
})
