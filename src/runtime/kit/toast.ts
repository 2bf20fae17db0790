import { log } from '../../base/log'
import { Markup, markup } from '../../base/markup'
import { bridge } from '../../base/phone-app'
import { type Content, localizePlain, setContent } from '../../lang/phrases'
import { plainText } from '../../lang/plain'
import { announce } from './announce'
import { getTopBigWindow } from './closing'
import { construct } from './construct'
import { hide, show } from './visibility'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** Shows a notice in the phone's own way. */
    toast?(text: string, duration: ToastDuration | undefined): void
  }
}

export type ToastDuration = number | 'long' | 'short'
export interface ToastOptions {
  duration?: ToastDuration | undefined
  /** Marks the text as a chat message. */
  chat?: boolean | undefined
  narrow?: boolean | undefined
  /** No more of the text than two lines, or three narrow ones: it may lie over the cards. */
  brief?: boolean | undefined
  bottom?: boolean | undefined
}

const DURATIONS = { long: 3000, short: 1500 }

let element: HTMLElement | undefined
let hiding: ReturnType<typeof setTimeout> | undefined

/** Shows a short notice; it takes the place of the one showing. */
export function toast(content: Content, given?: ToastOptions | ToastDuration): void {
  const text = String(content ?? '')
  if (!text || text.startsWith('#')) return
  const options = typeof given === 'object' ? given : { duration: given }
  const { duration } = options
  const shown = options.chat ? markup`💬 ${content}` : content
  const native = bridge()?.toast
  if (native) {
    native(localizePlain(`${options.chat ? '💬 ' : ''}${content instanceof Markup ? plainText(text) : text}`), duration)
    return
  }
  element ??= makeElement()
  element.classList.remove('untranslated')
  element.classList.toggle('narrow', options.narrow === true)
  element.classList.toggle('brief', options.brief === true)
  element.classList.toggle('bottom', options.bottom === true)
  setContent(element, shown)
  show(element)
  clearTimeout(hiding)
  const time = typeof duration === 'string' ? DURATIONS[duration] : duration || 3000
  hiding = setTimeout(() => element && hide(element), time)
  // Whatever lies beside a window is silent.
  if (getTopBigWindow()) announce(shown)
  log(`Toast ${text}`)
}

function makeElement(): HTMLElement {
  const made = construct('.toast.mypopover', document.body)
  made.popover = 'manual'
  made.setAttribute('role', 'status')
  return made
}
