/*
 * Loads two optional modules on demand and keeps the promise of each, so a record that comes again
 * reuses the load already begun. When the table's scope has ended by the time a module arrives, no
 * instance is made.
 */
import { env } from '../../base/env'
import { loadModule } from '../../runtime/modules/loader'
import type { Missions } from '../../table/windows/missions'
import type { Cards } from './cards'
import type { CardRoutes } from './records'

/** Features that few card tables have: each is loaded and made when its record first comes. */
export class AddOns implements CardRoutes {
  private missions: Promise<Missions | undefined> | undefined
  private professor: Promise<unknown> | undefined

  constructor(private readonly cards: Cards) {}

  route_game(): void {
    const { game, table } = this.cards
    // The professor comes with the game's own flag, or on a `table.ispref` table while debugging.
    if (game.info.gameInfo.raw.canuseprofessor || (table.ispref && env.DEBUG)) this.route_professor()
  }

  route_missions(value: unknown): void {
    const { cards } = this
    this.missions ??= loadModule('mods/missions').then(found =>
      found && !cards.scope.ended ? new found.Missions(cards) : undefined,
    )
    // Values that come while the module loads wait on the same promise, so they are applied in the
    // order of arrival.
    void this.missions.then(missions => missions?.update(value))
  }

  route_professor(): void {
    const { cards } = this
    this.professor ??= loadModule('mods/professor').then(
      found => found && !cards.scope.ended && new found.Professor(cards),
    )
  }
}
