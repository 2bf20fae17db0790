/*
 * Holds two tables that installGlobals turns into properties of window. NAMES gives objects and
 * functions as they are, while the functions in VALUES become getters and run whenever the name is
 * read. Many entries are thin wrappers, which clean texts given as markup, drop surplus arguments
 * or ask a slot that may not be answered yet. Windows made for the page go through `fromOutside`,
 * so that content set later takes the same way as the content they began with.
 */
import { Bus } from '../base/bus'
import { sleep } from '../base/clock'
import { alterMirrorDomain, DOMAINS, faceUrl, setMagicDomain } from '../base/domains'
import { env } from '../base/env'
import { fastUUID, generateUUID, isUUID, readCookie } from '../base/identity'
import { eventStatus, waitFor } from '../base/latches'
import { checkUniq } from '../base/link-code'
import { error, historyStr, log, logWarn, petitionUrls, redactSecrets } from '../base/log'
import type { Markup } from '../base/markup'
import { coreParams } from '../base/params'
import { _routes, addModule, modules, route } from '../base/registry'
import { slot } from '../base/slots'
import { type StoredKeys, stored } from '../base/storage'
import { isTestAudience } from '../base/test-audience'
import {
  atnt,
  capitalize,
  cutBytes,
  emoSuits,
  fixedEncodeURIComponent,
  getOkEmoji,
  htmlsuits,
  parsePhase,
} from '../base/text'
import { checkMS } from '../base/time'
import { mapTitle } from '../base/titles'
import { gamesCatalog } from '../core/catalog'
import { API, apiWaitingRequests } from '../core/commands/api'
import { kobrCore } from '../core/core'
import { checkAuth, dropWaitAuth, ensureSession, forceWaitAuth, mayReview, signout } from '../core/me/sign-in'
import { checkOverlap } from '../core/overlap'
import { _testintent, _testshare } from '../core/start/runner'
import { User } from '../core/users/user'
import { supabaseReady } from '../gate/hosted'
import { isAdmin, isAnon, isGuest, isMe, myProfileId, session, setUid } from '../gate/session'
import { gateReady, wsGate } from '../gate/ws-gate'
import { cleanMarkup, serviceContent } from '../lang/clean'
import { languageEmo } from '../lang/languages'
import { localize, needTransliterate } from '../lang/phrases'
import { kobrLang } from '../lang/start'
import { parseBrief } from '../lobby/tables/brief'
import { autoSpinEnd } from '../runtime/actions/auto-spinner'
import { execute } from '../runtime/actions/execute'
import { tourEditor } from '../runtime/actions/features'
import { gameOnTop, showInfo, showSettings } from '../runtime/actions/info'
import { isOwnUrl } from '../runtime/actions/links'
import { allAds } from '../runtime/ads'
import { animate, useCardFacade } from '../runtime/animation/animate'
import { currency, numberWithCommas, prettyCrells, showBalance } from '../runtime/badges/amounts'
import { setGlobalData, updateOrigin } from '../runtime/badges/bindings'
import { rankColors, seatColor } from '../runtime/badges/colors'
import { days } from '../runtime/badges/days'
import { fillPlayerHTML } from '../runtime/badges/player'
import { makeCool, prepareEffects } from '../runtime/celebrations'
import { getBrowserName, inappBrowser, localBrowser, makeClientUrl, openExternalLink } from '../runtime/client-pages'
import { refreshGateProgress } from '../runtime/connection/start'
import { goBack, goLocation, replaceLocation, setHash, setMyLocation } from '../runtime/history'
import { visibilityObserver } from '../runtime/in-view'
import { keyboardBaseHeight, setKeyboardOverlay } from '../runtime/keyboard/start'
import { autoHideEmpty, hasVisibleContent } from '../runtime/kit/auto-hide'
import { type DropDownOptions, dropDownMenu } from '../runtime/kit/dropdown'
import * as kit from '../runtime/kit/elements'
import { collectParams } from '../runtime/kit/fields'
import { pad00, timerHHMM, timerHHMMSS } from '../runtime/kit/times'
import { setStyleTranslate, setTransformMatrix } from '../runtime/kit/transform'
import { checkTransformed } from '../runtime/kit/transformed'
import * as windows from '../runtime/kit/windows'
import { layoutPass, layoutStats } from '../runtime/layout/layout'
import { handPlaces, newLayout } from '../runtime/layout/switches'
import { preloadTable } from '../runtime/modules/game-modules'
import { importTry, loadModule } from '../runtime/modules/loader'
import { getHiresIcon, robotIconUrl, svgIcon } from '../runtime/pictures/addresses'
import { fillMagicIMG } from '../runtime/pictures/images'
import { find, findAll, invisibleBody } from '../runtime/queries'
import { showBugButton } from '../runtime/reports/bug-icon'
import { perfomanceLog } from '../runtime/reports/performance'
import { bugReport, callBugReport, unhandledRejections } from '../runtime/reports/start'
import { kobrSettings, noSounds, sideMode, toggleSideMode } from '../runtime/settings'
import { swiper } from '../runtime/shell/swiper'
import { shopping } from '../runtime/shopping'
import { playSound, preloadSound } from '../runtime/sounds'
import { cssInject, cssIsLoaded, cssMustWait } from '../runtime/styles'
import { _bigSpinner, dropSpinners, dropWaitingSpinners } from '../runtime/waiting'
import { wakeLock } from '../runtime/wake-lock'
import { setCoreParams } from './core-params'
import { startDomain } from './start-domain'

/*
 * Whoever calls from outside our modules has only texts: markup among them passes the cleaner here.
 */

const outside = (content: unknown): string | Markup =>
  typeof content === 'string' || typeof content === 'number' ? serviceContent(String(content)) : ''

/** A window of the page around us, which has only texts to fill it with. */
function fromOutside(window: windows.BigWindow): windows.BigWindow {
  // Keeps the two original functions before they are replaced. Without that, the new `body` would
  // call itself without end.
  const { body, setWinBody } = window
  window.body = content => body(outside(content))
  window.setWinBody = given => {
    // The entries but `picture` are taken as content. From { title: 'News', picture: 'a.png' } the
    // title goes through `outside`, and the picture is kept by the first spread below. An entry
    // that is neither a text nor a number becomes an empty text.
    const texts = Object.entries(given).filter(([name]) => name !== 'picture')
    setWinBody({ ...given, ...Object.fromEntries(texts.map(([name, text]) => [name, outside(text)])) })
  }
  // The same window as was given, changed in place, so that its elements and other methods stay
  // usable.
  return window
}

/** Page-wide names for objects and functions. */
export const NAMES = {
  Bus,
  User,
  DOMAINS,
  allAds,
  animate,
  gamesCatalog,
  gateHub: wsGate,
  kobrCore,
  kobrLang,
  ozuLang: kobrLang,
  kobrSettings,
  kobrSubscribe: wsGate,
  layoutPass,
  layoutStats,
  modules,
  petitionUrls,
  session,
  supabaseReady,
  unhandledRejections,
  wakeLock,
  wsGate,
  WEBSOCKET: true,
  __APP_BOOTED__: true,

  dispatch: Bus.dispatch.bind(Bus),
  undispatch: Bus.undispatch.bind(Bus),
  fire: Bus.fireNamed.bind(Bus),
  delay: Bus.delay.bind(Bus),
  undelay: Bus.undelay.bind(Bus),
  isdelayed: Bus.isdelayed.bind(Bus),

  log,
  logWarn,
  error,
  redactSecrets,
  bugReport,
  callBugReport,
  showBugButton,

  // Texts, numbers and times
  allLanguages: kobrLang.allLanguages,
  languageEmo,
  // Passes on the text alone: in `texts.map(localize)` the index and the array would otherwise
  // arrive as further arguments.
  localize: (text: string) => localize(text),
  needTransliterate,
  // Called on kobrLang, so that the method keeps its `this` when the page uses the bare name.
  waitLanguage: () => kobrLang.waitLanguage(),
  atnt,
  emoSuits,
  htmlsuits,
  capitalize,
  checkMS,
  checkUniq,
  currency,
  cutBytes,
  fastUUID,
  fixedEncodeURIComponent,
  generateUUID,
  getOkEmoji,
  isUUID,
  mapTitle,
  numberWithCommas,
  pad00,
  parseBrief,
  parsePhase,
  prettyCrells,
  readCookie,
  timerHHMM,
  timerHHMMSS,

  // Elements and what they show
  $: (selector: string) => find(selector),
  // Takes no element to search in, as the find functions would in second place. The element
  // methods of the same names serve for that.
  $$: (selector: string) => findAll(selector),
  autofit: kit.autofit,
  autoHideEmpty,
  checkOverlap,
  construct: kit.construct,
  createblock: kit.createblock,
  createtree: kit.createtree,
  // Our own function returns an object that carries the markup in `html`; the page gets just that
  // text.
  fillMagicIMG: (...given: Parameters<typeof fillMagicIMG>) => fillMagicIMG(...given).html,
  fillPlayerHTML: (...given: Parameters<typeof fillPlayerHTML>) => fillPlayerHTML(...given).html,
  // The search begins with the element itself, so a window given here is its own answer. Outside a
  // window the result is null.
  getBigWindow: (element: Element) => element.closest('.bigwindow'),
  getHiresIcon,
  hasVisibleContent,
  // Only the markup passes the cleaner. The parts are click handlers and nodes, not texts, and go
  // on unchanged.
  html: (markup: string, ...parts: (kit.ClickHandler | Node | null | undefined)[]) =>
    kit.html(cleanMarkup(markup), ...parts),
  invisibleBody,
  isChildOf: kit.isChildOf,
  rankColors,
  robotIconUrl,
  seatColor,
  setGlobalData,
  setStyleTranslate,
  setTransformMatrix,
  setTranslatePosition: setStyleTranslate,
  showBalance,
  svgIcon,
  updateOrigin,

  // Windows and notices
  askConfirm: (question?: string) => windows.askConfirm(outside(question)),
  // A bare text is the whole message. In the object form only `text` is replaced, and the picture
  // and whatever else is there are kept.
  bigInfo: (given: string | { text: string; picture?: string }) =>
    windows.bigInfo(typeof given === 'string' ? outside(given) : { ...given, text: outside(given.text) }),
  closeBigWindows: windows.closeBigWindows,
  closeTopBigwindow: windows.closeTopBigwindow,
  // The items are a text of markup, hence the cleaner; the event and the options go on as given.
  dropDownMenu: (items: string, event?: MouseEvent, options?: DropDownOptions) =>
    dropDownMenu(cleanMarkup(items), event, options),
  getTopBigWindow: windows.getTopBigWindow,
  hideWindowsByOrigin: windows.hideWindowsByOrigin,
  // Takes either one text or an object of settings with the markup beside it. A missing title or
  // html becomes an empty text, since `outside` turns undefined into one. The window can therefore
  // be made with { title: 'News' } alone and filled later through `body`, which `fromOutside` has
  // wrapped by then.
  makeBigWindow: (first: string | Record<string, unknown>, markup?: string) =>
    fromOutside(
      typeof first === 'string'
        ? windows.makeBigWindow(outside(first))
        : windows.makeBigWindow({ ...first, html: outside(first.html), title: outside(first.title) }, outside(markup)),
    ),
  // The buttons are markup of their own and may be left out; the empty default keeps undefined
  // from the cleaner.
  speak: (picture: string, text: string, buttons = '') => windows.speak(picture, outside(text), cleanMarkup(buttons)),
  // The second argument may be an object of options or just a duration, and is passed on either
  // way.
  toast: (text: string, options?: windows.ToastOptions | windows.ToastDuration) =>
    windows.toast(outside(text), options),

  // Places and pages
  execute,
  gameOnTop,
  getBrowserName,
  goBack,
  goLocation,
  inappBrowser,
  isOwnUrl,
  localBrowser,
  makeClientUrl,
  // Until something has answered the slot, the call does nothing and gives undefined instead of
  // throwing. The other entries that go through `slot` behave the same way.
  navigate: (address?: string) => slot('navigate')?.(address),
  openExternalLink,
  replaceLocation,
  // Made a text first, so that 9 and '9' ask for the same room.
  roomTitleOf: (number: string | number) => slot('roomTitleOf')?.(String(number)),
  setHash,
  setMyLocation,
  showInfo,
  showSettings,

  // The user and the service
  API,
  checkAuth,
  dropWaitAuth,
  ensureSession,
  forceWaitAuth,
  gateReady,
  isAdmin,
  isAnon,
  isGuest,
  isMe,
  mayReview,
  myProfileId,
  refreshGateProgress,
  setUIN: setUid,
  shopping,
  signout,
  // The slot is looked up at the moment of the call, so an answer given after the names were
  // installed is still found.
  pushEther: (line: { text: string }) => slot('pushEther')?.(line),
  etherStatus: (text: string) => slot('etherStatus')?.(text),
  // The name of the editor's module is asked for at each call, not fixed when the table is built.
  importTouredit: () => loadModule(tourEditor()),
  // The same name without its folder: 'mods/abc' would give 'abc'.
  toureditModule: () => tourEditor().replace('mods/', ''),

  // The page's own workings
  _bigSpinner,
  _testintent,
  _testshare,
  _routes,
  addModule,
  alterMirrorDomain,
  autoSpinEnd,
  checkTransformed,
  collectParams,
  cssInject,
  cssIsLoaded,
  cssMustWait,
  dropSpinners,
  dropWaitingSpinners,
  eventStatus,
  faceUrl,
  handPlaces,
  importTry,
  isTestAudience,
  keyboardBaseHeight,
  makeCool,
  newLayout,
  playSound,
  preloadSound,
  preloadTable,
  prepareEffects,
  route,
  setCoreParams,
  setDomain: startDomain,
  setKeyboardOverlay,
  setMagicDomain,
  sideMode,
  // Takes the time alone, so further arguments from a caller do not reach the clock.
  sleep: (ms: number) => sleep(ms),
  // The fallback replaces null and undefined only; a stored false, 0 or empty text is returned as
  // it is.
  storedJSON: (key: keyof StoredKeys & string, fallback?: unknown) => stored.json(key) ?? fallback,
  toggleSideMode,
  useCardFacade,
  waitFor,
}

/** Page-wide names for values that change. */
export const VALUES = {
  API_WAITING_REQUESTS: apiWaitingRequests,
  // Read from env at each access. A plain copy in NAMES would stay at the value it had when this
  // module was first run.
  HALVEXNEEDUPDATE: () => env.HALVEXNEEDUPDATE,
  HALVEXSTABLEVERSION: () => env.HALVEXSTABLEVERSION,
  NOSOUNDS: noSounds,
  NOLOCALSTORAGE: () => kobrSettings.readFailure,
  // The page knows the client's version by this name, while env calls it HALVEXVERSION.
  JSBUILD: () => env.HALVEXVERSION,
  // Gives what the slot's function returns, not the function itself, and undefined while the slot
  // is unanswered.
  kobrRoom: () => slot('kobrRoom')?.(),
  // Without an answer to the slot, the `?.` ends the whole chain, `.team` included, and the result
  // is undefined. Once it is answered, it has to return an object.
  defaultClub: () => slot('kobrRoom')?.().team,
  Swiper: swiper,
  // A page can stay open past midnight, so the day is read from `days` each time.
  TODAY: () => days.TODAY,
  YESTERDAY: () => days.YESTERDAY,
  coreParams,
  historyStr,
  language: () => kobrLang.language,
  // Follows `last` on the shared layoutStats object, so a newer entry there is seen without a new
  // lookup by the page.
  layoutSettleInfo: () => layoutStats.last,
  myLanguages: () => kobrLang.myLanguages,
  pendingHeaderTitle: () => env.pendingHeaderTitle,
  perfomanceLog,
  visibilityObserver,
} satisfies Record<string, () => unknown>
