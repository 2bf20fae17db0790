/*
 * Turns the question whether to leave a running game into one of three answers. A player who may
 * not end the game gets a plain yes or no; the others choose in a small window, where ending it
 * needs a second confirmation.
 */
import { markup } from '../../base/markup'
import type { Scope } from '../../base/scope'
import { askConfirm, makeBigWindow } from '../../runtime/kit/windows'

/** "escape" ends the game for everybody. */
export type LeaveAnswer = 'leave' | 'escape' | 'cancel'

/** Asks a player who wants to go while the game runs: `within`. */
export async function wantsLeave(mayEscape: boolean, within: Scope): Promise<LeaveAnswer> {
  if (!mayEscape) return (await askConfirm('{Leavetable}?', within)) ? 'leave' : 'cancel'
  const answer = await makeBigWindow(
    { id: 'leavewindow', compact: true },
    markup`<form class="choices column">
      <button type="button" name="leave" class="primary" data-closeselect="leave">{Leavetable}</button>
      <button type="button" name="escape" class="alert" data-closeselect="escape">{Complete}</button>
      <button type="button" name="cancel" data-closeselect="cancel">{Cancel}</button>
    </form>`,
  ).promiseShow(within)
  if (answer === 'leave') return answer
  // Refusing the second question counts as "cancel", and so does any other outcome of the window,
  // such as no choice at all.
  return answer === 'escape' && (await askConfirm('{Escapegametimeout}', within)) ? answer : 'cancel'
}
