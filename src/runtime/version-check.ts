import { Bus } from '../base/bus'
import type { Clock } from '../base/clock'
import { webAddress } from '../base/deployment'
import { env } from '../base/env'
import { messageOf } from '../base/failure'
import { log } from '../base/log'
import { bridge } from '../base/phone-app'
import { type Storage, type TabKeys, tabStored } from '../base/storage'
import { DAY_MS } from '../base/time'
import { livePage } from '../gate/page'
import { hands } from './input/hands'
import { isPageNeeded, keepForms } from './page-needed'
import { startAgain } from './start-again'

declare module '../base/bus' {
  interface BusEvents {
    /** A file that the page needs went with its build, and only the user may reload the page. */
    outdated: undefined
  }
}
declare module '../base/storage' {
  interface TabKeys {
    /** The version for which this tab has reloaded itself. */
    forcedreload: string
  }
}
declare module '../base/env' {
  interface Env {
    HALVEXSTABLEVERSION?: string | undefined
    /** The deployed build when this page runs another one, or by how many days it is newer. */
    HALVEXNEEDUPDATE?: string | number | undefined
  }
}

const PERIOD = 600_000
const IDLE = 300_000
/** So long after a newer version was first seen, the page takes it also while somebody is there. */
const TOO_OLD = 15 * DAY_MS

/** What the check needs of the page; handed in by tests. */
export interface VersionPage {
  clock: Clock
  tab: Storage<TabKeys>
  /** The text that names the deployed build; undefined when there is no good answer. */
  readDeployed(): Promise<string | undefined>
  /** Whether the server has no such file (any more); undefined when it does not answer. */
  isGone(address: string): Promise<boolean | undefined>
  lastActivity(): number
  reload(): void
}

/**
 * Knows whether the server has a newer build than this page runs, whose files are then gone. The page takes it by itself
 * when nothing is lost by that, once for each version.
 */
export class VersionCheck {
  private checkedAt = 0
  private outdatedAt: number | undefined
  private isReloading = false

  constructor(private readonly page: VersionPage) {}

  start(): void {
    const { clock } = this.page
    void this.check()
    clock.every(PERIOD, () => void this.check())
  }

  /** Timers stand still while the device sleeps: the next check may be long due. */
  wake(): void {
    if (this.page.clock.now() - this.checkedAt >= PERIOD) void this.check()
  }

  async check(): Promise<void> {
    const { clock, lastActivity } = this.page
    this.checkedAt = clock.now()
    const deployed = await this.readNewer()
    if (!deployed || bridge()) return
    const now = clock.now()
    this.outdatedAt ??= now
    const isIdle = now - lastActivity() > IDLE
    if (isIdle || now - this.outdatedAt > TOO_OLD) this.take(deployed, isIdle ? 'nobody is here' : 'it is too old')
  }

  /**
   * A script, a style sheet or a worker of this build does not come. "reloading": the page takes the build that has
   * replaced it; "replaced": the user is asked to, who would lose something.
   */
  async lost(address: string): Promise<'reloading' | 'replaced' | undefined> {
    const isGone = await this.isGone(address)
    if (isGone === false) return undefined
    const newer = await this.readNewer()
    // A refused request may also mean a lost network.
    if (isGone === undefined && !newer) return undefined
    if (this.take(newer ?? env.HALVEXVERSION!, `${address} is gone from the server`)) return 'reloading'
    if (!newer) return undefined
    Bus.fire('outdated')
    return 'replaced'
  }

  /** Whether a file went with its build, and does not come back. */
  isReplaced = async (address: string): Promise<boolean> =>
    (await this.isGone(address)) === true && (await this.readNewer()) !== undefined

  /** Pages of the sources have no build. */
  private async isGone(address: string): Promise<boolean | undefined> {
    return env.HALVEXVERSION !== undefined && this.page.isGone(address)
  }

  /** The deployed build, if it is another one than ours. */
  private async readNewer(): Promise<string | undefined> {
    const running = env.HALVEXVERSION
    if (!running) return undefined
    const deployed = await this.page.readDeployed()
    if (!deployed) return undefined
    env.HALVEXSTABLEVERSION = deployed
    if (deployed === running) return undefined
    const days = (dayOf(deployed) - dayOf(running)) / DAY_MS
    env.HALVEXNEEDUPDATE = days > 0 ? days : deployed
    return deployed
  }

  private take(version: string, reason: string): boolean {
    if (this.isReloading) return true
    const { tab, reload } = this.page
    // A tab that cannot remember the reload would reload for ever.
    if (isPageNeeded() || tab.get('forcedreload') === version || !tab.set('forcedreload', version)) return false
    log(`Version ${env.HALVEXVERSION} gives way to ${version} — ${reason}, reloading`)
    this.isReloading = true
    reload()
    return true
  }
}

/** The folder of the deployed build; undefined when the host does not say. */
export async function readDeployed(): Promise<string | undefined> {
  const address = `${webAddress(`s.${env.DOMAIN}`)}/halvex/stablefoldername.txt?${Date.now()}`
  try {
    const answer = await fetch(address)
    const text = answer.ok ? (await answer.text()).trim() : ''
    // An error page answers too: only one short word names a build.
    return /^[\w.-]{1,64}$/.test(text) ? text : undefined
  } catch (failure) {
    log(`checkMyVersion: ${messageOf(failure)}`)
    return undefined
  }
}

/**
 * Addresses that name no file may be answered with the start page. A network that wants a sign-in of its own answers
 * every address with a page.
 */
export async function isGone(address: string): Promise<boolean | undefined> {
  try {
    const { status, headers } = await fetch(address, { method: 'HEAD', cache: 'no-store' })
    if (status === 404) return true
    return headers.get('content-type')?.startsWith('text/html') === true && (await readDeployed()) !== undefined
  } catch {
    return undefined
  }
}

let startedAt = 0

/** The page's own check. Whatever loads a file of the build tells it when one does not come. */
export const versions = new VersionCheck({
  clock: livePage.clock,
  tab: tabStored,
  readDeployed,
  isGone,
  lastActivity: () => Math.max(startedAt, hands().touchedAt),
  reload: startAgain,
})

export function startVersionCheck(): void {
  startedAt = livePage.clock.now()
  keepForms()
  versions.start()
  livePage.onWake(() => versions.wake())
}

const dayOf = (version: string) => Date.parse(version.split('.')[0] ?? '')
