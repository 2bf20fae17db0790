import type { CardCode } from './cards'
import type { Cardset } from './cardset'

/** What a hand asks of its table. */
export interface HandHost {
  readonly ispref: boolean
  /** The strain letter of the deal, when there is one. */
  readonly trump: string | undefined
  /** Whether the seat's cards may be shown. */
  isOpened(seat: number): boolean
}

/** What a contract asks of its table. */
export interface ContractHost {
  readonly isbridge: boolean
  /** Cards in a hand at the start of the deal. */
  readonly startCards: number
}

/** Rules that steer the robots; they follow every card. */
export interface PlayWatcher {
  played(card: CardCode, seat: number, ledCard: CardCode | undefined, live: boolean): void
  undo(card: CardCode, seat: number): void
}

/** The local table of a deal: it keeps the turn, the hands and the rules, and carries record lines to the page. */
export interface DealHost extends HandHost, ContractHost {
  readonly ispuzzle: boolean
  readonly maxplayers: number
  readonly hands: readonly (Cardset | undefined)[]
  /** The deal's start record; `p` is the run of cards that the deal's author played. */
  readonly boardData: { readonly p?: string } | undefined
  readonly strategy?: PlayWatcher | undefined
  /** The seat to move. */
  next: number
  /** The seat that follows the given one in the play, or the one to move. */
  nextMover(seat?: number): number
  /** Whether card `b` beats card `a`. */
  gettop(a: CardCode, b: CardCode): boolean
  /** The position for a solver: the leader of the current trick, ":", and the four hands from that seat on. */
  ddsPBN(): string
  /** Whether the seat holds the card in any layout that is still possible. */
  holds(seat: number, card: CardCode): boolean
  /** Takes the card out of the seat's hand in every layout of the deal. */
  pullCard(card: CardCode, seat: number): void
  unplayCard(seat: number, card: CardCode): void
  setOpened(seat: number, opened: boolean): void
  /** Feeds record lines such as ".tricks 2,1,0,0" to the table's topic. */
  send(lines: string): void
  mute(): void
  unmute(): void
  /** Shows the user a message about the deal. */
  alert(text: string): void
}
