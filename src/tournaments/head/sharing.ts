/*
 * Shows or hides the invite button as the tournament changes, and opens the invitation when it is
 * pressed. Where a code is needed, the director is also offered the window unasked, a second after
 * the button first shows. An invitation with a code asks the service for that code first; one
 * without goes out with the plain link.
 */
import { place } from '../../base/place'
import { type SiteLink, siteLink } from '../../base/site-link'
import { tabStored } from '../../base/storage'
import { chatapi } from '../../chat/api/chatapi'
import { keyOf } from '../../chat/api/keys'
import { whyNotSent } from '../../chat/api/send'
import { readText } from '../../gate/read'
import { localizePlain } from '../../lang/phrases'
import { withCode } from '../../people/invitations/codes'
import type { InviteOptions } from '../../people/invitations/flows'
import { toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { invitationFlows } from '../neighbours'
import { canAdmin, canShare } from './rules'
import type { Tournament } from './tournament'

declare module '../../base/storage' {
  interface TabKeys {
    /** The director has seen the invitation window of this tournament. */
    [key: `admininvited_${string}`]: string
  }
}

const OFFER_AFTER = 1000

/** Offers the link; a person who is chosen instead gets it in a private message. */
async function openInvitation(name: string, wish: InviteOptions & { url: SiteLink }): Promise<void> {
  const chosen = await (await invitationFlows())?.invite(wish)
  // Without a chosen person there is no key, and nothing is sent.
  const key = typeof chosen === 'string' && keyOf(chosen)
  if (!key) return
  const result = await chatapi.send(key, `${localizePlain('{Invitetoplay}')}: ${name} ${wish.url}`)
  toast(result.ok ? '{Invitationsent}' : whyNotSent(result))
}

/** Inviting others. Nobody finds a tournament by invitation unless its director does so, who is therefore asked to. */
export class Sharing {
  private wasOffered = false

  constructor(
    private readonly tour: Tournament,
    readonly button: HTMLElement,
  ) {
    tour.watch(() => this.draw())
  }

  private draw(): void {
    const { state, origin, scope, clock } = this.tour
    this.button.hidden = !canShare(state)
    if (this.button.hidden || !state.full.needsCode || this.wasOffered || tabStored.get(`admininvited_${origin}`))
      return
    // Set before the delay, because `draw` runs on every change of the tournament and would
    // otherwise plan a second offer within that second.
    this.wasOffered = true
    const offer = () => front().open(() => this.invite(), { within: scope, at: this.button })
    scope.after(clock, OFFER_AFTER, () => void offer())
  }

  async invite(): Promise<void> {
    const { state, origin } = this.tour
    const { full } = state
    const title = `{Invite}: 🛡️${full.title}`
    // Without the code nobody could register, whoever the director plays with.
    if (!full.needsCode || !canAdmin(state)) {
      return openInvitation(full.title, { title, url: siteLink() })
    }
    const from = place()
    const address = siteLink()
    const reply = await this.tour.command('getinvitationcode', { origin })
    // Once the user has left the place where this began, no window opens and the tab is not marked
    // as having seen it.
    if (from.ended) return
    const code = readText(reply.invitationcode)
    if (!reply.ok || !code) return toast('{Invitationnotcreated}')
    // Marked only once a code has come, so after a failed request a new `Sharing` in this tab can
    // make the offer again.
    tabStored.set(`admininvited_${origin}`, '1')
    const url = withCode(address, code)
    return openInvitation(full.title, { title, url, text: `🛡️${full.title}`, origin, code, needcode: true })
  }
}
