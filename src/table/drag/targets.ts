export interface Point {
  x: number
  y: number
}

/** A target with its box as it was last measured. */
export interface Measured<T> {
  target: T
  box: { left: number; right: number; top: number; bottom: number }
}

/** The first target that holds the point, else the nearest one within the tolerance. */
export function finddroptarget<T>(targets: readonly Measured<T>[], { x, y }: Point, tolerance = 0): T | undefined {
  let best: { target: T; distance: number } | undefined
  for (const { target, box } of targets) {
    if (x >= box.left && x <= box.right && y >= box.top && y < box.bottom) return target
    const distance = Math.hypot(Math.max(box.left - x, 0, x - box.right), Math.max(box.top - y, 0, y - box.bottom))
    if (tolerance > 0 && distance <= tolerance && distance < (best?.distance ?? Infinity)) best = { target, distance }
  }
  return best?.target
}
