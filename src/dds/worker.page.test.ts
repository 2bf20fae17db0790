/*
 * Deals boards in the page's worker, then solves the first both as a whole table and for the
 * opening lead, and checks that the two agree.
 */
import { expect, test } from 'vitest'
import { generate, request } from './dds'

test('the page’s worker deals boards and solves them', async () => {
  const deals = await generate({ distribution: { 'n.hcp': '15-17', 'n.distribution': 'bal' }, count: 2 })
  if ('error' in deals) throw new Error(deals.message)
  const [{ n, e, s, w } = {}] = deals.boards
  const board = `N:${n} ${e} ${s} ${w}`
  const [table, leads] = await Promise.all([
    request({ board }),
    request({ action: 'nextPlays', board: `E:${e} ${s} ${w} ${n}`, trump: 'n', plays: [] }),
  ])
  if ('error' in table || 'error' in leads) throw new Error('not solved')
  expect(leads.player).toBe('E')
  // E leads against N: nine tricks for N leave four.
  expect(leads.plays[0]!.score).toBe(13 - table.N.N)
})
