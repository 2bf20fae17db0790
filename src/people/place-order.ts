import { recordOf, textOf } from '../gate/read'
import { scoreOf } from './where'

/** The order of people who do nothing in particular, or of whom nothing is known. */
export const NOWHERE = 3

/**
 * Orders people by what they do: those who play first, then those at tournaments and tables, then the others. Once
 * everybody's place is known only a person who starts to play moves, to the top; the list keeps still otherwise.
 */
export class PlaceOrder {
  private readonly playing = new Set<string>()
  private readonly arrived = new Set<string>()
  /** Somebody's place is still to come. */
  pending = true
  private top = 0

  /** Forgets everybody. */
  reset(): void {
    this.playing.clear()
    this.arrived.clear()
    this.pending = true
  }

  /** The places of all, by id, after a person's place has changed: gives the new orders. */
  placeChanged(id: string, places: ReadonlyMap<string, unknown>): Map<string, number> {
    this.arrived.add(id)
    if (this.pending) {
      this.pending = [...places.keys()].some(each => !this.arrived.has(each))
      return this.orderAll(places)
    }
    const started = this.notePlaying(id, places.get(id))
    return new Map(started ? [[id, --this.top]] : [])
  }

  orderAll(places: ReadonlyMap<string, unknown>): Map<string, number> {
    this.top = 0
    return new Map(
      [...places].map(([id, where]) => {
        this.notePlaying(id, where)
        return [id, rankOf(where)]
      }),
    )
  }

  /** Whether the person has just begun to play. */
  private notePlaying(id: string, where: unknown): boolean {
    const played = this.playing.has(id)
    const plays = scoreOf(where) !== ''
    if (plays) this.playing.add(id)
    else this.playing.delete(id)
    return plays && !played
  }
}

function rankOf(where: unknown): number {
  if (scoreOf(where) !== '') return 0
  const location = textOf(recordOf(where).location) ?? ''
  if (/^\/?(?:tour_|t\/)/.test(location)) return 1
  return /^\/?(?:game_|g\/)/.test(location) ? 2 : NOWHERE
}
