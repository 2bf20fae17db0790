import { env } from '../base/env'
import { isGuest } from '../gate/session'

const LATIN: Readonly<Record<string, string>> = {
  а: 'a',
  б: 'b',
  в: 'v',
  г: 'g',
  д: 'd',
  е: 'e',
  ё: 'e',
  ж: 'j',
  з: 'z',
  и: 'i',
  й: 'j',
  к: 'k',
  л: 'l',
  м: 'm',
  н: 'n',
  о: 'o',
  п: 'p',
  р: 'r',
  с: 's',
  т: 't',
  у: 'u',
  ф: 'f',
  х: 'h',
  ц: 'c',
  ч: 'ch',
  ш: 'sh',
  щ: 'shch',
  ы: 'y',
  э: 'e',
  ю: 'u',
  я: 'ya',
}

/** The text in Latin letters where the edition and the reader of that language call for it. */
export function transliterated(text: string, language = ''): string {
  return text && (env.ZENTOLA || env.OZVENA || env.VIZIDOVOVADI) && readsLatin(language) ? toLatin(text) : text
}

/** Phrases in these languages are theirs, and who reads them reads Russian letters. */
const CYRILLIC = ['ru', 'be', 'uk', 'kk', 'bg', 'sr', 'mk']

const readsLatin = (language: string) =>
  !CYRILLIC.includes(language) && (env.VIZIDOVOVADI ? isGuest() : !readsCyrillic())

let cyrillicReader: boolean | undefined

function readsCyrillic(): boolean {
  cyrillicReader ??= browserLanguages().some(tag => /^(?:ru|uk|be)(?:-|$)/i.test(tag))
  return cyrillicReader
}

export const browserLanguages = (): readonly string[] =>
  globalThis.navigator?.languages?.length ? navigator.languages : [globalThis.navigator?.language ?? '']

/** Щи да чай → Shchi da chai. */
export function toLatin(text: string): string {
  if (!/[а-яё]/i.test(text)) return text
  return text
    .replace(/[ъь]+/g, '')
    .replace(/й/g, 'i')
    .replace(/[а-яё]/gi, letter => {
      const latin = LATIN[letter]
      if (latin) return latin
      const capital = LATIN[letter.toLowerCase()]
      return capital ? capital.charAt(0).toUpperCase() + capital.slice(1) : letter
    })
}
