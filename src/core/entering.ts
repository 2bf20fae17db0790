/** The one way into a tournament: what it costs, until when it can be had, and everything that enters somebody. */
import { sleep, systemClock } from '../base/clock'
import { markup } from '../base/markup'
import type { Scope } from '../base/scope'
import { commandLine, encoded, type Fields, json, quoted } from '../gate/protocol/command-line'
import { flagOf, numberOf, readText, recordOf } from '../gate/read'
import { isGuest, session } from '../gate/session'
import type { RecordHandler, Reply, SendOptions } from '../gate/types'
import { wsGate } from '../gate/ws-gate'
import { serviceContent } from '../lang/clean'
import { askConfirm, toast } from '../runtime/kit/windows'
import { askOnce, tellReply, wireId } from './commands/asking'
import { dropPayment, type Payment, payByCommand, TOLD, unansweredPayment } from './commands/pay-once'
import { followLine, RECORDS_MS } from './follow-record'
import { askForName } from './me/sign-in'
import { type Price, priceMarkup } from './prices'

/** As what somebody enters. Whoever invites a partner enters with them, once they accept. */
export type Choice =
  /** Alone or again, and in a pair with a robot. */
  | { as: 'player'; code?: string | undefined; robot?: { uid: string; system: string } }
  /** Without a partner they look for one; `isLooking`: the partner does. */
  | { as: 'host'; partner?: string | number | undefined; isLooking?: boolean; terms?: Fields }
  /** Whom `from` has invited in the lobby service. */
  | { as: 'partner'; from: string }
  /** `isPaid`: whoever has invited them pays. */
  | { as: 'invited'; id: string; fee?: number | string | undefined; isPaid: boolean }
  | { as: 'linked'; code: string }
  /** Who has lost all chips at this table. */
  | { as: 'loser'; table: string }
  | Team

/** A team of the tournament, or one of the user's clubs: without a number the service says which there are. */
type Team = { as: 'team'; team: string | undefined } | { as: 'clubteam'; team: string | undefined }

/** An entry as somebody was offered it: what they choose for it afterwards is meant for nothing else. */
export interface Offer {
  /** The price that they have read; undefined for none. */
  readonly price: Price | undefined
  readonly moment: Scope
}

/** What is not told yet is not free, and nobody has agreed to it. */
const UNTOLD: Price = { value: '?', clubmoney: '' }

/** So long an entry waits for the line, and for its price. */
const LINE_MS = 15_000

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
  private readonly topic: string
  private readonly scope: Scope
  /** Lasts until the user is in, too. */
  private moment: Scope
  /** Lasts until it costs something else, too. */
  private terms: Scope
  private phase = ''
  private isNowhere = false

  /** With `within` ends what is asked here, also by the service; what was sent goes on. */
  constructor(
    readonly tour: string,
    within: Scope,
  ) {
    const scope = (this.scope = within.child())
    this.topic = `event_${tour}`
    this.full = recordOf(wsGate.get(`${this.topic}.full`))
    this.stage = scope.child()
    this.moment = this.stage.child()
    this.terms = this.moment.child()
    scope.add(wsGate.subscribe(this.topic, this.take).release)
    scope.add(wsGate.on('change', ({ topic, change }) => this.hear(topic, change.minor)))
    this.doubtLine()
  }

  /** What it costs to enter now; undefined when that is free. */
  get price(): Price | undefined {
    return this.priceOf(this.entryState === 'out')
  }

  /** The service takes entries, and has said at which price. */
  get isOpen(): boolean {
    return Boolean(numberOf(wsGate.get(`${this.topic}.canreg`))) && Object.keys(this.full).length > 0
  }

  /** Whoever is here now has entered. */
  get isIn(): boolean {
    return !['', 'out', 'deny', 'none', 'lobby'].includes(this.entryState)
  }

  /** What a button says now. */
  get offer(): Offer {
    return { price: this.price, moment: this.moment }
  }

  /** Enters, after all questions that are due, and tells what came of it. Without an offer no price was read. */
  async enter(choice: Choice, offer: Offer = { ...this.offer, price: undefined }): Promise<Reply> {
    const { moment: within } = offer
    let agreed = offer.price
    const asks = () => {
      if (within.doubt || !this.isKnown) return () => this.awaitLine(within)
      const isFree = choice.as === 'invited' && choice.isPaid
      const price = isFree ? undefined : this.priceOf(choice.as === 'loser' || this.entryState === 'out')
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
    const told = doubt ? doubt.then(() => true) : this.known(LINE_MS)
    const isThere = await Promise.race([told, sleep(LINE_MS).then(() => false)])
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

  // ---- The user's own entry

  /** The service tells of it in several places, by the kind of the tournament. */
  private get entryState(): string {
    const { uid = '' } = session
    const id = wsGate.getMap(`user_${uid}.tours`)?.get(readText(this.full.tour) || this.tour)
    const told = [id && wsGate.get(`entry_${id}.full`), wsGate.getMy(this.topic), wsGate.get(`_me.${this.topic}`)]
    const isListed = wsGate.getMap(`${this.topic}.p`)?.has(uid)
    return told.map(entry => readText(recordOf(entry).state)).find(Boolean) ?? (isListed ? 'reg' : '')
  }

  /** An entry that got no answer may come by its records: then nothing is left to be asked or repeated. */
  private hear(topic: string, record: string | null): void {
    const isOfEntry = [this.topic, 'tours', 'p'].includes(record ?? '') || topic.startsWith('entry_')
    if (!isOfEntry || !this.isIn) return
    if (unansweredPayment(this.payment)) dropPayment(this.payment)
    this.renew()
  }

  // ---- The senders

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
      return this.send(choice, { ...how, shows: 'nothing' })
    })
    if (reply.word) toast(serviceContent(reply.word.replace(/^;\s*/, '')))
    // What the service asks first is about the price that was agreed to.
    else if (!wantsName(reply)) tellReply(reply, terms)
    return { ...reply, ok: reply.ok && !reply.confirm }
  }

  private send(choice: Exclude<Choice, Team>, how: SendOptions): Promise<Reply> {
    const { tour: event } = this
    const service = readText(this.full.service)
    const isLobby = flagOf(recordOf(wsGate.get(`${this.topic}.lobby`)).open)
    const main = (type: string, fields: Fields) => wsGate.sendCommand(commandLine(type, fields), how)
    const lobby = (method: string, fields: Fields) => wsGate.askService('lobby', method, { event, ...fields })
    const own = (method: string, fields: Fields) => wsGate.askService(service, method, { event, ...fields })
    switch (choice.as) {
      case 'player': {
        const { code, robot } = choice
        if (isLobby && robot) {
          return lobby('register', { robot: 1, prefs: robot.system ? json({ system: robot.system }) : undefined })
        }
        if (service) return own('reg', { on: 1, robot: robot?.uid })
        return main('register', { event, on: 1, invitationcode: code })
      }
      case 'host': {
        const { partner, isLooking, terms } = choice
        if (isLobby) return isLooking ? lobby('link', { to: partner }) : lobby('register', { with: partner })
        if (service && !partner) return own('lookingpartner', { on: 1 })
        if (service) return own('invite', { user: quoted(String(partner)), action: 'make' })
        return main('invite', { invtype: 'tourpair', tourid: event, user: partner, ...terms, action: 'make' })
      }
      case 'partner':
        return lobby('answer', { from: choice.from, answer: 'accept' })
      case 'invited':
        return main('invite', { id: choice.id, viewed: 1, action: 'accept', fee: choice.fee })
      case 'linked':
        return main('register', { invitationcode: choice.code, tour: event })
      case 'loser':
        return wsGate.sendPlay(commandLine('move', { item: choice.table, data: encoded('reentry') }), how)
    }
  }
}

/** The entrance of a tournament that an invitation is about, as soon as its price is known or nobody tells it. */
export async function openEntrance(tour: string, within: Scope): Promise<Entrance> {
  const entrance = new Entrance(tour, within)
  await entrance.known(RECORDS_MS)
  return entrance
}
