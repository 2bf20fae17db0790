/*
 * Wires the client to the phone it runs on: plugins become a bridge object, and native events
 * become page events, links and shares to open. The bridge is built and installed first, then the
 * client starts, and only after the page has loaded do push messages and bundle updates begin.
 * Missing plugins are tolerated through optional calls, and many plugin failures end in the log.
 * Links and shares can arrive before the client can show anything, so they wait for the lobby
 * before a module opens them.
 */
import { signInChain } from '../../accounts/live'
import { webAddress } from '../../base/deployment'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { waitFor } from '../../base/latches'
import { log } from '../../base/log'
import { hasHostedSignIn } from '../../base/params'
import { appInfo, installBridge, type PhoneBridge } from '../../base/phone-app'
import { siteLink } from '../../base/site-link'
import { fillSlot, slot } from '../../base/slots'
import { recordOf } from '../../gate/read'
import { askConfirm } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { _bigSpinner } from '../../runtime/waiting'
import type { Provider } from '../hosted/return'
import { readDeepLink } from '../links/read'
import { describeApp, followUpdates } from './app'
import { nativeExtras } from './extras'
import { onDeviceReady } from './life'
import { nativeAuth } from './native-auth'
import { nativeHttp, platform, plugin, pluginNames } from './plugins'
import { startPush } from './push-live'
import { followFontScale, followKeyboard } from './screen'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** The phone's own sign-in with a provider, where the app has it. */
    nativeAuth?(provider: Provider): Promise<void>
  }
}

/**
 * Used as a catch handler, it settles the promise without a value, which startInApp and makeBridge
 * test for.
 */
const logFailure = (failure: unknown) => log(`app: ${messageOf(failure)}`)

/** Starts the client inside the phone app: the bridge stands before the first step asks for it. */
export async function startInApp(startClient: () => void): Promise<void> {
  const phone = await makeBridge()
  installBridge(phone)
  openWindowsInApp()
  startClient()
  followFontScale()
  followKeyboard()
  fillSlot('nativeContextMenu', () => void offerBugReport())
  Object.assign(window, { nativeAuth, nativeAuthWithGoogle: () => nativeAuth('google'), Haptics: plugin('Haptics') })
  plugin('CapacitorShake')?.addListener('shake', () => log('app: shaken'))
  followLinks()
  // The load event fires once, so waiting for it after the page is complete would never end.
  if (document.readyState !== 'complete') await new Promise(loaded => addEventListener('load', loaded, { once: true }))
  onDeviceReady(phone)
  tellLifeOfApp()
  // When the description fails, neither push nor updates start; the client itself keeps running.
  const info = await describeApp(phone).catch(logFailure)
  if (!info) return
  startPush(phone, info).catch(logFailure)
  followUpdates(info, getText)
}

async function makeBridge(): Promise<PhoneBridge> {
  const [app, device, share] = [plugin('App'), plugin('Device'), plugin('Share')]
  // Both calls settle together: if either fails, facts and id are both undefined and the uuid
  // becomes ''.
  const [facts, id] = (await Promise.all([device?.getInfo(), device?.getId()]).catch(logFailure)) ?? []
  // Optional members are spread in only where their plugin exists, so a caller can tell from a
  // missing member that the phone lacks the ability.
  return {
    platform: platform(),
    device: { ...facts, platform: platform(), uuid: id?.identifier ?? '' },
    appId: async () => (await app?.getInfo())?.id ?? '',
    hasKeyboard: plugin('Keyboard') !== undefined,
    getText,
    hideSplash: () => void plugin('SplashScreen')?.hide().catch(logFailure),
    exitApp: () => void app?.exitApp(),
    plugins: pluginNames(),
    ...nativeExtras(logFailure),
    ...(share && {
      share: ({ message, url, chooserTitle }) =>
        void share.share({ text: message, url, dialogTitle: chooserTitle }).catch(logFailure),
    }),
    ...(plugin('SocialLogin') && { nativeAuth, signInWithGoogle: () => void nativeAuth('google') }),
  }
}

/** A new window of a page in an app is the app's own browser; what other programs open goes to the phone. */
function openWindowsInApp(): void {
  const browser = plugin('Browser')
  if (!browser) return
  window.open = address => {
    // Relative addresses resolve against the current page. What cannot be parsed gives null and
    // opens nothing, as does a javascript: address.
    const url = URL.parse(String(address), location.href)
    if (url && /^https?:$/.test(url.protocol)) browser.open({ url: siteLink(url.href) }).catch(logFailure)
    else if (url && url.protocol !== 'javascript:') location.assign(url)
    // Callers get no window handle, as with a blocked popup.
    return null
  }
}

async function getText(url: string): Promise<string> {
  const http = nativeHttp()
  const { status, data } = http
    ? await http.get({ url, responseType: 'text' })
    : await fetch(url).then(async answer => ({ status: answer.status, data: await answer.text() }))
  // The native side reads JSON by itself, whatever was asked for.
  const text = typeof data === 'string' ? data : JSON.stringify(data)
  log(`app: GET gave ${status}, ${text.length} characters`)
  // fetch resolves on error statuses too, so a 404 must be turned into a rejection here, or its
  // error page would pass for the text.
  if (status >= 400) throw new Error(`HTTP ${status}`)
  return text
}

function tellLifeOfApp(): void {
  const tell = (type: string) => document.dispatchEvent(new Event(type))
  plugin('App')?.addListener('appStateChange', ({ isActive }) => tell(isActive ? 'resume' : 'pause'))
  plugin('App')?.addListener('backButton', () => tell('backbutton'))
}

function followLinks(): void {
  plugin('App')?.addListener('appUrlOpen', async ({ url }) => {
    // Query and hash are cut off before logging, since a link can carry a confirmkey.
    log(`app: opened with ${url.split(/[?#]/)[0]}`)
    const link = readDeepLink(url, webAddress(env.DOMAIN || location.hostname))
    if (!link) return
    await (await opener())?.intent(link)
    const confirmkey = URL.parse(link)?.searchParams.get('confirmkey')
    if (confirmkey && !hasHostedSignIn()) await signInChain.confirm(confirmkey)
  })
  let shares = 0
  const takeShare = async (event?: Event) => {
    // Without the plugin the whole chain gives undefined and nothing is taken. Only a rejected
    // check falls back to the event's own detail.
    const share = await plugin('SendIntent')
      ?.checkSendIntentReceived()
      .catch(() => shareOf(event))
    if (!share) return
    log(`app: share ${++shares}`)
    await (await opener())?.intentReceived(share)
  }
  // Asks once for a share that may have started the app; the listener covers those that come while
  // it runs.
  void takeShare()
  addEventListener('sendIntentReceived', takeShare)
}

function shareOf(event: Event | undefined): object | undefined {
  const { text, title = '', type = 'text/plain' } = recordOf((event as CustomEvent | undefined)?.detail)
  return text ? { title, type, url: text } : undefined
}

/** A link that has started the app waits until there are places to go to. */
async function opener() {
  _bigSpinner()
  await waitFor('lobby')
  return loadModule('mods/intent')
}

async function offerBugReport(): Promise<void> {
  if (!(await askConfirm(`🐞 {Bugreport}? (build ${appInfo()?.build ?? '?'})`))) return
  // The report takes a picture of the screen, on which the question must not be fading.
  for (const fade of document.getElementById('confirmwindow')?.getAnimations({ subtree: true }) ?? []) fade.finish()
  // A frame callback runs before its frame is painted, so the second one proves that a frame
  // without the question has been drawn.
  await new Promise(painted => requestAnimationFrame(() => requestAnimationFrame(painted)))
  slot('callBugReport')?.()
}
