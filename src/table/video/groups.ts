/** A seat, -1 for none. */
export type Place = number | 'teacher'

/** The seats that somebody on this place sees and hears: "13". Undefined when they see everybody. */
export function groupOf(groups: readonly string[], place: Place): string | undefined {
  if (groups.length === 0 || place === 'teacher' || place < 0) return undefined
  return groups.find(group => group.includes(String(place))) ?? String(place)
}

export const isInGroup = (group: string | undefined, place: Place): boolean =>
  group === undefined || place === 'teacher' || place < 0 || group.includes(String(place))
