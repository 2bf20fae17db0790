import { markup } from '../../base/markup'
import { media } from '../../base/read-env'
import { setContent } from '../../lang/phrases'
import { hide, makeVisible } from '../../runtime/kit/visibility'
import { getAttr, setAttr } from '../../runtime/settings'
import type { Cards } from './cards'
import type { CardRoutes } from './records'

declare module '../../runtime/settings' {
  interface DeviceSettings {
    /** The seats count tricks, even where the service sends points. */
    hidelivepoints?: boolean
  }
}

/** The tricks and live points at the seats and in the status bar. */
export class Counters implements CardRoutes {
  /** By seat; at games of pairs by side. */
  trickCounts: readonly string[] = []
  /** The service has sent live points at this table. */
  dealPointsOn = false
  private dealPoints: readonly string[] = []

  constructor(private readonly view: Pick<Cards, 'game' | 'table' | 'sidePanel' | 'dd'>) {}

  route_tricks(counts: readonly string[]): void {
    this.trickCounts = counts
    this.drawTrickCounters()
  }

  route_dealpoints(points: readonly string[]): void {
    this.dealPoints = points
    this.dealPointsOn ||= points.length > 0
    this.drawTrickCounters()
  }

  route_contract(): void {
    this.drawTrickCounters()
  }

  ondealend(): void {
    this.route_dealpoints([])
  }

  onafterlayout(): void {
    this.drawTrickCounters()
  }

  watch_nonameschanged(): void {
    this.checkSeatCounters()
  }

  watch_checkplayers(): void {
    this.checkSeatCounters()
  }

  trickCounterClick(): void {
    setAttr('hidelivepoints', !getAttr('hidelivepoints'))
    this.drawTrickCounters()
  }

  /** The contract and the tricks stand in one place: the side panel, the seats, or the status bar. */
  checkSeatCounters(): void {
    const { game, table, sidePanel, dd } = this.view
    const atSeats = !sidePanel.isShown && this.haveSeatsRoom()
    const inBar = !sidePanel.isShown && !atSeats
    table.playArea.classList.toggle('noseatcounters', !atSeats)
    makeVisible(game.areas.contractBlock, inBar && game.contracts.contract)
    if (inBar) hide(dd.prognosis)
  }

  drawTrickCounters(): void {
    const { game, sidePanel } = this.view
    const points = getAttr('hidelivepoints') ? [] : this.dealPoints
    for (const player of game.seats.all) {
      const index = this.entryAt(player.place)
      const own = points[index] === '?' && sidePanel.isShown ? '' : points[index]
      if (index < 0 || (sidePanel.isShown && !own)) player.setTricks('')
      else player.setTricks(this.trickCounts[index] ?? '', own || undefined)
    }
    this.drawInBar()
    this.checkSeatCounters()
    sidePanel.refreshSideTricks()
  }

  /** Which count a seat shows. Of two partners one shows it: the declarer, else the viewer or who sits next. */
  private entryAt(seat: number): number {
    const { info, view, contracts } = this.view.game
    if (!info.gameInfo.raw.pairs) return seat
    const speakers = [contracts.contract?.declarer, view.getpov, (view.getpov + 1) % 4]
    return speakers.find(speaker => speaker !== undefined && speaker % 2 === seat % 2) === seat ? seat % 2 : -1
  }

  private drawInBar(): void {
    const { game, table } = this.view
    const tricks = game.areas.contractBlock.querySelector('.tricks') as HTMLElement
    const declarer = game.contracts.contract?.declarer
    if (!table.isbridge || declarer === undefined || this.trickCounts.length === 0) {
      setContent(tricks, '')
      return
    }
    const [won = 0, lost = 0] = [declarer, declarer + 1].map(seat => Number(this.trickCounts[seat % 2]) || 0)
    setContent(tricks, markup`<b class="won">${won}</b>${lost > 0 && markup`<i>/</i><b class="lost">${lost}</b>`}`)
  }

  private haveSeatsRoom(): boolean {
    const { game, table } = this.view
    if (!table.isbridge) return true
    if (table.playArea.classList.contains('compacttable') || table.noNames) return false
    return !media('mediaPortrait').matches || (!game.isSolo && (table.sideStat?.total ?? 0) > 1)
  }
}
