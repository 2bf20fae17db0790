import { markup } from '../../base/markup'
import { askConfirm, makeBigWindow } from '../../runtime/kit/windows'

/** "escape" ends the game for everybody. */
export type LeaveAnswer = 'leave' | 'escape' | 'cancel'

/** Asks a player who wants to go while the game runs. */
export async function wantsLeave(mayEscape: boolean): Promise<LeaveAnswer> {
  if (!mayEscape) return (await askConfirm('{Leavetable}?')) ? 'leave' : 'cancel'
  const answer = await makeBigWindow(
    { id: 'leavewindow', compact: true },
    markup`<form class="choices column">
      <button type="button" name="leave" class="primary" data-closeselect="leave">{Leavetable}</button>
      <button type="button" name="escape" class="alert" data-closeselect="escape">{Complete}</button>
      <button type="button" name="cancel" data-closeselect="cancel">{Cancel}</button>
    </form>`,
  ).promiseShow()
  if (answer === 'leave') return answer
  return answer === 'escape' && (await askConfirm('{Escapegametimeout}')) ? answer : 'cancel'
}
