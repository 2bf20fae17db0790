/*
 * Draws a progress bar that empties towards a moment, redrawn at a fixed step. The custom element
 * starts a drain when it enters the page or its attributes change, and ends the one before; where
 * the browser does not extend `progress`, `makeProgress` drains a plain bar instead.
 */
import { systemClock } from '../../base/clock'
import { env } from '../../base/env'
import type { End } from '../../base/scope'
import { checkMS } from '../../base/time'
import type { Countdown } from '../records'

const STEP_MS = 20
const onDevice = (moment: string) => checkMS(moment) + env.TIMESERVERDIFF

/** Drains the bar between the moments in its `data-from` and `data-to`, for as long as it stands in the page. */
function drain(bar: HTMLProgressElement): End | undefined {
  const { to, from, stopped } = bar.dataset
  bar.classList.add('display_none')
  bar.classList.remove('visible')
  if (!to || Number(stopped)) return undefined
  const end = onDevice(to)
  // At least 1, because a `max` of zero or less is not valid for a progress bar.
  bar.max = Math.max(1, end - (from ? onDevice(from) : systemClock.now()))
  const draw = () => {
    bar.value = Math.max(0, end - systemClock.now())
    bar.classList.toggle('visible', bar.value > 0)
    if (bar.value <= 0 || (wasInPage && !bar.isConnected)) stop()
    wasInPage ||= bar.isConnected
  }
  // `makeProgress` may drain a bar before it is inserted; without this flag the first draw would
  // take it for removed and stop.
  let wasInPage = false
  // Assigned before the first `draw`, which calls `stop` at once when the moment has passed.
  const stop = systemClock.every(STEP_MS, draw)
  draw()
  return stop
}

/** `<progress is="ozu-progresstimer" data-to="1767000090">` */
export class TimerProgress extends HTMLProgressElement {
  static readonly observedAttributes = ['data-to', 'data-from', 'data-stopped']
  private stop: End | undefined

  connectedCallback(): void {
    this.attributeChangedCallback()
  }

  disconnectedCallback(): void {
    this.stop?.()
  }

  attributeChangedCallback(): void {
    // Otherwise two drains would write to the same bar.
    this.stop?.()
    if (this.isConnected) this.stop = drain(this)
  }
}

export function makeProgress({ timerto, timerfrom }: Countdown): HTMLProgressElement {
  const bar = document.createElement('progress', { is: 'ozu-progresstimer' })
  bar.className = 'progresstimer'
  bar.dataset.to = String(timerto)
  if (timerfrom) bar.dataset.from = String(timerfrom)
  // Some browsers do not extend their own elements.
  if (!(bar instanceof TimerProgress)) drain(bar)
  return bar
}
