import { Bus } from '../../base/bus'
import { place } from '../../base/place'
import { Scope } from '../../base/scope'
import { isMute } from '../../core/core'
import { type Entrance, type Offer, openEntrance } from '../../core/entering'
import { commandLine } from '../../gate/protocol/command-line'
import { session } from '../../gate/session'
import type { Reply } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { hide } from '../../runtime/kit/elements'
import { toast } from '../../runtime/kit/windows'
import { front } from '../../runtime/shell/front'
import { makeCard, makeSnippet } from './cards'
import { preparePopup } from './popup'
import { type InvitationRecord, readInvitation, tourOf } from './record'

declare module '../../base/bus' {
  interface BusEvents {
    invitationschanged: undefined
  }
}

const registry = new Map<string, Invitation>()
/** How many times the whole list was asked for. */
let lists = 0
/** Lasts until the user asks for another one, or goes elsewhere. */
let wish = new Scope()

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
  /** The latest list that was asked for when the service has told of it last. */
  private heard = 0
  /** The card in the panel of the user's games. */
  holder: HTMLElement | undefined
  snippet: HTMLElement | undefined
  /** Until it is answered or taken back. */
  private readonly pending = new Scope()
  private known: Promise<Entrance | undefined> | undefined
  /** When the user has asked for it last. */
  private lastWish: Scope | undefined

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
    const known = registry.get(id)
    if (known && isOnOtherTerms(record, known.full)) known.remove()
    const isForeign = sender.uin !== session.uid && recipient.uin !== '' && recipient.uin !== session.uid
    const invitation = registry.get(id) ?? (isForeign ? undefined : new Invitation(record))
    if (!invitation) return undefined
    invitation.accepted = false
    invitation.heard = lists
    invitation.time = record.time
    // On another device, too.
    if (record.viewed) invitation.fresh = false
    Invitation.checkPopup()
    return invitation
  }

  static drop(id: string): void {
    registry.get(id)?.remove()
  }

  /** Called as the whole list is asked for; gives what forgets those that have not come since. */
  static expectAll(): () => void {
    const list = ++lists
    return () => {
      // They were taken back, maybe while there was no line.
      for (const invitation of Invitation.all) if (invitation.heard < list) invitation.remove()
    }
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

  /** Of the tournament that accepting enters. */
  get entrance(): Promise<Entrance | undefined> {
    const tour = this.ismine ? undefined : tourOf(this.full)
    return (this.known ??= tour ? openEntrance(tour, this.pending) : Promise.resolve(undefined))
  }

  /** Whoever is invited to a tournament enters it. `fee`: what they take of the sender's money. */
  async accept(fee?: number | string, offer?: Offer): Promise<Reply> {
    const { id, full } = this
    const entrance = await this.entrance
    this.accepted = true
    const reply = await (entrance
      ? entrance.enter({ as: 'invited', id, fee, isPaid: full.payforpartner }, offer)
      : wsGate.sendCommand(commandLine('invite', { id, viewed: 1, action: 'accept', fee })))
    if (!reply.ok) this.accepted = false
    else if (entrance) toast('{Youareregistered}')
    return reply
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

  /** Nobody has seen it, and the user wants to be told. */
  get isNews(): boolean {
    const { fresh, accepted, full, sender } = this
    return fresh && !accepted && full.isfriend && !full.viewed && !isMute(sender)
  }

  /** The user has asked for it. Its window comes at once, or after that of the next one which they ask for. */
  wished(): Scope {
    wish.end()
    return (this.lastWish = wish = place().child())
  }

  async popup(from = this.wished()): Promise<void> {
    this.fresh = false
    const show = await preparePopup(this)
    // Of the presses while it was loading, the last one opens it.
    if (from === this.lastWish) await front().open(show, { from, within: this.pending })
  }

  /** Its window comes by itself, when the user is free. */
  async announce(): Promise<void> {
    const show = await preparePopup(this)
    const showNews = async () => {
      // It may have been opened by hand meanwhile, or its sender blocked.
      if (!this.isNews) return
      this.fresh = false
      await show()
    }
    await front().open(showNews, { within: this.pending })
  }

  remove(): void {
    registry.delete(this.id)
    this.pending.end()
    this.holder?.remove()
    this.snippet?.remove()
    const window = document.querySelector<HTMLElement>('#invitationpopup[open]')
    if (window?.dataset.origin === this.id) void hide(window, 'gone')
    Bus.fire('checkmygame', undefined)
    Bus.fire('invitationschanged')
  }
}

/** Somebody invites anew, and pays less or more than before. A record that only tells what became of it has no place. */
const isOnOtherTerms = (record: InvitationRecord, former: InvitationRecord) =>
  record.data.id !== undefined &&
  (['payforpartner', 'paycrells', 'choosesFee', 'iplay'] as const).some(term => record[term] !== former[term])

/** One of them waits until the user is free for its window, or for its answer. */
let isAnnouncing = false

async function announce(): Promise<void> {
  // The panel may have come later than the invitation.
  for (const invitation of Invitation.all) if (!invitation.ismine) invitation.holder ??= makeCard(invitation)
  Bus.fire('invitationschanged')
  const news = Invitation.all.find(({ isNews }) => isNews)
  if (isAnnouncing || !news) return
  isAnnouncing = true
  await news.announce()
  isAnnouncing = false
  // Others may have come meanwhile.
  Invitation.checkPopup()
}

/** Replaces all invitations by a full list. */
export function setInvitations(records: readonly unknown[]): void {
  const current = new Set(records.map(record => Invitation.set(record)))
  for (const invitation of Invitation.all) if (!current.has(invitation)) invitation.remove()
  Invitation.checkPopup()
}
