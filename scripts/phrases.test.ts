/*
 * Holds the phrase tables against the code that uses them. The tables are read once, when the
 * module loads, and become one dictionary for each language; the first three tests gather keys
 * from source text, the games catalogue and form descriptions, and look them up there. The others
 * check the tables themselves: equal arguments across languages, number forms run through the
 * engine, names and dates from the platform, and the files made for download.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { describe, expect, test } from 'vitest'
import { gamesCatalog, setCatalog } from '../src/core/catalog'
import { gamesTable } from '../src/core/games-table'
import { readSchema } from '../src/forms/model'
import { type Dictionary, fill, findPhrase } from '../src/lang/dictionary'
import { PhraseEngine } from '../src/lang/engine'
import { catalogue } from '../src/lobby/play/catalogue'
import { gameParams } from '../src/tournaments/editor/fields'
import { tourParams } from '../src/tournaments/editor/params'
import { LANGUAGES, readPhraseTables, type Texts } from './phrase-tables'
import { phraseFiles } from './phrases'

const tables = readPhraseTables()
const { phrases, long } = tables
/**
 * Long texts are merged in, so a key counts as found whether it is a long text or a short one.
 */
const dictionaries = LANGUAGES.map((language): [string, Dictionary] => {
  const own = fill(new Map(), { ...phrases[language], ...long[language] })
  return [language, own]
})

/** `{key}` and `{?key,argument}` in a program's texts; "${name}" and comments are no phrases. */
const TOKEN = /(?<!\$|\\p)\{\??(_?[a-z][\w#+-]*)(?:[,:][^{}\n]*)?\}/gi

/**
 * Keys handed to `phraseWith` as a plain string have no braces around them, so TOKEN would miss
 * them.
 */
const WITH_VALUES = /phraseWith\(\s*'(\w+)'/g

function tokensOf(folder: string): string[] {
  return readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts'))
    .flatMap(file => {
      const code = readFileSync(`${folder}/${file}`, 'utf8').replace(/(?<!\S)\/\*[\s\S]*?\*\/|(?<!\S)\/\/ .*$/gm, '')
      return [...code.matchAll(TOKEN), ...code.matchAll(WITH_VALUES)].map(([, key]) => `${file}: ${key}`)
    })
}

test.each(dictionaries)('every phrase that the client and its local service name has a text in %s', (_, dictionary) => {
  const lost = [...tokensOf('src'), ...tokensOf('service')].filter(place => {
    const key = place.split(': ')[1] ?? ''
    return key !== 'DOMAIN' && !findPhrase(dictionary, key)
  })
  expect(lost).toEqual([])
})

test.each(dictionaries)('every game of the catalogue has its name and its short name in %s', (_, dictionary) => {
  setCatalog(gamesTable)
  const keys = gamesCatalog.all().flatMap(({ phrase, short }) => [phrase, short])
  expect(keys.length).toBeGreaterThan(0)
  // A game without a short name passes, because an empty key is skipped.
  expect(keys.filter(key => key && !findPhrase(dictionary, key))).toEqual([])
})

test.each(dictionaries)(
  'the captions that forms compose from the names of their fields have texts in %s',
  (_, dictionary) => {
    const tournaments = Object.keys(tourParams).map(game => gameParams(game))
    const tables = catalogue().map(({ custom }) => custom && readSchema(custom.fields, {}, {}, {}))
    // Returning undefined makes JSON.stringify leave a property out, so the captions of hidden
    // fields are not asked for.
    const shown = (_: string, part: { kind?: string; type?: string } | undefined) =>
      part?.kind === 'hidden' || part?.type === 'hidden' ? undefined : part
    const keys = [...JSON.stringify([tournaments, tables], shown).matchAll(TOKEN)].map(([, key = '']) => key)
    expect(keys.length).toBeGreaterThan(0)
    expect([...new Set(keys)].filter(key => !findPhrase(dictionary, key))).toEqual([])
  },
)

describe('the tables', () => {
  test('each language has its own text for every phrase, with the same arguments', () => {
    // Order and repeats do not count, as languages place arguments differently: `%1 %0 %0` gives
    // `%0,%1`.
    const places = (text = '') => [...new Set(text.match(/\$\d|%\d/g))].sort().join()
    const faults = [phrases, long].flatMap(texts =>
      Object.keys(texts.ru).filter(key =>
        (['en', 'uk'] as const).some(each => !texts[each][key] || places(texts[each][key]) !== places(texts.ru[key])),
      ),
    )
    expect(faults).toEqual([])
  })

  // In English 101 ends in 01 and takes the plural, while a bare 1 falls under `*1`; in Russian
  // 101 takes the singular, and 11 the form for many.
  test.each<[keyof typeof phrases, string]>([
    ['ru', '1 игра, 3 игры, 11 игр, 101 игра, 25 игр; 2 минуты'],
    ['en', '1 game, 3 games, 11 games, 101 games, 25 games; 2 minutes'],
    ['uk', '1 гра, 3 гри, 11 ігор, 101 гра, 25 ігор; 2 хвилини'],
  ])('numbers take the right word in %s', (language, expected) => {
    const engine = new PhraseEngine({ needLoad: () => false, transliterate: text => text, recordOf: () => undefined })
    engine.dictionary = fill(new Map(), phrases[language])
    const games = [1, 3, 11, 101, 25].map(number => `${number} {game_num:${number}}`)
    expect(engine.translate(`${games.join(', ')}; 2 {minute_vin,2}`)).toBe(expected)
  })

  test('the platform gives countries and dates', () => {
    expect(phrases.ru).toMatchObject({ country_UA: 'Украина', march_day_year: '%0 марта %1 г.', monday_short: 'пн' })
    expect(phrases.en).toMatchObject({ country_GE: 'Georgia', march_day: 'March %0', mon_may: 'May' })
  })
})

test('the manifest names every file by the hash of its text', () => {
  const files = phraseFiles(tables)
  // Russian has no entry in `ui`, because `phraseFiles` writes no dictionary file for it; English
  // is the sample here.
  const manifest: { ui: Texts; long: Record<string, Texts> } = JSON.parse(files['manifest.json'] ?? '')
  expect(JSON.parse(files[`ui.en.${manifest.ui.en}.json`] ?? '')).toEqual(phrases.en)
  const [key = '', hash] = Object.entries(manifest.long.uk ?? {})[0] ?? []
  expect(files[`long/uk/${key}.${hash}.txt`]).toBe(long.uk[key])
})
