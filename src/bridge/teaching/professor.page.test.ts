/*
 * Holds back the reply to a purchase of the shield and presses the icon again meanwhile. The
 * status still says `none` then, yet no button for turning on may stand in the document. Once the
 * payment is answered and the state is `active`, the panel offers to turn the shield off, and
 * `professor_buy` has been sent once in all.
 */
import { expect, test, vi } from 'vitest'
import { makeCards } from '../../cards/tricks/cards.fixture'
import type { Reply } from '../../gate/types'
import { closeBigWindows } from '../../runtime/kit/windows'
import { Professor } from './professor'

test('a second press on "Turn on" does not buy the shield again, and is not offered while it is being bought', async () => {
  const table = await makeCards('prefa', 3)
  const addTab = vi.spyOn(table.game.panels, 'addPanelTab')
  table.reply = { ok: true, state: 'none', cost: 500, available: 5000 }
  new Professor(table.cards).route_profshield({ state: 'none', isOn: false, tricks: -1, reason: '' })
  const panel = addTab.mock.calls[0]![0].object
  const turnOn = () => panel.querySelector<HTMLElement>('[data-shield=turnon]')
  const bought = () => table.sent.filter(line => line.includes('professor_buy')).length
  const window = () => document.querySelector('#professor[open]')
  const icon = table.game.areas.littleIcons.querySelector<HTMLElement>('.shield_icon')!
  icon.click()
  await vi.waitUntil(() => turnOn() && window())
  closeBigWindows()
  // A promise as the reply keeps the payment unanswered until `resolve`, so the next press of the
  // icon falls within it.
  const { promise, resolve } = Promise.withResolvers<Reply>()
  table.reply = promise
  turnOn()!.click()
  await expect.poll(bought).toBe(1)
  table.reply = { ok: true, state: 'none' }
  icon.click()
  await vi.waitUntil(window)
  expect(document.querySelector('[data-shield=turnon]')).toBeNull()
  closeBigWindows()
  resolve({ ok: true })
  await table.settle()
  table.reply = { ok: true, state: 'active' }
  icon.click()
  await vi.waitUntil(() => panel.querySelector('[data-shield=turnoff]'))
  expect(bought()).toBe(1)
})
