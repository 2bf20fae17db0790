import { construct } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Draggable } from '../../table/drag/draginfo'
import { type BoardKind, isDark, isStarPoint } from './grid'

declare module '../../runtime/settings' {
  interface DeviceSettings {
    /** The set of figures: "default" or "simple". */
    figset?: string
  }
}

export type Cell = Draggable & { cellNumber: number }

export const loadBoardStyles = () => Promise.all([cssInject('board'), cssInject('fig_simple')])

/** The layer that shows the board itself, and the one above it for cells and figures. */
export class BoardLayers {
  readonly picture = construct('.boardsignature')
  readonly mainboard: Draggable = construct('.mainboard')

  /** Draws an empty board of this kind in place of the one there; gives its cells. */
  build(kind: BoardKind): Cell[] {
    const { type, width } = kind
    for (const layer of [this.picture, this.mainboard]) {
      layer.dataset.kind = type
      layer.style.setProperty('--width', String(width))
    }
    this.mainboard.setAttribute('width', String(width))
    for (const old of this.mainboard.querySelectorAll('.cell')) old.remove()
    const cells = Array.from({ length: width * width }, (_, cellNumber) => {
      const cell = Object.assign(document.createElement('div'), { className: 'cell', cellNumber })
      cell.dataset.number = String(cellNumber)
      if (type === 's' || type === 'o') cell.dataset.color = type + (isDark(cellNumber, width) ? 'b' : 'w')
      if (isStarPoint(cellNumber, kind)) cell.classList.add('star')
      return cell
    })
    this.mainboard.prepend(...cells)
    return cells
  }
}

/** The cell that an event happened in, if any. */
export const cellOf = (target: unknown): Cell | undefined =>
  target instanceof HTMLElement && 'cellNumber' in target ? (target as Cell) : undefined

/** Puts an element over the board, at a place counted in cells. */
export function placeOnBoard(
  { style }: HTMLElement | SVGElement,
  { x, y }: { x: number; y: number },
  width: number,
): void {
  style.left = `${(x * 100) / width}%`
  style.top = `${(y * 100) / width}%`
}

/** A figure is one cell large and moves by shares of itself, so it follows the board's size without any help. */
export const figurePlace = ({ x, y }: { x: number; y: number }) => ({ x: `${x * 100}%`, y: `${y * 100}%` })
