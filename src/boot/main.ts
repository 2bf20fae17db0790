import builtInPhrases from 'virtual:phrases'
import { bridge } from '../base/bridge'
import { systemClock } from '../base/clock'
import { DOMAINS, setMagicDomain } from '../base/domains'
import { env } from '../base/env'
import { cleanAddress, startEnvironment } from '../base/environment'
import { readIdentity } from '../base/identity'
import { stored, tabStored } from '../base/storage'
import { startSignIn } from '../core/sign-in'
import { startHub } from '../gate/hub'
import { startPhrases } from '../lang/start'
import { startGate } from '../runtime/gate-start'
import { startLazyElements } from '../runtime/lazy-elements'
import { checkFastDomain, raceMagicDomains, storedMirror } from '../runtime/mirrors'
import { startPerformanceLog } from '../runtime/performance'
import { startSettings } from '../runtime/settings'
import { swiper } from '../runtime/shell/swiper'
import { startVersionCheck } from '../runtime/version-check'
import { setCoreParams } from './core-params'
import { edition } from './edition'
import { startModules } from './modules'
import { startDomain } from './start-domain'

/** Each step uses only what the steps before it made, and none waits for the network. */
function start(): void {
  readPage()
  startPhrases(builtInPhrases)
  startSettings()
  startModules()
  setCoreParams({ ...edition, ...(location.pathname === '/register' && { startAction: 'register' }) })
  startHub()
  startGate()
  startSignIn()
  startLazyElements()
  swiper().setParent(document.body)
  addEventListener('load', afterLoad, { once: true })
  if (document.readyState === 'complete') afterLoad()
}

/** Where the page runs, for whom, and by which hosts it reaches the service. */
function readPage(): void {
  const url = new URL(location.href)
  startEnvironment({
    url,
    inFrame: window !== window.top,
    standalone: matchMedia('(display-mode: standalone)').matches,
    tauri: '__TAURI_INTERNALS__' in window,
    popover: 'popover' in HTMLElement.prototype,
    popoverSelector: CSS.supports('selector(:popover-open)'),
    scripts: Array.from(document.head.querySelectorAll('script'), script => script.src),
  })
  const shown = cleanAddress(url, import.meta.url.includes('/halvex/'))
  if (shown !== undefined) history.replaceState(history.state, '', shown)

  const mirror = storedMirror()
  if (mirror) document.body.dataset.domain = mirror
  startDomain()
  const writeCookie = (cookie: string) => {
    // biome-ignore lint/suspicious/noDocumentCookie: the service reads this one, and every browser can write it so
    document.cookie = cookie
  }
  readIdentity({ stored, tab: tabStored, query: env.GETparams, cookies: document.cookie, writeCookie })
  startMagicDomain()

  const root = document.documentElement
  root.classList.add('ontouchstart' in window ? 'touch' : 'no-touch')
  const theme = env.GETparams.get('screentheme') ?? stored.get('screentheme')
  document.body.dataset.theme = theme || (env.isTauri ? 'dark' : 'auto')
}

function startMagicDomain(): void {
  const own = DOMAINS.magic.find(domain => location.hostname.endsWith(domain))
  setMagicDomain(own ?? DOMAINS.magic[0]!)
  if (bridge()) void raceMagicDomains(setMagicDomain)
}

let isLoaded = false

function afterLoad(): void {
  if (isLoaded) return
  isLoaded = true
  startPerformanceLog()
  startVersionCheck(systemClock)
  void checkFastDomain()
}

start()
