import { phraseWith } from '../../base/text'
import type { EditField, EditSchema } from '../../forms/schema'
import { gameParams, type TourField } from './fields'

/** A game's part of the form; undefined for a game without tournaments. */
export function gameSchema(path: string, flags: Readonly<Record<string, unknown>>) {
  const params = gameParams(path, flags, true)
  if (!params) return undefined
  const { phrase, main, conventions } = params
  const schema: EditSchema = {
    ...schemaOf(main),
    ...(conventions.length > 0 && { conventions: { __caption: '{Conventions}', fields: schemaOf(conventions) } }),
  }
  return { phrase, schema }
}

const schemaOf = (fields: readonly TourField[]): EditSchema =>
  Object.fromEntries(fields.map(field => [field.key, formField(field)]))

export function formField(field: TourField): EditField {
  const { type, name, caption, options, min, max, clock, default: start } = field
  if (type === 'bridgedistribution') return { __type: type }
  // Times are not chosen from a list here.
  if (type === 'smarttimer' || (type === 'select' && name === 'common.time'))
    return { __name: name, __type: 'smarttimer', default: clock }
  const common = { __name: name, default: start }
  const named = { ...common, title: caption }
  if (type === 'number')
    return { ...named, type: field.isWhole ? 'int' : 'input', isnumber: true, required: true, min, max }
  if (type !== 'select') return { ...named, type }
  // A line that cannot be edited shows and sends its default, not the first of its options.
  return { ...named, default: start ?? options[0]?.value, options: options.map(({ value, text }) => [value, text]) }
}

const dealFile = { __type: 'bridgedistribution', __nodistribution: true }

export const VUGRAPH_BRIDGE: EditSchema = {
  source: dealFile,
  vugraphtables: { __name: 'common.vugraphtables', title: '{Tables}', type: 'int', min: 1, max: 4, default: 1 },
}

/** A match played elsewhere; its players are chosen among the members of `club`. */
export function vugraphMatch(club: string): EditSchema {
  const team = (number: number, apiOptions?: object): EditField => ({
    __caption: phraseWith('Teamno', number),
    fields: {
      picture: { __datatype: 'picture', title: '' },
      title: '',
      score: '',
      players: { __datatype: 'players', tid: club, apiOptions },
    },
  })
  return { source: { ...dealFile, __usediap: true }, team1: team(1), team2: team(2, { bridgevugraph: true }) }
}
