import { construct } from '../../runtime/kit/elements'
import type { Draggable } from '../../table/drag/draginfo'
import { figcodeOf } from './grid'

/** One figure, on the board or waiting in the pool. */
export class Fig {
  readonly holder: Draggable & { fig: Fig }
  /** Its letter in a position: "Q", "p". */
  symbol = ''
  /** -1: off the board. */
  cellNumber = -1

  constructor(parent: HTMLElement) {
    this.holder = Object.assign(construct('.fig.moving', parent), { fig: this })
  }

  /** Colour and letter: "wq". */
  get str(): string {
    return figcodeOf(this.symbol)
  }

  get color(): string {
    return this.str[0]!
  }

  get type(): string {
    return this.symbol.toLowerCase()
  }

  /** The letter of another figure of its colour. */
  symbolAs(type: string): string {
    return this.color === 'w' ? type.toUpperCase() : type
  }

  setSrc(symbol: string): void {
    if (symbol === this.symbol) return
    this.symbol = symbol
    this.holder.dataset.figcode = this.str
  }
}

export const figOf = (element: unknown): Fig | undefined => (element as { fig?: Fig } | null)?.fig
