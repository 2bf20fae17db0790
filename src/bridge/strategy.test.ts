/*
 * Checks how rule texts are read and which card a robot then picks. The helper `choice` splits
 * runs such as "hkc2" into two-character cards and takes the best cards as the legal ones unless
 * told otherwise.
 */
import { expect, test } from 'vitest'
import { parseModifiers, Strategy } from './strategy'

const cards = (run: string) => run.match(/../g) ?? []
const choice = (rules: Strategy, plno: number, best: string, legal = best, played = '') =>
  rules.select({ plno, best: cards(best), legal: cards(legal), played: cards(played) })

test('robots prefer the cards of their rules', () => {
  const rules = new Strategy('LEAD N:SAHK\nlead e:d2 force\nfollow s:c3 on w:ck\n\nlead sa\n#lead w:sa\nnonsense')
  // The line without a seat, the one starting with "#" and the single word are skipped without an
  // error.
  expect(rules.rules).toHaveLength(3)
  expect(choice(rules, 0, 'hkc2')).toBe('hk')
  // The heart king is legal but not among the best, and the rule has no `force`.
  expect(choice(rules, 0, 'c2', 'hkc2')).toBeUndefined()
  expect(choice(rules, 0, 'hkha', 'hkha', 'h2')).toBeUndefined()
  expect(choice(rules, 1, 'sa', 'sad2')).toBe('d2')
  expect(choice(rules, 2, 'c2c3', 'c2c3', 'ck')).toBe('c3')
  expect(choice(rules, 2, 'c2c3', 'c2c3', 'cq')).toBeUndefined()
  expect(choice(rules, 3, 'sa')).toBeUndefined()
})

test('without a rule the lowest of the best cards is discarded', () => {
  expect(choice(new Strategy(''), 0, 'cqc3', undefined, 'c2')).toBeUndefined()
  // Spades, diamonds and hearts on a club are discards; of the two threes the earlier one wins.
  expect(choice(new Strategy(''), 0, 'sqd3h3', undefined, 'c2')).toBe('d3')
})

test('a signal brings its rules into force until its card is taken back', () => {
  const told: string[] = []
  const rules = new Strategy(
    'if s:hk signal x # Asks for a Diamond\nif s:h2 signal y by n:ha\nx: lead n:d2 force\ny: lead n:c2 force\nlead n:sa',
    comment => told.push(comment),
  )
  const lead = () => choice(rules, 0, 'sa', 'sad2c2')
  expect(lead()).toBe('sa')
  // An `if` rule without `on` or `followedby` needs its card to be the lead, so on the heart ace
  // it sets nothing.
  rules.played('hk', 2, 'ha', true)
  expect(lead()).toBe('sa')
  rules.played('hk', 2, undefined, true)
  expect([lead(), told]).toEqual(['d2', ['Asks for a Diamond']])
  rules.played('h2', 2, 'ha', false)
  // Both signals are active now, and the rules of the later one come first.
  expect(lead()).toBe('c2')
  rules.undo('h2')
  expect(lead()).toBe('d2')
  rules.undo('c9')
  expect(lead()).toBe('d2')
  rules.start()
  expect(lead()).toBe('sa')
})

test('modifiers', () => {
  // Words are lowercased but the comment keeps its case; the unknown "odd" and the text after the
  // second semicolon are dropped.
  expect(parseModifiers(' set X followedby E:HAHK odd discardedon s:d2 force ; Why Not; ignored')).toEqual({
    comment: 'Why Not',
    setsignal: 'x',
    force: true,
    followedby: { plno: 1, cards: ['ha', 'hk'] },
    discardedon: { plno: 2, cards: ['d2'] },
  })
})
