/**
 * A phrase as the dictionary holds it. Its form follows from the text alone:
 * - plain: "Играть"
 * - with arguments or live names: "$0 приглашает в клуб [club.name]"
 * - a word for each number: "{ *11,*12,*13,*14, *: игр; *1: игра; *2,*3,*4: игры }"
 */
export type Entry = string | ExpressionEntry | PluralEntry

export interface ExpressionEntry {
  readonly text: string
  /** The first argument or live name of the text: the mark of this form. */
  readonly exp: string
}

export interface PluralEntry {
  readonly text: string
  readonly nums: readonly PluralRule[]
}

interface PluralRule {
  readonly pattern: RegExp
  readonly default: boolean
  readonly phrase: string
}

export type Dictionary = Map<string, Entry>

/** Keys and texts as a dictionary file carries them. */
export type PhraseTexts = Readonly<Record<string, unknown>>

const EXPRESSION = /\$\d|\[[\w$.]+\]/
const PLURAL_RULE = / (.+?): ([^ ;]+)[; ]/g
const GEORGIAN = /^[\u10A0-\u10FF\u1C90-\u1CBF]/

/** The play currency goes by two names; a dictionary that knows one wording serves both. */
const CURRENCY_KEYS: readonly (readonly [string, string])[] = [
  ['ask_needcrellstocreatetournament', 'ask_needcoinstocreatetournament'],
  ['brings100crellsperday', 'brings100coinsperday'],
  ['buycrells', 'buycoins'],
  ['buyingcrells', 'buyingcoins'],
  ['crell', 'coin'],
  ['crell_num', 'coin_num'],
  ['crells', 'coins'],
  ['crells_descr', 'coins_descr'],
  ['crells_error', 'coins_error'],
  ['crells_payment', 'coins_payment'],
  ['crells_shortdescr', 'coins_shortdescr'],
  ['crellshop', 'coinshop'],
  ['crellspurchase', 'coinspurchase'],
  ['crellsrefund', 'coinsrefund'],
  ['mycrells', 'mycoins'],
  ['notenoughcrells', 'notenoughcoins'],
]

/** Keys that were found in another spelling: what they hold follows from the other entries. */
const derived = new WeakMap<Dictionary, Set<string>>()

/** Loads a dictionary file over what the map holds, each key also with its first letter in the other case. */
export function fill(map: Dictionary, source: PhraseTexts | undefined): Dictionary {
  if (!source) return map
  for (const key of derived.get(map) ?? []) map.delete(key)
  derived.delete(map)
  const defined = new Set<string>()
  for (const [key, text] of Object.entries(source)) {
    if (typeof text !== 'string') continue
    setPhrase(key, text, map)
    defined.add(key.toLowerCase())
    const first = key.charCodeAt(0)
    if (first >= 65 && first <= 90) {
      const twin = key.toLowerCase()
      if (!Object.hasOwn(source, twin)) setPhrase(twin, text.toLowerCase(), map)
    } else if (first >= 97 && first <= 122) {
      const twin = upperFirst(key)
      if (!Object.hasOwn(source, twin)) setPhrase(twin, upperFirst(text), map)
    }
  }
  for (const [crells, coins] of CURRENCY_KEYS) copyWording(crells, coins)
  for (const [crells, coins] of CURRENCY_KEYS) copyWording(coins, crells)
  return map

  function copyWording(from: string, to: string): void {
    if (!defined.has(from) || defined.has(to)) return
    for (const [key, twin] of [
      [from, to],
      [upperFirst(from), upperFirst(to)],
    ] as const) {
      const entry = map.get(key)
      if (entry !== undefined) map.set(twin, entry)
    }
  }
}

function setPhrase(key: string, text: unknown, map: Dictionary): void {
  if (typeof text === 'string') map.set(key, entryOf(text))
}

function entryOf(text: string): Entry {
  const exp = EXPRESSION.exec(text)
  if (exp) return { text, exp: exp[0] }
  if (text.startsWith('{ ')) return { text, nums: pluralRules(text) }
  return text
}

function pluralRules(text: string): PluralRule[] {
  return [...text.slice(1).matchAll(PLURAL_RULE)].map(([, list = '', phrase = '']) => {
    const alternatives = list.split(',').map(each => each.trim())
    const endings = alternatives.length > 1 ? alternatives.filter(each => each !== '*') : alternatives
    const anything = endings.length === 1 && endings[0] === '*'
    return {
      pattern: anything ? /^/ : new RegExp(`(?:${endings.map(endingPattern).join('|')})$`),
      default: endings.length < alternatives.length,
      phrase,
    }
  })
}

const endingPattern = (ending: string) =>
  ending.replace(/[.*+?^${}()|[\]\\]/g, found => (found === '*' ? '\\d?' : `\\${found}`))

/** The word that goes with a number; without a number, the word that most numbers take. */
export function pluralWord({ nums }: PluralEntry, number = ''): string {
  const rule = nums.find(({ pattern }) => pattern.test(number)) ?? nums.find(each => each.default) ?? nums[0]
  return rule?.phrase ?? ''
}

/**
 * The entry of a key as texts write it. A key in another case, or with "-", "#" or "+", finds its plain sister; a
 * capital letter in the key capitalises the text. What was found is kept under the key as written.
 */
export function findPhrase(map: Dictionary, key: string): Entry | undefined {
  const exact = map.get(key)
  if (exact) return exact
  let name = key.toLowerCase()
  let entry = map.get(name)
  if (!entry) {
    if (name.includes('-')) {
      const last = map.get(name.slice(name.lastIndexOf('-') + 1))
      if (last) return typeof last === 'string' ? last : last.text
      name = name.replace('-', '_')
    }
    name = name.replace(/[#+]/g, '_')
    entry = map.get(name)
    if (!entry && name.endsWith('_')) entry = map.get(name.slice(0, -1))
  }
  if (!entry) return undefined
  if (typeof entry === 'string') entry = inCaseOf(key, entry)
  map.set(key, entry)
  derived.set(map, (derived.get(map) ?? new Set()).add(key))
  return entry
}

function inCaseOf(key: string, text: string): string {
  const first = key.startsWith('_') ? key.charAt(1) : key.charAt(0)
  if (!/^[A-Z]$/.test(first)) return text
  if (/[a-z]/.test(key) || key.startsWith('_')) return upperFirst(text)
  return GEORGIAN.test(text) ? text : text.toUpperCase()
}

function upperFirst(text: string): string {
  return GEORGIAN.test(text) ? text : text.charAt(0).toUpperCase() + text.slice(1)
}
