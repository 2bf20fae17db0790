import type { ChatMessage } from '../message'
import type { Chat } from './chat'

/** What a chat window needs of the game table that it belongs to. Seats count from 0. */
export interface ChatTable {
  /** Names the table in commands. */
  readonly item: string
  /** 0 until the table knows its seats. */
  readonly maxPlayers: number
  /** The user's seat; negative for a watcher. */
  readonly myPlace: number
  readonly isBridge: boolean
  /** Opponents may not be written to. */
  readonly nochatopps?: boolean | undefined
  /** The table's page is in front. */
  readonly isMaximized: boolean
  readonly chatParent?: HTMLElement | undefined
  /** The chat stands open, and at the bottom of the play area. */
  readonly chatAlways?: boolean | undefined
  readonly chatBottom?: boolean | undefined
  /** Negative for somebody who does not sit here. */
  getPlace(person: string): number
  personAt(seat: number): string | undefined
  arrowSymbol(seat: number): string
  chatVisible(message: ChatMessage): boolean
  /** Shows a bubble at the seat. */
  playerChat(seat: number, text: string): void
  installLittle(name: 'chat', chat: Chat, enabled: true): void
  route(record: 'game' | 'placechanged', handler: () => void): void
  send(command: 'chat', text: string): unknown
}

export const isSeated = (table: ChatTable | undefined): table is ChatTable => (table?.myPlace ?? -1) >= 0
