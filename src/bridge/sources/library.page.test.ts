/*
 * Runs the library window and the sending of deals against a filled `hostedCall` slot and a
 * fixture table. Answers are held back with promises where the order of arrival matters, so that a
 * late answer can be released after a newer one. The window is reached through the document, as a
 * user would, and the table through the lines it has sent.
 */
import { expect, test } from 'vitest'
import { fillSlot } from '../../base/slots'
import { selectBoards } from '../../cards/tricks/bridge/deal-choice'
import type { Reply } from '../../gate/types'
import { defineModules } from '../../runtime/modules/loader'
import { makeTable } from '../../table/table.fixture'
import { loadLibrarySet, selectTeaching } from './library'
import * as sources from './select-boards'

const SETS = [
  { dealset_id: 1, title: '<b>Finesses', boards: 4, owner_name: '<i>Ann', tags: ['finesse'] },
  { dealset_id: 2, title: 'Openings', boards: 6, tags: [] },
]
const titles = () => [...document.querySelectorAll('.dealsources .visible .username')].map(name => name.textContent)
const click = (selector: string) => document.querySelector<HTMLElement>(selector)?.click()

test('the library is narrowed by a tag, an older answer is dropped, and a set is chosen', async () => {
  const older = Promise.withResolvers<{ data: unknown }>()
  // The three library calls are told apart by their parameters: the first load has limit 500, a
  // narrowed search has tags, and what remains is the first search, left waiting.
  fillSlot('hostedCall', async (name, params) => {
    const { tags, limit } = params as { tags?: string[]; limit?: number }
    if (name === 'library_tags') return { data: [{ code: 'finesse', phrase: 'Deal', grp: 'play' }] }
    return tags ? { data: SETS.slice(0, 1) } : limit === 500 ? { data: SETS } : older.promise
  })
  const choice = selectTeaching()
  await expect.poll(() => document.querySelector('dialog[open] [name=tag]')).not.toBeNull()
  click('[name=tag]')
  await expect.poll(titles).toEqual(['<b>Finesses'])
  older.resolve({ data: SETS })
  // Gives the late answer a frame to be handled; without it the check could pass before the answer
  // had any chance to overwrite the list.
  await new Promise(requestAnimationFrame)
  expect(titles()).toEqual(['<b>Finesses'])
  click('.dealsources .username')
  expect(await choice).toEqual({ lib: '1', name: '<b>Finesses' })
})

test('a library without an answer is not shown as an empty one', async () => {
  // The error has no status, so its own message "down" is replaced by the general phrase.
  fillSlot('hostedCall', async () => ({ error: { message: 'down' } }))
  void selectTeaching()
  await expect.poll(() => document.querySelector('.dealsources')?.textContent).toContain('Noanswertryagain')
})

test('a set counts as loaded only when the table took its boards', async () => {
  const table = await makeTable({ uid: '17' })
  fillSlot('hostedCall', async () => ({ data: [{ dealno: 3, deal: 'S:A... K... Q... J...', dealer: 'S', vul: 'EW' }] }))
  expect(await loadLibrarySet(table.game, 5)).toBe(true)
  // The hands start with South, so the third one, Q, is North's and opens the diagram.
  expect(decodeURIComponent(String(table.sent.at(-1)))).toContain(
    "diagram='Q... J... A... K...' v=ew d=S src=lib:5 no=3",
  )
  table.reply = { ok: false }
  expect(await loadLibrarySet(table.game, 5)).toBe(false)
})

test('deals chosen later stop the earlier ones, which are still on their way', async () => {
  const table = await makeTable({ uid: '17', records: { game: { type: 'bridge', founder: '17' } } })
  const boards = (d: string) => ['A', 'K', 'Q'].map(n => ({ n: `${n}...`, dealer: d }))
  const choices = [{ boards: boards('N') }, { boards: boards('E') }]
  defineModules({ 'mods/selectboards': async () => ({ ...sources, selectBoards: async () => choices.shift() }) })
  const answers = Promise.withResolvers<Reply>()
  table.reply = answers.promise
  const chosen = [selectBoards(table.game), selectBoards(table.game)]
  // Both choices must have a board under way before any answer comes, or nothing would overlap.
  await expect.poll(() => table.sent.length).toBe(2)
  answers.resolve({ ok: true })
  expect(await Promise.all(chosen)).toEqual([undefined, { boards: boards('E') }])
  // The first choice stops after its one board from dealer N; the second sends its three from E.
  expect(table.sent.map(line => /d=(\w)/.exec(decodeURIComponent(line))?.[1]).join('')).toBe('NEEE')
})
