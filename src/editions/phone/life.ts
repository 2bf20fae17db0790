import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import type { PhoneBridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { core } from '../../core/state'
import { showSettings } from '../../runtime/actions/info'
import { goBack, goLocation } from '../../runtime/history'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** Names of the plugins that the app carries. */
    plugins?: readonly string[]
    /** Keeps the web view from darkening pages by itself. */
    keepOwnColours?(): void
    hideSplash?(): void
    exitApp?(): void
    onDeepLink?(listener: (link: string) => void): void
    banner?: BannerAds
  }
}

/** The app's banner advertising; the app knows its own unit. */
export interface BannerAds {
  start(): Promise<void>
  create(): Promise<{ show(): void; hide(): void; onImpression(listener: () => void): void }>
}

/** When the phone app was paused, ms; 0 while it runs. */
let pauseTime = 0

/** The phone app around the page is ready, and tells of itself through events of the document from now on. */
export function onDeviceReady(phone: PhoneBridge): void {
  log(`Window plugins: ${phone.plugins?.join(' ')}`)
  log('Disable force dark mode')
  phone.keepOwnColours?.()
  document.documentElement.classList.add('phoneapp')
  document.addEventListener('backbutton', () => {
    log('back button pressed')
    if (!goBack()) phone.exitApp?.()
  })
  document.addEventListener('menubutton', () => {
    log('menu button pressed')
    void showSettings()
  })
  phone.hideSplash?.()
  phone.onDeepLink?.(openDeepLink)
  document.addEventListener('pause', onPause)
  document.addEventListener('resume', onResume)
  if (phone.banner) startBanner(phone.banner).catch(failure => log(`admob: ${messageOf(failure)}`))
  slot('firstAuth')?.()
}

function openDeepLink(link: string): void {
  log(`Deep link with ${link}`)
  core.itemCode = link.slice(link.indexOf('?') + 1)
  goLocation(core.itemCode)
}

function onPause(): void {
  log('=== PAUSED ===')
  pauseTime = Date.now()
}

function onResume(): void {
  const slept = pauseTime ? ` Sleep time is ${Math.round((Date.now() - pauseTime) / 1000)}s` : ''
  log(`=== RESUMED ===${slept}`)
  pauseTime = 0
}

async function startBanner(ads: BannerAds): Promise<void> {
  log('Starting admob...')
  await ads.start()
  log('Admob creating banner...')
  const banner = await ads.create()
  log('Banner created')
  banner.onImpression(() => {
    log('admob impression')
    banner.hide()
  })
  banner.show()
}
