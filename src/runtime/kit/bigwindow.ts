import { Markup, markup } from '../../base/markup'
import { slot } from '../../base/slots'
import type { Content } from '../../lang/phrases'
import { isTyping } from '../shell/mode'
import { cssInject } from '../styles'
import { pressOnce } from '../waiting'
import { fillWindow, setBody, setTitle } from './card'
import { upOneSheet } from './closing'
import { collectParams } from './fields'
import { watchSize } from './nearfull'
import { sendFrom } from './sending'
import { knowsKey } from './shortcuts'
import {
  type BigWindow,
  finishEarly,
  isDeaf,
  onWindowClosed,
  promiseShow,
  refusesEscape,
  showBigWindow,
  turnTo,
  typesOn,
  type WinBody,
} from './stack'
import { swallowSecondClick } from './swallow'

export interface BigWindowOptions extends WinBody {
  /** The window's id; an element that has it already is given back untouched. */
  id?: string | undefined
  /** The window's id; an element that has it already is filled anew. */
  repeatid?: string | undefined
  /** The window closes on a click inside; "empty": only on one that nothing else handled. */
  closeonclick?: string | undefined
  /** "standard": the content stands in a card, as it does with a title or a picture. */
  head?: 'standard' | undefined
  /** The card without the looks of an edit form. */
  simple?: boolean | undefined
  fullsize?: boolean | undefined
  /** A close control without a card. */
  closebutton?: boolean | undefined
  closeable?: boolean | undefined
  /** Never takes the full screen. */
  compact?: boolean | undefined
  noads?: boolean | undefined
  /** Holds the window instead of the body. */
  parent?: Element | undefined
}

/**
 * Makes a modal window without showing it: makeBigWindow({ title: '{Settings}' }, markup`…`).promiseShow().
 * Markup may hold "<-close->" where the close control is to stand.
 */
export function makeBigWindow<O extends BigWindowOptions>(options: O, content?: Content): BigWindow & { options: O }
export function makeBigWindow(content: string | Markup): BigWindow
export function makeBigWindow(first: BigWindowOptions | string | Markup, second?: Content): BigWindow {
  const [options, content] = isOptions(first) ? [first, second] : [{}, first]
  void cssInject('bigwindow')
  const known = options.id && document.getElementById(options.id)
  if (known) return known as BigWindow
  const former = options.repeatid && (document.getElementById(options.repeatid) as BigWindow | null)
  if (former) finishEarly(former)
  const window = former || create(options)
  fillWindow(window, options, joined(content, options.html))
  addMembers(window)
  place(window, options.parent)
  return window
}

const isOptions = (first: BigWindowOptions | string | Markup): first is BigWindowOptions =>
  typeof first === 'object' && !(first instanceof Markup)

function joined(content: Content, more: Content): Content {
  if (!more) return content
  return content ? markup`${content}${more}` : more
}

function create(options: BigWindowOptions): BigWindow {
  const window = document.createElement('dialog') as BigWindow
  window.id = options.id ?? options.repeatid ?? ''
  window.options = options
  window.classList.add('bigwindow')
  window.tabIndex = -1
  for (const name of ['noads', 'closeable', 'compact'] as const) window.classList.toggle(name, options[name] === true)
  if (options.closeonclick) window.dataset.closeonclick = options.closeonclick
  window.addEventListener('close', onWindowClosed)
  window.addEventListener('cancel', event => {
    if (refusesEscape(window) || upOneSheet(window)) event.preventDefault()
  })
  window.addEventListener('keydown', holdTyped, { capture: true })
  window.addEventListener('pointerdown', () => turnTo(window))
  window.addEventListener('keydown', onKey)
  window.addEventListener('submit', event => event.preventDefault())
  window.addEventListener('click', onClick)
  window.addEventListener('click', () => swallowSecondClick(() => window.open), { capture: true })
  watchSize(window)
  return window
}

/** The end of a chat line must not accept an invitation. */
function holdTyped(event: KeyboardEvent): void {
  const window = event.currentTarget as BigWindow
  if (event.key === 'Tab') turnTo(window)
  if (!isDeaf(window) || isTyping(event.target as Element)) return
  // A letter; other keys have names.
  if (/^\S$/u.test(event.key)) typesOn(window)
  if (event.key !== 'Enter' && event.key !== ' ') return
  event.preventDefault()
  event.stopPropagation()
}

function onKey(event: KeyboardEvent): void {
  const window = event.currentTarget as BigWindow
  if (event.key !== 'Enter' || event.ctrlKey || event.isComposing || event.repeat) return
  if (event.defaultPrevented || knowsKey(event.target as Element, 'Enter')) return
  const button = window.querySelector<HTMLButtonElement>('button.default')
  if (!button || button.disabled) return
  event.preventDefault()
  button.click()
}

function onClick({ target }: Event): void {
  const request = target instanceof HTMLElement && target.dataset.apirequest
  if (!request) return
  const fields = collectParams(target)
  void pressOnce(target, () => sendFrom(target, true, () => slot('API')?.(request, fields)))
}

function addMembers(window: BigWindow): void {
  window.show = () => showBigWindow(window)
  window.promiseShow = (within, isQuestion) => promiseShow(window, within, isQuestion)
  window.body = content => setBody(window, content)
  window.setWinBody = ({ title, picture, html }) => {
    if (title !== undefined || picture !== undefined) setTitle(window, title, picture)
    if (html !== undefined) setBody(window, html)
  }
}

function place(window: BigWindow, parent: Element | undefined): void {
  if (parent) window.inner = true
  const home = parent ?? document.body
  if (window.parentElement !== home) home.append(window)
}
