/*
 * Connects the phone app with the web bundles it runs. describeApp works out the native and web
 * builds and publishes them as the app's info, which followUpdates then needs to set up Updates.
 * That object does the checking and calls back here to show its state or to offer a bundle, and
 * offerSwitch makes the change once the user agrees. Test builds also get a strip that shows the
 * state and checks when clicked.
 */
import { Bus } from '../../base/bus'
import { systemClock } from '../../base/clock'
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { waitFor } from '../../base/latches'
import { historyStr, log } from '../../base/log'
import { asWritten } from '../../base/markup'
import { type AppInfo, type PhoneBridge, setAppInfo } from '../../base/phone-app'
import { tabStored } from '../../base/storage'
import { construct } from '../../runtime/kit/elements'
import { askConfirm, toast } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { type Bundle, plugin, type Updater } from './plugins'
import { CHECK_EVERY, Updates, webBuildOf } from './updates'

/** Finds out which app and which web build run, and clears away copies of the running bundle. */
export async function describeApp({ device }: PhoneBridge): Promise<AppInfo | undefined> {
  const updater = plugin('CapacitorUpdater')
  // Without this word the updater goes back to the bundle before.
  await updater?.notifyAppReady()
  // Without the App plugin there is no info, and the function ends before anything is published.
  const [given, current, listed] = await Promise.all([plugin('App')?.getInfo(), updater?.current(), updater?.list()])
  if (!given) return undefined
  const running = current?.bundle
  // A build that is not a number counts as 0.
  const native = Number(given.build) || 0
  const build = webBuildOf(running?.version, native)
  log(`app: web build ${build}, native ${native}`)
  for (const { id, version } of listed?.bundles ?? []) {
    // Only copies with the running version but another id go. When the running bundle is unknown,
    // no version matches and nothing is deleted; a failed deletion is ignored, since it must not
    // hold up the start.
    if (version === running?.version && id !== running.id) void updater?.delete({ id }).catch(() => {})
  }
  const debug = given.id.endsWith('.test')
  const info = {
    ...given,
    debug,
    native,
    build: String(build),
    string: `v${given.version}, build ${build}${debug ? ' TEST' : ''}`,
    device: `[${device.platform}] ${device.manufacturer} ${device.model}`,
  }
  setAppInfo(info)
  Object.assign(window, { appInfo: info })
  if (debug) env.DEBUG = true
  return info
}

/** Looks for newer bundles: now, whenever the app comes to the front, and in test builds all the time. */
export function followUpdates(info: AppInfo, getText: (address: string) => Promise<string>): void {
  const updater = plugin('CapacitorUpdater')
  // Made before the updater is looked at, so a test build shows its version even without one.
  const strip = info.debug ? makeStrip(info) : undefined
  if (!updater) return
  const showState = (text: string) => strip?.replaceChildren(`${info.string} ${text}`)
  const updates = new Updates({
    clock: systemClock,
    updater,
    build: Number(info.build),
    channel: info.debug ? 'debug' : 'release',
    folder: `${env.IMGPATH}/halvex/`,
    key: deployment.bundleKey,
    getText,
    showState,
    offer: (bundle, running) => offerSwitch(updater, bundle, running, showState),
  })
  const again = () => void updates.checkAppUpdateInterval().catch(failure => log(`update: ${messageOf(failure)}`))
  updater.addListener('download', ({ percent }) => percent < 100 && showState(`${percent}%`))
  // The event also comes when the app goes to the back, which starts no check.
  plugin('App')?.addListener('appStateChange', ({ isActive }) => isActive && again())
  if (info.debug) systemClock.every(CHECK_EVERY, again)
  strip?.addEventListener('click', async () => {
    strip.animate({ scale: [1, 1.1, 1] }, 200)
    if ((await updates.checkAppUpdate()) === 'noupdates') toast('Up to date')
  })
  void updates.checkAppUpdate()
}

/** Only testers see the strip and its questions, which are therefore not translated. */
function makeStrip(info: AppInfo): HTMLElement {
  const strip = construct('button#versionstatus[type=button]')
  strip.textContent = info.string ?? ''
  Object.assign(window, { versionBlock: strip })
  void cssInject('phoneapp')
  // With routing the strip goes straight into the page; otherwise it is handed over by an event,
  // held back until the lobby is there to take it.
  if (env.ROUTING) document.body.append(strip)
  else void waitFor('lobby').then(() => Bus.fire('versionblock', strip))
  return strip
}

async function offerSwitch(updater: Updater, { id, version }: Bundle, running: string, show: (text: string) => void) {
  // Declining changes nothing. An empty running version is shown as a question mark.
  if (!(await askConfirm(asWritten(`New version ${version} (now ${running || '?'}). Update?`)))) return
  const splash = plugin('SplashScreen')
  try {
    await splash?.show()
    // Stored before the switch, because set reloads the page into the new bundle and what the
    // script holds in memory is lost.
    tabStored.set('previousHistory', historyStr())
    await updater.set({ id })
  } catch (failure) {
    log(`update: switch failed: ${messageOf(failure)}`)
    toast(asWritten(`🔴 Update to ${version} failed`))
    show('Failed')
    // After a failure the old bundle goes on running, and the splash screen would otherwise keep
    // covering it.
    await splash?.hide()
  }
}
