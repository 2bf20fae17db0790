/** What tournaments ask of features that load by themselves: invitations, hints, the picker of people. */
import { asWritten } from '../base/markup'
import type { Scope } from '../base/scope'
import { type LazyModules, loadModule } from '../runtime/modules/loader'

declare module '../base/slots' {
  interface Slots {
    /** A remote procedure of the hosted database. */
    hostedCall(name: string, params: object): Promise<{ data?: unknown; error?: { message: string } | null }>
    /** Whether this device once had a real hosted account. */
    supaHadAccount(): boolean
    /** Asks softly whether notifications may be sent. */
    askPushPermission(reason: string): unknown
  }
}

let codes: LazyModules['mods/links'] | undefined
let invitations: LazyModules['custom/invitations'] | undefined

export async function loadInvitations(): Promise<void> {
  ;[codes, invitations] = await Promise.all([loadModule('mods/links'), loadModule('custom/invitations')])
}

export const invitationCode = (origin: string): string | undefined => codes?.getInvitationCode(origin)

/** Whom the user has asked to play this tournament as a pair. */
export const invitedPartners = (tourid: string) =>
  [...(invitations?.Invitation.getOfType(`tourpair.${tourid}`) ?? [])]
    .filter(({ ismine, accepted }) => ismine && !accepted)
    .map(({ full }) => full.recipient)

export const invitationFlows = () => loadModule('mods/inv')

/** Asks which of the user's teams is meant; the last choice is a new one. */
export async function chooseTeam(teams: readonly (readonly string[])[], within: Scope): Promise<string | undefined> {
  const known = teams.map(([action = '', name = '']) => ({ action, name: asWritten(name), picture: 'shield' }))
  const tools = await loadModule('mods/tools')
  return tools?.select([...known, { action: 'new', name: '{Newteam}', picture: 'add' }], { title: '{Team}', within })
}

/** The demo club holds no tournaments: its visitor is offered a club of their own. */
export async function offerOwnClub(leave: () => void): Promise<void> {
  const action = async () => {
    leave()
    await (await loadModule('mods/team'))?.createClub()
  }
  const hints = await loadModule('mods/hints')
  hints?.Hint.showBig({
    id: 'demotournament_ownclub',
    type: 'big',
    priority: 'high',
    title: '{Democlub}',
    biginfo: '{Biginfo_runtournamentsinyourclub}',
    button: { text: '{Create}', action },
  })
}
