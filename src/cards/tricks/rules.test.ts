/*
 * Checks the rules of the card table with small cases: reading records, holding back hand updates,
 * premoves, leads during a pause, double-dummy marks and the learnt quiet time. The table-driven
 * tests start from one full set of facts and let each row override a few, so a row shows what
 * changes the answer. Held updates run on a `ManualClock`, which moves only when the test advances
 * it.
 */
import { describe, expect, test } from 'vitest'
import { ManualClock } from '../../base/clock'
import { Scope } from '../../base/scope'
import { playResults, solutionMarks } from './bridge/dd-marks'
import { HandHolds } from './hands/holds'
import { canPremove, type InstantFacts, instantMoveRefusal, type PremoveFacts } from './input/rules'
import { CARD_RECORDS, readCardMove, readMove, readNextPlay, readPack, readTrick, readTrickEnd } from './records'
import { learn, readRevealRecord } from './reveal'

describe('readers', () => {
  test('take anything without throwing', () => {
    // Goes through the whole record table, so a reader added there is covered at once. The last
    // value has the right field names with the wrong contents.
    for (const read of Object.values(CARD_RECORDS)) {
      for (const raw of [undefined, null, 0, '', 'x', true, [], [null], { on: 5, plays: [null], lines: 3 }]) {
        expect(() => read(raw)).not.toThrow()
      }
    }
  })

  test('tricks, moves and packs', () => {
    expect(readTrick('*3h4,sa')).toEqual([
      { place: 3, cards: 'h4' },
      { place: 4, cards: 'sa' },
    ])
    // The first digit is the seat, so 266 is seat 2 with the cards "66". The number 0 is a bare
    // seat 0 that takes its card back, not an empty value.
    expect([0, 266, '1hk:trash'].map(readCardMove)).toMatchObject([
      { seat: 0, isTakeBack: true },
      { seat: 2, isTakeBack: false, cards: '66' },
      { seat: 1, cards: 'hk', target: 'trash' },
    ])
    expect([0, { plno: 0, next: 0, next_real: 2 }].map(readTrickEnd)).toMatchObject([
      { taker: 0, player: 0 },
      { taker: 0, next: 0, player: 2 },
    ])
    // A count of 0 is dropped, while a count that already has its "?" is joined as it stands.
    expect(['sa,12', 'sa,?3', 'sa,0', 20].map(readPack)).toEqual(['sa?12', 'sa?3', 'sa', '20'])
    // Without a `plno` the seat is taken from the front of the entry. Names of specials turn to
    // small letters, but captions keep theirs.
    expect(readMove({ on: { cards: '1:sa:B10+B11' }, special: 'Beru,hvatit:{Pass}' })).toMatchObject({
      on: { entries: [{ seat: 1, cards: 'sa', targets: 'B10+B11' }] },
      special: new Map([
        ['beru', ''],
        ['hvatit', '{Pass}'],
      ]),
    })
  })

  test('an optional list that comes empty is none', () => {
    // An empty array is truthy, so `givenList` has to look at its length; otherwise "no lines
    // given" would read as a list of none.
    const move = readMove({ on: { cards: 'sa', groups: null } })
    const [battle, nextPlay] = [CARD_RECORDS.battle({ lines: [] }), readNextPlay({ plays: [] })]
    expect([move?.on?.groups, battle?.lines, nextPlay?.plays]).toEqual([undefined, undefined, undefined])
  })
})

// The hand is held twice, so one release lets only the oldest update "a" through. When the 2000 ms
// are over, "b" is passed over because "c" is newer for the same view, while "?3" belongs to
// another view and survives.
test('a held hand takes one update for each landed card, and at last the newest of each view', async () => {
  const clock = new ManualClock()
  const applied: string[] = []
  const holds = new HandHolds(clock, new Scope(), update => applied.push(update.value))
  holds.hold(0, 2000)
  holds.hold(0, 2000)
  for (const value of ['a', 'b', 'c']) holds.offer({ seat: 0, value, view: '0' })
  holds.offer({ seat: 0, value: '?3', view: undefined })
  holds.release(0)
  expect(applied).toEqual(['a'])
  await clock.advance(2000)
  expect(applied).toEqual(['a', 'c', '?3'])
})

// Seat 2 is ours. With declarer 0 it is the dummy and may not premove; as declarer it may do so
// for the dummy in seat 0.
test.each<[string, Partial<PremoveFacts>, boolean]>([
  ['s', {}, true],
  ['h', {}, false],
  ['h', { led: 'c' }, true],
  ['s', { hasPlayed: true }, false],
  ['s', { declarer: 0 }, false],
  ['s', { declarer: 2, seat: 0 }, true],
  ['d', { game: 'preferans', led: 'c', strain: 'h' }, false],
  ['d', { game: 'preferans', led: 'c', strain: 'n' }, true],
])('premove of a card of %s with %o: %s', (suit, more, allowed) => {
  // The hand has no clubs. When clubs are led, bridge therefore allows any suit, but preferans
  // demands a trump: a diamond fails while hearts are trumps and passes with strain "n".
  const holdsSuit = (held: string) => 'shd'.includes(held)
  const facts = { game: 'bridge', mySeat: 2, seat: 2, declarer: 1, strain: 's', led: 's', hasPlayed: false } as const
  expect(canPremove(suit, { ...facts, holdsSuit, ...more })).toBe(allowed)
})

// The first row changes nothing and is allowed. In the last, seat 2 plays for hand 0, so a card
// from its own hand cannot be the lead.
test.each<[Partial<InstantFacts>, string]>([
  [{}, ''],
  [{ pause: { hand: 0, real: 2, until: 0 } }, 'no pause in trickdone'],
  [{ game: 'preferans' }, 'pref: hand 0, contract s4'],
  [{ trickCounts: ['7', '6'], isMoveOn: true }, 'all tricks taken (7,6)'],
  [{ cardSeat: 2 }, 'card of hand 2, lead of hand 0'],
])('a lead during the pause with %o: "%s"', (more, refusal) => {
  const facts: InstantFacts = {
    ...{ isOffered: true, isPending: false, isSolo: false, isOperator: false, isVugraph: false, isMoveOn: false },
    ...{ state: 'cardplay', game: 'bridge', contract: 's4', mySeat: 2, trickCounts: ['1', '0'] },
    ...{ pause: { hand: 0, real: 2, until: 1 }, cardSeat: 0, cardOwner: '0', isNextTrickOn: false },
  }
  expect(instantMoveRefusal({ ...facts, ...more })).toBe(refusal)
})

test('double-dummy marks', () => {
  // A single best card gets "!" and the others stay bare; when two share the best result, the
  // worse ones get "?" instead.
  const marks = (tricks: number[]) => solutionMarks({ cards: '', marks: [], tricks, best: 3 }, 4).join()
  expect([marks([3, 2, 2, 2]), marks([3, 3, 2, 1])]).toEqual(['!,,,', ',,?,?'])
  // `readNextPlay` joins suit, rank and equals in small letters: S, A and K give "sak", and
  // without equals H and 2 give "h2".
  const plays = [
    { suit: 'S', rank: 'A', equals: ['K'], score: 2 },
    { suit: 'H', rank: '2', score: 1 },
  ]
  expect(playResults(readNextPlay({ plays, next: 1, trickstaken: 5, level: 9 })!, 2, 8)).toEqual([
    { cards: 'sak', result: '+2', isBest: true },
    { cards: 'h2', result: '+3', isBest: false },
  ])
})

test('the quiet time before the first frame is learnt', () => {
  // 250 is out of range, so learning starts at 50. Four misses give 75, 112.5 rounded to 113,
  // 169.5 rounded to 170, and 255 cut to 200; only the third clean show then takes off 10.
  let record = readRevealRecord({ q: 250 })
  const times = [true, true, true, true, false, false, false].map(isMiss => (record = learn(record, isMiss)).q)
  expect(times).toEqual([75, 113, 170, 200, 200, 200, 190])
})

test('a place or a seat count that no table has is not read', () => {
  // 2 ** 31 is a whole number, so it is the upper bound in `readSeat` that turns it away. Its slot
  // stays as undefined, which keeps the positions in step with the cards.
  expect(CARD_RECORDS.bmove({ cards: 'sasksq', on: [0, 5, 2 ** 31] })?.on).toEqual([0, 5, undefined])
  expect([4, 2 ** 31].map(sides => CARD_RECORDS.game({ sides })?.sides)).toEqual([4, undefined])
})
