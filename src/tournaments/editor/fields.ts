/*
 * Turns the compact tables of tourParams into resolved fields for both editors, and decides which
 * fields a director may change. gameParams finds a game's entry and the base under it, fieldsOf
 * names the fields and drops those that the reply's flags rule out, and fieldOf settles type,
 * caption and options. For the declarative editor the result is then regrouped by arranged.
 * Nothing is kept between calls.
 */
import { env } from '../../base/env'
import { capitalize } from '../../base/text'
import { readOptions } from '../../forms/model'
import {
  type Description,
  type Descriptor,
  type Fields,
  fieldNames,
  type GameEntry,
  gamePath,
  tourParams,
} from './params'

export interface TourOption {
  value: string
  text: string
  /** Not open to demo tournaments. */
  isLocked: boolean
}

/** A setting with its shorthands and marks resolved. */
export interface TourField extends Omit<Description, 'options' | 'type'> {
  group: string
  key: string
  /** "<group>.<key>" */
  name: string
  caption: string
  isWhole: boolean
  type: NonNullable<Description['type']> | 'select'
  options: readonly TourOption[]
}

export interface GameParams {
  phrase: string | undefined
  main: TourField[]
  conventions: TourField[]
}

/** The entry of a game path, and the one under it. */
function findEntry(game: string): { entry: GameEntry; base: GameEntry | undefined } | undefined {
  const path = gamePath(game)
  const family = path.split('-')[0] ?? ''
  // For bg-short_hyper this tries bg-short_hyper, bg_short_hyper and bg, and the first hit wins.
  // hasOwn keeps inherited names such as constructor from passing for games.
  const key = [path, path.replace('-', '_'), family].find(each => Object.hasOwn(tourParams, each))
  const entry = key === undefined ? undefined : tourParams[key]
  // A base named by the entry wins. Otherwise the family is the base, but only of a path with a
  // dash that has an entry of its own.
  return entry && { entry, base: tourParams[entry.base ?? (key !== family && path.includes('-') ? family : '')] }
}

/** The fields of a game's tournaments; `flags` is the service's reply, which may add or take away some. */
export function gameParams(
  path: string,
  flags: Readonly<Record<string, unknown>> = {},
  isDeclarative = false,
): GameParams | undefined {
  const { entry, base } = findEntry(path) ?? {}
  if (!entry) return undefined
  // An entry's common replaces the base's fields altogether, while its fields are laid over them:
  // a key in both takes the entry's value and keeps the base's place in the order.
  const main = fieldsOf('common', entry.common ?? { ...base?.fields, ...entry.fields }, flags)
  const params = {
    phrase: entry.phrase ?? base?.phrase,
    main: main.filter(field => isDeclarative || !field.isDeclarative),
    conventions: fieldsOf('conventions', entry.conventions ?? base?.conventions ?? {}, flags),
  }
  // The entry is spread over its base, so first and hasInlineConventions are inherited unless the
  // entry sets them.
  return isDeclarative ? arranged(params, { ...base, ...entry }) : params
}

/** The same settings in the order and the groups of the declarative editor. */
function arranged(
  { phrase, main, conventions }: GameParams,
  { first = [], hasInlineConventions }: GameEntry,
): GameParams {
  // Keys that first does not list all get the same place after the listed ones, and the stable
  // sort leaves them in table order.
  const place = ({ key }: TourField) => (first.includes(key) ? first.indexOf(key) : first.length)
  const own = main.filter(field => !field.isConvention).toSorted((one, another) => place(one) - place(another))
  const moved = main.filter(field => field.isConvention)
  const others = [
    ...conventions,
    ...moved.map(field => ({ ...field, group: 'conventions', name: `conventions.${field.key}` })),
  ]
  return hasInlineConventions
    ? { phrase, main: [...own, ...others], conventions: [] }
    : { phrase, main: own, conventions: others }
}

function fieldsOf(group: string, fields: Fields, flags: Readonly<Record<string, unknown>>): TourField[] {
  // A key such as _minus becomes conventions.minus even in the common table: the field stays on
  // the main sheet, but its value goes to the conventions.
  return Object.entries(fields)
    .map(([key, descriptor]) =>
      fieldOf(key.startsWith('_') ? `conventions.${key.slice(1)}` : `${group}.${key}`, descriptor),
    )
    .filter(
      ({ key, ifonlyset }) =>
        !(ifonlyset && !flags[ifonlyset]) && !(flags.match && ['rounds', 'scoring'].includes(key)),
    )
}

export function fieldOf(fullName: string, descriptor: Descriptor): TourField {
  const given: Description =
    typeof descriptor === 'boolean'
      ? { type: 'checkbox' }
      : 'length' in descriptor
        ? { options: descriptor }
        : descriptor
  // __name can move a field to another group, since group and key are split from it and not from
  // the table's key.
  const name = (given.__name ?? fullName).toLowerCase()
  const [group = '', key = ''] = name.split('.')
  const isNumber =
    ['boards', 'boardtime', 'nplayers'].includes(key) || given.min !== undefined || given.max !== undefined
  // Later lines override the description, so a timermode default in the table has no effect.
  return {
    ...given,
    ...(typeof descriptor === 'boolean' && { default: descriptor }),
    ...(key === 'timermode' && { default: env.OZVENA ? 'round' : 'pair' }),
    group,
    key,
    name,
    caption: given.__title ?? fieldNames[key] ?? `{${capitalize(key)}}`,
    // Minutes can be shared out, nothing else.
    isWhole: key !== 'boardtime',
    type: given.type ?? (isNumber ? 'number' : 'select'),
    options: optionsOf(given, key),
  }
}

function optionsOf({ options = [] }: Description, key: string): TourOption[] {
  const marks = options.map(option => String(typeof option === 'object' ? option[0] : option)[0])
  // A question mark locks its own option, an exclamation mark all options after it. Of 1, !5, 7
  // the marks are 1, ! and 7, lastOpen is 1, and only 7 is locked. Without the mark no index
  // exceeds lastOpen.
  const lastOpen = marks.includes('!') ? marks.indexOf('!') : marks.length
  // Marks are matched by index, so readOptions must return one option for each given one, in the
  // same order.
  return readOptions(options, key).map((option, index) => ({
    ...option,
    isLocked: marks[index] === '?' || index > lastOpen,
  }))
}

/** The lists by which the service allows and forbids changes. */
export interface EditRights {
  editable: readonly string[] | undefined
  noteditable: readonly string[]
}

/** The rule of the game's own fields, which knows no list of forbidden ones. */
export function isListed({ editable }: EditRights, key: string, group: string): boolean {
  // A missing list allows everything, but an empty one still forbids all groups except access and
  // options.
  return (
    group === 'access' || group === 'options' || !editable || editable.includes(key) || editable.includes(`${group}.*`)
  )
}

/** The rule of all other fields. */
export function isEditable(rights: EditRights, key: string, group: string): boolean {
  // A ban may name the key, the group with the key, or the whole group, and it outweighs the list
  // of allowed ones.
  return (
    ![key, `${group}.${key}`, group].some(name => rights.noteditable.includes(name)) && isListed(rights, key, group)
  )
}
