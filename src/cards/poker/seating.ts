/** Where the table and its seats stand. A model "BST" has B seats below, S at each side and T above. */

import type { Box } from '../holder/rects'

export type Edge = 'bottom' | 'left' | 'top' | 'right'

/** The point of the table's edge at which a seat stands. */
export interface SeatPlace {
  type: Edge
  x: number
  y: number
}

export interface SeatingQuery {
  width: number
  height: number
  sides: number
  /** How many people are laid out; 0 lays out every seat. */
  seated: number
  boxWidth: number
  boxHeight: number
}

export interface Seating {
  model: string
  narrow: boolean
  table: Box
  /** Clockwise, from the user's own. */
  places: SeatPlace[]
  /** The width of boxes that had to be narrowed. */
  narrowedTo: number | undefined
  /** Why the usual model was given up. */
  note: string | undefined
}

/** Landscape, balance, portrait. */
const BY_SIDES: Readonly<Record<number, string>> = { 10: '323 323 141', 8: '222 222 131', 2: '101 101 101' }
const BY_SEATED: Readonly<Record<number, string>> = {
  1: '1 1 1',
  2: '101 101 101',
  3: '110 110 110',
  4: '111 111 111',
  5: '104 112 120',
  6: '113 121 121',
  7: '114 122 122',
  8: '214 131 131',
  9: '314 314 140',
}
const ALTERNATIVES: Readonly<Record<number, readonly string[]>> = {
  5: ['211', '120'],
  6: ['121'],
  7: ['213', '221', '122', '130'],
  8: ['222', '131'],
  9: ['322', '231', '140'],
  10: ['232', '141'],
}
const MOST_SQUEEZE = 1.25
const PHONE_WIDTH = 440
/** On a phone the chat's button and the box for sitting out stand in the lower corners, under the seats. */
const CORNERS_HEIGHT = 48

export const hasSeatedModel = (seated: number): boolean => seated in BY_SEATED

const countsOf = (model: string) => [...model.padEnd(3, '0')].map(Number) as [number, number, number]

function measure(model: string, { width, height, boxWidth, boxHeight }: SeatingQuery, narrow: boolean) {
  const [bottom, side, top] = countsOf(model)
  const isLone = model === '1'
  const share = !isLone && height / width <= 1.5 && side <= 2 ? 0.16 : 0.2
  const left = !side && !isLone ? 0.1 * width : narrow ? 0.2 * width : Math.max(0.2 * width, boxWidth + 2)
  const table = { left, top: height * share, width: width - 2 * left, height: height * (1 - 2 * share) }
  const longest = Math.max(bottom, top)
  const sidesFit = side * Math.min(boxHeight, table.top) <= (narrow ? height : table.height) + 1
  const ratio = (longest * boxWidth) / (table.width + 1)
  return { model, table, longest, sidesFit, ratio, fits: sidesFit && ratio <= 1 }
}

function placesOf(model: string, table: Box, query: SeatingQuery, narrow: boolean): SeatPlace[] {
  const [bottom, side, top] = countsOf(model)
  const centres = (count: number, from: number, length: number) =>
    Array.from({ length: count }, (_, index) => from + (length * (index + 0.5)) / count)
  const row = (type: Edge, count: number, y: number) =>
    centres(count, table.left, table.width).map(x => ({ type, x, y }))
  const lowest = query.height - CORNERS_HEIGHT
  // Four at a side move closer together; of fewer, only the last steps up.
  const alongSides = centres(side, 0, side > 3 ? lowest : query.height).map(y =>
    Math.min(y, lowest - query.boxHeight / 2),
  )
  const heights = narrow ? alongSides : centres(side, table.top, table.height)
  const column = (type: Edge, x: number) => heights.map(y => ({ type, x, y }))
  const places = [
    ...row('bottom', bottom, table.top + table.height).reverse(),
    ...column('left', table.left).reverse(),
    ...row('top', top, table.top),
    ...column('right', table.left + table.width),
  ]
  if (bottom === 3) places.push(places.shift()!)
  return places
}

export function planSeating(query: SeatingQuery): Seating {
  const { width, height, sides, seated } = query
  // The bars leave a short upright phone an almost square area, which has no room for wide seats either.
  const isUpright = width / height < (width < PHONE_WIDTH ? 1.25 : 0.9)
  const orientation = width / height > 2 ? 0 : isUpright ? 2 : 1
  const narrow = orientation === 2 && width < 500
  const models = BY_SEATED[seated] ?? BY_SIDES[sides] ?? BY_SIDES[10]!
  const usual = measure(models.split(' ')[orientation]!, query, narrow)
  const others = (ALTERNATIVES[hasSeatedModel(seated) ? seated : sides] ?? []).map(each => measure(each, query, narrow))
  const squeezable = [usual, ...others].filter(({ sidesFit, ratio }) => sidesFit && ratio <= MOST_SQUEEZE)
  const isUsual = usual.fits || others.length === 0
  const least = squeezable.sort((a, b) => a.ratio - b.ratio)[0]
  const chosen = isUsual ? usual : (others.find(({ fits }) => fits) ?? least ?? others.at(-1)!)
  const { model, table } = chosen
  const narrowedTo =
    !isUsual && chosen === least && chosen.ratio > 1 ? Math.floor(table.width / chosen.longest) - 2 : undefined
  const remark = narrowedTo ? ` with box width ${narrowedTo}` : chosen.fits ? '' : ' (still tight)'
  const size = (a: number, b: number) => `${Math.round(a)}x${Math.round(b)}`
  const note = isUsual
    ? undefined
    : `model ${usual.model} does not fit table ${size(usual.table.width, usual.table.height)} ` +
      `(box ${size(query.boxWidth, query.boxHeight)}) — using ${model}${remark}`
  return { model, narrow, table, places: placesOf(model, table, query, narrow), narrowedTo, note }
}

export interface Issue {
  a: string
  b: string
  px: number
  unit?: '%'
}

const TOLERANCE = 4
const right = (rect: Box) => rect.left + rect.width
const bottom = (rect: Box) => rect.top + rect.height
const overlap = (a: Box, b: Box): [number, number] => [
  Math.max(0, Math.min(right(a), right(b)) - Math.max(a.left, b.left)),
  Math.max(0, Math.min(bottom(a), bottom(b)) - Math.max(a.top, b.top)),
]

/** What is wrong with measured seats, which come by their names: "seat3". */
export function findIssues(
  area: Pick<Box, 'width' | 'height'>,
  table: Box,
  seats: readonly (readonly [string, Box])[],
  flop?: Box,
): Issue[] {
  const issues: Issue[] = []
  const beyond = (a: string, b: string, px: number) => px > TOLERANCE && issues.push({ a, b, px: Math.round(px) })
  const percent = (a: string, b: string, share: number) => issues.push({ a, b, px: Math.round(share * 100), unit: '%' })
  seats.forEach(([name, seat], index) => {
    beyond(name, 'edge', Math.max(-seat.left, -seat.top, right(seat) - area.width, bottom(seat) - area.height))
    const [across, down] = overlap(seat, table)
    const covered = (across * down) / (seat.width * seat.height)
    if (covered > 0.75) percent(name, 'ontable', covered)
    for (const [other, rect] of seats.slice(index + 1)) beyond(name, other, Math.min(...overlap(seat, rect)))
    if (flop) beyond('flop', name, Math.min(...overlap(seat, flop)))
  })
  const all = [table, ...seats.map(([, rect]) => rect)]
  const wide = (Math.max(...all.map(right)) - Math.min(...all.map(({ left }) => left))) / area.width
  const high = (Math.max(...all.map(bottom)) - Math.min(...all.map(({ top }) => top))) / area.height
  if (wide < 0.65) percent('sparse', 'h', wide)
  if (high < 0.65) percent('sparse', 'v', high)
  return issues
}
