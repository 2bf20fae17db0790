/*
 * Brings people into tournaments and out again, whether they ask by command, by call or by a
 * form's request. `change` finds the tournament, runs one action on it and publishes it;
 * `register` and `invite` lead on to `enter`, which checks the entry and takes the fee.
 * Invitations of the lobby are remembered here until they are answered, while the others are kept
 * by the `Invitations` area. `start` hooks this class into that area, so it has to run before
 * invitations to tournaments can be accepted through it.
 */
import {
  type Answers,
  type Area,
  type Calls,
  type Commands,
  DENIED,
  type Fields,
  NOT_FOUND,
  NOT_MINE,
} from '../../area'
import type { Service } from '../../service'
import { Invitations } from '../invitations'
import { participantRecord, ROBOTS } from './records'
import type { Tour } from './tour'
import { Tournaments } from './tournaments'

const CLOSED = { ok: false, error: '{Registration} {closed}' }
const GUEST = { ok: false, errcode: 'guest' }
const OK = { ok: true }

/** The fields of a call: `event=79 robot=1 prefs={"system":"sayc"}`. */
const fieldsOf = (argument: string): Fields =>
  Object.fromEntries(
    [...argument.matchAll(/(\w+)=(?:"([^"]*)"|(\S*))/g)].map(([, name, quoted, bare]) => [name, quoted ?? bare]),
  )

/** Coming into tournaments and leaving them, alone, in pairs and in teams; and what directors may do. */
export class TourEntries implements Area {
  /** Who has invited whom: "<event> <invited>" to those who did. */
  private readonly invited = new Map<string, Set<string>>()

  constructor(private readonly service: Service) {}

  private get all(): Tournaments {
    return this.service.area(Tournaments)
  }

  readonly commands: Commands = {
    register: (fields, uid) => {
      // The window of an invitation link says `tour`, and no `on`.
      const id = fields.event ?? (fields.invitationcode && fields.tour)
      // `on` stands before the spread, so it is only a default: a request that brings its own
      // `on`, such as '0' to leave, overrides it.
      return id ? this.change(id, tour => this.register(tour, { on: '1', ...fields }, uid)) : NOT_MINE
    },
    event: (fields, uid) => this.change(fields.event, tour => this.act(tour, fields, uid)),
    getinvitationcode: ({ origin }, uid) =>
      origin?.startsWith('tour_') ? { ok: true, invitationcode: this.invitations.codeFor(origin, uid) } : NOT_MINE,
  }

  readonly calls: Calls = {
    'tours.reg': this.call((tour, fields, uid) => this.register(tour, fields, uid)),
    'tours.lookingpartner': this.call((tour, { on }, uid) => this.look(tour, uid, on === '1')),
    'tours.invite': this.call((tour, { user = '' }, uid) => ({
      ...this.invite(tour, uid, user),
      entry: tour.unitOf(uid)?.id,
    })),
    'lobby.me': this.lobbyCall(() => OK),
    'lobby.register': this.lobbyCall((tour, { robot, prefs, with: partner }, uid) => {
      // A named partner goes before a robot, and with neither the person is listed as looking for
      // a partner. A robot is chosen by the system in `prefs`; if none plays it, the first robot
      // is taken.
      if (partner) return this.invite(tour, uid, partner)
      if (!robot) return this.look(tour, uid, true)
      const system = prefs && JSON.parse(prefs).system
      return this.enter(tour, [uid, (ROBOTS.find(each => each.system === system) ?? ROBOTS[0]!).uid])
    }),
    'lobby.unregister': this.lobbyCall((tour, _, uid) => this.register(tour, { on: '0' }, uid)),
    'lobby.link': this.lobbyCall((tour, { to = '' }, uid) => this.invite(tour, uid, to)),
    'lobby.answer': this.lobbyCall((tour, { from = '', answer }, uid) => {
      // The invitation is removed whatever the answer, so it can be answered once only. On
      // acceptance the inviter stands first among the members and therefore pays.
      if (!this.invited.get(`${tour.plan.id} ${uid}`)?.delete(from)) return NOT_FOUND
      return answer === 'accept' ? this.enter(tour, [from, uid]) : OK
    }),
  }

  readonly answers: Answers = {
    '/tour_regmyteam': ({ fields: { tour_id, team_id }, uid }) =>
      this.change(tour_id, tour => {
        const club = this.service.world.clubs.find(({ id, members }) => id === 12 && members.includes(Number(uid)))
        // A member of the club who has not chosen a team yet gets the choice back, and nobody is
        // entered.
        if (club && !team_id) return { teams: [[club.id, club.name]] }
        const isNew = !club || team_id === 'new'
        const name = isNew ? `Team ${this.service.accounts.get(uid)?.name}` : club.name
        // A new team starts with its founder alone, the club's team with four fixed companions.
        // The caller stands first in both cases and pays the fee.
        const reply = this.enter(tour, isNew ? [uid] : [uid, '5', '6', '21', '33'], name)
        // Read after `enter`, because the unit exists only from then on; after a refusal the id
        // may be undefined.
        return { ...reply, team_id: tour.unitOf(uid)?.id }
      }),
    '/tour_regteam': ({ fields, uid }) =>
      this.change(fields.tour_id, tour => {
        const unit = tour.unitOf(uid)
        return unit ? { ok: true, participant: participantRecord(unit, tour) } : DENIED
      }),
    '/tour_setseating': ({ fields: { tour_id, participant_id, seating }, uid }) =>
      this.change(tour_id, tour => {
        const unit = tour.unitOf(uid)
        // People may seat only the unit they belong to, so the id in the request has to match
        // their own.
        if (!unit || unit.id !== Number(participant_id) || !Array.isArray(seating)) return DENIED
        unit.seats = seating.map(each => String(each ?? ''))
        return OK
      }),
    '/tour_regrobots': ({ fields, uid }) =>
      this.change(fields.tourid, tour => {
        if (tour.plan.founder !== uid || tour.plan.kind !== 'single') return DENIED
        const robots = [...this.service.world.people.values()].filter(({ isRobot }) => isRobot).map(({ id }) => id)
        // Robots are added directly, without the checks and the fee of `enter`. Those already
        // entered are skipped first, so `add=3` brings three further ones if there are enough;
        // without a number none is added.
        for (const id of robots.filter(each => !tour.unitOf(each)).slice(0, Number(fields.add))) tour.add([id])
        // Counts all robots now in the tournament, not just the ones added by this request.
        return { ok: true, count: robots.filter(id => tour.unitOf(id)).length }
      }),
    '/addtourprize': ({ fields, uid }) =>
      this.change(fields.tourid, tour => {
        const sum = Number(fields.amount)
        // Zero, negative and unreadable sums are refused before any charge. The prize grows only
        // once the sum has been paid.
        const lack = sum > 0 ? this.all.charge(uid, sum) : DENIED
        if (lack) return lack
        tour.plan.prize = (tour.plan.prize ?? 0) + sum
        tour.sponsors.add(uid)
        this.service.topics.send(tour.topic, 'sponsored', { sum })
        return OK
      }),
    '/tourdelete': ({ fields, uid }) => {
      const tour = this.all.find(fields.tourid)
      if (tour?.plan.founder !== uid) return DENIED
      // The director hears of the success before the topic ends.
      this.service.scope.after(this.service.clock, 200, () => this.all.remove(tour))
      return OK
    },
    '/getuserlist_teaminvite': ({ fields, uid }) => {
      const friends = this.service.accounts.get(uid)?.friends ?? []
      return { ok: true, result: { users: friends.filter(id => !this.all.find(fields.tour_id)?.unitOf(id)) } }
    },
    '/tour_startupgrade': () => OK,
  }

  start(): void {
    const { invitations } = this
    const pairsOf = (id: string) => (this.all.find(id)?.plan.kind === 'pair' ? this.all.find(id) : undefined)
    invitations.titleOf = id => this.all.find(id)?.plan.title
    // Returns undefined when the invitation went through, otherwise the text of the error. Success
    // is recognised by identity: `enter` and `joinTeam` must return the constant `OK` itself, for
    // an equal copy would count as a failure.
    invitations.onAccept = ({ type, origin, sender, recipient }) => {
      const reply =
        type === 'tourteam'
          ? this.change(origin, tour => this.joinTeam(tour, sender, recipient))
          : pairsOf(origin) && this.change(origin, tour => this.enter(tour, [sender, recipient]))
      return !reply || reply === OK ? undefined : 'error' in reply ? String(reply.error) : '{Error}'
    }
    // Tells by its result whether the id belonged to a tournament for pairs and was dealt with
    // here. An undefined `entry` takes the person off the list of those looking.
    invitations.onLook = (id, uid, entry) => {
      const tour = pairsOf(id)
      if (!tour) return false
      if (entry === undefined) tour.lookers.delete(uid)
      else tour.lookers.set(uid, entry)
      this.all.publish(tour)
      return true
    }
  }

  private get invitations(): Invitations {
    return this.service.area(Invitations)
  }

  /**
   * Publishes after each action, even one that was refused or only read something, so actions need
   * not publish themselves.
   */
  private change(id: unknown, act: (tour: Tour) => object): object {
    const tour = this.all.find(id)
    if (!tour) return NOT_FOUND
    const reply = act(tour)
    this.all.publish(tour)
    return reply
  }

  private call(act: (tour: Tour, fields: Fields, uid: string) => object): Calls[string] {
    return (argument, uid) => this.change(fieldsOf(argument).event, tour => act(tour, fieldsOf(argument), uid))
  }

  /** The lobby service answers every call with the person's unit. */
  private lobbyCall(act: (tour: Tour, fields: Fields, uid: string) => object): Calls[string] {
    return this.call((tour, fields, uid) => {
      const reply = act(tour, fields, uid)
      // Taken after the action, so the reply shows its effect. Somebody who only looks for a
      // partner is a unit of one: person 301 gets unit "u301" with members ["301"].
      const members = tour.unitOf(uid)?.members ?? (tour.lookers.has(uid) ? [uid] : undefined)
      const invites = [...(this.invited.get(`${tour.plan.id} ${uid}`) ?? [])]
      return { ...reply, ...(members && { unit: `u${members[0]}`, members }), invites }
    })
  }

  private isGuest(uid: string): boolean {
    return this.service.accounts.get(uid)?.isGuest === true
  }

  private register(tour: Tour, { on, robot, action, invitationcode }: Fields, uid: string): object {
    if (!tour.isWaiting) return CLOSED
    // A check only asks whether registration is open; it enters nobody and looks at no code.
    if (action === 'check') return OK
    if (on === '1') {
      // The code must have been made for this very tournament: for event 79 its origin has to be
      // "tour_79". The founder needs none.
      const lacksCode =
        tour.plan.needsCode &&
        this.invitations.originOf(invitationcode ?? '') !== `tour_${tour.plan.id}` &&
        uid !== tour.plan.founder
      return lacksCode ? DENIED : this.enter(tour, robot ? [uid, robot] : [uid])
    }
    const unit = tour.unitOf(uid)
    tour.lookers.delete(uid)
    if (!unit) return OK
    // One person leaving withdraws the whole unit, which is why the other members are told.
    this.all.withdraw(tour, unit)
    for (const other of unit.members) if (other !== uid) this.tell(other, tour, { kind: 'withdrawn' })
    return OK
  }

  /** The first of the members pays the fee. */
  private enter(tour: Tour, members: string[], name?: string): object {
    const [payer = ''] = members
    if (this.isGuest(payer)) return GUEST
    if (tour.phase !== 'reg') return CLOSED
    const hasAccount = (uid: string) => this.service.accounts.get(uid) !== undefined
    // Only members with an account are tested for a second entry. People of the world without one,
    // such as a partner invited by several players, may be in more than one unit.
    if (members.some(uid => hasAccount(uid) && tour.unitOf(uid))) return { ok: false, error: '{Alreadyregistered}' }
    // The charge is the last check, so a refused entry costs nothing, and the unit is added only
    // when the fee was paid.
    const lack = this.all.charge(payer, tour.plan.fee ?? 0)
    if (!lack) tour.add(members, name)
    return lack ?? OK
  }

  /** The newcomer takes a free seat, else waits in the reserve. */
  private joinTeam(tour: Tour, host: string, uid: string): object {
    // The team is found through the person who sent the invitation, so it fails if that person has
    // left meanwhile or the unit has no seats.
    const team = tour.unitOf(host)
    if (!team?.seats) return NOT_FOUND
    if (tour.unitOf(uid)) return { ok: false, error: '{Alreadyregistered}' }
    team.members.push(uid)
    const free = team.seats.indexOf('')
    if (free >= 0) team.seats[free] = uid
    return OK
  }

  private look(tour: Tour, uid: string, on: boolean): object {
    if (this.isGuest(uid)) return GUEST
    // Somebody who already belongs to a unit is not listed, and a leftover listing is removed even
    // when `on` is true.
    if (on && !tour.unitOf(uid)) tour.lookers.set(uid, '1500')
    else tour.lookers.delete(uid)
    return OK
  }

  /** People of the little world agree at once; in the lobby service a visitor is asked. */
  private invite(tour: Tour, from: string, to: string): object {
    if (this.isGuest(from)) return GUEST
    // Asking needs both the lobby and a recipient with an account; otherwise the pair is entered
    // at once and the inviter pays.
    if (tour.plan.road !== 'lobby' || !this.service.accounts.get(to)) return this.enter(tour, [from, to])
    const key = `${tour.plan.id} ${to}`
    // Copying the old set, or starting an empty one, keeps several inviters side by side, and a
    // repeated invitation from the same person counts once.
    this.invited.set(key, new Set(this.invited.get(key)).add(from))
    this.tell(to, tour, { kind: 'invite', from })
    return OK
  }

  private tell(uid: string, tour: Tour, event: object): void {
    this.service.topics.send(`user_${uid}`, 'lobby', { event: tour.plan.id, ...event })
  }

  private act(tour: Tour, { action, teamid, seatno, user = '' }: Fields, uid: string): object {
    const unit = tour.unitOf(uid)
    // Stands before the founder's check, since everybody may ask about their own entry.
    if (action === 'getme') {
      return {
        ok: true,
        canregister: !unit && tour.phase === 'reg',
        ...(unit && { participant: participantRecord(unit, tour) }),
      }
    }
    if (action === 'substitute') {
      // A substitution is made by a member of the team, not by the director, and only brings in
      // somebody who is a member already.
      if (!unit?.seats || unit.id !== Number(teamid) || !unit.members.includes(user)) return DENIED
      unit.seats[Number(seatno)] = user
    } else if (tour.plan.founder !== uid) return DENIED
    else if (action === '1m') tour.until += 60_000
    else if (action === 'muteroom') tour.isMuted = !tour.isMuted
    else return NOT_FOUND
    return OK
  }
}
