let painted = 0
let watchers = 0

/** Counts the frames that the page paints until the result is called; one loop serves everybody who counts. */
export function countFrames(): () => number {
  const first = painted
  if (watchers++ === 0) requestAnimationFrame(next)
  return () => {
    watchers--
    return painted - first
  }
}

function next(): void {
  painted++
  if (watchers > 0) requestAnimationFrame(next)
}
