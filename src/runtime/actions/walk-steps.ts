/*
 * Holds the steps that are asked of each element from the clicked one outwards, until one of them
 * ends or breaks the walk. Their order decides which attribute wins when an element has several.
 * Controls and links break the walk after their own actions, so what the elements around them ask
 * for is not done. `click.handled` carries news outwards: an inner element that sets it holds back
 * cards, `closeonclick="empty"` and the bare-page toggle further out.
 */
import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { markup } from '../../base/markup'
import { siteLink } from '../../base/site-link'
import { slot } from '../../base/slots'
import { decoded } from '../../base/text'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { localBrowser } from '../client-pages'
import { goLocation } from '../history'
import { hide, toggleVisible } from '../kit/elements'
import { transformationClick } from '../kit/transformed'
import { makeBigWindow } from '../kit/windows'
import { loadModule } from '../modules/loader'
import { previewImg } from '../pictures/preview'
import { findUp } from '../queries'
import { shopping } from '../shopping'
import { pressOnce } from '../waiting'
import { toClipboard } from './clipboard'
import { toggleControls } from './controls'
import { execute } from './execute'
import { openHref } from './href'
import { gameOnTop, showInfo, showSettings } from './info'
import { goSheet } from './sheets'
import { type Click, claim, type Step } from './step'

const SERVER_PATIENCE = 2000

/** A step that ends the click on an element with this data attribute. */
const on =
  (name: string, act: (value: string, element: HTMLElement, click: Click) => unknown): Step =>
  (element, click) => {
    // An attribute without a value gives an empty string and still counts; just a missing one
    // passes the click on.
    const value = element.dataset[name]
    if (value === undefined) return undefined
    // The result is not awaited, and the event itself is not stopped; an action that needs that
    // does it by itself.
    act(value, element, click)
    return 'end'
  }

/** What each element may ask for, from the clicked one outwards. */
export const WALK_STEPS: readonly Step[] = [
  showHint,
  on('gosheet', (_, element) => goSheet(element)),
  closeWithAnswer,
  on('openchat', id => loadModule('mods/userinfo').then(card => card?.openChat(id))),
  on('transformbyclick', (_, element) => transformationClick(element)),
  on('clickexpandto', expand),
  on('serveraction', sendToServer),
  on('hideclosest', (selector, element, { event }) => {
    // The search begins with the element itself, so it can be the one that is hidden.
    const around = element.closest(selector)
    if (around) hide(around, event)
  }),
  on('openlocalbrowser', address => localBrowser(address)),
  on('edit', (_, element) => pressOnce(element, async () => (await loadModule('mods/tools'))?.editapi(element))),
  on('share', (title, element, { event }) =>
    execute(event, element, { execute: 'inv.invite', url: siteLink(), title }),
  ),
  on('buy', value => shopping(value.split(':')[0] ?? '')),
  on('golocation', goLocation),
  on('execute', (_, element, { event }) => execute(event, element)),
  on('gameaction', (action, _, { event }) => gameOnTop()?.externalAction?.(action, event)),
  namedAction,
  on('toclipboard', (text, element, { event }) => {
    event.preventDefault()
    return toClipboard(element, text)
  }),
  signOut,
  on('popupinfo', showPopupInfo),
  showPicture,
  showCard,
  element => (element.matches('input, button, details, a[href]') ? 'break' : undefined),
  on('closeonclick', (when, element, { event, handled }) => {
    // "empty" closes on a click that nothing further in has dealt with; any other value closes
    // regardless.
    if (when !== 'empty' || !handled) hide(element, event)
  }),
  openAddress,
  (element, click) => {
    // An element with an `onclick` of its own has reacted already, so the body must not take the
    // click for one on the bare page.
    if (element.onclick) click.handled = true
    else if (element === document.body && !click.handled) toggleControls()
    return undefined
  },
]

function showHint({ dataset: { hint } }: HTMLElement, { event }: Click) {
  // When the slot is unfilled or shows no hint, the click goes on to the other steps.
  if (!hint || !slot('showHint')?.(hint, true)) return undefined
  event.stopPropagation()
  return 'end'
}

/** The window closes with the value; whatever else the control asks for still happens. */
function closeWithAnswer(element: HTMLElement, click: Click) {
  // Returning undefined lets the same element act further: a button with
  // `data-closeselect="shopping"` and `data-buy` closes its window with "shopping" and then
  // reaches the `buy` step.
  const { closeselect } = element.dataset
  if (closeselect === undefined) return undefined
  const window = element.closest('.bigwindow')
  if (window) hide(window, closeselect)
  click.handled = true
  return undefined
}

function expand(spec: string, element: HTMLElement, click: Click): void {
  click.event.stopPropagation()
  const target = findUp(element, spec)
  if (!target) return
  // The popover check comes first, so a dialog that is also a popover is toggled as a popover. For
  // the others `open` is looked at before showModal, which throws on a dialog that is open without
  // being modal.
  if (target.popover) target.togglePopover()
  else if (!(target instanceof HTMLDialogElement)) toggleVisible(target)
  else if (target.open) target.close()
  else target.showModal()
}

async function sendToServer(value: string, element: HTMLElement & { disabled?: boolean }): Promise<void> {
  // Without a signed-in user nothing is sent; the sign-in is called for instead.
  if (!session.uid) {
    Bus.fire('signin')
    return
  }
  const setDisabled = (on: boolean) => {
    // Elements that have no `disabled` property get a class of that name.
    if ('disabled' in element) element.disabled = on
    else element.classList.toggle('disabled', on)
  }
  setDisabled(true)
  const patience = sleep(SERVER_PATIENCE)
  try {
    // The control is released at the answer or after 2000 ms, whichever comes first. An answer
    // after 3000 ms finds it usable again; the request itself is not cancelled.
    await Promise.race([wsGate.sendPlay(decoded(value, log)), patience])
  } finally {
    setDisabled(false)
  }
}

/**
 * For "buy premium" the second word, "premium", goes to shopping. An unknown name returns
 * undefined, which leaves the element to the steps below.
 */
function namedAction(element: HTMLElement, { event }: Click) {
  const { action } = element.dataset
  if (action === 'showsettings') showSettings(event)
  else if (action === 'hideparent') {
    if (element.parentElement) hide(element.parentElement, event)
  } else if (action === 'bugreport') slot('callBugReport')?.()
  else if (action?.startsWith('buy ')) shopping(action.split(' ')[1] ?? '')
  else return undefined
  return 'end'
}

function signOut(element: HTMLElement, click: Click) {
  // A real link with this class is not taken here, so its address keeps its meaning.
  if (!element.classList.contains('logout') || element instanceof HTMLAnchorElement) return undefined
  slot('signout')?.()
  return claim(click)
}

function showPopupInfo(value: string, element: HTMLElement, click: Click): void {
  // `on` ends the walk but not the event, so a link or form around would still act without this.
  claim(click)
  const title = `💡 ${element.title || element.dataset.title || '{Information}'}`
  makeBigWindow({ repeatid: 'popupinfo', title }, markup`<p class="info">${decoded(value, log)}</p>`).show()
}

function showPicture(element: HTMLElement, { event }: Click) {
  const { magicid, editable } = element.dataset
  // A picture that is always editable belongs to the upload, not to the preview.
  if (!magicid || editable === 'always' || element.closest('.nozoom') || env.INFRAME) return undefined
  const link = element.closest('a, [data-href]')
  const address = link?.getAttribute('href') ?? link?.getAttribute('data-href')
  // A picture in a link that leads elsewhere gets no preview, since the click means the link. One
  // that points at the present page does not count as leading anywhere.
  if (address && URL.parse(address, location.href)?.href !== location.href) return 'end'
  const at = (size: number) => `${env.MAGICSTORAGE}/images/preview/${size}/${magicid}`
  // Screens with double density get the 1024 picture, others the 512 one.
  previewImg(event, at(512), `${at(512)} 1x, ${at(1024)} 2x`)
  return 'end'
}

function showCard(element: HTMLElement, { handled }: Click) {
  if (!element.dataset.origin || element.onclick || handled) return undefined
  // The attribute may stand on the element or anywhere around it, so one `data-noinfo` silences a
  // whole area.
  if (element.closest('[data-noinfo], [data-closeselect]')) return undefined
  showInfo(element)
  return 'end'
}

function openAddress(element: HTMLElement, { event }: Click) {
  // A click on a summary is left to open or close its details.
  if (element.dataset.href === undefined || env.CLIENT || event.shiftKey || element.localName === 'summary') {
    return undefined
  }
  openHref(element, event)
  event.stopPropagation()
  return 'end'
}
