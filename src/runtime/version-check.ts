import type { Clock } from '../base/clock'
import { webAddress } from '../base/deployment'
import { env } from '../base/env'
import { messageOf } from '../base/failure'
import { log } from '../base/log'
import { bridge } from '../base/phone-app'
import { slot } from '../base/slots'
import { type Storage, type TabKeys, tabStored } from '../base/storage'
import { DAY_MS } from '../base/time'

declare module '../base/storage' {
  interface TabKeys {
    /** Set once this tab has reloaded itself for a newer version. */
    forcedreload: string
  }
}
declare module '../base/slots' {
  interface Slots {
    /** How many tables the user plays at. */
    countPlayTables(): number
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
const TOO_OLD_DAYS = 15

export interface VersionPage {
  clock: Clock
  tab: Storage<TabKeys>
  /** The text that names the deployed build; undefined when there is no good answer. */
  readDeployed(): Promise<string | undefined>
  lastActivity(): number
  reload(): void
}

export function startVersionCheck(clock: Clock): void {
  let activity = clock.now()
  for (const type of ['pointerdown', 'keydown']) {
    document.addEventListener(type, () => (activity = clock.now()), { capture: true, passive: true })
  }
  const page: VersionPage = {
    clock,
    tab: tabStored,
    readDeployed,
    lastActivity: () => activity,
    reload: () => location.reload(),
  }
  void checkMyVersion(page)
  clock.every(PERIOD, () => void checkMyVersion(page))
}

/** The folder of the deployed build; undefined when the host does not say. */
export async function readDeployed(): Promise<string | undefined> {
  const address = `${webAddress(`s.${env.DOMAIN}`)}/halvex/stablefoldername.txt?${Date.now()}`
  try {
    const answer = await fetch(address)
    return answer.ok ? (await answer.text()).trim() : undefined
  } catch (failure) {
    log(`checkMyVersion: ${messageOf(failure)}`)
    return undefined
  }
}

/** Looks whether a newer build is deployed, and reloads a page that nobody uses. */
export async function checkMyVersion(page: VersionPage): Promise<void> {
  const running = env.HALVEXVERSION
  if (!running) return
  const deployed = await page.readDeployed()
  // An error page answers too: only one short word names a build.
  if (!deployed || !/^[\w.-]{1,64}$/.test(deployed)) return
  env.HALVEXSTABLEVERSION = deployed
  if (deployed === running) return
  const days = (dayOf(deployed) - dayOf(running)) / DAY_MS
  env.HALVEXNEEDUPDATE = days > 0 ? days : deployed
  if (page.tab.get('forcedreload') || bridge()) return
  const idle = page.clock.now() - page.lastActivity() > IDLE && !slot('countPlayTables')?.()
  if (!idle && !(days > TOO_OLD_DAYS)) return
  // A tab that cannot remember the reload would reload for ever.
  if (!page.tab.set('forcedreload', '1')) return
  log(`Version ${running} is outdated (stable ${deployed})${idle ? ', idle' : ''} — reloading`)
  page.reload()
}

const dayOf = (version: string) => Date.parse(version.split('.')[0] ?? '')
