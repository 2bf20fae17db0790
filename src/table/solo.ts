import type { MarkupPart } from '../base/markup'

/** The service of a table that lives in this page: it takes the commands, and feeds records through the gate. */
export interface SoloDriver {
  move(command: string, data?: unknown): unknown
  /** The user's seat. */
  readonly myplace?: number | undefined
  /** The table's place in the address bar. */
  readonly location?: string | undefined
  /** Cards in a hand at the start of a deal. */
  readonly startCards?: number | undefined
  readonly ispuzzle?: boolean | undefined
  readonly canOperate?: boolean | undefined
  /** True offers the undo button, an action the one button that stands in its place. */
  readonly getUndo?: boolean | { action: string; caption: string } | undefined
  /** True when it has taken the user somewhere. */
  clickBack?(event?: Event): boolean | undefined
  /** Hears a click on the auction before the auction does. True when it has begun the play. */
  auctionClick?(event: MouseEvent): boolean
  fillMenu?(): MarkupPart
  externalAction?(action: string, event?: Event): unknown
}
