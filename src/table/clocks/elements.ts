/*
 * Puts the table's clocks into markup: importing it registers both custom elements and loads their
 * style sheet. An `ozu-timer` owns one `Timer` and translates its data attributes into calls on
 * it. Entering the page applies the attributes and resumes ticking, while leaving it pauses the
 * clock.
 */
import { Bus } from '../../base/bus'
import type { End } from '../../base/scope'
import { flagOf, numberOf } from '../../gate/read'
import type { Page } from '../../runtime/shell/page'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import { TimerProgress } from './progress'
import { type Direction, parseTimeStr, Timer, type TimerOptions } from './timer'

export { parseTimeStr, Timer }

declare global {
  interface HTMLElementTagNameMap {
    'ozu-timer': TimerElement
  }
}

/** A clock in markup: `<ozu-timer data-to="1767000090" data-stopwatch="1">`, or `data-countdown="10s"`. */
export class TimerElement extends HTMLElement {
  static readonly observedAttributes = ['data-to', 'data-countdown', 'data-dir']
  private made: Timer | undefined
  /** What the attributes said when the clock was last set: moving the element must not start it anew. */
  private setTo: string | undefined
  private stopFollowing: End | undefined

  /**
   * Made on first use rather than in a constructor: the timer appends its holder to this element,
   * and an element made by `createElement` may not gain children while it is constructed.
   */
  get timer(): Timer {
    return (this.made ??= new Timer({ parent: this }))
  }

  connectedCallback(): void {
    this.stopFollowing = Bus.on('clockset', () => {
      // "+30" is half a minute from when it was told.
      if (this.dataset.to?.startsWith('+') !== false) return
      // With `to` unchanged the call below would return early, and the clock would keep a moment
      // reckoned with the old time difference.
      this.setTo = undefined
      this.attributeChangedCallback()
    })
    this.attributeChangedCallback()
    // An element that was only moved has unchanged attributes, so nothing above restarts the ticks
    // that leaving the page had paused.
    if (this.timer.isRunning) this.timer.resume()
  }

  disconnectedCallback(): void {
    this.stopFollowing?.()
    this.made?.pause()
  }

  attributeChangedCallback(): void {
    const { to, countdown, dir, gameitem } = this.dataset
    const setTo = [to, countdown, dir].join()
    if (!this.isConnected || setTo === this.setTo) return
    this.setTo = setTo
    const { timer } = this
    timer.setOptions(optionsOf(this.dataset))
    if (gameitem) {
      timer.setGame(document.querySelector<Page>(`.playarea[data-item="${CSS.escape(gameitem)}"]`)?.classGame as Game)
    }
    // A countdown wins over `data-to` and stands still: "2m30s" shows 150000 ms left.
    if (countdown) timer.setLeft(parseTimeStr(countdown))
    else if (to) timer.set(to, dir)
    else timer.hide()
  }

  setDestination(...given: Parameters<Timer['setDestination']>): void {
    this.timer.setDestination(...given)
  }

  setDir(dir: number | string): void {
    // `Timer.setDir` starts no ticks itself, hence the `resume`.
    if (this.timer.setDir(dir) && this.timer.isRunning) this.timer.resume()
  }

  resume(): void {
    this.timer.resume()
  }

  sleep(): void {
    this.timer.sleep()
  }

  /** The clock's own `dir`; that of an element is the direction of its text. */
  get direction(): Direction {
    return this.timer.dir
  }

  get value(): number {
    return this.timer.getValue()
  }
}

/**
 * A missing `stopwatch` stays undefined, since false would mean words at any length. With only
 * `red` given, `yellow` is NaN, which no value is below, so that rung never holds.
 */
function optionsOf({ stopwatch, visibility, ring, puff, coarse, mark, yellow, red }: DOMStringMap): TimerOptions {
  return {
    stopwatch: stopwatch === undefined ? undefined : flagOf(stopwatch),
    visibility,
    ring: flagOf(ring),
    puff: numberOf(puff),
    coarse: flagOf(coarse),
    mark,
    rung: yellow || red ? { yellow: Number(yellow), red: Number(red) } : undefined,
  }
}

void cssInject('timer')
customElements.define('ozu-timer', TimerElement)
customElements.define('ozu-progresstimer', TimerProgress, { extends: 'progress' })
Object.assign(window, { kobrTimer: Timer })
