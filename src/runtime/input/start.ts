import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import { isAppleTouch } from '../device'
import { watchPresses } from '../kit/press'
import { followPointer, onContextMenu } from './context-menu'
import { onInput } from './fields'
import { hands } from './hands'
import { onHeldKey, onKey } from './keys'
import { startLongPress } from './long-press'

/** Listens to everything that the user does besides clicking. The result ends it. */
export function startInput(): Scope {
  const scope = new Scope()
  const touched = () => {
    env.lastInteractTime = Date.now()
  }
  scope.listen(document, 'touchstart', touched, { passive: true })
  scope.listen(document, 'mousemove', touched, { passive: true })
  scope.listen(document, 'keydown', onHeldKey, { capture: true })
  scope.listen(document, 'keydown', onKey)
  scope.listen(document, 'input', onInput)
  scope.listen(document, 'paste', onPaste)
  followPointer(scope)
  watchPresses(scope)
  // What they did before anybody asks counts too.
  hands()
  scope.listen(document, 'contextmenu', onContextMenu)
  if (isAppleTouch()) startLongPress(scope)
  return scope
}

/** A link pasted onto the page is opened; in a field it is text. */
function onPaste(event: ClipboardEvent): void {
  if (document.activeElement?.matches('input, textarea, [contenteditable]')) return
  const text = event.clipboardData?.getData('text').trim() ?? ''
  if (!/^https?:\/\//i.test(text)) return
  // The log goes with bug reports, and what stands behind the path may be private.
  log(`Paste link: ${text.split(/[?#]/)[0]}`)
  Bus.fire('intent', text)
}
