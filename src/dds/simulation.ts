/*
 * Runs one simulation: it deals boards under the given conditions, asks a solver how many tricks
 * the leading side can take, and adds up the outcomes as named sums. `run` repeats `step`, which
 * deals and scores a board and then posts, ends or aborts. The loop goes by `state`, which
 * `pause`, `stop` and `abort` change and `resume` clears. A post carries the sums gathered since
 * the former one and then starts them afresh, so a receiver has to add the posts up.
 */
import type { Random } from '../base/clock'
import { SEATS } from '../cards/deal/cards'
import { ALL, BEST, type NextPlays, type Solutions } from './bridge/solver'
import { checkSlamOptions, type Distribution, getPBN } from './conditions'
import { type Pair, pairContracts, readContracts, type ScoredContract } from './contracts'
import { type Deal, Dealer, type Optimized } from './dealing'
import type { Failure } from './refusal'

export interface SimulationRequest {
  readonly calculate: true
  readonly distribution?: Distribution
  readonly uniq?: unknown
  readonly requestid?: unknown
  /** The runner's number, for the log. */
  readonly instance?: number
  readonly name?: string
  readonly maxboards?: unknown
  /** Milliseconds. */
  readonly maxtime?: unknown
  readonly logging?: boolean
  readonly optimized?: Optimized
  /** The cards of a first trick to start from. */
  readonly plays?: readonly string[]
}

/**
 * The empty string keeps the loop in `run` going; the other values make it leave.
 */
export type RunState = '' | 'pause' | 'aborted' | 'finished'

/** What a run added since its last post. */
export interface Progress {
  readonly uniq: unknown
  readonly requestid: unknown
  readonly result: {
    /** Sums by name, "contract.4sE.tricks". */
    readonly metrics: Record<string, number>
    /** The boards that these sums are made of. */
    readonly metric_count: number
    /** The boards of the whole run. */
    readonly boards: number
    readonly logstr: string
  }
  readonly state: RunState
  readonly finished: boolean
  /**
   * `percent` goes by boards alone, not by time, and `elapsed` is in seconds.
   */
  readonly progress: { boards: number; filtered: number; percent: number; elapsed: number }
}

export interface SimulationTools {
  /** Milliseconds. */
  now(): number
  readonly random: Random
  nextPlays(board: string, trump: string, plays: readonly string[], solutions: Solutions): NextPlays | Failure
  post(progress: Progress): void
  log(text: string): void
  /** Lets the messages in that arrived meanwhile. */
  breathe(): Promise<void>
}

const ATTEMPTS = 20_000
const POST_EVERY = 1000
/** Deals are numbered through in the log, whichever run they belong to. */
let lastNumber = 0

/** Deals board after board under conditions and adds up how the contracts fare. */
export class Simulation {
  private state: RunState = ''
  private isRunning = false
  private boards = 0
  private metrics: Record<string, number> = {}
  private count = 0
  private logstr = ''
  private readonly maxboards: number
  private readonly start: number
  private readonly finish: number
  private nextPost: number
  private readonly rules: Distribution
  private readonly pairs: readonly Pair[]
  private readonly dealer: Dealer

  constructor(
    private readonly request: SimulationRequest,
    private readonly tools: SimulationTools,
  ) {
    this.rules = request.distribution ?? {}
    // A missing, unreadable or zero limit falls back to 2000 boards, because `||` passes over NaN
    // and 0; `maxtime` falls back to ten minutes in the same way.
    this.maxboards = Number(request.maxboards) || 2000
    this.start = tools.now()
    this.finish = this.start + (Number(request.maxtime) || 600_000)
    // The first post is due at once, so the first step reports even if it found no deal.
    this.nextPost = this.start
    const contracts = readContracts(this.rules.contract)
    this.pairs = pairContracts(contracts)
    // `level` counts tricks, so 12 and 13 are slams, and even declarers are North-South. With two
    // such slams, or none, the key suit stays empty.
    const slams = contracts.filter(({ level, declarer }) => level >= 12 && declarer % 2 === 0)
    const keySuit = this.rules.aces && slams.length === 1 ? slams[0]!.trump : ''
    this.dealer = new Dealer(this.rules, tools.random, keySuit, request.optimized)
  }

  /** Nothing more comes of a run that has ended. */
  get ended(): boolean {
    return this.state === 'finished'
  }

  /** Goes on until the run ends, pauses or is stopped; between boards other messages have their turn. */
  async run(): Promise<void> {
    // A `resume` that arrives while the old loop still waits in `breathe` has already cleared
    // `state`, so that loop carries on; a second one would deal alongside it.
    if (this.isRunning) return
    this.isRunning = true
    while (this.state === '') {
      try {
        if (this.isDone() || this.pairs.length === 0 || !this.dealer.isPossible) this.end()
        else this.step()
      } catch (error) {
        this.tools.log(`DDS worker: simulation failed: ${error}`)
        this.abort()
      }
      // `state` is tested after this wait, so a pause or stop that arrives meanwhile holds before
      // another board is dealt.
      await this.tools.breathe()
    }
    this.isRunning = false
  }

  pause(): void {
    this.state = 'pause'
    this.post()
  }

  resume(): Promise<void> {
    this.state = ''
    this.post()
    return this.run()
  }

  /**
   * Posts nothing; the loop leaves at its next look at `state`.
   */
  stop(): void {
    this.state = 'finished'
  }

  private isDone(): boolean {
    return this.boards >= this.maxboards || this.tools.now() >= this.finish
  }

  private end(): void {
    this.state = 'finished'
    const { instance = '' } = this.request
    this.tools.log(`DDS worker ${instance}: ${this.boards} boards, ${this.dealer.filtered} hands filtered`)
    this.post()
  }

  /** The run keeps its figures and may be resumed. */
  private abort(): void {
    this.state = 'aborted'
    this.post()
  }

  /**
   * Failure comes first, then the limits, then the regular post. Boards 10, 20 and so on are
   * posted; after board 7 a post goes out only if a second has passed since the last regular one.
   */
  private step(): void {
    const before = this.tools.now()
    const deal = this.deal()
    this.add('timing.prepare', this.tools.now() - before)
    if (deal && !this.score(deal)) this.abort()
    else if (this.isDone()) this.end()
    // Runners that find no deal would drown the page in posts.
    else if ((deal && this.boards % 10 === 0) || this.tools.now() >= this.nextPost) {
      this.post()
      this.nextPost = this.tools.now() + POST_EVERY
    }
  }

  /**
   * Gives up after 20,000 tries, so that under hard conditions `run` still gets to breathe and to
   * look at the clock.
   */
  private deal(): Deal | undefined {
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const deal = this.dealer.deal()
      if (deal && checkSlamOptions(deal, this.rules)) return deal
    }
    return undefined
  }

  /** Whether the solver had an answer to everything. */
  private score(deal: Deal): boolean {
    const hands = deal.map(getPBN)
    for (const { trump, declarer, contracts } of this.pairs) {
      // The hands are listed from the leader onwards: declarer 2 gives leader 3 and the order 3,
      // 0, 1, 2.
      const leader = (declarer + 1) % 4
      const isAnchor = leader === this.rules.known
      const board = `${SEATS[leader]}:${[0, 1, 2, 3].map(step => hands[(leader + step) % 4]).join(' ')}`
      const before = this.tools.now()
      // The result of each lead is wanted only where the leader is the `known` seat; elsewhere the
      // best one is enough.
      const answer = this.tools.nextPlays(board, trump, this.request.plays ?? [], isAnchor ? ALL : BEST)
      this.add('timing.dds', this.tools.now() - before)
      if ('error' in answer) return false
      // `score` counts tricks of the leading side and declarer gets the rest: a best of 4 leaves
      // 9, which makes a contract whose `level` is 9. The 0 keeps an empty list of plays from
      // yielding -Infinity.
      const best = Math.max(0, ...answer.plays.map(({ score }) => score))
      for (const contract of contracts) this.addContract(contract, 13 - best)
      if (!isAnchor) continue
      for (const { suit, rank, equals, score } of answer.plays) {
        // The cards in `equals` share the score of `rank`, but each gets sums under its own name.
        for (const each of [rank, ...equals]) {
          for (const contract of contracts) this.addLead(contract, suit + each, 13 - score)
        }
      }
    }
    // `boards` counts through the whole run, while `count` restarts with each post and belongs to
    // the sums sent with it.
    this.boards++
    this.count++
    if (this.request.logging) {
      // `checkRepeats` in the task finds the deal by the `##` on either side of it.
      this.logstr += `[${this.request.name ?? ''}-${++lastNumber}]##${deal.map(hand => hand.join('')).join('.')}##\n`
    }
    return true
  }

  private addContract(contract: ScoredContract, tricks: number): void {
    const name = `contract.${contract.code}`
    const isMade = tricks >= contract.level
    // Gives 1 when North-South come out ahead, declaring or defending: declarer 1 with 9 tricks at
    // `level` 10 gives false === false, hence 1.
    this.add(`${name}.nsedge`, isMade === (contract.declarer % 2 === 0) ? 1 : 0)
    this.addScores(name, contract, tricks)
    if (!this.request.logging) return
    const [green, red] = contract.scores[tricks]!
    this.logstr += `!${name}: t=${tricks} score=${green}/${red}\n`
  }

  private addLead(contract: ScoredContract, card: string, tricks: number): void {
    const name = `contract.${contract.code}.cards.${card}`
    // Unlike the edge of a contract, this counts defeats whichever side declares.
    this.add(`${name}.nsedge`, tricks < contract.level ? 1 : 0)
    this.addScores(name, contract, tricks)
  }

  private addScores(name: string, { scores }: ScoredContract, tricks: number): void {
    this.add(`${name}.tricks`, tricks)
    // `scores` is indexed by declarer's tricks; each colour then holds the plain, doubled and
    // redoubled score in that order.
    const [green, red] = scores[tricks]!
    for (const [colour, values] of [['green', green] as const, ['red', red] as const]) {
      this.add(`${name}.${colour}.score`, values[0])
      this.add(`${name}.${colour}.score_x`, values[1])
      this.add(`${name}.${colour}.score_xx`, values[2])
    }
  }

  private add(name: string, value: number): void {
    this.metrics[name] = (this.metrics[name] ?? 0) + value
  }

  private post(): void {
    const { boards, maxboards, metrics, count, logstr } = this
    this.tools.post({
      uniq: this.request.uniq,
      requestid: this.request.requestid,
      result: { metrics, metric_count: count, boards, logstr },
      state: this.state,
      finished: this.ended || this.isDone(),
      progress: {
        boards,
        filtered: this.dealer.filtered,
        percent: Math.round((boards / maxboards) * 100),
        elapsed: (this.tools.now() - this.start) / 1000,
      },
    })
    // A new object rather than an emptied one, since the message just posted refers to the old
    // one.
    this.metrics = {}
    this.count = 0
    this.logstr = ''
  }
}
