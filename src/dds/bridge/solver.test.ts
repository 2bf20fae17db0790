/*
 * Checks the solver's answers against recorded deals, against a plain search that tries
 * everything, and against written-out answers for small or faulty questions. One solver is loaded
 * before the tests and shared by most of them; tests of another build or of a broken engine attach
 * their own. Answers group touching cards, so helpers spread them out before scores are compared
 * card by card. The last test compares the stored engine with a fresh compile.
 */
import { readFileSync } from 'node:fs'
import { beforeAll, describe, expect, test } from 'vitest'
import { seededRandom } from '../../base/clock'
import { RANKS, SEATS, type Strain, SUITS } from './board'
import { Engine } from './engine'
import { compileEngine } from './engine/build.mjs'
import { bestTricks } from './plain-search.fixture'
import { ALL, ALL_BEST, BEST, DDSolver, type NextPlays } from './solver'

interface Known {
  readonly board: string
  readonly table: unknown
  readonly trump: string
  readonly plays: string[]
  readonly scores: Record<string, number>
}

/**
 * Without the trim, a newline at the end would leave an empty last piece, on which JSON.parse
 * throws.
 */
const known: Known[] = readFileSync(new URL('fixtures/deals.jsonl', import.meta.url), 'utf8')
  .trim()
  .split('\n')
  .map(line => JSON.parse(line))

const solver = new DDSolver()
beforeAll(() => solver.load())

const plays = (answer: unknown) => (answer as NextPlays).plays
/**
 * Gives each touching card the score of its group: rank 3 with equals 2 in spades becomes entries
 * for both 3S and 2S. An error answer has no plays and throws here.
 */
const scoresOf = (answer: unknown) =>
  Object.fromEntries(
    plays(answer).flatMap(({ suit, rank, equals, score }) => [rank, ...equals].map(r => [r + suit, score])),
  )

describe('known deals', () => {
  test('every declarer and strain', () => {
    for (const { board, table } of known.filter((_, index) => index % 60 === 0)) {
      expect(solver.ddTable(board), board).toEqual(table)
    }
  })

  test('a suit that blocks in one position and runs in another like it', () => {
    // Chosen by its place, so a line inserted earlier in the fixture would change the deal tested.
    // The sample above, taking every sixtieth, skips index 149.
    const { board, table } = known[149]!
    expect(solver.ddTable(board)).toEqual(table)
  })

  test('every card that may be played', () => {
    for (const { board, trump, plays, scores } of known.filter((_, index) => index % 10 === 0)) {
      expect(scoresOf(solver.nextPlays(board, trump, plays, ALL)), board).toEqual(scores)
    }
  })
})

test('small endings agree with a search that tries everything, in both builds', () => {
  const random = seededRandom(7)
  const plain = new DDSolver().attach(Engine.loadPlain())
  // Strain goes by fives and leader by fours, so each pairing comes round every 20 deals, 20 times
  // in 400.
  for (let round = 0; round < 400; round++) {
    const deck = [...SUITS].flatMap(suit => [...RANKS].map(rank => ({ card: rank + suit, place: random() })))
    const cards = deck.sort((one, other) => one.place - other.place).map(({ card }) => card)
    const hands = [0, 3, 6, 9].map(from => cards.slice(from, from + 3))
    const trump = [...SUITS, 'N' as const][round % 5] as Strain
    const leader = SEATS[round % 4]
    // The named seat owns the first hand, so hands[0] is the leader's, as bestTricks expects.
    const board = `${leader}:${hands.map(textOf).join(' ')}`
    const expected = Object.fromEntries(hands[0]!.map(card => [card, bestTricks(hands, trump, card)]))
    for (const each of [solver, plain]) expect(scoresOf(each.nextPlays(board, trump, [], ALL)), board).toEqual(expected)
  }
})

/**
 * Cards keep the order in which they were dealt, and a void leaves its place empty: AS, TS and 4H
 * give "AT.4..".
 */
const textOf = (hand: readonly string[]) =>
  SUITS.map(suit =>
    hand
      .filter(card => card.endsWith(suit))
      .map(card => card.charAt(0))
      .join(''),
  ).join('.')

describe('answers', () => {
  const board = 'N:Q32... KJ4... A65... T97...'
  const entries = (answer: unknown) => plays(answer).map(({ rank, equals, score }) => [rank + equals.join(''), score])

  // In the last case South's ace takes the first trick, then 5, T and 2 follow. East's king and
  // jack now touch, because the queen between them went with the finished trick; in the case
  // before, it still lay on the table and kept them apart.
  test.each([
    ['nothing played: the leader, and all his cards', [], { player: 'N', tricks: { ns: 0, ew: 0 } }, ['Q', '32']],
    ['a card on the table divides those around it', ['QS'], { player: 'E' }, ['K', 'J', '4']],
    [
      'the cards of older tricks are gone',
      ['QS', '4S', 'AS', '7S', '5S', 'TS', '2S'],
      { player: 'E', tricks: { ns: 1, ew: 0 } },
      ['KJ'],
    ],
  ])('%s', (_, played, head, ranks) => {
    const answer = solver.nextPlays(board, 'N', played, ALL)
    expect(answer).toMatchObject(head)
    expect(
      entries(answer)
        .map(([cards]) => cards)
        .sort(),
    ).toEqual(ranks.sort())
  })

  test('best card, all the best, or all, best first', () => {
    const deal = known[1]!
    const all = plays(solver.nextPlays(deal.board, deal.trump, deal.plays, ALL))
    expect(all.map(({ score }) => score)).toEqual(all.map(({ score }) => score).sort((a, b) => b - a))
    // Ties keep their order from the full answer, and BEST must give the first of them.
    const best = all.filter(({ score }) => score === all[0]!.score)
    expect(plays(solver.nextPlays(deal.board, deal.trump, deal.plays, ALL_BEST))).toEqual(best)
    expect(plays(solver.nextPlays(deal.board, deal.trump, deal.plays, BEST))).toEqual(best.slice(0, 1))
  })

  test('all cards played', () => {
    const answer = solver.nextPlays('E:A... K... Q... J...', 'nt', ['AS', 'KS', 'QS', 'JS'], ALL)
    expect(answer).toEqual({ player: 'E', tricks: { ns: 0, ew: 1 }, plays: [] })
  })

  // In the last row East does hold 3H, but his king of spades obliges him to follow suit.
  test.each([
    [undefined, 'S', [], -99, 'Wrong board: undefined'],
    ['A... K... Q... J...', 'S', [], -99, 'Wrong board: A... K... Q... J...'],
    ['N:A.. K... Q... J...', 'S', [], -99, 'Wrong hand: A..'],
    ['N:A.-.. K... Q... J...', 'S', [], -99, 'Wrong card: -H'],
    ['N:A... K... Q... a...', 'S', [], -99, 'Duplicated card: AS'],
    ['N:A... K... Q...', 'S', [], -14, 'Wrong number of remaining cards in a hand'],
    ['N:A... K... QJ... T...', 'S', [], -14, 'Wrong number of remaining cards in a hand'],
    ['N:A... K... Q... J...', 'x', [], -99, 'Wrong trump: x'],
    ['N:A... K... Q... J...', '', ['AS', 'KS', 'QS', 'JS', 'TS'], -99, 'Too many plays'],
    ['N:A... K... Q... J...', 'S', ['KS'], 1, 'Player N cannot play KS'],
    ['N:A.2.. K.3.. Q.4.. J.5..', 'S', ['AS', '3h'], 1, 'Player E cannot play 3H'],
  ])('a question that cannot be answered: %s %s %j', (board, trump, played, error, message) => {
    expect(solver.nextPlays(board, trump, played, ALL)).toEqual({ error, message })
  })

  test('a solver without its engine, and one whose engine broke', () => {
    expect(new DDSolver().ddTable('N:A... K... Q... J...')).toEqual({ error: -98, message: 'Solver is not loaded' })
    const reasons: string[] = []
    const engine = {
      deal: () => {
        throw new Error('out of memory')
      },
    } as unknown as Engine
    const broken = new DDSolver().attach(engine)
    broken.onbroken = reason => reasons.push(reason)
    const failure = { error: -98, message: 'Solver failed: out of memory' }
    // Both calls must report the failure, yet onbroken may be told only once.
    for (let call = 0; call < 2; call++) expect(broken.ddTable('N:A... K... Q... J...')).toEqual(failure)
    expect(reasons).toEqual(['out of memory'])
  })
})

test('the compiled engine is that of its source', async () => {
  const compiled = readFileSync(new URL('compiled.ts', import.meta.url), 'utf8')
  // Comparing to a boolean makes a mismatch show the command to run instead of two long texts.
  expect(compiled === (await compileEngine()), 'run node src/dds/bridge/engine/build.mjs').toBe(true)
})
