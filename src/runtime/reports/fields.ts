/*
 * Collects the state of the page, the connection, the table, the user and the build into one map
 * of strings for a report. The put functions hand named readers to a shared Fields object, which
 * runs each at once, passes its value through the mask and stores the result. The core state is
 * looked up once and may be undefined, so its readers allow for that. Order matters: a later field
 * replaces an earlier one of the same name.
 */
import { deployment } from '../../base/deployment'
import { env } from '../../base/env'
import { log, petitionUrls } from '../../base/log'
import { appInfo, bridge } from '../../base/phone-app'
import { slot } from '../../base/slots'
import { type Storage, stored, tabStored } from '../../base/storage'
import type { CoreState } from '../../core/state'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { gameOnTop } from '../actions/info'
import { getBrowserName } from '../client-pages'
import { kobrSettings } from '../settings'
import { factFor } from './facts'
import type { Mask } from './mask'
import { perfomanceLog } from './performance'
import type { ReportStart } from './record'

declare module '../../base/slots' {
  interface Slots {
    /** What the core knows of the user and the place, for reports. */
    coreState(): Readonly<CoreState>
  }
}

/**
 * Counted in characters of the JSON text, before the ellipsis is added.
 */
const LONGEST_GATE_REPORT = 20_000
const MOST_MARKS = 80

/** Everything that helps to understand a report, by the names that the service knows. */
export function reportFields(start: ReportStart, mask: Mask): ReadonlyMap<string, string> {
  const fields = new Fields(mask)
  const core = slot('coreState')?.()
  fields.text('vt_report', () => start.text)
  fields.text('vt_stack', () => start.stack)
  putGate(fields)
  putPage(fields)
  putTable(fields)
  putUser(fields, start, core)
  putPlace(fields, core)
  putBuild(fields)
  return fields.filled
}

/** What this page signs in with. */
export function secretsOfPage(): unknown[] {
  // Without a core state, or without a colon in AUTH, the list holds undefined entries.
  const { token, alttoken, long_token } = slot('coreState')?.().auth ?? {}
  return [env.AUTH?.split(':')[1], token, alttoken, long_token]
}

export const browserLine = (): string => `${getBrowserName()} ${innerWidth}x${innerHeight}`

interface BrandedNavigator extends Navigator {
  userAgentData?: { toJSON(): unknown }
}

/** Fields whose values cannot but pass the mask. One that is missing or fails is left out. */
class Fields {
  readonly filled = new Map<string, string>()

  constructor(private readonly mask: Mask) {}

  text(name: string, read: () => unknown): void {
    // Objects are masked as JSON, anything else as its string, so true becomes "true".
    this.put(name, read, value => (typeof value === 'object' ? this.mask.json(value) : this.mask.text(String(value))))
  }

  json(name: string, read: () => unknown): void {
    this.put(name, read, value => this.mask.json(value))
  }

  /**
   * Reading and masking both happen inside the try, so a failure costs this one field and the
   * report goes on. Only undefined and null are dropped: 0, false and an empty string are stored.
   */
  private put(name: string, read: () => unknown, write: (value: unknown) => string): void {
    try {
      const value = read()
      if (value !== undefined && value !== null) this.filled.set(name, write(value))
    } catch (failure) {
      log(`bugreport: ${name} failed: ${failure}`)
    }
  }
}

function putGate(fields: Fields): void {
  fields.json('vt_plays', () => wsGate.get('_me.plays'))
  fields.text('vt_gate_summary', () => wsGate.summary())
  // The text may be cut in the middle and then no longer parses as JSON, so it is put as text. The
  // inner catch makes a failure the value of the field, where put would leave the field out.
  fields.text('vt_gate_report', () => {
    try {
      const text = JSON.stringify(wsGate.report())
      return text.length > LONGEST_GATE_REPORT ? `${text.slice(0, LONGEST_GATE_REPORT)}…` : text
    } catch (failure) {
      return `report() failed: ${failure}`
    }
  })
}

function putPage(fields: Fields): void {
  const dark = matchMedia('(prefers-color-scheme: dark)').matches
  fields.text('uptime', () => `${(Date.now() - env.STARTTIME) / 1000}s`)
  fields.text('vt_standalone', () => env.STANDALONE)
  // Reads like "true. My selection is null" when no theme is stored.
  fields.text('vt_darkmode', () => `${dark}. My selection is ${stored.get('screentheme') ?? null}`)
  fields.text('vt_browser', browserLine)
  fields.text('vt_naviapp', () => `${navigator.appName} ${navigator.appVersion}`)
  fields.text('vt_useragent', () => navigator.userAgent)
  fields.json('vt_useragentdata', () => (navigator as BrandedNavigator).userAgentData?.toJSON())
  fields.json('vt_languages', () => navigator.languages)
  fields.text('vt_url', () => location.href)
  fields.text('vt_screen', () => `${screen.width}x${screen.height}`)
  fields.text('vt_sizewindow', () => `${innerWidth}x${innerHeight}`)
  fields.text('vt_innerWidth', () => innerWidth)
  fields.text('vt_innerHeight', () => innerHeight)
  fields.text('vt_sizebody', () => `${document.body.clientWidth}x${document.body.clientHeight}`)
  // Where visualViewport is null, the null passes through and the field is left out.
  fields.text('vt_viewport', () => visualViewport && `${visualViewport.width} : ${visualViewport.height}`)
  fields.text('vt_ratio', () => devicePixelRatio || 1)
  fields.text('vt_rem', () => getComputedStyle(document.documentElement).fontSize)
  fields.text('vt_fontfamily', () => getComputedStyle(document.documentElement).fontFamily)
}

function putTable(fields: Fields): void {
  for (const name of ['vt_cardsize', 'vt_pokerlayout', 'vt_layout'] as const) {
    fields.json(name, () => factFor(name))
  }
  // The game writes into a form of its own. If it throws halfway, the entries it had already added
  // are still copied below.
  const form = new FormData()
  try {
    gameOnTop()?.bugReportData?.(form)
  } catch (failure) {
    // A broken table is what many reports are about.
    log(`bugreport: table failed: ${failure}`)
  }
  for (const [name, value] of form) fields.text(name, () => value)
}

function putUser(fields: Fields, { isForced }: ReportStart, core: Readonly<CoreState> | undefined): void {
  fields.text('vt_uname', () => nameOfUser())
  // A report that the user sends carries the user's own id. A forced one gets the reports account
  // further down, with the real id in realuin.
  if (!isForced && session.uid) fields.text('vt_uid', () => session.uid)
  fields.json('vt_auth', () => core?.auth)
  fields.json('vt_params', () => core?.params)
  fields.json('vt_myself', () => env.myself)
  fields.json('vt_localstorage', () => contentOf(stored))
  fields.json('vt_sessionstorage', () => contentOf(tabStored))
  // A key "x" becomes "vt_x" and replaces a field of that name put before. The forced fields come
  // after this loop, so their vt_uid wins.
  for (const [key, value] of Object.entries(core?.petitionData ?? {})) fields.text(`vt_${key}`, () => value)
  if (!isForced) return
  fields.text('assign_to', () => deployment.reportsAccount)
  fields.text('vt_uid', () => deployment.reportsAccount)
  // With nobody signed in this is 0, which put keeps.
  fields.text('realuin', () => session.uid || core?.auth.uid || 0)
}

function putPlace(fields: Fields, core: Readonly<CoreState> | undefined): void {
  fields.text('domain', () => env.DOMAIN)
  fields.text('domainroot', () => env.domainData?.root)
  fields.text('magicdomain', () => env.MAGICDOMAIN)
  fields.json('viewRoom', () => factFor('viewRoom'))
  if (core) {
    // A location of 12345 adds "/tour/12345", unless a tour address is already known. This has to
    // come before the loop that copies petitionUrls, or the address would miss this report.
    if (Number(core.location) > 10_000 && !petitionUrls.has('tour')) petitionUrls.set('tour', `/tour/${core.location}`)
    fields.text('_url_pathprefix', () => core.pathPrefix)
  }
  for (const [name, address] of petitionUrls) fields.text(`_url_${name}`, () => address)
  // Put after the loop, so the current address wins over an entry named "location".
  fields.text('_url_location', () => location.href)
}

function putBuild(fields: Fields): void {
  const app = appInfo()
  const device = bridge()?.device
  fields.text('app', () => app && `${app.name} ${app.packageName}. Version ${app.version} build ${app.build}`)
  fields.text('vt_deviceuuid', () => device?.uuid)
  fields.json('vt_device', () => device)
  if (env.ZENTOLA || getBrowserName().includes('zentola')) fields.text('ns', () => 4)
  fields.text('scriptpath', () => {
    // Cuts each address after its last slash, so "/js/main.js" gives "/js/". Inline scripts have
    // an empty src and are filtered out, and the Set names each folder once.
    const folders = Array.from(document.scripts, ({ src }) => src.replace(/[^/]*$/, '')).filter(Boolean)
    return [...new Set(folders)].join(', ')
  })
  fields.text('halvexpath', () => env.HALVEXPATH)
  fields.text('vt_halvexversion', () => env.HALVEXVERSION)
  fields.text('halvexstable', () => env.HALVEXSTABLEVERSION)
  if (kobrSettings.readFailure) fields.text('nolocalstorage', () => true)
  fields.json('startAttributes', () => kobrSettings.startAttributes)
  // An empty log would be stored as an empty field, so it is turned into undefined.
  fields.text('perfomance', () => perfomanceLog() || undefined)
  fields.json('vt_timing', () => {
    const marks = performance.getEntriesByType('mark').slice(0, MOST_MARKS)
    // The defaults turn a missing fact into null, which keeps its key in the JSON, where undefined
    // would drop it.
    const [reveal = null, model = null] = [factFor('reveal'), factFor('model')]
    if (marks.length === 0 && !reveal && !model) return undefined
    const gate = wsGate.report().timings.first ?? null
    // A mark "x" at 1234.6 ms is written as "1235 x".
    return { marks: marks.map(({ startTime, name }) => `${Math.round(startTime)} ${name}`), reveal, gate, model }
  })
}

function nameOfUser(): unknown {
  // An empty name counts as missing here, so the id is the last resort.
  if (session.uid) return factFor('vt_uname') || document.body.dataset.showname || session.uid
  if (env.LOCALTEST) return 'WEB debug'
  return env.DEBUG ? 'WEB test' : 'WebGuest'
}

function contentOf<Keys>(store: Storage<Keys>): Record<string, string | undefined> {
  // Makes a plain object of the store, which the mask can take as JSON.
  return Object.fromEntries(store.keys().map(key => [key, store.get(key as keyof Keys & string)]))
}
