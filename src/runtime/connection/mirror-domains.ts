import { Bus } from '../../base/bus'
import { webAddress } from '../../base/deployment'
import { DOMAINS } from '../../base/domains'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { stored } from '../../base/storage'
import { DAY_MS } from '../../base/time'
import { isPageNeeded } from '../page-needed'

declare module '../../base/storage' {
  interface StoredKeys {
    /** The mirror that answered first, and when: {domain, ts}. */
    fastest_domain: string
    mirror_switch_ts: string
    fastest_magic: string
  }
}

const SWITCH_PAUSE = 600_000
/** A slow line takes less. */
const SILENCE = 4000

/** Asks an address without caches and gives up after `ms`; undefined when nothing answers. Only "cors" tells how. */
async function probe(address: string, ms: number, mode: RequestMode = 'no-cors'): Promise<Response | undefined> {
  try {
    return await fetch(address, { cache: 'no-store', mode, signal: AbortSignal.timeout(ms) })
  } catch (failure) {
    log(`probe ${address}: ${messageOf(failure)}`)
    return undefined
  }
}

const favicon = (domain: string) => `${webAddress(`www.${domain}`)}/favicon.ico`

/** The first of the domains to answer at all. */
async function race(domains: readonly string[], ms: number): Promise<string | undefined> {
  const asked = domains.map(async domain => {
    if (!(await probe(favicon(domain), ms))) throw new Error(domain)
    return domain
  })
  return Promise.any(asked).catch(() => undefined)
}

const inShell = () => (bridge() !== null || location.hostname === 'localhost') && !env.isTauri

function lastRace(): { domain?: string; ts?: number } {
  const { domain, ts = 0 } = (stored.json('fastest_domain') ?? {}) as { domain?: string; ts?: number }
  return domain && DOMAINS.mirrors.includes(domain) ? { domain, ts } : {}
}

/** The mirror that an app prefers, from the last race or a move; read before the first choice of the domain. */
export const storedMirror = (): string | undefined => (inShell() ? lastRace().domain : undefined)

/** Finds the mirror that answers first, once a day, for the next start of the app. */
export async function checkFastDomain(): Promise<void> {
  const current = document.body.dataset.domain ?? ''
  if (!inShell() || !DOMAINS.mirrors.includes(current) || Math.abs(Date.now() - (lastRace().ts ?? 0)) < DAY_MS) return
  const winner = await race(DOMAINS.mirrors, 2500)
  if (!winner) return log(`checkFastDomain: both mirrors failed, keep default (${current})`)
  document.body.dataset.domain = winner
  stored.setJson('fastest_domain', { domain: winner, ts: Date.now() })
  log(`checkFastDomain: winner ${winner}`)
}

let isAsking = false

/** Some networks swallow what is sent to one of the mirrors: the phone app leaves it for the one that answers. */
export function followSilence(): void {
  const look = async () => {
    if (isAsking || env.ISCONNECTED || isPageNeeded()) return
    isAsking = true
    const answer = await probe(favicon(env.DOMAIN), SILENCE)
    isAsking = false
    if (!answer && !env.ISCONNECTED) await switchMirrorOnNetworkFail()
  }
  if (!bridge()) return
  void look()
  Bus.on('disconnected', look)
}

/** Moves the phone app to the other mirror when this one's API is out of reach. True: the page is reloading. */
export async function switchMirrorOnNetworkFail(): Promise<boolean> {
  if (!bridge() || env.isTauri || !DOMAINS.mirrors.includes(env.DOMAIN)) return false
  const target = DOMAINS.mirrors.find(domain => domain !== env.DOMAIN)
  if (!target || Math.abs(Date.now() - (Number(stored.get('mirror_switch_ts')) || 0)) < SWITCH_PAUSE) return false
  const answer = await probe(`${webAddress(`api.${target}`)}/`, 4000, 'cors')
  if (!answer?.ok) {
    log(`mirror: ${target} is not reachable either`)
    return false
  }
  log(`mirror: API of ${env.DOMAIN} is unreachable, switching to ${target}`)
  const kept =
    stored.set('mirror_switch_ts', String(Date.now())) &&
    stored.setJson('fastest_domain', { domain: target, ts: Date.now() })
  if (!kept) return false
  Bus.fire('startsagain')
  location.reload()
  return true
}

/** The storage domain for the phone app: the first to answer, remembered. */
export async function raceMagicDomains(choose: (domain: string) => void): Promise<void> {
  const kept = stored.get('fastest_magic')
  if (kept && DOMAINS.magic.includes(kept)) return choose(kept)
  const winner = await race(DOMAINS.magic, 8000)
  if (!winner || winner === env.MAGICDOMAIN) return
  log(`fetched winner magic domain: ${winner}`)
  stored.set('fastest_magic', winner)
  choose(winner)
}

let watching = false

/** Reports what the page loads from the other mirror: such resources fail where only one of them is reachable. */
export function watchCrossDomainResources(): void {
  const other = env.ALTERDOMAINREGEXP
  if (watching || !other || bridge() || location.hostname === 'localhost') return
  if (typeof PerformanceObserver === 'undefined') return
  watching = true
  new PerformanceObserver(list => {
    const foreign = list.getEntries().find(({ name }) => name.search(other) >= 0)
    if (foreign) slot('bugReport')?.(`Cross-domain resource on ${env.DOMAIN}: ${foreign.name}`)
  }).observe({ type: 'resource', buffered: true })
}
