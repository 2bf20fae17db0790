import type { BodyQuery, CardBody } from './card-body'

/** Where one entry of the list stands inside the element. */
export interface CardSpot {
  index: number
  x: number
  y: number
  /** Pixels cut off at the element's right edge. */
  clipped: number
  /** Another card lies over this one in its line. */
  isFollowed: boolean
}

/** The suit of each entry; null for an empty spot. */
type Suits = readonly (number | null)[]

/**
 * The places of the cards, line by line. `rowSuits` names the suit of each row when the rows are to match those of the
 * hand across the table: a suit that this hand lacks leaves its row empty.
 */
export function placeLines(q: BodyQuery, body: CardBody, suits: Suits, rowSuits?: readonly number[]): CardSpot[] {
  const evenly = q.countLines > 1 ? (body.height - q.box.height) / (q.countLines - 1) : q.box.height
  const rowStep = Math.min(evenly, q.isdomino ? q.box.height : Infinity, body.minstepline ?? Infinity)
  const spots: CardSpot[] = []
  for (let start = 0, line = 0; start < suits.length; line++) {
    const suit = rowSuits?.[line]
    if (suit !== undefined && suit !== suits[start]) continue
    const end = lineEnd(q, suits, start)
    spots.push(...placeLine(q, body, suits.slice(start, end), start, body.top + line * rowStep))
    start = end
  }
  return spots
}

function lineEnd(q: BodyQuery, suits: Suits, start: number): number {
  if (!q.rows) return Math.min(suits.length, start + Math.ceil(suits.length / q.countLines))
  if (q.column || q.isdomino) return start + 1
  const next = suits.findIndex((suit, index) => index > start && suit !== null && suit !== suits[start])
  return next < 0 ? suits.length : next
}

function placeLine(q: BodyQuery, body: CardBody, line: Suits, start: number, y: number): CardSpot[] {
  const { sepWidth, sepSuitWidth } = body
  const isTight = sepWidth <= q.card.width / 2
  const mayClip = !q.options.noclip && q.deck !== 'backcolor' && !(q.isdomino && q.rows)
  const reach = q.align === 'l' && isTight ? 0.75 * q.card.width : q.card.width
  const spots: CardSpot[] = []
  let x = q.align === 'r' ? rightAligned(q, body, line, isTight) : body.left
  let previous: number | undefined
  for (const [at, suit] of line.entries()) {
    if (suit !== null) {
      if (previous !== undefined && suit !== previous) x += sepSuitWidth - sepWidth
      previous = suit
      const isOver = mayClip && x + reach > body.width + 0.5
      const clipped = isOver ? x + q.card.width - body.width : 0
      spots.push({ index: start + at, x, y, clipped, isFollowed: typeof line[at + 1] === 'number' })
    }
    x += sepWidth
  }
  return spots
}

function rightAligned(q: BodyQuery, body: CardBody, line: Suits, isTight: boolean): number {
  const gaps = q.rows ? 0 : (q.countSuits - 1) * (body.sepSuitWidth - body.sepWidth)
  const x = body.width - (q.box.width + body.sepWidth * (line.length - 1) + gaps - body.clipRight)
  return isTight && body.clipRight && line.length < q.maxInSuit ? x - body.sepWidth : x
}
