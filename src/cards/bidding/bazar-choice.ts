/*
 * Holds the state of the belote panel and turns presses into the code of a call. Each `press`
 * changes the choice, brings the levels back into range and returns undefined, or returns a
 * finished code for the caller to send. The getters tell the panel what may be pressed next and
 * read the same state.
 */
import { flagOf, numberOf } from '../../gate/read'
import type { Fields } from './offer'

export type Special = 'capot' | 'generale'
export type BazarPress = '-' | '+' | 'double' | 'kapo' | 'bid' | 'pass' | Special | { suit: string }

const LEAST = 8
const LEAST_ALL_TRUMPS = 20

/** What the user has put together so far in the belote panel. */
export class BazarChoice {
  suit: string | undefined
  special: Special | undefined
  /** A call that waits for a second press. */
  confirm: 'double' | 'redouble' | 'pass' | undefined
  kapo: boolean
  /** The level, and what is bid above a kapo. */
  readonly levels: [number, number]
  readonly mustkapo: boolean
  readonly nobid: boolean
  readonly coinche: boolean
  private readonly minlevels: readonly [number, number]
  private readonly maxlevel: number

  constructor(readonly params: Fields) {
    // Zero or a missing level becomes undefined, so that the defaults below apply.
    const least = numberOf(params.minlevel) || undefined
    this.kapo = this.mustkapo = flagOf(params.kapo)
    this.nobid = flagOf(params.nobid)
    this.maxlevel = numberOf(params.maxlevel) || Number.POSITIVE_INFINITY
    // The first three must be set, while for the last two their mere presence counts, even with an
    // empty value.
    this.coinche =
      ['x10', 'maxlevel', 'nosuitless'].some(name => flagOf(params[name])) || 'capot' in params || 'generale' in params
    // With a forced kapo the service's minimum is for the part above it: `minlevel` 2 gives [8,
    // 2], without kapo [2, 0].
    this.minlevels = this.kapo ? [LEAST, least ?? 0] : [least ?? LEAST, 0]
    this.levels = [least ?? LEAST, 0]
    this.clamp()
  }

  /** The number that the stepper changes. */
  get value(): number {
    return this.levels[this.kapo ? 1 : 0]
  }

  get hasStepper(): boolean {
    return !this.confirm && !this.nobid && !this.special && !flagOf(this.params.nolevels)
  }

  get canLower(): boolean {
    return this.hasStepper && this.value > (this.kapo ? this.minlevels[1] : this.floor)
  }

  get canRaise(): boolean {
    return this.hasStepper && (this.kapo || this.value < this.maxlevel)
  }

  /** Gives the code to send, when the press completes one. */
  press(what: BazarPress): string | undefined {
    const pending = this.confirm
    // Any press withdraws the waiting call; 'bid' is the one that confirms whichever it was.
    this.confirm = undefined
    if (what === 'bid') return pending ?? this.contract()
    // With no suit chosen a pass goes at once. With one chosen the first press only waits, and a
    // second pass or 'bid' sends it.
    if (what === 'pass' && (pending ? pending === 'pass' : !this.suit)) return 'pass'
    if (typeof what === 'object') this.suit = what.suit
    else if (what === 'pass') this.confirm = 'pass'
    else if (what === 'double') this.confirm = this.params.double === 'XX' ? 'redouble' : 'double'
    else if (what === 'kapo') this.kapo = this.mustkapo || !this.kapo
    else if (what === '-' || what === '+') {
      this.special = undefined
      this.levels[this.kapo ? 1 : 0] += what === '+' ? 1 : -1
    } else this.special = this.special === what ? undefined : what
    // A new suit can raise the floor: from 8, choosing 'a' outside coinche jumps to 20.
    this.clamp()
    return undefined
  }

  private contract(): string | undefined {
    if (!this.suit) return undefined
    if (this.special) return this.suit + (this.special === 'capot' ? '!0' : '!!0')
    // Hearts at 9 give "h9"; with kapo "h!", or "h!2" when 2 is bid above it. A zero is left out.
    return `${this.suit}${this.kapo ? '!' : ''}${this.value || ''}`
  }

  private get floor(): number {
    return Math.max(this.minlevels[0], this.coinche ? 0 : this.suit === 'a' ? LEAST_ALL_TRUMPS : LEAST)
  }

  private clamp(): void {
    // The maximum is applied last and wins over a higher floor.
    this.levels[0] = Math.min(Math.max(this.levels[0], this.floor), this.maxlevel)
    this.levels[1] = Math.max(this.levels[1], this.minlevels[1])
  }
}
