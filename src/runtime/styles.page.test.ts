import { expect, test, vi } from 'vitest'
import { cssInject, cssMustWait } from './styles'

test('the page goes on without a sheet that failed, and asks for it again only later', async () => {
  const link = () => document.querySelector('link[href*="lost.css"]')
  expect(cssMustWait('lost')).toBe(true)
  const waiting = cssInject('lost')
  link()?.dispatchEvent(new Event('error'))
  await waiting
  expect([cssMustWait('lost'), link()]).toEqual([false, null])
  const later = vi.spyOn(Date, 'now').mockReturnValue(Date.now() + 60_000)
  expect(cssMustWait('lost')).toBe(true)
  later.mockRestore()
})
