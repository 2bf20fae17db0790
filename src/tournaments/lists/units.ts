/*
 * Turns the records of a tournament into one list of units: entries first, then single players,
 * then numbered pairs and teams. The phase and the filter decide which of them are listed, and
 * units without members are left out.
 */
import { readPhase } from '../../core/entering'
import { mapOf, readText } from '../../gate/read'
import { parseEntry, participantNumber, readLobby, readParticipant } from '../topic/records'

/** A player, pair or team in the list of participants. */
export interface Unit {
  /** Unique within the list. */
  key: string
  id: string
  kind: 'entry' | 'pending' | 'player' | 'pair' | 'team'
  members: readonly string[]
  name: string
  cap?: string
  /** Places that nobody has taken yet. */
  free?: number
}

type Records = Readonly<Record<string, unknown>>

/** Who is listed. `filter`: "search" for units that lack members, any other text for complete ones. */
export function unitsOf(records: Records, filter: string | undefined): Unit[] {
  // Without a filter all entries pass. "search" keeps those with at least one free place, any
  // other text those with none.
  const entries = entriesOf(records).filter(({ free }) => filter === undefined || (filter === 'search') === !!free)
  if (filter === 'search') return entries
  const showsAll = ['reg', 'wait', 'pause'].includes(readPhase(records.phase))
  // Single players are listed in the early phases alone, and keys that are not all digits are
  // passed over.
  const players = [...mapOf(records.p).keys()]
    .filter(id => showsAll && /^\d+$/.test(id))
    .map((id): Unit => ({ key: `player ${id}`, id, kind: 'player', members: [id], name: '' }))
  return [...entries, ...players, ...participantsOf(records, showsAll)]
}

function entriesOf(records: Records): Unit[] {
  const { size } = readLobby(records.lobby)
  // An id found in both maps gives one unit: the pending one replaces the entry but keeps its
  // position.
  const units = new Map<string, Unit>()
  for (const [kind, map] of [
    ['entry', records.entries],
    ['pending', records.pending],
  ] as const) {
    for (const [id, text] of mapOf(map)) {
      const { name, cap, uins } = parseEntry(text)
      // With a size of 4 and three members one place is free; more members than the size give 0,
      // not a negative number.
      const free = kind === 'pending' ? Math.max(0, size - uins.length) : 0
      units.set(id, { key: `entry ${id}`, id, kind, members: uins, name, cap, free })
    }
  }
  return [...units.values()].filter(({ members }) => members.length > 0)
}

function participantsOf(records: Records, showsAll: boolean): Unit[] {
  const groups = readText(records.placing).split(' ')
  // The rank is the index of the group, and what follows a colon is dropped: "5:a,7 9" puts 5 and
  // 7 at 0 and 9 at 1. Teams that are not named come after all groups, while pairs have rank 0.
  const order = new Map(groups.flatMap((group, index) => group.split(',').map(item => [item.split(':')[0], index])))
  const rank = ({ kind, id }: Unit) => (kind === 'team' ? (order.get(id) ?? groups.length) : 0)
  return Object.entries(records)
    .flatMap(([record, value]): Unit[] => {
      const number = participantNumber(record)
      if (!number) return []
      const { id, members, club, state, name } = readParticipant(value, number)
      // Outside the early phases a participant must be in state "play"; one that is "out" is left
      // out in any phase.
      if (members.length === 0 || state === 'out' || !(showsAll || state === 'play')) return []
      return [{ key: record, id, kind: club ? 'team' : 'pair', members, name }]
    })
    .sort((a, b) => rank(a) - rank(b))
}
