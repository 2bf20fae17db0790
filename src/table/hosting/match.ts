/*
 * Shows two team tiles at one table, and a button that invites people or starts the match. The
 * seat list is one flat array: its first half belongs to the first tile, its second half to the
 * other, and a click on a tile's seat is turned back into a place in that array. A new seat list
 * redraws both tiles and then the button, whose label and action depend on the same `filled`.
 */
import { readText, recordOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { TableTile } from '../../lobby/tables/table-tile'
import { construct } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../game'
import type { Routes } from '../routes'

const SEATS = 8
const RECORDS = { team0: recordOf, team1: recordOf }

class TeamTile extends TableTile {}
if (!customElements.get('ozu-teamtile')) customElements.define('ozu-teamtile', TeamTile)

export const ready = () => cssInject('tablehosting')

/** The kind of table at which two teams of four gather before their match. */
export default class Match implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  private readonly tables = [0, 1].map(team => this.makeTile(team))
  private readonly button = construct('button.default', () => void this.click())
  private players: readonly string[] = []

  constructor(private readonly game: Game) {
    const panel = construct('.matchpanel', game.areas.playZone)
    for (const tile of this.tables) tile.game = game.vgame.item
    panel.append(...this.tables)
    construct('.start', panel).append(this.button)
    game.areas.playZone.classList.add('match')
    game.setModule('match', this)
    this.checkButton()
    game.attachObject(this)
  }

  get filled(): boolean {
    // '*' stands for an empty seat, so a list of eight with one '*' counts 7 and is not filled;
    // nor is the empty list before the first `route_players`.
    return this.players.filter(seat => seat !== '*').length === SEATS
  }

  route_players(players: readonly string[]): void {
    const half = players.length / 2
    this.players = players
    // With eight seats `half` is 4: team 0 gets entries 0 to 3, team 1 entries 4 to 7.
    this.tables.forEach((tile, team) => tile.setPlayers(players.slice(team * half, (team + 1) * half).join()))
    for (const tile of this.tables) tile.classList.remove('loading')
    this.checkButton()
  }

  /** Who sits in one team is offered no seat in the other. */
  onrightschanged(): void {
    for (const [team, tile] of this.tables.entries()) {
      tile.onsit = this.game.seats.isPlayer ? undefined : this.sitIn(team)
      tile.setPlayers()
    }
  }

  private sitIn(team: number): TableTile['onsit'] {
    // Place 2 on the second tile of eight seats is 2 + (1 * 8) / 2 = 6. The length is read at the
    // click, because the tiles are made before `players` has its value.
    return ({ place }) => this.game.sitting.sitinClick(Number(place) + (team * this.players.length) / 2)
  }

  route_team0 = (team: ReturnType<typeof recordOf>) => this.setTeam(0, team)
  route_team1 = (team: ReturnType<typeof recordOf>) => this.setTeam(1, team)

  private setTeam(index: number, { name, logo, tid }: ReturnType<typeof recordOf>): void {
    const tile = this.tables[index]!
    tile.setCaption(readText(name))
    if (logo) tile.setImg(readText(logo), `team_${readText(tid)}`)
  }

  private checkButton(): void {
    setContent(this.button, this.filled ? '{Start} ⚔️' : '{Invite}')
  }

  private click(): Promise<unknown> {
    return this.filled ? this.game.commands.send('start') : this.game.invitations.invite()
  }

  private makeTile(team: number): TableTile {
    const tile = new TeamTile()
    Object.assign(tile, { teamNumber: team + 1, emptynames: 'sides', nordup: true, collecting: true })
    tile.onsit = this.sitIn(team)
    return tile
  }
}
