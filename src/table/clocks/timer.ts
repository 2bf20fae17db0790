import { type Clock, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { clamp } from '../../base/numbers'
import type { End } from '../../base/scope'
import { checkMS } from '../../base/time'
import { flagOf, recordOf } from '../../gate/read'
import { construct, isVisible, makeVisible } from '../../runtime/kit/elements'
import { timerHHMMSS } from '../../runtime/kit/times'
import { playSound } from '../../runtime/sounds'
import type { Game } from '../game'
import { playEffect } from '../optional'

/** -1 counts down, 1 counts up, 0 stands still. */
export type Direction = -1 | 0 | 1
type GivenDirection = number | string | undefined

export interface TimerOptions {
  /** True: always digits; false: always words; else digits below five minutes. */
  stopwatch?: boolean | undefined
  /** "always", "running", "runningdown"; with any other a seat's clock shows once its player has thought a while. */
  visibility?: string | undefined
  game?: Game | undefined
  place?: number | undefined
  parent?: Element | undefined
  noholder?: boolean | undefined
  destination?: number | string | undefined
  /** Drawn as a ring whose `--pct` runs from 1 to 0. */
  ring?: boolean | undefined
  /** The last so many seconds puff. */
  puff?: number | undefined
  coarse?: boolean | undefined
  /** "yes", "no"; else it is marked in its last hour. */
  mark?: string | undefined
  /** Names for the attribute `rung`, each with the ms from which it holds. */
  rung?: Readonly<Record<string, number>> | undefined
  clock?: Clock | undefined
}

const SECOND = 1000
const MINUTE = 60 * SECOND
const WARN_BEFORE = 10 * SECOND

/** "2m30s" in ms. */
export function parseTimeStr(text: string): number {
  const [, minutes = 0, seconds = 0] = /^(?:(\d+)m)?(?:(\d+)s)?/.exec(text) ?? []
  return Number(minutes) * MINUTE + Number(seconds) * SECOND
}

export const calcDir = (dir: GivenDirection): Direction =>
  dir === '+' || Number(dir) === 1 ? 1 : dir === '-' || Number(dir) === -1 ? -1 : 0

/** A clock that counts down to a moment or up from one, or shows a time that is left. It wakes only when its text changes. */
export class Timer {
  holder: HTMLElement | undefined
  game: Game | undefined
  /** Of a clock that stands, ms. */
  left = 0
  /** On this device's clock; 0: none. */
  destination = 0
  dir: Direction = 0
  /** The seconds that a seat gets on top, and whether it is using them. */
  addonSec = 0
  runningAddon = false
  onchange: ((timer: Timer) => void) | undefined
  private destWhenShow = 0
  private lowTimeAlert = 0
  private ringTotal = 0
  private drawn: { text: string; minute: number } | undefined
  private stopTick: End | undefined
  private leaveGame: End | undefined
  private isCallPlanned = false

  constructor(public options: TimerOptions = {}) {
    if (!options.noholder) this.holder = construct('.display_none.timer.hideempty', options.parent)
    this.holder?.classList.toggle('ring', options.ring === true)
    this.setGame(options.game)
    if (options.destination) this.setDestination(options.destination)
  }

  private get clock(): Clock {
    return this.options.clock ?? this.game?.clock ?? systemClock
  }

  get isRunning(): boolean {
    return this.dir !== 0
  }

  get ismyplace(): boolean {
    return this.game !== undefined && this.options.place === this.game.seats.myPlace
  }

  setGame(game: Game | undefined): void {
    if (game === this.game) return
    this.leaveGame?.()
    this.game = game
    const scope = game?.scope.child()
    if (game && scope) {
      scope.add(game.addRoute({ game: value => this.route_game(value) }))
      scope.add(() => this.pause())
    }
    this.leaveGame = () => scope?.end()
  }

  private route_game(value: unknown): void {
    const { hourglass, delay } = recordOf(recordOf(value).timer)
    if (this.holder) this.holder.dataset.after = flagOf(hourglass) ? '⌛' : delay === 'bronstein' ? '🧙' : ''
    this.checkVisible()
  }

  setOptions(options: TimerOptions): void {
    this.options = { ...this.options, ...options }
    this.holder?.classList.toggle('ring', this.options.ring === true)
    this.checkVisible()
  }

  attach(element: HTMLElement): void {
    this.holder = element
    this.drawn = undefined
    this.setCaption()
  }

  // ---- Starting and stopping

  set(moment: number | string | undefined, dir?: GivenDirection): void {
    this.setDestination(moment, { dir })
  }

  /** The moment is the service's, in seconds or ms; "+30" is thirty seconds from now. */
  setDestination(
    moment: number | string | undefined,
    options: { dir?: GivenDirection; noserver?: boolean } = {},
  ): void {
    const now = this.clock.now()
    if (!Number(moment)) {
      this.destination = 0
      this.sleep()
      return
    }
    const destination = String(moment).startsWith('+')
      ? now + Number(moment) * SECOND
      : checkMS(moment!) + (options.noserver ? 0 : env.TIMESERVERDIFF)
    const dir = !options.dir || options.dir === 'auto' ? (destination > now ? -1 : 1) : calcDir(options.dir)
    if (destination === this.destination && dir === this.dir) return
    this.lowTimeAlert = 0
    this.destination = destination
    this.left = 0
    if (dir < 0) this.ringTotal = destination - now
    if (!this.setDir(dir)) this.planShowing()
    this.tick()
  }

  setLeft(ms: number): void {
    this.destination = 0
    this.left = ms
    if (!this.setDir(0)) this.checkVisible()
    this.setCaption()
  }

  sleep(): void {
    this.setDir(0)
  }

  resume(): void {
    if (!this.isRunning && this.destination > this.clock.now()) this.setDir(-1)
    this.tick()
  }

  /** Nobody looks: no ticks until `resume`. */
  pause(): void {
    this.stopTick?.()
  }

  hide(): void {
    this.left = 0
    this.sleep()
    this.drawn = undefined
    this.holder?.replaceChildren()
  }

  /** Whether it is another direction than before. */
  setDir(given: GivenDirection): boolean {
    const dir = calcDir(given)
    if (dir === this.dir) return false
    this.dir = dir
    if (dir === 0) this.pause()
    this.holder?.classList.toggle('running', dir !== 0)
    this.planShowing()
    return true
  }

  setAlarm(on: boolean): void {
    this.holder?.toggleAttribute('alarm', on)
  }

  /** Arms the warning sound: half a minute from now, or ten seconds before the end where that is sooner. */
  setLowTimeAlert(moment?: number): void {
    const now = this.clock.now()
    if (this.destination - now < WARN_BEFORE) return
    const at = moment ?? Math.min(this.destination - WARN_BEFORE, now + 30 * SECOND)
    if (at >= now) this.lowTimeAlert = at
  }

  getValue(withAddon = false): number {
    const value = this.isRunning ? (this.clock.now() - this.destination) * this.dir : this.left
    return value + (withAddon ? this.addonSec * SECOND : 0)
  }

  // ---- Ticking and drawing

  private tick(): void {
    this.pause()
    if (!this.isRunning || this.game?.DONE) return
    this.setCaption()
    const value = this.getValue()
    if (this.dir < 0 && value <= 0) {
      this.sleep()
      return
    }
    const part = ((value % SECOND) + SECOND) % SECOND
    // Counting down, the text changes just after the whole second.
    this.stopTick = this.clock.after(this.dir < 0 ? part + 1 : SECOND - part, () => this.tick())
    if (!this.isVisible()) this.checkVisible()
    if (!this.lowTimeAlert || this.clock.now() < this.lowTimeAlert) return
    this.lowTimeAlert = 0
    if (this.mayWarn) void playSound(document.hidden ? 'beep' : 'notify')
  }

  /** Asked only now: what is played here may be told after the clock. */
  private get mayWarn(): boolean {
    const { isSolo, info } = this.game ?? {}
    return !isSolo && !info?.isbridge && !info?.ispref
  }

  setCaption(): void {
    const { holder, options } = this
    if (!holder) return
    const value = this.getValue() || this.addonSec * SECOND
    if (options.ring && this.ringTotal > 0) {
      holder.style.setProperty('--pct', String(clamp(value / this.ringTotal, 0, 1)))
    }
    const isDigital = options.stopwatch ?? value < 5 * MINUTE
    const text = timerHHMMSS(value, !isDigital, value <= 3 * MINUTE, options.coarse)
    if (text === this.drawn?.text) return
    const minute = Math.floor(value / MINUTE)
    if (minute !== this.drawn?.minute) this.callBack()
    this.drawn = { text, minute }
    holder.textContent = text
    holder.classList.toggle('stopwatch', isDigital)
    if (options.puff && value <= options.puff * SECOND) void playEffect('puff', holder)
    this.checkClass(value)
  }

  private checkClass(value: number): void {
    const { mark, rung } = this.options
    this.holder?.classList.toggle('marked', mark === 'yes' || (mark !== 'no' && value < 60 * MINUTE))
    if (rung) this.holder?.setAttribute('rung', Object.keys(rung).findLast(name => value <= rung[name]!) ?? '')
  }

  // ---- Showing

  /** Another player's clock shows only when that player takes long. */
  private planShowing(): void {
    const now = this.clock.now()
    const info = this.game?.info.gameInfo
    this.destWhenShow = 0
    if (this.dir < 0 && (this.options.visibility === 'always' || this.runningAddon)) this.destWhenShow = now
    else if (this.dir < 0 && info && !this.addonSec && this.destination) {
      this.destWhenShow = Math.min(now + (info.reger || info.tour ? MINUTE / 2 : MINUTE), this.destination - MINUTE)
    }
    this.checkVisible()
  }

  checkVisible(): void {
    if (this.holder) this.show(this.isWorthShowing())
  }

  private isWorthShowing(): boolean {
    const { visibility = '' } = this.options
    if (visibility.startsWith('running') && !this.isRunning) return false
    if (visibility === 'always' || visibility === 'running' || (visibility === 'runningdown' && this.dir < 0))
      return true
    if (this.ismyplace && this.isPressing()) return true
    if (!this.isRunning) return !this.addonSec && this.left > 0 && this.left < MINUTE
    if (this.destWhenShow) return this.clock.now() >= this.destWhenShow
    return !this.game && visibility !== 'runningdown'
  }

  private isPressing(): boolean {
    const info = this.game?.info.gameInfo
    const value = this.getValue()
    const hasRunOut = !this.isRunning && this.destination > 0
    return Boolean(
      info?.showmytimer || (info?.tour && !info.tour.offline) || hasRunOut || (value && value < 2 * MINUTE),
    )
  }

  isVisible(): boolean {
    return this.holder !== undefined && isVisible(this.holder)
  }

  show(on = true): void {
    if (!this.holder || on === this.isVisible()) return
    void makeVisible(this.holder, on)
    this.callBack()
  }

  /** Tells the owner, or else the element around the clock, at most once a frame. */
  private callBack(): void {
    const listener = () => this.onchange ?? (this.holder?.parentElement?.onchange as unknown as Timer['onchange'])
    if (this.isCallPlanned || !listener()) return
    this.isCallPlanned = true
    requestAnimationFrame(() => {
      this.isCallPlanned = false
      listener()?.(this)
    })
  }
}
