import { markup } from '../../base/markup'
import { listOf, numberOf, readText, recordOf } from '../../gate/read'
import { setContent } from '../../lang/phrases'
import { localBrowser } from '../../runtime/client-pages'
import { goLocation } from '../../runtime/history'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { fillMagicIMG } from '../../runtime/pictures/images'
import type { Game } from '../game'
import { readBySeat, readFields } from '../records'
import type { Routes } from '../routes'

const ROOM_SIGNS = ['', '⚪\uFE0F', '⚫\uFE0F']

function readOtherTable(raw: unknown) {
  const { brief, tblno, item } = recordOf(raw)
  const sign = ROOM_SIGNS[numberOf(tblno) ?? -1] ?? '{Anothertable}:'
  return { item: readText(item), brief: readText(brief) && `${sign} ${readText(brief)}`.trim() }
}

const RECORDS = { team_score: readBySeat, team_othertable: readOtherTable }

/** The strip at a table of a team match: how the teams stand, and what goes on at the other table. */
export class Teammatch implements Routes<typeof RECORDS> {
  readonly records = RECORDS
  private readonly holder = construct('.teammatch.display_none', event => this.click(event))
  private score: readonly string[] = []
  private other = readOtherTable(undefined)
  /** By the user's wish. */
  private isHidden = false
  private isEmpty = true

  constructor(private readonly game: Game) {}

  start(): void {
    this.game.areas.controlZone.append(this.holder)
    this.game.around.toggleTeamMatch = () => {
      if (!this.canShow()) return false
      this.isHidden = !this.isHidden
      this.checkVisible()
      return true
    }
  }

  route_team_score(score: readonly string[]): void {
    this.score = score
    this.fillTeams()
  }

  route_team_othertable(other: ReturnType<typeof readOtherTable>): void {
    this.other = other
    this.fillTeams()
  }

  route_game = () => this.fillTeams()
  route_state = () => this.fillTeams()
  route_players = () => this.fillTeams()
  onrightschanged = () => this.fillTeams()

  /** Players must not learn during their game how the match stands. */
  canShow(): boolean {
    const { seats, phase } = this.game
    return (seats.maxPlayers > 0 && !seats.isRealPlayer) || !phase.inprogress
  }

  private checkVisible(): void {
    void makeVisible(this.holder, !this.isEmpty && this.canShow() && !this.isHidden)
    this.game.sizing.checkResize()
  }

  private fillTeams(): void {
    const { info, seats, phase } = this.game
    const { type, raw } = info.gameInfo
    const teams = listOf(raw.teams).map(readFields)
    const isDuel = teams.length === 2
    const rows = teams.map(
      (team, at) =>
        team &&
        markup`${isDuel && at === 1 && ':'}<div class="team"><b class="matchscore">${this.score[at]}</b>
          ${fillMagicIMG(readText(team.icon) || type, { size: 32, nozoom: true })}${isDuel && markup`<span>${at ? '↔\uFE0E' : '↕\uFE0E'}</span>`}
          <span class="teamname ellipsis">${readText(team.title)}</span></div>`,
    )
    // Before the game its players have yet to play what the other table tells of.
    const brief = !seats.isRealPlayer || phase.isfinished ? this.other.brief : ''
    this.isEmpty = teams.length === 0 && !brief
    setContent(
      this.holder,
      markup`<div class="scoretable ${isDuel && 'duel'}">${rows}</div>${brief && markup`<button class="othertable chip">${brief}</button>`}`,
    )
    this.checkVisible()
  }

  private click({ target }: MouseEvent): void {
    const { seats, info } = this.game
    const { tour } = info.gameInfo
    if ((target as Element).closest('.othertable')) {
      if (!seats.isRealPlayer && this.other.item) goLocation(this.other.item)
    } else if ((target as Element).closest('.matchscore') && tour?.match) {
      localBrowser(`/tour/${encodeURIComponent(tour.id)}?nonames=1${seats.isRealPlayer ? '' : '&player=0'}`)
    }
  }
}
