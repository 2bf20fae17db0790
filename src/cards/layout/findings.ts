/*
 * Judges a measured table by its rectangles alone, without touching the page. findIssues runs one
 * generator for each kind of fault or blemish over the same Seen; each yields nothing when its
 * groups are missing. Items cut by the edge, overlaps and a squeezed own hand are faults, the rest
 * are marked extra. sayIssue and signatureOf then turn the list into text for the log and into a
 * key for comparing two looks.
 */
import { type ByPosition, type Position, SIDES } from './measures'
import type { Rect, Size } from './rects'
import { middleY, overlap, union } from './rects'
import { LAST_TRICK_OVERLAP, leastTrickWidth } from './trick'

/** Something that looks wrong: two groups that overlap, or a group that is "edge", "squeezed", "clipped" … */
export interface Issue {
  a: string
  b: string
  /**
   * Pixels as a rule, but a percentage of the card's width for "squeezed" and "clipped", and the
   * font size for "tiny".
   */
  px: number
  free?: number
  /** A blemish, not a fault. */
  extra?: true
}

/** What the user sees, measured from the panel's top left corner. */
export interface Seen {
  panel: Size
  card: Size
  deck: string
  players: number
  isDomino: boolean
  /** The viewer's hand. */
  own: Position
  /** "hand_left", "nick_top", "trick", "bidbox" … each with the rectangles of its items. */
  groups: ReadonlyMap<string, readonly Rect[]>
  trickBox: Rect | undefined
  holders: ByPosition<{ box: Rect; plateHeight: number; nickSize: number | undefined }>
}

const TOLERANCE = 4

export function findIssues(seen: Seen): Issue[] {
  const extras = [...offCentreTrick(seen), ...clippedHands(seen), ...offCentreHands(seen), ...tinyNicks(seen)]
  return [
    ...cutByEdge(seen),
    ...overlaps(seen),
    ...squeezedHand(seen),
    ...extras.map((issue): Issue => ({ ...issue, px: Math.round(issue.px), extra: true })),
  ]
}

export function sayIssue({ a, b, px, free }: Issue): string {
  return b === 'squeezed' || b === 'clipped' ? `${a} ${b} to ${px}% (${free}px free)` : `${a}x${b} ${px}px`
}

/** Equal for two results that differ by a few pixels only. */
export function signatureOf(game: string, panel: Size, issues: readonly Issue[]): string {
  // Pixels count in steps of four: 10 to 13 all give 3, and 14 gives 4. Sorting makes the order of
  // discovery irrelevant.
  const list = issues.map(({ a, b, px }) => `${a}x${b}:${Math.round(px / 4)}`).sort()
  return `${game}|${coarseSize(panel)}|${list}`
}

/**
 * 1024x768 becomes 1020x760.
 */
export const coarseSize = ({ width, height }: Size): string =>
  [width, height].map(length => Math.round(length / 20) * 20).join('x')

const extentOf = ({ groups }: Seen, name: string) => union(groups.get(name) ?? [])

function* cutByEdge({ groups, panel }: Seen): Iterable<Issue> {
  for (const [a, items] of groups) {
    const over = items.flatMap(item => [-item.left, -item.top, item.right - panel.width, item.bottom - panel.height])
    // The farthest reach over any side; negative while the whole group lies inside.
    const px = Math.max(...over)
    if (px > TOLERANCE) yield { a, b: 'edge', px: Math.round(px) }
  }
}

function* overlaps(seen: Seen): Iterable<Issue> {
  const groups = [...seen.groups]
  for (const [index, [a, ours]] of groups.entries()) {
    for (const [b, theirs] of groups.slice(index + 1)) {
      const px = Math.max(...ours.flatMap(one => theirs.map(other => overlap(one, other))))
      if (px > allowedOverlap(seen, a, b)) yield { a, b, px: Math.max(1, Math.round(px)) }
    }
  }
}

/**
 * Only pairs with a hand, or of two nicks, have a limit; for others it is infinite, so they are
 * never reported. The hand is put first, whichever order the groups came in.
 */
function allowedOverlap(seen: Seen, a: string, b: string): number {
  const [hand, other] = a.startsWith('hand_') ? [a, b] : [b, a]
  const [kind, position] = hand.split('_')
  if (kind !== 'hand') return kind === 'nick' && other.startsWith('nick_') ? TOLERANCE : Number.POSITIVE_INFINITY
  if (other === 'trick') return Math.max(1.5, trickAllowance(seen))
  if (other === `nick_${position}` || other === `avatar_${position}`) return 12
  if (other === 'lasttrick' && position === 'bottom')
    return Math.round(seen.card.height * LAST_TRICK_OVERLAP) + TOLERANCE
  return TOLERANCE
}

/** A trick that cannot get any narrower must lie on the side hands. */
function trickAllowance(seen: Seen): number {
  const [left, right] = SIDES.map(side => extentOf(seen, `hand_${side}`))
  const width = seen.trickBox?.width
  if (!left || !right || !width || width > leastTrickWidth(seen.card.width, seen.deck) + 1) return 0
  const gap = right.left - left.right
  // Half the missing width for each side, and 2 pixels of slack: a trick of 130 in a gap of 100
  // may cover 17.
  return gap < width ? (width - gap) / 2 + 2 : 0
}

/** The average distance between the left edges of three cards or more. */
function stepOf(cards: readonly Rect[]): number {
  const lefts = cards.map(card => card.left)
  // Short rows give infinity and so never look squeezed. Left edges at 0, 20, 40 and 60 give 60 /
  // 3 = 20.
  return cards.length < 3 ? Number.POSITIVE_INFINITY : (Math.max(...lefts) - Math.min(...lefts)) / (cards.length - 1)
}

const rowsOf = (cards: readonly Rect[] = []): Rect[][] =>
  [...new Set(cards.map(card => Math.round(card.top / 4)))].map(row =>
    cards.filter(card => Math.round(card.top / 4) === row),
  )

/**
 * The tightest row decides: a step of 36 with cards 100 wide is 36%, a fault only if more than two
 * card widths of the panel are free.
 */
function* squeezedHand(seen: Seen): Iterable<Issue> {
  const a = `hand_${seen.own}`
  const share = Math.min(...rowsOf(seen.groups.get(a)).map(stepOf)) / seen.card.width
  const free = Math.round(seen.panel.width - (extentOf(seen, a)?.width ?? 0))
  if (share < 0.45 && free > 2 * seen.card.width) yield { a, b: 'squeezed', px: Math.round(share * 100), free }
}

function* offCentreTrick({ trickBox, panel }: Seen): Iterable<Issue> {
  const px = trickBox ? middleY(trickBox) - panel.height / 2 : 0
  if (Math.abs(px) > 10) yield { a: 'trick', b: 'offcenter', px }
}

function* clippedHands(seen: Seen): Iterable<Issue> {
  const { card, trickBox, panel } = seen
  const left = extentOf(seen, 'hand_left')?.right ?? 0
  const right = extentOf(seen, 'hand_right')?.left ?? panel.width
  for (const side of seen.isDomino ? [] : SIDES) {
    const share = Math.min(...rowsOf(seen.groups.get(`hand_${side}`)).map(stepOf)) / card.width
    const toTrick = trickBox && (side === 'left' ? trickBox.left - left : right - trickBox.right)
    // Without a trick box, the room is what remains between the side hands after two cards and 15
    // pixels.
    const free = Math.round(toTrick ?? right - left - (2 * card.width + 15))
    if (share < 0.3 && free > card.width) yield { a: `hand_${side}`, b: 'clipped', px: share * 100, free }
  }
}

function* offCentreHands(seen: Seen): Iterable<Issue> {
  const top = extentOf(seen, 'hand_top')
  const bottom = extentOf(seen, 'hand_bottom')
  // Only in portrait or square panels with four players, where side hands belong midway between
  // the top and the bottom hand.
  if (seen.players !== 4 || seen.panel.width > seen.panel.height || !top || !bottom) return
  for (const side of SIDES) {
    const { box, plateHeight = 0 } = seen.holders[side] ?? {}
    if (!box?.height) continue
    const px = middleY(box) - (top.bottom + bottom.top) / 2
    // centreSideHand moves a hand down to make room for its plate; a hand that low for this reason
    // is no blemish.
    const isPushedByPlate = px > 0 && box.top <= top.bottom + plateHeight + box.height * 0.02 + 8
    if (Math.abs(px) > 12 && !isPushedByPlate) yield { a: `hand_${side}`, b: 'offcenter', px }
  }
}

function* tinyNicks({ holders }: Seen): Iterable<Issue> {
  for (const [position, { nickSize }] of Object.entries(holders)) {
    if (nickSize && nickSize < 10) yield { a: `nick_${position}`, b: 'tiny', px: nickSize }
  }
}
