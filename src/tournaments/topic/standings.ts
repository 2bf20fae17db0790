import { log } from '../../base/log'

/** One entry in the standings. */
export interface Standing {
  id: string
  score: string
  /** Deals played; undefined when the standings do not tell. */
  played: number | undefined
  /** The places that its tie group covers. */
  place: number
  lastPlace: number
  isFirstOfGroup: boolean
}

/** Reads "12:61.5:24 7:58.1:24,9:58.1:24": tie groups, best first. A placing has the same form without scores. */
export function readStandings(text: string): Standing[] {
  const standings: Standing[] = []
  let place = 1
  for (const group of text ? text.split(' ') : []) {
    const items = group.split(',')
    const start = standings.length
    for (const item of items) {
      const [id, score = '', played] = item.split(':')
      if (!id) continue
      standings.push({
        id,
        score,
        played: played ? Number(played) || 0 : undefined,
        place,
        lastPlace: place + items.length - 1,
        isFirstOfGroup: standings.length === start,
      })
    }
    place += items.length
  }
  return standings
}

/** "4", or "2–3" for a tie. */
export const placeText = ({ place, lastPlace }: Standing): string =>
  lastPlace > place ? `${place}–${lastPlace}` : String(place)

const PERCENT_KINDS = ['mp', 'matchpoints', 'percent', 'pct', '%']
const POINT_KINDS = ['imp', 'imps', 'butler', 'cross', 'total']

/**
 * Whether scores are percentages: by the tournament's kind of score, else by how they look. Without a kind, the points of
 * three won games at chess would look like 3%.
 */
export function arePercentages(scoring: string, standings: readonly Standing[], game = ''): boolean {
  const kind = scoring.toLowerCase()
  if (PERCENT_KINDS.includes(kind)) return true
  if (POINT_KINDS.includes(kind)) return false
  if (kind) log(`ranking: unknown kind of score "${scoring}"`)
  else if (game && game !== 'bridge') return false
  const scores = standings.map(({ score }) => score).filter(Boolean)
  const fits = (score: string) => !/^[+-]/.test(score) && Number(score) >= 0 && Number(score) <= 100
  return scores.every(fits) && scores.some(score => Number(score) > 0)
}
