import type { MarkupPart } from '../base/markup'

/** The operator's panel, as far as clicks reach it. */
export interface OperatorPanel {
  onclick(event: MouseEvent): void
  /** Carries out "operator <name> <rest>" of a menu. */
  operate(name: string, rest: string): void
}

/**
 * What the table's frame asks of the features around it. Each fills in its members when it starts; where one is
 * missing, the frame goes on without.
 */
export interface Around {
  /** Invites somebody to the table, or to one seat. */
  invite?(seat?: number): void
  say?(code: string): void
  /** The table may be watched without signing in. */
  freeKibi?(): boolean
  /** There once it is loaded. */
  operator?: OperatorPanel
  /** The operator clicked a seat. */
  clickplace?(seat: number): void
  scoreClick?(event: MouseEvent): void
  /** Shows or hides the strip of a team match; false when there is none to show. */
  toggleTeamMatch?(): boolean
  /** Opens the protocol of the last deal; `hasPoolProto` tells whether there is one. */
  openDealView?(): void
  hasPoolProto?(): boolean
  /** Closes the little panel that lies over the table; false when there is none. */
  closeLittle?(by: 'key' | 'click' | 'step'): boolean
  isChatEmpty?(): boolean
  setDragGhost?(event: DragEvent, picture: Element): void
  /** Whether the person sends pictures or sound to a video room that the user has not joined. */
  mediaOf?(uid: string): 'video' | 'audio' | undefined
  mediaMenu?(): MarkupPart
}
