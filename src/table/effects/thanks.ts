/*
 * Sends a sign from one player's avatar to those of others, as a fixed element for each receiver
 * that removes itself after landing. Boxes are measured once at the start, and the distance
 * between their centres is shaped into the frames of a curved path. A sender without a visible box
 * stops the whole flight, a receiver without one only its own.
 */
import { systemClock } from '../../base/clock'
import { clamp } from '../../base/numbers'
import { construct } from '../../runtime/kit/construct'
import { prefersStillness } from '../../runtime/kit/visibility'
import { centreOf } from './arrow'
import { ended } from './motion'

/** What effects need of a table: where its people sit. */
export interface SeatedTable {
  readonly seats: {
    readonly players: readonly ({ readonly elavatar: HTMLElement } | undefined)[]
  }
  readonly view: {
    getPositionOf(seat: number): string | undefined
  }
}

/** A sign flies in an arc from one seat to each of the others. */
export function flyThanks(table: SeatedTable, from: number, to: readonly number[], symbol = '🙏'): void {
  const boxOf = (seat: number) => table.seats.players[seat]?.elavatar.getBoundingClientRect()
  const sender = boxOf(from)
  if (document.hidden || prefersStillness() || !sender?.width) return
  const size = clamp(0.8 * sender.height, 24, 48)
  const start = centreOf(sender)
  to.map(boxOf).forEach((receiver, index) => {
    if (!receiver?.width) return
    const end = centreOf(receiver)
    const sign = construct('.flyingthanks', document.body)
    sign.textContent = symbol
    sign.style.cssText = `position:fixed;left:${start.x - size / 2}px;top:${start.y - size / 2}px;width:${size}px;
      height:${size}px;font-size:${0.8 * size}px;line-height:${size}px;text-align:center;z-index:1000001;
      pointer-events:none;filter:drop-shadow(0 2px 3px rgb(0 0 0 / 0.35))`
    // The backward fill keeps a waiting sign at its first, transparent frame; otherwise it would
    // stand over the sender during its delay.
    const timing = { duration: 1400, delay: index * 150, easing: 'ease-in-out', fill: 'backwards' } as const
    void ended(sign.animate(arc(end.x - start.x, end.y - start.y), timing)).then(() => sign.remove())
    // Takes the sign away even if its animation has not ended by then; a second removal does
    // nothing.
    systemClock.after(3000, () => sign.remove())
  })
}

/**
 * The middle is pushed aside by a third of the distance: for dx 300 and dy 0 it lies at 150, -100,
 * above the line. A steep flight bends to the right instead: dx 0 and dy 300 give 60, 150.
 */
function arc(dx: number, dy: number): Keyframe[] {
  const bend = Math.hypot(dx, dy) / 3
  const isSteep = Math.abs(dy) > Math.abs(dx)
  const at = (offset: number, x: number, y: number, scale: number, opacity: number) => ({
    offset,
    opacity,
    transform: `translate(${x}px, ${y}px) scale(${scale})`,
  })
  return [
    at(0, 0, 0, 0.4, 0),
    at(0.12, 0, 0, 1, 1),
    at(0.55, dx / 2 + (isSteep ? 0.6 * bend : 0), dy / 2 - (isSteep ? 0 : bend), 1.25, 1),
    at(0.85, dx, dy, 1, 1),
    at(1, dx, dy, 1.8, 0),
  ]
}
