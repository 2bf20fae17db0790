/*
 * Turns a code into what is written, a colour code and, for bids, the strain and the doubling.
 * `plateOf` strips the leading signs and asks the game's own writers, the coinche calls, the word
 * tables and the bid pattern in that order; the first answer wins. What none of them knows becomes
 * a phrase of the same name or stays plain text. Phrase keys are left in braces for the caller to
 * have translated.
 */
import { type Markup, markup } from '../../base/markup'
import { atnt } from '../../base/text'

/** How a bid, a contract or a word of the game is shown. */
export interface Plate {
  /** With its phrase keys still in it. */
  content: string | Markup
  /** What the style sheet chooses the colour by. */
  code: string
  /** The strain; the style sheet draws its sign. */
  suit?: string | undefined
  doubled?: string | undefined
}

/** The plates of a game that has its own; nothing for a code that is written as everywhere. */
export type ContractWriter = (
  code: string,
) => { html: string | Markup; suit?: string | undefined; doubled?: string | undefined } | undefined

/** Any of these asks for the short forms; true and "short" also for the pass of one letter. */
export type Compact = boolean | 'short' | 'compact'

export interface PlateGame {
  id: string
  type: string
  /**
   * Asked in order before anything else, so a writer can override even "pass".
   */
  writers: readonly ContractWriter[]
  hasPhrase(key: string): boolean
}

type Words = Readonly<Record<string, string | Markup>>

/**
 * Both texts go into the markup; the classes decide which one is seen.
 */
const orNarrow = (long: string, narrow: string) =>
  markup`<span class="hideinportrait">${long}</span><span class="portraitonly">${narrow}</span>`

/**
 * Looked up before the common words: "remiz" gives "{remiz1000}" for t1000 and "{remiz3}"
 * elsewhere.
 */
const WORDS_BY_TYPE: Readonly<Record<string, Words>> = {
  t1000: { remiz: '{remiz1000}' },
  king: {
    jacks: orNarrow('{king_boysjacks}', '🫅'),
    kingsjacks: orNarrow('{king_boysall}', '👑🫅'),
    girls: '{girls}',
    tricks: '{tricks}',
    hearts: '{_hearts}',
    king: orNarrow('👑{_king}', '👑'),
    last2: '{last2tricks}',
    eralash: '🥧{eralash}',
  },
}
const WORDS: Words = {
  halfwhist: '½',
  miser: '{misere}',
  misere: '{misere}',
  miserbp: '{misere} {nw}',
  pass: '{pass}',
  remiz: '{remiz3}',
  whist: '{whist}',
  resign: '{resign}',
  double: 'X',
  redouble: 'XX',
  X: 'X',
  XX: 'XX',
  at: '{alltrumps}',
  coinche: '{Coinche_coinche}',
  surcoinche: '{Coinche_surcoinche}',
  doreturn: '{widowback}',
  timeout: '⏱',
  '{timeout}': '⏱{timeout}',
}
/**
 * Also serves the full form where `WORDS` has no entry, as with "whistopened".
 */
const COMPACT_WORDS: Words = {
  halfwhist: '{half}',
  at: '{alltrumps_}',
  misere: 'M',
  miserbp: 'M!',
  whistopened: '{whistopened}',
  whistclosed: '{whistclosed}',
}
/**
 * Keys must be lower case, since `colourOf` lowers the code first. A word keeps its own text and
 * takes only the colour: "dotrust" is coloured as "pass".
 */
const ALIASES: Readonly<Record<string, string>> = {
  dotrust: 'pass',
  plays: 'whist',
  doself: 'whist',
  x: 'double',
  xx: 'redouble',
}
/**
 * Levels and strains share the table without clashing: "ag" gives the sign of "g" and then that of
 * "a". The four suits have no entry and add no text.
 */
const COINCHE_SIGNS: Words = { k: '{Coinche_capot}', g: '{Coinche_generale}', n: '{Coinche_sa}', a: '{Coinche_ta}' }

/**
 * Own keys only, or a code such as "constructor" would return an inherited function.
 */
const lookUp = <T>(table: Readonly<Record<string, T>> | undefined, key: string): T | undefined =>
  table && Object.hasOwn(table, key) ? table[key] : undefined

/** The plate of a code of the service: "s4*", "pass", "!n1", or any text. */
export function plateOf(given: string, game: PlateGame, compact: Compact = false): Plate {
  // `sent` keeps a leading plus or minus for the plain text at the end, while all lookups use
  // `code` without it. So "-whist" is found as a word, but "-3" is still written "-3".
  const sent = given === 'p' ? 'pass' : given.replace(/^!/, '')
  const code = sent.replace(/^[+-]/, '')
  for (const writer of game.writers) {
    const own = writer(code)
    if (own) return { content: own.html, code, suit: own.suit, doubled: own.doubled }
  }
  // Coinche comes first because the word table would answer "XX" with its general text.
  const plate = coinchePlate(code, game.id) ?? wordPlate(code, game.type, compact) ?? bidPlate(code, compact)
  if (plate) return plate
  if (/^\w+$/.test(code) && !/^\d+$/.test(code) && game.hasPhrase(code))
    return { content: `{${code}}`, code: colourOf(code) }
  // Takes one or two closing stars off as the doubling. A text of nothing but stars leaves no
  // `text` and is written as sent.
  const [, text = '', doubled] = /^(.*?)(\*{1,2})?$/s.exec(sent) ?? []
  return text ? { content: text, code: colourOf(text), doubled } : { content: sent, code: sent }
}

function colourOf(code: string): string {
  const lower = code.toLowerCase()
  return code.startsWith('&') ? '' : (lookUp(ALIASES, lower) ?? lower)
}

function coinchePlate(code: string, id: string): Plate | undefined {
  if (id !== 'COINCHE' && id !== 'CONTREE') return undefined
  const lower = code.toLowerCase()
  // "sk**" gives suit "s", level "k" and doubling "**". Anything left over fails the match, and
  // the code is then tried as a call.
  const [, suit, level = '', doubled] = /^([shdcna])(\d+|k|g)(\*{1,2})?$/.exec(lower) ?? []
  if (suit)
    return { content: `${COINCHE_SIGNS[level] ?? level}${COINCHE_SIGNS[suit] ?? ''}`, code: lower, suit, doubled }
  const call = colourOf(lower)
  if (call !== 'double' && call !== 'redouble') return undefined
  return {
    content: `{Coinche_${call === 'redouble' ? 'sur' : ''}${id === 'CONTREE' ? 'contre' : 'coinche'}}`,
    code: call,
  }
}

function wordPlate(code: string, type: string, compact: Compact): Plate | undefined {
  const round = /^pass\/(\d)$/.exec(code)?.[1]
  if (round) return { content: orNarrow(compact ? `{pass}${round}` : `{Allpassby} ${round}`, `P/${round}`), code }
  // "compact" is missing here on purpose of the type: it keeps "{pass}" from the word table.
  if (code === 'pass' && (compact === true || compact === 'short')) return { content: 'p', code }
  const long = lookUp(lookUp(WORDS_BY_TYPE, type), code) ?? lookUp(WORDS, code)
  const short = lookUp(COMPACT_WORDS, code)
  // Each form falls back on the other, so a word needs an entry in only one table.
  const content = compact ? (short ?? long) : (long ?? short)
  return content ? { content, code: colourOf(code) } : undefined
}

/** "s4", "h10**", "dk" (capot), "c0" (ten), a bare strain. */
function bidPlate(code: string, compact: Compact): Plate | undefined {
  // A single letter keeps its case, so "h" is a bare strain and "H" is not; longer codes are
  // lowered.
  const [, bid = '', doubled] = /^(.*?)(\*{1,2})?$/s.exec(code.length > 1 ? code.toLowerCase() : code) ?? []
  // After the strain must come the end, a digit or a closing "k", which keeps words like "hearts"
  // out. "n3+1" splits into "n", "3" and the rest "+1".
  const [, suit, digits = '', capot, rest = ''] = /^([shdcna])(?:$|(?=\d|k$)(\d*)(k$)?(.*))/s.exec(bid) ?? []
  if (!suit) return undefined
  // Only a lone "0" means ten; "10" passes unchanged.
  const level = `${digits === '0' ? '10' : digits}${capot ? (compact ? 'K' : '{kapo}') : ''}`
  const sign = suit === 'n' && !level && !compact ? '{No_trump}' : (atnt[suit] ?? '')
  return { content: `${level}${sign}${rest}`, code: bid, suit, doubled }
}
