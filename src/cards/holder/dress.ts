/*
 * Turns a card's place in its holder into attributes, classes and custom properties on its
 * element, and sizes domino tiles. The other cards of the suit are looked up in the list being
 * placed, so the card itself must be in that list. Values that do not apply are removed, so a card
 * can be dressed again after its surroundings change.
 */
import { sizeBone } from '../deck/bones'
import type { Card } from '../deck/card'
import type { BodyQuery, CardBody } from './card-body'
import type { CardSpot } from './card-spots'

/** A holder's cards as they are being placed. */
export interface Placing {
  query: BodyQuery
  body: CardBody
  cards: readonly Card[]
  bySuit: boolean
  covered: string | undefined
}

/** Writes only what differs; undefined removes. */
export function setAttribute(element: Element, name: string, value: string | undefined): void {
  if (value === undefined) element.removeAttribute(name)
  else if (element.getAttribute(name) !== value) element.setAttribute(name, value)
}

/** Tells a card how it lies among its neighbours, so that its face can keep the index in sight. */
export function dressCard(card: Card, spot: CardSpot, { query: q, body, cards, bySuit, covered }: Placing): void {
  const { width } = q.card
  const overlaps = bySuit && !q.column && body.superPosition !== undefined
  const suit = cards.filter(each => each.suit === card.suit)
  const place = suit.indexOf(card)

  // The first card of a suit carries the width of the whole suit, the others 0: four cards of 60
  // with steps of 20 give 60 + 20 * 3 = 120.
  const suitWidth = place === 0 ? width + body.sepWidth * (suit.length - 1) : 0
  card.style.setProperty('--suitwidth', overlaps ? `${suitWidth}px` : null)
  const labels = suit.map(({ rank }) => (rank.length > 1 ? 1.8 : 1))
  // The labels are an array inside the joined one, so commas part them: the second of three cards,
  // with a ten in the middle, gives 1/3/0.333/1,1.8,1.
  const rowpos = [place, suit.length, (body.sepWidth / width).toFixed(3), labels].join('/')
  setAttribute(card, 'data-rowpos', overlaps && q.rows && q.side ? rowpos : undefined)

  // The covered share in percent: a step of 20 on a width of 60 hides 67. Steps wider than the
  // card would go below zero, hence the floor.
  const hidden = spot.isFollowed ? Math.max(0, Math.round((1 - body.sepWidth / width) * 100)) : 0
  const isOnTop = place === suit.length - 1 && q.deck !== 'backcolor'
  const superposition = isOnTop ? (q.side ? 'top' : 'hor') : body.superPosition
  setAttribute(card, 'data-overlap', q.isHand ? String(hidden) : undefined)
  setAttribute(card, 'superposition', q.isHand && overlaps ? superposition : undefined)
  setAttribute(card, 'data-covered', covered)
  setAttribute(card, 'data-handpos', q.isHand ? q.position : undefined)
  card.classList.toggle('sidehand', q.isHand && q.rows && !q.column)
  // The index keeps to the part of the card that shows.
  card.style.setProperty('--shown', body.sepWidth < width ? (body.sepWidth / width).toFixed(2) : null)
  // The last card of a suit has a follower, yet nothing lies on it when the gap between suits is
  // at least a card wide.
  const isBeforeGap = place === suit.length - 1 && body.sepSuitWidth >= width
  card.classList.toggle('uncovered', !q.rows && !spot.clipped && (!spot.isFollowed || isBeforeGap))
  card.style.clipPath = spot.clipped ? `inset( 0 ${spot.clipped}px 0 0 round 0 5px 5px 0 )` : ''
  if (q.isdomino) layTile(card, q)
}

function layTile(tile: Card, { rows, newLayout, box }: BodyQuery): void {
  if (rows && newLayout) {
    tile.dataset.lying = '1'
    tile.style.fontSize = `${0.8 * box.height}px`
    sizeBone(tile, box.width, box.height, true)
  } else if (tile.dataset.lying) {
    // The mark is what tells that the tile was laid before, so the normal size is restored once
    // and not at each placement.
    delete tile.dataset.lying
    tile.style.fontSize = ''
    tile.updateSize()
  }
}
