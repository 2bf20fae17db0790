/*
 * Drives the keyboard code in a real page: each test builds a box with a field, focuses it,
 * reports a keyboard height as the phone app would, and measures after the delayed check. The
 * module's state lives on from test to test, so each ends by setting the height to 0.
 */
import { beforeAll, expect, test } from 'vitest'
import { sleep } from '../../base/clock'
import { installBridge, type PhoneBridge } from '../../base/phone-app'
import { setKeyboardOverlay, startKeyboard } from './start'

const KEYBOARD = 200
/**
 * Checks run 350 and 900 ms after the last trigger, and leaving a field is handled after 300 ms:
 * 450 ms lies past the first check and before the second.
 */
const checked = () => sleep(450)
const element = (selector: string) => document.querySelector<HTMLElement>(selector)!
const bottom = (selector: string) => element(selector).getBoundingClientRect().bottom

beforeAll(() => {
  // With `hasKeyboard` the height comes from `setKeyboardOverlay`, not from the visual viewport.
  installBridge({ platform: 'android', hasKeyboard: true } as PhoneBridge)
  startKeyboard()
})

test('a floating box rises until its field and its send button are visible, and goes back as it was', async () => {
  // Spelled as the browser writes styles out, because putting the old values back rewrites the
  // attribute that is compared below.
  const style = 'position: fixed; bottom: 0px; left: 0px; height: 120px; transition: opacity 1s;'
  document.body.innerHTML = `<div class="chat_area" style="${style}">
    <textarea data-kbkeep=".send"></textarea><br><button class="send">Send</button></div>`
  element('textarea').focus()
  setKeyboardOverlay(KEYBOARD, true)
  expect(document.documentElement.classList.contains('keyboardup')).toBe(true)
  await checked()
  expect(bottom('.send')).toBeLessThanOrEqual(innerHeight - KEYBOARD)
  element('textarea').blur()
  await checked()
  expect(element('.chat_area').getAttribute('style')).toBe(style)
  setKeyboardOverlay(0, true)
})

test('a box without room above it becomes lower, so that its field stays visible', async () => {
  document.body.innerHTML = `<div data-kblift style="position:fixed;inset:0;display:flex;flex-direction:column">
    <div style="flex:1;min-height:0;overflow:auto"><p style="height:2000px">Messages</p></div><input></div>`
  element('input').focus()
  setKeyboardOverlay(KEYBOARD, true)
  await checked()
  // A field covered by up to 4 px counts as visible and is not moved further.
  expect(bottom('input')).toBeLessThanOrEqual(innerHeight - KEYBOARD + 4)
  // The box already touches the top of the visible part, so lifting has no room and only its
  // height may change.
  expect(element('[data-kblift]').getBoundingClientRect().top).toBe(0)
  setKeyboardOverlay(0, true)
  await checked()
  // The field still has the focus here: a keyboard that is gone is enough to restore the box.
  expect(element('[data-kblift]').style.maxHeight).toBe('')
})

test('a box that makes itself lower for the keyboard scrolls to its field, and is left alone otherwise', async () => {
  const style = 'position: fixed; inset: 0 0 var(--keyboard-overlay); overflow: auto;'
  document.body.innerHTML = `<div data-kblift style="${style}"><p style="height: 70vh">Rules</p><input></div>`
  element('input').focus()
  setKeyboardOverlay(innerHeight / 2, true)
  await expect.poll(() => bottom('input') - bottom('[data-kblift]')).toBeLessThanOrEqual(4)
  await checked()
  // Only the scroll position was changed; the field then ends above the keyboard, so no lifting
  // begins.
  expect(element('[data-kblift]').getAttribute('style')).toBe(style)
  setKeyboardOverlay(0, true)
})
