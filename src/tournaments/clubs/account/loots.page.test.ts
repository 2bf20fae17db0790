/*
 * Checks that a press is not taken by a button that has just slid under the finger. `show`
 * announces the change and redraws the list, and `press` clicks where the first button now is.
 * When another restriction takes the first place, the click is stopped at first and passes again
 * later.
 */
import { expect, onTestFinished, test } from 'vitest'
import { Scope } from '../../../base/scope'
import { core } from '../../../core/state'
import { beforeChange, watchPresses } from '../../../runtime/kit/press'
import { renderMyLoots } from './loots'

test('a press on "Annul" pays for no other restriction that has just come in its place', async () => {
  const presses = new Scope()
  onTestFinished(() => presses.end())
  watchPresses(presses)
  const window = document.body.appendChild(document.createElement('div'))
  window.dataset.decides = ''
  window.innerHTML = '<div class="loots"></div>'
  const show = async (...ids: string[]) => {
    beforeChange()
    core.myloots = ids.map(id => ({ id, title: 'Late', annulate_fee: 50 }))
    await renderMyLoots(window)
    await new Promise(requestAnimationFrame)
  }
  const press = () => {
    const button = window.querySelector<HTMLElement>('[data-action=annulate]')!
    const { x, y } = button.getBoundingClientRect()
    // `dispatchEvent` returns false when a listener has prevented the default, so true means that
    // the press went through.
    return button.dispatchEvent(
      new PointerEvent('click', { bubbles: true, cancelable: true, detail: 1, clientX: x + 2, clientY: y + 2 }),
    )
  }
  await show('1')
  expect(press()).toBe(true)
  await show('2', '1')
  expect(press()).toBe(false)
  await expect.poll(press).toBe(true)
})
