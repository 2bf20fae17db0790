import { backsRun } from '../deck/domino-backs'
import type { HandShape } from './order'

/** The hand at its longest in this deal, by which it keeps its size while it is played out; `last` is its count now. */
export interface Peak extends HandShape {
  last: number
}

/** The room that the table's layout chose for a hand, for cards of the width `cw` and this deck. */
export interface Place {
  w?: number | undefined
  h?: number | undefined
  tableWidth?: number | undefined
  oppWidth?: number | undefined
  cw?: number | undefined
  deck?: string | undefined
}

/** All that a holder's size depends on. */
export interface SizeQuery {
  scaleHolder: boolean
  isHand: boolean
  side: boolean
  domino: boolean
  multiLine: boolean
  column: boolean
  /** The pack's card size. */
  onew: number
  oneh: number
  /** The card height at the holder's scale. */
  baseH: number
  n: number
  closed: number
  invisible: boolean
  dominoBackScale: number
  sideBoneK: number
  /** The height of the open tiles of the seat opposite, 0 when they have the usual one. */
  oppBoneH: number
  maxInSuit: number
  countSuits: number
  handCount: number
  capacity: number | undefined
  deck: string
  gameState: string | undefined
  inprogress: boolean
  sideRoom: number
  /** Of the side hand across the table. */
  oppOpened: boolean
  oppWidth: number
  tableWidth: number
  /** The size that the holder set last, and the card width that it was set for. */
  curW: number | undefined
  curH: number | undefined
  widthOnew: number
  maxSetWidth: number
  newLayout: boolean
  place: Place | undefined
  peak: Peak
}

/** A missing dimension is left to the style sheet. */
export interface SetSize {
  w?: number | undefined
  h?: number | undefined
  maxWidth?: number | undefined
}

export interface WantedSize extends SetSize {
  /** The size stays as it is. */
  skip?: true
  collapse?: true
  next?: { widthOnew: number }
  log?: string
}

export interface Range {
  min: number
  nice: number
  max: number
}

/** The sizes that a hand can live with. */
export interface Bounds {
  kind: 'hidden' | 'backs-stack' | 'backs-row' | 'backs-column' | 'backs' | 'bones-column' | 'empty' | 'rows' | 'line'
  w?: Range
  h?: Range
  shrinks?: true
  /** The width that a line needs when it sets none itself. */
  need?: { min: number; nice: number }
}

/** The part of a card's height between the tops of two rows. */
export const rowStep = (deck: string): number => (deck === 'backcolor' ? 1 : deck === '/atlas' ? 0.5 : 0.75)

/** The widest row above or below; 0 for no limit. */
export const centralRowMax = (handCount: number, width: number): number => byHandCount(handCount, 6, 7) * width

/** The column of backs at a side seat. */
export const backsColumnW = (cardHeight: number): number => cardHeight * 0.75 * 1.025
export const backsColumnH = (width: number, count: number): number =>
  (width * (82 + 15 * (Math.min(10, count) - 1))) / 62

const byHandCount = (handCount: number, ten: number, thirteen: number) =>
  handCount === 10 ? ten : handCount === 13 ? thirteen : 0
const dominoSideW = (q: SizeQuery) => (q.newLayout ? q.oneh * q.sideBoneK : q.onew * 2)
const lineHeight = (q: SizeQuery) => q.oppBoneH || q.baseH || q.oneh
const rowsHeight = (q: SizeQuery, rows: number) => q.oneh * (1 + (rows - 1) * rowStep(q.deck))
const rowLimit = (q: SizeQuery) => (q.side ? sideLimit(q) : centralRowMax(q.handCount, q.onew))
const fix = (value: number): Range => ({ min: value, nice: value, max: value })
/** A size that is nearly right stays, so that nothing flickers. */
const steady = (wanted: number, set: number | undefined) =>
  set && Math.abs(set - wanted) <= wanted / 10 ? set : wanted
const NOTHING = { w: 0, h: 0 }

/** How wide a side hand may be; 0 for no limit. */
export function sideLimit(q: SizeQuery): number {
  if (!q.side || !q.isHand || q.domino || !q.onew || !q.tableWidth) return 0
  if (q.sideRoom) return q.oppOpened ? q.sideRoom : Math.min(q.sideRoom, 0.4 * q.tableWidth)
  const byCards = q.oppOpened ? 0 : byHandCount(q.handCount, 4, 6) * q.onew
  const besideTrick = q.tableWidth - (2 * q.onew + 3) - 16
  const rest = !q.oppOpened && q.oppWidth ? besideTrick - q.oppWidth : besideTrick / 2
  return Math.min(0.3 * q.tableWidth, byCards || Infinity, rest > q.onew ? rest : Infinity)
}

export const sizeWanted = (q: SizeQuery): WantedSize => ({
  ...contentSize(q),
  maxWidth: Math.ceil(sideLimit(q)) || undefined,
})

function contentSize(q: SizeQuery): WantedSize {
  if (q.scaleHolder) return { skip: true }
  if (q.closed) return backsSize(q)
  if (q.domino && q.side) return { w: dominoSideW(q) }
  if (q.isHand && q.n === 0) {
    const isPlaying = q.gameState && q.gameState !== 'notstarted'
    return isPlaying && q.curW !== 0 && q.curH !== 0 ? { skip: true, collapse: true } : NOTHING
  }
  if (q.multiLine) return rowsSize(q)
  if (!q.onew) return { skip: true, log: 'checkSize not ready' }
  return { w: q.capacity ? q.onew * q.capacity : undefined, h: lineHeight(q) }
}

function backsSize(q: SizeQuery): WantedSize {
  if (q.invisible) return NOTHING
  if (q.domino) {
    const tile = q.oneh * q.dominoBackScale
    const run = backsRun(q.closed, tile)
    return q.side ? { w: tile, h: run } : { w: run, h: tile }
  }
  if (!q.side) return { h: steady(q.baseH, q.curH) }
  if (!q.oneh) return { skip: true }
  const w = steady(backsColumnW(q.oneh), q.curW)
  return { w, h: backsColumnH(w, q.closed) }
}

function rowsSize(q: SizeQuery): WantedSize {
  let w = q.column ? q.onew : q.onew * q.maxInSuit
  let h: number | undefined
  if (q.isHand) {
    if (q.inprogress && !q.column) w = Math.max(w, q.maxSetWidth)
    w = Math.min(w, rowLimit(q) || Infinity)
    h = rowsHeight(q, q.column ? Math.max(q.handCount, q.peak.n, q.n, 1) : q.side ? 4 : q.countSuits || 4)
  }
  if (q.curW && Math.abs(w - q.curW) < q.onew / 2 && q.widthOnew === q.onew) w = q.curW
  const next = { widthOnew: q.onew }
  if (!q.newLayout || !w || !h) return { w, h, next }

  const { place } = q
  const fits = place?.w && place.h && place.cw === q.onew && place.deck === q.deck
  const bounds = fits ? undefined : handBounds(q)
  const given = { w: (fits ? place.w : bounds?.w?.nice) ?? w, h: (fits ? place.h : bounds?.h?.nice) ?? h }
  if (Math.abs(given.w - w) <= 1 && Math.abs(given.h - h) <= 1) return { ...given, next }
  const [placed, own] = [given, { w, h }].map(size => `${Math.round(size.w)}x${Math.round(size.h)}`)
  return { ...given, next, log: `place ${placed}, cards ${own}` }
}

export function handBounds(q: SizeQuery): Bounds | undefined {
  if (q.scaleHolder || !q.isHand || !q.onew || !q.oneh) return undefined
  const count = Math.max(q.handCount, q.peak.n, q.n, q.closed, 1)
  if (q.closed) return backsBounds(q, count)
  if (q.domino && q.side) return { kind: 'bones-column', w: fix(dominoSideW(q)) }
  if (q.n === 0 && q.peak.last === 0) return { kind: 'empty', w: fix(0), h: fix(0) }
  const leastShown = q.deck !== '/atlas' ? 0.5 : q.multiLine ? 0.25 : 1 / 3
  const span = (cards: number, shown: number) => q.onew * (1 + (cards - 1) * shown)
  if (q.multiLine) {
    const inRow = q.column ? 1 : Math.max(q.peak.maxInSuit, q.maxInSuit, 1)
    const rows = q.column ? count : q.side ? 4 : Math.max(q.peak.countSuits, q.countSuits) || 4
    const max = rowLimit(q) || span(inRow, 1)
    const nice = Math.min(span(inRow, 1), max)
    return { kind: 'rows', w: { min: Math.min(nice, span(inRow, leastShown)), nice, max }, h: fix(rowsHeight(q, rows)) }
  }
  const h = fix(lineHeight(q))
  if (q.capacity) return { kind: 'line', w: fix(q.onew * q.capacity), h }
  return { kind: 'line', need: { min: span(count, leastShown), nice: span(count, 0.75) }, h }
}

function backsBounds(q: SizeQuery, count: number): Bounds {
  const tile = q.oneh * q.dominoBackScale
  if (q.invisible || (q.domino && !tile)) return { kind: 'hidden', w: fix(0), h: fix(0) }
  const range = (length: (backs: number) => number) => ({ min: length(1), nice: length(q.closed), max: length(count) })
  if (q.domino) {
    const run = range(backs => backsRun(backs, tile))
    return q.side
      ? { kind: 'backs-stack', shrinks: true, w: fix(tile), h: run }
      : { kind: 'backs-row', shrinks: true, w: run, h: fix(tile) }
  }
  if (!q.side) return { kind: 'backs', h: fix(lineHeight(q)) }
  const width = backsColumnW(q.oneh)
  return { kind: 'backs-column', shrinks: true, w: fix(width), h: range(backs => backsColumnH(width, backs)) }
}
