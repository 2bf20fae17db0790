import type { Clock } from '../../base/clock'
import { transformOf } from '../../runtime/animation/placement'
import { construct } from '../../runtime/kit/elements'
import { READING_MS } from '../../runtime/kit/swallow'
import type { Fig } from './fig'
import type { Surface } from './surface'

const CHOICES = [
  ['q', '{Chess_queen}'],
  ['n', '{Chess_knight}'],
  ['r', '{Chess_rook}'],
  ['b', '{Chess_bishop}'],
] as const

/** Asks what a pawn becomes: four figures in a column, on a glass over the board. */
export class Promote {
  private glass: HTMLElement | undefined

  constructor(
    private readonly surface: Surface,
    private readonly clock: Clock,
  ) {}

  get isOpen(): boolean {
    return this.glass !== undefined
  }

  /** `answer` gets the letter, or nothing for a click beside the figures. */
  askPromotion(pawn: Fig, answer: (letter: string | undefined) => void): void {
    const { surface, clock } = this
    this.end()
    const openedAt = clock.now()
    const glass = (this.glass = construct('.upgradeglass[data-mytouch=1]', surface.mainboard))
    const step = pawn.cellNumber < surface.width ? surface.width : -surface.width
    for (const [index, [letter, name]] of CHOICES.entries()) {
      const choice = construct(
        `button.fig.upgrade[data-mytouch=1][data-figcode=${pawn.color}${letter}][name=${letter}] ${name}`,
        glass,
      )
      choice.style.transform = transformOf(surface.placeOf(pawn.cellNumber + index * step))
    }
    glass.onclick = ({ target }) => {
      // The press that dropped the pawn must not choose for the user.
      if (clock.now() - openedAt < READING_MS) return
      this.end()
      answer((target as Element).closest('button')?.name)
    }
    surface.mainboard.classList.add('upgradenow')
  }

  end(): void {
    this.glass?.remove()
    this.glass = undefined
    this.surface.mainboard.classList.remove('upgradenow')
  }
}
