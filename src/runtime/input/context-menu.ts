import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { dropDownMenu } from '../kit/dropdown'

declare module '../../base/slots' {
  interface Slots {
    /** The phone shell's own menu of a long press. */
    nativeContextMenu(): void
  }
}

/** An element with an answer of its own to a long press or right click, also on what is inside it. */
export interface LongPressed extends HTMLElement {
  onlongpress?(event: MouseEvent): void
}

const pointer = { isTouch: false, isRightHeld: false }

/** Follows the pointer: a menu must not open under a finger that is still down. */
export function followPointer(scope: Scope): void {
  const options = { capture: true }
  const hold = (isHeld: boolean) => (event: MouseEvent) => {
    if (event.button === 2) pointer.isRightHeld = isHeld
  }
  scope.listen<PointerEvent>(
    document,
    'pointerdown',
    event => {
      pointer.isTouch = event.pointerType === 'touch'
    },
    options,
  )
  scope.listen<MouseEvent>(document, 'mousedown', hold(true), options)
  scope.listen<MouseEvent>(document, 'mouseup', hold(false), options)
  scope.listen(window, 'blur', () => {
    pointer.isRightHeld = false
  })
}

/** A long press or right click offers a bug report, where the platform's own menu has no use. */
export function onContextMenu(event: MouseEvent): void {
  const target = event.target as HTMLElement
  if (event.defaultPrevented || target.oncontextmenu) return
  const pressed = (event.composedPath() as LongPressed[]).find(({ onlongpress }) => onlongpress)
  if (pressed) {
    pressed.onlongpress?.(event)
    event.preventDefault()
    return
  }
  if (needsPlatformMenu(target)) return
  const native = slot('nativeContextMenu')
  if (native) {
    native()
    return
  }
  event.preventDefault()
  event.stopImmediatePropagation()
  const show = () => dropDownMenu(markup`<span data-execute="bugreport.callbydropdown">🐞 {Bugreport}</span>`, event)
  if (pointer.isTouch || pointer.isRightHeld || event.buttons !== 0) onRelease(show)
  else setTimeout(show)
}

function needsPlatformMenu(target: Element): boolean {
  return (
    hasVisibleSelection() ||
    target.closest('textarea, input, a') !== null ||
    document.getElementById('bugreport')?.checkVisibility() === true
  )
}

function hasVisibleSelection(): boolean {
  const selection = getSelection()
  if (selection?.type !== 'Range' || selection.rangeCount === 0) return false
  const { anchorNode } = selection
  const anchor = anchorNode instanceof Element ? anchorNode : anchorNode?.parentElement
  return anchor?.checkVisibility() === true && selection.getRangeAt(0).getClientRects().length > 0
}

/** Runs once, when the pointer goes up or was held long enough. */
function onRelease(run: () => void): void {
  const scope = new Scope()
  const once = () => {
    scope.end()
    setTimeout(run)
  }
  scope.listen(document, 'pointerup', once, { capture: true })
  scope.listen(document, 'mouseup', once, { capture: true })
  const timer = setTimeout(once, pointer.isTouch ? 600 : 800)
  scope.add(() => clearTimeout(timer))
}
