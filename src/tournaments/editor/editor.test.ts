/*
 * Checks the rules of both editors that need no window: which fields a game path gets, which of
 * them are locked or forbidden, what a pay model costs, and how field values are sorted into
 * groups. Inputs are literals, so no test asks the service or depends on another. The phrase check
 * alone goes further and reads the phrase tables, to prove that generated keys exist there.
 */
import { expect, test } from 'vitest'
import { readPhraseTables } from '../../../scripts/phrase-tables'
import { gameParams, isEditable, isListed } from './fields'
import { calcPrice, canChangePaymodel, explanationOf, paymodelStr, readPayModel, upgradesOf } from './pay-models'
import { approxtimeStr, groupValues, holds, successText } from './request'
import { gameSchema } from './schema-params'

const model = (given: object) => readPayModel(given)!
/**
 * Joins the names in order, so a changed order fails too. Other groups than common keep their
 * prefix, and an unknown game stays undefined.
 */
const keysOf = (path: string, flags = {}) => {
  const params = gameParams(path, flags)
  return (
    params &&
    [params.main, params.conventions].map(fields => fields.map(({ name }) => name.replace('common.', '')).join(' '))
  )
}

// The first string is the main sheet, the second the conventions. A conventions field may stand on
// the main sheet, as timecontrol does. The path constructor must not find the property that every
// object inherits.
test.each([
  ['bg-short', ['movement mtype conventions.timecontrol time rounds', '']],
  ['durak-perevod_pairs', ['mtype conventions.timecontrol time rounds', 'conventions.showtilescount']],
  ['chess-blitz', ['time tgames movement rounds', 'conventions.startpos']],
  ['draughts-russian', ['time tgames movement rounds debut', 'conventions.startpos']],
  ['pref-skak', ['rounds', '']],
  ['pref-kz', ['rounds', 'conventions.remiz3 conventions.prefkaski conventions.whist10 conventions.longwhist']],
  ['domino-classic_pair', ['goal rounds', '']],
  ['belot4', undefined],
  ['constructor', undefined],
])('the fields of %s', (path, expected) => expect(keysOf(path)).toEqual(expected))

test.each([
  ['skak', 'pref-skak'],
  ['brasil', 'draughts-brasil'],
  ['durakp', 'durak-perevod'],
  ['chessgive', 'chess'],
])('the code %s opens both editors like %s', (code, path) => {
  // Two unknown games would compare equal as undefined, so the code must first be shown to have
  // fields.
  expect(gameParams(code)?.main.length).toBeGreaterThan(0)
  expect([gameParams(code), gameSchema(code, {})]).toEqual([gameParams(path), gameSchema(path, {})])
})

test('whoever has chosen a kind of a game reads which tournament they make', () => {
  const kinds =
    'bg-short bg-short_hyper bg-short_nack bg-long bg-long_crazy bg-long_nard domino-classic domino-5'.split(' ')
  // Two paths without a phrase would both give undefined and shrink the set, so they fail like a
  // shared phrase.
  const named = [...kinds, 'domino-classic_pair', 'domino-5_pair'].map(path => gameParams(path)?.phrase)
  expect(new Set(named).size).toBe(named.length)
})

test('flags of the reply add and take away fields', () => {
  expect(keysOf('bridge', { match: true, fsbr: true })?.[0]).toBe(
    'movement boards boardsperround boardtime timermode fsbrmb',
  )
})

test.each([
  ['chess-blitz', 'time', '5'],
  ['bg', 'rounds', 'auto 1 5'],
  ['bg', 'movement', 'playoff'],
  ['draughts', 'movement', 'auto'],
])('a demo of %s may choose as %s: %s', (path, key, open) => {
  const { options = [] } = gameParams(path)?.main.find(field => field.key === key) ?? {}
  expect(options.flatMap(({ value, isLocked }) => (isLocked ? [] : value)).join(' ')).toBe(open)
})

// Conventions either stand among the other keys, like showtilescount, or lie together under one
// last key, as for chess-blitz.
test.each([
  ['bg-long', 'mtype timecontrol movement rounds time'],
  ['bridge', 'scoring movement source boards boardsperround boardtime timermode'],
  ['durak-perevod', 'mtype timecontrol time rounds prefplayers showtilescount'],
  ['chess-blitz', 'time tgames movement rounds conventions'],
])('the declarative form of %s', (path, keys) => expect(Object.keys(gameSchema(path, {})!.schema).join(' ')).toBe(keys))

test('only the rule of the shared fields knows forbidden ones', () => {
  const rights = { editable: ['rounds', 'teams.*'], noteditable: ['options', 'common.rounds'] }
  // rounds is allowed by its key but forbidden as common.rounds; kibi is allowed by its group but
  // the whole group is forbidden; nplayers passes through teams.*; time is on no list.
  const fields = [
    ['rounds', 'common'],
    ['kibi', 'options'],
    ['nplayers', 'teams'],
    ['time', 'common'],
  ] as const
  expect(fields.map(([key, group]) => isListed(rights, key, group))).toEqual([true, true, true, false])
  expect(fields.map(([key, group]) => isEditable(rights, key, group))).toEqual([false, false, true, false])
})

// In the first row 106,000 is the guaranteed 100,000 plus twice the fee of 3,000. toEqual takes an
// undefined gtd or fee for an absent one.
test.each([
  [{}, '3000gtd100k', { price: 106_000, gtd: 100_000, fee: 3000 }],
  [{}, 'freegtd1m', { price: 1_000_000, gtd: 1_000_000 }],
  [{}, 'max20', { price: 0, gtd: 0 }],
  [{ match: true }, 'each3000', { price: 10_000, gtd: 0 }],
  [{ match: true, paid: true }, 'each3000', { price: 0, gtd: 0 }],
  [{ tourid: 77 }, 'each3000', { price: 0 }],
])('the price of %j under %s', (reply, id, price) => expect(calcPrice(reply, id)).toEqual(price))

test('models are marked, explained and changed', () => {
  expect(paymodelStr(model({ id: 'each1000', each: 1000 })).html).toBe('💰1,000/👤')
  expect(paymodelStr(model({ id: 'e', each: 1000, each_subscription: 500 })).html).toBe('💰1,000/500')
  expect(explanationOf(model({ id: 'x', clubpays: true, each: 5, maxcrells: 90 }))).toBe(
    '{Biginfo_tournament_paymodel_clubpays_eachmax,90,5,}',
  )
  const { phrases } = readPhraseTables()
  for (const payer of [{}, { clubpays: true }, { onepays: true }])
    for (const amounts of [{}, { each: 5 }, { maxcrells: 90 }, { each: 5, maxcrells: 90 }]) {
      // Takes the phrase key from between the brace and the first comma. Three payers with four
      // sets of amounts make twelve keys, looked up in lower case.
      const [key] = /\w+/.exec(explanationOf(model({ id: 'x', ...payer, ...amounts })))!
      expect(phrases.ru[key.toLowerCase()], key).toBeDefined()
    }
  const allowed = ['demo', 'each1000', 'freegtd1m'].map(id => model({ id }))
  expect(upgradesOf(allowed[0]!, allowed).map(({ id }) => id)).toEqual(['each1000'])
  const offers = [['subscription', 'freegtd1m'], ['subscription', 'each1000'], ['each1000']]
  expect(offers.map(offered => canChangePaymodel('subscription', offered))).toEqual([false, true, false])
})

test('values go to their groups', () => {
  // A bare name belongs to common and a leading underscore means conventions. description.x and
  // the three-part common.time.add leave no trace in the result.
  const values = {
    'options.latereg': '1',
    title: 'A',
    _minus: 'tricks',
    'description.x': 1,
    'common.time.add': '2',
    logo: 'chess',
  }
  const groups = groupValues({ ...values, starttime: '2026-03-05T19:30' })
  expect(groups).toEqual({
    common: {
      title: 'A',
      logo: '',
      starttime: '2026-03-05T19:30',
      startunixtime: new Date(2026, 2, 5, 19, 30).getTime() / 1000,
    },
    conventions: { minus: 'tricks' },
    options: { latereg: '1' },
  })
  expect([holds(groups, 'options.latereg=1'), holds(groups, 'conventions.minus=trick')]).toEqual([true, false])
})

test('durations in words', () => {
  // The estimate is given in seconds, so 5400 is 1h 30m, while the time until the start below is
  // in minutes, so 90 is the same span.
  expect([undefined, 5400, 3600, 1800].map(approxtimeStr)).toEqual(['🕒', '🕒 1h 30m', '🕒 1h', '🕒 30m'])
  expect([undefined, 90].map(successText)).toEqual(['{Success}', '{Success}. {Startsinspan,1h%2030m}'])
})
