import { log } from '../../base/log'
import { isTyping } from '../shell/mode'

const RETRY_MS = 1500

let pin: { shell: HTMLElement; windowHeight: number; before: string } | undefined
let retry: ReturnType<typeof setTimeout> | undefined

/** While the user types in a window, the page behind it keeps its height. */
export function pinShell(field: Element): void {
  const shell = document.querySelector<HTMLElement>('.appshell')
  const height = shell?.getBoundingClientRect().height
  if (pin || !shell || !height || !field.closest('.bigwindow')) return
  pin = { shell, windowHeight: innerHeight, before: shell.style.height }
  shell.style.height = `${height}px`
  log(`keyboard: shell pinned at ${Math.round(height)}px (typing in a window)`)
}

export function releaseShell(isForced = false): void {
  const { activeElement } = document
  // The focus has only moved on to another field of a window.
  const isTypingOn = isTyping(activeElement) && activeElement?.closest('.bigwindow')
  if (!pin || (isTypingOn && !isForced)) return
  clearTimeout(retry)
  if (!isForced && Math.abs(innerHeight - pin.windowHeight) > 2) {
    // The keyboard is still on its way down.
    retry = setTimeout(() => releaseShell(true), RETRY_MS)
    return
  }
  pin.shell.style.height = pin.before
  pin = undefined
  log('keyboard: shell released')
}
