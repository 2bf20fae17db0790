import { isTestAudience } from '../base/audience'
import { Bus } from '../base/bus'
import { alterMirrorDomain, DOMAINS, faceUrl } from '../base/domains'
import { type Env, env } from '../base/env'
import { generateUUID, isUUID, readCookie, setUIN } from '../base/identity'
import { eventStatus, waitFor } from '../base/latches'
import { checkUniq } from '../base/link-code'
import { error, historyStr, log, logWarn, petitionUrls, redactSecrets } from '../base/log'
import type { Markup } from '../base/markup'
import { slot } from '../base/slots'
import { atnt, capitalize, cutBytes, emoSuits, fixedEncodeURIComponent, htmlsuits } from '../base/text'
import { checkMS } from '../base/time'
import { API, apiWaitingRequests } from '../core/api'
import { gamesCatalog } from '../core/catalog'
import { kobrCore } from '../core/core'
import { checkOverlap } from '../core/overlap'
import { checkAuth, dropWaitAuth, ensureSession, forceWaitAuth, mayReview, signout } from '../core/sign-in'
import { _testintent, _testshare } from '../core/start-runner'
import { User } from '../core/users'
import { gateReady, wsGate } from '../gate/hub'
import { session } from '../gate/session'
import { setChat } from '../lang/chat-text'
import { cleanMarkup, serviceContent } from '../lang/clean'
import { insertContent, setContent, setOutsideContent } from '../lang/content'
import { languageEmo } from '../lang/languages'
import { localize, needTransliterate } from '../lang/phrases'
import { kobrLang } from '../lang/start'
import { autoSpinEnd } from '../runtime/actions/auto-spinner'
import { execute } from '../runtime/actions/execute'
import { gameOnTop, showInfo, showSettings } from '../runtime/actions/info'
import { isOwnUrl } from '../runtime/actions/links'
import { goSheet } from '../runtime/actions/sheets'
import { animate, useCardFacade } from '../runtime/animation/animate'
import { currency, numberWithCommas, prettyCrells, showBalance } from '../runtime/badges/amounts'
import { setGlobalData, updateOrigin } from '../runtime/badges/bindings'
import { rankColors, seatColor } from '../runtime/badges/colors'
import { days } from '../runtime/badges/days'
import { fillPlayerHTML, setMagicUser } from '../runtime/badges/player'
import { getBrowserName, inappBrowser, localBrowser, makeClientUrl, openExternalLink } from '../runtime/client-pages'
import { handPlaces, newLayout } from '../runtime/gates'
import { goBack, goLocation, replaceLocation, setHash, setMyLocation } from '../runtime/history'
import { fillMagicIMG, setMagic } from '../runtime/images'
import { keyboardBaseHeight, setKeyboardOverlay } from '../runtime/keyboard/start'
import { autoHideEmpty, hasVisibleContent } from '../runtime/kit/auto-hide'
import { closeDropDown, type DropDownOptions, dropDownMenu } from '../runtime/kit/dropdown'
import * as kit from '../runtime/kit/elements'
import { collectParams } from '../runtime/kit/fields'
import { pad00, timerHHMM, timerHHMMSS } from '../runtime/kit/times'
import { setStyleTranslate, setTransformMatrix } from '../runtime/kit/transform'
import { cancelTransformation, checkTransformed, transformationClick } from '../runtime/kit/transformed'
import * as windows from '../runtime/kit/windows'
import { layoutPass, layoutStats } from '../runtime/layout/layout'
import { importTry } from '../runtime/loader'
import { getHiresIcon, robotIconUrl, svgIcon } from '../runtime/pictures'
import { find, findAll, findUp, invisibleBody } from '../runtime/queries'
import { bugReport, callBugReport, unhandledRejections } from '../runtime/reports/start'
import { applySetting, kobrSettings, type SettingValue, sideMode, toggleSideMode } from '../runtime/settings'
import { swiper } from '../runtime/shell/swiper'
import { shopping } from '../runtime/shopping'
import { playSound, preloadSound } from '../runtime/sounds'
import { cssInject, cssIsLoaded, cssMustWait } from '../runtime/styles'
import { _bigSpinner, dropSpinners, dropWaitingSpinners, setSpinner, waitForAction } from '../runtime/waiting'
import { wakeLock } from '../runtime/wake-lock'

/*
 * What the page around the client, and the game service in its replies, reach by name. Our own code imports what it
 * uses. Whoever calls from there has only texts: markup among them passes the cleaner here.
 */

const outside = (content: unknown): string | Markup =>
  typeof content === 'string' || typeof content === 'number' ? serviceContent(String(content)) : ''

/** Page-wide names for objects and functions. */
const GLOBALS = {
  Bus,
  User,
  DOMAINS,
  animate,
  gamesCatalog,
  gateHub: wsGate,
  kobrCore,
  kobrLang,
  kobrSettings,
  kobrSubscribe: wsGate,
  layoutPass,
  layoutStats,
  petitionUrls,
  session,
  unhandledRejections,
  wakeLock,
  wsGate,
  WEBSOCKET: true,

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

  // Texts, numbers and times
  allLanguages: kobrLang.allLanguages,
  languageEmo,
  localize: (text: string) => localize(text),
  needTransliterate,
  waitLanguage: () => kobrLang.waitLanguage(),
  atnt,
  emoSuits,
  htmlsuits,
  capitalize,
  checkMS,
  checkUniq,
  currency,
  cutBytes,
  fixedEncodeURIComponent,
  generateUUID,
  isUUID,
  numberWithCommas,
  pad00,
  prettyCrells,
  readCookie,
  timerHHMM,
  timerHHMMSS,

  // Elements and what they show
  $: (selector: string) => find(selector),
  $$: (selector: string) => findAll(selector),
  autofit: kit.autofit,
  autoHideEmpty,
  checkOverlap,
  construct: kit.construct,
  createblock: kit.createblock,
  createtree: kit.createtree,
  fillMagicIMG: (...given: Parameters<typeof fillMagicIMG>) => fillMagicIMG(...given).html,
  fillPlayerHTML: (...given: Parameters<typeof fillPlayerHTML>) => fillPlayerHTML(...given).html,
  getHiresIcon,
  hasVisibleContent,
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
  bigInfo: (given: string | { text: string; picture?: string }) =>
    windows.bigInfo(typeof given === 'string' ? outside(given) : { ...given, text: outside(given.text) }),
  closeBigWindows: windows.closeBigWindows,
  closeDropDown,
  closeTopBigwindow: windows.closeTopBigwindow,
  dropDownMenu: (items: string, event?: MouseEvent, options?: DropDownOptions) =>
    dropDownMenu(cleanMarkup(items), event, options),
  getTopBigWindow: windows.getTopBigWindow,
  hideWindowsByOrigin: windows.hideWindowsByOrigin,
  makeBigWindow: (first: string | Record<string, unknown>, markup?: string) =>
    typeof first === 'string'
      ? windows.makeBigWindow(outside(first))
      : windows.makeBigWindow({ ...first, html: outside(first.html), title: outside(first.title) }, outside(markup)),
  speak: (picture: string, text: string, buttons = '') => windows.speak(picture, outside(text), cleanMarkup(buttons)),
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
  navigate: (address?: string) => slot('navigate')?.(address),
  openExternalLink,
  replaceLocation,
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
  mayReview,
  setUIN,
  shopping,
  signout,
  pushEther: (line: { text: string }) => slot('pushEther')?.(line),
  etherStatus: (text: string) => slot('etherStatus')?.(text),

  // The page's own workings
  _bigSpinner,
  _testintent,
  _testshare,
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
  newLayout,
  playSound,
  preloadSound,
  setKeyboardOverlay,
  sideMode,
  toggleSideMode,
  useCardFacade,
  waitFor,
}

/** Page-wide names for values that change. */
const LIVE = {
  API_WAITING_REQUESTS: apiWaitingRequests,
  HALVEXNEEDUPDATE: () => env.HALVEXNEEDUPDATE,
  HALVEXSTABLEVERSION: () => env.HALVEXSTABLEVERSION,
  Swiper: swiper,
  TODAY: () => days.TODAY,
  YESTERDAY: () => days.YESTERDAY,
  historyStr,
  layoutSettleInfo: () => layoutStats.last,
  myLanguages: () => kobrLang.myLanguages,
} satisfies Record<string, () => unknown>

type Methods = Record<string, (element: never, ...given: never[]) => unknown>

/** Methods of every element: `element.hide()` is hide(element). */
const ELEMENT_METHODS = {
  $: (element: Element, selector: string) => find(selector, element),
  $$: (element: Element, selector: string) => findAll(selector, element),
  $up: findUp,
  cancelTransformation,
  goSheet,
  hide: kit.hide,
  hideTo: kit.hideTo,
  html(element: Element, markup: string) {
    setContent(element, cleanMarkup(markup))
    return element
  },
  isVisible: kit.isVisible,
  langInsertAdjacentHTML: (element: Element, position: InsertPosition, markup: string) =>
    insertContent(element, position, cleanMarkup(markup)),
  makeVisible: kit.makeVisible,
  setAttributes: kit.setAttributes,
  setChat,
  setContent(element: Element, ...given: [text: string]) {
    setOutsideContent(element, ...given)
    return element
  },
  setOnlyChildVisible: kit.setOnlyChildVisible,
  setSpinner,
  show: kit.show,
  toggleVisible: kit.toggleVisible,
  track: (element: HTMLElement, name: string, value: SettingValue) => applySetting(element, name, value),
  transformationClick,
  waitForAction,
} satisfies Methods

const IMAGE_METHODS = { setMagic, setMagicUser } satisfies Methods

/** Makes the names above known. To be called once the page knows where it runs. */
export function installGlobals(): void {
  for (const [name, value] of Object.entries(GLOBALS)) put(window, name, { value, writable: true })
  for (const [name, get] of Object.entries(LIVE)) put(window, name, { get })
  for (const name of Object.keys(env) as (keyof Env)[]) put(window, name, accessorOf(name))
  installMethods(Element.prototype, ELEMENT_METHODS)
  installMethods(HTMLDialogElement.prototype, { show: kit.show })
  installMethods(HTMLImageElement.prototype, IMAGE_METHODS)
  followConsole()
}

/** Whatever the scripts around us log belongs to the session too. */
function followConsole(): void {
  const show = console.log.bind(console)
  console.log = (...given: unknown[]) => {
    log(given.map(String).join(' '))
    // Debug pages show every line of the log themselves.
    if (!env.DEBUG) show(...given)
  }
}

const accessorOf = <K extends keyof Env>(name: K): PropertyDescriptor => ({
  get: () => env[name],
  set(value: Env[K]) {
    if (name === 'UIN') setUIN(value as Env['UIN'], 'page')
    else env[name] = value
  },
})

function installMethods(prototype: Element, methods: Methods): void {
  for (const [name, method] of Object.entries(methods)) {
    const value = function (this: Element, ...given: never[]) {
      return method(this as never, ...given)
    }
    // Elements may have a member of their own by that name.
    put(prototype, name, { value, writable: true })
  }
}

function put(holder: object, name: string, property: PropertyDescriptor): void {
  // A page that has declared the name as a variable keeps it: such a one cannot be replaced.
  if (Object.getOwnPropertyDescriptor(holder, name)?.configurable === false) log(`The page has its own ${name}`)
  else Object.defineProperty(holder, name, { ...property, configurable: true })
}
