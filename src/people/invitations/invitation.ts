import { Bus } from '../../base/bus'
import { isMute } from '../../core/core'
import { session } from '../../gate/session'
import { hide } from '../../runtime/kit/elements'
import { front } from '../../runtime/shell/front'
import { makeCard, makeSnippet } from './cards'
import { isPopupShown, popup } from './popup'
import { type InvitationRecord, readInvitation } from './record'

declare module '../../base/bus' {
  interface BusEvents {
    invitationschanged: undefined
  }
}

const registry = new Map<string, Invitation>()

/** An invitation from or to the user, from its first record until it is answered or gone. */
export class Invitation {
  readonly id: string
  readonly type: string
  readonly origin: string
  readonly sender: string
  readonly recipient: string
  /** Its window was not shown yet. */
  fresh: boolean
  /** The user has accepted, and the service has not confirmed it yet. */
  accepted = false
  time: number | undefined
  /** When the service has told of it last, ms of the page's life. */
  private heard = 0
  /** The card in the panel of the user's games. */
  holder: HTMLElement | undefined
  snippet: HTMLElement | undefined

  static find(id: string): Invitation | undefined {
    return registry.get(id)
  }

  static get all(): Invitation[] {
    return [...registry.values()]
  }

  /** By "tourpair", or by "tourpair.57" for one tournament. */
  static getOfType(kind: string): Set<Invitation> {
    return new Set(Invitation.all.filter(({ type, origin }) => kind === type || kind === `${type}.${origin}`))
  }

  static findAccepted(kind: string): Invitation | undefined {
    return [...Invitation.getOfType(kind)].find(({ accepted }) => accepted)
  }

  /** Takes a record of the service. */
  static set(value: unknown): Invitation | undefined {
    const record = readInvitation(value)
    if (!record) return undefined
    const { id, sender, recipient, removed, accepted } = record
    if (removed || accepted) {
      Invitation.drop(id)
      return undefined
    }
    const isForeign = sender.uin !== session.uid && recipient.uin !== '' && recipient.uin !== session.uid
    const invitation = registry.get(id) ?? (isForeign ? undefined : new Invitation(record))
    if (!invitation) return undefined
    invitation.accepted = false
    invitation.heard = performance.now()
    invitation.time = record.time
    Invitation.checkPopup()
    return invitation
  }

  static drop(id: string): void {
    registry.get(id)?.remove()
  }

  /** Forgets those that the service has not told of since: taken back, maybe, while there was no line. */
  static dropUnheard(since: number): void {
    for (const invitation of Invitation.all) if (invitation.heard < since) invitation.remove()
  }

  /** A burst of records gives one notice, and one window at most. */
  static checkPopup(): void {
    Bus.delay(announce)
  }

  private constructor(readonly full: InvitationRecord) {
    this.id = full.id
    this.type = full.type
    this.origin = full.origin
    this.sender = full.sender.uin
    this.recipient = full.recipient.uin
    this.fresh = !this.ismine
    registry.set(this.id, this)
  }

  /** Neither answered nor taken back. */
  get isPending(): boolean {
    return registry.get(this.id) === this
  }

  get ismine(): boolean {
    return this.sender === session.uid
  }

  get peer(): string {
    return this.ismine ? this.recipient : this.sender
  }

  makeSnippet(): HTMLElement {
    return (this.snippet ??= makeSnippet(this))
  }

  async popup(): Promise<void> {
    this.fresh = false
    await popup(this)
    // Others may have come meanwhile.
    Invitation.checkPopup()
  }

  remove(): void {
    registry.delete(this.id)
    this.holder?.remove()
    this.snippet?.remove()
    const window = document.querySelector<HTMLElement>('#invitationpopup[open]')
    if (window?.dataset.origin === this.id) void hide(window, 'gone')
    Bus.fire('checkmygame', undefined)
    Bus.fire('invitationschanged')
  }
}

/** One of them waits until the user is free for its window. */
let isAnnounced = false

function announce(): void {
  // The panel may have come later than the invitation.
  for (const invitation of Invitation.all) if (!invitation.ismine) invitation.holder ??= makeCard(invitation)
  Bus.fire('invitationschanged')
  if (isAnnounced || isPopupShown() || !nextNews()) return
  isAnnounced = true
  void front().open(async () => {
    isAnnounced = false
    await nextNews()?.popup()
  })
}

const nextNews = () =>
  Invitation.all.find(
    ({ fresh, accepted, full, sender }) => fresh && !accepted && full.isfriend && !full.viewed && !isMute(sender),
  )

/** Replaces all invitations by a full list. */
export function setInvitations(records: readonly unknown[]): void {
  const current = new Set(records.map(record => Invitation.set(record)))
  for (const invitation of Invitation.all) if (!current.has(invitation)) invitation.remove()
  Invitation.checkPopup()
}
