/** The user's invitations, followed from the moment this module loads. */

import { Bus } from '../../base/bus'
import { sleep } from '../../base/clock'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { Entrance } from '../../core/entering'
import { commandLine, quoted } from '../../gate/protocol/command-line'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { Invitation, setInvitations } from './invitation'

export { Invitation, setInvitations }

declare module '../../runtime/modules/loader' {
  interface LazyModules {
    'custom/invitations': typeof import('./start')
  }
}

const RECORDS_MS = 1000

/** The service answers with one record for each invitation. */
export async function requestInvitations(): Promise<void> {
  // Without a uid nothing is asked, and the invitations known so far stay as they are.
  if (!session.uid) return
  // Stands before the command, because records may come in while the reply is awaited. The
  // function it returns runs only after a good reply, so a failed request drops nothing.
  const dropUnheard = Invitation.expectAll()
  const { ok } = await wsGate.sendCommand(commandLine('invitations/get'), { shows: 'effects' })
  Bus.fire('invitationschanged')
  if (!ok) return
  // The reply may overtake the records.
  await sleep(RECORDS_MS)
  dropUnheard()
}

/** Invites people without asking for conditions; only what an entry costs is agreed to. */
export async function invite(
  users: Invited | readonly Invited[],
  { invtype, tourid }: { invtype: string; tourid: string | number },
): Promise<void> {
  // One entrance serves all the users of a call. Without it, each user gets a plain `invite`
  // command.
  const entrance = invtype === 'tourpair' ? new Entrance(String(tourid), place()) : undefined
  // A single user and a list are treated alike: '18' becomes ['18'], and ['18', '19'] stays as it
  // is.
  for (const user of [users].flat()) {
    const partner = typeof user === 'object' ? user.numericid : user
    const terms = { user: partner && quoted(partner) }
    // The users are invited one after the other. If one call rejects, those behind it are not
    // invited.
    await (entrance
      ? entrance.enter({ as: 'host', partner, terms })
      : wsGate.sendCommand(commandLine('invite', { invtype, tourid, ...terms, action: 'make' })))
  }
}
type Invited = string | number | { numericid: string | undefined }

/** The invitations that match: <ozu-invitations data-origin="57" data-scope="mine" data-closest=".invited">. */
export class HTMLInvitations extends HTMLElement {
  /**
   * `data-closest` is not observed, so a change to it counts from the next refresh.
   */
  static readonly observedAttributes = ['data-origin', 'data-scope', 'data-type']
  private scope: Scope | undefined

  connectedCallback(): void {
    this.scope = new Scope()
    this.scope.add(Bus.on('invitationschanged', () => this.refresh()))
    this.refresh()
  }

  disconnectedCallback(): void {
    this.scope?.end()
  }

  attributeChangedCallback(): void {
    if (this.isConnected) this.refresh()
  }

  private refresh(): void {
    const { origin, scope, type, closest } = this.dataset
    // An absent or empty attribute lets everything through. `data-scope="mine"` keeps those with
    // `ismine` true, and another non-empty scope keeps those with it false.
    const shown = Invitation.all.filter(
      each =>
        (!origin || each.origin === origin) &&
        (!type || each.type === type) &&
        (!scope || each.ismine === (scope === 'mine')),
    )
    const snippets = shown.map(each => each.makeSnippet())
    // Children that are among the snippets stay untouched. With A and B in place and B and C
    // wanted, A goes and C is appended.
    for (const child of [...this.children]) if (!snippets.includes(child as HTMLElement)) child.remove()
    this.append(...snippets.filter(snippet => snippet.parentElement !== this))
    if (closest) this.closest(closest)?.toggleAttribute('hidden', shown.length === 0)
    // The handler property is called directly, so listeners added with `addEventListener` do not
    // hear this.
    this.onchange?.(Object.assign(new Event('change'), { _list: shown.map(({ peer }) => peer).join(' ') }))
  }
}

customElements.define('ozu-invitations', HTMLInvitations)
Object.assign(globalThis, { Invitation, setInvitations })
wsGate.subscribePrivate('invitation', value => void Invitation.set(value))
Bus.on('loggedout', () => setInvitations([]))
Bus.on(['connected', 'loggedin'], () => void requestInvitations())
// The events above may have fired before this module loaded, hence one request right away.
void requestInvitations()
