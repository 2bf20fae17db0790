import { env } from '../../base/env'
import { log } from '../../base/log'
import { hasApi } from '../../base/params'
import { appInfo, bridge } from '../../base/phone-app'
import { place } from '../../base/place'
import { untilAnswered } from '../../base/retries'
import { slot } from '../../base/slots'
import { recordOf } from '../../gate/read'
import { asker } from '../../gate/session'
import { phrases } from '../../lang/active'
import { updateOrigin } from '../../runtime/badges/bindings'
import { beforeChange } from '../../runtime/kit/press'
import { toast } from '../../runtime/kit/windows'
import { dropWaitingSpinners } from '../../runtime/waiting'
import { planApiReply, readPageActions } from './api-reply'
import { carryOut } from './effects'
import { changePage } from './page-actions'
import { notAuthorized } from './refusal'

declare module '../../base/slots' {
  interface Slots {
    /** Renews the authorization from the long token kept on this device. */
    restoreAuthorization(): Promise<boolean>
  }
}

/** What every endpoint may answer; each adds fields of its own. */
export interface ApiReply {
  ok?: unknown
  error?: string
  /** The result, wherever the reply held it. */
  data?: unknown
  readonly [field: string]: unknown
}

/**
 * "internal": a call that the client makes by itself: needs no authorization, shows no error.
 * An element: the target of the page actions in the reply. Form data: an upload.
 */
export type ApiMode = 'internal' | Element | FormData

export interface ApiOptions {
  /** Title of a club's deposit window when the reply gives no reason to pay. */
  needcrells_title?: string
  /** The reply sent the user to the shop: for callers that must tell this from a lost reply. */
  diverted?(): void
  /** The reply was followed, and led to another page or took an element away. */
  left?(): void
  /** No answer came. */
  lost?(): void
}

let waiting = 0

/** How many requests are sent and not yet answered. */
export const apiWaitingRequests = (): number => waiting

/**
 * Asks the HTTP API: API('/get_head', { ids: ['17'] }, 'internal'). Undefined stands for every failure, and for a
 * reply that sent the user elsewhere (to the shop, to another place) instead of giving a result.
 */
export async function API(
  path: string,
  fields?: object,
  mode?: ApiMode,
  options: ApiOptions = {},
): Promise<ApiReply | undefined> {
  const endpoint = path.startsWith('/') ? path : `/${path}`
  if (!env.APIURL || isRefusedHere(endpoint)) return undefined
  const internal = mode === 'internal'
  if (!env.AUTH && !internal && !isOpen(endpoint)) return undefined

  const from = place()
  const isStillHere = asker()
  const request = { ...fields, ...commonFields() }
  log(`API: ${endpoint}/${JSON.stringify(request, endpoint === '/signup' ? withoutCode : withoutCard)}`)
  const reply = await post(endpoint, request, mode instanceof FormData ? mode : undefined)
  // Whoever pressed something is told; what the client asks by itself is its own matter.
  if (reply === undefined && !internal && !env.UNLOAD) toast('{Noanswertryagain}')
  if (reply === undefined) options.lost?.()
  if (!reply) return undefined

  // One that was replaced meanwhile is no longer ours to renew or forget.
  const isCurrent = request.authorization === (env.AUTH ?? null)
  if (reply.error === 'notauthorized') {
    if (isCurrent) void apiAuthorizationFailed()
    if (!internal) toast(notAuthorized())
  }
  const plan = planApiReply(reply, { internal, title: options.needcrells_title, showCodes: env.LOCALTEST })
  if (isStillHere()) carryOut(plan.effects, from)
  if (plan.diverted) return void options.diverted?.()
  const target = typeof mode === 'object' && !(mode instanceof FormData) ? mode : undefined
  if (changePage(readPageActions(reply.actions), target) === 'left') return void options.left?.()
  for (const [origin, record] of Object.entries(recordOf(reply.updatedata))) updateOrigin(origin, recordOf(record))
  return { ...reply, data: reply.data || reply.result || reply.payload }
}

/** What the client asks or tells by itself. `isLost`: another try may bring an answer, which a refusal is too. */
export async function askQuietly(path: string, fields: object): Promise<{ reply?: ApiReply; isLost: boolean }> {
  let isLost = false
  const reply = await API(path, fields, 'internal', { lost: () => (isLost = true) })
  if (!reply) return { isLost }
  // That one is being renewed.
  return { reply, isLost: reply.error === 'notauthorized' }
}

/**
 * The same for what would be wrong all evening without an answer: asks again in growing pauses, for as long as it
 * `isWanted`.
 */
export async function askUntilAnswered(
  path: string,
  fields: object,
  isWanted: () => boolean,
): Promise<ApiReply | undefined> {
  const ask = async () => {
    const answer = await askQuietly(path, fields)
    return answer.isLost ? undefined : answer
  }
  return (await untilAnswered(ask, isWanted))?.reply
}

/** The code of a confirmation letter signs in like a password; elsewhere codes are no secrets. */
const withoutCode = (name: string, value: unknown) => (name === 'code' ? '[redacted]' : value)

/** A payment method's nonce pays like the card. */
const withoutCard = (name: string, value: unknown) => (name === 'nonce' ? '[redacted]' : value)

/** A feature that calls the API where there is none is told on. */
function isRefusedHere(endpoint: string): boolean {
  if (hasApi()) return false
  log(`API: legacy ${endpoint} skipped — supabase project`)
  slot('bugReport')?.(`legacy api: ${endpoint.split('?')[0]} called in supabase project`)
  return true
}

/** Endpoints for people who are not signed in. */
const isOpen = (endpoint: string) =>
  endpoint.startsWith('/sign') || endpoint === '/remind' || endpoint.includes('localhost')

/** What every request tells of the device and the page. */
function commonFields(): Record<string, unknown> {
  const phone = bridge()?.device
  const app = appInfo()
  return {
    uuid: env.UUID,
    authorization: env.AUTH ?? null,
    device: phone ?? browserPlatform(),
    ...(env.HALVEXPATH && { halvexpath: env.HALVEXPATH }),
    ...(phone && { deviceuuid: phone.uuid, platform: phone.platform }),
    ...(phone?.isVirtual && { virtual: true }),
    ...(app && { version: app.version, build: app.build, packagename: app.id }),
    lang: phrases.language || navigator.language || 'en',
    timezone: env.TIMEZONE,
    referer: location.href,
    ...(env.LOCALTEST && { testmode: true }),
  }
}

function browserPlatform(): string | undefined {
  const { userAgentData, platform } = navigator as Navigator & { userAgentData?: { platform?: string } }
  return userAgentData?.platform || platform || undefined
}

/** A line that went dead may keep a request for many minutes. Uploads take the time that they need. */
const ANSWER_LIMIT = 60_000

/** Undefined when no answer came, null for one that says nothing. */
async function post(endpoint: string, request: object, form?: FormData): Promise<ApiReply | null | undefined> {
  const json = JSON.stringify(request)
  form?.set('json', json)
  const content = form
    ? { body: form }
    : { body: json, headers: { 'Content-Type': 'application/json' }, signal: AbortSignal.timeout(ANSWER_LIMIT) }
  waiting++
  const answer = await fetch(env.APIURL + endpoint, { method: 'POST', mode: 'cors', ...content }).catch(() => undefined)
  dropWaitingSpinners('api')
  waiting--
  if (!answer?.ok) return undefined
  try {
    const reply: unknown = await answer.json()
    beforeChange()
    return reply !== null && typeof reply === 'object' ? (reply as ApiReply) : null
  } catch {
    log(`Failed fetch ${endpoint}/ { ${JSON.stringify(request, withoutCard)} }`)
    return undefined
  }
}

const RENEWAL_PAUSE = 30_000
let lastRenewal = 0

/** The service no longer accepts the authorization: renews it, or forgets it when that fails. */
async function apiAuthorizationFailed(): Promise<void> {
  if (env.LOCALTEST || Date.now() - lastRenewal < RENEWAL_PAUSE) return
  lastRenewal = Date.now()
  if (await slot('restoreAuthorization')?.()) log('API: authorization silently restored')
  else await slot('clearAuthorization')?.('api')
}
