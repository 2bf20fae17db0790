import { type Content, setContent, setLabel } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import type { Game } from '../../table/game'
import type { Compact } from '../../table/parts/plate'

const SUIT_NAMES: Readonly<Record<string, string>> = {
  s: '{s_spades}',
  c: '{s_clubs}',
  d: '{s_diamonds}',
  h: '{s_hearts}',
}

/** A button that shows a bid as the table writes bids. */
export function bidButton(game: Game, code: string, onClick: () => void, compact: Compact = false): HTMLButtonElement {
  const button = construct('button.suitcode', onClick)
  game.contracts.setContract(button, code, compact)
  // A suit's sign is drawn, not written: alone it needs a name.
  if (SUIT_NAMES[code]) setLabel(button, SUIT_NAMES[code], 'aria-label')
  return button
}

/** A button with a label of its own. */
export function wordButton(code: string, label: Content, onClick: () => void): HTMLButtonElement {
  const button = construct('button.word', onClick)
  button.dataset.code = code
  setContent(button, label)
  return button
}

export function enabledIf(isEnabled: boolean, button: HTMLButtonElement): HTMLButtonElement {
  button.disabled = !isEnabled
  return button
}

export function markChosen(button: HTMLElement, isChosen: boolean): void {
  button.toggleAttribute('selected', isChosen)
  button.ariaPressed = String(isChosen)
}
