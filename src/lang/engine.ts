import { env } from '../base/env'
import { log } from '../base/log'
import { escapeMarkup } from '../base/markup'
import { decoded, SUIT_SYMBOLS } from '../base/text'
import { type Dictionary, type Entry, findPhrase, pluralWord } from './dictionary'
import { mapMarkup, mapReadable } from './markup-parts'
import { looksLikeMarkup, plainText, withoutEntities } from './plain'

/** What a table tells the phrase engine: whom `{!plr.<seat>}` names. */
export interface SeatNames {
  getUser(seat: number): { readonly getShowName: string } | undefined
}

export interface PhraseOptions {
  game?: SeatNames | undefined
  /** A missing key is not asked for. */
  norequest?: boolean | undefined
  /** The result keeps its letters in every edition. */
  notranslit?: boolean | undefined
  /** Names are written once, as text: they follow no record and open no card. */
  plainNames?: boolean | undefined
}

/** A person or club whose name a phrase shows live, as `[user_5.name]` or `[club.name]`. */
export interface NamedRecord {
  readonly itemid: string
  readonly getShowName: string
}

/** What the engine needs of the rest of the client. */
export interface EngineServices {
  /** Takes the key of a missing phrase; whether its text may still arrive. */
  needLoad(key: string): boolean
  transliterate(text: string): string
  /** With `wanted`, a record that is not known yet is asked for. */
  recordOf(origin: string, wanted: boolean): NamedRecord | undefined
}

/** How the parts of a translation are written, by what the result is for. */
interface Writing {
  /** What stands around the tokens. */
  literal(text: string): string
  /** What the dictionary gave. */
  phrase(text: string): string
  /** Arguments and names: never markup, whoever wrote them. */
  value(text: string): string
  /** The result is markup. */
  markup: boolean
  /** The source is markup: its entities stand for characters. */
  entities?: true
  plainNames?: true
}

const asIs = (text: string) => text
const phraseMarkup = (text: string) => (looksLikeMarkup(text) ? text : escapeMarkup(text))

const WRITINGS = {
  /** For places that take markup; only what phrases bring in as arguments is escaped. */
  mixed: { literal: asIs, phrase: asIs, value: escapeMarkup, markup: true, entities: true },
  /** A plain text to markup that shows it. */
  text: { literal: escapeMarkup, phrase: phraseMarkup, value: escapeMarkup, markup: true },
  markup: { literal: asIs, phrase: phraseMarkup, value: escapeMarkup, markup: true, entities: true },
  /** A plain text to a plain text. */
  plain: { literal: asIs, phrase: plainText, value: asIs, markup: false },
} satisfies Record<string, Writing>

const ATTRIBUTE: Writing = { ...WRITINGS.plain, literal: withoutEntities, entities: true }

export type WritingName = keyof typeof WRITINGS

/** "missing": a key has no text. "loading": the text of one may still arrive, or no dictionary is there yet. */
export type Missed = false | 'missing' | 'loading'

const RANKS = 'akqjt'
/** "$0", "[club]", "[user_5.name]". */
const PLACE = /\$(\d)|\[([\w.]+)\]/g
const LIVE_NAME = /\[([\w.]+)\]/
/** What a live place in an argument may show: anybody can write one there. The dictionary's own show any field. */
const OTHER_NAMES = ['firstname', 'official', 'fio']

/**
 * Puts the reader's phrases in the place of the tokens of a text:
 * `{yes}`, `{?optional}`, `{day_num:3}`, `{key,argument,…}`, `{$25}` an amount, `{!c.sakqhj}` cards, `{DOMAIN}`.
 * Markup is taken apart first: tokens are sought in its texts and readable attributes, each by itself, so that none
 * can swallow a quote or a tag, and none is expanded inside an address.
 */
export class PhraseEngine {
  /** The active dictionary; none until the first language is active. */
  dictionary: Dictionary | undefined
  /** The reader's language; undefined until one is chosen. */
  language: string | undefined
  /** The dictionary holds only the built-in phrases; those of the reader's language may still arrive. */
  isStopgap = false
  /** What the last translation lacked. */
  missed: Missed = false

  constructor(readonly services: EngineServices) {}

  translate(text: string | null | undefined, writing: WritingName = 'mixed', options: PhraseOptions = {}): string {
    this.missed = false
    if (!text) return ''
    const how: Writing = WRITINGS[writing]
    const keepsLetters = options.notranslit || env.EXTERNALDOMAIN
    const letters = (part: string) => (keepsLetters ? part : this.services.transliterate(part) || part)
    const inText = (part: string) => {
      const result = this.replaceTokens(part, options.plainNames ? { ...how, plainNames: true } : how, options)
      // Transliteration drops letters, which inside a tag could make another address of an address.
      return how.markup ? mapMarkup(result, letters, asIs) : letters(result)
    }
    const inTag = (tag: string) => mapReadable(tag, value => letters(this.replaceTokens(value, ATTRIBUTE, options)))
    return how.entities ? mapMarkup(text, inText, inTag) : inText(text)
  }

  /** One scan from left to right; what came in for a token is never scanned again. */
  private replaceTokens(text: string, writing: Writing, options: PhraseOptions): string {
    let result = ''
    let done = 0
    for (let open = text.indexOf('{'); open >= 0; open = text.indexOf('{', open + 1)) {
      const close = tokenEnd(text, open)
      if (close < 0) continue
      const body = text.slice(open + 1, close)
      if (body !== 'DOMAIN' && isInAddress(text, done, open)) continue
      const value = this.tokenValue(writing.entities ? withoutEntities(body) : body, writing, options)
      if (value !== undefined) {
        result += writing.literal(text.slice(done, open)) + value
        done = close + 1
      }
      open = close
    }
    return result + writing.literal(done === 0 ? text : text.slice(done))
  }

  /** Undefined leaves the token as written. */
  private tokenValue(body: string, writing: Writing, options: PhraseOptions): string | undefined {
    if (!this.dictionary?.size) {
      this.missed = 'loading'
      return undefined
    }
    if (body === 'DOMAIN') return writing.value(env.DOMAIN)
    if (body.startsWith('!c.')) return this.cards(body.slice(3), writing)
    if (body.startsWith('!') && options.game) {
      const [kind, seat] = body.slice(1).split('.')
      if (kind === 'plr') return this.player(options.game, Number(seat), writing)
    }
    if (body.startsWith('$')) {
      const amount = writing.value(body.slice(1))
      return writing.markup ? `<span class='crells'>${amount}</span>` : `💰${amount}`
    }
    const optional = body.startsWith('?')
    const [key = '', ...args] = (optional ? body.slice(1) : body).split(/[,:]/)
    const entry = findPhrase(this.dictionary, key)
    if (entry) return this.render(entry, args, writing)
    const loading = !options.norequest && this.services.needLoad(key)
    if (this.missed !== 'loading') this.missed = loading ? 'loading' : 'missing'
    return optional ? '' : undefined
  }

  private render(entry: Entry, args: readonly string[], writing: Writing): string {
    if (typeof entry === 'string') return writing.phrase(entry)
    if ('nums' in entry) return writing.phrase(pluralWord(entry, args[0]))
    const argument = (place: string) => args[Number(place)] ?? ''
    const inText = (text: string) =>
      text.replace(PLACE, (_, place: string, inside?: string) =>
        inside ? (this.livePlace(inside, writing) ?? inside) : this.withLiveNames(argument(place), writing),
      )
    // Inside a tag an argument is a piece of an address at most, never the address.
    const inTag = (tag: string) => tag.replace(/\$(\d)/g, (_, place) => addressPiece(decoded(argument(place), log)))
    const phrase = writing.phrase(entry.text)
    return writing.markup ? mapMarkup(phrase, inText, inTag) : inText(phrase)
  }

  /**
   * Brackets that name nobody are the argument's own: "Cup [2024]". So are those that came encoded, as a value does:
   * anybody can be called "[user_5.name]".
   */
  private withLiveNames(argument: string, writing: Writing): string {
    return argument
      .split(LIVE_NAME)
      .map((part, index) =>
        index % 2 ? (this.livePlace(part, writing, OTHER_NAMES) ?? `[${part}]`) : writing.value(decoded(part, log)),
      )
      .join('')
  }

  /** A name, or another field, that follows its record, and opens the record's card when clicked. */
  private livePlace(inside: string, writing: Writing, allowed?: readonly string[]): string | undefined {
    const [origin = '', asked = ''] = inside.split('.')
    const isName = ['', 'name', 'showname'].includes(asked)
    const record = this.services.recordOf(origin, isName && asked !== '')
    if (!record) return undefined
    const field = isName || allowed?.includes(asked) === false ? undefined : asked
    const told = field && (record as unknown as Readonly<Record<string, unknown>>)[field]
    const isTold = typeof told === 'number' || (typeof told === 'string' && told !== '')
    const shown = writing.value(isTold ? String(told) : record.getShowName)
    if (!writing.markup || writing.plainNames) return shown
    const id = escapeMarkup(record.itemid)
    const binding = `data-origin='${id}' data-field='${field ?? 'name'}' data-name='${id}.${field ?? 'showname'}'`
    return `<span class='control blue' ${binding}>${shown}</span>`
  }

  private player(game: SeatNames, seat: number, writing: Writing): string {
    const name = game.getUser(seat)?.getShowName
    if (name) return writing.value(name)
    const player = this.dictionary?.get('player')
    return `${typeof player === 'string' ? writing.phrase(player) : 'player'} ${seat}`
  }

  /** Cards by suit and rank: "sakqhj" gives ♠AKQ ♥J. */
  private cards(spec: string, writing: Writing): string | undefined {
    const names = this.dictionary?.get('cardranks')
    const ranks = typeof names === 'string' ? names.split(' ') : ['A', 'K', 'Q', 'J', '10']
    const groups: { suit: string; cards: string }[] = []
    for (const character of spec.toLowerCase()) {
      if (SUIT_SYMBOLS[character]) {
        groups.push({ suit: character, cards: '' })
        continue
      }
      const group = groups.at(-1)
      const rank = RANKS.indexOf(character)
      if (!group || (rank < 0 && !/[2-9]/.test(character))) return undefined
      group.cards += rank < 0 ? character : ranks[rank] || character.toUpperCase()
    }
    if (groups.length === 0) return undefined
    return groups.map(({ suit, cards }) => cardGroup(suit, writing.phrase(cards), writing)).join(' ')
  }
}

function cardGroup(suit: string, cards: string, writing: Writing): string {
  if (!writing.markup) return SUIT_SYMBOLS[suit] + cards
  const colour = suit === 'h' || suit === 'd' ? " style='color: var( --color-suit-red, #d33 )'" : ''
  return `<span class='cardtok' data-suit='${suit}'${colour}>${SUIT_SYMBOLS[suit]}${cards}</span>`
}

/** Where the token that opens here closes; -1 when none opens: "{ " begins a list of plural words, not a token. */
function tokenEnd(text: string, open: number): number {
  const first = text.charAt(open + 1)
  if (!first || first === '}' || /\s/.test(first)) return -1
  const close = text.indexOf('}', open + 2)
  return close > 0 && /[\n\r\u2028\u2029]/.test(text.slice(open, close)) ? -1 : close
}

/** Whether the word that goes on at `at` began as a web address, not before `from`. */
function isInAddress(text: string, from: number, at: number): boolean {
  const scheme = text.lastIndexOf('://', at)
  return scheme >= from && !/\s/.test(text.slice(scheme, at))
}

const addressPiece = (text: string) =>
  String(new URLSearchParams({ '': text }))
    .slice(1)
    .replaceAll('+', '%20')
