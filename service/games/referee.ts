import type { Random } from '../../src/base/clock'
import type { GameCode } from '../world/games'
import { pick } from '../world/random'
import type { PlayedDeal } from './cards/bridge'

export type Records = Readonly<Record<string, unknown>>

/** Told once and not kept: ['cardmove', '1sa']. With a seat, only that seat's person hears it. */
export type Told = readonly [record: string, value: unknown, seat?: number]

export interface Step<State> {
  state: State
  /** Told in this order, before the records. */
  events?: readonly Told[]
  /** Nobody moves for so many milliseconds; then the host calls `resume`: a trick lies, a deal is counted. */
  pause?: number
  /** The quiet records are told too, as at the start: a new deal. */
  isFresh?: boolean
  /** The answer to the move, where "ok" is not enough. */
  reply?: object
  /** A deal of bridge has ended: it goes into the protocols. */
  played?: PlayedDeal
}

export interface Opening {
  /** How many games this table has played before: who deals, who is White. */
  round: number
  /** What the founder has set up, or a test asks for: a position, a deal. Its form is the referee's own. */
  setup?: string | undefined
  /** For logs and stored games: the names by seat, and the record `players`. */
  names?: readonly string[]
  players?: string
}

export interface Outcome {
  /** Empty for a draw. */
  winners: readonly number[]
  reason?: string
  /** Points by seat, for the sheet after the game. */
  points?: readonly number[]
  /** Further fields of the record `lastgame`. */
  details?: Records
}

/** The rules of a game. Pure: it knows no topics, sockets or timers. */
export interface Referee<State = unknown> {
  start(seats: number, random: Random, opening: Opening): Step<State>
  /** Moves as the client writes them. When no seat has any and the step has no pause, the game is over. */
  legal(state: State, seat: number): readonly string[]
  /** For moves too many to list, or made out of turn: a raise, a discard, a claim. */
  allows?(state: State, seat: number, move: string): boolean
  apply(state: State, seat: number, move: string, random: Random): Step<State>
  /** A wish beside the play, also in a pause: turns and clocks go on as they were. Undefined for any other move. */
  aside?(state: State, seat: number, move: string): Pick<Step<State>, 'state' | 'reply'> | undefined
  /** What follows a pause. */
  resume?(state: State, random: Random): Step<State>
  /**
   * What everybody sees; with a seat, what that seat alone sees. A record that is left out becomes empty.
   * `state`, `waiting` and `arrows` are the host's unless given here.
   */
  records(state: State, seat?: number): Records
  outcome(state: State): Outcome
  /** A better choice than any legal move. */
  robot?(state: State, seat: number, random: Random): string
  /** Stored for late comers only, since events tell the others: 'cardmoves'. */
  readonly quiet?: readonly string[]
  /** Commands besides `move` and `dialog` that are moves here. All but `move` come with their name: "dialog whist". */
  readonly verbs?: readonly string[]
  /** What a table shows before its first game. */
  preview?(setup: string | undefined): Records
  /** The setup after one change by the founder; undefined refuses. */
  arrange?(setup: string | undefined, change: string): string | undefined
}

/** A game that tables can be made of. */
export interface HostedGame {
  /** What tests and other areas call it: "chess". */
  name: string
  /** Its tiles and rooms in the lobby; the tables of a code take its games in turn. */
  code: GameCode
  /** Fields of the `game` record that differ from the code's usual ones: id, type, chainid, board. */
  record?: Records
  seats?: number
  referee: Referee
  /** An exhibition: the lobby offers no seat at it. */
  isShow?: boolean
  /** Made only by name, never by the evening. */
  isHidden?: boolean
  /** Seconds for the whole game and added for each move; whoever runs out loses. */
  time?: { total: number; addon: number }
  /** Seconds for a move; after them a robot moves for the person. */
  moveTime?: number
  /** The record that offers to give up: boards read `resign`, the others `giveup`. Two seats only. */
  resignBy?: 'resign' | 'giveup'
  hasDraws?: boolean
  /** Records that stand from the first moment: conventions, settings, rules. */
  standing?: Records
  /** The game as the form of a new table has set it: `{ mp: '3', glen: '101' }`. Undefined where no referee plays that. */
  withSettings?(settings: Readonly<Record<string, string | undefined>>): HostedGame | undefined
}

export const robotMove = <State>(referee: Referee<State>, state: State, seat: number, random: Random): string =>
  referee.robot?.(state, seat, random) ?? pick(random, referee.legal(state, seat))

/** The phrase that names a game of this id: "RENJU" gives "{_Renju}". */
export const nameOf = (id: string): string => `{_${id[0]}${id.slice(1).toLowerCase()}}`
