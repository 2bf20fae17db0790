/** What tournaments ask of features that load by themselves: invitations, hints, the picker of people. */
import { Bus } from '../base/bus'
import { asWritten } from '../base/markup'
import type { End } from '../base/scope'
import { callFeature } from '../runtime/actions/features'
import { loadModule } from '../runtime/modules/loader'

declare module '../base/slots' {
  interface Slots {
    /** A remote procedure of the hosted database; rejects when it fails. */
    hostedCall(name: string, params: object): Promise<{ data?: unknown }>
    /** Whether this device once had a real hosted account. */
    supaHadAccount(): boolean
    /** Asks softly whether notifications may be sent. */
    askPushPermission(reason: string): unknown
  }
}

interface Invitations {
  getInvitationCode?(origin: string): string | undefined
  Invitation?: {
    getOfType(type: string): Iterable<{ mine: boolean; recipient: { nick?: string; name?: string } }> | undefined
  }
}

let invitations: Invitations | undefined

export async function loadInvitations(): Promise<void> {
  invitations = (await loadModule('mods/inv')) as Invitations | undefined
}

export const invitationCode = (origin: string): string | undefined =>
  invitations?.getInvitationCode?.(origin) || undefined

/** Whom the user has asked to play this tournament as a pair. */
export const invitedPartners = (tourid: string) =>
  [...(invitations?.Invitation?.getOfType(`tourpair.${tourid}`) ?? [])]
    .filter(({ mine }) => mine)
    .map(({ recipient }) => recipient)

export const onInvitations = (changed: () => void): End => Bus.on('invitationschanged' as 'ready', changed)

export const openInvitation = async (wish: object): Promise<void> =>
  void (await callFeature('mods/inv', 'invite', wish))

export const pairInvitations = {
  choose: async (wish: object): Promise<void> => void (await callFeature('mods/inv', 'inviteTourPartner', wish)),
  confirm: (wish: object) => callFeature('mods/inv', 'confirmInvite', wish),
  look: (tourid: string) => callFeature('mods/inv', 'lookForPartner', tourid),
}

export const inviteIntoTeam = (tour_id: string, team_id: string) =>
  callFeature('mods/usersview', 'selectUser', {
    api_request: 'getuserlist_teaminvite',
    noinfo: '1',
    multiple: '1',
    tour_id,
    participant_id: team_id,
    team_id,
  })

/** Asks which of the user's teams is meant; the last choice is a new one. */
export async function chooseTeam(teams: readonly (readonly string[])[]): Promise<string | undefined> {
  const known = teams.map(([action = '', name = '']) => ({ action, name: asWritten(name), picture: 'shield' }))
  const tools = await loadModule('mods/tools')
  return tools?.select([...known, { action: 'new', name: '{Newteam}', picture: 'add' }], { title: '{Team}' })
}

/** The demo club holds no tournaments: its visitor is offered a club of their own. */
export async function offerOwnClub(leave: () => void): Promise<void> {
  const action = () => {
    leave()
    return callFeature('mods/team', 'createClub')
  }
  await callFeature('mods/hint', 'showBig', {
    id: 'demotournament_ownclub',
    type: 'big',
    priority: 'high',
    title: '{Democlub}',
    biginfo: '{Biginfo_runtournamentsinyourclub}',
    button: { text: '{Create}', action },
  })
}
