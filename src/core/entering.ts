/** The one way into a tournament: what it costs, until when it can be had, and everything that enters somebody. */
import { type Clock, sleep, systemClock } from '../base/clock'
import { markup } from '../base/markup'
import type { Scope } from '../base/scope'
import { flagOf, numberOf, readText, recordOf } from '../gate/read'
import { isGuest, session } from '../gate/session'
import type { RecordHandler, Reply } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { serviceContent } from '../lang/clean'
import { askConfirm, toast } from '../runtime/kit/windows'
import { askOnce, tellReply, wireId } from './commands/asking'
import { dropPayment, type Payment, payByCommand, TOLD, unansweredPayment } from './commands/pay-once'
import { followLine, RECORDS_MS } from './follow-record'
import { askForName } from './me/sign-in'
import { MyEntry } from './my-entry'
import { type Price, priceMarkup } from './prices'
import { type Choice, wayIn } from './ways-in'

/** An entry as somebody was offered it: what they choose for it afterwards is meant for nothing else. */
export interface Offer {
  /** The price that they have read; undefined for none. */
  readonly price: Price | undefined
  readonly moment: Scope
}

/** What is not told yet is not free, and nobody has agreed to it. */
const UNTOLD: Price = { value: '?', clubmoney: '' }

/** So long an entry waits for the line and for its price, and is waited for once it was taken. */
const PATIENCE_MS = 15_000
/** Whoever is about to press has not seen a newer price. */
const PRICE_NEWS_MS = 3000

const STAGES = new Map([
  ['reg', 'coming'],
  ['wait', 'coming'],
  ['finished', 'over'],
  ['cancelled', 'over'],
] as const)

/** The phase is a text, or a structure that has it as its id. */
export const readPhase = (value: unknown): string => readText(recordOf(value).id ?? value)

/** Whether a tournament in this phase is still to come, runs or is over. */
export const stageOf = (phase: string) => (STAGES as ReadonlyMap<string, 'coming' | 'over'>).get(phase) ?? 'running'

/** "100+10" stays as the service wrote it. To come back may cost something where the first entry did not. */
function readPrice(full: unknown, isReentry: boolean): Price | undefined {
  const { buyin, fee, reentry } = recordOf(full)
  const { value, clubmoney } = recordOf(buyin)
  const price = numberOf(value) ?? readText(value)
  if (price) return { value: price, clubmoney: flagOf(clubmoney) ? readText(clubmoney) : '' }
  const crells = numberOf(fee) || (isReentry && numberOf(recordOf(reentry).price))
  return crells ? { value: crells, clubmoney: '' } : undefined
}

const isSame = (price: Price | undefined, other: Price | undefined): boolean =>
  price?.value === other?.value && price?.clubmoney === other?.clubmoney

/** A guest has to sign in first, and then goes on. */
const wantsName = ({ errcode }: Reply): boolean => isGuest() && (errcode === 'guest' || errcode === 'noname')

/** Follows a tournament for whoever is offered an entry: names its price, and enters them. */
export class Entrance {
  /** The tournament's record as it was told last. */
  full: Readonly<Record<string, unknown>>
  /** Lasts until the tournament begins, is over, or begins anew: by then an entry means something else. */
  stage: Scope
  /** It costs something else, or may not be had any more. */
  changed = () => {}
  /** The user's own entry, as far as there is one. */
  readonly mine: MyEntry
  private readonly topic: string
  private readonly scope: Scope
  /** Lasts until the user is in, too. */
  private moment: Scope
  /** Lasts until it costs something else, too. */
  private terms: Scope
  private phase = ''
  private wasIn = false
  /** What was told of the entry when one was taken. */
  private lastState: string | undefined
  private isNowhere = false
  /** What the button says that follows the price, and since when. */
  private label: { price: Price | undefined; since: number } | undefined
  private entryIsTold = () => {}

  /** With `within` ends what is asked here, also by the service; what was sent goes on. */
  constructor(
    readonly tour: string,
    within: Scope,
    private readonly clock: Clock = systemClock,
  ) {
    const scope = (this.scope = within.child())
    this.topic = `event_${tour}`
    this.full = recordOf(wsGate.get(`${this.topic}.full`))
    this.stage = scope.child()
    this.moment = this.stage.child()
    this.terms = this.moment.child()
    scope.add(wsGate.subscribe(this.topic, this.take).release)
    this.mine = new MyEntry(tour, scope, () => this.takeEntry())
    this.takeEntry()
    this.doubtLine()
  }

  /** What it costs to enter now; undefined when that is free. */
  get price(): Price | undefined {
    return this.priceOf(this.mine.state === 'out')
  }

  /** The same for who has lost all chips at their table, whatever their entry says by now. */
  get reentryPrice(): Price | undefined {
    return this.priceOf(true)
  }

  /** The service takes entries, and has said at which price. */
  get isOpen(): boolean {
    return Boolean(numberOf(wsGate.get(`${this.topic}.canreg`))) && Object.keys(this.full).length > 0
  }

  /** Whoever is here now has entered. */
  get isIn(): boolean {
    const { state } = this.mine
    return state !== undefined && !['out', 'deny', 'none', 'lobby'].includes(state)
  }

  /** What is written now and stays as it is, as in a question. */
  get offer(): Offer {
    return { price: this.price, moment: this.moment }
  }

  /** The price for a button that is drawn again whenever it changes; false while there is nothing to press. */
  follow(isOffered = true): Price | undefined {
    const { price, label, clock } = this
    if (!isOffered) {
      this.label = undefined
      this.entryIsTold()
    } else if (!label) this.label = { price, since: Number.NEGATIVE_INFINITY }
    else if (!isSame(price, label.price)) this.label = { price, since: clock.now() }
    return price
  }

  /** What whoever presses that button now has read: not what has just changed under their finger. */
  get pressed(): Offer {
    const { label, clock, moment } = this
    const isRead = label && clock.now() - label.since >= PRICE_NEWS_MS
    return { price: isRead ? label.price : undefined, moment }
  }

  /** Resolves when the entry that was taken is told, or that button has gone: until then a press would pay again. */
  entryCame(): Promise<void> {
    return new Promise(resolve => {
      const wait = this.scope.child()
      wait.add(resolve)
      wait.after(this.clock, PATIENCE_MS, () => wait.end())
      this.entryIsTold = () => wait.end()
      this.lastState = this.mine.state
      if (!this.label) wait.end()
    })
  }

  /** Enters, after all questions that are due, and tells what came of it. Without an offer no price was read. */
  async enter(choice: Choice, offer: Offer = { ...this.offer, price: undefined }): Promise<Reply> {
    const { moment: within } = offer
    let agreed = offer.price
    const asks = () => {
      if (within.doubt || !this.isKnown) return () => this.awaitLine(within)
      const { price } = 'team' in choice ? this : wayIn(choice, this)
      if (!price || isSame(price, agreed)) return undefined
      agreed = price
      return () => askConfirm(markup`{Entryfee}: ${priceMarkup(price)}. {Register}?`, within)
    }
    const what = choice.as === 'host' && choice.partner ? `partner ${this.tour} ${choice.partner}` : this.payment
    const reply = await this.pay(choice, { what, within, asks })
    if (!wantsName(reply)) return reply
    await askForName()
    // By now it may be another person, who is in already, or else has agreed to no price.
    return isGuest() || this.isIn ? TOLD : this.enter(choice, { price: undefined, moment: within })
  }

  /** Resolves when the price is known, or after `limitMs`: whether it is. */
  known(limitMs: number): Promise<boolean> {
    return new Promise(resolve => {
      const wait = this.scope.child()
      wait.add(() => resolve(this.isKnown))
      wait.after(systemClock, limitMs, () => wait.end())
      const check = () => this.isKnown && wait.end()
      wait.add(wsGate.subscribe(this.topic, check).release)
      check()
    })
  }

  private get payment(): string {
    return `entry ${this.tour}`
  }

  private priceOf(isReentry: boolean): Price | undefined {
    const isTold = this.isNowhere || Object.keys(this.full).length > 0
    return isTold ? readPrice(this.full, isReentry) : UNTOLD
  }

  private get isKnown(): boolean {
    return this.isNowhere || Boolean(wsGate.get(`${this.topic}.full`))
  }

  /** Until a new connection has told what there is, an entry may cost something else, have begun or have come. */
  private doubtLine(): void {
    const { scope } = this
    let settle = () => {}
    const lose = () => {
      scope.doubt ??= new Promise<void>(resolve => (settle = resolve))
    }
    const trust = () => {
      scope.doubt = undefined
      settle()
    }
    if (!['idle', 'online', 'sick'].includes(wsGate.connPhase.phase)) lose()
    followLine(scope, lose, trust)
  }

  private async awaitLine({ doubt }: Scope): Promise<boolean> {
    const { uid } = session
    const told = doubt ? doubt.then(() => true) : this.known(PATIENCE_MS)
    const isThere = await Promise.race([told, sleep(PATIENCE_MS).then(() => false)])
    if (!isThere && !this.scope.ended) toast('{Noanswertryagain}', 'long')
    return isThere && session.uid === uid
  }

  private readonly take: RecordHandler = (value, record) => {
    if (record === 'phase') this.takePhase(readPhase(value))
    else if (record === 'full') this.takeFull(recordOf(value))
    // Where there is no such tournament, nobody will tell what it costs.
    else if (value === 'NOTFOUND') this.isNowhere = Object.keys(this.full).length === 0
    else if (record !== 'canreg') return
    this.changed()
  }

  private takeFull(full: Entrance['full']): void {
    const { price } = this
    this.full = full
    if (isSame(price, this.price)) return
    this.terms.end()
    this.terms = this.moment.child()
  }

  private takePhase(phase: string): void {
    const isOther = this.phase !== '' && stageOf(phase) !== stageOf(this.phase)
    this.phase = phase
    if (!isOther) return
    this.stage.end()
    this.stage = this.scope.child()
    this.renew()
  }

  private renew(): void {
    this.moment.end()
    this.moment = this.stage.child()
    this.terms = this.moment.child()
  }

  /** An entry that got no answer may come by its records: then nothing is left to be asked or repeated. */
  private takeEntry(): void {
    const { isIn, wasIn, mine, lastState } = this
    this.wasIn = isIn
    // A team that is created now, or chips that are lost again, leave a button for the next entry. Where nothing is told, a
    // new entry is taking the place of the last one.
    if (mine.state && mine.state !== lastState) this.entryIsTold()
    if (isIn && !wasIn) {
      if (unansweredPayment(this.payment)) dropPayment(this.payment)
      this.renew()
    }
    this.changed()
  }

  private async pay(choice: Choice, payment: Payment): Promise<Reply> {
    if ('team' in choice) {
      // Only who has a name has teams.
      if (isGuest()) return { errcode: 'guest' }
      const fields = { tour_id: wireId(this.tour), team_id: choice.team && wireId(choice.team) }
      const outcome = await (choice.as === 'team'
        ? askOnce('/tour_regteam', fields, { payment })
        : askOnce('/tour_regmyteam', fields, { payment, succeeds: ({ teams, team_id }) => teams || team_id }))
      return outcome.is === 'done' ? { ...outcome.reply, ok: true } : TOLD
    }
    let { terms } = this
    const reply = await payByCommand(payment, how => {
      terms = this.terms
      return wayIn(choice, this).send({ ...how, shows: 'nothing' })
    })
    if (reply.word) toast(serviceContent(reply.word.replace(/^;\s*/, '')))
    // What the service asks first is about the price that was agreed to.
    else if (!wantsName(reply)) tellReply(reply, terms)
    return { ...reply, ok: reply.ok && !reply.confirm }
  }
}

/** The entrance of a tournament that an invitation is about, as soon as its price is known or nobody tells it. */
export async function openEntrance(tour: string, within: Scope): Promise<Entrance> {
  const entrance = new Entrance(tour, within)
  await entrance.known(RECORDS_MS)
  return entrance
}
