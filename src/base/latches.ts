/** Conditions that others wait for: each is set or not, and a set one lets everybody through at once. */
class Latches<Name extends string = string> {
  private readonly held = new Map<Name, true | Set<() => void>>()

  waitFor(name: Name): Promise<void> {
    const state = this.held.get(name)
    if (state === true) return Promise.resolve()
    const waiters = state ?? new Set<() => void>()
    this.held.set(name, waiters)
    return new Promise(resolve => waiters.add(resolve))
  }

  set(name: Name, on: boolean): void {
    const state = this.held.get(name)
    if (on) {
      this.held.set(name, true)
      if (state instanceof Set) for (const resolve of state) resolve()
    } else if (state === true) {
      this.held.delete(name)
    }
  }
}

const latches = new Latches()

/** Resolves once the condition holds; "connected" follows the gate, "lobby" holds once that stands. */
export const waitFor = (name: string): Promise<void> => latches.waitFor(name)

export const eventStatus = (name: string, on: boolean): void => latches.set(name, on)
