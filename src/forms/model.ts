/*
 * Turns the loose schema of a form into numbered sheets of resolved fields. Values are first
 * flattened to dotted names, then passed to `readSchema` beside the raw options. There a sheet is
 * registered before its entries are filtered, sorted and resolved one by one, and a group opens
 * its own sheet on the way, so the walk is depth first and all sheets land in one shared list. The
 * kind of a field is settled before its final value and options, which depend on it. The text
 * helpers give values one spelling for comparing and sending.
 */
import { Markup } from '../base/markup'
import { capitalize, phraseOf } from '../base/text'
import { recordOf, textOf } from '../gate/read'
import type { Content } from '../lang/phrases'
import type { Choice, ChoiceCard, EditField, EditOptions } from './schema'

const SPECIAL_KINDS = ['info', 'multiple', 'text', 'range', 'hidden', 'comment'] as const
type SpecialKind = (typeof SPECIAL_KINDS)[number]
type PlainKind = 'bigselect' | 'checkbox' | 'url' | 'input' | 'number' | 'select'
export type FieldKind = SpecialKind | PlainKind | 'group' | 'datatype' | 'file' | 'readonly'

export interface ShownOption {
  value: string
  text: string
}

/** An entry of a schema, with all shorthands and defaults resolved. */
export interface Field {
  kind: FieldKind
  key: string
  /** The full dotted name. */
  name: string
  label: Content
  placeholder: string | undefined
  value: unknown
  options: readonly ShownOption[]
  description: EditField
  /** The sheet that a group leads to. */
  sheet?: Sheet
}

export interface Sheet {
  /**
   * Also its index in the list that `readSchema` returns.
   */
  number: number
  /** The full name of its group. */
  prefix: string
  previous: number | undefined
  title: Content
  info: string | undefined
  fields: Field[]
}

/** Groups whose entries the form brings itself, by `__type`. */
export type SubForms = Readonly<Record<string, (value: unknown, field: EditField) => EditField>>

/**
 * Looked up by the bare key. An entry's own label comes before these, the caller's `fieldNames`
 * after them.
 */
const LABELS = new Map(
  Object.entries({
    stake: '{Bet}',
    mtype: '{Match}',
    glen: '{Gamelength}',
    tgames: '{Gamesinround}',
    boardcount: '{Totalboards}',
    boards: '{Totalboards}',
    boardtime: '{Minutesperboard}',
    fsbrmb: 'MasterPoints RU',
    prefplayers: '{Preferably}',
    paymodel: '{Entryfee}',
    preflength: '{Pool}',
    bandittype: '{Type}',
    bpgames: '{Misere}/9 {bpgames}',
    startpos: '{Arrangement}',
    goal: '{Goal}',
    mp: '{Players}',
    open: '{Opentable}',
    BB: 'BB',
    currsymbol: '{Currency}',
  }),
)
/**
 * These are numbers even when the schema gives a list, and a number field drops its options.
 */
const NUMBER_KEYS = ['boards', 'boardtime', 'nplayers']
const PHRASE_OPTIONS = 'yes no default standard comfort teaching auto pairs individual swiss roundrobin16'.split(' ')

const lastPart = (name: string) => name.slice(name.lastIndexOf('.') + 1)
const isRecord = (value: unknown) => recordOf(value) === value && !(value instanceof Markup)
const contentOf = (value: unknown): Content => (value instanceof Markup ? value : textOf(value))

/**
 * A list and its spaced text count as equal: `[1, 2]` and "1 2" both give "1 2".
 */
export const valueText = (value: unknown): string =>
  Array.isArray(value) ? value.join(' ') : (textOf(value) ?? (value ? JSON.stringify(value) : ''))

/** Nested records as one record of dotted names. */
export function prepareData(values: unknown, prefix = ''): Record<string, unknown> {
  // Null and undefined leave no key, so `Object.hasOwn` can later tell a given 0 or empty text
  // from nothing given. `{ a: { b: 7, c: null } }` becomes `{ 'a.b': 7 }`.
  const flat: Record<string, unknown> = {}
  for (const [key, value] of Object.entries(recordOf(values))) {
    if (isRecord(value)) Object.assign(flat, prepareData(value, `${prefix}${key}.`))
    else if (value !== undefined && value !== null) flat[prefix + key] = value
  }
  return flat
}

/**
 * A list may hold full names or last parts: "paymodel" also covers "a.c.paymodel". Where both
 * lists hold a name, `noteditable` wins.
 */
export function isEditable(name: string, { editable, noteditable }: EditOptions): boolean {
  const holds = (list: readonly string[]) => list.includes(name) || list.includes(lastPart(name))
  return (!editable || holds(editable)) && !(noteditable && holds(noteditable))
}

export function readOptions(given: unknown, key = '', nodemo = false): ShownOption[] {
  return (Array.isArray(given) ? given : Object.values(recordOf(given))).flatMap(entry => {
    const pair: unknown[] = Array.isArray(entry) ? entry : [entry]
    let [value, text] = [textOf(pair[0]) ?? '', textOf(pair[1] ?? pair[0]) ?? '']
    if (nodemo && value === 'demo') return []
    // A leading mark is no part of the value. The text drops it only if it starts with the same
    // one, so "?5" becomes 5 with the text 5, and `['!1', 'yes']` keeps its text.
    if (/^[?!]/.test(value)) {
      if (text[0] === value[0]) text = text.slice(1)
      value = value.slice(1)
    }
    if (key === 'tgames' && /^M[24]$/.test(text)) text = `{Match}: ${text[1]} {game_num:${text[1]}}`
    return { value, text: PHRASE_OPTIONS.includes(text) ? phraseOf(text) : text }
  })
}

export function readChoices(given: unknown): ChoiceCard[] {
  const cards = ((Array.isArray(given) ? given : []) as Choice[]).map((choice): ChoiceCard => {
    if (isRecord(choice)) return choice as ChoiceCard
    const [action = '', name] = [choice].flat() as string[]
    return { action, name: name || phraseOf(String(action)), picture: action }
  })
  // The sort is stable and a missing `__order` counts as 0, so cards without one keep their given
  // order among themselves.
  return cards.toSorted((a, b) => (a.__order ?? 0) - (b.__order ?? 0))
}

/** A given value as the form gives it back. */
export const sentValue = (value: unknown): string | number =>
  typeof value === 'boolean' ? Number(value) : valueText(value)

interface Place {
  sheet: Sheet
  prefix: string
  /**
   * True inside a sub-form, at any depth: its fields skip the `editable` and `noteditable` lists.
   */
  embedded: boolean
}

/** The sheets of a schema by their numbers: the first, then those of the groups as they are met. */
export function readSchema(schema: object, options: EditOptions, values: Record<string, unknown>, subForms: SubForms) {
  const sheets: Sheet[] = []
  const top = recordOf(schema)

  function addSheet(entries: object, head: Omit<Sheet, 'number' | 'fields'>, embedded: boolean): Sheet {
    // The number is taken and the sheet pushed before its fields are read, since a group among
    // them adds sheets of its own. Reading first would give parent and child the same number.
    const sheet: Sheet = { ...head, number: sheets.length, fields: [] }
    sheets.push(sheet)
    addFields(entries, { sheet, prefix: head.prefix, embedded })
    // Hidden fields do not count, so a text input beside hidden ones still passes for a lone
    // field. Its own placeholder, if it has one, is kept, and the label is emptied all the same.
    const [only, second] = sheet.fields.filter(field => field.kind !== 'hidden')
    if (only?.kind === 'input' && !second && typeof only.label === 'string') {
      only.placeholder ||= only.label
      only.label = ''
    }
    return sheet
  }

  function addFields(entries: object, place: Place): void {
    const orderOf = (entry: unknown) => Number(recordOf(entry).__order) || 0
    const kept = Object.entries(entries).filter(([key, entry]) => {
      if (key.startsWith('__') || key === 'localid' || key === '_title' || typeof entry === 'function') return false
      // `disable` may name the key as written or the part before "#"; the mark of a hidden key
      // belongs to it, as in "_room".
      const isDisabled = options.disable?.includes(key) || options.disable?.includes(key.split('#')[0] ?? '')
      return entry !== undefined && entry !== null && !isDisabled && !recordOf(entry).__hidden
    })
    for (const [key, entry] of kept.sort((a, b) => orderOf(a[1]) - orderOf(b[1]))) addField(key, entry, place)
  }

  function addField(fullKey: string, entry: unknown, place: Place): void {
    const { key, description } = readEntry(fullKey, entry)
    const { ifonlyset, __alias, __inline, __type = '' } = description
    // Asks whether the top level of the schema has a truthy entry of that name; the values of the
    // form play no part.
    if (typeof ifonlyset === 'string' && !top[ifonlyset]) return
    const name = textOf(description.__name) ?? (place.prefix ? `${place.prefix}.${key}` : key)
    // An inline entry makes no field itself. Its entries join the current sheet, but under its
    // name as prefix.
    if (__inline) {
      addFields(__inline, { ...place, prefix: name })
      return
    }
    // What an earlier form kept must not replace what this caller hides in the schema.
    const isFixed = description.type === 'hidden' && !options.values
    const known = (name: string) => (!isFixed && Object.hasOwn(values, name) ? values[name] : undefined)
    const record = description.__datatype && recordAt(options.values, name)
    // A value under the field's own name counts even when it is 0 or empty. One found under the
    // alias must be truthy, or the default takes over.
    const given = known(name) ?? record ?? (known(textOf(__alias) ?? '') || undefined)
    const start = given ?? description.default
    // The own-property check keeps a `__type` such as "constructor" from finding something
    // inherited.
    const subForm = Object.hasOwn(subForms, __type) ? subForms[__type]?.(start, description) : undefined
    const kind = subForm ? 'group' : kindOf(key, description, place.embedded || isEditable(name, options))
    const named = ownLabel(description) ?? LABELS.get(key) ?? options.fieldNames?.[lastPart(key)]
    const offered = kind === 'number' ? [] : readOptions(description.options, key, options.nodemo)
    // Tests what was given, not the default: a remembered choice that is no longer offered gives
    // way. With `options.values` present it stays, and `withOwn` adds it to the list.
    const isGone = kind === 'select' && !options.values && !offered.some(option => option.value === valueText(given))
    const value = isGone ? description.default : start
    const field: Field = {
      kind,
      key,
      name,
      value,
      label: named ?? subForm?.__title ?? (kind in UNLABELLED ? '' : `{${capitalize(lastPart(key))}}`),
      placeholder: textOf(description.__placeholder ?? description.placeholder),
      options: kind === 'select' ? withOwn(offered, value) : offered,
      description: subForm ? { ...description, ...subForm } : description,
    }
    // Pushed before the group is opened; `sheet` is filled in afterwards on the same object.
    place.sheet.fields.push(field)
    if (kind !== 'group') return
    const { __title, __info } = field.description
    const head = { prefix: name, previous: place.sheet.number, title: __title ?? field.label, info: __info }
    // Passing `embedded` on makes groups nested in a sub-form editable too.
    field.sheet = addSheet(subForm ?? groupEntries(description), head, place.embedded || subForm !== undefined)
  }

  const prefix = options.prefix ?? options.__prefix ?? ''
  addSheet(schema, { prefix, previous: undefined, title: options.title, info: textOf(top.__info) }, false)
  return sheets
}

/** What is in force and not on offer stays, as it is written, until somebody chooses another. */
export function withOwn<O extends ShownOption>(
  offered: readonly O[],
  given: unknown,
): readonly (ShownOption & Partial<O>)[] {
  const own = valueText(given)
  return !own || offered.some(({ value }) => value === own)
    ? offered
    : [{ value: own, text: own } as ShownOption & Partial<O>, ...offered]
}

/** The value of a datatype may itself be a record, which has no dotted names. */
function recordAt(values: unknown, name: string): object | undefined {
  // A key that equals the whole name is tried first, then the path is followed part by part: "a.b"
  // in `{ a: { b: { x: 1 } } }` gives `{ x: 1 }`. An empty record counts as none.
  const around = recordOf(values)
  const record = recordOf(around[name])
  if (Object.keys(record).length > 0) return record
  const dot = name.indexOf('.')
  return dot < 0 ? undefined : recordAt(around[name.slice(0, dot)], name.slice(dot + 1))
}

/**
 * Only the keys are consulted, through `in`; these kinds get an empty label instead of one made
 * from their key.
 */
const UNLABELLED = { comment: true, info: true, bigselect: true }

/**
 * An empty text is a label too and stops the search, so a schema can switch off the fallback label
 * with it.
 */
const ownLabel = ({ __caption, __title, _title, title }: EditField): Content =>
  __caption ?? __title ?? contentOf(_title) ?? contentOf(title)

/** What describes the group itself is none of its fields. */
function groupEntries(group: EditField): object {
  if (group.fields) return group.fields
  // `title` has two roles: as a text it labels the group when nothing else does, otherwise it is a
  // field named "title". Entries set to undefined below are dropped by `addFields`.
  const isLabel = (group.__caption ?? group.__title ?? group._title) === undefined && typeof group.title === 'string'
  return {
    ...group,
    ...(group.type === 'tab' && { type: undefined }),
    ...(isLabel && { title: undefined }),
    ifonlyset: undefined,
  }
}

/** Resolves the key's marks and the value's shorthand. */
function readEntry(fullKey: string, entry: unknown): { key: string; description: EditField } {
  const [marked = '', title, placeholder] = fullKey.split('#')
  if (marked.startsWith('_')) return { key: marked.slice(1), description: { type: 'hidden', default: entry } }
  const isComment = marked === '' || marked.startsWith('*')
  const description = describe(entry, isComment)
  return {
    key: isComment ? 'comment' : marked,
    description:
      title || placeholder
        ? { ...description, ...(title && { title }), ...(placeholder && { placeholder }) }
        : description,
  }
}

/**
 * The order matters: a comment is recognised before texts are read, so one that starts with "@" is
 * not taken for a datatype.
 */
function describe(entry: unknown, isComment: boolean): EditField {
  if (typeof entry === 'boolean') return { type: 'checkbox', default: entry }
  if (typeof entry === 'number') return { type: 'input', isnumber: true, default: entry }
  if (Array.isArray(entry)) return { options: entry }
  if (isRecord(entry)) return entry as EditField
  if (isComment || entry instanceof Markup) return { type: 'comment', default: entry }
  const text = String(entry)
  return text.startsWith('@') ? { __datatype: text.slice(1) } : { type: 'input', default: text }
}

function kindOf(key: string, description: EditField, canEdit: boolean): FieldKind {
  const { type, _type, __type, __datatype, __caption, __title, options, min, max } = description
  if (type === 'tab') return 'group'
  const special = SPECIAL_KINDS.find(kind => kind === type)
  // These kinds are settled before `canEdit` is asked, so they never turn readonly. `hidden` and
  // `comment` wait one step, because a datatype goes before them.
  if (special && special !== 'hidden' && special !== 'comment') return special
  if (__datatype) return 'datatype'
  if (special) return special
  if (__type === 'file') return 'file'
  const named = [type, _type, __type].find(kind => typeof kind === 'string')
  const plain = named ?? (typeof description.default === 'boolean' ? 'checkbox' : undefined)
  // A bound of 0 alone does not count: min 0 with max 30 makes a number through its max, min 0 by
  // itself does not.
  const isBounded = type !== 'numeric' && Boolean(Number(min) || Number(max))
  const isNumber = description.isnumber || plain === 'int' || isBounded || NUMBER_KEYS.includes(key)
  // A title with no type, options, number or boolean default can only head a group. This comes
  // before the readonly test, so a group that may not be edited still opens its sheet.
  if (!plain && !isNumber && !options && (__caption || __title)) return 'group'
  if (!canEdit) return 'readonly'
  if (plain === 'bigselect' || plain === 'checkbox' || plain === 'url') return plain
  if (isNumber) return 'number'
  // Whatever is left becomes a select, including named kinds that no test above knows.
  return plain === 'input' || plain === 'numeric' ? 'input' : 'select'
}
