/*
 * Turns pointer input on a video tile into new frames and into the calls of Gestures. A press
 * notes the tile's frame and the edges it holds; each later move works out a frame from that
 * start, so rounding or clamping never adds up, and hands it to the tile. The release ends the
 * gesture's own scope but leaves hasMoved set, because the browser sends the click after it and a
 * drag must not count as one.
 */
import { type Grip, keepInside, resized, restrictScreen } from './frames'
import type { Tile } from './tile'

/** How far from an edge a press resizes; never so far that a small tile has no middle left. */
const EDGE = { mouse: 8, touch: 16, share: 1 / 6 }
/** A hand that moves less is clicking. */
const SLACK = 4
/**
 * Row by row from the top left, read at (y + 1) * 3 + x + 1: the right edge, x 1 and y 0, gives 5,
 * "ew".
 */
const CURSORS = ['nwse', 'ns', 'nesw', 'ew', '', 'ew', 'nesw', 'ns', 'nwse']

interface Gestures {
  dropped(): void
  clicked(target: Element): void
  doubleClicked(): void
}

export const isDragged = ({ element }: Tile): boolean => element.classList.contains('is-dragging')

function gripAt({ frame }: Tile, { clientX, clientY, pointerType }: PointerEvent): Grip {
  // Under a finger a tile of 48 px gets edges of 8 px, not 16, which leaves 32 px in the middle
  // for dragging.
  const edge = Math.min(pointerType === 'mouse' ? EDGE.mouse : EDGE.touch, frame.size * EDGE.share)
  const side = (offset: number) => (offset < edge ? -1 : offset > frame.size - edge ? 1 : 0)
  return { x: side(clientX - frame.x), y: side(clientY - frame.y) }
}

/** The middle of a tile drags it, its edges resize it. */
export function bindTileGestures(tile: Tile, on: Gestures): void {
  const { element, scope } = tile
  let hasMoved = false

  scope.listen<PointerEvent>(element, 'pointermove', event => {
    if (event.buttons) return
    const { x, y } = gripAt(tile, event)
    element.style.cursor = x || y ? `${CURSORS[(y + 1) * 3 + x + 1]}-resize` : ''
  })

  scope.listen<PointerEvent>(element, 'pointerdown', press => {
    if (press.button !== 0 || !press.isPrimary) return
    const [from, grip, gesture] = [tile.frame, gripAt(tile, press), scope.child()]
    hasMoved = false
    // Listens on the window, so that the gesture goes on when the pointer outruns the tile.
    gesture.listen<PointerEvent>(window, 'pointermove', ({ pointerId, clientX, clientY }) => {
      const [dx, dy] = [clientX - press.clientX, clientY - press.clientY]
      if (pointerId !== press.pointerId || (!hasMoved && Math.hypot(dx, dy) < SLACK)) return
      hasMoved = true
      element.classList.add('is-dragging')
      const frame = grip.x || grip.y ? resized(from, grip, dx, dy) : { ...from, x: from.x + dx, y: from.y + dy }
      tile.setFrame(keepInside(frame, restrictScreen()), true)
    })
    for (const type of ['pointerup', 'pointercancel']) {
      gesture.listen(window, type, () => {
        gesture.end()
        element.classList.remove('is-dragging')
        if (hasMoved) on.dropped()
      })
    }
  })

  scope.listen<MouseEvent>(element, 'click', event => {
    event.stopPropagation()
    // A click by the keyboard ends no drag.
    if (!hasMoved || event.detail === 0) on.clicked(event.target as Element)
  })
  scope.listen(element, 'dblclick', ({ target }) => (target as Element).closest('button') || on.doubleClicked())
}
