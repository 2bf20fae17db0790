import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import { showRefusal } from '../asking'
import { fieldsOf, tourCommand } from '../topic/calls'

/** Asks whom the team wants, and sends each of them an ordinary invitation to the tournament. */
export async function inviteIntoTeam(tour_id: string, team_id: string): Promise<void> {
  const list = { api_request: 'getuserlist_teaminvite', tour_id, participant_id: team_id, team_id }
  const words = { title: '{Invite}', selectText: '{Invite}', onemptylist: '{Noplayers}' }
  const people = await loadModule('mods/usersview')
  const chosen = await people?.selectUser({ ...list, ...words, noinfo: true, multiple: true })
  if (!chosen?.length) return
  const invite = (quotedUser: string) =>
    tourCommand({ type: 'invite', invtype: 'tourteam', tourid: tour_id, quotedUser, action: 'make' })
  const refusal = (await Promise.all(chosen.map(invite))).map(fieldsOf).find(({ ok }) => !ok)
  if (refusal) showRefusal(refusal)
  else toast('{Invitationsent}')
}
