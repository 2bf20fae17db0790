/*
 * Runs the panel, the deal window and the history together on a page, against a service that each
 * test plays itself. Records go in through feed(), and the tests then look at what is shown or at
 * which calls were made. Many cases hold an answer back with a promise, to check that a late reply
 * does not disturb the deal the user has chosen since.
 */
import { expect, test, vi } from 'vitest'
import { type Fields, fieldLine } from '../../gate/protocol/command-line'
import type { Reply } from '../../gate/types'
import { makeTable } from '../../table/table.fixture'
import '../elements/deal-view'
import Handrecord from './handrecord'
import { DealHistory } from './history'
import { DealProtos } from './protos'

const DEAL = 't98.akq.a53.kq42 765.j76.qjt.jt98 akqj2.t98.k42.a3 43.5432.9876.765'
/**
 * User 17 sits at index 1, so North-South's 620 counts as -620 for that side. The declarer's digit
 * in "2s4" is cut off on reading.
 */
const LAST = {
  deal: DEAL,
  number: 5,
  users: [1, 17, 3, 4],
  initial: 'N/NS',
  contract: '2s4',
  declarer: 2,
  result: '=',
  score: 620,
}

/**
 * Each call reaches the fake service as one line, such as "protos dealset=57 deal=4". The protos
 * object is put on the scores before any record is fed, because dealProtos() would otherwise make
 * one that asks the real service.
 */
async function bridgeTable(ask: (call: string) => Promise<Reply> | Reply) {
  const table = await makeTable({ uid: '17', records: { game: { id: 'BRIDGE', type: 'bridge' }, players: '1,17,3,4' } })
  const protos = new DealProtos(table.game, async (method, fields) => ask(`${method} ${fieldLine(fields)}`))
  const panel = new Handrecord(table.game)
  table.game.scores.protos = protos
  // DealProtos finds the panel under this name.
  table.game.ext.lastdeal = panel
  return { ...table, protos, panel }
}
const view = () => document.querySelector('ozu-dealview')

test("the last deal shows the result of the user's side, and no markup of the service", async () => {
  const { game, feed, panel } = await bridgeTable(() => ({}))
  const badge = vi.spyOn(game.scores, 'showLastDeal')
  // North-South's 55% is 45% for the user, which is below 50 and therefore bad.
  await feed({ lastdeal: { ...LAST, result: '<img src=x>' }, prevdealresmap: new Map([['5', '55%']]) })
  expect(panel.holder.querySelector<HTMLElement>('.myresult[data-textstyle=bad]')?.textContent).toBe('45%')
  expect(panel.holder.querySelector('img')).toBeNull()
  // The points are those of north and south, and the user is east.
  expect(String(badge.mock.lastCall?.[2]?.res)).toContain('-620')
  // Number 4 is not the last deal, so the contract stays; number 5 below is, and replaces it.
  await feed({ lastprot: { number: 4, contract: 'h2' } })
  expect(panel.outcome.contract).toBe('s4')
  await feed({ lastprot: { number: 5, proto: 900, contract: 'h2' } })
  expect([panel.outcome.contract, panel.protoid]).toEqual(['h2', 900])
})

// In the first case the deal record itself links 5 with 17. In the second only 6 and 18 are known,
// so 5 must learn its 17 from a protocol with the same contract, declarer, result and score.
test.each([
  ['while the deal was on', [{ deal: { number: 5, tournumber: 17 } }, { deal: { number: 6, tournumber: 18 } }]],
  ['only during the next one', [{ deal: { number: 6, tournumber: 18 } }]],
])('a page opened %s asks for the last deal by the number that it had', async (_, deals) => {
  const asked: string[] = []
  const { feed, protos } = await bridgeTable(call => {
    asked.push(call)
    return {}
  })
  // The service's numbers are used only at a table that has a deal set.
  await feed({ dealset: { id: 57 } })
  for (const deal of deals) await feed(deal)
  await feed({ lastdeal: LAST, lastprot: { ...LAST, number: 17, proto: 905 } })
  await protos.openDealView()
  // The field is requested without being awaited by openDealView(), hence the polling.
  await expect.poll(() => asked.join()).toContain('protos dealset=57 deal=17')
})

test('the field of a deal that the user has left does not stand under the next one', async () => {
  // Holds back the field of deal 4 until the user has gone on to deal 5.
  const late = Promise.withResolvers<Reply>()
  const rows = [4, 5].map(no => ({ id: 900 + no, no, brief: '4SS=', score: 620, result: [3], dealset: 57 }))
  const { feed, protos, settle } = await bridgeTable(call => {
    if (call.startsWith('tableprotos')) return { rows: call.includes('after') ? [] : rows }
    if (call === 'protos dealset=57 deal=4') return late.promise
    return call === 'protos dealset=57 deal=5' ? { rows: [{ brief: '3NTN=', score: 600 }] } : {}
  })
  await feed({ lastdeal: LAST, lastprot: { ...LAST, proto: 905 } })
  const scores = () => view()?.data?.protocols?.map(({ score }) => score)
  await protos.openDealView()
  // The first score is the table's own row, and the second comes from the field.
  await expect.poll(scores).toEqual([620, 600])
  // The last deal is the table's and the history's too.
  expect(view()?.data?.deals).toMatchObject([{ no: 4 }, { no: 5 }])
  await protos.openDealView(904)
  expect(view()?.data).toMatchObject({ no: 4, loading: true })
  // From here on deal 5 is wanted, so the late answer for deal 4 must not be shown.
  await protos.openDealView(905)
  late.resolve({ rows: [{ brief: '2HE=', score: -110 }], deal: { cards: DEAL } })
  await settle()
  expect(scores()).toEqual([620, 600])
  // The late answer was still kept for its own deal, and shows as soon as that deal is opened
  // again.
  await protos.openDealView(904)
  expect(scores()).toEqual([620, -110])
})

test('an earlier deal shows what its result is by now', async () => {
  const row = { id: 904, no: 4, brief: '4SS=', score: 620, result: [], dealset: 57 }
  const others = [{ id: 950, brief: '4SS+1', score: 650, result: [-1] }]
  const { feed, protos } = await bridgeTable(call => {
    if (call.startsWith('tableprotos')) return { rows: call.includes('after') ? [] : [row] }
    // What remains is the call for a single protocol, which brings the corrected row.
    return call.startsWith('protos ')
      ? { deal: { cards: DEAL }, rows: others }
      : { proto: { ...row, brief: '4SS-1', score: -100, result: [-12] } }
  })
  await feed({ lastdeal: LAST })
  // This opening loads the history. Without it id 904 would be unknown, and the next call would
  // show the last deal instead.
  await protos.openDealView()
  await protos.openDealView(904)
  // Each row's text runs together: "-1100+12" is the result -1, 100 points and a comparison of
  // +12, turned from -100 and -12.
  const shown = () => [...(view()?.querySelectorAll('.dv_row') ?? [])].map(({ textContent }) => textContent)
  // East counts a director's correction and the comparison with the other room the other way round.
  await expect.poll(shown).toEqual(['●4♠\uFE0E←-1100+12', expect.stringContaining('+1-650')])
  // The correction must also have reached the history, from which the titles of the deal list are
  // made.
  await protos.openDealView()
  await expect.poll(() => view()?.data?.deals?.[0]).toMatchObject({ title: '4♠ S -1' })
})

test('an earlier deal that cannot be had says so', async () => {
  const rows = [{ id: 904, no: 4, brief: '4SS=', score: 620, dealset: 57 }]
  const { feed, protos } = await bridgeTable(call => (call.startsWith('tableprotos') ? { rows } : { ok: false }))
  await feed({ lastdeal: LAST })
  await protos.openDealView()
  await protos.openDealView(904)
  await expect.poll(() => view()?.textContent).toContain('{Dealnotloaded}')
  // A refusal has to end the loading state as well.
  expect(view()?.querySelector('.spinner')).toBeNull()
})

// Without a deal, openDealView() waits for the history before it shows anything. With one, the
// window is open, but the field waits because only the history can tell where protocol 905 is
// filed. Either wait must give way to the later choice.
test.each([
  ['there was none to show', {}],
  ['the last one waited for its field', { lastdeal: LAST, lastprot: { ...LAST, proto: 905 } }],
])('a deal that was opened while the history loaded stays in view where %s', async (_, records) => {
  const [late, asked] = [Promise.withResolvers<Reply>(), [] as string[]]
  const row = (no: number) => ({ id: 900 + no, no, brief: '4SS=', score: 620, dealset: 57 })
  const { feed, protos, settle } = await bridgeTable(call => {
    asked.push(call)
    // The first page promises more, so the load goes on to a second request, which hangs until the
    // test answers it.
    if (call.startsWith('tableprotos')) return call.includes('after') ? late.promise : { rows: [row(4)], more: true }
    return { rows: [{ brief: '2HE=', score: call.endsWith('deal=4') ? 600 : -110 }] }
  })
  await feed(records)
  const last = protos.openDealView()
  // A request with "after" proves that the first page is stored, so 904 can be opened. Neither
  // opening is awaited yet, as both wait for the same load.
  await expect.poll(() => asked.join()).toContain('after')
  const chosen = protos.openDealView(904)
  await expect.poll(() => view()?.data?.no).toBe(4)
  late.resolve({ rows: [row(5)] })
  await Promise.all([last, chosen])
  await settle()
  // A second score of -110 would mean that the last deal's field had taken over.
  expect([view()?.data?.current, view()?.data?.protocols?.map(({ score }) => score)]).toEqual([904, [620, 600]])
})

test('one load of the history takes 21 pages, and the next goes on after them', async () => {
  const asked: string[] = []
  // push() returns the new length, so page n holds one row with id n. As the reply always promises
  // more, only the page limit ends a load.
  const ask = async (_: string, fields: Fields) => ({ rows: [{ id: asked.push(fieldLine(fields)) }], more: true })
  const history = new DealHistory(ask, () => 'game_1')
  // Two calls at once share one load; a second load of its own would have brought more than 21
  // rows.
  await Promise.all([history.load(), history.load()])
  expect(history.rows.size).toBe(21)
  await history.load()
  expect(asked[21]).toBe('table=game_1 after=21')
})
