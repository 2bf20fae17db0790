/** Invitations that came as links; loading this module looks for them. */

import { env } from '../../base/env'
import { hasApi } from '../../base/params'
import { stored } from '../../base/storage'
import { API } from '../../core/commands/api'
import { session } from '../../gate/session'
import { importTry } from '../../runtime/modules/loader'
import { type CodeKeys, codeOf, LinkCodes } from './codes'

declare module '../../base/storage' {
  interface StoredKeys extends CodeKeys {}
}
declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'mods/links': typeof import('./links')
  }
}

const loadWindow = () => import('./link-window')

/** By now the client may have written its own place into the address bar. */
const opened = new URL(performance.getEntriesByType('navigation')[0]?.name ?? location.href)
const codes = new LinkCodes(env.invitationsKnown, stored, codeOf(opened), Date.now())

/** The code that lets the user into a club or tournament: getInvitationCode('tour_57'). */
export const getInvitationCode = (origin: string): string | undefined => codes.invitations.get(origin)?.code

async function makeInvitationLinks(): Promise<void> {
  if (codes.known.size === 0 || !hasApi()) return
  const reply = await API('/invitationcode_check', { codes: [...codes.known] }, 'internal')
  if (!reply?.ok) return
  codes.take(reply.invitations, session.uid)
  for (let invitation = codes.next(); invitation; invitation = codes.next()) {
    const { showInvitation } = await importTry(loadWindow, 'invitation window')
    const answer = await showInvitation(invitation)
    if (answer === 'accepted' || answer === 'no') codes.answered(invitation)
    if (answer === 'accepted' || answer === 'failed') return
  }
}

Object.assign(globalThis, { getInvitationCode })
void makeInvitationLinks()
