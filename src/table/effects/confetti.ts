/*
 * Throws confetti over the whole page from the launcher's default spot, from a random spot for a
 * finished puzzle, or from a player's avatar or side of the table. A request first passes the
 * history, which drops one already noted; its settings are then worked out and handed to a
 * launcher that is built on first use and shared by later calls. A failure is logged instead of
 * thrown, and it clears the launcher so that the next request builds a new one.
 */
import type { CreateTypes, Options, Shape } from 'canvas-confetti'
import { type Clock, sleep, systemClock } from '../../base/clock'
import { log } from '../../base/log'
import { importQuietly } from '../../runtime/modules/loader'
import { centreOf } from './arrow'
import type { SeatedTable } from './thanks'

/** Further fields are settings of the burst. */
export interface ConfettiRequest extends Options {
  /** "win", "puzzledone", or "GLP" for a wish of good luck. */
  code?: string | undefined
  game?: SeatedTable | undefined
  plno?: number | string | undefined
  dealno?: number | string | undefined
  /** Bursts also when the same was asked within the last minute. */
  force?: boolean | undefined
  repeat?: number | undefined
}

const importConfetti = () => import('canvas-confetti')

const REMEMBERED_MS = 60_000

/** The requests of the last minute: the service echoes what the user has just celebrated. */
export class EffectHistory {
  private readonly untilOf = new WeakMap<object, Map<string, number>>()

  constructor(private readonly clock: Clock) {}

  /** Notes the request, unless it repeats one. */
  repeats({ game, plno, dealno, code }: ConfettiRequest): boolean {
    const now = this.clock.now()
    // Requests without a table share one map, kept under the history itself.
    const owner = game ?? this
    const live = new Map([...(this.untilOf.get(owner) ?? [])].filter(([, until]) => until >= now))
    this.untilOf.set(owner, live)
    // Joined as text: the service writes "3" where the table has 3.
    const key = [plno, dealno, code].join('/')
    // A repeat does not prolong the entry: asked at 0 s and 50 s, the second is dropped, but one
    // at 61 s bursts again.
    if (live.has(key)) return true
    live.set(key, now + REMEMBERED_MS)
    return false
  }
}

const SIDES: Readonly<Record<string, Options>> = {
  bottom: { origin: { x: 0.5, y: 1 }, angle: 90, gravity: 0 },
  top: { origin: { x: 0.5, y: 0 }, angle: -90, gravity: 0 },
  right: { origin: { x: 1, y: 0.5 }, angle: 180, gravity: 0 },
  left: { origin: { x: 0, y: 0.5 }, angle: 0, gravity: 0 },
}

const history = new EffectHistory(systemClock)
/**
 * Holds the promise, not its result, so calls that overlap while the library loads share one
 * canvas.
 */
let launcher: Promise<{ burst: CreateTypes; clover: Shape }> | undefined

export async function makeCool(request?: ConfettiRequest): Promise<void> {
  // A forced request is not noted either, so the same one without force still bursts afterwards.
  if (request && !request.force && history.repeats(request)) return log('Effect repetition')
  try {
    const { burst, clover } = await (launcher ??= makeLauncher())
    const settings = settingsOf(request)
    if (request?.code === 'GLP') {
      const { clientWidth, clientHeight } = document.body
      // The starting speed grows with the page along the line of flight: sideways over a width of
      // 1200 it is 100.
      const reach = settings.angle === 0 || settings.angle === 180 ? clientWidth : clientHeight
      void burst({ shapes: [clover], scalar: 3, spread: 25, ticks: 100, startVelocity: reach / 12, ...settings })
      return
    }
    // The settings are worked out anew for each burst, so the ten of a finished puzzle start from
    // different random spots.
    for (let left = settings.repeat ?? 1; left > 0; left--) {
      void burst(settingsOf(request))
      if (left > 1) await sleep(250)
    }
  } catch (failure) {
    // A rejected promise kept here would make later calls fail without trying again.
    launcher = undefined
    log(`Confetti failed with reason ${failure}`)
  }
}

function settingsOf(request: ConfettiRequest = {}): ConfettiRequest {
  const { code, game, plno } = request
  if (code === 'puzzledone') {
    const origin = { x: Math.random(), y: Math.random() - 0.2 }
    return {
      particleCount: 30,
      startVelocity: 15,
      spread: 360,
      gravity: 0.5,
      ticks: 100,
      origin,
      repeat: 10,
      ...request,
    }
  }
  const seat = Number(plno)
  // Written as a negation so that NaN, from a missing or unreadable number, is caught along with
  // negative seats.
  if (!game || !(seat >= 0)) return request
  const side = SIDES[game.view.getPositionOf(seat) ?? '']
  const avatar = game.seats.players[seat]?.elavatar
  if (!visualViewport || !avatar?.offsetWidth) return { ...side }
  const { x, y } = centreOf(avatar)
  // Pixels become fractions of the viewport: a centre at 300 of 1200 gives 0.25.
  return { ...side, origin: { x: x / visualViewport.width, y: y / visualViewport.height } }
}

async function makeLauncher() {
  const { default: confetti } = await importQuietly(importConfetti, 'confetti')
  const canvas = document.body.appendChild(document.createElement('canvas'))
  canvas.className = 'confetti'
  canvas.style.cssText = 'position:fixed;inset:0;width:100%;height:100%;z-index:1000000;pointer-events:none'
  const burst = confetti.create(canvas, { resize: true, useWorker: false, disableForReducedMotion: true })
  return { burst, clover: confetti.shapeFromText({ text: '🍀', scalar: 3 }) }
}
