/*
 * Feeds the standings element through local records and checks the text of its cells, so the way
 * from record to row is tested as a whole.
 */
import { beforeAll, expect, test } from 'vitest'
import { wsGate } from '../../gate/ws-gate'
import { openPeople } from '../../people/people.fixture'
import '../../people/person'
import './ranking'

beforeAll(() => openPeople('17:Anna', '18:Boris', '19:Vera'))

test('a row of the standings tells the place, who it is, how many deals they are behind, and the score', async () => {
  const ranking = document.createElement('ozu-ranking')
  ranking.dataset.tourid = '78'
  document.body.append(ranking)
  const entries = new Map(Object.entries({ 1: '17', 2: '18', 3: '19' }))
  // Entries 3 and 1 share a group, so the place stands in the first row alone; entry 3 has 20
  // deals against 24, hence −4.
  wsGate.setLocal('event_78', { full: { scoring: 'mp' }, entries, standings: '2:61.5:24 3:50:20,1:50:24' })
  const rows = () =>
    [...ranking.querySelectorAll('.row')].map(row => [...row.children].map(({ textContent }) => textContent.trim()))
  await expect.poll(rows).toEqual([
    ['1', 'Boris', '', '61.5%'],
    ['2', 'Vera', '−4', '50%'],
    ['', 'Anna', '', '50%'],
  ])
})
