/*
 * Pushes a card of the bottom hand past the panel's edge and counts what the audit logs and
 * reports. The cases vary the table's layout and the tab's lot; the log lines are expected in each
 * of them.
 */
import { afterEach, expect, test } from 'vitest'
import { page } from 'vitest/browser'
import { Bus } from '../../base/bus'
import { historyStr } from '../../base/log'
import { fillSlot } from '../../base/slots'
import { stored, tabStored } from '../../base/storage'
import { makeCards } from '../tricks/cards.fixture'

afterEach(() => {
  localStorage.clear()
  sessionStorage.clear()
})

test.each([
  { newlayout: '0', lot: '1', reported: 1 },
  { newlayout: '0', lot: '0', reported: 0 },
  { newlayout: '1', lot: '1', reported: 0 },
])('a card over the edge is logged, and reported once by sampled tabs of the older table: %o', async wish => {
  const reports: string[] = []
  fillSlot('bugReport', text => void (text.startsWith('layout check') && reports.push(text)))
  stored.set('newlayout', wish.newlayout)
  tabStored.set('layoutaudit', wish.lot)
  tabStored.set('layoutaudit2', '0')
  await page.viewport(1024, 768)
  const { cards, game, clock, rest } = await makeCards('pref', 3, { records: { hands: '10,qj98.j.kqj.aq,10' } })
  Bus.fire('swipeto', game.holder.dataset.swipeid!)
  const before = historyStr().length
  // The second push adds 20 pixels, enough for a new signature and log line, but a report's key
  // holds no pixels, so nothing is sent again.
  for (const [index, down] of [100, 120].entries()) {
    await rest()
    cards.holders.hand(1)!.cards[0]!.style.marginTop = `${down}px`
    cards.audit.scheduleAudit()
    const logged = async () => {
      // Each poll moves the clock by a second, since a finding needs the first wait and then a
      // confirming look.
      await clock.advance(1000)
      return historyStr()
        .slice(before)
        .match(/layout audit: hand_bottomxedge/g)?.length
    }
    await expect.poll(logged, { interval: 1 }).toBe(index + 1)
  }
  expect(reports).toEqual(
    Array(wish.reported).fill(expect.stringMatching(/^layout check: pref \d+x\d+ hand_bottomxedge/)),
  )
})
