/** A seat, -1 for none. */
export type Place = number | 'teacher'

/** The seats that somebody on this seat sees and hears: "13". Undefined when they see everybody. */
export function groupOf(groups: readonly string[], seat: Place): string | undefined {
  if (groups.length === 0 || seat === 'teacher' || seat < 0) return undefined
  return groups.find(group => group.includes(String(seat))) ?? String(seat)
}

export const isInGroup = (group: string | undefined, seat: Place): boolean =>
  group === undefined || seat === 'teacher' || seat < 0 || group.includes(String(seat))
