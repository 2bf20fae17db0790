import { afterEach, expect, test } from 'vitest'
import { construct } from './construct'
import { isVisible, type ShownHooks, whenHidden } from './shown'
import { hide, setOnlyChildVisible, show, toggleVisible } from './visibility'

afterEach(() => document.body.replaceChildren())

test('an element tells its owner of each change, once', async () => {
  const told: unknown[] = []
  const element: HTMLElement & ShownHooks = construct('.display_none', document.body)
  element.onShow = argument => told.push(['shown', argument])
  element.onHide = value => {
    told.push(['hidden', value])
    // Hiding from inside the hook must not go round in circles.
    hide(element, 'again')
  }
  expect(await hide(element)).toBe(false)
  expect([await show(element, 7), await show(element, 8)]).toEqual([true, false])
  const closed = whenHidden(element)
  expect(await hide(element, 'yes')).toBe(true)
  expect(await closed).toBe('yes')
  expect(told).toEqual([
    ['shown', 7],
    ['hidden', 'yes'],
  ])
})

test('whoever waits gets "cancel" without a value, also when another one waits after him', async () => {
  const element = construct('', document.body)
  await show(element)
  const first = whenHidden(element)
  const second = whenHidden(element)
  await hide(element)
  expect(await Promise.all([first, second])).toEqual(['cancel', 'cancel'])
})

test('one member of a group is visible at a time', async () => {
  const make = () => construct('[data-onlyonevisible=pages]', document.body)
  const [one, two] = [make(), make()]
  await show(one)
  await show(two)
  expect([isVisible(one), isVisible(two)]).toEqual([false, true])
  setOnlyChildVisible(document.body, one)
  expect([isVisible(one), isVisible(two)]).toEqual([true, false])
  await toggleVisible(one)
  expect(isVisible(one)).toBe(false)
})

test('popovers open and close by the same words; one outside the page is left alone', async () => {
  const popover = construct('', document.body)
  popover.popover = 'manual'
  await show(popover)
  await show(popover)
  expect(isVisible(popover)).toBe(true)
  await hide(popover)
  expect(isVisible(popover)).toBe(false)
  popover.remove()
  await show(popover)
  expect(isVisible(popover)).toBe(false)
})
