/*
 * Lets the user choose players from a list, sends one invitation for each and, once all are
 * answered, shows a single outcome: a refusal if there was one, else a toast.
 */
import { showRefusal } from '../../core/commands/asking'
import { commandLine, quoted } from '../../gate/protocol/command-line'
import { wsGate } from '../../gate/ws-gate'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'

/** Asks whom the team wants, and sends each of them an ordinary invitation to the tournament. */
export async function inviteIntoTeam(tour_id: string, team_id: string): Promise<void> {
  const list = { api_request: 'getuserlist_teaminvite', tour_id, participant_id: team_id, team_id }
  const words = { title: '{Invite}', selectText: '{Invite}', onemptylist: '{Noplayers}' }
  const people = await loadModule('mods/usersview')
  const chosen = await people?.selectUser({ ...list, ...words, noinfo: true, multiple: true })
  // A module that did not load and an empty choice both end here without a message.
  if (!chosen?.length) return
  const invite = (id: string) => {
    const terms = { invtype: 'tourteam', tourid: tour_id, user: quoted(id), action: 'make' }
    return wsGate.sendCommand(commandLine('invite', terms), { shows: 'nothing' })
  }
  // One refusal does not stop the others. The first in order of choice is shown, whichever answer
  // came first.
  const refusal = (await Promise.all(chosen.map(invite))).find(({ ok }) => !ok)
  if (refusal) showRefusal(refusal)
  else toast('{Invitationsent}')
}
