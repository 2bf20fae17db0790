const SLOW = 100
const KEPT_LINES = 300

const lines: string[] = []

/** What was slow so far, for bug reports; the latest part of a long session. */
export const perfomanceLog = (): string => lines.join('\n')

export function startPerformanceLog(): void {
  if (typeof PerformanceObserver === 'undefined') return
  const observer = new PerformanceObserver(list => {
    for (const entry of list.getEntries()) {
      const fetched = (entry as PerformanceResourceTiming).initiatorType === 'fetch'
      if (entry.entryType === 'resource' && !fetched) continue
      if (entry.duration <= SLOW) continue
      lines.push(`[${Math.round(entry.startTime)}] ${entry.entryType}-${entry.name}: ${entry.duration.toFixed(1)}ms`)
    }
    lines.splice(0, lines.length - KEPT_LINES)
  })
  for (const type of ['longtask', 'resource', 'navigation']) {
    if (PerformanceObserver.supportedEntryTypes.includes(type)) observer.observe({ type, buffered: true })
  }
}
