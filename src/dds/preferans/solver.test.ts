/*
 * Checks the solver against a plain search that plays out all lines of small random endings, then
 * pins the grouping and order of plays, what is remembered between questions, and the code and
 * message of refusals. `drawEnding` gives the same cards twice: as board text for the solver and
 * as lists for `everyLine`, which shares none of the solver's card or search code. The draws are
 * seeded, so a failing deal comes back in the next run.
 */
import { describe, expect, it } from 'vitest'
import { seededRandom } from '../../base/clock'
import { SEATS, STRAINS, type Strain } from './board'
import { type NextPlays, PreferansSolver } from './solver'

const RANKS = '789TJQKA'
const SUITS = 'SHDC'

describe('every strain and declarer, against every line of play', () => {
  it.each([
    { tricks: 1, deals: 30 },
    { tricks: 2, deals: 150 },
    { tricks: 3, deals: 60 },
    { tricks: 4, deals: 10 },
    { tricks: 5, deals: 1 },
  ])('$deals deals with $tricks tricks left', ({ tricks, deals }) => {
    // One solver serves all deals of a size, so its table is carried across strains, declarers and
    // deals; an entry wrongly kept or shared can show up as a wrong value.
    const solver = new PreferansSolver()
    const random = dice(tricks)
    for (let n = 0; n < deals; n++) {
      const ending = drawEnding(tricks, random)
      for (const trump of STRAINS) {
        for (const declarer of ending.players) {
          const { plays } = solver.nextPlays(ending.board, trump, ending.plays, SEATS[declarer])
          // Equal cards are spread out again to one entry per legal card, so a card that is
          // missing or stands in the wrong group fails the comparison too.
          const found = plays.flatMap(play =>
            [play.rank, ...play.equals].map((rank): [string, number] => [rank + play.suit, play.declarerTricks]),
          )
          expect(new Map(found), `${ending.board} ${ending.plays} ${trump} ${declarer}`).toEqual(
            everyLine(ending, trump, declarer),
          )
        }
      }
    }
  })
})

const question = { action: 'nextPlays', board: 'N:A... K... Q... -', trump: 'N', declarer: 'N' }

it.each([
  ['a card out of play separates nothing', { board: 'N:KJ... A9... - T8...' }, 'KJS 1/1'],
  ['one on the table does', { board: 'W:Q8... KJ... A9... -', plays: ['qs'] }, 'KS 1/1, JS 0/0'],
  ['a defender counts his side’s tricks', { board: 'W:A..A.8 K.K..7 9.9..A -', plays: ['AS'], declarer: 3 }, 'KS 1/2'],
  ['misère: the fewest tricks first', { board: 'N:A..7. ..8.8 - ..9.9', trump: 'm' }, '7D 0/0, AS 2/2'],
  ['trumps first among equals', { board: 'N:A.A.A.A K987... - QT.7.8.', trump: 'D' }, 'AD 4/4, AS 4/4, AH 4/4, AC 3/3'],
])('lists equal cards once and the best first: %s', (_, change, expected) => {
  const answer = new PreferansSolver().handle({ ...question, ...change }) as NextPlays
  // `KS 1/2` is the king of spades with one trick for the mover's side and two for the declarer:
  // three tricks are left, so the defenders get 3 - 2 = 1.
  const plays = answer.plays.map(
    ({ suit, rank, equals, score, declarerTricks }) => `${rank}${equals.join('')}${suit} ${score}/${declarerTricks}`,
  )
  expect(plays.join(', ')).toBe(expected)
})

it('remembers answers, and positions until other cards are dealt', () => {
  const solver = new PreferansSolver()
  const ask = (board: string) => solver.nextPlays(board, 'S', [], 'N')
  const deal = 'N:AT8.K9.QJ. K97.QJ.AK. - QJ.A8.T98.'
  const answer = ask(deal)
  const { entries, levels } = solver.stats()
  expect(entries).toBeGreaterThan(10)
  expect(levels.reduce((sum, level) => sum + level)).toBe(entries)
  expect(ask(deal)).toBe(answer)
  // Answers are found by the text of the question, so the same deal in lower case is worked out
  // anew.
  expect(ask(deal.toLowerCase())).not.toBe(answer)
  // This board only drops cards from the one before, so the table stays.
  ask('N:T8.K9.QJ. 97.QJ.AK. - J.A8.T98.')
  expect(solver.stats().entries).toBeGreaterThanOrEqual(entries)
  // The ace, king and queen of spades were in the first deal but not in the second board. The
  // solver compares with the latest board alone, so their return clears the table. With two tricks
  // left nothing is stored again, as a last trick is decided without an entry.
  ask('N:A7... K8... Q9...')
  expect(solver.stats().entries).toBeLessThan(5)
})

// The declarer is checked before the leader, the card counts and the plays, and the first failure
// is the answer. That is why the board with an empty first hand names E: the default N has no
// cards and would stop at -202 instead of -203.
it.each([
  [{ board: 7 }, -201, 'board must be a PBN string'],
  [{ board: 'X:A... K... Q...' }, -201, 'Invalid PBN board: X:A... K... Q...'],
  [{ board: 'N:A... K...' }, -201, 'Need 3 or 4 hands in PBN'],
  [{ board: 'N:A... K.. Q...' }, -201, 'Invalid hand K..'],
  [{ board: 'N:A... K... 6...' }, -12, 'Invalid rank 6 (preferans deck is 7..A)'],
  [{ board: 'N:A... K... a...' }, -13, 'Card AS appears twice'],
  [{ board: 'N:A... K... Q... J...' }, -14, 'Preferans needs exactly 3 hands with cards, got 4'],
  [{ board: 'N:- - - -' }, -14, 'Preferans needs exactly 3 hands with cards, got 0'],
  [{ board: 'N:A... K... QJ...' }, -14, 'Wrong number of remaining cards in a hand'],
  [{ board: 'N:- A... K... Q...', declarer: 'E' }, -203, 'The board must start with the seat leading the trick'],
  [{ trump: 'X' }, -10, 'Invalid trump X'],
  [{ declarer: 'W' }, -202, 'declarer must be a seat with cards'],
  [{ declarer: undefined }, -202, 'declarer must be a seat with cards'],
  [{ plays: ['KS', 'QS', 'AS'] }, -204, 'A preferans trick has 3 cards: at most 2 can be played'],
  [{ plays: ['K'] }, -12, 'Invalid play K'],
  [{ plays: ['KX'] }, -12, 'Invalid suit X'],
  [
    { plays: ['KS'] },
    -205,
    'Played card KS is not in the hand of its player (the board keeps cards of the current trick)',
  ],
])('refuses %j', (change, error, message) => {
  expect(new PreferansSolver().handle({ ...question, ...change })).toEqual({ error, message })
})

interface Ending {
  board: string
  /** By seat. */
  hands: string[][]
  /** The three seats from the leader on. */
  players: number[]
  /**
   * Cards on the table, from the leader on; `hands` and `board` still hold them.
   */
  plays: string[]
}

/** Three small hands of a shuffled deck, up to two cards on the table. */
function drawEnding(tricks: number, random: (below: number) => number): Ending {
  const deck = [...SUITS].flatMap(suit => [...RANKS].map(rank => rank + suit))
  const leader = random(4)
  // One to three steps on from the leader, so the leader has cards: from seat 2 the idle seat is
  // 3, 0 or 1.
  const idle = (leader + 1 + random(3)) % 4
  const order = [0, 1, 2, 3].map(step => (leader + step) % 4)
  const players = order.filter(seat => seat !== idle)
  const hands = SEATS.map((_, seat) =>
    seat === idle ? [] : Array.from({ length: tricks }, () => deck.splice(random(deck.length), 1)[0]!),
  )
  const plays: string[] = []
  for (const seat of players.slice(0, random(3))) {
    // Drawn before a strain is chosen, so these cards follow suit if they can but need not be
    // trumps otherwise. The solver asks only that each is in its player's hand.
    const legal = legalOf(hands[seat]!, plays[0], 'N')
    plays.push(legal[random(legal.length)]!)
  }
  return { board: `${SEATS[leader]}:${order.map(seat => handText(hands[seat]!)).join(' ')}`, hands, players, plays }
}

function handText(hand: string[]): string {
  const suits = [...SUITS].map(suit => hand.filter(card => card[1] === suit).map(card => card[0]))
  return hand.length > 0 ? suits.map(ranks => ranks.join('')).join('.') : '-'
}

/**
 * The led suit if the hand has it, else trumps, else any card: with hearts led and spades as
 * trumps, 8S and 9D leave only 8S. N and M match no card's suit, so there a void hand plays
 * freely, as does a leader.
 */
function legalOf(hand: string[], led: string | undefined, trump: Strain): string[] {
  const following = hand.filter(card => card[1] === led?.[1])
  const trumps = led ? hand.filter(card => card[1] === trump) : []
  return [following, trumps, hand].find(cards => cards.length > 0) ?? []
}

const beats = (card: string, best: string, trump: Strain): boolean =>
  card[1] === best[1] ? RANKS.indexOf(card[0]!) > RANKS.indexOf(best[0]!) : card[1] === trump

/** The declarer's tricks after each legal card, found by playing out all that can happen. */
function everyLine({ hands, players, plays }: Ending, trump: Strain, declarer: number): Map<string, number> {
  const known = new Map<string, number>()

  const after = (left: string[][], table: string[], leader: number): number => {
    if (table.length < 3) return choose(left, table, leader)
    const best = table.reduce((ahead, card) => (beats(card, ahead, trump) ? card : ahead))
    // `indexOf` counts from the trick's leader, so the leader's place is added: led by place 2 and
    // won by the second card, (2 + 1) % 3 = 0.
    const winner = (leader + table.indexOf(best)) % 3
    return (players[winner] === declarer ? 1 : 0) + (left[0]!.length > 0 ? choose(left, [], winner) : 0)
  }
  const values = (left: string[][], table: string[], leader: number): [string, number][] => {
    const mover = (leader + table.length) % 3
    return legalOf(left[mover]!, table[0], trump).map(card => {
      const rest = left.map(hand => hand.filter(each => each !== card))
      return [card, after(rest, [...table, card], leader)]
    })
  }
  const choose = (left: string[][], table: string[], leader: number): number => {
    // Trump and declarer are left out of the key because `known` lives for one call, in which they
    // are fixed.
    const key = `${left.join('/')} ${table} ${leader}`
    const earlier = known.get(key)
    if (earlier !== undefined) return earlier
    const tricks = values(left, table, leader).map(([, value]) => value)
    const isDeclarer = players[(leader + table.length) % 3] === declarer
    // The declarer wants the most tricks and the defenders the fewest; misère turns both round. A
    // defender in misère compares false with false and so takes the maximum.
    const best = isDeclarer === (trump !== 'M') ? Math.max(...tricks) : Math.min(...tricks)
    known.set(key, best)
    return best
  }

  // Here a played card leaves its hand, unlike on the board, or it could be played twice.
  const left = players.map(seat => hands[seat]!.filter(card => !plays.includes(card)))
  return new Map(values(left, plays, 0))
}

/** Draws below a limit, the same in every run. */
function dice(seed: number): (below: number) => number {
  const random = seededRandom(seed)
  return below => Math.floor(random() * below)
}
