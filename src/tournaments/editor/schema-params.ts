import { phraseWith } from '../../base/text'
import type { EditField, EditSchema } from '../../forms/schema'
import { gameParams, type TourField } from './fields'
import { type Description, draughtsParams, type Fields, type GameEntry, PLAYERS_AT_TABLE, tourParams } from './params'

const SMART_TIMER: Description = { type: 'smarttimer' }

/** The fields of these keys, in this order. */
const ordered = (fields: Fields, ...keys: string[]): Fields => Object.fromEntries(keys.map(key => [key, fields[key]!]))

const fieldsIn = (game: string): Fields => ({ ...tourParams[game]?.common, ...tourParams[game]?.fields })
const { chess_blitz: _blitz, chess_bullet: _bullet, ...shared } = tourParams
const boardGame: Fields = { ...draughtsParams, time: SMART_TIMER }

/** The declarative editor's table: clocks are set freely, and bridge chooses where its deals come from. */
const SCHEMA_PARAMS: Readonly<Record<string, GameEntry>> = {
  ...shared,
  bridge: {
    fields: {
      ...ordered(fieldsIn('bridge'), 'scoring', 'movement'),
      source: { type: 'bridgedistribution' },
      ...fieldsIn('bridge'),
    },
  },
  bg: {
    ...shared.bg,
    fields: { ...ordered(fieldsIn('bg'), 'mtype', '_timecontrol', 'movement', 'rounds'), time: SMART_TIMER },
  },
  domino: {
    ...shared.domino,
    fields: { ...ordered(fieldsIn('domino'), 'goal'), time: SMART_TIMER, ...fieldsIn('domino') },
  },
  durak: {
    phrase: 'durakgame',
    fields: { ...fieldsIn('durak'), time: { ...SMART_TIMER, default: '2+1' }, _showtilescount: true },
  },
  durak_perevod: { fields: { prefplayers: PLAYERS_AT_TABLE } },
  draughts: { ...shared.draughts, phrase: '{Draughts}', fields: boardGame },
  ...Object.fromEntries(['renfree', 'ugolki', 'othello'].map(game => [game, { fields: boardGame }])),
  ...Object.fromEntries(
    ['russian', 'checkers', 'pool', 'brasil'].map(kind => [
      `draughts_${kind}`,
      { base: 'draughts', conventions: { ...shared.draughts?.conventions, ...fieldsIn(`draughts_${kind}`) } },
    ]),
  ),
  chess: { base: 'draughts', phrase: '{Chess}' },
}

/** A game's part of the form; undefined for a game without tournaments. */
export function gameSchema(path: string, flags: Readonly<Record<string, unknown>>) {
  const params = gameParams(path, flags, SCHEMA_PARAMS)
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

export function formField({ type, name, caption, options, min, max, default: start }: TourField): EditField {
  if (type === 'bridgedistribution') return { __type: type }
  const common = { __name: name, default: start }
  if (type === 'smarttimer') return { ...common, __type: type }
  const named = { ...common, title: caption }
  if (type === 'number') return { ...named, type: 'int', min, max }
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
