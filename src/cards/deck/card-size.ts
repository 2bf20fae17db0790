import type { SideCounts } from './host'

/** All that the size of a table's cards depends on. */
export interface SizeInputs {
  /** The play zone. */
  width: number
  height: number
  windowHeight: number
  deck: string
  ratio: number
  /** Cards of a full hand. */
  handCount: number
  maxPlayers: number
  seatCount: number
  isbridge: boolean
  ispref: boolean
  isdomino: boolean
  newLayout: boolean
  isNarrow: boolean
  pointerFine: boolean
  isOneHand: boolean
  canOperate: boolean
  noNames: boolean
  /** Small avatars may give way to the cards. */
  mayShrinkAvatars: boolean
  /** Room is kept for side hands that are likely to be opened. */
  predictsSides: boolean
  openHands: SideCounts | undefined
  avatars: SideCounts | undefined
  /** The longest suit that a side hand has shown in this deal. */
  widestSideSuit: number
  sideBoxMax: number
  sideReserve: number
}

export interface CardSize {
  width: number
  height: number
  /** The zone's height less the avatars. */
  freeHeight: number
  /** Room on each side of the middle for a side hand; 0 on an upright table. */
  sideRoom: number
  cornerZone: { w: number; h: number } | null
  /** Height assumed for the seat boxes above the side hands of a lying table for three. */
  pinnedAssumed: number
  /** Side hands stand one card a row. */
  sideColumn: boolean
  compact: boolean
  /** The avatar size in pixels when avatars give way. */
  smallAvatar: number | undefined
  avatars: SideCounts | undefined
  cards: number
}

const MAX_HEIGHT = 130
/** The least part of a card in a hand that a finger finds. */
const FINGER = 24
/** So high, a domino tile is 40 px wide: a finger hits it. */
const TILE_HEIGHT = 80
/** The pictures of the atlas are narrow and have small indices: they are drawn larger. */
const ATLAS_GROWTH = 1.3

const corner = (side: number) => Math.max(50, 0.1 * side)

/** One card size for the whole table. */
export function solveCardSize(q: SizeInputs): CardSize {
  const { cards, across, rows } = handShape(q)
  const isColor = q.deck === 'backcolor'
  const hasSides = (q.maxPlayers === 3 || q.maxPlayers === 4) && rows === 1 && !q.isdomino
  const isUprightColor = isColor && rows === 1 && !(hasSides && q.width > q.height)
  const sideColumn = isUprightColor && cards <= 4 && !q.isdomino && q.maxPlayers >= 3 && q.newLayout
  const suit = isUprightColor && !sideColumn ? q.widestSideSuit : 0
  const bySuit = suit > 0 ? Math.floor(Math.min((0.3 * q.width) / suit, (q.width - 19) / (2 * suit + 2))) : Infinity
  const widest = Math.min(Math.round(q.width / across), bySuit)

  const compact = q.isbridge && q.height < 450 && q.width > q.height && rows === 1 && !q.noNames
  const isCrowded = q.mayShrinkAvatars && q.width <= 450 && q.height > q.width && q.maxPlayers >= 3
  const avatar = isCrowded || q.windowHeight < 400 ? 24 : q.windowHeight < 550 ? 32 : 48
  const showsAvatars = !compact && !q.noNames
  const avatars = showsAvatars ? expectedAvatars(q) : q.avatars
  const centerRoom = showsAvatars ? avatar * (avatars?.center ?? 1) : 0
  const freeHeight = q.height - centerRoom - (showsAvatars && avatars?.side ? avatar : 0)

  const stacked = compact ? 6.8 : heightsNeeded(q, rows)
  // The others' tiles lie closed and stay small, so one's own may take more of a low table.
  const highest = q.isdomino
    ? Math.max(freeHeight / stacked, Math.min(TILE_HEIGHT, freeHeight / 4))
    : freeHeight / stacked
  const upright = Math.min(widest / q.ratio, highest, sideColumn ? MAX_HEIGHT : Infinity)
  // The corners of a lying table take width from the hand, of which a small phone has none to give.
  const isLying = hasSides && q.width > freeHeight && (q.width - 2 * corner(q.width)) / cards >= FINGER
  const solved = isLying
    ? lyingTable(q, { upright, cards, compact, avatar, centerRoom })
    : { height: upright, sideRoom: 0, pinnedAssumed: 0 }
  const height = solved.height * (q.deck === '/atlas' ? ATLAS_GROWTH : 1)
  return {
    ...solved,
    height,
    width: height * q.ratio,
    freeHeight,
    cornerZone: solved.sideRoom > 0 ? { w: corner(q.width), h: corner(q.height) } : null,
    sideColumn,
    compact,
    smallAvatar: isCrowded ? avatar : undefined,
    avatars,
    cards,
  }
}

/** Cards of one colour cannot overlap, so on a phone a long hand of them stands in four rows. */
function handShape({ handCount, deck, isNarrow, isOneHand }: SizeInputs) {
  if (deck !== 'backcolor') return { cards: handCount, across: (handCount * 2) / 3, rows: 1 }
  if (handCount < 13 || !isNarrow) return { cards: handCount, across: handCount, rows: 1 }
  return isOneHand ? { cards: 8, across: 8, rows: 4 } : { cards: 10, across: handCount, rows: 4 }
}

/** How many cards stand above each other. */
function heightsNeeded(q: SizeInputs, rows: number): number {
  let needed = rows
  if (q.openHands?.side || q.predictsSides) {
    needed += q.deck === 'backcolor' ? 4 : 3
    if (q.openHands?.center === 2 || (q.predictsSides && q.ispref && q.maxPlayers === 4)) needed += rows
  }
  return Math.max(needed, q.maxPlayers > 2 ? 7 : 6)
}

/** Empty seats will be taken: counting them now saves the cards a jump. */
function expectedAvatars({ avatars, maxPlayers, seatCount, canOperate }: SizeInputs): SideCounts | undefined {
  const around = (total: number) => ({ center: total >= 4 ? 2 : 1, side: 2, total })
  const seats = seatCount || maxPlayers
  const playing = Math.min(seats, maxPlayers)
  if (avatars?.center || avatars?.side) return playing >= 3 && avatars.total < playing ? around(playing) : avatars
  if (maxPlayers >= 3) return around(canOperate ? seats : playing)
  return maxPlayers === 2 ? { center: 2, side: 0, total: 2 } : avatars
}

interface SoFar {
  upright: number
  cards: number
  compact: boolean
  avatar: number
  centerRoom: number
}

/** On a lying table the side hands stand beside the middle, which leaves more height for every card. */
function lyingTable(q: SizeInputs, { upright, cards, compact, avatar, centerRoom }: SoFar) {
  const isColor = q.deck === 'backcolor'
  const isAtlas = q.deck === '/atlas'
  const isThree = q.maxPlayers === 3
  const centerRows = isThree ? 1 : 2
  const shown = isColor ? 1 : q.pointerFine ? 0.5 : 0.85
  const byWidth = (q.width - 2 * corner(q.width)) / (1 + ((cards || 10) - 1) * shown) / q.ratio
  const pinnedAssumed = isThree ? pinnedBox(q, avatar) : 0
  const middle = isThree ? 0.25 : 1.55
  const divisor = isAtlas ? (centerRows + 2.5 + middle) * ATLAS_GROWTH : centerRows + (isColor ? 4 : 3.25) + middle
  const byHeight = (q.height - centerRoom - pinnedAssumed) / divisor

  const base = isThree ? Math.min(upright, byHeight) : upright
  const mayGrowTo = isThree && q.width > 700 && q.height > 450 ? 1.15 * base : Infinity
  const lying = Math.min(byHeight, byWidth, MAX_HEIGHT / (isAtlas ? ATLAS_GROWTH : 1), mayGrowTo)
  const height = compact ? Math.min(base, lying) : Math.max(base, lying)
  const middleWidth = Math.min(Math.max(0, q.height - centerRoom - (centerRows + 0.24) * height), 0.42 * q.width)
  return { height, pinnedAssumed, sideRoom: Math.max(0, (q.width - middleWidth) / 2 - 6) }
}

const pinnedBox = (q: SizeInputs, avatar: number): number =>
  Math.max(
    0.15 * q.windowHeight,
    2.5 * avatar,
    corner(q.height) + Math.max(1.75 * avatar, Math.min(q.sideBoxMax, 0.3 * q.height)),
    Math.min(q.sideReserve, 0.4 * q.height),
  )
