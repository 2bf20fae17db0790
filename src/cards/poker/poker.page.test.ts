/*
 * Plays whole poker tables in a real page: a test feeds records to a table, presses its controls
 * and compares what was sent and what is shown. The user is player 103 in seat 2, counted from 0.
 * What the service answers is whatever `t.reply` holds, so a test sets it before the press or
 * record that asks; a promise left open there stands for an answer still on its way. Time runs on
 * the table's own clock, and some tests also fake `performance.now`. Settling after a feed or
 * press lets pending work finish before anything is checked.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { Bus } from '../../base/bus'
import { fillSlot } from '../../base/slots'
import { stored } from '../../base/storage'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { isVisible } from '../../runtime/kit/elements'
import { watchPresses } from '../../runtime/kit/press'
import { makeTable, type TestTableOptions } from '../../table/table.fixture'
import { Betting } from './controls/betting'
import { Poker } from './poker'
import '../../styles/cards.css'
import '../../styles/poker.css'

const GAME = { id: 'POK_TEXAS', type: 'poker', group: 'poker', sides: 6, pokermoney: 'cash', currsymbol: 'DEMO' }
/**
 * Lists go by seat, with "*" for a free one: seat 0 has 1000 and the user in seat 2 has 1500,
 * which is 75 big blinds of 20.
 */
const SEATED = { game: GAME, players: '101:Ann,*,103:Me,*,*,*', blinds: { big: 20 }, cash: '1000,,1500', indeal: 5 }
/**
 * Neither end is a whole number of big blinds, 333 / 20 being 16.65, so an amount rounded for
 * display would show up in what is sent.
 */
const SLIDER = { min: 333, max: 1234, precision: 1 }

/**
 * Options replace the defaults whole: a test that passes `records` spreads SEATED itself to keep
 * the rest.
 */
async function makePoker(options: TestTableOptions = {}) {
  const t = await makeTable({ uid: '103', records: SEATED, ...options })
  const poker = new Poker(t.game)
  // The unit is kept in storage, which outlives the table, so a test that switched to big blinds
  // would hand them on to the next.
  onTestFinished(() => stored.remove('pokershowingmode'))
  await t.settle()
  const find = <E extends HTMLElement = HTMLInputElement>(selector: string) => poker.panel.querySelector<E>(selector)!
  const press = async (selector: string) => {
    find(selector).click()
    await t.settle()
  }
  // The decoded data of the moves sent so far, in order. Lines of other types, such as a
  // registration, drop out.
  const moves = () => t.sent.flatMap(line => /type=move .*data="(.*)"/.exec(line)?.[1] ?? []).map(decodeURIComponent)
  return { t, poker, find, press, moves }
}

// The field shows 16.65 big blinds as 17, yet 333 is sent. A turn of the wheel over the body
// leaves the amount as it was; the same turn over the view runs into the slider's upper end, 1234.
it('sends exact amounts while it shows big blinds, and takes the wheel only over the table', async () => {
  const { t, poker, find, press, moves } = await makePoker()
  await t.feed({ move: { fold: 1, callcheck: 20, raise: 333, slider: SLIDER } }, 2)
  await press('[plno="2"].play_cash')
  expect([find('[plno="2"].play_cash').textContent, find('[name=bet_amount]').value]).toEqual(['75 BB', '17'])
  await press('[name=bet_go]')
  const turn = (target: Element) => target.dispatchEvent(new WheelEvent('wheel', { deltaY: 5000, bubbles: true }))
  turn(document.body)
  await press('[name=bet_go]')
  turn(poker.viewPanel)
  await press('[name=bet_go]')
  expect(moves()).toEqual(['bet 333', 'bet 333', 'bet 1234'])
})

it('calls the player to the next bet, though nobody else was named between', async () => {
  const { t, press } = await makePoker()
  await t.feed({ state: 'play', waiting: '2' })
  await t.feed({ move: { fold: 1, callcheck: 20 } }, 2)
  // Listening starts after the first offer, so the single call counted here belongs to the second,
  // which comes without a new `waiting`.
  const called = vi.fn()
  onTestFinished(Bus.on('wantsaction', called))
  await press('[name=call]')
  await t.feed({ move: { fold: 1, callcheck: 40 } }, 2)
  expect(called).toHaveBeenCalledOnce()
})

// The first repeat comes before any decision, so the chosen 1234 stays. The second comes after the
// bet was sent, so the amount is back at the offered 333.
it('keeps the chosen amount when the same offer is told again, and forgets it with the decision', async () => {
  const { poker, press, moves } = await makePoker()
  const offer = {
    fold: true,
    callcheck: '20',
    raise: 333,
    slider: SLIDER,
    buttons: undefined,
    dochoice: false,
    lastchoice: '',
  }
  // The offers go straight to the betting part, which leaves the test in charge of exactly when
  // the same one is told twice.
  const betting = poker.parts.find(part => part instanceof Betting)!
  betting.route_move(offer)
  await press('[name=bet_fast]')
  // A copy is a new object with equal content, so a comparison by identity would take it for
  // another offer.
  betting.route_move({ ...offer })
  await press('[name=bet_go]')
  betting.route_move({ ...offer })
  await press('[name=bet_go]')
  expect(moves()).toEqual(['bet 1234', 'bet 333'])
})

it('forgets an amount that was picked for another street, though the same is offered', async () => {
  const { t, find, press } = await makePoker()
  await t.feed({ flops: ['sahkd2'], move: { fold: 1, callcheck: 'Check', raise: 333, slider: SLIDER } })
  await press('[name=bet_fast]')
  // A record about another player's chips must not clear the choice; the fourth board card below
  // must, though no new offer comes with it.
  await t.feed({ cash: '700,,1500' })
  expect(find('[name=bet_go]').textContent).toContain('1234')
  await t.feed({ flops: ['sahkd2c7'] })
  expect(find('[name=bet_go]').textContent).toContain('333')
})

// On the first street the two presses are 20 ms apart and both count, giving "bet 1234". On the
// next a single click calls. On the last the click has a count of 2, as the second half of a
// double click would, and is not sent.
it('counts a press on the amount that was just chosen, and none that was meant for the last street', async () => {
  const { t, find, moves } = await makePoker()
  watchPresses(t.game.scope)
  let now = performance.now()
  // Both the current time and the time stamps of events read the same variable, so the age of a
  // press is exactly what the test makes it.
  const clocks = [vi.spyOn(performance, 'now'), vi.spyOn(Event.prototype, 'timeStamp', 'get')]
  for (const clock of clocks) clock.mockImplementation(() => now)
  onTestFinished(() => clocks.forEach(clock => clock.mockRestore()))
  // Unlike `element.click()`, this sends a pointerdown first and gives the click a position inside
  // the button and a click count.
  const click = async (selector: string, detail = 1) => {
    const button = find(selector)
    const { x, y } = button.getBoundingClientRect()
    button.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
    button.dispatchEvent(new PointerEvent('click', { bubbles: true, detail, clientX: x + 5, clientY: y + 5 }))
    now += 20
    await t.settle()
  }
  // Ends the last turn, then brings the new cards and offer. Waiting for a frame lets the page
  // draw them before the faked time moves on by 300 ms.
  const street = async (cards: string) => {
    await t.feed({ move: '' }, 2)
    await t.clock.advance(600)
    await t.feed({ flops: [cards], move: { fold: 1, callcheck: 'Check', raise: 333, slider: SLIDER } })
    await new Promise(requestAnimationFrame)
    now += 300
  }
  await street('sahkd2')
  await t.feed({ cash: '700,,1500' })
  for (const button of ['bet_fast', 'bet_go']) await click(`[name=${button}]`)
  await street('sahkd2c7')
  await click('[name=call]')
  await street('sahkd2c7c8')
  await click('[name=call]', 2)
  expect(moves()).toEqual(['bet 1234', 'call'])
})

// An Enter straight after the new card sends nothing, as 700 was typed for the street before. The
// 800 typed on this street goes out at once, and the untouched 400 of the last offer goes out
// after a second in view.
it('takes no Enter for a raise whose amount nobody has read', async () => {
  const { t, find, moves } = await makePoker()
  const field = find('[name=bet_amount]')
  let now = performance.now()
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  // A read amount has been in view for 1000 ms of faked time; otherwise the key comes at the very
  // moment of the last change.
  const enter = (isRead: boolean) => {
    if (isRead) now += 1000
    field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }))
  }
  const type = (value: string) => Object.assign(field, { value }).dispatchEvent(new Event('input'))
  const offer = { fold: 1, callcheck: 'Check', raise: 333, slider: SLIDER }
  await t.feed({ flops: ['sahkd2'], move: offer })
  type('700')
  await t.feed({ flops: ['sahkd2c7'] })
  enter(false)
  expect(moves()).toEqual([])
  type('800')
  enter(false)
  await t.settle()
  await t.clock.advance(600)
  await t.feed({ flops: ['sahkd2c7c8'], move: { ...offer, raise: 400 } })
  enter(true)
  await t.settle()
  expect(moves()).toEqual(['bet 800', 'bet 400'])
})

it('takes one decision a turn, and the next also while the last has no answer', async () => {
  const { t, press, moves } = await makePoker()
  // This answer never comes, so nothing in the test can depend on a decision being confirmed.
  t.reply = new Promise(() => {})
  const turn = async (callcheck: number) => t.feed({ move: { fold: 1, callcheck } }, 2)
  await t.feed({ waiting: '2' })
  await turn(20)
  // Sitting out the next hand is no decision on this bet, so the table must go on waiting for one.
  await press('[name=sitoutnexthand]')
  expect(t.game.waitAction).toBe(true)
  // The first of the two ends the turn, and the fold is not sent.
  for (const decision of ['call', 'fold']) await press(`[name=${decision}]`)
  await t.feed({ move: '' }, 2)
  await turn(0)
  // Pressed as soon as the new offer is there, this call is not sent; the fold 600 ms later is.
  await press('[name=call]')
  await t.clock.advance(600)
  await press('[name=fold]')
  expect(t.game.waitAction).toBe(false)
  expect(moves()).toEqual(['sitoutnexthand 1', 'call', 'fold'])
})

// The empty stack alone asks for an offer, without a press. A refused buy leaves the panel open,
// and a refused tick on bet leaves call ticked; the second buy succeeds and closes the panel.
it('offers chips to an empty stack until a buy succeeds, and takes a refused tick back', async () => {
  const { t, find, press, moves } = await makePoker()
  t.reply = { min: 400, max: 2000, value: 1000, precision: 0.5, avail: 5000 }
  await t.feed({ cash: '1000,,0', prebuttons: 'kCp' })
  expect(find('[plno="2"].play_cash').textContent).toBe('All-In')
  t.reply = { ok: false }
  await press('[name=buy_go]')
  await press('[name=pre_bet]')
  expect([isVisible(find('.poker-buy')), find('[name=pre_bet]').checked, find('[name=pre_call]').checked]).toEqual([
    true,
    false,
    true,
  ])
  t.reply = { ok: true }
  await t.clock.advance(1000)
  await press('[name=buy_go]')
  expect(isVisible(find('.poker-buy'))).toBe(false)
  expect(moves()).toEqual(['webaskbuy', 'webbuy 1000', 'pre.bet.1', 'webbuy 1000'])

  // Whoever asks for chips and gets none is told why.
  const told = vi.fn()
  fillSlot('showResponse', told)
  t.reply = { ok: false, error: 'Closed for today' }
  await press('[name=askbuy]')
  expect(told.mock.lastCall?.[0]).toEqual(t.reply)
})

it.each([
  ['check', ['pre.check.1']],
  ['call', ['pre.call.1', 'pre.call.0']],
])('"%s" ticked ahead answers a raise that was on its way only when it answers any', async (name, sent) => {
  const { t, press, moves } = await makePoker()
  await t.feed({ prebuttons: 'kcp' })
  // The answer is held back so that the raise arrives while the tick is still on its way. Once it
  // comes, a ticked call is taken back with "pre.call.0", while a ticked check needs no second
  // message.
  const answer = Promise.withResolvers<Reply>()
  t.reply = answer.promise
  await press(`[name=pre_${name}]`)
  await t.feed({ bets: 'raise 60' })
  answer.resolve({ ok: true })
  await t.settle()
  expect(moves()).toEqual(sent)
})

// Four records with an empty stack make four requests, the first three waiting on one promise and
// the last on another. The earlier answer still opens the panel although a newer request is out;
// the later one arrives after the purchase and must not open it again.
it('takes the offer of chips also where each answer is later than the next bet, but none once chips are bought', async () => {
  const { t, find, press, moves } = await makePoker()
  const offer = Promise.withResolvers<Reply>()
  t.reply = offer.promise
  for (const cash of ['1000,,0', '980,,0', '960,,0']) {
    await t.feed({ cash })
    await t.clock.advance(2500)
  }
  const late = Promise.withResolvers<Reply>()
  t.reply = late.promise
  await t.feed({ cash: '940,,0' })
  const chips = { min: 400, max: 2000, value: 1000, precision: 1, avail: 5000 }
  offer.resolve(chips)
  await t.settle()
  expect([isVisible(find('.poker-buy')), moves().length]).toEqual([true, 4])
  t.reply = { ok: true }
  await press('[name=buy_go]')
  late.resolve(chips)
  await t.settle()
  expect(isVisible(find('.poker-buy'))).toBe(false)
})

// The lone 7 is below the minimum of 400 but still being typed, so another player's bet must not
// correct it. With a precision of 1, "750,5" is sent as 750. Once closed, the panel stays closed
// while the stack is empty, and opens again only after the stack has held chips in between.
it('leaves the amount that is being typed alone while others bet, and a closed panel closed', async () => {
  const { t, find, press, moves } = await makePoker()
  t.reply = { min: 400, max: 2000, value: 2000, precision: 1, avail: 5000 }
  await t.feed({ cash: '1000,,0' })
  const type = (text: string) =>
    Object.assign(find('[name=buy_amount]'), { value: text }).dispatchEvent(new Event('input'))
  type('7')
  await t.feed({ cash: '980,,0' })
  expect(find('[name=buy_amount]').value).toBe('7')
  type('750,5')
  await press('[name=buy_go]')
  expect(moves().at(-1)).toBe('webbuy 750')
  await press('[name=closebuy]')
  await t.feed({ cash: '960,,0' })
  expect(isVisible(find('.poker-buy'))).toBe(false)
  await t.feed({ cash: '960,,20' })
  await t.feed({ cash: '960,,0' })
  expect(isVisible(find('.poker-buy'))).toBe(true)
  // Bought in another tab.
  await t.feed({ cash: '960,,1000' })
  expect(isVisible(find('.poker-buy'))).toBe(false)
})

it('sells chips again at once when those came whose answer was lost, and are lost too', async () => {
  const { t, press, moves } = await makePoker()
  const offer = { min: 400, max: 2000, value: 1000, precision: 1, avail: 5000 }
  t.reply = offer
  await t.feed({ cash: '1000,,0' })
  // The connection broke before an answer, so this alone does not tell whether the chips were
  // bought; the stack of 1000 below does.
  t.reply = { ok: false, failure: 'gate: connection lost' }
  await press('[name=buy_go]')
  t.reply = offer
  // After a reload the stack may be told before the seat.
  await t.feed({ players: '101:Ann,*,*,*,*,*' })
  await t.feed({ cash: '1000,,1000' })
  await t.feed({ players: SEATED.players })
  // The clock is not advanced anywhere in this test, so the new offer and the second buy cannot
  // come from a wait that ran out.
  await t.feed({ cash: '1000,,0' })
  await press('[name=buy_go]')
  expect(moves()).toEqual(['webaskbuy', 'webbuy 1000', 'webaskbuy', 'webbuy 1000'])
})

// The refused press leaves the button in place. Of the two presses after it only one sends a
// registration, which makes two in all, and the button goes when the user's entry says "play".
it('offers a re-entry to a player who is out, until the service has taken it', async () => {
  const { t, find, press } = await makePoker({ records: { ...SEATED, game: { ...GAME, tour: { id: 77 } } } })
  const enter = (entry: unknown) => wsGate.setLocal(`user_${session.uid}`, { event_77: entry })
  // The gate is shared by the whole module and not by one table, so the entry has to be cleared
  // for the tests that follow.
  onTestFinished(() => enter(''))
  enter({ state: 'out' })
  wsGate.setLocal('event_77', { canreg: '1', full: { reentry: { price: 200 } } })
  await t.settle()
  expect(find('[name=register]').textContent).toContain('200')
  t.reply = { ok: false }
  await press('[name=register]')
  expect(t.sent).toContain('type=register event=77 on=1')
  expect(isVisible(find('[name=register]'))).toBe(true)
  t.reply = { ok: true }
  const entries = () => t.sent.filter(line => line.startsWith('type=register')).length
  // The second press comes before the entry that the first has paid.
  for (const _ of 'ab') await press('[name=register]')
  expect(entries()).toBe(2)
  enter({ state: 'play' })
  await t.settle()
  expect(isVisible(find('[name=register]'))).toBe(false)
})

// The public record announces two cards for the user's seat as "?2", and the hand stays at "0"
// until the user's own view brings "sahk"; the other player's two are drawn from the public
// record. In the log the image and the link vanish, but the link's text stays.
it('shows my own cards from my view alone, and keeps only harmless markup in the log', async () => {
  const { t, poker, find } = await makePoker()
  await t.feed({ '0_cardhand': '2', '2_cardhand': '?2', deallog: '<img src=x onerror=1><a href=x>Ann</a> <b>60</b>' })
  const hands = () => [0, 2].map(seat => poker.seats.boxes[seat]!.hand.str)
  expect(hands()).toEqual(['2', '0'])
  await t.feed({ '2_cardhand': 'sahk' }, 2)
  expect(hands()).toEqual(['2', 'sahk'])
  expect([find('.poker-log').textContent, find('.poker-log :is(img, a)')]).toEqual(['Ann 60', null])
})

// The public "?2" arrives last here and must not replace cards that the user's own view has
// already named.
it('shows my cards also when they come before the public word of the new deal', async () => {
  const { t, poker } = await makePoker()
  await t.feed({ '2_cardhand': '?2' })
  await t.feed({ '2_cardhand': '' })
  await t.feed({ '2_cardhand': 'sahk' }, 2)
  await t.feed({ '2_cardhand': '?2' })
  expect(poker.seats.boxes[2]!.hand.str).toBe('sahk')
})

// While nothing is typed the field follows the offers, 1000 and then 600. After 777 has been
// typed, an offer of 900 no longer changes it.
it("suggests each offer's own amount until the user has chosen one", async () => {
  const { t, poker, find } = await makePoker()
  const suggested = async (value: number) => {
    t.reply = { min: 400, max: 2000, value, precision: 1, avail: 5000 }
    void poker.buyIn.checkBuy(true)
    await t.settle()
    return find('[name=buy_amount]').value
  }
  expect([await suggested(1000), await suggested(600)]).toEqual(['1000', '600'])
  Object.assign(find('[name=buy_amount]'), { value: '777' }).dispatchEvent(new Event('input'))
  expect(await suggested(900)).toBe('777')
})

// Seats at a table of nine sides on a view of 375 by 740, with long bets before every player,
// leave the least room; the numbers of players take the layout through its different seatings.
it.each([3, 4, 5, 6, 7, 8])(
  'nothing covers a bet or the pot on a phone with %i players, one of them away',
  async count => {
    const players = ['103:Me', ...Array.from({ length: count - 1 }, (_, at) => `${201 + at}:P${at}`)].join()
    const bets = Array<string>(count).fill('raise All-In 222000').join()
    const records = {
      ...SEATED,
      game: { ...GAME, sides: 9 },
      players,
      bets,
      indeal: 0,
      dealerbutton: 1,
      outs: 1,
      pot: { bank: 480 },
    }
    const { t, poker } = await makePoker({ width: 375, height: 740, records })
    await t.feed({ flops: ['s2d3c4h5h6'] })
    const box = (element: Element) => element.getBoundingClientRect()
    // Compares every pair once and returns the later element of each pair that overlaps. The
    // comparisons are strict, so a box ending at 100 and one starting at 100 do not meet.
    const covered = () => {
      const others = poker.panel.querySelectorAll('.play_bet.visible, .poker-dealer, .poker-pot, .iamback.visible')
      const all = [poker.centre.flopsHolder, ...others]
      const meets = (one: DOMRect, other: DOMRect) =>
        one.left < other.right && one.right > other.left && one.top < other.bottom && one.bottom > other.top
      return all.flatMap((one, at) => all.slice(at + 1).filter(other => meets(box(one), box(other))))
    }
    // Polls because sizes and places settle over several frames. The width check keeps a board
    // that has not been drawn yet from passing as uncovered.
    await expect.poll(() => [box(poker.centre.flopsHolder).width > 100, covered()]).toEqual([true, []])
  },
)

// Frame n is the state after n pieces of the protocol. After three, seat 0 has bet 120 of its 1000
// and holds 880; after six the bets are in the pot and three cards lie on the board; after eight
// there are four. The frames are visited out of order, so steps back must restore bets, stacks and
// cards as well.
it('replays a deal forwards and backwards', async () => {
  const { t, poker } = await makePoker({ records: { ...SEATED, bets: '' } })
  await poker.parseProto('GNLNH-0B60-0B60-2C120-P240-Fsakhd2-2H-Fc3', {})
  const at = (frame: number) => {
    t.game.replay.protocol!.goFrame(frame, 'no')
    return [poker.seats.arrbets[0], t.game.stakes.cash[0], poker.centre.flop[0]!.count]
  }
  expect([3, 8, 6, 2, 0].map(at)).toEqual([
    ['raise 120', '880', 0],
    [undefined, '880', 4],
    [undefined, '880', 3],
    ['raise 60', '940', 0],
    [undefined, '1000', 0],
  ])
})

it('gives the board its cards back when a hand of the last deal has held them for a moment', async () => {
  const { t, poker } = await makePoker()
  await t.feed({ '2_cardhand': '' })
  await t.feed({ '2_cardhand': 'htd4' }, 2)
  // The user's hand still shows ht and d4 from the last deal when the board names the same two,
  // and the record that empties that hand comes in the same feed.
  await t.feed({ flops: ['htd4sq'], '2_cardhand': '?2' })
  await t.feed({ '2_cardhand': 'sask' }, 2)
  expect(poker.centre.flop[0]!.cards.map(card => card.str)).toEqual(['ht', 'd4', 'sq'])
})
