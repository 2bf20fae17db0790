import { type Clock, type Random, systemClock } from '../base/clock'
import { type Storage, type StoredKeys, stored, type TabKeys, tabStored } from '../base/storage'
import type { GateSocket } from './connection/socket'
import type { TimingClock } from './diagnostics/timing'

/** The socket that the start page opened before any module was there, with what it received so far. */
export interface EarlySocket {
  url?: unknown
  sub?: unknown
  at?: unknown
  openAt?: unknown
  dead?: unknown
  buf?: unknown
  ws?: GateSocket
}

declare global {
  var __gateEarly: EarlySocket | undefined
}

/** What the gate needs of the page it lives in; a test hands in its own. */
export interface GatePage {
  readonly clock: Clock
  readonly random: Random
  readonly loadClock: TimingClock
  readonly stored: Storage<StoredKeys>
  readonly tabStored: Storage<TabKeys>
  openSocket(url: string, subprotocol: string): GateSocket
  /** Gives the early socket once. */
  takeEarly(): EarlySocket | undefined
  hasNetwork(): boolean
  isHidden(): boolean
  /** The user did something. */
  onInput(react: () => void): void
  /** The page came back to life: shown, focused, or with a network again. */
  onWake(react: () => void): void
  onNetworkLost(react: () => void): void
}

const loadedAt = performance.now()

export const livePage: GatePage = {
  clock: systemClock,
  random: Math.random,
  loadClock: { now: () => performance.now(), origin: 'ms since page navigation', loadedAt },
  stored,
  tabStored,
  openSocket: (url, subprotocol) => new WebSocket(url, subprotocol),
  takeEarly() {
    const early = globalThis.__gateEarly
    globalThis.__gateEarly = undefined
    return early
  },
  hasNetwork: () => navigator.onLine !== false,
  isHidden: () => document.visibilityState === 'hidden',
  onInput(react) {
    const options = { passive: true, capture: true }
    for (const type of ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchstart']) {
      addEventListener(type, react, options)
    }
    whenVisible(react)
  },
  onWake(react) {
    for (const type of ['online', 'focus', 'pageshow']) addEventListener(type, react)
    whenVisible(react)
  },
  onNetworkLost: react => addEventListener('offline', react),
}

function whenVisible(react: () => void): void {
  document.addEventListener('visibilitychange', () => {
    if (document.visibilityState === 'visible') react()
  })
}
