import { expect, onTestFinished, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import './tile'

test("a tile that shows a tournament's date tells its hour when the day has come", async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 2, 1, 12) })
  onTestFinished(() => void vi.useRealTimers())
  const tile = document.body.appendChild(document.createElement('ozu-touritem'))
  tile.dataset.brief = `p=reg,w=${new Date(2026, 2, 3, 19, 30).getTime() / 1000}`
  await expect.poll(() => tile.textContent).toContain('2026. ')
  vi.setSystemTime(new Date(2026, 2, 3, 0, 1))
  Bus.fire('newday')
  await expect.poll(() => tile.textContent).toContain('19:30. ')
})
