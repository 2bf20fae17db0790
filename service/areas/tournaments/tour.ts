import type { Random } from '../../../src/base/clock'

export type Phase = 'reg' | 'wait' | 'play' | 'pause' | 'finished' | 'cancelled'

/** What a tournament is before anybody has come. */
export interface TourPlan {
  id: number
  title: string
  /** A game path: "chess-blitz". */
  game: string
  kind: 'single' | 'pair' | 'team'
  /** Ms since 1970. */
  start: number
  rounds: number
  founder: string
  /** Its own service takes the registrations; with "lobby" the lobby service does. */
  road?: 'service' | 'lobby'
  fee?: number
  prize?: number
  club?: number
  paymodel?: string
  about?: string
  location?: string
  picture?: string
  needsCode?: boolean
  /** Begins anew when it is over, so that there is always one to watch. */
  isEndless?: boolean
  /** What the editor sent, by group. */
  settings?: Record<string, unknown>
}

/** A player, pair or team. */
export interface Unit {
  id: number
  members: string[]
  name?: string
  /** Of a team: who plays at which table, and what keeps whom from playing. */
  seats?: string[]
  problems?: Record<string, string>
  score: number
  played: number
}

export const TEAM_SIZE = 4
const ROUND = 40_000
const BREAK = 10_000
const REST = 60_000
const DEALS_IN_ROUND = 3

/** A tournament whose rounds are short and whose results are drawn by lot. */
export class Tour {
  phase: Phase = 'reg'
  round = 0
  /** When the phase ends. */
  until: number
  units: Unit[] = []
  /** Who looks for a partner, with their rating and flags. */
  readonly lookers = new Map<string, string>()
  readonly sponsors = new Set<string>()
  isMuted = false

  constructor(public plan: TourPlan) {
    this.until = plan.start
  }

  get topic(): string {
    return `event_${this.plan.id}`
  }

  get isWaiting(): boolean {
    return this.phase === 'reg' || this.phase === 'wait'
  }

  get isRunning(): boolean {
    return this.phase === 'play' || this.phase === 'pause'
  }

  unitOf(uid: string): Unit | undefined {
    return this.units.find(({ members }) => members.includes(uid))
  }

  add(members: string[], name?: string): Unit {
    const id = Math.max(this.plan.id * 10_000, ...this.units.map(unit => unit.id)) + 1
    const seats = Array.from({ length: TEAM_SIZE }, (_, place) => members[place] ?? '')
    const unit = { id, members, score: 0, played: 0, ...(name && { name, seats }) }
    for (const member of members) this.lookers.delete(member)
    this.units.push(unit)
    return unit
  }

  /** Units with equal scores, the best first. */
  get groups(): Unit[][] {
    const byScore = new Map<number, Unit[]>()
    for (const unit of this.units.toSorted((a, b) => b.score - a.score)) {
      byScore.set(unit.score, [...(byScore.get(unit.score) ?? []), unit])
    }
    return [...byScore.values()]
  }

  /** The next thing that is due has come. */
  advance(now: number, random: Random): void {
    const { plan } = this
    if (this.phase === 'play') {
      this.score(random)
      this.enter(this.round < plan.rounds ? 'pause' : 'finished', now + (this.round < plan.rounds ? BREAK : REST))
    } else if (this.phase === 'finished') {
      for (const unit of this.units) unit.score = unit.played = 0
      this.round = 1
      this.enter('play', now + ROUND)
    } else if (this.units.length < 2) this.phase = 'cancelled'
    else {
      this.round++
      this.enter('play', now + ROUND)
    }
  }

  isDue(now: number): boolean {
    return (
      now >= this.until && (this.isWaiting || this.isRunning || (this.phase === 'finished' && !!this.plan.isEndless))
    )
  }

  private enter(phase: Phase, until: number): void {
    this.phase = phase
    this.until = until
  }

  private score(random: Random): void {
    for (const unit of this.units) {
      if (this.plan.kind === 'pair') {
        const percent = 25 + random() * 50
        unit.score = Math.round(((unit.score * (this.round - 1) + percent) / this.round) * 100) / 100
        unit.played = this.round * DEALS_IN_ROUND - (this.round < this.plan.rounds && random() < 0.15 ? 1 : 0)
      } else {
        unit.score += Math.floor(random() * 3) / 2
        unit.played = this.round
      }
    }
  }
}
