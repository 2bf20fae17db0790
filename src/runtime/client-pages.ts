import { env } from '../base/env'
import { log } from '../base/log'
import { markup } from '../base/markup'
import { appInfo, bridge } from '../base/phone-app'
import { stored } from '../base/storage'
import { isOwnUrl } from './actions/links'
import { isBegun } from './kit/begun'
import { replaceFrame } from './kit/frames'
import { type BigWindow, makeBigWindow } from './kit/windows'
import { keepPage } from './page-needed'

declare module '../base/storage' {
  interface StoredKeys {
    screentheme: string
  }
}

let shared: BigWindow | undefined

const WITH_HOST = /^https?:\/\//i

/**
 * The address of a page of the client host. Only there may the authorization go: a full address of another host, or a
 * path that would name one, never gets it.
 */
export function makeClientUrl(path: string, extra: Readonly<Record<string, string>> = {}): string {
  const url = new URL(WITH_HOST.test(path) ? path : `${env.CLIENTHOST}/${path.replace(/^[/\\]+/, '')}`)
  if (url.host === new URL(env.CLIENTHOST).host) {
    if (env.AUTH) url.searchParams.set('authorization', env.AUTH)
    for (const [name, value] of Object.entries(extra)) url.searchParams.set(name, value)
  }
  return url.href
}

/**
 * Shows a page of this site in a window of the client; a path means a page of the client host. Another site's page would
 * stand there without its address, where its sign-in form passes for ours, so it gets a tab of its own.
 */
export function localBrowser(address: string, fresh = false): void {
  if (!address) return
  if (WITH_HOST.test(address) && !isOwnUrl(address, true)) {
    inappBrowser(address)
    return
  }
  const theme = stored.get('screentheme')
  const url = makeClientUrl(address, {
    ...(bridge() && { app: '1' }),
    ...(theme && theme !== 'auto' && { screentheme: theme }),
  })
  log(`showURL: ${url}`)
  const window = fresh ? makeBrowserWindow() : (shared ??= makeBrowserWindow())
  // What is filled in there is told to nobody here.
  window.classList.toggle('formwindow', new URL(url).pathname.startsWith('/shop/'))
  showInFrame(window, url)
  window.show()
}

/** The address holds the authorization, which must not stay in the browser's history. */
const showInFrame = (window: BigWindow, url?: string) => void replaceFrame(window.querySelector('iframe')!, url)

function makeBrowserWindow(): BigWindow {
  log('Creating local browser')
  const window = makeBigWindow(
    { closebutton: true, fullsize: true, compact: false },
    markup`<iframe class="browser" referrerpolicy="no-referrer" title="{Page}"></iframe>`,
  )
  window.onHide = () => showInFrame(window)
  keepPage(() => window.open && isBegun(window))
  return window
}

/** Addresses that other programs open: a letter, a call, the phone's shop. */
const FOR_PROGRAMS = /^(?:mailto|tel|market):/i

export function openExternalLink(address: string): void {
  if (!address || env.STATIC) return
  if (FOR_PROGRAMS.test(address)) location.assign(address)
  else localBrowser(address)
}

/** Opens an address in the phone app's browser, else in a new window of this one. */
export function inappBrowser(address: string): void {
  log(`Opening inapp: ${address.split('?')[0]}`)
  globalThis.open(address, '_blank', 'noopener')
}

interface BrandedNavigator extends Navigator {
  userAgentData?: { platform: string; brands: { brand: string; version: string }[] }
}

/** The browser, as reports and sign-in requests name it. */
export function getBrowserName(): string {
  const app = appInfo()
  if (app) {
    const shell = env.isTauri ? 'TAURI' : 'APP'
    return `=${env.OZVENA ? 'OZVENA' : 'LUDRANO'}=${shell}= ${app.build} ${app.device ?? ''}`.trimEnd()
  }
  const data = (navigator as BrandedNavigator).userAgentData
  if (!data) return navigator.userAgent
  // Browsers put a brand that is none among the others: "Not;A=Brand".
  const brands = data.brands.filter(({ brand }) => !/Not.*Brand/.test(brand))
  return `${data.platform}== ${brands.map(({ brand, version }) => ` ${brand}/${version} ===`).join('')}`
}
