import { Bus } from '../base/bus'
import { env } from '../base/env'
import { log } from '../base/log'
import { slot } from '../base/slots'
import { getTopBigWindow, stepBack } from './kit/closing'
import { closeDropDown } from './kit/dropdown'
import { toast } from './kit/toast'

declare module '../base/env' {
  interface Env {
    /** The demo club was deleted on this device. */
    DEMOCLUBDELETED?: boolean
    /** The page shows the root of its domain. */
    atRoot?: boolean
  }
}
declare module '../base/slots' {
  interface Slots {
    /** Goes to a place of the client without loading the page; the rooms answer. */
    goLocation(place: string): void
    /** Returns from the page of a phone's tab to the room or table behind it; false when no such page is in front. */
    leaveTabPage(): boolean
  }
}
declare module '../base/bus' {
  interface BusEvents {
    /** A room's back path, or a place: the rooms go there. */
    goroom: string
    /** A place to go to; the empty text is the root. */
    golocation: string
  }
}

/** The client's own entry of the browser's history. Below it always lies one more, which a back step reaches. */
const TOP = 'my'
const BELOW = 'below'

/** An address that was opened in this tab with another hash, until the browser has gone back from its entry. */
let opened: string | undefined
/** A path that waits until the client's own entry is in front again. */
let pending: string | undefined
/** What the router has written last. */
let routed: { address: string; isHome: boolean } | undefined

/** Goes to a place of the site: an item, an alias, a path or a full address. */
export function goLocation(place: string): void {
  const go = slot('goLocation')
  if (go) {
    go(place)
    return
  }
  if (place === 'demo' && env.DEMOCLUBDELETED) {
    toast('{Notfound}')
    return
  }
  const path = withoutRoot(/^(https?:\/\/|\/)/i.test(place) ? place : `/${place}`)
  log(`Relocating to ${path}`)
  const navigate = env.OZVENA && slot('navigate')
  if (navigate) navigate(path)
  else location.replace(path)
}

/** Sets the address's hash, or clears it, without a step in the history, and tells a page that frames this one. */
export function setHash(hash = ''): void {
  const { pathname, search } = location
  history.replaceState(history.state, '', `${pathname}${search}${hash && `#${hash}`}`)
  if (hash && window.parent !== window) window.parent.postMessage(`sethash ${hash}`, '*')
}

/** Writes the client's place into its own entry. */
export function setMyLocation(path: string): void {
  // There the router writes the address.
  if (!env.ROUTING) writeTop(withoutRoot(path))
}

function writeTop(address: string): void {
  if (history.state !== TOP) {
    pending = address
    history.forward()
    return
  }
  log(`Location. Replacing state to ${address}`)
  history.replaceState(TOP, '', address)
}

/** Writes a path into the address bar in place of the current one. */
export function replaceLocation(path: string): void {
  const short = withoutRoot(path).replace(env._rootPath, '')
  const tail = short === '/' ? '' : short.replace(/^\//, '')
  log(`support: replaceLocation ${path}`)
  const separator = env._rootPath ? (tail ? '?' : '') : '/'
  const address = `${env._rootPath}${separator}${tail}` || location.pathname
  routed = { address, isHome: tail === '' || tail === 'play' }
  if (hasTop()) writeTop(address)
  else history.replaceState({ type: 'mine' }, '', address)
}

/**
 * The page-wide back step: closes the top window, or leads back in what the client shows. False when there is nothing
 * to go back to: the phone app then closes.
 */
export function goBack(): boolean {
  if (closeTopmost()) return true
  const path = document.querySelector<HTMLElement>('.room[data-backpath]')?.dataset.backpath
  if (path) {
    log(`goBack: room backpath ${path}`)
    Bus.fire('goroom', path)
    return true
  }
  if (slot('goBackInCore')?.()) return true
  if (routed?.isHome === false) {
    slot('navigate')?.('-1')
    return true
  }
  if (env.OZVENA || env.atRoot !== false) return false
  log('goBack: no way — to root')
  Bus.fire('golocation', '')
  return true
}

/**
 * Closes a menu, else the top window, else a tab's page. A window that waits for an answer keeps the step: the page
 * behind must not change.
 */
const closeTopmost = (): boolean =>
  closeDropDown() || !!stepBack() || getTopBigWindow(true) === false || !!slot('leaveTabPage')?.()

/** Lets the browser's back step reach the client instead of leaving the page. */
export function startHistory(): void {
  window.addEventListener('popstate', onStep)
  if (hasTop()) addTop()
}

/** A page that was loaded again stands on its own entry already. One more would lie in the way back to it. */
function addTop(): void {
  if (history.state !== TOP) pushTop()
}

/** Drops the entries above. */
function pushTop(): void {
  history.replaceState(BELOW, '')
  history.pushState(TOP, '')
}

/**
 * A page that a link opened for one local table becomes an ordinary one. On a solo page no move reaches the service,
 * the address stands still, and a back step leaves the site.
 */
export function leaveSoloPage(): void {
  if (!env.SOLO) return
  env.SOLO = false
  if (!hasTop()) return
  addTop()
  writePending()
}

const hasTop = () => !env.SOLO

function onStep({ state }: PopStateEvent): void {
  log(`Popstate event: state=${JSON.stringify(state)}`)
  if (opened !== undefined) {
    const address = opened
    opened = undefined
    pushTop()
    slot('navigate')?.(address)
  } else if (state === null && hasTop()) {
    // No step: a bookmark or a link that differs in its hash has an entry of its own, above ours.
    opened = location.href
    history.back()
  } else if (state === TOP) writePending()
  // A window uses the step up: the place stays, and the next step is to reach the client too.
  else if (closeTopmost()) returnToTop()
  // The client may stay where it is, as a player does who is asked and will not leave the table.
  else if (slot('goBackInCore')?.()) returnToTop()
  else if (routed?.isHome === false) {
    returnToTop()
    slot('navigate')?.('-1')
  } else {
    if (routed) history.replaceState(state, '', routed.address)
    else slot('navigate')?.()
    // The next step leaves the site, unless the user goes on here. A press alone may be the gesture for that step.
    window.addEventListener('click', returnToTop, { capture: true, once: true })
  }
}

/** A place that waits to be written is on its way there already. */
function returnToTop(): void {
  if (hasTop() && pending === undefined && history.state !== TOP) history.forward()
}

function writePending(): void {
  if (pending === undefined) return
  const path = pending
  pending = undefined
  log(`Location. Delayed replacing state to ${path}`)
  history.replaceState(TOP, '', path)
}

/** The domain's home has no path of its own. */
const withoutRoot = (path: string): string => (path === `/${env.domainData?.root}` ? '/' : path)
