/*
 * Starts the whole client. In a browser `start` runs at once; in the phone app the shell is loaded
 * first and is handed `start` to call. The order carries the design: the address, environment and
 * user are read first, then names, phrases, settings and modules are set up, then the edition's
 * parameters, and after them the page kit, the gate, sign-in and the core. Work that can wait,
 * such as version checks and preloading, is left to `afterLoad`.
 */
import builtInPhrases from 'virtual:phrases'
import { prepareSignIn } from '../accounts/offer'
import { startAccounts } from '../accounts/start'
import { Bus } from '../base/bus'
import { DOMAINS, setMagicDomain } from '../base/domains'
import { env } from '../base/env'
import { readIdentity } from '../base/identity'
import { bridge } from '../base/phone-app'
import { place } from '../base/place'
import { cleanAddress, isUnknownPath, startEnvironment } from '../base/read-env'
import { stored, tabStored } from '../base/storage'
import { keepSwitches } from '../base/test-audience'
import { takeTitleMap } from '../base/titles'
import { setCatalog } from '../core/catalog'
import { gamesTable } from '../core/games-table'
import { startSignIn } from '../core/me/sign-in'
import { answerSlots, startCore } from '../core/start/start'
import { isInPhoneApp } from '../editions/start'
import { setUid } from '../gate/session'
import { startHub } from '../gate/ws-gate'
import { startPhrases } from '../lang/start'
import { startTypingHelp } from '../lang/typing'
import { openLink } from '../runtime/actions/features'
import { startActions } from '../runtime/actions/start'
import { startAds } from '../runtime/ads'
import { startAnimation } from '../runtime/animation/animate'
import { followDays } from '../runtime/badges/days'
import { prepareEffects } from '../runtime/celebrations'
import { checkFastDomain, followSilence, raceMagicDomains, storedMirror } from '../runtime/connection/mirror-domains'
import { startGate } from '../runtime/connection/start'
import { followGuest } from '../runtime/guest-class'
import { startHistory } from '../runtime/history'
import { startInput } from '../runtime/input/start'
import { startKeyboard } from '../runtime/keyboard/start'
import { startResize } from '../runtime/kit/resize'
import { startAfterTransition } from '../runtime/kit/visibility'
import { startLanguagePicker } from '../runtime/language-picker'
import { startLayout } from '../runtime/layout/layout'
import { startMessages } from '../runtime/messages'
import { startLazyElements } from '../runtime/modules/lazy-elements'
import { importTry, loadModule, loadQuietly } from '../runtime/modules/loader'
import { followVersion } from '../runtime/modules/problem-bar'
import { serveWishes } from '../runtime/page-requests'
import { startPictures } from '../runtime/pictures/images'
import { startErrorLog } from '../runtime/reports/error-log'
import { startPerformanceLog } from '../runtime/reports/performance'
import { startReports } from '../runtime/reports/start'
import { startSettings } from '../runtime/settings'
import { swiper } from '../runtime/shell/swiper'
import { cssInject, keepFirstSheet } from '../runtime/styles'
import { startVersionCheck } from '../runtime/version-check'
import { setCoreParams } from './core-params'
import { edition, editionOn } from './edition'
import { installGlobals } from './globals'
import { startModules } from './modules'
import { startDomain } from './start-domain'

/** Each step uses only what the steps before it made, and none waits for the network. */
function start(): void {
  answerSlots()
  // On localhost the host says nothing about the edition, so the body's data-domain stands in for
  // it. Without one, editionOn falls back to the main role. The flags are split off because they
  // go on window and not into the parameters.
  const { flags = [], ...differences } = editionOn(
    location.hostname === 'localhost' ? document.body.dataset.domain : location.hostname,
  )
  // Has to come before installGlobals, which puts accessors to env over the same names on window.
  // After that, the values the page itself declared could no longer be read there.
  readPage(flags)
  startErrorLog()
  startReports()
  keepFirstSheet()
  installGlobals()
  startPhrases(builtInPhrases)
  startSettings()
  // Fills the table of names that the loadModule calls below rely on.
  startModules()
  // The lobby opens once the page has loaded: by then its code is here.
  void loadModule(env.ROUTING ? 'mods/router' : 'mods/manager')
  setCatalog(gamesTable)
  // Later spreads win: the host's settings replace those of the main edition, and the /register
  // path sets the start action over both. It follows startSettings because setCoreParams reads the
  // background setting and may change it.
  setCoreParams({ ...edition, ...differences, ...(location.pathname === '/register' && { startAction: 'register' }) })
  startKit()
  startGate()
  startHub()
  startSignIn()
  startAccounts()
  swiper().setParent(document.body)
  startCore()
  // The call further up only begins the loading; the router itself starts here, after startCore.
  // The `?.` covers a load that gave no module.
  if (env.ROUTING) void loadModule('mods/router').then(router => router?.startRouter())
  Bus.on('intent', link => void openLink(link, place()))
  // Once the load event has passed it does not come again, and a start through the phone shell can
  // be that late. In that case the work is done directly.
  if (document.readyState === 'complete') afterLoad()
  else addEventListener('load', afterLoad, { once: true })
}

/** The page answers: to its size, to clicks, keys and fingers, to the browser's history, to frames. */
function startKit(): void {
  followGuest()
  startResize()
  startAnimation()
  // Uses the query parameters that readPage has put into env.
  startLayout(env.GETparams)
  startKeyboard()
  startAfterTransition()
  startMessages()
  startHistory()
  startActions()
  // startInput runs first, as its result is what the typing help works with.
  startTypingHelp(startInput())
  startLanguagePicker()
  startPictures()
  startLazyElements()
  followVersion()
  followDays()
}

/** Where the page runs, for whom, and by which hosts it reaches the service. */
function readPage(flags: readonly string[]): void {
  // Set on window as if the page had declared them, so that startEnvironment finds them in
  // `declared` below.
  for (const flag of flags) Object.assign(window, { [flag]: true })
  const opened = new URL(location.href)
  // Judged by the address of this module, not by that of the page.
  const isDeployed = import.meta.url.includes('/halvex/')
  env.STRAYED = isDeployed && isUnknownPath(opened)
  const shown = cleanAddress(opened, isDeployed)
  // Replaces the shown address without adding a history entry and keeps the entry's state.
  // Undefined means that the address stays as it is.
  if (shown !== undefined) history.replaceState(history.state, '', shown)
  // Whatever else a dead link says, it leads to the rooms; but a letter's key still confirms.
  const url = env.STRAYED ? new URL(location.href) : opened
  // Read from the address as it was opened, since a strayed page takes its url from the cleaned
  // one. Otherwise `url` is `opened` itself and setting the key changes nothing.
  const key = opened.searchParams.get('confirmkey')
  if (key) url.searchParams.set('confirmkey', key)
  const declared = window as unknown as Readonly<Record<string, unknown>>
  // Taken now because installGlobals later puts a mapTitle of our own on window.
  takeTitleMap(declared.mapTitle)
  startEnvironment({
    url,
    inFrame: window !== window.top,
    standalone: matchMedia('(display-mode: standalone)').matches,
    tauri: '__TAURI_INTERNALS__' in window,
    popover: 'popover' in HTMLElement.prototype,
    popoverSelector: CSS.supports('selector(:popover-open)'),
    scripts: Array.from(document.head.querySelectorAll('script'), script => script.src),
    declared,
  })
  // Needs env.GETparams, which startEnvironment has just filled.
  keepSwitches(env.GETparams, ['testaudience', 'newlayout', 'handplaces', 'sidepanel'])

  const mirror = storedMirror()
  // The edition has been chosen by now, so a mirror written here does not alter that choice.
  if (mirror) document.body.dataset.domain = mirror
  startDomain()
  const writeCookie = (cookie: string) => {
    // biome-ignore lint/suspicious/noDocumentCookie: the service reads this one, and every browser can write it so
    document.cookie = cookie
  }
  // Both storages, the query and the cookies are passed in, along with the means to write a
  // cookie, so the choice between them is made in one place.
  const uid = readIdentity({ stored, tab: tabStored, query: env.GETparams, cookies: document.cookie, writeCookie })
  setUid(uid, 'start')
  startMagicDomain()

  const root = document.documentElement
  root.classList.add('ontouchstart' in window ? 'touch' : 'no-touch')
  const theme = env.GETparams.get('screentheme') ?? stored.get('screentheme')
  // The query goes before the stored theme. An empty text, as in `?screentheme=`, counts as no
  // choice because of the `||`, and leads to dark under Tauri and to auto elsewhere.
  document.body.dataset.theme = theme || (env.isTauri ? 'dark' : 'auto')
}

function startMagicDomain(): void {
  const own = DOMAINS.magic.find(domain => location.hostname.endsWith(domain))
  // A page on one of the magic domains keeps to it; any other takes the first of the list, which
  // must therefore not be empty.
  setMagicDomain(own ?? DOMAINS.magic[0]!)
  // The race gets the setter itself, so its result can still replace the domain chosen above.
  if (bridge()) void raceMagicDomains(setMagicDomain)
}

function afterLoad(): void {
  startPerformanceLog()
  startVersionCheck()
  void checkFastDomain()
  followSilence()
  // What a window over a game needs is here before it is wanted: a newer build may have replaced it by then.
  for (const sheet of ['spinner', 'bigwindow', 'userinfo', 'customize']) void cssInject(sheet)
  // This is only preloading, so a failure is dropped without a word.
  for (const name of ['mods/userinfo', 'mods/customize'] as const) void loadQuietly(name).catch(() => {})
  void prepareEffects()
  prepareSignIn()
  serveWishes()
  startAds()
}

if (isInPhoneApp())
  void importTry(() => import('../editions/phone/shell'), 'phone shell').then(shell => shell.startInApp(start))
else start()
