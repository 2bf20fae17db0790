/*
 * Shows which seat moved first and which can no longer win. The routes only store a seat, and
 * `check` derives the whole display from the stored seats and the game's state, so it can run
 * again at any time. In both fields -1 stands for no seat.
 */
import { setLabel } from '../../lang/phrases'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import type Gammon from './gammon'
import type { GammonRoutes } from './records'

/** Who moved first, and who can no longer win. */
export class Notices implements GammonRoutes {
  private readonly caption = construct('.hopeless_caption.display_none {Cantwin}')
  private readonly badge = construct('.bghopeless.display_none[data-textstyle=good] ✔ {Victory}')
  private readonly firstMark = construct('span.firstmove 🏹')
  private hopeless = -1
  private firstSeat = -1

  constructor(private readonly table: Gammon) {}

  start(): void {
    setLabel(this.firstMark, '{Firstmove}', 'title')
    this.table.game.areas.gameButtonsBar.prepend(this.caption)
    this.table.surface.board.append(this.badge)
  }

  route_bgfirstmove(seat: number): void {
    this.firstSeat = seat
    this.check()
  }

  route_bghopeless(seat: number): void {
    // Must come before the assignment: the old value tells a first report from a repeated one,
    // which brings no second toast.
    if (this.hopeless < 0 && seat >= 0 && this.table.game.seats.myPlace === 1 - seat) toast('✔ {Victory}')
    this.hopeless = seat
    this.check()
  }

  route_state = () => this.check()
  onplacechanged = () => this.check()

  private check(): void {
    const { phase, seats, areas, view } = this.table.game
    const isActive = this.hopeless >= 0 && !phase.isfinished
    const isMine = isActive && seats.myPlace === this.hopeless
    areas.giveupButton.classList.toggle('hopeless', isMine)
    void makeVisible(this.caption, isMine)
    void makeVisible(this.badge, isActive && !isMine)
    // The badge belongs to the other seat: with `hopeless` 0 it goes right when `getpov` is 1,
    // otherwise left.
    this.badge.dataset.side = 1 - this.hopeless === view.getpov ? 'right' : 'left'
    const line = phase.inprogress && view.boardPlayers?.[this.firstSeat]?.holder.querySelector('.subline')
    // Appending an element that is already on the page moves it, so there is never a second mark.
    if (line) line.append(this.firstMark)
    else this.firstMark.remove()
  }
}
