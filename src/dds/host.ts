import type { Random } from '../base/clock'
import { messageOf } from '../base/failure'
import { Engine } from './bridge/engine'
import { ALL, DDSolver, type DDTable, type NextPlays, type Solutions } from './bridge/solver'
import { type GenerateRequest, generateBoards } from './dealing'
import type { Failure } from './refusal'
import { Simulation, type SimulationRequest } from './simulation'

/** What the page sends; which fields a message has depends on its action. */
export interface HostMessage extends GenerateRequest, Partial<Omit<SimulationRequest, 'distribution'>> {
  readonly action?: string
  /** "solver" for the fast engine. */
  readonly engine?: string
  readonly board?: unknown
  readonly trump?: unknown
}

export interface HostTools {
  /** Milliseconds. */
  now(): number
  readonly random: Random
  post(message: object): void
  log(text: string): void
  breathe(): Promise<void>
  /** The fast engine, loaded in the background. */
  load(): Promise<DDSolver>
  /** The engine that runs everywhere, at once. */
  loadPlain(): DDSolver
}

export const platformEngines: Pick<HostTools, 'load' | 'loadPlain'> = {
  load: () => new DDSolver().load(),
  loadPlain: () => new DDSolver().attach(Engine.loadPlain()),
}

/** Answers that were given once; the oldest go first. */
class Answers<T extends object> extends Map<string, T> {
  private static readonly LIMIT = 2000

  find(key: string, solve: () => T | Failure): T | Failure {
    const known = this.get(key)
    if (known) return known
    const answer = solve()
    if ('error' in answer) return answer
    if (this.size >= Answers.LIMIT) this.delete(this.keys().next().value!)
    this.set(key, answer)
    return answer
  }
}

/**
 * The double-dummy worker's desk: takes the page's messages, has them answered and posts the answers. It begins with
 * the engine that the first message asks for and goes over to the plain one for good when the fast one fails.
 */
export class Host {
  private engine: '' | 'loading' | 'solver' | 'dds' = ''
  private solver = new DDSolver()
  /** What came while the engine was loading. */
  private waiting: HostMessage[] = []
  private readonly plays = new Answers<NextPlays>()
  private readonly tables = new Answers<DDTable>()
  private simulation: Simulation | undefined

  constructor(private readonly tools: HostTools) {}

  receive(message: HostMessage): void {
    this.tools.log(`DDS worker received message ${JSON.stringify(message)}`)
    this.domessage(message)
  }

  private domessage(message: HostMessage): void {
    if (message.action === 'engine') {
      if (this.engine !== '') return
      if (message.engine === 'solver') void this.loadSolver()
      else this.loadDDS()
      return
    }
    if (this.engine === '') this.loadDDS()
    if (this.engine === 'loading') {
      this.waiting.push(message)
      return
    }
    const { uniq, requestid } = message
    try {
      if (!this.control(message)) this.tools.post({ uniq, requestid, origin: message, ...this.answer(message) })
    } catch (error) {
      // Whoever asked is still waiting.
      const text = messageOf(error)
      this.tools.post({ uniq, requestid, origin: message, error: -98, message: `Solver failed: ${text}` })
    }
  }

  /** Whether the message was for the running simulation, which answers by itself. */
  private control(message: HostMessage): boolean {
    const running = this.simulation?.ended ? undefined : this.simulation
    if (message.action === 'pausecalculate') running?.pause()
    else if (message.action === 'resumecalculate') void running?.resume()
    else if (message.action === 'stopcalculate') running?.stop()
    else if (message.calculate) {
      if (!running) this.simulate(message as SimulationRequest)
    } else return false
    return true
  }

  private simulate(request: SimulationRequest): void {
    const { tools } = this
    this.simulation = new Simulation(request, {
      now: () => tools.now(),
      random: tools.random,
      post: progress => tools.post(progress),
      log: text => tools.log(text),
      breathe: () => tools.breathe(),
      nextPlays: (board, trump, plays, solutions) => this.nextPlays(board, trump, plays, solutions),
    })
    void this.simulation.run()
  }

  private answer(message: HostMessage): object {
    if (message.action === 'nextPlays') return this.nextPlays(message.board, message.trump, message.plays, ALL)
    if (message.action === 'generate') return generateBoards(message, this.tools.random)
    return this.calcDDTable(message.board)
  }

  private nextPlays(board: unknown, trump: unknown, plays: unknown, solutions: Solutions): NextPlays | Failure {
    const solve = () => this.solver.nextPlays(board, trump, plays, solutions)
    const key = JSON.stringify({ board, trump, plays })
    // An answer that names only the best card is not one to the next question.
    return solutions === ALL ? this.plays.find(key, solve) : (this.plays.get(key) ?? solve())
  }

  private calcDDTable(board: unknown): DDTable | Failure {
    return this.tables.find(String(board), () => {
      const before = this.tools.now()
      const table = this.solver.ddTable(board)
      this.tools.log(`ddResult: ${JSON.stringify(table)} (${this.tools.now() - before} ms)`)
      return table
    })
  }

  private async loadSolver(): Promise<void> {
    this.engine = 'loading'
    try {
      this.solver = await this.tools.load()
      this.solver.onbroken = reason => this.solverFailed(reason)
      this.engine = 'solver'
      this.tools.log(`DDS worker: solver ready, simd=${this.solver.simd}`)
    } catch (error) {
      this.solverFailed(messageOf(error))
    }
    for (const message of this.waiting.splice(0)) this.domessage(message)
  }

  /** The engine that runs everywhere; without it every question is answered with an error. */
  private loadDDS(): void {
    this.engine = 'dds'
    try {
      this.solver = this.tools.loadPlain()
    } catch (error) {
      this.solver = new DDSolver()
      this.tools.log(`DDS worker: no engine: ${error}`)
    }
  }

  private solverFailed(reason: string): void {
    if (this.engine === 'dds') return
    this.tools.log(`DDS worker: the solver failed, going on with the plain one: ${reason}`)
    this.tools.post({ action: 'enginefail', message: reason })
    this.plays.clear()
    this.tables.clear()
    this.loadDDS()
  }
}
