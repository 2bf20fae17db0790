/*
 * Holds the connection's phase and emits 'progress' when the state that the page sees has changed.
 * Each call of set() settles phase and detail first, then compares a JSON fingerprint of the whole
 * state with the last one told.
 */
import type { Journal } from '../diagnostics/journal'
import type { Timing } from '../diagnostics/timing'
import type { GatePage } from '../page'
import type { ConnPhase, Phase, PhaseDetail } from '../types'
import type { Wire } from './socket'

/** How far the connection has come, as the page shows it. */
export class Phases {
  phase: Phase = 'idle'
  private detail: PhaseDetail = null
  /** What was told last, to tell only changes. */
  private told = ''

  constructor(
    private readonly journal: Journal,
    private readonly wire: Wire,
    private readonly page: GatePage,
    private readonly timing: Timing,
  ) {
    this.told = this.fingerprint()
  }

  get state(): ConnPhase {
    return { phase: this.phase, detail: this.detail, online: this.wire.connected }
  }

  set(phase: Phase, detail: PhaseDetail = null): void {
    // Without a network, every phase but 'online' becomes 'offline' and loses its detail.
    const offline = phase !== 'online' && !this.page.hasNetwork()
    this.phase = offline ? 'offline' : phase
    this.detail = offline ? null : detail
    const now = this.fingerprint()
    // The fingerprint includes wire.connected, so the same phase is told again once that has
    // changed.
    if (now === this.told) return
    this.told = now
    const readiness = this.phase === 'online' ? this.timing.ready() : undefined
    if (readiness) this.journal.note(readiness)
    this.journal.events.emit('progress', this.state)
  }

  private fingerprint(): string {
    return JSON.stringify(this.state)
  }
}
