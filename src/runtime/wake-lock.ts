import { messageOf } from '../base/failure'
import { log } from '../base/log'

/** Keeps the screen on while somebody plays. A platform that refuses is no trouble. */
class WakeLock {
  private wanted = false
  private asking = false
  private held: WakeLockSentinel | undefined

  async request(): Promise<void> {
    this.wanted = true
    if (this.held || this.asking) return
    this.asking = true
    try {
      const lock = await navigator.wakeLock.request('screen')
      this.held = lock
      // The platform takes the lock back by itself when the page is hidden.
      lock.addEventListener('release', () => {
        if (this.held === lock) this.held = undefined
      })
      log('Wakelock requested')
    } catch (failure) {
      log(`Wakelock refused: ${messageOf(failure)}`)
    }
    this.asking = false
    // The player may have left the table meanwhile.
    if (!this.wanted) await this.release()
  }

  async release(): Promise<void> {
    this.wanted = false
    const lock = this.held
    if (!lock) return
    this.held = undefined
    await lock.release().catch(() => {})
    log('Wakelock released')
  }
}

export const wakeLock = new WakeLock()
