import { construct, hide, makeVisible, show } from '../../runtime/kit/elements'
import type { Game } from '../../table/game'
import { cardHost } from '../deck/game-host'
import { Cardholder } from '../holder/cardholder'
import { getbonus } from './bonus'

/** So many cards fit one row of the box. */
const ROW = 6

/** What stands before one seat: its lines, the box of the cards that it is placing, and the person. */
export class HandArea {
  readonly holder = construct('.chio_hand.display_none')
  readonly marker = construct('.chio_marker.hideempty', this.holder)
  readonly moveBox: Cardholder
  lines: Cardholder[] = []
  private readonly linesElement = construct('.chio_lines', this.holder)
  /** Also a fourth line that the game no longer has. */
  private readonly made: Cardholder[] = []

  constructor(
    private readonly game: Game,
    readonly seat: number,
  ) {
    const options = { classes: 'chio_movebox fade', sortType: 'suit', align: 'c', scale: 'holder' } as const
    this.moveBox = new Cardholder(cardHost(game), `movebox_${seat}`, options)
    this.holder.append(this.moveBox.holder)
    const { elavatar, elnick, eltimer, elscore, elsitin, elbubble } = game.seats.checkPlayer(seat)
    construct('.chio_plate', this.holder).append(elavatar, elnick, eltimer, elscore, elsitin, elbubble)
    game.view.requireLayout(seat, this)
  }

  createHolders(count: number): void {
    this.clear()
    this.holder.classList.remove(`lines${this.lines.length}`)
    this.holder.classList.add(`lines${count}`)
    this.lines = Array.from({ length: count }, (_, index) => {
      const line = (this.made[index] ??= this.makeLine(index))
      const isLast = index === count - 1
      Object.assign(line.options, { maxVisible: isLast ? 3 : 5, stepPercentParent: isLast ? 34 : 20.3 })
      return line
    })
    this.linesElement.replaceChildren(...this.lines.map(({ holder }) => holder))
  }

  /** The cards lie in a layer of their own, and follow the area. */
  onlayout(): void {
    for (const holder of [...this.lines, this.moveBox]) holder.sizeControl('chiolayout')
  }

  setShown(on: boolean): void {
    void makeVisible(this.holder, on)
  }

  /** Cards that lie in a line already stay there. */
  showBox(count: number, cards: string): void {
    const { options, holder } = this.moveBox
    options.lines = count > ROW ? 2 : 1
    holder.style.setProperty('--count', String(Math.ceil(count / options.lines)))
    holder.style.setProperty('--box-rows', String(options.lines))
    void show(this.moveBox.holder)
    this.moveBox.setStr(cards, true)
  }

  hideBox(): void {
    this.moveBox.clear()
    void hide(this.moveBox.holder)
  }

  clear(): void {
    for (const line of this.lines) {
      line.clear()
      line.setSub('')
    }
    this.marker.textContent = ''
    this.hideBox()
  }

  checkBonuses(): void {
    this.lines.forEach((line, index) => {
      const bonus = getbonus(index, line.getPokerComb())
      line.setSub(bonus > 0 ? `+${bonus}` : '')
    })
  }

  private makeLine(index: number): Cardholder {
    return new Cardholder(cardHost(this.game), `${this.seat}_${index}`, {
      classes: 'chio_line',
      sort: 'always',
      sortType: 'poker',
      scale: 'holder',
      align: 'l',
      onchange: () => this.checkBonuses(),
    })
  }
}
