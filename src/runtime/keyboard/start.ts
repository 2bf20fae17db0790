import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { isTyping } from '../shell/mode'
import { liftContainer, restoreAll, reveal } from './lift'
import { pinShell, releaseShell } from './shell-pin'
import { type KeyboardFacts, overlayOf, viewOf } from './view'

declare module '../../base/phone-app' {
  interface PhoneBridge {
    /** The app tells the keyboard's height itself, by `setKeyboardOverlay`. */
    hasKeyboard?: boolean
  }
}

const CHECKS = [350, 900]
const FOCUS_SETTLES = 300
/** Covered by less is as good as visible. */
const TOLERANCE = 4
/** In a lower band nothing can be shown. */
const LOWEST_BAND = 68
const CONTAINERS = 'dialog, [popover], [data-kblift], .little_box, .chat_area, .poker-control, .bigwindow'

let overlay = -1
let appKeyboard = 0
let base = { height: 0, width: 0 }
let isUp = false
let checks: ReturnType<typeof setTimeout>[] = []

export const keyboardBaseHeight = (): number => base.height

/** Keeps the field that the user types into above the on-screen keyboard. */
export function startKeyboard(): void {
  base = { height: innerHeight, width: innerWidth }
  visualViewport?.addEventListener('resize', followViewport)
  visualViewport?.addEventListener('scroll', followViewport)
  window.addEventListener('resize', onResize)
  document.addEventListener('focusin', ({ target }) => {
    if (!isField(target)) return
    pinShell(target)
    update()
    schedule()
  })
  document.addEventListener('focusout', () => {
    setTimeout(() => {
      followViewport()
      if (!focused()) restoreAll()
      update()
      releaseShell()
    }, FOCUS_SETTLES)
  })
}

/** Publishes the keyboard's height as `--keyboard-overlay`; the phone app calls it with its own measure. */
export function setKeyboardOverlay(px: number, fromApp = false): void {
  const height = Math.max(0, Math.round(px))
  if (fromApp) appKeyboard = height
  if (height === overlay) return
  overlay = height
  log(`keyboard overlay: ${height}px`)
  document.documentElement.style.setProperty('--keyboard-overlay', `${height}px`)
  update()
  schedule()
}

const facts = (): KeyboardFacts => ({
  innerHeight,
  baseHeight: base.height,
  viewport: visualViewport ?? undefined,
  appKeyboard: bridge()?.hasKeyboard ? appKeyboard : undefined,
})

const isField = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && isTyping(target) && !target.matches(':disabled, [readonly]')

const focused = () => (isField(document.activeElement) ? document.activeElement : undefined)

function followViewport(): void {
  if (bridge()?.hasKeyboard) schedule()
  else setKeyboardOverlay(overlayOf(facts()))
  update()
}

function onResize(): void {
  const hasTurned = innerWidth !== base.width
  releaseShell(hasTurned)
  // Where no finger presses, the user has made the window lower, not a keyboard.
  const isTouch = matchMedia('(any-pointer: coarse)').matches
  if (!focused() || hasTurned || !isTouch) base = { height: innerHeight, width: innerWidth }
  restoreAll()
  update()
  schedule()
}

/** Style sheets hide what has no room beside a keyboard by the root's class `keyboardup`. */
function update(): void {
  const { isShown, hasShrunk } = viewOf(facts())
  const now = focused() !== undefined && (isShown || hasShrunk)
  if (now === isUp) return
  isUp = now
  log(`keyboard: ${isUp ? 'up' : 'down'}`)
  document.documentElement.classList.toggle('keyboardup', isUp)
}

function schedule(): void {
  for (const timer of checks) clearTimeout(timer)
  checks = CHECKS.map(ms => setTimeout(check, ms))
}

function check(): void {
  update()
  const view = viewOf(facts())
  const field = focused()
  if (field && isUp) reveal(anchorOf(field))
  // The platform has made room by itself, or there is nothing to make room for.
  if (!field || !view.isShown || view.hasShrunk) {
    restoreAll()
    return
  }
  const anchor = anchorOf(field)
  const covered = () => Math.round(anchor.getBoundingClientRect().bottom - view.bottom)
  const before = covered()
  if (field.offsetHeight === 0 || before <= TOLERANCE) return
  if (view.bottom - view.top < LOWEST_BAND) {
    restoreAll()
    return
  }
  const tried: string[] = []
  for (const container of containersOf(field)) {
    tried.push(`${describe(container)} ${liftContainer(container, anchor, view)}`)
    if (covered() <= TOLERANCE) break
  }
  tell(field, anchor, before, covered(), tried)
}

/** The field, or what must stay visible below it: the send button of a text area, named in `data-kbkeep`. */
function anchorOf(field: HTMLElement): HTMLElement {
  const { kbkeep } = field.dataset
  const kept = kbkeep && (field.closest(CONTAINERS) ?? document.body).querySelector<HTMLElement>(kbkeep)
  if (!kept || kept.offsetHeight === 0) return field
  return kept.getBoundingClientRect().bottom > field.getBoundingClientRect().bottom ? kept : field
}

/** What can be moved to make the field visible, innermost first. */
function containersOf(field: HTMLElement): HTMLElement[] {
  const around: HTMLElement[] = []
  for (let each = field.parentElement; each && each !== document.body; each = each.parentElement) around.push(each)
  const floating = around.filter(element => element.matches(CONTAINERS))
  if (floating.length > 0) return floating
  return around.filter(element => /fixed|absolute/.test(getComputedStyle(element).position)).slice(0, 1)
}

function describe(element: HTMLElement): string {
  const name = element.getAttribute('name')
  const classes = [...element.classList].slice(0, 3).join('.')
  return `${element.localName}${element.id && `#${element.id}`}${name ? `[name=${name}]` : ''}${classes && `.${classes}`}`
}

function tell(field: HTMLElement, anchor: HTMLElement, covered: number, left: number, tried: string[]): void {
  const { top, bottom } = anchor.getBoundingClientRect()
  const game = document.querySelector<HTMLElement>('.playarea[data-gameid]')?.dataset.gameid
  const report = [
    `input covered ${describe(field)}${anchor === field ? '' : ` +${describe(anchor)}`} by ${covered}px`,
    `kb=${Math.max(0, overlay)}px plugin=${appKeyboard}px visible=${Math.round(viewOf(facts()).bottom)}`,
    `rect=${Math.round(top)}..${Math.round(bottom)} inner=${innerHeight} tried=${tried.join('; ') || 'none'}`,
    left > TOLERANCE && `left=${left}`,
    game && `game=${game}`,
    `at=${location.pathname}`,
  ]
  const text = report.filter(Boolean).join(' ')
  if (left > TOLERANCE) slot('bugReport')?.(`keyboard: still ${text}`)
  else log(`keyboard: ${text}`)
}
