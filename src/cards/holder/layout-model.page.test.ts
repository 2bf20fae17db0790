/*
 * Runs a real holder in a fake table under a manual clock and checks when a mismatch with the
 * layout model becomes a bug report. The reserve below the hand is changed while the element stays
 * put, so the model moves and the page does not.
 */
import { expect, it, onTestFinished, vi } from 'vitest'
import { ManualClock } from '../../base/clock'
import { fillSlot } from '../../base/slots'
import { layoutStats } from '../../runtime/layout/layout'
import { fakeTable, settled } from '../deck/table.fixture'
import { Cardholder } from './cardholder'
import { observe } from './layout-model'

it('reports a misplaced hand once, and only when it stays there', async () => {
  const clock = new ManualClock()
  const table = fakeTable({ clock })
  onTestFinished(() => table.scope.end())
  const reports: string[] = []
  fillSlot('bugReport', text => void reports.push(text))
  const hand = new Cardholder(table, 0, { plno: 0, scale: 1, sort: 'always' })
  const { holder } = hand
  holder.style.cssText += 'position:absolute;left:1px;right:1px;bottom:4px'
  holder.dataset.position = 'bottom'
  table.playArea.append(holder)
  hand.onlayout('bottom', 'central')
  hand.setStr('sakqh2')
  const atRest = async () => {
    await settled(table)
    await vi.waitUntil(() => !layoutStats.busy)
  }
  const check = () => observe({ table, panel: table.playArea })
  await atRest()
  await clock.advance(1000)
  await atRest()
  // The mark must not count as a difference, since the resting cards decide the edge.
  hand.find('sa')!.classList.add('marked')
  expect(check()).toMatchObject({ ok: true, checked: 9 })

  const shift = async (from: number, to: number) => {
    table.playArea.style.setProperty('--bottombox-height', `${from}px`)
    // The element stands 4px above the bottom; a reserve of 20 puts the model 16px higher.
    expect(check()?.diffs).toEqual([`bottom.bottom +${from - 4}`])
    table.playArea.style.setProperty('--bottombox-height', `${to}px`)
    await clock.advance(600)
  }
  await shift(20, 4)
  expect(reports).toEqual([])
  // The second shift has the same class as the first, so it adds no report.
  await shift(20, 20)
  await shift(30, 30)
  expect(reports).toEqual(['layout model: bridge 1000x700 — bottom.bottom +16 · new'])
})
