import { Refusal } from '../refusal'
import { BYTESUIT, byteOf, cardAt, RANKS, rankOf } from './cards'

export const SEATS = ['N', 'E', 'S', 'W'] as const
export type Seat = (typeof SEATS)[number]

/** No trump, the four suits and misère, in the order of a table. */
export const STRAINS = ['N', 'S', 'H', 'D', 'C', 'M'] as const
export type Strain = (typeof STRAINS)[number]

export interface Board {
  /** The seat that leads the current trick. */
  readonly first: number
  /** Card sets by seat; a seat that sits out holds none. */
  readonly hands: readonly number[]
}

/** Reads "N:AK.QT.987.J - T9.J7.QJ.Q 87.98.AK.T": suits from spades down, the first hand leads. */
export function parseBoard(board: unknown): Board {
  if (typeof board !== 'string') throw new Refusal(-201, 'board must be a PBN string')
  const [, letter, rest] = /^([NESW]):(.*)$/is.exec(board.trim()) ?? []
  if (letter === undefined || rest === undefined) throw new Refusal(-201, `Invalid PBN board: ${board}`)
  const texts = rest.trim().split(/\s+/)
  if (texts.length < 3 || texts.length > 4) throw new Refusal(-201, 'Need 3 or 4 hands in PBN')

  const first = seatIndex(letter)
  const hands = [0, 0, 0, 0]
  let seen = 0
  texts.forEach((text, place) => {
    for (const card of readHand(text)) {
      if (seen & card) throw new Refusal(-13, `Card ${cardName(card)} appears twice`)
      seen |= card
      hands[(first + place) % 4]! |= card
    }
  })
  return { first, hands }
}

/** The seats that hold cards, from the leader's on: a deal is for three. */
export function playersOf({ first, hands }: Board): number[] {
  const players = [0, 1, 2, 3].map(step => (first + step) % 4).filter(seat => hands[seat])
  if (players.length === 3) return players
  throw new Refusal(-14, `Preferans needs exactly 3 hands with cards, got ${players.length}`)
}

function readHand(text: string): number[] {
  if (text === '' || text === '-') return []
  const suits = text.toUpperCase().replaceAll('10', 'T').split('.')
  if (suits.length !== 4) throw new Refusal(-201, `Invalid hand ${text}`)
  return suits.flatMap((ranks, suit) => [...ranks].map(rank => readCard(rank, 'SHDC'.charAt(suit))))
}

function readCard(rank: string, suit: string): number {
  const byte = BYTESUIT.indexOf(suit)
  if (byte < 0) throw new Refusal(-12, `Invalid suit ${suit}`)
  const place = RANKS.indexOf(rank)
  if (place < 0) throw new Refusal(-12, `Invalid rank ${rank} (preferans deck is 7..A)`)
  return cardAt(byte, place)
}

/** Reads a played card: "TS", "7h", "10D". */
export function parsePlay(play: unknown): number {
  const text = String(play).toUpperCase().replace(/^10/, 'T')
  if (text.length !== 2) throw new Refusal(-12, `Invalid play ${play}`)
  return readCard(text.charAt(0), text.charAt(1))
}

export function parseTrump(trump: unknown): Strain {
  const text = String(trump ?? '').toUpperCase()
  if (text === '' || text === 'NT') return 'N'
  const strain = STRAINS.find(each => each === text)
  if (!strain) throw new Refusal(-10, `Invalid trump ${trump}`)
  return strain
}

/** A seat's index from its index or letter, -1 for anything else. */
export function seatIndex(seat: unknown): number {
  if (typeof seat === 'string') return (SEATS as readonly string[]).indexOf(seat.toUpperCase())
  return typeof seat === 'number' && seat in SEATS ? seat : -1
}

/** The letters of one card: rank, then suit. */
export const cardName = (card: number): string => rankOf(card) + BYTESUIT.charAt(byteOf(card))
