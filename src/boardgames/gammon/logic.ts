import { sum } from '../../base/numbers'
import { type Course, courseOf, distance, isHome, target } from './geometry'
import { type Colour, other, POINT_COUNT, parsePos, type Stack } from './position'
import { canStep, makesBlock, owner } from './rules'

export interface Move {
  readonly from: number
  readonly to: number
}

/** A move of one die. */
export interface Single extends Move {
  readonly die: number
  /** Pips from cell to cell: at the off tray it can be less than the die. */
  readonly dist: number
  readonly kill: boolean
}

interface Step extends Move {
  readonly killed: boolean
  /** The checker that hit is held on its cell for the rest of the turn. */
  readonly restricted: boolean
  /** It left the head. */
  readonly head: boolean
}

export interface HistoryEntry extends Move {
  readonly dice: readonly number[]
  /** One for each die: `pos` is where it stood in `left`, `dv` its value. */
  readonly subs: readonly (Step & { readonly pos: number; readonly dv: number })[]
}

/** Switches of the rules, each a number or its text. */
export interface GammonOptions {
  /** A checker that hits in its own home stays there for the rest of the turn. */
  readonly caucasian?: unknown
  /** Six held points in a row are refused on the way, too, not only at the turn's end. */
  readonly block6?: unknown
}

const SHORT_RULES = ['short', 'hyper', 'nack', 'tapa']
const MAX_DICE = 4

/** The legal moves of one turn of backgammon or narde. */
export class GammonLogic {
  readonly rules: string
  readonly sbg: boolean
  readonly tapa: boolean
  readonly crazy: boolean
  readonly kavkaz: number
  readonly block6: number
  cells: Stack[] = []
  /** The colour to move. */
  wn: Colour = 0
  dice: number[] = []
  /** The dice still to play. */
  left: number[] = []
  /** The most pips that the turn can play: whoever can play them must. */
  need = 0
  playedpips = 0
  /** How many checkers have left the head. */
  fromhead = 0
  /** Cells whose checker has hit and is held there. */
  restrict: number[] = []
  history: HistoryEntry[] = []

  private course: Course
  private rivalCourse: Course
  /** The steps made since the start, each as its source and die in one number. */
  private readonly trail: number[] = []
  /** What `maxPips` found: by the steps made, since their order changes nothing. */
  private readonly totals = new Map<number, number>()

  constructor(rules?: string, options: GammonOptions = {}) {
    this.rules = rules || 'short'
    this.sbg = SHORT_RULES.includes(this.rules)
    this.tapa = this.rules === 'tapa'
    this.crazy = this.rules === 'crazy'
    this.kavkaz = Number(options.caucasian) || 0
    this.block6 = Number(options.block6) || 0
    this.course = courseOf(this.sbg, 0)
    this.rivalCourse = courseOf(this.sbg, 1)
  }

  /** Begins a turn. `all` names the dice still to play ("333") when some are gone already. */
  start(
    position: string | readonly (readonly Colour[])[],
    side: Colour,
    dice: string | readonly number[],
    all?: string,
    fromhead = 0,
  ): void {
    this.cells = typeof position === 'string' ? parsePos(position) : position.map(stack => [...stack])
    this.wn = side
    this.course = courseOf(this.sbg, side)
    this.rivalCourse = courseOf(this.sbg, other(side))
    this.dice = [...dice].map(Number)
    const isDouble = this.dice[0] === this.dice[1]
    this.left = all ? (all.match(/[1-6]/g) ?? []).slice(0, MAX_DICE).map(Number) : [...this.dice]
    if (!all && isDouble) this.left.push(...this.dice)
    this.fromhead = Number(fromhead)
    this.restrict = []
    this.history = []
    this.playedpips = 0
    this.trail.length = 0
    this.totals.clear()
    this.need = this.maxPips(this.left)
  }

  get required(): number {
    return this.need - this.playedpips
  }

  get complete(): boolean {
    return this.required <= 0
  }

  /** The moves played: "12-18-18-22". */
  get path(): string {
    return this.history.map(({ from, to }) => `${from}-${to}`).join('-')
  }

  /** Every legal move of one checker, over one die or several. */
  steps(): Move[] {
    if (this.complete) return []
    const moves = new Map<string, Move>()
    for (const index of distinct(this.left)) {
      for (const from of this.sources()) {
        for (const { to } of this.landings(this.left, index, from, [])) moves.set(`${from}-${to}`, { from, to })
      }
    }
    return [...moves.values()]
  }

  /** Every legal move of one die; where two dice lead to the same cell, with the smaller. */
  singles(): Single[] {
    const singles: Single[] = []
    for (const index of this.ascending()) {
      const die = this.left[index]!
      for (const from of this.sources()) {
        const to = target(this.course, from, die)
        if (singles.some(single => single.from === from && single.to === to)) continue
        if (this.tryFirst(this.left, index, from) !== this.required) continue
        singles.push({ from, to, die, dist: distance(this.course, from, to), kill: this.hits(to) })
      }
    }
    return singles
  }

  destinations(from: number): number[] {
    return this.steps()
      .filter(step => step.from === from)
      .map(step => step.to)
  }

  /** Plays a move by the fewest dice, or by exactly those given; false, and nothing done, when it is not legal. */
  play(from: number, to: number, dice?: readonly number[]): boolean {
    if (this.complete) return false
    const wanted = dice && sorted(dice).join()
    const ways = this.ascending()
      .flatMap(index => this.landings(this.left, index, from, []))
      .filter(way => way.to === to && (wanted === undefined || sorted(way.dice).join() === wanted))
    const [best] = ways.sort((one, another) => one.dice.length - another.dice.length)
    if (!best) return false
    let cell = from
    const subs = best.dice.map(dv => {
      const pos = this.left.indexOf(dv)
      this.left.splice(pos, 1)
      this.playedpips += dv
      const step = this.applyStep(cell, dv)
      cell = step.to
      return { pos, dv, ...step }
    })
    this.history.push({ from, to, dice: best.dice, subs })
    return true
  }

  /** Takes back the newest move. */
  undo(): boolean {
    const entry = this.history.pop()
    for (const step of entry?.subs.toReversed() ?? []) {
      this.revertStep(step)
      this.left.splice(step.pos, 0, step.dv)
      this.playedpips -= step.dv
    }
    return entry !== undefined
  }

  /** Where a checker can go on to, beginning with the die at `index`, while the turn's total stays in reach. */
  private landings(dice: readonly number[], index: number, from: number, path: readonly number[]): Landing[] {
    if (this.tryFirst(dice, index, from) + sum(path) !== this.required) return []
    const step = this.applyStep(from, dice[index]!)
    const landing = { to: step.to, dice: [...path, dice[index]!] }
    const rest = dice.toSpliced(index, 1)
    const isStopped = step.killed || step.to === this.course.off
    const further = isStopped ? [] : distinct(rest).flatMap(next => this.landings(rest, next, step.to, landing.dice))
    this.revertStep(step)
    return [landing, ...further]
  }

  /** The most pips that the dice can play. */
  private maxPips(dice: readonly number[]): number {
    if (dice.length === 0) return 0
    const key = sorted(this.trail).reduce((packed, step) => packed * 256 + step, 0)
    const known = this.totals.get(key)
    if (known !== undefined) return known
    const best = this.findMaxPips(dice)
    this.totals.set(key, best)
    return best
  }

  private findMaxPips(dice: readonly number[]): number {
    const all = sum(dice)
    let best = 0
    for (const index of distinct(dice)) {
      for (const from of this.sources()) {
        best = Math.max(best, this.tryFirst(dice, index, from))
        if (best === all) return best
      }
    }
    return best
  }

  /** The most pips when the die at `index` is played first, from this cell; -1 when it cannot be. */
  private tryFirst(dice: readonly number[], index: number, from: number): number {
    const die = dice[index]!
    const to = target(this.course, from, die)
    if (!canStep(this, this.course, from, to, die)) return -1
    const isBlock = makesBlock(this, this.rivalCourse, from, to)
    if (isBlock && (dice.length === 1 || this.block6)) return -1
    const step = this.applyStep(from, die)
    const rest = this.maxPips(dice.toSpliced(index, 1))
    this.revertStep(step)
    return isBlock && rest === 0 ? -1 : die + rest
  }

  private applyStep(from: number, die: number): Step {
    const to = target(this.course, from, die)
    const killed = this.hits(to)
    const restricted = killed && this.kavkaz > 0 && isHome(this.course, to)
    const step = { from, to, killed, restricted, head: from === this.course.head }
    if (step.head) this.fromhead++
    if (step.killed) this.cells[this.rivalCourse.bar]!.push(this.cells[to]!.pop()!)
    if (step.restricted) this.restrict.push(to)
    this.cells[to]!.push(this.cells[from]!.pop()!)
    this.trail.push(from * 8 + die)
    return step
  }

  private revertStep({ from, to, killed, restricted, head }: Step): void {
    this.trail.pop()
    this.cells[from]!.push(this.cells[to]!.pop()!)
    if (restricted) this.restrict.pop()
    if (killed) this.cells[to]!.push(this.cells[this.rivalCourse.bar]!.pop()!)
    if (head) this.fromhead--
  }

  private hits(to: number): boolean {
    return this.sbg && !this.tapa && owner(this.cells[to]) === other(this.wn)
  }

  private sources(): number[] {
    if (this.cells[this.course.bar]!.length > 0) return [this.course.bar]
    const sources: number[] = []
    for (let cell = 0; cell < POINT_COUNT; cell++) if (owner(this.cells[cell]) === this.wn) sources.push(cell)
    return sources
  }

  /** Where each value first stands in `left`, the smallest value first. */
  private ascending(): number[] {
    return distinct(this.left).sort((one, another) => this.left[one]! - this.left[another]!)
  }
}

interface Landing {
  readonly to: number
  readonly dice: readonly number[]
}

const sorted = (values: readonly number[]): number[] => values.toSorted((one, another) => one - another)
/** Where each value stands first. */
const distinct = (dice: readonly number[]): number[] =>
  dice.flatMap((die, index) => (dice.indexOf(die) === index ? [index] : []))
