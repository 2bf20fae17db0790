import type { End } from '../../base/scope'
import type { Game } from '../../table/game'

const WAIT_MS = 300

/** While the user bids for one of several seats, the cards and names of the others are pale. */
export class Pale {
  private stopWaiting: End | undefined

  constructor(private readonly game: Game) {}

  mark(seat: number | undefined): void {
    const { playArea } = this.game.areas
    this.stopWaiting?.()
    for (const element of playArea.querySelectorAll('.pale')) element.classList.remove('pale')
    if (seat === undefined) return
    if (!playArea.querySelector('.solid_card')) return void this.later(seat)
    const others = `.solid_card:not([data-owner="${seat}"]), .play_nick:not([data-plno="${seat}"])`
    for (const element of playArea.querySelectorAll(others)) element.classList.add('pale')
  }

  /** The next box often follows at once: clearing later saves a flicker. */
  later(seat: number | undefined): void {
    this.stopWaiting?.()
    this.stopWaiting = this.game.scope.after(this.game.clock, WAIT_MS, () => this.mark(seat))
  }
}
