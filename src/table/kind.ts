import type { MomentName, Told } from './evidence'
import type { Game } from './game'
import type { Player } from './seats/player'
/** What the table asks of the module of its game kind, each only where the module has it. */
export interface KindHooks {
  /** Turns the text of a replay link into frames. */
  parseProto?(record: string, params: Readonly<Record<string, string>>): unknown
  /** Fills in the records that draw the present position. */
  makeSnapshot?(records: Record<string, unknown>): void
  /** The moment that must be over when these records are told after a lost connection, by what the table shows. */
  whatIsOver?(told: Told): MomentName | undefined
  /** Places the seats instead of the table. */
  customLayout?(): void
  /** Leaving a running game needs no question. */
  isFastSitout?(): boolean
  /** What another player offers the user, where the kind asks about it itself. */
  readonly openOffer?: unknown
  /** A click on empty table. */
  missClick?(): void
  /** True when the kind shows the gain itself. */
  scoreGain?(seat: number, delta: number): boolean
  /** Places a seat's chat lines. */
  placeMsg?(player: Player): void
  /** The seats have other people. */
  rehomeBoxes?(): void
  sideModeChanged?(): void
  checkTrumpPlace?(): void
  checkPackPosition?(): void
  sideMovesVisible?(): boolean
  selectBoards?(): void
  mediaChanged?(): void
  /** Where the teacher's video and the user's own go. */
  mediaSlot?(): HTMLElement | undefined
  teacherVideo?(on: boolean): void
  readonly nickScoreOn?: boolean
}

/** What `mods/<kind>` exports. */
export interface KindModule {
  default: new (game: Game) => object
  /** What must be there before the first frame: its style sheet. */
  ready?(): Promise<unknown>
}
