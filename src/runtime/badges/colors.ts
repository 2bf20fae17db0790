import { markup } from '../../base/markup'

/** From the weakest group to the strongest. */
const GROUPS = [
  'hsl(140 45% 42%)',
  'hsl(190 60% 42%)',
  'hsl(235 60% 55%)',
  'hsl(280 50% 50%)',
  'hsl(30 85% 50%)',
  'hsl(0 70% 50%)',
]
const ALONE = GROUPS[2]!
const UNRATED = 'hsl(0 0% 55%)'
/** Ratings that differ by more belong to different groups. */
const GAP = 50

/** A colour for each rating, the same for players of about the same strength. */
export function rankColors(ratings: readonly (number | null | undefined)[]): string[] {
  const sorted = [...new Set(ratings)].filter(rating => typeof rating === 'number' && rating > 0) as number[]
  sorted.sort((a, b) => a - b)
  const groups = new Map<number, number>()
  let group = -1
  sorted.forEach((rating, at) => {
    if (at === 0 || rating - sorted[at - 1]! > GAP) group++
    groups.set(rating, group)
  })
  return ratings.map(rating => {
    const own = groups.get(rating ?? 0)
    if (own === undefined) return UNRATED
    return group === 0 ? ALONE : GROUPS[Math.round((own * 5) / group)]!
  })
}

/** The same text has always the same colour. */
export function seatColor(text: string): string {
  let hue = 0
  for (const character of text) hue = (hue * 31 + character.charCodeAt(0)) % 360
  return `hsl(${hue} 60% 45%)`
}

const expert = (level: string, title: string) => markup`<span class="expert" data-level="${level}">${title}</span>`

/** Marks of strong players, by level. */
export const expertBadge = {
  regional: expert('regional', 'Pro'),
  national: expert('national', 'Master'),
  world: expert('world', 'Legend'),
}
