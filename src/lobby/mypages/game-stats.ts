import { listOf, numberOf, recordOf, textOf } from '../../gate/read'

/** How the user has played one game. */
export interface GameStat {
  id: string
  rating: string
  games: number
  /** In milliseconds. */
  last: number | undefined
}

/** The service has four names for it, and gives seconds, milliseconds or a written date. */
function lastGameDate({ last, lastgame, last_game, lastdate }: Readonly<Record<string, unknown>>): number | undefined {
  const given = last || lastgame || last_game || lastdate
  const number = numberOf(given)
  const time = number === undefined ? Date.parse(textOf(given) ?? '') : number < 1e11 ? number * 1000 : number
  return Number.isNaN(new Date(time).getTime()) ? undefined : time
}

/** The latest first; games without a date after them, the most played first. */
export function readGameStats(value: unknown): GameStat[] {
  return listOf(value)
    .map(recordOf)
    .map(entry => ({
      id: textOf(entry.id)?.toLowerCase() ?? '',
      rating: textOf(entry.rating) ?? '–',
      games: numberOf(entry.games) ?? 0,
      last: lastGameDate(entry),
    }))
    .sort((one, other) => (other.last ?? 0) - (one.last ?? 0) || other.games - one.games)
}
