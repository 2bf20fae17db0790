/*
 * Writes the state of a bridge deal into three places: the large board, data marks on the players'
 * name elements, and a list of players in a small panel. Game, deal and layout events redraw all
 * three, while a check of the players refreshes the list alone. Seats are taken in order from the
 * viewer's own, so the same walk round the table serves both the board and the list. At other
 * tables the drawing methods return at once.
 */
import { markup } from '../../../base/markup'
import { setContent } from '../../../lang/phrases'
import { icon } from '../../../runtime/icons'
import { construct } from '../../../runtime/kit/construct'
import { POSITIONS } from '../../layout/measures'
import { setData } from '../../layout/write'
import type { Cards } from '../cards'
import type { CardRoutes } from '../records'
import { dealNumber } from './captions'

/** What a bridge table tells of its board and its seats: the large board, the marks on the names, the list of players. */
export class BoardInfo implements CardRoutes {
  /** Hidden until somebody shows it; one of the overlays of the middle. */
  readonly fullBoardInfo = construct('.fullboardinfo.bridgerose.display_none[data-onlyonevisible=center]')
  /**
   * Made when there is first something to list, so a table that never lists its players installs
   * no panel.
   */
  private seatsBox: HTMLElement | undefined
  /**
   * The list's markup as last written; equal markup leaves the page alone.
   */
  private drawnSeats = ''

  constructor(private readonly view: Pick<Cards, 'game' | 'table' | 'panel' | 'holders'>) {}

  route_game(): void {
    const { table, panel, holders } = this.view
    for (const hand of holders.cardHolder) hand.holder.classList.toggle('hideclosedside', table.isbridge)
    // A game record can come more than once, and the board is appended just the first time.
    if (table.isbridge && !this.fullBoardInfo.parentElement) panel.append(this.fullBoardInfo)
    this.draw()
  }

  route_deal(): void {
    this.draw()
  }

  watch_checkplayers(): void {
    this.refreshSeatsBox()
  }

  onafterlayout(): void {
    this.draw()
  }

  private draw(): void {
    const { game, table } = this.view
    if (!table.isbridge) return
    const deal = game.info.dealInfo
    // Each seat's marks are used twice: as data on the nick element, if the seat has one, and as
    // attributes on its span in the board.
    const sides = this.roundTheTable().map((seat, index) => {
      const marks = {
        seat: game.seats.sideNames[seat] ?? '',
        vul: flag(game.info.getVuln.includes(String(seat))),
        dealer: flag(seat === deal.dealer),
      }
      const nick = game.seats.players[seat]?.elnick
      if (nick) setData(nick, marks)
      return markup`<span data-position="${POSITIONS[index]}" data-vul="${marks.vul}" data-dealer="${marks.dealer}">${marks.seat}</span>`
    })
    // A deal without a number gives 0, which is written as nothing.
    setContent(this.fullBoardInfo, markup`<b>${dealNumber(deal) || ''}</b><small>${deal.scoring}</small>${sides}`)
    this.refreshSeatsBox()
  }

  refreshSeatsBox(): void {
    const { game, table } = this.view
    if (!table.isbridge || game.isSolo) return
    const rows = this.roundTheTable().map(seat => {
      const { user, nick } = game.seats.players[seat] ?? {}
      // A seat with a user gets the person element; otherwise the bare nick stands there
      // untranslated, or a dash when there is none.
      const person = user
        ? markup`<ozu-person data-id="${user.id}" data-size="32" data-caption="full" data-layout="row"></ozu-person>`
        : markup`<span class="nobody" translate="no">${nick || '—'}</span>`
      return markup`<li><b>${game.view.arrowSymbol(seat)}</b>${person}</li>`
    })
    const content = markup`<h2 class="hideempty">${game.info.gameInfo.title}</h2><ul>${rows}</ul>`
    if (String(content) === this.drawnSeats) return
    this.drawnSeats = String(content)
    this.seatsBox ??= this.installSeatsBox()
    setContent(this.seatsBox, content)
  }

  private installSeatsBox(): HTMLElement {
    const holder = construct('.seats_box.display_none[data-tabnarrow=1]')
    const button = construct('button[title={Tableinfo}]')
    setContent(button, icon('info'))
    this.view.game.panels.installLittle('seats', { holder, icon: button, noauto: true })
    return holder
  }

  /** From the viewer's seat on. */
  private roundTheTable(): number[] {
    // The remainder wraps the seats: with the viewer at seat 3 the order begins 3, 0, 1.
    return POSITIONS.map((_, index) => (this.view.game.view.getpov + index) % 4)
  }
}

/**
 * Data attributes hold text, so a mark is written as "1" or "0".
 */
const flag = (on: boolean): string => (on ? '1' : '0')
