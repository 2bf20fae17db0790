/*
 * Carries a gate's troubles to where they can be read later. Failed handlers and anomalies go
 * straight to the `bugReport` slot, and are dropped while nothing fills it. Silence has no event
 * of its own, so the other half remembers when things last moved and looks every ten seconds,
 * logging the gate's whole report when a limit is passed.
 */
import { env } from '../../base/env'
import { log, safeJson } from '../../base/log'
import { slot } from '../../base/slots'
import type { GameGate } from '../game-gate'

const LONGEST_VALUE = 500
const WATCH_EVERY = 10_000
const LOGIN_LIMIT = 15_000
const SILENCE_LIMIT = 45_000

/** Failing handlers and states that should never occur become bug reports. */
export function reportTroubles(gate: GameGate): void {
  gate.on('handlererror', ({ error, minor, value }) => {
    slot('bugReport')?.(`gate handler: ${minor}. value: ${shortened(value)}`, error)
  })
  gate.on('anomaly', ({ code, count, message, detail, phase, connected, authed, url }) => {
    const more = detail ? ` ${JSON.stringify(detail)}` : ''
    const state = `phase=${phase} connected=${connected} authed=${authed} url=${url}`
    slot('bugReport')?.(`wsgate anomaly ${code} (#${count}): ${message}${more}; ${state}`)
  })
}

/** Logs the gate's own report when a sign-in goes unanswered or an open socket stays silent, once each. */
export function watchSilence(gate: GameGate): void {
  const { clock } = gate
  let loginAt = 0
  // No real count is -1, so the first look after an open sees a change and starts the 45 seconds
  // anew.
  let messages = -1
  let movedAt = clock.now()
  let isSilenceLogged = false
  const describe = () => `report=${JSON.stringify(gate.report())}`

  gate.on('sent', line => {
    if (line.startsWith('LOGIN')) loginAt = clock.now()
  })
  gate.on('auth', () => {
    loginAt = 0
  })
  gate.on('open', () => {
    messages = -1
    isSilenceLogged = false
  })
  clock.every(WATCH_EVERY, () => {
    if (!env.ISCONNECTED) return
    const now = clock.now()
    // The first look more than 15 s after the LOGIN logs it, up to 10 s late; clearing `loginAt`
    // then keeps it to one line for each LOGIN.
    if (loginAt !== 0 && now - loginAt > LOGIN_LIMIT) {
      log(`gate-diag: LOGIN unanswered ${Math.round((now - loginAt) / 1000)}s; ${describe()}`)
      loginAt = 0
    }
    const { messagesReceived } = gate.report().traffic
    if (messagesReceived !== messages) {
      messages = messagesReceived
      movedAt = now
      isSilenceLogged = false
    } else if (now - movedAt > SILENCE_LIMIT && !isSilenceLogged) {
      log(`gate-diag: NO inbound for ${Math.round((now - movedAt) / 1000)}s on open socket; ${describe()}`)
      isSilenceLogged = true
    }
  })
}

/**
 * Cuts the JSON to 500 characters and an ellipsis, so one huge value cannot swell a report.
 */
function shortened(value: unknown): string {
  const text = safeJson(value)
  return text.length > LONGEST_VALUE ? `${text.slice(0, LONGEST_VALUE)}…` : text
}
