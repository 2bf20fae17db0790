import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { commandLine } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'

declare module '../../base/bus' {
  interface BusEvents {
    /** The page was hidden, or shown again. */
    onpause: undefined
    onresume: undefined
  }
}

const QUIET_MS = 30_000

/** Tells the service when the user leaves the page, comes back, or touches it after a while. */
export function startPresence(): void {
  document.addEventListener('visibilitychange', () => {
    const isHidden = document.visibilityState === 'hidden'
    void wsGate.send('ludrano.DO', commandLine(isHidden ? 'bye' : 'interact'))
    log(`VISIBILITY: ${document.visibilityState}`)
    Bus.fire(isHidden ? 'onpause' : 'onresume')
  })
  document.addEventListener(
    'touchend',
    () => {
      if (Date.now() - env.lastInteractTime > QUIET_MS) wsGate.tellPresent()
    },
    { passive: true },
  )
  for (const name of ['close', 'error']) {
    document.addEventListener(name, event => {
      log(`${event.type} onLine: ${navigator.onLine}. docvis: ${document.visibilityState}`)
    })
  }
  window.addEventListener('hashchange', event => {
    log(`New HASH ${location.hash}`)
    event.stopImmediatePropagation()
  })
}
