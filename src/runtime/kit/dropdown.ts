import { Bus } from '../../base/bus'
import { type Markup, markup } from '../../base/markup'
import { clamp } from '../../base/numbers'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { setContent } from '../../lang/phrases'
import { construct } from './construct'
import { isVisible } from './shown'
import { swallowNextClick } from './swallow'

export interface DropDownOptions {
  /** The menu opens next to this element instead of at the pointer. */
  target?: Element | undefined
  /** The game item or other origin that the menu belongs to. */
  origin?: string | undefined
  /** Entries keep room for an icon on their left. */
  icons?: boolean | undefined
  /** What the menu is about: it closes when that ends. */
  within?: Scope | undefined
}

const MARGIN = 8
/** With less room below, the menu opens upwards when there is more above. */
const ENOUGH = 150

let panel: HTMLElement | undefined
/** Where the keyboard was: it goes on from there when the menu closes. */
let opener: Element | null = null
/** Lasts as long as what the open menu was opened for. */
let occasion = new Scope()

/**
 * Shows a menu of the given entries at the pointer or next to an element. Each entry acts by its own markup, on what is in
 * front by then: the menu closes when the user is led elsewhere, and when the person changes.
 */
export function dropDownMenu(items: Markup, event?: MouseEvent | null, options: DropDownOptions = {}): void {
  if (!items.html || options.within?.ended) return
  const menu = (panel ??= makePanel())
  const spot = spotOf(event, options.target)
  if (!menu.contains(document.activeElement)) opener = document.activeElement
  setContent(menu, markup`${items}`)
  menu.classList.toggle('icons', options.icons === true)
  menu.dataset.byorigin = options.origin ?? ''
  for (const entry of menu.children as HTMLCollectionOf<HTMLElement>) {
    entry.classList.add('grayhover')
    entry.tabIndex = 0
    entry.role = 'menuitem'
  }
  if (menu.parentElement !== spot.host) spot.host.append(menu)
  if (!isVisible(menu)) menu.showPopover()
  putAt(menu, spot)
  closeWith(options.within)
  // Opened by the keyboard, it goes on by the keyboard.
  if (event?.detail === 0) (menu.firstElementChild as HTMLElement | null)?.focus()
}

function closeWith(within: Scope | undefined): void {
  const former = occasion
  const mine = (occasion = new Scope())
  former.end()
  const close = () => occasion === mine && closeDropDown()
  mine.add(Bus.on('loggedout', close))
  for (const moment of [place(), within]) if (moment) mine.add(moment.add(close))
}

export const closeDropDown = (): boolean => {
  if (!panel || !isVisible(panel)) return false
  panel.hidePopover()
  return true
}

interface Spot {
  /** Inside a modal window everything else is out of reach. */
  host: Element
  left: number
  right: number
  top: number
  bottom: number
}

function spotOf(event: MouseEvent | null | undefined, target: Element | undefined): Spot {
  const around = event?.target instanceof Element ? event.target : undefined
  const host = (target ?? around)?.closest('dialog[open]') ?? landmark()
  const { clientX: x = 0, clientY: y = 0 } = event ?? {}
  return { host, ...(target?.getBoundingClientRect().toJSON() ?? { left: x, right: x, top: y, bottom: y }) }
}

/** A reader that goes by landmarks finds nothing outside them. */
const landmark = () => document.querySelector('main, [role=main]') ?? document.body

function putAt({ style, offsetWidth, scrollHeight }: HTMLElement, { left, right, top, bottom }: Spot): void {
  const start = right < (innerWidth * 2) / 3 ? left : right - offsetWidth
  style.left = `${clamp(start, MARGIN, innerWidth - offsetWidth - MARGIN)}px`
  const below = innerHeight - bottom - MARGIN
  const above = top - MARGIN
  const isUp = below < Math.min(ENOUGH, scrollHeight) && above > below
  style.top = isUp ? 'auto' : `${bottom + 1}px`
  style.bottom = isUp ? `${innerHeight - top + 1}px` : 'auto'
  style.maxHeight = `${Math.max(100, isUp ? above : below)}px`
}

function makePanel(): HTMLElement {
  const made = construct('#dropdownpanel.menu.mypopover.column.dropdown')
  made.popover = 'manual'
  made.role = 'menu'
  made.addEventListener('keydown', moveByKey)
  // Left by Tab it would keep the page's shortcuts from whoever has gone on.
  made.addEventListener('focusout', ({ relatedTarget }) => {
    if (relatedTarget instanceof Node && !made.contains(relatedTarget)) closeDropDown()
  })
  made.addEventListener('beforetoggle', ({ newState }) => {
    const isLeft = newState === 'closed' && made.contains(document.activeElement)
    if (isLeft && opener instanceof HTMLElement) opener.focus({ preventScroll: true })
  })
  // The entry's own action still runs: it hears of the click afterwards.
  for (const type of ['click', 'contextmenu']) made.addEventListener(type, () => setTimeout(closeDropDown))
  document.addEventListener('pointerdown', closeFromOutside, { capture: true })
  window.addEventListener('swipechange', closeDropDown)
  // On a turned phone its place is another, or off the screen.
  matchMedia('(orientation: portrait)').addEventListener('change', closeDropDown)
  return made
}

/** A press outside closes the menu and does nothing else. */
function closeFromOutside(event: PointerEvent): void {
  // What opens a menu under the mouse keeps it when it is pressed.
  if (event.target instanceof Element && event.target.closest('.dropdown, .msg_status')) return
  if (!closeDropDown()) return
  const clickable = swallowNextClick()
  // A press that ends as a drag or a scroll brings no click.
  for (const end of ['pointerup', 'pointercancel']) {
    document.addEventListener(end, () => setTimeout(clickable, 50), { once: true })
  }
}

function moveByKey(event: KeyboardEvent): void {
  const entry = document.activeElement as HTMLElement | null
  if (!entry || entry.parentElement !== panel) return
  const next = { ArrowDown: entry.nextElementSibling, ArrowUp: entry.previousElementSibling }[event.key]
  if (next instanceof HTMLElement) next.focus()
  else if ((event.key === 'Enter' || event.key === ' ') && !(entry instanceof HTMLButtonElement)) entry.click()
  else return
  event.preventDefault()
}
