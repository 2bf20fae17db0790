/*
 * Checks that a challenge is not sent on prices that the user has not seen. The first press after
 * a change of rent must open the window with the new price and send nothing; the second press
 * sends the command.
 */
import { expect, test, vi } from 'vitest'
import { env } from '../../base/env'
import { isVisible } from '../../runtime/kit/elements'
import { makeTable } from '../table.fixture'

test('whoever challenges a grandmaster has read the prices of now', async () => {
  env.AUTH = '17:l'
  const game = (rent: number) => ({ id: 'CHESS', type: 'board', group: 'board', sides: 2, gross: { uin: '18', rent } })
  const table = await makeTable({
    uid: '17',
    records: { game: game(500), players: '18:Ann,*', state: 'notstarted', waitinglist: ' ' },
  })
  const asked = () => table.sent.filter(line => line.includes('wantplay')).length
  const window = await vi.waitUntil(() => document.querySelector<HTMLDialogElement>('[id^=challenge_][open]'))
  const button = await vi.waitUntil(() => table.game.areas.grossInfo.querySelector<HTMLElement>('[data-name=wantplay]'))
  await vi.waitUntil(() => isVisible(button))
  window.close()
  // The window is closed by now, so the new rent of 5000 does not reach it, and the prices last
  // shown are still those with 500.
  await table.feed({ game: game(5000) })
  button.click()
  await expect.poll(() => window.open && window.textContent).toMatch(/5.?000/)
  expect(asked()).toBe(0)
  button.click()
  await expect.poll(asked).toBe(1)
})
