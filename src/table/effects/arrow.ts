/*
 * Draws a temporary curved arrow between two places, as an SVG laid over the viewport. Both places
 * are reduced to their centres once, at the call, so the arrow does not follow later movement or
 * scrolling. The curve is drawn by shifting a dash along it, and the head fades in as the curve
 * arrives. Unless sticky, the arrow withdraws and removes itself; otherwise the caller removes it
 * through the result.
 */
import { systemClock } from '../../base/clock'
import { svgElement } from '../../runtime/kit/svg'
import { ended } from './motion'

interface Box {
  x: number
  y: number
  width: number
  height: number
}

export interface ArrowOptions {
  width?: number
  color?: string
  /** The times of growing, standing and withdrawing, and the wait before, ms. */
  grow?: number
  hold?: number
  out?: number
  delay?: number
  /** The arrow stays until it is removed. */
  sticky?: boolean
  onclick?: () => void
}

export function centreOf(place: Element | Box): { x: number; y: number } {
  const { x, y, width, height } = place instanceof Element ? place.getBoundingClientRect() : place
  return { x: x + width / 2, y: y + height / 2 }
}

/** A bent arrow grows from one place to another, and withdraws. */
export function arrowHint(from: Element | Box, to: Element | Box, options: ArrowOptions = {}) {
  const [start, end] = [centreOf(from), centreOf(to)]
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  // Coinciding centres would give length 0 and a division by zero below.
  const length = Math.hypot(dx, dy) || 1
  // The control point stands off the middle by a fifth of the length, at most 40 px: 100 px gives
  // 20, and anything from 200 px gives 40.
  const bend = Math.min(40, length / 5) / length
  const control = { x: start.x + dx / 2 - dy * bend, y: start.y + dy / 2 + dx * bend }
  const d = `M${start.x} ${start.y}Q${control.x} ${control.y} ${end.x} ${end.y}`
  const width = options.width || 6

  const style = 'position:fixed;inset:0;width:100%;height:100%;z-index:99999;overflow:visible;pointer-events:none'
  const svg = svgElement('svg', { class: 'arrowhint', 'aria-hidden': 'true', style }, document.body)
  svg.style.color = options.color ?? 'var(--color-select, #f90)'
  svg.style.filter = 'drop-shadow(0 1px 2px rgb(0 0 0 / 0.4))'
  const line = { d, fill: 'none', 'stroke-linecap': 'round' }
  // The gap is longer than the curve, so that no round end of the next dash shows.
  const dashes = { pathLength: 1, 'stroke-dasharray': '1 2', 'stroke-dashoffset': 1.01 }
  const curve = svgElement('path', { ...line, ...dashes, stroke: 'currentColor', 'stroke-width': width }, svg)
  // The end tangent of a quadratic curve runs from its control point to its end, so the head
  // follows the bend and not the straight line.
  const angle = (Math.atan2(end.y - control.y, end.x - control.x) * 180) / Math.PI
  const points = `0,0 ${-3 * width},${-1.6 * width} ${-3 * width},${1.6 * width}`
  const transform = `translate(${end.x} ${end.y}) rotate(${angle})`
  const head = svgElement('polygon', { points, transform, fill: 'currentColor', opacity: 0 }, svg)
  // The overlay lets presses through; only this transparent stroke, at least 30 wide, takes them.
  if (options.onclick) {
    const touchable = { stroke: 'transparent', 'stroke-width': Math.max(30, 5 * width), 'pointer-events': 'stroke' }
    svgElement('path', { ...line, ...touchable, cursor: 'pointer' }, svg).addEventListener('click', options.onclick)
  }

  const remove = () => svg.remove()
  const { hold = 450, delay = 0 } = options
  // A grow or out of 0 falls back to 250 here, whereas a hold of 0 is kept.
  const [grow, out] = [options.grow || 250, options.out || 250]
  curve.animate({ strokeDashoffset: [1, 0] }, { delay, duration: grow, easing: 'ease-out', fill: 'forwards' })
  head.animate({ opacity: [0, 1] }, { delay: delay + grow - 60, duration: 120, fill: 'forwards' })
  if (!options.sticky) {
    const leaving = { delay: delay + grow + hold, duration: out, fill: 'forwards' } as const
    // Going on to -1 moves the dash off the far end, so the tail vanishes first.
    curve.animate({ strokeDashoffset: [0, -1] }, { ...leaving, easing: 'ease-in' })
    void ended(head.animate({ opacity: [1, 0] }, leaving)).then(remove)
    // Removes the arrow by clock too, by default after 250 + 450 + 250 + 500 = 1450 ms. A second
    // removal does nothing.
    systemClock.after(leaving.delay + out + 500, remove)
  }
  return { remove, svg }
}
