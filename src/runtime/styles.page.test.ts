/*
 * Plays the failure of style sheets by sending error events to their links, and checks that nobody
 * is left waiting.
 */
import { expect, test } from 'vitest'
import { cssInject, cssMustWait, dress } from './styles'

test('the page goes on without a sheet that failed, and fetches it when the network is back', async () => {
  const link = () => document.querySelector('link[href*="lost.css"]')
  expect(cssMustWait('lost')).toBe(true)
  const waiting = cssInject('lost')
  link()?.dispatchEvent(new Event('error'))
  await waiting
  // A comment node now holds the link's place, hence null.
  expect([cssMustWait('lost'), link()]).toEqual([false, null])
  dispatchEvent(new Event('online'))
  await expect.poll(link).toBeTruthy()
  // The state stays failed during the new try, so nobody waits for it.
  expect(cssMustWait('lost')).toBe(false)
})

test('an element waits for its sheet unseen, also for one that fails', async () => {
  const element = document.createElement('div')
  dress(element, 'late')
  expect(element.dataset.bare).toBe('')
  document.querySelector('link[href*="late.css"]')?.dispatchEvent(new Event('error'))
  await expect.poll(() => element.dataset.bare).toBe(undefined)
})
