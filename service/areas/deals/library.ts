/*
 * Offers sets of bridge deals to be listed by tag, searched, opened and added to, along with
 * replay units from the sources. The sets sit in one array created by libraryProcedures and shared
 * by its procedures, so an imported set shows up in later searches and lasts as long as that
 * array.
 */
import { seededRandom } from '../../../src/base/clock'
import { boardVulnerability, SEATS, VULNERABLE_NAMES } from '../../../src/cards/deal/cards'
import { listOf, textOf } from '../../../src/gate/read'
import { deal, dotted } from '../../games/cards/pack'
import { findUnits, POOL } from './sources'

type Arguments = Readonly<Record<string, unknown>>

interface LibrarySet {
  title: string
  owner_name: string
  tags: string[]
  scope: string
  deals: readonly unknown[]
}

const TAGS = [
  { code: 'lead', phrase: 'lead', grp: 'play' },
  { code: 'opening', phrase: 'opening', grp: 'bidding' },
]

/**
 * Seeded by the count, so a lesson has the same deals after each start; two lessons of equal
 * length would share theirs.
 */
function lesson(title: string, tag: string, count: number): LibrarySet {
  const random = seededRandom(count)
  const deals = Array.from({ length: count }, (_, index) => ({
    dealno: index + 1,
    deal: `N:${deal(random, 13, 4, 13).hands.map(dotted).join(' ')}`,
    dealer: SEATS[index % 4],
    vul: VULNERABLE_NAMES[boardVulnerability(index + 1)],
  }))
  return { title, owner_name: 'Lime Street Club', tags: [tag], scope: 'teaching', deals }
}

/** The hosted database's procedures for deals. One library serves all visitors; a set's id is its place in it. */
export function libraryProcedures(): Record<string, (given: Arguments) => unknown> {
  const sets = [lesson('What to lead', 'lead', 4), lesson('The first bid', 'opening', 6)]
  return {
    library_tags: () => TAGS,
    // Ids are given before filtering, so they remain places in the whole array. A set must carry
    // all the asked tags, and an empty condition lets everything through.
    library_search: ({ p_query, p_scope, p_tags }) =>
      sets
        .map(({ deals, ...set }, index) => ({ ...set, dealset_id: index + 1, boards: deals.length }))
        .filter(({ title }) => title.toLowerCase().includes(textOf(p_query)?.toLowerCase() ?? ''))
        .filter(({ scope }) => !p_scope || listOf(p_scope).includes(scope))
        .filter(({ tags }) => listOf(p_tags).every(tag => tags.includes(String(tag)))),
    // Sets are only appended, which keeps the ids valid. An unknown id gives an empty list.
    library_get: ({ p_dealset_id }) => sets[Number(p_dealset_id) - 1]?.deals ?? [],
    // push returns the new length, which is also the new set's id: the first import gets 3.
    library_import: ({ p_title, p_boards }) =>
      sets.push({ title: String(p_title), owner_name: '', tags: [], scope: 'mine', deals: listOf(p_boards) }),
    search_replayunits: ({ p_query, p_pools }) => [...(p_pools ? [POOL] : []), ...findUnits(p_query)],
  }
}
