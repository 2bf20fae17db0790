import { swallow } from '../../runtime/kit/swallow'
import type { Game } from '../game'

/** A press that begins before a move is offered, and ends after it, plays nothing of what the user has not seen. */
export function ignoreEarlyPresses(board: HTMLElement, { scope, moments }: Pick<Game, 'scope' | 'moments'>): void {
  let pressedOn: unknown
  const capture = { capture: true }
  scope.listen(board, 'pointerdown', () => (pressedOn = moments.offer()), capture)
  // A screen reader clicks without a press.
  const isEarly = ({ detail }: MouseEvent) => detail > 0 && pressedOn !== moments.offer()
  scope.listen<MouseEvent>(board, 'click', event => isEarly(event) && swallow(event), capture)
}
