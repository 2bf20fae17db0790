/*
 * Checks that the worker's answers match those solved on the page, with `uniq` counting the
 * requests.
 */
import { expect, it } from 'vitest'
import { request, solveSync, stats } from './prefdds'

const board = 'E:AKQ.AK.A98.87 JT9.QJT.KQ.AK - 87.987.JT7.JT'

it('solves in its own worker as on the page', async () => {
  const [table, plays] = await Promise.all([
    request({ board }),
    request({ action: 'nextPlays', board, trump: 's', plays: ['AS'], declarer: 'E', requestid: 7 }),
  ])
  // Must precede `solveSync`, which fills the page's own table.
  expect(stats().entries).toBe(0)
  expect(table).toMatchObject({ uniq: 1, ...solveSync({ board }) })
  expect(plays).toMatchObject({ uniq: 2, requestid: 7, player: 'S', declarer: 'E' })
})
