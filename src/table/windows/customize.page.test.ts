/*
 * Opens the settings window without a game, clicks one switch and checks that the setting is
 * stored and announced exactly once.
 */
import { expect, test } from 'vitest'
import { Bus } from '../../base/bus'
import { getAttr } from '../../runtime/settings'
import show from './customize'

// Both switches are inverse, so `isOn` is the box's first state and also the setting's value after
// the click: {Autoqueen} starts unchecked, and checking it stores false.
test.each([
  ['{Automove}', 'noboardautomove', true],
  ['{Autoqueen}', 'askpromote', false],
] as const)('%s, turned from what it is at first, tells the tables so', async (caption, name, isOn) => {
  const told: unknown[] = []
  const stop = Bus.on('optionchanged', change => told.push(change))
  await show()
  const line = [...document.querySelectorAll('.switchline')].find(({ textContent }) => textContent === caption)
  const box = line?.querySelector('input')
  expect(box?.checked).toBe(isOn)
  box?.click()
  stop()
  expect([getAttr(name), told]).toEqual([isOn, [{ name, value: isOn }]])
})
