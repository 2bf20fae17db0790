/*
 * Lets the user name a partner for one origin, pick a recent one, or take back invitations already
 * sent. One window serves every origin: opening it sets the current origin, draws what is already
 * at hand, shows the window and then asks the service once per user and origin for recent partners
 * and a link. Drawing reads those replies together with the list of sent invitations, and runs
 * again whenever the invitations change or the user logs out. Presses on the buttons end either in
 * an entrance with the chosen person as partner or in a revoke command.
 */
import { Bus } from '../../base/bus'
import { asWritten, markup } from '../../base/markup'
import { place } from '../../base/place'
import { siteLink } from '../../base/site-link'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { Entrance } from '../../core/entering'
import { User } from '../../core/users/user'
import { commandLine, encoded } from '../../gate/protocol/command-line'
import { recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { setContent } from '../../lang/phrases'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { hide } from '../../runtime/kit/elements'
import { makeBigWindow } from '../../runtime/kit/windows'
import { cssInject } from '../../runtime/styles'
import { Invitation } from './start'

/**
 * Limits the rows with a button; later people still appear as suggestions under the input. The
 * position counts in the service's list, so of three people where the first is already invited,
 * the second gets a row and the third is a suggestion.
 */
const RECENT_ROWS = 2
let panel: Myinvitation | undefined

/** Invites a partner by nick, or one of the recent ones, and takes the user's invitations back. */
export class Myinvitation {
  readonly panel = makeBigWindow(
    { id: 'myinvitation', title: '{Invite}', compact: true },
    markup`<div class="flexline linkline"><input name="username" list="lastpartners" autocomplete="off" placeholder="{Nick}" aria-label="{Nick}">
      <button type="button" name="inputuser" class="default">Ok</button></div><datalist id="lastpartners"></datalist>
      <div class="recent conditions hideempty"></div><div class="revoke conditions hideempty" data-decides></div>
      <button type="button" class="getshare" hidden>{Share}</button>`,
  )
  readonly input = this.panel.querySelector('input')!
  /** "tourpair.57" */
  private origin = ''
  /** Suggestions, each with its person's id. */
  private readonly fast = new Map<string, string>()
  /** Recent partners and a personal link, by whose they are and for what: "17 tourpair.57". */
  private readonly prepared = new Map<string, Readonly<Record<string, unknown>>>()

  static async make(origin: string): Promise<void> {
    await cssInject('invitations')
    // The instance is kept for good, because its constructor subscribes to the Bus and never
    // unsubscribes.
    panel ??= new Myinvitation()
    await panel.init(origin)
  }

  constructor() {
    this.panel.classList.add('invitewindow')
    // One listener on the window serves buttons that are redrawn later. The Ok button has no uin,
    // so invite gets undefined and reads the input instead.
    this.panel.addEventListener('click', ({ target }) => {
      const button = (target as Element).closest('button')
      if (button?.dataset.revoke) void this.revoke(button.dataset.revoke)
      else if (button?.dataset.uin || button?.name === 'inputuser') void this.invite(button.dataset.uin)
    })
    Bus.on(['invitationschanged', 'loggedout'], () => this.fillFast())
  }

  private async init(origin: string): Promise<void> {
    // Leaves before anything is changed, so the window keeps its former origin and contents.
    if (Invitation.findAccepted(origin)) return
    // Has to come before fillFast, which builds its key and its invitation ids from this field.
    this.origin = origin
    this.input.value = ''
    Object.assign(this.panel.dataset, { origin, noinfo: '1' })
    this.panel.setWinBody({ title: origin.split('.')[0]?.includes('pair') ? '{Chooseplayertopair}' : '{Invite}' })
    this.fillFast()
    await this.panel.show()
    // Read once before the request, so a reply that comes after the window has moved to another
    // origin does not end up under that other key.
    const { key } = this
    if (this.prepared.has(key)) return
    const reply = await API('/inviteprepare', { origin })
    // Failed replies are not kept, so the next opening asks again.
    if (reply && !reply.error) this.prepared.set(key, reply)
    this.fillFast()
  }

  /**
   * The user is part of the key, so that after another login the former user's partners are not
   * shown.
   */
  private get key(): string {
    return `${session.uid} ${this.origin}`
  }

  /**
   * Draws the whole changeable part anew. Before the reply has come there are no recent partners
   * and the share button stays hidden, but sent invitations can already be taken back.
   */
  private fillFast(): void {
    const part = (selector: string) => this.panel.querySelector<HTMLElement>(selector)!
    const { fast, share } = this.prepared.get(this.key) ?? {}
    this.fast.clear()
    const rows = Object.values(fast ?? {}).flatMap((entry, index) => {
      const [uin = '', nick = '', name = ''] = ['uin', 'nick', 'name'].map(field => textOf(recordOf(entry)[field]))
      // Whoever has an invitation from this user is left out of rows and suggestions alike: for
      // user 17 and person 18 the id sought is "tourpair.57.17.18".
      if (Invitation.find(`${this.origin}.${session.uid}.${uin}`)) return []
      // The key is exactly the text of the option, since a picked option puts just that text into
      // the input, where invite looks it up.
      this.fast.set(`${nick} ${name}`.trim(), uin)
      if (index >= RECENT_ROWS) return []
      return markup`<div class="invitation sheet" data-decides="${uin}">${fillPlayerHTML(User.set(uin, { name }), { size: 40, noinfo: true })}<button type="button" data-uin="${uin}">{Invite}</button></div>`
    })
    const sent = [...Invitation.getOfType(this.origin)].filter(({ ismine }) => ismine)
    const revokers = sent.map(({ id, full: { recipient } }) => {
      const name = recipient.nick ?? recipient.name ?? User.getNick(recipient.uin)
      return markup`<button type="button" data-revoke="${id}">${phraseWith('Revokeinvitationto', name)}</button>`
    })
    setContent(
      part('datalist'),
      markup`${[...this.fast.keys()].map(text => markup`<option>${asWritten(text)}</option>`)}`,
    )
    setContent(part('.recent'), rows.length > 0 ? markup`<p class="soft">{Recentpartners}</p>${rows}` : '')
    setContent(part('.revoke'), sent.length > 0 ? markup`<p class="soft">{Revokeinvitations}</p>${revokers}` : '')
    part('.getshare').hidden = !share
    part('.getshare').dataset.toclipboard = siteLink(textOf(share))
  }

  /**
   * The button's person comes first, then a suggestion whose text matches, then the typed text
   * itself as a nick. An empty input does nothing.
   */
  private async invite(uin: string | undefined): Promise<void> {
    const typed = this.input.value.trim()
    const person = uin ?? this.fast.get(typed) ?? typed
    if (!person) return
    const { origin } = this
    const entrance = new Entrance(origin.split('.')[1] ?? '', place())
    // The person may be freely typed text, so it is encoded before it goes into the terms.
    const { ok } = await entrance.enter({ as: 'host', partner: person, terms: { user: encoded(person) } })
    // The window may have been opened for another origin during the wait; then it stays open.
    if (ok && origin === this.origin) void hide(this.panel)
  }

  private async revoke(id: string): Promise<void> {
    Invitation.drop(id)
    this.input.focus()
    // One that could not be taken back comes again with the list.
    if (!(await wsGate.sendCommand(commandLine('invite', { id, action: 'revoke' }))).ok) {
      await wsGate.sendCommand(commandLine('invitations/get'), { shows: 'effects' })
    }
  }
}
