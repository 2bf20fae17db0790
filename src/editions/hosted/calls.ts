/*
 * Sends a named operation on its way and repeats it where that can help. `routeCall` picks the
 * path by the name's prefix; `callGateway` tries once more after a cold start, and once more with
 * a new token when the refusal speaks of the bot challenge. Everything outward goes through the
 * `CallWorld` that is passed in, so this code keeps no state of its own.
 */
import { type Clock, sleep } from '../../base/clock'
import { log } from '../../base/log'
import { recordOf, textOf } from '../../gate/read'
import { failed, type HostedError, type Result } from './rest'

/** What a named operation needs on its way. */
export interface CallWorld {
  clock: Clock
  isAnon(): boolean
  rpc(name: string, args: object): PromiseLike<Result>
  invoke(name: string, body: object): Promise<Result>
  hasPass(): boolean
  dropPass(): void
  /** A token of the bot challenge; nothing when it was not passed. */
  getToken(): Promise<string | undefined>
  verificationFailed(): void
}

const GATEWAY = /^(?:admin|premium|secure|auth)_/
/**
 * These go through the gateway without a challenge token and are not repeated for want of one.
 */
const EXEMPT = /^(?:admin|auth|premium)_|^secure_report_petition$/
const COLD_PAUSE = 800

/** Runs an operation by its name, which tells whether a function behind the gateway or the database does it. */
export async function routeCall(world: CallWorld, name: string, args: object = {}): Promise<Result> {
  if (name.startsWith('auth_') && world.isAnon()) {
    log(`supa: ${name} skipped, the anonymous session has no identity`)
    return failed({ message: 'anonymous session', anonymous: true })
  }
  // `{ id: 1 }` becomes `{ p_id: 1 }`. The challenge token is added later and so keeps its plain
  // name.
  const prefixed = Object.fromEntries(Object.entries(args).map(([key, value]) => [`p_${key}`, value]))
  return GATEWAY.test(name) ? callGateway(world, name, prefixed) : world.rpc(name, prefixed)
}

async function callGateway(world: CallWorld, name: string, args: object): Promise<Result> {
  const invoke = (token?: string) =>
    world.invoke(`api-gateway/${name}`, { ...args, ...(token && { turnstile_token: token }) })
  const isExempt = EXEMPT.test(name)
  const token = isExempt || world.hasPass() ? undefined : await world.getToken()
  let result = await invoke(token)
  if (result.error && isCold(result.error)) {
    log(`supa: ${name} is starting cold, once more`)
    await sleep(COLD_PAUSE, world.clock)
    result = await invoke(token)
  }
  if (!result.error) return result
  // Must come before `isTakenForBot`, which searches the `detail` that is filled in here.
  await readDetail(name, result.error)
  if (isExempt || !isTakenForBot(result.error)) return result

  world.dropPass()
  const fresh = await world.getToken()
  if (fresh) {
    log(`supa: ${name} again, with a new challenge token`)
    result = await invoke(fresh)
  }
  // Also reached when no fresh token came: `result` is then still the first refusal.
  if (result.error) world.verificationFailed()
  return result
}

const statusOf = (error: HostedError) => error.context?.status ?? error.status ?? 0

const isCold = (error: HostedError) =>
  [502, 503].includes(statusOf(error)) || error.message.includes('invalid response')

const isTakenForBot = (error: HostedError) =>
  [400, 401, 403].includes(statusOf(error)) && /bot|turnstile|pass/i.test(error.detail ?? '')

async function readDetail(name: string, error: HostedError): Promise<void> {
  // Reads a clone, so the body of `context` stays readable for the caller. A body that isn't JSON
  // leaves `detail` unset.
  const body: unknown = await error.context
    ?.clone()
    .json()
    .catch(() => undefined)
  const detail = textOf(recordOf(body).error)
  if (!detail) return
  error.detail = detail
  log(`supa: ${name} refused with ${statusOf(error)}: ${detail}`)
}
