import { numberOf, recordOf } from '../../gate/read'
import { readSeats } from '../records'

export interface Reader {
  /** Negative for a watcher. */
  readonly myPlace: number
  readonly isPlayer: boolean
  readonly maxPlayers: number
}

/** Whether a line of the table's chat is meant for the reader: "rho" and "lho" go to the writer's neighbours. */
export function isChatVisible(message: unknown, { myPlace: me, isPlayer, maxPlayers: count }: Reader): boolean {
  if (!message) return false
  const { type, pos, toplaces } = recordOf(message)
  const writer = numberOf(pos) ?? Number.NaN
  if (type === 'kibi' && isPlayer) return false
  if (me < 0 || me === writer) return true
  if (toplaces && !readSeats(toplaces).includes(me)) return false
  if (type === 'opps') return writer % 2 !== me % 2
  if (type === 'lho') return me === (writer + 1) % count
  return type !== 'rho' || me === (writer - 1 + count) % count
}
