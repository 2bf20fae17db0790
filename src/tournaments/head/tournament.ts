import { Bus } from '../../base/bus'
import { type Clock, systemClock } from '../../base/clock'
import { env } from '../../base/env'
import { log } from '../../base/log'
import { hasApi } from '../../base/params'
import { Retries, untilAnswered } from '../../base/retries'
import { type End, Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { askUntilAnswered } from '../../core/commands/api'
import { showRefusal } from '../../core/commands/asking'
import { Entrance, type Offer } from '../../core/entering'
import { News } from '../../core/news'
import { User } from '../../core/users/user'
import type { Choice } from '../../core/ways-in'
import { commandLine, type Fields } from '../../gate/protocol/command-line'
import { flagOf, readText, recordOf } from '../../gate/read'
import { isUnanswered } from '../../gate/reply'
import { isGuest, session } from '../../gate/session'
import type { RecordHandler, Reply, Subscription } from '../../gate/types'
import { wsGate } from '../../gate/ws-gate'
import { HeldRecords } from '../../table/held-records'
import { coalesced } from '../drawing'
import { invitationCode } from '../neighbours'
import { robotsPool } from '../robots-pool'
import { idsOf, type MyTourEntry, participantNumber, readMyEntry, readParticipant } from '../topic/records'
import { isClubMember, loadMyClubs } from './my-clubs'
import { applyRecord, isGone, newState, type TourState, tellAgain } from './state'

const FALLBACK_AFTER = 3000
/** Records that are only ever read as maps. */
const MAPS = ['p', 'entries', 'pending', 'lookpartner']

type Listener = (value: unknown) => void

/** One tournament as the head follows it: its records, the user's part in it, and the calls that act on it. */
export class Tournament {
  readonly state: TourState
  readonly scope = new Scope()
  /** Asks for a redraw at the end of the current work. */
  readonly changed = coalesced(() => this.scope.ended || this.refresh())
  /** What came by HTTP. The mirror forgets it each time the gate finds no topic. */
  archived: Readonly<Record<string, unknown>> | undefined
  /** Nobody knows the tournament. */
  isMissing = false
  private readonly topic: string
  private readonly records: Subscription
  private readonly held: HeldRecords
  /** A record has gone. */
  private hasLost = false
  private readonly news: News
  private readonly drawers: (() => void)[] = []
  private readonly listeners = new Map<string, Listener[]>()
  private readonly stopFallback: End
  /** What entering costs, and the way in. */
  readonly entrance: Entrance
  /** What was asked last of the user's team: the answer holds for one state of the registration. */
  private teamQuestion: object | undefined
  private readonly askOfTeam = coalesced(() => void this.askMyTeam())

  constructor(
    readonly id: string,
    readonly clock: Clock = systemClock,
  ) {
    const { scope } = this
    this.topic = `event_${id}`
    this.news = new News(this.topic)
    this.state = newState(id)
    this.state.me.uin = session.uid ?? ''
    this.held = new HeldRecords({
      clock,
      isTold: () => this.held.has('phase'),
      empty: (_, records) => wsGate.setLocal(this.topic, Object.fromEntries(records.map(name => [name, '']))),
    })
    this.records = wsGate.subscribe(this.topic, this.take)
    this.entrance = new Entrance(id, scope, clock)
    this.entrance.changed = this.changed
    scope.add(this.records.release)
    scope.add(
      wsGate.on('open', () => {
        this.held.awaitAnew()
        this.news.lineIsBack()
      }),
    )
    scope.add(() => this.held.end())
    this.stopFallback = scope.after(clock, FALLBACK_AFTER, () => this.isDescribed || void this.askByHttp())
    this.parse('_me', this.takeMine)
    this.parse('user_*', (value, record, change) => {
      if (change.postfix === session.uid) this.takeMine(value, record, change)
    })
    scope.add(Bus.on(['regerschanged', 'checkmyteams'], this.changed))
    scope.add(Bus.on(['loggedin', 'loggedout'], () => this.changeUser()))
  }

  /** Lasts until the tournament begins, is over, or begins anew: by then a question means something else. */
  get stage(): Scope {
    return this.entrance.stage
  }

  get origin(): string {
    return `tour_${this.id}`
  }

  /** Calls `draw` whenever the state has changed. */
  watch(draw: () => void): void {
    this.drawers.push(draw)
  }

  /** Hears a record of the topic after the state has taken it, the user's own lobby events as "mylobby", and "inviters". */
  on(record: string, listener: Listener): void {
    this.listeners.set(record, [...(this.listeners.get(record) ?? []), listener])
  }

  /** Looks again at who the user is and what their entry says, and draws. */
  refresh(): void {
    const { state } = this
    const uin = session.uid ?? ''
    if (this.hasLost) tellAgain(state, this.records.state)
    this.hasLost = false
    state.entryId = this.entrance.mine.id
    state.me = {
      uin,
      isGuest: isGuest(),
      isAdmin: env.ADMIN,
      isListed: state.entryId !== '' || session.isReged(this.id),
      hasCode: invitationCode(this.origin) !== undefined,
      isMember: isClubMember(state.full),
      hasPool: robotsPool() !== undefined,
      foundsNoTeam: !hasApi(),
    }
    state.entry = readMyEntry(this.entrance.mine.record) ?? unitEntry(state)
    for (const draw of this.drawers) draw()
  }

  // ---- Records

  private get isDescribed(): boolean {
    return Object.keys(this.state.full.given).length > 0
  }

  private parse(pattern: string, handler: RecordHandler): void {
    wsGate.addParser(pattern, handler)
    this.scope.add(() => wsGate.removeParser(pattern, handler))
  }

  private readonly take: RecordHandler = (value, record, change) => {
    this.held.heard(change)
    if (!record || !this.news.isNew(record, value, change)) return
    const hadTeam = this.state.myTeam !== undefined
    applyRecord(this.state, record, value)
    this.hasLost ||= isGone(value)
    if (record === 'phase' || record === 'canreg' || (hadTeam && !this.state.myTeam)) this.askOfTeam()
    if (record === 'DONE') void this.askByHttp()
    else if (record === 'robots') User.addRobots(this.state.robots)
    else if (record === 'lobby') void this.refreshLobby()
    else if (record === 'full') this.askOfUser()
    this.isMissing = record === 'DONE' && !hasApi() && !this.isDescribed
    this.tell(record, value)
    this.changed()
  }

  private tell(record: string, value: unknown): void {
    for (const listener of this.listeners.get(record) ?? []) listener(value)
  }

  private readonly takeMine: RecordHandler = (value, record, change) => {
    const isHere = record === 'lobby' && readText(recordOf(value).event) === this.id
    if (isHere && this.news.isNew('mylobby', value, change)) this.tell('mylobby', value)
  }

  /** Tournaments that are long over have no topic any more. */
  private async askByHttp(): Promise<void> {
    this.stopFallback()
    if (this.state.full.service) return
    if (!hasApi()) return
    const wasDescribed = this.isDescribed
    const isWanted = () => !this.scope.ended && (wasDescribed || !this.isDescribed)
    const reply = await askUntilAnswered(`/tour/${encodeURIComponent(this.id)}`, {}, isWanted)
    // A topic that was only slow knows better than the archive.
    if (!isWanted()) return
    if (!reply) return log(`Tournament ${this.id}: no record by HTTP either`)
    const records = Object.entries(reply).flatMap(([name, value]) => {
      if (value === undefined) return []
      const pairs = MAPS.includes(name) && Object.entries(recordOf(value))
      return [[name, pairs ? new Map(pairs.map(([key, each]) => [key, readText(each)])) : value]]
    })
    this.archived = Object.fromEntries(records)
    wsGate.setLocal(this.topic, this.archived ?? {})
  }

  // ---- The user

  private changeUser(): void {
    const { state } = this
    if (state.me.uin !== (session.uid ?? '')) {
      state.myTeam = state.canRegisterTeam = state.unit = undefined
      state.me = { uin: session.uid ?? '' }
    }
    for (const [record, value] of Object.entries(this.records.state)) {
      if (participantNumber(record)) applyRecord(state, record, value)
    }
    this.askOfUser()
    void this.refreshLobby()
    this.changed()
  }

  private askOfUser(): void {
    const { full } = this.state
    if (full.owner) User.setTeam(full.owner.tid)
    if (full.club) void loadMyClubs().then(this.changed)
    this.askOfTeam()
  }

  async askMyTeam(): Promise<void> {
    const uin = session.uid
    if (!this.state.full.isTeams || !uin) return
    const question = (this.teamQuestion = {})
    const isWanted = () => !this.scope.ended && uin === session.uid && question === this.teamQuestion
    const ask = async () => {
      const reply = await this.command('event', { event: this.id, action: 'getme' })
      return isUnanswered(reply) ? undefined : reply
    }
    const reply = await untilAnswered(ask, isWanted, new Retries(undefined, this.clock))
    if (!reply || !isWanted()) return
    const { ok, participant, canregister } = reply
    if (!ok && canregister === undefined && !participant) return
    this.state.canRegisterTeam = flagOf(canregister)
    this.setMyTeam(participant)
  }

  setMyTeam(participant: unknown): void {
    if (participant) this.state.myTeam = readParticipant(participant)
    this.changed()
  }

  // ---- Calls

  /** Enters. `offer`: what the user has read. */
  async enter(choice: Choice, offer?: Offer): Promise<Reply> {
    const uin = session.uid
    if (choice.as === 'player') void slot('askPushPermission')?.('tournament')
    const reply = await this.entrance.enter(choice, offer)
    if (reply.unit && uin === session.uid) this.takeUnit(reply)
    return reply
  }

  /** A command that only tournaments of the main service know. */
  async command(type: string, fields: Fields): Promise<Reply> {
    if (!this.state.full.service) return wsGate.sendCommand(commandLine(type, fields), { shows: 'nothing' })
    log(`Tournament ${this.id}: its service has no ${fields.action ?? type}`)
    return { ok: false }
  }

  /** A call that only tournaments with a service of their own know. */
  async call(method: 'reg' | 'lookingpartner', fields: Fields): Promise<Reply> {
    const { service } = this.state.full
    return service ? wsGate.askService(service, method, { event: this.id, ...fields }) : { ok: false }
  }

  /** Asks the lobby service and takes over what it says; undefined when it refused, which is offer. */
  async lobbyCall(method: string, fields: Fields = {}): Promise<Reply | undefined> {
    const uin = session.uid
    const reply = await wsGate.askService('lobby', method, { event: this.id, ...fields })
    if (this.scope.ended || uin !== session.uid) return undefined
    if (!reply.ok) {
      if (reply.error || method !== 'me') showRefusal(reply)
      return undefined
    }
    this.takeUnit(reply)
    return reply
  }

  private takeUnit({ unit, members }: Reply): void {
    this.state.unit = unit ? { members: idsOf(members) } : undefined
    this.changed()
  }

  /** Asks for the user's unit, and for who invites them into one. */
  async refreshLobby(): Promise<Reply | undefined> {
    if (!this.state.hasLobby || !session.uid) return undefined
    const reply = await this.lobbyCall('me')
    if (reply) this.tell('inviters', idsOf(reply.invites))
    return reply
  }
}

/** Whoever is in a unit of the lobby has entered, though no entry says so. */
const unitEntry = ({ hasLobby, unit }: TourState): MyTourEntry | undefined =>
  hasLobby && unit ? { state: 'lobby', ...(unit.members.length > 1 && { players: unit.members }) } : undefined
