import { beforeChange } from '../../runtime/kit/press'
import type { Game } from '../game'
import type { RawRoute, RouteOwner, RouteTable } from '../routes'

/** What puts other buttons before the user. */
const RECORDS = [
  ...['move', 'onemove', 'openmove', 'bidbox', 'onebidbox', 'prebuttons'],
  ...['dialog', 'inquiry', 'waitcontinue', 'draw', 'resign', 'giveup', 'cube'],
  ...['state', 'strstate', 'paused', 'indeal', 'outs', 'players'],
]

/** Hears them before all other parts: a press that was meant for the former buttons does not count for the new ones. */
export class Presses implements RouteOwner {
  readonly _route: RouteTable

  constructor(table: Pick<Game, 'areas'>) {
    const hear: RawRoute = () => beforeChange(table.areas.playArea)
    this._route = Object.fromEntries(RECORDS.map(record => [record, hear]))
  }
}
