/** Suit letters as their bare symbols. */
export const SUIT_SYMBOLS: Readonly<Record<string, string>> = { s: '♠', h: '♥', d: '♦', c: '♣' }

/** Suit letters as texts: the symbols, and the denominations `n` (no trumps) and `a` (all trumps) as phrases. */
export const htmlsuits: Readonly<Record<string, string>> = {
  s: '♠\uFE0F',
  h: '♥\uFE0F',
  d: '♦\uFE0F',
  c: '♣\uFE0F',
  n: '{NT}',
  a: '{ALLTRUMPS_}',
}

/** Suit letters as colourful emoji, for plain texts. */
export const emoSuits: Readonly<Record<string, string>> = {
  s: '♠\uFE0F\uFE0F',
  c: '♣',
  d: '\u{1F536}',
  h: '❤\uFE0F',
}

/** The denominations that are no suits. */
export const atnt: Readonly<Record<string, string>> = { n: '{NT}', a: '{ALLTRUMPS_}' }

/** The first character in upper case, the rest in lower case. */
export function capitalize(text: string): string {
  const [first = ''] = text
  return first.toUpperCase() + text.slice(first.length).toLowerCase()
}

/** "Мар'яна" as it is written: the mark that keyboards have is a quotation mark, save after a letter. */
export const withApostrophes = (text: string): string => text.replace(/(?<=\p{L})['ʼ]/gu, '’')

/** A name with an apostrophe is stored with either mark: who looks for one has to ask for both. */
export const spellingsOf = (name: string): string[] => {
  const written = withApostrophes(name)
  return [...new Set([written, written.replaceAll('’', "'")])]
}

/** The longest beginning of whole characters whose UTF-8 form fits in `max` bytes. */
export function cutBytes(value: unknown, max: number): string {
  const text = String(value ?? '')
  let bytes = 0
  let length = 0
  for (const character of text) {
    bytes += utf8Length(character.codePointAt(0) ?? 0)
    if (bytes > max) return text.slice(0, length)
    length += character.length
  }
  return text
}

const utf8Length = (code: number) => (code < 0x80 ? 1 : code < 0x800 ? 2 : code < 0x10000 ? 3 : 4)

/** A URI component of any text: half a character, as a cut text may end with, would make the language's own throw. */
export const encodeText = (text: string): string => encodeURIComponent(text.replace(/\p{Surrogate}/gu, '\uFFFD'))

/** A URI component that also stands safely inside quotes and brackets. */
export function fixedEncodeURIComponent(text: string): string {
  return encodeText(text).replace(/[!'()*]/g, character => `%${character.charCodeAt(0).toString(16).toUpperCase()}`)
}

/** A word and its JSON: 'cards {"a":1}' gives ["cards", {a: 1}]. What is no JSON stays text. */
export function parsePhase(text: string): [name: string, value: unknown] {
  const [, name = '', rest = ''] = /^(\S*)\s?(.*)$/s.exec(text) ?? []
  try {
    return [name, rest && JSON.parse(rest)]
  } catch {
    return [name, rest]
  }
}

const OK_SIGNS = ['👌', '👍', '🆗', '🙆', '✅'] as const

export const getOkEmoji = (): string => OK_SIGNS[Math.floor(Math.random() * OK_SIGNS.length)]!

/** A percent-encoded text as it was meant; one that is encoded wrongly stays as it is. */
export function decoded(text: string, tell?: (fault: string) => void): string {
  try {
    return decodeURIComponent(text)
  } catch {
    tell?.(`bad URI ${text}`)
    return text
  }
}

/** "+3", "0", "-2". */
export const signed = (number: number): string => (number > 0 ? `+${number}` : String(number))

/** The phrase of a key, beginning with a capital: "bridge" gives "{Bridge}". */
export const phraseOf = (key: string): string => `{${key.charAt(0).toUpperCase()}${key.slice(1)}}`

/**
 * A phrase with values in it, which the translator places: phraseWith('Transferfrom', name). Put no value beside a
 * phrase instead: languages decline names, and order words, each in its own way.
 */
export const phraseWith = (key: string, ...values: readonly (string | number)[]): string =>
  `{${[key, ...values.map(value => encodeText(String(value)))].join()}}`

/** A number that is always the same for a text, to choose its colour by. */
export function hashOf(text: string): number {
  let hash = 0
  for (let at = 0; at < text.length; at++) hash = (Math.imul(hash, 31) + text.charCodeAt(at)) >>> 0
  return hash
}

const FLAG_A = 0x1f1e6

/** The flag of a country: "de" gives the regional letters D and E. */
export function getFlagEmoji(country: string | undefined): string {
  if (!country || !/^[a-z]{2}$/i.test(country)) return ''
  return [...country.toLowerCase()].map(letter => String.fromCodePoint(FLAG_A + letter.charCodeAt(0) - 97)).join('')
}
