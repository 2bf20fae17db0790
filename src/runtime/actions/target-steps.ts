/*
 * Holds the steps that look at the clicked element itself, before any element around it is asked.
 * They are tried in order until one returns an outcome, so a step that returns undefined lets the
 * click go on, perhaps after marking it as handled for the later ones. Window closing also depends
 * on `pressed`, which rememberPress fills at pointerdown, ahead of the click.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { openExternalLink } from '../client-pages'
import { isBegun } from '../kit/begun'
import { closeTopBigwindow } from '../kit/closing'
import { loadModule } from '../modules/loader'
import { previewImg } from '../pictures/preview'
import { setSpinner } from '../waiting'
import { doClick } from './api-button'
import { isFollowable, safeAddress } from './links'
import { claim, type Step } from './step'

/** What the clicked element itself may ask for. */
export const TARGET_STEPS: readonly Step[] = [
  function wait(element) {
    // A request has a spinner of its own, and a waiting button would send none.
    if (element.hasAttribute('data-spinner') && !element.dataset.api) setSpinner(element, 'wait')
    return undefined
  },

  function enlargePicture(element, { event }) {
    if (!(element instanceof HTMLImageElement) || !element.classList.contains('zoomable')) return undefined
    // A picture that can be replaced goes on to uploadPicture instead of being enlarged.
    if (element.dataset.magictype && isEditable(element)) return undefined
    // The first path part made of digits is the size: "/preview/64/a" becomes "/preview/512/a".
    const large = (address: string) => address.replace(/\/\d+\//, '/512/')
    previewImg(event, large(element.src))
    return 'end'
  },

  function showPassword(element, { event }) {
    const around = element.parentElement
    if (!(element instanceof HTMLButtonElement) || !around?.classList.contains('password')) return undefined
    const before = element.previousElementSibling
    const field = before instanceof HTMLInputElement ? before : element.closest('div')?.querySelector('input')
    if (!field) return 'end'
    event.preventDefault()
    field.type = field.type === 'password' ? 'text' : 'password'
    // Puts the cursor at the end of the text a frame later, once the field has changed its type.
    requestAnimationFrame(() => field.setSelectionRange(field.value.length, field.value.length))
    return 'end'
  },

  function callApi(element, click) {
    const path = element.dataset.api
    if (!path) return undefined
    log(`Click api ${path}`)
    // Not awaited: the event must be claimed while it is still being dispatched.
    void doClick(element)
    return claim(click)
  },

  function followLink(element, click) {
    const link = element.closest('a')
    if (link?.dataset.actionid === 'closebigwindow') {
      closeTopBigwindow(link)
      click.event.stopPropagation()
      return 'end'
    }
    if (!link?.hasAttribute('href')) return undefined
    if (isFollowable(link, click.event)) return follow(link, click.event)
    // The browser follows it, but never into a script.
    if (!safeAddress(link.getAttribute('href'))) click.event.preventDefault()
    // The link is left to the browser, but the walk goes on; the mark keeps showCard from opening
    // a card over it.
    click.handled = true
    return undefined
  },

  function closeWindowAround(element, click) {
    if (!element.classList.contains('bigwindow')) return undefined
    // A window stays open if it offers a cancel control, if the press began elsewhere, or if
    // isBegun holds. The mark then keeps `closeonclick="empty"` and the bare-page toggle from
    // acting.
    if (element.querySelector('[data-closeselect="cancel"]') || !pressedOn(element) || isBegun(element)) {
      click.handled = true
      return undefined
    }
    click.event.stopPropagation()
    closeTopBigwindow(element)
    return 'end'
  },
]

/** The same, where a label stands for what it holds. */
export const EDIT_STEPS: readonly Step[] = [
  function uploadPicture(element, click) {
    const { magictype, canedit } = element.dataset
    if (!magictype || !isEditable(element)) return undefined
    // With canedit "a b", AUTH has to be "a" or "b"; without the attribute there is no such limit.
    if (canedit && !canedit.split(' ').includes(env.AUTH ?? '')) return undefined
    void loadModule('mods/upload').then(upload => upload?.click(click.event))
    return claim(click)
  },

  function editInPlace(element, click) {
    if (!element.dataset.datatype || !element.dataset.editable) return undefined
    void loadModule('mods/tools').then(tools => tools?.editElement(element))
    return claim(click)
  },
]

/**
 * With "yes" a picture can be changed until it has a magicid; with "always" that makes no
 * difference.
 */
const isEditable = ({ dataset: { editable, magicid } }: HTMLElement) =>
  editable === 'always' || (editable === 'yes' && !magicid)

function follow(link: HTMLAnchorElement, event: MouseEvent): 'end' {
  const navigate = slot('navigate')
  if (link.hasAttribute('data-browser')) openExternalLink(link.href)
  // Without a router the browser goes there by itself.
  else if (navigate) navigate(link.href)
  else return 'end'
  // Reached when the address was opened here, so that the browser does not open it as well.
  event.preventDefault()
  return 'end'
}

/**
 * Null until the first pointerdown; a click that comes before it counts as pressed on its window.
 */
let pressed: EventTarget | null = null

/** A text marked from inside a window to its outside ends in a click on the window: that is no wish to close it. */
const pressedOn = (element: Element) => pressed === null || pressed === element

export function rememberPress(event: Event): void {
  pressed = event.target
}
