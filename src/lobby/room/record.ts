import { mapTitle } from '../../base/titles'
import { flagOf, numberOf, recordOf, textOf } from '../../gate/read'

const TEXTS = [
  'id',
  'title',
  'short',
  'location',
  'back',
  'lback',
  'hall',
  'baseroom',
  'redirectto',
  'tourid',
  'tid',
  'type',
  'team',
  'icon',
  'picture',
  'background',
  'bgurl',
  'gamephrase',
  'currsymbol',
  'addname',
  'anonymous',
  'chatid',
  'chatchannel',
  'ingame',
  'room',
  'game',
  'games',
  'events',
] as const
const FLAGS = [
  'nobackground',
  'dynamic',
  'noad',
  'noplay',
  'playroom',
  'autotables',
  'mayplay',
  'closed',
  'notime',
] as const
/** In seconds or milliseconds. */
const TIMES = ['sessiontime', 'plantime'] as const
const READ: readonly string[] = [...TEXTS, ...FLAGS, ...TIMES]

/** What the service says of a room, its main record. */
export type RoomRecord = {
  readonly [field in (typeof TEXTS)[number]]?: string
} & { readonly [field in (typeof FLAGS)[number]]?: true } & { readonly [field in (typeof TIMES)[number]]?: number } & {
  /** The record's own id, by which its name and picture are found. */
  readonly itemid?: string
  /** Like every field that the lobby does not read itself, it is kept as it came. */
  readonly members?: unknown
}

/** Reads the record {"id":"room_20","title":"{Prefgame}","back":"home","mayplay":1}; what is empty is left out. */
export function readRoom(value: unknown): RoomRecord | undefined {
  const given = recordOf(value)
  if (Object.keys(given).length === 0) return undefined
  const pick = <F extends string>(fields: readonly F[], read: (value: unknown) => unknown) =>
    fields.flatMap(field => {
      const found = read(given[field])
      return found === undefined || found === '' || found === false ? [] : [[field, found] as const]
    })
  const titleOf = (value: unknown) => mapTitle(textOf(value) ?? '')
  const fields = [
    ...Object.entries(given).filter(([field]) => !READ.includes(field)),
    ...pick(TEXTS, textOf),
    ...pick(['title', 'short'], titleOf),
    ...pick(FLAGS, flagOf),
    ...pick(TIMES, numberOf),
  ]
  const itemid = textOf(given.id)
  return Object.fromEntries(itemid ? [...fields, ['itemid', itemid]] : fields)
}

/** "{Prefgame}", or with what the room is called besides. */
export const fullTitle = ({ title = '', addname }: RoomRecord): string => (addname ? `${title} ${addname}` : title)
