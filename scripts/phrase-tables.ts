import { readdirSync, readFileSync } from 'node:fs'
import { join, resolve } from 'node:path'

/** The languages of the source tables, the built-in one first. */
export const LANGUAGES = ['ru', 'en', 'uk'] as const
export type Language = (typeof LANGUAGES)[number]
export type Texts = Record<string, string>

/** Words that go with a number, in the forms that the language has for them: "игра/игры/игр", "game/games". */
const COUNTED = 'counts.tsv'

/** Long texts are fetched one by one when a page shows them; all others travel in the dictionaries. */
const LONG = 'long.tsv'

export interface PhraseTables {
  phrases: Record<Language, Texts>
  long: Record<Language, Texts>
  files: string[]
}

/**
 * Reads the source tables: one line a phrase, its columns (key, ru, en, uk) parted by tabs, "\n" standing for a line
 * break. An empty cell means that the language has no text of its own.
 */
export function readPhraseTables(folder = 'phrases'): PhraseTables {
  const phrases = { ru: datesAndCountries('ru'), en: datesAndCountries('en'), uk: datesAndCountries('uk') }
  const long = { ru: {}, en: {}, uk: {} }
  const names = readdirSync(folder).filter(name => name.endsWith('.tsv'))
  const seen = new Map<string, string>()
  for (const name of names) {
    const goal: Record<Language, Texts> = name === LONG ? long : phrases
    const [heading, ...lines] = readFileSync(join(folder, name), 'utf8').replace(/\n$/, '').split('\n')
    if (heading !== ['key', ...LANGUAGES].join('\t')) throw new Error(`${name}: the first line names the columns`)
    lines.forEach((line, index) => {
      const place = `${name}:${index + 2}`
      const [key = '', ...texts] = line.split('\t')
      if (!key || !texts[0] || texts.length !== LANGUAGES.length) throw new Error(`${place}: wants a key and 3 texts`)
      if (seen.has(key)) throw new Error(`${place}: ${key} is already in ${seen.get(key)}`)
      seen.set(key, place)
      LANGUAGES.forEach((language, column) => {
        const text = texts[column]
        if (text) goal[language][key] = name === COUNTED ? countedForms(text) : text.replaceAll('\\n', '\n')
      })
    })
  }
  return { phrases, long, files: names.map(name => resolve(folder, name)) }
}

/** The phrase engine chooses by the number's last digits: "*" stands for at most one digit. */
function countedForms(text: string): string {
  const [one, few, many] = text.split('/')
  return many
    ? `{ *11,*12,*13,*14, *: ${many}; *1: ${one}; *2,*3,*4: ${few} }`
    : `{ 01,11,21,31,41,51,61,71,81,91, *: ${few}; *1: ${one} }`
}

/** Regions that the platform names and that are no countries. */
const NO_COUNTRIES = new Set('AC CP CQ DG EA EU EZ IC QO TA UN XA XB ZZ'.split(' '))

/** What the platform knows in every language: countries, months, days with their month, days of the week. */
function datesAndCountries(language: Language): Texts {
  const texts: Texts = {}
  const regions = new Intl.DisplayNames(language, { type: 'region', fallback: 'none' })
  for (const code of regionCodes()) {
    const name = regions.of(code)
    if (name) texts[`country_${code}`] = name
  }
  const format = (date: Date, options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(language, { timeZone: 'UTC', ...options }).format(date)
  const english = (date: Date, options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat('en', { timeZone: 'UTC', ...options }).format(date).toLowerCase()
  for (let month = 0; month < 12; month++) {
    const date = new Date(Date.UTC(2020, month, 3))
    const key = english(date, { month: 'long' })
    const day = format(date, { day: 'numeric', month: 'long' })
    const full = format(date, { day: 'numeric', month: 'long', year: 'numeric' })
    texts[key] = format(date, { month: 'long' })
    texts[`mon_${key.slice(0, 3)}`] = format(date, { month: 'short' })
    texts[`${key}_day`] = day.replace('3', '%0')
    texts[`${key}_day_year`] = full.replace('2020', '%1').replace('3', '%0')
  }
  for (let day = 6; day < 13; day++) {
    const date = new Date(Date.UTC(2020, 0, day))
    const key = english(date, { weekday: 'long' })
    texts[key] = format(date, { weekday: 'long' })
    texts[`${key}_short`] = format(date, { weekday: 'short' })
  }
  return texts
}

function regionCodes(): string[] {
  const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ']
  return letters
    .flatMap(first => letters.map(second => first + second))
    .filter(code => !NO_COUNTRIES.has(code) && Intl.getCanonicalLocales(`und-${code}`)[0] === `und-${code}`)
}
