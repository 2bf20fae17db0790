import { expect, test, vi } from 'vitest'
import { makeCards } from '../../cards/tricks/cards.fixture'
import { closeBigWindows } from '../../runtime/kit/windows'
import { Professor } from './professor'

test('a second press on "Turn on" does not buy the shield again', async () => {
  const table = await makeCards('prefa', 3)
  const addTab = vi.spyOn(table.game.panels, 'addPanelTab')
  table.reply = { ok: true, state: 'none', cost: 500, available: 5000 }
  new Professor(table.cards).route_profshield({ state: 'none', isOn: false, tricks: -1, reason: '' })
  const panel = addTab.mock.calls[0]![0].object
  const turnOn = () => panel.querySelector<HTMLElement>('[data-shield=turnon]')
  const bought = () => table.sent.filter(line => line.includes('professor_buy')).length
  document.querySelector<HTMLElement>('.shield_icon')!.click()
  await vi.waitUntil(turnOn)
  closeBigWindows()
  turnOn()!.click()
  await expect.poll(bought).toBe(1)
  await table.settle()
  turnOn()?.click()
  await table.settle()
  expect(bought()).toBe(1)
})
