/*
 * Explains in small windows why a place is empty or a player cannot play. explainProblem() chooses
 * the text by whose problem it is and which marks it has; tell() shows it and gives the answer of
 * the pressed button, on which the user's own cases act.
 */
import { type Markup, markup } from '../../base/markup'
import { User } from '../../core/users/user'
import { session } from '../../gate/session'
import { makeBigWindow } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { shopping } from '../../runtime/shopping'

const button = (caption: string, answer = 'close') =>
  markup`<button type="button" data-closeselect="${answer}">${caption}</button>`

function tell(title: string, text: string, buttons: Markup = button('{Close}'), id = 'problemparticipant') {
  return makeBigWindow(
    { repeatid: id, title },
    markup`<p>${text}</p><div class="buttons">${buttons}</div>`,
  ).promiseShow()
}

export const explainEmptyPlace = (): Promise<string> =>
  tell('{Information}', '{Team_tour_empty_place_info}', undefined, 'teamemptyplace')

/** Tells why a player cannot play; the user is shown the way out of their own problem. */
export async function explainProblem(uin: string, problem: string): Promise<void> {
  const name = User.set(uin)?.getShowNameEnc ?? ''
  const isMe = uin === session.uid
  // The user's own cases need exactly one mark. With "f$" the user gets the general text at the
  // end, while another player with "f$" is told to lack a full name, since that case only looks
  // for an "f".
  if (isMe && problem === 'f') {
    const answer = await tell('{Nofio}', '{Need_to_provide_fullname_to_participate}', button('{Doitnow}', 'do'))
    if (answer === 'do') (await loadModule('mods/fixfio'))?.provideFullname()
  } else if (isMe && problem === '$') {
    const answer = await tell('{Information}', '{Need_premium_for_team_tournament}', button('{Buynow}', 'do'))
    if (answer === 'do') await shopping('premium')
  } else if (!isMe && problem.includes('f')) await tell('🔺 {Nofio}', `{Tour_player_no_fixfio,${name}}`)
  else if (problem === '$') {
    // Only other players get here, as the user's own "$" was dealt with above.
    const buttons = markup`${button('{Offer_to_buy_a_premium}')}${button('{Payforeveryone}')}`
    await tell('{Information}', `{Tour-player-no-premium,${name}}`, buttons)
  } else await tell('{Information}', `{Tour_player_no_play,${name}}`)
}
