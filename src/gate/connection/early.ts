import type { EarlySocket } from '../page'
import { listOf, numberOf } from '../read'
import type { Target } from '../types'
import { type GateSocket, OPEN } from './socket'

/** The service forgets a socket that says nothing for so long. */
const IDLE_LIMIT = 45_000

/** An early socket that fits the gate. */
export interface AdoptedSocket {
  socket: GateSocket
  target: Target
  at: number
  openAt: number | undefined
  /** What it received before the gate took it. */
  frames: readonly string[]
}

/** Takes the start page's socket, or gives the reason why it is of no use. */
export function adopt(
  early: EarlySocket & { ws: GateSocket },
  targets: readonly Target[],
  subprotocol: string,
  now: number,
): AdoptedSocket | string {
  const { ws: socket, sub = '', url } = early
  const at = numberOf(early.at) ?? now
  const openAt = numberOf(early.openAt)
  const isOpen = socket.readyState === OPEN
  if (early.dead || socket.readyState > OPEN) return 'closed before connect()'
  if (sub !== subprotocol) return `another subprotocol: ${sub}`
  const target = targets.find(each => each.url === url) ?? targets.find(each => isSameAddress(each.url, String(url)))
  if (!target) return `not one of the addresses: ${url}`
  if (isOpen && now - (openAt ?? at) > IDLE_LIMIT) return 'open and idle too long'
  return { socket, target, at, openAt: isOpen ? (openAt ?? now) : undefined, frames: textsOf(early.buf) }
}

/** Removes a socket's handlers and closes it: nothing more is heard of it. */
export function bury(socket: GateSocket): void {
  socket.onopen = socket.onmessage = socket.onerror = socket.onclose = null
  socket.close()
}

const textsOf = (buffer: unknown) => listOf(buffer).filter(frame => typeof frame === 'string')

function isSameAddress(one: string, other: string): boolean {
  try {
    return new URL(one).href === new URL(other).href
  } catch {
    return false
  }
}
