import type { Clock } from '../../base/clock'
import { env } from '../../base/env'
import type { End } from '../../base/scope'
import type { ConnPhase, Phase } from '../../gate/types'
import { setContent } from '../../lang/phrases'

/** A connection that comes back sooner is not worth a word. */
const PATIENCE = 2_000

const TEXTS: Partial<Record<Phase, string>> = {
  offline: '{Nonetwork}',
  racing: '{Connecting}',
  target: '{Connecting}',
  connecting: '{Connecting}',
  waiting: '{Connecting}',
  authenticating: '{Connecting}',
}

/**
 * Tells the reader that the connection is down, and for how long. The places are the pages' own:
 * `<div class="track_disconnected"><ozu-timer></ozu-timer><span class="track_disconnected_text"></span></div>`
 */
export class GateIndicator {
  private text: string | undefined
  /** When the present trouble began. */
  private since: number | undefined
  private visibleAt: number
  private stopWaiting: End | undefined

  constructor(private readonly clock: Clock) {
    this.visibleAt = clock.now()
  }

  follow({ phase, online, detail }: Pick<ConnPhase, 'phase' | 'online'> & Partial<ConnPhase>): void {
    // Whoever is refused for a while has lost their turn and their buttons, though the line is there.
    const isRefused = phase === 'authenticating' && Boolean(detail?.failures)
    this.text = online && !isRefused ? undefined : TEXTS[phase]
    this.since = this.text ? (this.since ?? this.clock.now()) : undefined
    this.apply()
  }

  /** Shows the present state, also in places that were built just now. */
  apply(): void {
    this.stopWaiting?.()
    this.stopWaiting = undefined
    const patience = this.since === undefined ? 0 : this.since + PATIENCE - this.clock.now()
    if (patience > 0) this.stopWaiting = this.clock.after(patience, () => this.apply())
    // While the page is being left, whatever happens to the connection is no trouble.
    const shown = this.text && !env.UNLOAD && patience <= 0 ? `${this.text}...` : undefined
    for (const place of document.querySelectorAll('.track_disconnected')) {
      place.classList.toggle('visible', shown !== undefined)
      const line = place.querySelector('.track_disconnected_text')
      if (line) setContent(line, shown ?? '')
      if (!shown) place.querySelector('ozu-timer')?.removeAttribute('data-to')
    }
    if (shown) this.anchor()
  }

  pageShown(): void {
    this.visibleAt = this.clock.now()
    if (this.since !== undefined) this.anchor()
  }

  /** The timers count the trouble that the reader has seen. */
  private anchor(): void {
    const from = Math.max(this.since ?? 0, this.visibleAt)
    for (const timer of document.querySelectorAll<HTMLElement>('.track_disconnected ozu-timer')) {
      timer.dataset.to = String(from - env.TIMESERVERDIFF)
    }
  }
}
