/*
 * Keeps the tournaments in a map by id, moves them on as time passes and tells the topics how they
 * stand. `start` fills the map with samples and sets the tick going; from then on a change is made
 * to a `Tour` first and told by `publish` afterwards. That writes the tournament's topic, the
 * common list, the doors of the clubs and the visitors' own records. One old tournament stays
 * outside the map, so it neither ticks nor gets into the list, and only the page and the archive
 * answer find it.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { seededRandom } from '../../../src/base/clock'
import { HOUR_MS } from '../../../src/base/time'
import type { Account } from '../../accounts'
import type { Answers, Area, Controls } from '../../area'
import { sendFacts } from '../../facts-page'
import { readHost } from '../../hosts'
import type { Service } from '../../service'
import { tourPage } from './page'
import { fullRecord, publishTour, results } from './records'
import { archivedTour, sampleTours } from './samples'
import { Tour, type TourPlan, type Unit } from './tour'

const TICK = 1000
const FIRST_NEW_ID = 500

/** All tournaments: their topics, their list, and the passing of their rounds. */
export class Tournaments implements Area {
  private readonly tours = new Map<string, Tour>()
  /**
   * One seeded source for the archive, the samples and all later rounds. Results repeat only as
   * long as the draws come in the same order, so an extra draw changes those after it.
   */
  private readonly random = seededRandom(13)
  private readonly archived: Tour
  private readonly people: readonly string[]
  /** Whose own records tell of tournaments. */
  private readonly visitors = new Set<string>()
  /**
   * Raised before use, so the first tournament created here gets 501. Samples and the crowd of
   * `tourCrowd` have ids below 500, which is how `publishMine` tells them apart.
   */
  private lastId = FIRST_NEW_ID

  constructor(private readonly service: Service) {
    const { world, clock } = service
    // Leaves out those with an account, the robots and person 5, whom the samples enter by name
    // where they want him.
    this.people = [...world.people.values()]
      .filter(({ account, isRobot, id }) => !account && !isRobot && id !== '5')
      .map(({ id }) => id)
    this.archived = archivedTour(clock.now(), this.people, this.random)
  }

  readonly answers: Answers = { '/tour/*': ({ path }) => this.archive(path.slice('/tour/'.length)) }

  readonly controls: Controls = {
    /** `{tourStep: {id: 77, steps: 2}}`: what is due next happens now, and what follows it an hour later. */
    tourStep: ({ id, steps = 1 }: { id: number; steps?: number }) => {
      const tour = this.find(id)!
      // Each step gets the same time, so only the last one decides when the phase ends: a round
      // begun here lasts an hour and 40 seconds.
      for (let step = 0; step < steps; step++) tour.advance(this.service.clock.now() + HOUR_MS, this.random)
      this.publish(tour)
    },
    /** `{tourRound: 81}`: a round of this endless tournament begins and lasts for an hour. */
    tourRound: (id: number) => {
      const tour = this.find(id)
      if (!tour?.plan.isEndless) throw new Error(`there is no endless tournament ${id}`)
      // Steps at least once, so a round in play is ended first and the next one begun: round 2
      // goes through the break to round 3. After the last round it goes by way of "finished" to
      // round 1.
      do tour.advance(this.service.clock.now() + HOUR_MS, this.random)
      while (tour.phase !== 'play')
      this.publish(tour)
    },
    /** `{tourCrowd: 2000}`: tournament 499 with so many pairs, between two rounds until it is told to step. */
    tourCrowd: (pairs: number) => {
      const start = this.service.clock.now()
      const tour = new Tour({
        id: FIRST_NEW_ID - 1,
        title: 'Marathon',
        game: 'bridge',
        kind: 'pair',
        road: 'service',
        start,
        rounds: 99,
        founder: '5',
      })
      // Wraps around when there are more seats than people, so one person may stand in several
      // pairs.
      const person = (index: number) => this.people[index % this.people.length]!
      for (let pair = 0; pair < pairs; pair++) tour.add([person(2 * pair), person(2 * pair + 1)])
      // The first step begins round 1 and the second ends it, which leaves the tournament in its
      // break with scores to show.
      for (let step = 0; step < 2; step++) tour.advance(start + HOUR_MS, this.random)
      this.keep(tour)
    },
    /** `{tourPlan: {id: 77, needsCode: true}}`: settings that no editor offers. */
    tourPlan: (changes: Partial<TourPlan>) => {
      const tour = this.find(changes.id)!
      tour.plan = { ...tour.plan, ...changes }
      // Before the start `until` is the starting time and has to follow the plan. Later it is the
      // end of a round or break and stays as it is.
      if (tour.isWaiting) tour.until = tour.plan.start
      this.publish(tour)
    },
    /** `{giveCrells: {uid: '17', crells: 60000}}` */
    giveCrells: ({ uid, crells }: { uid: string; crells: number }) => void this.charge(uid, -crells),
  }

  start(): void {
    const { clock, scope, topics } = this.service
    for (const tour of sampleTours(clock.now(), this.people, this.random)) this.keep(tour)
    topics.setMap('experts_bridge', 'available', { 6: 'world', 20: 'national', 40: 'regional' })
    scope.add(clock.every(TICK, () => this.tick()))
  }

  welcome({ uid }: Account): void {
    // From now on each `publish` renews this person's records too; the call below writes them for
    // the first time.
    this.visitors.add(uid)
    this.publishMine(uid)
  }

  serve(request: IncomingMessage, response: ServerResponse, { pathname }: URL): boolean {
    // Without a match the id is undefined and the request is left to others, as it is for other
    // methods and other hosts.
    const [, id] = /^\/tour\/(\d+)$/.exec(pathname) ?? []
    if (!id || request.method !== 'GET' || readHost(request.headers.host).label !== 'client') return false
    const tour = this.findAny(id)
    return sendFacts(request, response, say => tour && tourPage(tour, this.service.world.people, say))
  }

  find(id: unknown): Tour | undefined {
    return this.tours.get(String(id))
  }

  create(plan: Omit<TourPlan, 'id'>): Tour {
    return this.keep(new Tour({ ...plan, id: ++this.lastId }))
  }

  remove(tour: Tour): void {
    // Entries go first, while the tournament can still tell its fee and topic. The final `publish`
    // gets no tour, because passing it would write the ended topic anew.
    for (const unit of [...tour.units]) this.withdraw(tour, unit)
    this.tours.delete(String(tour.plan.id))
    this.service.topics.end(tour.topic)
    this.publish()
  }

  /** The unit leaves before the start and gets its fee back. */
  withdraw(tour: Tour, unit: Unit): void {
    const { topics } = this.service
    // Does not publish, so the caller has to do it when it is done; `remove` does so once for all
    // units.
    tour.units = tour.units.filter(other => other !== unit)
    // A negative charge pays back, and the whole fee goes to the first member.
    this.charge(unit.members[0]!, -(tour.plan.fee ?? 0))
    topics.set(tour.topic, `participant_${unit.id}`, { id: unit.id })
    topics.end(`${tour.topic}_t_${unit.id}`)
    // `publishMine` passes over tournaments in which the person has no unit, so the person's
    // record of this one has to be cleared here.
    for (const member of unit.members) topics.set(`user_${member}`, tour.topic, undefined)
  }

  /** Takes crells from an account; the reply that asks for more when it has too few. */
  charge(uid: string, crells: number): object | undefined {
    const account = this.service.accounts.get(uid)
    // An unknown account or a sum of 0 changes nothing and counts as success, which is undefined.
    // With a balance of 50, a charge of 100 leaves the balance alone and returns the reply with
    // both numbers.
    if (!account || crells === 0) return undefined
    if (account.crells < crells) return { ok: false, needcrells: crells, crells_available: account.crells }
    // Rounded to hundredths, so that fractions do not pile up over many charges.
    account.crells = Math.round((account.crells - crells) * 100) / 100
    this.service.topics.set(`user#${uid}`, 'crells', account.crells)
    return undefined
  }

  /** Tells everybody how the tournament and the list stand now. */
  publish(tour?: Tour): void {
    const { topics } = this.service
    const all = [...this.tours.values()]
    if (tour) publishTour(this.service, tour)
    // One line for each tournament in the list, such as "t=chess,p=reg,w=" and the start in
    // seconds.
    const brief = ({ plan, phase }: Tour) =>
      `t=${plan.game.split('-')[0]},p=${phase},w=${Math.floor(plan.start / 1000)}`
    topics.setMap('tournaments', 'list', Object.fromEntries(all.map(each => [each.plan.id, brief(each)])))
    // Clubs without tournaments get an empty list, so a removed one disappears from their doors as
    // well.
    for (const { id } of this.service.world.clubs)
      topics.set(
        `roomdoors_${id}`,
        'doors',
        all.filter(({ plan }) => plan.club === id).map(({ topic }) => topic),
      )
    for (const uid of this.visitors) this.publishMine(uid)
  }

  private keep(tour: Tour): Tour {
    // Comes before publishing, which builds the list from this map. A tournament with the same id
    // is replaced.
    this.tours.set(String(tour.plan.id), tour)
    this.publish(tour)
    return tour
  }

  private tick(): void {
    const now = this.service.clock.now()
    for (const tour of this.tours.values()) {
      // Only tournaments that moved on are published. Each makes one step a tick, and its next
      // phase is counted from now, not from the time when it was due.
      if (!tour.isDue(now)) continue
      tour.advance(now, this.random)
      this.publish(tour)
    }
  }

  /** A tournament's own service tells of an entry in the entry's topic, the main service in the person's. */
  private publishMine(uid: string): void {
    const { topics } = this.service
    const mine: Record<string, number> = {}
    for (const tour of this.tours.values()) {
      const unit = tour.unitOf(uid)
      if (!unit) continue
      // False for singles and pairs, and spreading false adds nothing to the entry.
      const ofTeam = tour.plan.kind === 'team' && { type: 'teams', count: unit.members.length, participant_id: unit.id }
      const entry = { state: 'reg', players: unit.members, ...ofTeam }
      if (tour.plan.road) topics.set(`entry_${unit.id}`, 'full', entry)
      else topics.set(`user_${uid}`, tour.topic, entry)
      if (!tour.plan.road) topics.set(`entry_${unit.id}`, 'full', undefined)
      mine[tour.plan.id] = unit.id
    }
    // Built anew from the present entries, so tournaments that the person has left are no longer
    // in it.
    topics.setMap(`user_${uid}`, 'tours', mine)
    // Only what was created here: the samples would put an icon on every page of the demo accounts.
    const directed = [...this.tours.values()].filter(({ plan }) => plan.founder === uid && plan.id > FIRST_NEW_ID)
    topics.setMap(`user#${uid}`, 'td', Object.fromEntries(directed.map(({ topic }) => [topic, '1'])))
  }

  private archive(id: string): object {
    const tour = this.findAny(id)
    return tour ? { full: fullRecord(tour), phase: tour.phase, ...results(tour) } : { error: 'notfound' }
  }

  private findAny(id: string): Tour | undefined {
    // Compared as text, since the id comes from a path.
    return id === String(this.archived.plan.id) ? this.archived : this.find(id)
  }
}
