/*
 * Takes an order in two presses, a level and then a strain, and hands the joined code, such as
 * `s8`, to the bidding box to confirm. The chosen level is the state that ties it together:
 * presses and `deselect` change it, `draw` repaints both rows from it, and the strain buttons read
 * it. `parse` has to bring an offer before there is anything to draw.
 */
import { construct } from '../../runtime/kit/elements'
import { puff } from '../../table/effects/motion'
import type Bidbox from './bidbox'
import { bidButton, markChosen } from './buttons'
import { GRID_LEVELS, gridLevels, gridStrains, type Offer } from './offer'

/** Ordering a game of preferans: first the level, then the strain. */
export class LevelGrid {
  readonly holder = construct('.bidgrid')
  private readonly levelRow = construct('.bidrow.levels', this.holder)
  private readonly suitRow = construct('.bidrow.strains', this.holder)
  private readonly levels = new Map<string, HTMLButtonElement>()
  private readonly suits = new Map<string, HTMLButtonElement>()
  private offer: Offer | undefined
  private level: string | undefined
  /**
   * The level that is enabled alone, if there is just one. It is chosen from the start and is what
   * `deselect` falls back to.
   */
  private single: string | undefined

  constructor(private readonly bidbox: Pick<Bidbox, 'game' | 'confirm'>) {
    for (const level of GRID_LEVELS.map(String)) {
      this.levels.set(
        level,
        construct(`button[data-level=${level}] ${level}`, () => this.select(level), this.levelRow),
      )
    }
    for (const suit of 'shdcn') {
      // The code is joined when pressed, so it takes the level of that moment. `draw` disables the
      // strains while no level is chosen.
      const button = bidButton(bidbox.game, suit, () => bidbox.confirm(suit + this.level), 'compact')
      this.suits.set(suit, this.suitRow.appendChild(button))
    }
  }

  parse(offer: Offer): void {
    const open = gridLevels(offer).filter(({ isEnabled }) => isEnabled)
    this.offer = offer
    this.single = open.length === 1 ? open[0]!.code : undefined
    this.deselect()
  }

  deselect(): void {
    this.level = this.single
    this.draw()
  }

  private select(level: string): void {
    // A second press takes the level back, except for the single one, which stays chosen.
    this.level = level === this.level ? this.single : level
    if (this.level) puff(this.levels.get(level)!, { scale: 1.12 })
    this.draw()
    this.confirmBareLevel()
  }

  /** Some levels are a bid without a strain. */
  confirmBareLevel(): void {
    if (this.level && this.offer?.allow.includes(this.level)) this.bidbox.confirm(this.level)
  }

  private draw(): void {
    if (!this.offer) return
    const shown = gridLevels(this.offer)
    for (const [level, button] of this.levels) {
      // A level missing from the list is hidden; one listed but out of range stays visible and
      // disabled.
      const choice = shown.find(({ code }) => code === level)
      button.hidden = !choice
      button.disabled = !choice?.isEnabled
      markChosen(button, level === this.level)
    }
    this.levelRow.toggleAttribute('childselected', this.level !== undefined)
    // Strains that cannot be bid keep their places, so that the box does not jump under the finger.
    const strains = this.level ? gridStrains(this.offer, Number(this.level)) : []
    for (const [suit, button] of this.suits) button.disabled = !strains.includes(suit)
  }
}
