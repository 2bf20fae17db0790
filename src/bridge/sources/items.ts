/*
 * Turns what the services and the library send into lines of the choice list, and a chosen line
 * back into a choice for the table. The prepare functions build a line with an id and keep the raw
 * unit on it where there is one. When a line is picked, `choiceOf` tells the kinds apart by that
 * id and reads the details from the unit. Progress on a path comes from the session's recent data
 * at both moments, so it isn't stored in the line.
 */
import { env } from '../../base/env'
import { asWritten, type Markup, markup } from '../../base/markup'
import type { DealChoice } from '../../cards/tricks/bridge/deal-commands'
import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { isPhraseKey } from '../../lang/phrases'
import type { ItemRecord } from '../../people/users-view'

type Row = Readonly<Record<string, unknown>>

const RANDOM_PICTURE = 'icon:question_mark'
const ORGANISERS = new Map([
  ['wbf', 'wbf.svg'],
  ['ebl', 'ebl.png'],
])

export const RANDOM_ITEM: ItemRecord = { id: 'random', title: '{Randomboards}', picture: RANDOM_PICTURE }
export const FILE_ITEM: ItemRecord = { id: 'file', title: '{Choosefile}', picture: 'icon:upload_file' }

export function orgPicture(org: unknown): string {
  const file = ORGANISERS.get(textOf(org)?.toLowerCase() ?? '')
  return file ? `${env.IMGPATH}/halvex/images/org/${file}` : 'icon:tour_black_24dp'
}

/** How far the user has come on a path of deal sets. */
function progressOf(id: unknown): NonNullable<DealChoice['progress']> {
  // Walks down the recent data one key at a time: server, bridge, replay, then the id as a string.
  const place = ['server', 'bridge', 'replay', String(id)].reduce(
    (at, key) => recordOf(at)[key],
    session.dynamic.recent,
  )
  const { set, pos, sets } = recordOf(place)
  return { set: textOf(set) ?? '', pos: numberOf(pos) ?? 0, sets: numberOf(sets) ?? 0 }
}

const written = (value: unknown): Markup | undefined => (textOf(value) ? asWritten(String(value)) : undefined)

function subtitle(
  size: string | undefined,
  first: Markup | undefined,
  ...rest: (Markup | string | undefined | false)[]
): Markup {
  // An absent part stays falsy through the map, so no dot is written in front of it.
  return markup`<b>${size}</b>${first && markup` ${first}`}${rest.map(part => part && markup` · ${part}`)}`
}

/** A tournament, a path of deal sets or a pool of random deals as a line of the list. */
export function prepareUnit(unit: Row): ItemRecord {
  const title = textOf(unit.title) ?? ''
  const common = { id: textOf(unit.id), kind: textOf(unit.kind), unit }
  if (unit.kind === 'pool') {
    const picture = textOf(unit.picture) || RANDOM_PICTURE
    // A pool's title is shown only when it is a phrase key; other titles give way to the general
    // phrase.
    return { ...common, title: isPhraseKey(title) ? title : '{Randomboards}', picture }
  }
  const progress = unit.kind === 'path' ? progressOf(unit.id) : {}
  // `||` lets a count of 0 fall through to the one kept with the progress.
  const sets = numberOf(unit.sets) || progress.sets || 0
  const boards = numberOf(unit.boards)
  const hit = !['default', 'fuzzy'].includes(String(unit.hit)) && written(unit.hit)
  // The position is capped by the number of sets: 12 of 10 shows as 10/10. At position 0 nothing
  // is added.
  const goesOn = !!progress.pos && `{continue} ${Math.min(progress.pos, sets)}/${sets}`
  const size = sets > 1 ? `${boards} {board_num:${boards}} {insets,${sets}}` : textOf(boards)
  return {
    ...common,
    name: textOf(unit.name) || title,
    group: unit.kind === 'path' && !unit.name ? title.split(' · ')[0] : undefined,
    picture: textOf(unit.picture) || orgPicture(unit.org),
    undername: subtitle(size, written(unit.names), written(unit.scoring), hit, goesOn),
  }
}

/** A set of the library as a line of the list; `phrases` gives each tag's phrase key. */
export function prepareLib(set: Row, phrases: ReadonlyMap<string, string>): ItemRecord {
  const tags = listOf(set.tags).flatMap(code => phrases.get(String(code)) ?? [])
  return {
    id: `lib:${set.dealset_id}`,
    name: textOf(set.title),
    picture: 'icon:school',
    undername: subtitle(textOf(set.boards), undefined, written(set.owner_name), tags.join(', ')),
  }
}

/** What a chosen line means for the table. Lines that a search has found are units as the service sent them. */
export function choiceOf(item: ItemRecord): DealChoice {
  const id = String(item.id)
  if (id === 'random') return { id }
  // "lib:17" gives the lib "17", still a string.
  if (id.startsWith('lib:')) return { lib: id.slice(4), name: item.name ?? '' }
  // Prepared lines carry their unit; a line without one is read as the unit itself.
  const { title, kind, sets, pool } = recordOf(item.unit ?? item)
  return {
    id,
    name: textOf(title) ?? '',
    kind: textOf(kind) ?? '',
    sets: numberOf(sets) ?? 1,
    ...(textOf(pool) && { pool: String(pool) }),
    ...(kind === 'path' && { progress: progressOf(id) }),
  }
}
