import { type Clock, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { showGivenUp } from '../../gate/game-gate'
import { recordOf } from '../../gate/read'
import { wsGate } from '../../gate/ws-gate'
import { carryOut } from './effects'
import { planReply, type Reply, tellsOutage } from './replies'

export type { Reply }

const handled = new WeakSet<object>()
let clock: Clock = systemClock
let lastDo = 0
let lastOutage = 0

/**
 * Sends a command line and shows what the reply asks for: sendCommand('type=friend id=17'). Null stands for every
 * failure. `verb` is another method of the service, or "internal" to keep errors from the user. `kobrCore.do`.
 */
export async function sendCommand(command: string, verb?: string): Promise<Reply | null> {
  return (await attempt(command, verb))?.reply ?? null
}

/** The same for what the client sends by itself: nobody waits for it, so that nobody is told when no answer comes. */
export async function sendUnasked(command: string): Promise<Reply | null> {
  return (await attempt(command, undefined, false))?.reply ?? null
}

/** Sends a command line and tells whether it was done; an empty reply says so too. */
export async function succeeds(command: string): Promise<boolean> {
  const answer = await attempt(command)
  return answer !== undefined && !answer.reply?.error
}

async function attempt(
  command: string,
  verb?: string,
  isAwaited = verb !== 'internal',
): Promise<{ reply: Reply | undefined } | undefined> {
  const quiet = verb === 'internal'
  const method = `ludrano.${quiet || !verb ? 'DO' : verb}`
  lastDo = clock.now()
  try {
    const reply = await wsGate.call(`${method} ${command}`)
    return { reply: showResponse(reply, quiet) as Reply | undefined }
  } catch (failure) {
    const message = messageOf(failure)
    log(`Core.do failed: ${method} ${command}. ${message}`)
    noteOutage(message)
    if (isAwaited) showGivenUp(message)
    return undefined
  }
}

/** A command of the table or lobby, never lost and never done twice: sendPlay('type=sit item=game_31'). */
export function sendPlay(command: string, automatic = false, options?: { quiet?: boolean }): Promise<Reply | false> {
  return wsGate.play(command, automatic, options) as Promise<Reply | false>
}

/** Carries out what a reply asks of the page, once for each reply record, and gives the reply back. */
export function showResponse<T>(reply: T, quiet = false): T {
  if (reply === null || typeof reply !== 'object' || handled.has(reply)) return reply
  handled.add(reply)
  const record = recordOf(reply) as Reply
  noteOutage(record.error)
  carryOut(planReply(record, { me: env.UIN, quiet }), succeeds)
  return reply
}

function noteOutage(text: unknown): void {
  if (tellsOutage(text)) lastOutage = clock.now()
}

/** When the game service was last seen to be away, ms; 0: never. */
export const lastOutageTime = (): number => lastOutage

const ALIVE_EVERY = 10_000
const ALIVE_AFTER = 20_000

/** Tells the service that the user is still here, unless a command did so within the last `ms`. */
export function checkAlive(ms: number): void {
  if (Math.abs(clock.now() - lastDo) >= ms) void sendPlay('type=void', true, { quiet: true })
}

export const registerInGame = (game: string): Promise<Reply | null> => sendCommand(`register g=${game}`)

export function startLiveness(ticking: Clock = systemClock): void {
  clock = ticking
  clock.every(ALIVE_EVERY, () => checkAlive(ALIVE_AFTER))
}
