import { getFlagEmoji } from '../base/text'

const OWN_NAMES: Readonly<Record<string, string>> = {
  en: 'English',
  de: 'Deutsch',
  fr: 'Français',
  es: 'Español',
  it: 'Italiano',
  pt: 'Português',
  nl: 'Nederlands',
  pl: 'Polski',
  ru: 'Русский',
  uk: 'Українська',
  lt: 'Lietuvių',
  lv: 'Latviešu',
  et: 'Eesti',
  cs: 'Čeština',
  sk: 'Slovenčina',
  hr: 'Hrvatski',
  sr: 'Српски',
  mk: 'Македонски',
  bg: 'Български',
  ro: 'Română',
  hu: 'Magyar',
  el: 'Ελληνικά',
  sq: 'Shqip',
  tr: 'Türkçe',
  be: 'Беларуская',
  fi: 'Suomi',
  sv: 'Svenska',
  no: 'Norsk',
  da: 'Dansk',
  sl: 'Slovenščina',
  kk: 'Қазақша',
  uz: 'Oʻzbekcha',
  az: 'Azərbaycanca',
  ka: 'ქართული',
  hy: 'Հայերեն',
  is: 'Íslenska',
  zh: '中文',
  ja: '日本語',
  ko: '한국어',
  id: 'Bahasa Indonesia',
  ms: 'Bahasa Melayu',
  vi: 'Tiếng Việt',
  th: 'ไทย',
  hi: 'हिन्दी',
  ar: 'العربية',
}

/** Where a language's country is not called by the language's code. */
const COUNTRIES: Readonly<Record<string, string>> = {
  en: 'gb',
  uk: 'ua',
  cs: 'cz',
  da: 'dk',
  sq: 'al',
  el: 'gr',
  sv: 'se',
  et: 'ee',
  sl: 'si',
  sr: 'rs',
  be: 'by',
  kk: 'kz',
  ka: 'ge',
  hy: 'am',
  zh: 'cn',
  ja: 'jp',
  ko: 'kr',
  ms: 'my',
  vi: 'vn',
  hi: 'in',
}

/** Every language that some edition offers. */
const ALL =
  'en de fr es it pt nl pl ru uk lt lv et fi sv no da cs sk sl hr sr mk bg ro hu el sq tr be kk uz az ka hy is zh ja ko id ms vi th hi'

/** The language's name in the language itself. */
export const langName = (code: string): string => OWN_NAMES[code] ?? code

/** Code of the country whose flag stands for the language: "en" → "GB". */
export const getCountry = (code: string): string => (COUNTRIES[code] ?? code).toUpperCase()

/** A sign for each language: its country's flag, but for the two that belong to no single country. */
export const languageEmo: Readonly<Record<string, string>> = {
  ...Object.fromEntries(ALL.split(' ').map(code => [code, getFlagEmoji(getCountry(code))])),
  en: '🌐',
  ru: '🏴',
}

const RENAMED: Readonly<Record<string, string>> = { nb: 'no', nn: 'no', by: 'be', kz: 'kk' }

/** The code by which we offer what a browser or an older page calls "nb-NO" or "kz". */
export function normalCode(tag: string): string {
  const code = tag.split('-')[0]?.toLowerCase() ?? ''
  return RENAMED[code] ?? code
}
