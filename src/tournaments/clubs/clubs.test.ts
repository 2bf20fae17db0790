/*
 * These tests pin down the money and advertisement rules around clubs: which typed texts count as
 * an amount, how cents are rounded, and when an advertisement may show. Amounts run through
 * readAmount and the cent helpers, while scenes go through objection and OwnAds. Each table row is
 * one case, with the expected result last.
 */
import { expect, test } from 'vitest'
import { markup } from '../../base/markup'
import { readAmount } from '../../lang/amount'
import { type AdScene, OwnAds, objection } from '../shop/ad-rules'
import { centsDown, centsUp, tidyAmount } from './amount'

// A comma is read by what surrounds it: "12,50" gives 12.5 but "1,500" gives 1500. "0,500" cannot
// be a thousand, so it fails as too fine, as any point followed by three digits does here.
test.each([
  ['0.3', 0.3],
  ['5000', 5000],
  [' 12,50 ', 12.5],
  ['1 500', 1500],
  ['1,500', 1500],
  ['1\u00a0500,5', 1500.5],
  ['1.500', '{Amount_toofine}'],
  ['0,500', '{Amount_toofine}'],
  ['0.2', '{Amount_atleast,0.3}'],
  ['-3', '{Amount_atleast,0.3}'],
  ['5000.5', '{Amount_atmost,5000}'],
  ['1.005', '{Amount_toofine}'],
  ['1e3', '{Amount_notanumber}'],
  ['', '{Amount_notanumber}'],
])('"%s" as crells to deposit is %s', (text, expected) => {
  const { value, problem } = readAmount(text, { min: 0.3, max: 5000 })
  expect(value ?? problem).toBe(expected)
})

// In binary, 1.1 * 100 is slightly over 110 and 0.29 * 100 slightly under 29, so a bare ceil or
// floor would give 1.11 and 0.28.
test('rounding to cents is not misled by binary fractions', () => {
  expect([centsUp(10 / 3), centsUp(1.1), centsDown(10 / 3), centsDown(0.29)]).toEqual([3.34, 1.1, 3.33, 0.29])
})

test('the field of a transfer tidies itself', () => {
  expect(['', '00012', '0.25', '100,000,000'].map(tidyAmount)).toEqual(['0', '12', '0.25', '100,000,000'])
})

const QUIET: AdScene = {
  isExempt: false,
  isSignedIn: true,
  paysKnown: true,
  isEmbedded: false,
  isPortrait: false,
  hasWindow: false,
  pageRefuses: false,
  table: undefined,
}
const table = (timeLeft: number, isAdFree = false) => ({ table: { timeLeft, isAdFree, chainid: '' } })

test.each([
  [{}, true],
  [table(60_000), true],
  [table(59_999), false],
  [table(90_000, true), false],
  [{ paysKnown: false }, false],
  [{ isPortrait: true }, false],
  [{ hasWindow: true }, false],
])('an advertisement with %j: %s', (scene, shows) => {
  // An undefined objection means the advertisement may show. Each row overrides just the parts of
  // QUIET it names; a table needs at least 60,000 left.
  expect(objection({ ...QUIET, ...scene }, true) === undefined).toBe(shows)
})

test('our own advertisements show once each, where and when they are meant to', () => {
  const ads = new OwnAds([
    { id: 'buy', html: markup`<b>$word</b>`, random: { word: ['<now>'] } },
    { id: 'abroad', html: markup`abroad`, countries: ['LT'] },
    { id: 'past', html: markup`past`, tilldate: '1970-01-01' },
    { id: 'russian', html: markup`russian`, language: 'ru' },
  ])
  // Language, country and end date rule out the other three, so "buy" comes up once in three
  // calls, with its random word escaped.
  const shown = [1, 2, 3].map(now => ads.next(now, 'en', 'DE')?.html)
  expect(shown).toEqual([undefined, '<b>&lt;now&gt;</b>', undefined])
})
