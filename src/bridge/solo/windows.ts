/*
 * Shows two dialogs of a solo table, the author's texts on a puzzle and the list of boards, and
 * acts on the button chosen. Each button carries a value that comes back when the dialog closes.
 * The text dialog keeps how far the user has read in the board's progress, so opening it again
 * goes on from there.
 */
import { asWritten, markup } from '../../base/markup'
import { icon } from '../../runtime/icons'
import { speak } from '../../runtime/kit/talking'
import { makeBigWindow } from '../../runtime/kit/windows'
import { fillMagicIMG } from '../../runtime/pictures/images'
import type { PuzzleText } from './progress'
import { authorOf } from './setup'
import type { Solo } from './solo'
import { boardNumberOf, fieldText } from './start-data'

const TEXTS: readonly PuzzleText[] = ['description', 'hint', 'solution']
const HEADINGS = { description: '{Description}', hint: '{Hint}', solution: '{Solution}' }

const button = (value: string, caption: string) =>
  markup`<button type="button" data-closeselect="${value}">${caption}</button>`

/** The author tells of the puzzle. With `offersMore` the user may go on to the hint, and then to the solution. */
export async function showPuzzleTexts(solo: Solo, offersMore: boolean): Promise<void> {
  const { deal, progress } = solo
  if (!deal.ispuzzle) return
  const shown = TEXTS.find(name => name === progress.board.viewed) ?? 'description'
  // Texts the board lacks are passed over: from a description without a hint the next one is the
  // solution.
  const next = TEXTS.slice(TEXTS.indexOf(shown) + 1).find(name => deal.board[name])
  const text = fieldText(deal.board, shown).replace(/\\\r?\n/g, ' ')
  const body = markup`<b>${HEADINGS[shown]}</b><p class="puzzletext">${text ? asWritten(text) : '{Nodescription}'}</p>`
  const more = next
    ? button(next, next === 'solution' ? '{Showsolution}' : '{Hint}')
    : solo.boardIndex + 1 < solo.boards.length && button('nextboard', '{Nextboard}')
  const buttons = markup`${button('close', '{Close}')}${offersMore && !deal.isonemove && more}`
  progress.markBoard({ viewed: shown })
  const choice = await speak(authorOf(deal.board), body, buttons)
  // The table may have got another deal while the dialog was open, and the choice belongs to the
  // old one.
  if (solo.deal !== deal) return
  if (choice === 'nextboard') solo.switchBoard(solo.boardIndex + 1)
  else if (next && choice === next) {
    // Marked before the call, because the new dialog reads from the progress which text to show.
    // It offers no further step, so the solution after a hint takes another opening.
    progress.markBoard({ viewed: next })
    await showPuzzleTexts(solo, false)
  }
}

export async function showBoardList(solo: Solo): Promise<void> {
  if (solo.boards.length < 2) return
  const tiles = solo.boards.map((board, index) => {
    const isCompleted = solo.progress.record.boards[index]?.completed
    return markup`<button type="button" class="${isCompleted && 'completed'}" data-closeselect="${index + 1}"
      aria-current="${String(index === solo.boardIndex)}">${!!board.me && fillMagicIMG(authorOf(board), { size: 48, nozoom: true })}
      <span>${isCompleted ? icon('check') : boardNumberOf(board) || index + 1}</span></button>`
  })
  const options = { repeatid: 'solo_selectboard', title: '{Deallist}' }
  const choice = await makeBigWindow(options, markup`<div class="boardlist">${tiles}</div>`).promiseShow()
  // Tiles count from 1, so the first board passes this test; a closing without a number does not,
  // and the table stays as it is.
  if (Number(choice) > 0) solo.switchBoard(Number(choice) - 1)
}
