import { Scope } from './scope'

let current = new Scope()

/**
 * The user's stay where they are. It ends when they go elsewhere, by a press or a link: whatever they had asked for
 * before takes them nowhere any more.
 */
export const place = (): Scope => current

export function leavePlace(): void {
  const left = current
  current = new Scope()
  left.end()
}

/** Where a club is that may be named by its bare number, which by itself would be a room's or a tournament's. */
export const clubPlace = (tid: string): string => (/^\d+$/.test(tid) ? `team_${tid}` : tid)
