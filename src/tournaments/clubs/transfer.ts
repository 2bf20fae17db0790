/** Moving club money from member to member. */
import { type Clock, sleep, systemClock } from '../../base/clock'
import { generateUUID, uuidOf } from '../../base/identity'
import { markup } from '../../base/markup'
import { Scope } from '../../base/scope'
import { phraseWith } from '../../base/text'
import { API } from '../../core/commands/api'
import { askOnce } from '../../core/commands/asking'
import { dropPayment, enterPayment, PATIENCE, unansweredPayment } from '../../core/commands/pay-once'
import { refusalOf } from '../../core/commands/refusal'
import { outcomeOf, refreshRequest } from '../../core/transfer-requests'
import { User } from '../../core/users/user'
import { numberOf, readText } from '../../gate/read'
import { session } from '../../gate/session'
import { readAmount } from '../../lang/amount'
import { setContent } from '../../lang/phrases'
import { selectUser } from '../../people/select-window'
import { fillPlayerHTML } from '../../runtime/badges/player'
import { hide } from '../../runtime/kit/elements'
import { type BigWindow, toast } from '../../runtime/kit/windows'
import { tidyAmount } from './amount'
import { amountField, checkAmount, fieldOf, showProblem } from './amount-field'
import { actionButton, buttonOf, clubMoney, clubWindow, nameOf, onActions, partOf, styled, symbolOf } from './club'

export interface TransferOptions {
  user: User | string | null | undefined
  team: User | string | null | undefined
  /** Whose money moves, when it is not the user's own. */
  from?: User | string | undefined
  /** "request" asks the source to pay; "pulloff" and "transfer" take the money. */
  mode?: string | undefined
  amount?: number | string | undefined
  comment?: string | undefined
  /** The money has moved, or was called back. */
  onMoved?(isMoved: boolean): void
  /** The request that is paid, by its place in the chat, for as long as it is open. */
  request?: { path: string; open: Scope }
}

const CANCEL_TIME = 10_000
/** So long a payment waits for word of its request. */
const CHECK_TIME = 3000
/** A manager may send a mere note, if it is longer than this. */
const SHORT_COMMENT = 5

/** Asks to whom, then how much. */
export async function teamTransfer(club: User): Promise<void> {
  const invite = markup`<button type="button" data-execute="teamadmin.teamInvite" data-objectid="${club.id}">{Invite}</button>`
  const chosen = await selectUser({
    api: 'getuserlist_moneytransfer',
    team_id: club.numericid,
    picture: club.getPicture,
    title: markup`${nameOf(club)}. {Intraclub} {transfer}`,
    onemptylist: club.isHelper ? invite : '{Noplayers}',
  })
  await teamTransferTo({ user: chosen?.[0], team: club })
}

/** A helper moves a member's money, or asks the member to. */
export async function transferRequest(club: User, { from, mode }: { from: User; mode: string }): Promise<void> {
  if (!club.isHelper && !club.isCaptain) return
  const chosen = await selectUser({
    api: 'teamadmin_getuserlist',
    team_id: club.numericid,
    picture: club.getPicture,
    title: markup`${nameOf(club)}. ${nameOf(from)} ⟶ ?`,
    withme: true,
    exclude: [from.id],
  })
  const user = chosen?.find(id => Number(id) > 0)
  await teamTransferTo({ user, team: club, ...(!from.isMe && { from, mode }) })
}

let isOpen = false

/** The transfer dialog; there is one at a time. */
export async function teamTransferTo(options: TransferOptions, clock: Clock = systemClock): Promise<void> {
  const [receiver, club] = [User.get(options.user), User.get(options.team)]
  if (!receiver || !club || isOpen) return
  isOpen = true
  await styled()
  const dialog = new TransferDialog(club, receiver, options, clock)
  const window = dialog.window
  window.onHide = () => {
    isOpen = false
    dialog.scope.end()
    options.request?.open.end()
    // A late answer must not reach the next dialog, which has the same id.
    window.id = ''
    clock.after(1000, () => window.remove())
  }
  await window.show()
  fieldOf(window, 'amount').focus()
  fieldOf(window, 'amount').select()
}

class TransferDialog {
  readonly window: BigWindow
  readonly scope = new Scope()
  private readonly source: User | undefined
  private readonly isRequest: boolean
  private readonly amount: HTMLInputElement
  private readonly comment: HTMLInputElement
  /** Makes a repeated request harmless. It names one transfer, so a cancelled one gets a successor. */
  private idemp = ''
  /** "unsure": no answer came, so only the same amount may be sent again. */
  private state: 'editing' | 'sending' | 'unsure' | 'done' = 'editing'
  /** Transfers that the user has given up before their answer. */
  private readonly dropped = new Set<string>()
  private transactionId: unknown
  private isCalledBack = false
  private stopCancelTime = () => {}

  constructor(
    private readonly club: User,
    private readonly receiver: User,
    private readonly options: TransferOptions,
    private readonly clock: Clock,
  ) {
    this.source = User.get(options.from)
    this.isRequest = options.mode?.startsWith('request') === true
    this.window = clubWindow('transfer', this.title(), club, this.content(options.amount))
    this.amount = fieldOf(this.window, 'amount')
    this.comment = fieldOf(this.window, 'comment')
    this.comment.value = options.comment ?? ''
    this.window.oninput = ({ target }) => this.typed(target)
    onActions(this.window, {
      send: () => this.send(),
      drop: () => this.drop(),
      cancel: () => this.cancel(),
      done: () => hide(this.window),
    })
    options.request?.open.add(() => this.state !== 'sending' && this.state !== 'done' && void hide(this.window))
    if (this.resume()) return
    // Whoever is asked for money may pay on two devices at once, or again where the first answer was lost.
    const { path } = options.request ?? {}
    this.idemp = path ? uuidOf(`transfer ${session.uid} ${path}`) : generateUUID()
    this.enter('editing')
  }

  /**
   * A transfer without an answer comes back as it was, whatever window or tab it was sent from, until the user drops it.
   * Where the amount was given, it is another transfer.
   */
  private resume(): boolean {
    const { idemp, amount } = (!this.isRequest && unansweredPayment(this.payment)) || {}
    if (!idemp || idemp === this.idemp) return false
    this.idemp = readText(idemp)
    this.amount.value = readText(amount)
    this.enter('unsure')
    showProblem(this.amount, '{Transfer_unsure}')
    return true
  }

  private get payment(): string {
    const { amount, request } = this.options
    const what = [this.isRequest ? 'ask' : 'transfer', this.club.id, this.source?.id, this.receiver.id]
    return [...what, request?.path ?? amount].filter(Boolean).join(' ')
  }

  /** The user gives up a transfer that got no answer, to send another amount. */
  private drop(): void {
    dropPayment(this.payment)
    this.dropped.add(this.idemp)
    this.idemp = generateUUID()
    showProblem(this.amount, '')
    this.enter('editing')
    this.amount.select()
  }

  private title() {
    if (!this.source) return '{Transfer}'
    const kind = this.isRequest
      ? 'Transferrequestfrom'
      : this.options.mode === 'pulloff'
        ? 'Pulloffrom'
        : 'Transferfrom'
    return phraseWith(kind, this.source.getShowName)
  }

  private content(amount: unknown) {
    const { club } = this
    const balance = !this.source && markup`<p class="soft small">{Balance}: ${clubMoney(club.mybalance ?? 0, club)}</p>`
    return markup`<div class="pane sendpane">
        ${fillPlayerHTML(this.receiver, { size: 48, noinfo: true })}${balance}
        ${amountField('amount', numberOf(amount) ?? 0, symbolOf(club))}
        ${actionButton('drop', '{Transfer_drop}', 'control blue')}
        <input name="comment" size="20" autocomplete="off" placeholder="{Comment}" aria-label="{Comment}">
        ${actionButton('send', this.isRequest ? '{Dorequest}' : '{Send}', 'default')}
      </div>
      <div class="pane donepane" role="status">
        <span class="bigsign" aria-hidden="true">👌</span><b>{Transfersent}</b><p class="sent"></p>
        ${actionButton('cancel', '{Canceltransfer}', 'control blue')}${actionButton('done', '{Done}', 'primary')}
      </div>`
  }

  /** The amount, when it may be sent. */
  private get sendable(): number | undefined {
    const { value } = readAmount(this.amount.value)
    return value || (this.club.isCaptain && this.comment.value.length > SHORT_COMMENT) ? value : undefined
  }

  private typed(field: unknown): void {
    const tidy = tidyAmount(this.amount.value)
    if (field === this.amount && tidy !== this.amount.value) this.amount.value = tidy
    checkAmount(this.amount)
    this.enter(this.state)
  }

  private enter(state: TransferDialog['state']): void {
    this.state = state
    partOf(this.window, '.sendpane').hidden = state === 'done'
    partOf(this.window, '.donepane').hidden = state !== 'done'
    this.amount.readOnly = state !== 'editing'
    buttonOf(this.window, 'drop').hidden = state !== 'unsure'
    this.comment.readOnly = state === 'sending' || state === 'done'
    const button = buttonOf(this.window, 'send')
    button.disabled = state === 'sending' || state === 'done' || this.sendable === undefined
    button.ariaBusy = String(state === 'sending')
  }

  private async send(): Promise<void> {
    const amount = this.sendable
    if (amount === undefined) return
    const { idemp, club, source, receiver } = this
    const common = { idemp, team_id: club.numericid, amount, comment: this.comment.value }
    if (this.isRequest) return this.request(common)
    showProblem(this.amount, '')
    this.enter('sending')
    if (this.options.request && !(await this.isStillAsked(this.options.request.path))) return void hide(this.window)
    if (this.resume()) return
    const isAwaited = () => this.idemp === idemp && this.state !== 'done'
    const stopWaiting = this.clock.after(PATIENCE, () => isAwaited() && this.fail('unsure'))
    const end = enterPayment(this.payment, { idemp, amount })
    const fields = { ...common, from_id: source?.id, to_id: receiver.id }
    let isDiverted = false
    const reply = await API('/moneytransfer', fields, 'internal', { diverted: () => (isDiverted = true) })
    end(isDiverted || reply !== undefined)
    stopWaiting()
    if (reply?.ok && this.dropped.has(idemp)) this.movedAfterAll(amount)
    if (!isAwaited()) return
    if (isDiverted) this.enter('editing')
    else if (!reply) this.fail('unsure')
    else if (reply.error || !reply.ok) this.fail('editing', reply)
    else this.succeed(amount, reply.transaction_id, Boolean(reply.cancelable))
  }

  /**
   * Whether the request is still to be paid, and the window still open. It may have been settled elsewhere while this
   * page slept. One that the user has refused by calling the money back can be paid after all, but only here: elsewhere
   * that transfer would be taken for a repetition.
   */
  private async isStillAsked(path: string): Promise<boolean> {
    if (path) await Promise.race([refreshRequest(path), sleep(CHECK_TIME, this.clock)])
    const outcome = outcomeOf(path)
    return this.window.open && (!outcome || (this.isCalledBack && outcome === 'reject'))
  }

  /** The user may be about to send another amount. */
  private movedAfterAll(amount: number): void {
    toast(markup`{Transfersent}: ${clubMoney(amount, this.club)} 🏹 ${nameOf(this.receiver)}`, 'long')
    this.options.onMoved?.(true)
  }

  private async request(common: object): Promise<void> {
    const [payer, payee] = [this.source?.id, this.receiver.id]
    void hide(this.window)
    const fields = { ...common, user_id: payer, sender: payer, to: payee, receiver: payee }
    if ((await askOnce('/club_transferrequest', fields, { payment: this.payment })).is === 'done')
      toast('{Requestsent}')
  }

  private fail(state: 'editing' | 'unsure', reply?: { error?: unknown }): void {
    this.enter(state)
    if (this.window.open) showProblem(this.amount, reply ? refusalOf(reply) : '{Transfer_unsure}')
    else toast(reply ? refusalOf(reply) : '{Outcomeunknown}', 'long')
  }

  private succeed(amount: number, id: unknown, isCancelable: boolean): void {
    this.transactionId = id
    this.enter('done')
    this.options.onMoved?.(true)
    if (!this.window.open) return void toast('{Transfersent}')
    setContent(partOf(this.window, '.sent'), markup`${clubMoney(amount, this.club)} 🏹 ${nameOf(this.receiver)}`)
    const link = buttonOf(this.window, 'cancel')
    link.hidden = !isCancelable
    this.stopCancelTime = this.scope.after(this.clock, CANCEL_TIME, () => (link.hidden = true))
    buttonOf(this.window, 'done').focus()
  }

  private async cancel(): Promise<void> {
    const done = buttonOf(this.window, 'done')
    if (done.disabled) return
    this.stopCancelTime()
    buttonOf(this.window, 'cancel').hidden = done.disabled = true
    const overdue = () => (done.disabled = false)
    const outcome = await askOnce('/moneytransfer_cancel', { transaction_id: this.transactionId }, { overdue })
    done.disabled = false
    if (outcome.is !== 'done') return
    this.idemp = generateUUID()
    this.isCalledBack = true
    this.options.onMoved?.(false)
    this.enter('editing')
    this.amount.focus()
  }
}
