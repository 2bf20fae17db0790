/*
 * Shows one person's account in a window, either within a club or with the site itself, and lets a
 * manager act on that member. teamMember picks person, club and window id, ends the earlier
 * opening under that id and starts an AccountWindow. That object fetches a record, draws it, and
 * reads it again on return or after a managing action, while balance messages change just the
 * shown sum. Text typed into the manage panel gathers in a map that outlives redrawing, is sent
 * one request after another, and on failure goes into a module-wide map from which the next
 * opening starts.
 */
import { Bus } from '../../../base/bus'
import { sleep, systemClock } from '../../../base/clock'
import { env } from '../../../base/env'
import { markup } from '../../../base/markup'
import { type End, Scope } from '../../../base/scope'
import { siteLink } from '../../../base/site-link'
import { slot } from '../../../base/slots'
import { isTestAudience } from '../../../base/test-audience'
import { phraseWith } from '../../../base/text'
import type { ApiReply } from '../../../core/commands/api'
import { askOnce, showRefusal } from '../../../core/commands/asking'
import { readCrells } from '../../../core/me/read'
import { core } from '../../../core/state'
import { User } from '../../../core/users/user'
import { textOf } from '../../../gate/read'
import { session } from '../../../gate/session'
import { wsGate } from '../../../gate/ws-gate'
import { readAmount } from '../../../lang/amount'
import { setContent } from '../../../lang/phrases'
import { Usersview } from '../../../people/users-view'
import { showSettings } from '../../../runtime/actions/info'
import { showBalance } from '../../../runtime/badges/amounts'
import { inappBrowser, localBrowser } from '../../../runtime/client-pages'
import { hide } from '../../../runtime/kit/elements'
import { askConfirm, type BigWindow, toast } from '../../../runtime/kit/windows'
import { loadModule } from '../../../runtime/modules/loader'
import { shopping } from '../../../runtime/shopping'
import { pressOnce } from '../../../runtime/waiting'
import { checkAmount } from '../amount-field'
import { chargeClubAccount } from '../charge'
import { type Actions, clubWindow, defaultClub, loadAdmin, nameOf, onActions, openChat, styled } from '../club'
import { createClub } from '../create'
import { deposit } from '../deposit'
import { teamTransactions } from '../transactions'
import { teamTransfer, teamTransferTo, transferRequest } from '../transfer'
import { annulLoot, followMyLoots, refreshMyLoots, renderMyLoots } from './loots'
import { type ClubMemberRecord, fetchMember, readMember, type Viewing } from './record'
import { accountMarkup } from './view'

export interface MemberOptions {
  /**
   * Handed on in the viewing to the fetch and to the markup; when left out it counts as false.
   */
  admin?: boolean
  /** Where the account cannot be read, the person's card opens. */
  openinfoiferror?: boolean
}

/**
 * Used both for the check while typing and for the reading before sending, so the two judge a
 * limit by the same bounds.
 */
const DEBT_LIMITS = { min: 0, max: 10_000_000 }
/** The own account holds the way to the settings and out: it does not wait longer for the service. */
const PATIENCE = 1000
/** A note is stored when its writer has paused for so long. */
const PAUSE = 1000
/**
 * Each name becomes an action of the panel: `mute` is reached as `manage_mute` and sent to the
 * service as `mute`.
 */
const MANAGING = ['mute', 'unmute', 'upgrade_helper', 'downgrade_player', 'upgrade_cap', 'fire']

/** The last opening of each window. */
const openings = new Map<string, AccountWindow>()
/** By manager, club and member, what was typed into the manage panel and not taken: the next opening shows it again. */
const unstored = new Map<string, Map<string, string>>()

/** Opens a person's account (the user's own by default) in a club, or with the site where there is no club. */
export async function teamMember(given?: User | null, who?: User | null, options: MemberOptions = {}): Promise<void> {
  const person = who ?? User.myself
  if (!person) return
  if (person.isSupa) return void slot('navigate')?.('/me')
  // A visitor of a club has no account in it.
  const club = given ?? (defaultClub()?.isMember ? defaultClub() : undefined)
  // The own account has one window per club and one for the site, while everybody else shares
  // `user_team`: opening a second member ends the opening of the first.
  const id = person.isMe ? (club ? `me_${club.id}` : 'user_me') : 'user_team'
  // All waiting comes before the earlier opening is ended. From end() to set() nothing is awaited,
  // so two calls cannot leave two live openings under one id.
  const [inAudience] = await Promise.all([isTestAudience(60), styled()])
  openings.get(id)?.end()
  const opening = new AccountWindow(id, { club, person, admin: options.admin === true }, inAudience && !env.OZVENA)
  openings.set(id, opening)
  if (await opening.open()) return
  if (options.openinfoiferror) await (await loadModule('mods/userinfo'))?.show(person)
  else showRefusal(opening.refusal)
}

/** One opening of an account window, until it closes or shows somebody else. */
class AccountWindow {
  /**
   * Timers and subscriptions of this opening are put here, so that end() lets go of them together.
   */
  private readonly scope = new Scope()
  private window: BigWindow | undefined
  /**
   * The record drawn last. Actions read it when they are pressed, and sendEdits compares the typed
   * text with its account.
   */
  private record: ClubMemberRecord | undefined
  /** Why there is none. */
  refusal: ApiReply | undefined
  /**
   * Set once by end(). Replies that come later must not draw, because the window may already
   * belong to another opening.
   */
  private isOver = false
  private isManaging = false
  /**
   * Numbers the fetches, so that a reply overtaken by a newer one is not drawn.
   */
  private reads = 0
  /** What was typed into the manage panel: it outlives every redrawing. */
  private readonly edits: Map<string, string>
  private pause: End | undefined
  /**
   * The tail of the queue of storings; each new one is chained to it.
   */
  private storing = Promise.resolve()
  /** Another person may be signed in when the window closes. */
  private readonly manager = session.uid

  constructor(
    private readonly id: string,
    private readonly viewing: Viewing,
    private readonly hasMyPages: boolean,
  ) {
    // A copy, so that typing in this opening does not alter what is kept for later. Anything
    // restored also opens the manage panel at once, or the unsent text would stay hidden.
    this.edits = new Map(unstored.get(this.member))
    this.isManaging = this.edits.size > 0
  }

  private get member(): string {
    // Manager 7 looking at member 31 of club 12 gets the key "7 12 31", so the unsent text of one
    // manager never shows up for another.
    return `${this.manager} ${this.viewing.club?.id} ${this.viewing.person.id}`
  }

  /** False when there is no account to show. */
  async open(): Promise<boolean> {
    const { club, person } = this.viewing
    const known = document.getElementById(this.id) as BigWindow | null
    // The user's own window from last time is shown straight away with its old content, and the
    // fetch redraws it later. The person is compared because somebody else may have signed in
    // since.
    if (person.isMe && known?.dataset.person === person.id) this.adopt(known)
    const isMySite = person.isMe && !club
    // Draws with just the balance already known on this side, and does nothing once a record is
    // there, so a late timer cannot replace fetched data.
    const drawKnown = () => this.record || this.draw(readMember({ account: { balance: core.mycrells.value } }))
    if (isMySite) {
      this.scope.after(systemClock, PATIENCE, drawKnown)
      void refreshMyLoots()
    }
    // An opening that ended during the fetch also counts as shown; otherwise the caller would
    // report a refusal for a window the user has closed.
    if ((await this.reread()) || this.isOver) return true
    // After a failed fetch the site account falls back to the known balance and still succeeds. An
    // account in a club has no such fallback: its old window is hidden and the caller learns of
    // the failure.
    if (isMySite) drawKnown()
    else if (known) void hide(known)
    return isMySite
  }

  end(): void {
    // Reached from the window's closing as well as from teamMember, so the second call must do
    // nothing.
    if (this.isOver) return
    this.isOver = true
    this.scope.end()
    // Sends what the note's timer had not yet sent, so closing within the pause loses no text.
    this.storeEdits()
  }

  private async reread(): Promise<boolean> {
    const number = ++this.reads
    // Who runs the club stands in the window, and the user may write to them.
    const [record] = await Promise.all([
      fetchMember(this.viewing, reply => (this.refusal = reply)),
      Promise.race([this.viewing.club?.refresh(), sleep(PATIENCE)]),
    ])
    // A record that came too late is not drawn, yet the result is still true: it says whether the
    // account could be read, not whether it was drawn.
    if (record && number === this.reads && !this.isOver) this.draw(record)
    return record !== undefined
  }

  private adopt(window: BigWindow): void {
    const { club, person } = this.viewing
    // Runs once in an opening, either for the window known from before or at the first draw; a
    // second run would add the subscriptions twice.
    this.window = window
    // First of all it tells of its last closing, if it has not yet.
    void window.show()
    window.dataset.person = person.id
    window.onHide = () => this.end()
    window.onreturn = () => void this.reread()
    window.oninput = ({ target }) => {
      const field = target as HTMLInputElement
      this.edits.set(field.name, field.value)
      // It is stored by itself, so it need not keep the window open.
      field.defaultValue = field.value
      if (field.name === 'maxlimit') checkAmount(field, DEBT_LIMITS)
      // Every input drops the waiting timer, so a note is sent after the last keystroke and not in
      // the middle of the writing.
      this.pause?.()
      // Half a limit is one, half a note is none.
      if (field.name === 'comment') this.pause = this.scope.after(systemClock, PAUSE, () => this.storeEdits())
    }
    // Comes when a field is left or confirmed. The limit, which has no timer, is stored this way.
    window.onchange = () => this.storeEdits()
    onActions(window, { ...this.commonActions(), ...(club ? this.clubActions(club) : this.siteActions()) })
    if (person.isMe && club) this.scope.add(Bus.on('checkmyteams', () => this.showMyBalance(club)))
    if (person.isMe && !club) {
      this.scope.add(followMyLoots(window))
      this.scope.add(wsGate.subscribePrivate('crells', value => this.showBalance(readCrells(value).value)).release)
    }
  }

  private draw(record: ClubMemberRecord): void {
    const { club, person } = this.viewing
    this.record = record
    const whose = person.isMe ? '{Myprofile}' : nameOf(person)
    // Remembered before the content is replaced, since the focused button may go with it. After a
    // redraw the button with the same action takes the focus, or the window itself if there is
    // none.
    const focused = this.window?.querySelector('[data-action]:focus')?.getAttribute('data-action')
    const content = accountMarkup(this.viewing, record, this.hasMyPages)
    const window = clubWindow(this.id, club ? markup`${nameOf(club)} · ${whose}` : whose, club, content)
    if (!this.window) this.adopt(window)
    else if (window.open) (window.querySelector<HTMLElement>(`button[data-action="${focused}"]`) ?? window).focus()
    this.drawList('transactions', record.transactions)
    this.drawList('captransactions', record.managerTransactions)
    // Fresh markup carries the stored values, so unsent text is put over them. Through
    // defaultValue it shows as the field's unchanged state.
    for (const field of window.querySelectorAll<HTMLInputElement>('.managepanel [name]')) {
      field.defaultValue = this.edits.get(field.name) ?? field.value
      if (field.name === 'maxlimit') checkAmount(field, DEBT_LIMITS)
    }
    this.showPanel(this.isManaging)
    void renderMyLoots(window)
  }

  private showMyBalance(club: User): void {
    // Compared with undefined, because a balance of 0 must be shown too.
    if (club.place?.balance !== undefined) this.showBalance(club.place.balance, club.currency)
  }

  private showBalance(balance: number, currency?: string): void {
    const shown = this.window?.querySelector('.balancecard .value')
    // The call inside is the imported formatter, not this method.
    if (shown) setContent(shown, showBalance(balance, currency))
  }

  private drawList(name: string, rows: unknown): void {
    const parent = this.window?.querySelector(`[data-list="${name}"]`)
    if (!parent) return
    const { club } = this.viewing
    const view = new Usersview({
      parent,
      usedaystring: true,
      independent: true,
      personsize: 32,
      onclick: (_event, _card, row) => {
        const other = User.set(textOf(row.user_id))
        // Opens the other party in the same club. In the site account there is no club, and the
        // click does nothing.
        return club && other && teamMember(club, other)
      },
    })
    view.setTransactions(rows)
  }

  private showPanel(on: boolean): void {
    // Kept in the object because every draw brings new markup and calls this again to restore the
    // state.
    this.isManaging = on
    const part = (selector: string) => this.window?.querySelector(selector)
    part('.managepanel')?.toggleAttribute('hidden', !on)
    for (const other of ['.transactions', '[data-action=manage]']) part(other)?.toggleAttribute('hidden', on)
  }

  /**
   * Makes a handler that starts hiding the window and then runs the task without waiting for the
   * hiding; with no task it just closes.
   */
  private closing(task?: () => unknown) {
    return () => {
      if (this.window) void hide(this.window)
      return task?.()
    }
  }

  private commonActions(): Actions {
    const { club, person } = this.viewing
    const refill = this.closing(() => (club ? chargeClubAccount(club) : deposit(person)))
    return {
      chat: this.closing(() => openChat(person.id)),
      // Works in the user's own account, but not for the captain in the club they run.
      deposit: () => person.isMe && !club?.isCaptain && refill(),
      shop: this.closing(() => shopping({ reason: 'myshop' })),
      signin: this.closing(() => Bus.fire('signin')),
      signout: this.closing(() => Bus.fire('signout')),
    }
  }

  private siteActions(): Actions {
    const page = `/user/${session.uid}`
    return {
      annulate: annulLoot,
      createclub: this.closing(createClub),
      mypage: this.closing(),
      archive: this.closing(() => localBrowser(env.LOCALTEST ? '/tours?state=1' : `${page}/archive`)),
      browsercard: this.closing(() => (env.isTauri ? localBrowser(page) : inappBrowser(siteLink(page)))),
      options: this.closing(showSettings),
      telegram: this.closing(async () => (await loadModule('mods/tg'))?.join()),
      expert: this.closing(async () => (await loadModule('mods/expert'))?.click()),
    }
  }

  private clubActions(club: User): Actions {
    const { person } = this.viewing
    const history = { user: person, title: markup`${nameOf(person)}. {Transactions}` }
    const onBehalf = (mode: string) => () => transferRequest(club, { from: person, mode })
    return {
      ...Object.fromEntries(MANAGING.map(action => [`manage_${action}`, () => this.manageMember(club, action)])),
      transferto: () => teamTransferTo({ user: person, team: club }),
      // Turns the sign round: a blocking balance of -250 proposes a transfer of 250. The record is
      // read at the press, so a redraw in between counts.
      payoff: () => teamTransferTo({ user: person, team: club, amount: -(this.record?.blockingBalance ?? 0) }),
      transferout: () => teamTransfer(club),
      request: onBehalf('request'),
      pulloff: onBehalf('pulloff'),
      transfer: onBehalf('transfer'),
      transactions: () => teamTransactions(club, history),
      captransactions: () => teamTransactions(club, { ...history, withcap: true }),
      manage: () => this.showPanel(true),
      players: this.closing(async () => (await loadAdmin())?.teamMembers(club)),
      chatwithmanager: this.closing(() => club.captain && openChat(club.captain.id)),
    }
  }

  private manageMember(club: User, action: string): Promise<void> {
    const { person } = this.viewing
    // Actions without an entry here are carried out without a question.
    const question = {
      fire: markup`🚫 ${nameOf(club)}. ${phraseWith('Removeplayer_question', person.getShowName)}`,
      upgrade_cap: phraseWith('Youtransferclubmanagementtoplayer', person.getShowName),
    }[action]
    // Looks the panel up each time, as the reading after a success may have replaced it between
    // locking and unlocking.
    const lock = (on: boolean) => this.window?.querySelector('.managepanel')?.toggleAttribute('disabled', on)
    // The key leaves out the action, so muting and firing the same member share one press.
    return pressOnce(`manage ${club.id} ${person.id}`, async () => {
      if (question && !(await askConfirm(question))) return
      lock(true)
      const outcome = await askOnce('/team_managemember', {
        team_id: club.numericid,
        user_id: person.numericid,
        action,
      })
      if (outcome.is === 'done') {
        club.fetch()
        // There is nobody left whom a note or a limit could be about.
        if (action === 'fire') this.edits.clear()
        // Somebody who has left has no account to read any more.
        if (!(await this.reread()) && action === 'fire' && !this.isOver) this.closing()()
      }
      lock(false)
    })
  }

  /** One request after another: the last word counts. */
  private storeEdits(): void {
    this.storing = this.storing.then(() => this.sendEdits())
  }

  private async sendEdits(): Promise<void> {
    const { club, person } = this.viewing
    // Copied before the request, because the user can go on typing while it runs.
    const [account, typed] = [this.record?.account, new Map(this.edits)]
    const [comment, maxlimit] = [typed.get('comment'), typed.get('maxlimit')]
    const limit = maxlimit === undefined ? undefined : readAmount(maxlimit, DEBT_LIMITS)
    if (limit?.problem) {
      toast(`{Maximumminus}: ${limit.problem}`, 'long')
      // Taken out of the copy alone: the bad limit is not sent, but it stays among the edits and a
      // redraw shows it again.
      typed.delete('maxlimit')
    }
    // Holds just what differs from the record. With a stored limit of 500, typing 500 sends
    // nothing and typing 800 sends the new limit alone.
    const data = {
      ...(comment !== undefined && comment !== account?.comment && { comment }),
      ...(limit?.value !== undefined && limit.value !== account?.maxlimit && { maxlimit: limit.value }),
    }
    unstored.delete(this.member)
    if (club && Object.keys(data).length > 0) {
      const fields = { team_id: club.numericid, user_id: person.numericid, data }
      // If somebody else has signed in meanwhile, nothing is sent in their name; the text is kept
      // under the first manager's key as after a failed request.
      const outcome = this.manager === session.uid ? await askOnce('/teamadmin_updateuser', fields) : undefined
      if (outcome?.is !== 'done') return void unstored.set(this.member, this.edits)
      // Brings the record up to date in place, so the next comparison starts from what was just
      // stored.
      Object.assign(account ?? {}, data)
      Bus.fire('clubmemberchanged', club)
    }
    // What is stored is no edit any more: another manager may change it from now on.
    for (const [name, text] of typed) if (this.edits.get(name) === text) this.edits.delete(name)
  }
}

/**
 * Gives the event its payload type, the club, for those who fire it and those who listen.
 */
declare module '../../../base/bus' {
  interface BusEvents {
    /** The note on a member of this club, or the member's limit, was stored. */
    clubmemberchanged: User
  }
}
