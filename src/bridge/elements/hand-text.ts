import { asWritten, type Markup, markup } from '../../base/markup'
import { htmlsuits } from '../../base/text'
import { RANKS, SUITS } from '../../cards/deal/cards'
import { suitSign } from './common'

const placeOf = (rank: string): number => {
  const place = RANKS.toUpperCase().indexOf(rank)
  return place < 0 ? RANKS.length : place
}

/** Upper-case ranks from high to low; other characters follow as they stood. */
export const sortByRange = (text: string): string => [...text].sort((a, b) => placeOf(a) - placeOf(b)).join('')

/** The dotted hand of a loosely typed one: "A10 - KQ2 J" gives "at..kq2.j". */
export function cleanPBN(text?: string | null): string {
  return (text ?? '')
    .trim()
    .toUpperCase()
    .replace(/[^1-9TJQKA.\s-]/g, '')
    .replace(/\s+/g, ' ')
    .replaceAll('1', 'T')
    .split(/[. ]/)
    .map(suit => sortByRange(suit).replace(/(.)\1+/g, '$1'))
    .join('.')
    .replaceAll('-', '')
    .toLowerCase()
}

/** The ranks of each suit in upper case, spades first. */
export function suitsOf(hand = ''): string[] {
  const parts = hand.toUpperCase().split(/[.\s]/)
  return [...SUITS].map((_, index) => (parts[index] ?? '').replaceAll('-', ''))
}

/** A dotted hand as one types it: "AKQ - 87654 32". A void in spades needs its dash too, or it is read as no suit. */
export function typedForm(hand: string): string {
  if (/^[.-]*$/.test(hand)) return ''
  const suits = hand.toUpperCase().split('.')
  return suits.map((suit, index) => suit || (index < suits.length - 1 ? '-' : '')).join(' ')
}

/** A hand in one line with suit symbols: "♠AKQ ♥J109". */
export function prettyHand(hand: string): string {
  return suitsOf(hand)
    .map((ranks, index) => ranks && `${htmlsuits[SUITS.charAt(index)]}${ranks.replaceAll('T', '10')}`)
    .filter(Boolean)
    .join(' ')
}

/** A hand as four suit lines. `order` gives each suit's line: "0321" puts clubs second. */
export function diagramPBN(value?: string, order?: string, name?: string): Markup {
  const lineOf = (suit: number) => Number(order?.[suit] ?? suit)
  const lines = suitsOf(value)
    .map((ranks, suit) => ({ ranks, suit }))
    .sort((a, b) => lineOf(a.suit) - lineOf(b.suit))
    .map(
      ({ ranks, suit }) =>
        markup`<div class="hd_suit">${suitSign(SUITS.charAt(suit))}${asWritten(ranks.replace('T', '10'))}</div>`,
    )
  const nameLine = name !== undefined && markup`<div class="hd_name">${asWritten(name || '\u00A0')}</div>`
  return markup`<div class="hd_hand">${nameLine}${lines}</div>`
}
