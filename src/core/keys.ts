/*
 * Listens for keydown on the window and turns a few combinations into the settings, the bug report
 * or a step back, trying them in order and not cancelling a press that matches none.
 */
import { slot } from '../base/slots'
import { showSettings } from '../runtime/actions/info'
import { goBack } from '../runtime/history'
import { isTyping } from '../runtime/shell/mode'
import { startedAs } from './start/address'
import { core } from './state'

/** The client's own key combinations. */
export function startKeys(): void {
  window.addEventListener('keydown', onkeydown)
}

export function onkeydown(event: KeyboardEvent): void {
  if (event.defaultPrevented) return
  const isB = event.code === 'KeyB' || event.key === 'b'
  // With Shift it is the keyboard's right click.
  const isPlain = !(event.shiftKey || event.ctrlKey || event.altKey || event.metaKey)
  if (event.key === 'F8' || (event.ctrlKey && event.code === 'KeyP')) {
    // Returning before preventDefault leaves F8 and Ctrl+P to the browser while startedAs() gives
    // nothing, so Ctrl+P can still print.
    if (!startedAs()) return
    event.preventDefault()
    void showSettings()
  } else if ((event.key === 'F10' && isPlain) || ((event.ctrlKey || event.metaKey) && isB)) {
    event.preventDefault()
    slot('callBugReport')?.()
  } else if (event.metaKey && event.key === 'ArrowLeft' && core.way.length > 0 && !isTyping(document.activeElement)) {
    goBack()
    event.preventDefault()
  }
}
