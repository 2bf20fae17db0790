/** Invitations that came as links; loading this module looks for them. */

import { env } from '../../base/env'
import { hasApi } from '../../base/params'
import { stored } from '../../base/storage'
import { askUntilAnswered } from '../../core/commands/api'
import { core } from '../../core/state'
import { session } from '../../gate/session'
import { importTry } from '../../runtime/modules/loader'
import { front } from '../../runtime/shell/front'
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

const codesWith = (arrived: string | undefined) => new LinkCodes(env.invitationsKnown, stored, arrived, Date.now())

/** By now the client may have written its own place into the address bar. */
const opened = new URL(performance.getEntriesByType('navigation')[0]?.name ?? location.href)
let codes = codesWith(codeOf(opened))

/** The code that lets the user into a club or tournament: getInvitationCode('tour_57'). */
export function getInvitationCode(origin: string): string | undefined {
  if (!hasApi()) takeCodeOfPlace()
  return codes.invitations.get(origin)?.code
}

/** Where no service tells what a code stands for, it stands for the tournament whose address has it. */
function takeCodeOfPlace(): void {
  const code = codeOf(new URL(location.href))
  const [, name = ''] = /^\/t\/([^/]+)$/.exec(location.pathname) ?? []
  const [, id] = /^(?:event_)?(\d+)$/.exec(core.aliases.get(name) ?? name) ?? []
  if (code && id) codes.invitations.set(`tour_${id}`, { code, origin: `tour_${id}`, sender: '' })
}

/** The user follows a link in the running client. */
export function takeLink(link: URL): void {
  const code = codeOf(link)
  if (!code) return
  codes = codesWith(code)
  void makeInvitationLinks(codes)
}

async function makeInvitationLinks(asked: LinkCodes): Promise<void> {
  if (asked.known.size === 0 || !hasApi()) return
  const fields = { codes: [...asked.known] }
  const reply = await askUntilAnswered('/invitationcode_check', fields, () => asked === codes)
  if (!reply?.ok) return
  asked.take(reply.invitations, session.uid)
  for (let invitation = asked.next(); invitation; invitation = asked.next()) {
    const { prepareInvitation } = await importTry(loadWindow, 'invitation window')
    const answer = await front().open(await prepareInvitation(invitation))
    if (answer === 'accepted' || answer === 'no') asked.answered(invitation)
    if (answer === 'left') asked.closed(invitation)
    if (answer === 'accepted' || answer === 'failed') return
  }
}

Object.assign(globalThis, { getInvitationCode })
void makeInvitationLinks(codes)
