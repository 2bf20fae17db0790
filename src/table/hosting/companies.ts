import { innerFields, single } from '../../gate/protocol/command-line'
import { flagOf, listOf, numberOf, readText, recordOf } from '../../gate/read'
import { isMe, session } from '../../gate/session'
import { companyLabel } from '../../lobby/hall/companies'
import type { Game } from '../game'
import { RecentButtons } from './recent'

/** A company that the user chose before the table was there waits so long for it. */
const PENDING_MS = 120_000

/** The others of a company with their seats, counted from 1, so that all sit as before; 0 is any seat. */
export function seatCompany(players: readonly string[], me: string | undefined, myPlace: number, count: number) {
  const mine = players.indexOf(me ?? '')
  const seatOf = (at: number) => (mine < 0 || myPlace < 0 ? 0 : ((((at + myPlace - mine) % count) + count) % count) + 1)
  return players.flatMap((id, at) => (id && id !== me ? [{ id, seat: seatOf(at) }] : []))
}

/** Offers a founder who sits alone to go on with one of their last companies. */
export class Companies {
  private readonly buttons: RecentButtons

  constructor(
    private readonly game: Game,
    holder: HTMLElement,
  ) {
    this.buttons = new RecentButtons(holder, game.scope, {
      game: game.info.gameInfo.type,
      list: 'companies',
      field: 'players',
      most: 2,
      label: players => companyLabel({ players }),
      isUseful: ids => ids.some(id => id && !isMe(id)),
      invite: ({ record }) => void this.invite(record),
    })
  }

  show(on: boolean): void {
    this.buttons.show(on)
    const page = window as { ozuPendingCompany?: unknown }
    if (!on || !page.ozuPendingCompany) return
    const { at, company } = recordOf(page.ozuPendingCompany)
    page.ozuPendingCompany = undefined
    if (this.game.clock.now() - (numberOf(at) ?? 0) < PENDING_MS) void this.invite(recordOf(company))
  }

  private async invite({ players, robots }: Readonly<Record<string, unknown>>): Promise<void> {
    const { item, seats, commands } = this.game
    const others = seatCompany(listOf(players).map(readText), session.uid, seats.myPlace, seats.maxPlayers)
    if (others.length === 0) return
    for (const { id, seat } of others) {
      if (window.ozuTableInvite && (await window.ozuTableInvite(item, [id], { seat, mode: 'reserve' })) !== null)
        continue
      await commands.send('gameinvite', innerFields({ items: single(others.map(other => other.id).join(',')) }))
      break
    }
    if (Array.isArray(robots) ? robots.length > 0 : flagOf(robots)) await commands.send('sitrobots')
  }
}
