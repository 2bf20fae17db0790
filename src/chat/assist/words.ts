import { coreParams } from '../../base/params'
import { stored, tabStored } from '../../base/storage'
import { listOf } from '../../gate/read'
import { phrases } from '../../lang/active'
import { assistPhrases, PHRASE_KEYS } from './phrases'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The language of the assistant's last answer; the key without the number is of older clients. */
    assistlang2: string
    assistlang: string
  }
  interface TabKeys {
    /** The questions put to the assistant. */
    assistasked: string
  }
}

const MAX_ASKED = 50

/** The assistant speaks as it was last spoken to, else as the page does. */
export function lang(): string {
  const wishes = [stored.get('assistlang2'), phrases.language, stored.get('language'), ...navigator.languages]
  const codes = wishes.map(wish => wish?.split('-')[0]?.toLowerCase() ?? '')
  return codes.find(code => Object.hasOwn(assistPhrases, code)) ?? 'en'
}

export function rememberLang(code: string | undefined): void {
  if (code && code !== 'other') stored.set('assistlang2', code)
}

/** A fixed text of the assistant; for a key that names none, the text of `otherwise`. */
export function phrase(key: string, otherwise = 'failed'): string {
  const at = PHRASE_KEYS.indexOf(PHRASE_KEYS.includes(key) ? key : otherwise)
  return namedFor(coreParams().siteName ?? 'Ozvena', assistPhrases[lang()]?.split('|')[at] ?? '')
}

/** The texts speak of Ozvena. Another site's name takes its place, with the ending where that only follows the name. */
export const namedFor = (site: string, text: string): string =>
  site === 'Ozvena' ? text : text.replace(/Ozven(?:a(\p{L}*)|\p{L}+)/gu, (_, ending = '') => site + ending)

const askedKey = (text: string) =>
  text
    .toLowerCase()
    .replace(/[\s?!.,:;«»"']+/g, ' ')
    .trim()

const askedSet = () => new Set(listOf(tabStored.json('assistasked')))

export function rememberAsked(question: string): void {
  tabStored.setJson('assistasked', [...askedSet().add(askedKey(question))].slice(-MAX_ASKED))
}

export function notAsked(questions: readonly string[]): string[] {
  const asked = askedSet()
  return questions.filter(question => !asked.has(askedKey(question)))
}

export function forgetTalk(): void {
  stored.remove('assistlang2')
  tabStored.remove('assistasked')
}

export const starters = (): string[] => notAsked(['start1', 'start2', 'start3'].map(key => phrase(key)))
