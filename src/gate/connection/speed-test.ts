import type { End } from '../../base/scope'
import type { Tools } from '../tools'
import type { Target } from '../types'
import { bury } from './early'
import type { TargetList } from './targets'

/** Measures the addresses that are not in use now and then, for the next page load to choose well. */
export class SpeedTest {
  private stopNext: End | undefined

  constructor(
    private readonly tools: Tools,
    private readonly targets: TargetList,
  ) {}

  start(): void {
    const { clock, settings, wire } = this.tools
    this.stopNext?.()
    if (settings.retestIntervalMs === 0 || this.targets.size < 2) return
    this.stopNext = clock.after(settings.retestIntervalMs, () => {
      if (wire.connected) for (const each of this.targets.all) if (each !== this.targets.current) this.measure(each)
      this.start()
    })
  }

  measured(target: Target, ms: number): void {
    this.targets.recordSpeed(target.url, ms)
    this.tools.journal.events.emit('speedtest', { url: target.url, ms })
  }

  private measure(target: Target): void {
    const { clock, settings, page } = this.tools
    const startedAt = clock.now()
    try {
      const socket = page.openSocket(target.url, settings.subprotocol)
      const stopTimer = clock.after(settings.raceWindowMs, () => bury(socket))
      socket.onopen = () => {
        stopTimer()
        this.measured(target, clock.now() - startedAt)
        bury(socket)
      }
    } catch {
      // An address that cannot be dialled has no speed.
    }
  }
}
