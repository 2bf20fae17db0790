import type { SeatPosition } from '../deck/host'
import type { Rect } from '../layout/rects'
import type { Box } from './rects'
import type { SetSize } from './size-rules'

export type Sides = Pick<Rect, 'left' | 'top' | 'right' | 'bottom'>

/** One hand as it was found on the page; lengths in pixels. */
export interface MeasuredHand {
  want: SetSize | undefined
  set: SetSize
  /** `want` is what the hand asks for now, not what it was given before. */
  asked: boolean
  avatar: number
  air: number
  minWidth: number
  actual: Rect & { center: number }
  cardsCalc?: Sides
  cardsActual?: Sides

  // At the sides
  tiny?: boolean
  shift?: number
  topSet?: number | undefined
  pinned?: boolean
  centered?: boolean
  sidebox?: number

  // Above and below
  coeff?: number
  reserve?: number
  noplayer?: boolean
  boxon?: boolean
  margin?: number
  fan?: number
}

export type ByPosition<T> = Partial<Record<SeatPosition, T>>

export interface Measured {
  panel: Box
  /** The height of the viewport as the style sheet means it. */
  vh: number
  card: [width: number, height: number]
  hands: ByPosition<MeasuredHand>
}

/** Only what the model can say of a hand's box. */
export type Expected = Partial<MeasuredHand['actual']>

export const POSITIONS = ['bottom', 'top', 'left', 'right'] as const
const TOLERANCE = 3

export const mapHands = <T>(hands: ByPosition<MeasuredHand>, map: (hand: MeasuredHand, at: SeatPosition) => T) =>
  Object.fromEntries(POSITIONS.flatMap(at => (hands[at] ? [[at, map(hands[at], at)]] : []))) as ByPosition<T>

/** Where each hand's box ought to be. */
export const model = (measured: Measured): ByPosition<Expected> =>
  mapHands(measured.hands, (hand, at) => {
    const isSide = at === 'left' || at === 'right'
    const { w, h, maxWidth } = hand.want ?? {}
    const limit = isSide ? maxWidth || 0.3 * measured.panel.width : Infinity
    const width = w === undefined ? hand.fan : Math.min(w, limit)
    return {
      ...(width !== undefined && { width: Math.max(width, hand.minWidth) }),
      ...(h !== undefined && { height: h }),
      ...(isSide ? sideAnchors(measured, hand, at) : centralAnchors(measured, hand, at)),
    }
  })

function centralAnchors({ panel, vh }: Measured, hand: MeasuredHand, at: SeatPosition): Expected {
  const { noplayer, boxon, margin = 0, avatar, coeff = 0, air, reserve = 0 } = hand
  const gap = noplayer ? 0 : boxon ? margin : Math.max(avatar * coeff + 0.005 * vh + 2 * air, reserve)
  const center = panel.left + panel.width / 2
  return at === 'top' ? { top: panel.top + gap, center } : { bottom: panel.top + panel.height - gap, center }
}

function sideAnchors({ panel, vh }: Measured, hand: MeasuredHand, at: SeatPosition): Expected {
  const inset = panel.width / 100
  const edge =
    at === 'left' ? { left: panel.left + (hand.tiny ? 0 : inset) } : { right: panel.left + panel.width - inset }
  const height = hand.want?.h
  if (height === undefined || !(hand.pinned || hand.centered)) return edge
  const top = hand.pinned
    ? Math.max(0.15 * vh, hand.sidebox || 2.5 * hand.avatar) + (hand.shift ?? 0)
    : (hand.topSet ?? (panel.height - height) / 2)
  return { ...edge, top: panel.top + top }
}

/** How the page differs from the model, as texts like "left.width +12", and how many comparisons were made. */
export function compare(measured: Measured): { checked: number; diffs: string[] } {
  // A hand is held by the limit that it was given, even when it would ask for another now.
  const limited = mapHands(measured.hands, hand =>
    hand.asked && hand.want?.maxWidth && hand.set.maxWidth
      ? { ...hand, want: { ...hand.want, maxWidth: hand.set.maxWidth } }
      : hand,
  )
  const expected = model({ ...measured, hands: limited })
  const results = Object.values(
    mapHands(measured.hands, (hand, at) => {
      const { left, top, right, bottom } = hand.cardsCalc ?? {}
      return [
        ...compareBoxes(at, hand.actual, expected[at] ?? {}),
        ...(hand.asked ? compareSizes(at, hand.set, hand.want ?? {}) : []),
        ...compareBoxes(`${at}.cards`, hand.cardsActual ?? {}, { left, top, right, bottom }),
      ]
    }),
  ).flat()
  return { checked: results.length, diffs: results.filter(Boolean) }
}

type Numbers = { [K in keyof Expected]?: number | undefined }

/** One text for each comparison, empty where it agrees. */
function compareBoxes(name: string, actual: Numbers, expected: Numbers): string[] {
  return (Object.keys(expected) as (keyof Numbers)[]).flatMap(key => {
    const off = Math.round(Number(actual[key]) - Number(expected[key]))
    if (!Number.isFinite(off)) return []
    return Math.abs(off) > TOLERANCE ? `${name}.${key} ${off > 0 ? '+' : ''}${off}` : ''
  })
}

function compareSizes(name: string, set: SetSize, asked: SetSize): string[] {
  const shown = (value: number | undefined) => (value === undefined ? 'css' : Math.round(value))
  return (['w', 'h', 'maxWidth'] as const).flatMap(key => {
    const known = [set[key], asked[key]].filter(value => value !== undefined).length
    if (known < (key === 'maxWidth' ? 2 : 1)) return []
    const agree = Math.abs(Number(set[key]) - Number(asked[key])) <= 1
    return agree ? '' : `${name}.set.${key} ${shown(set[key])} vs ${shown(asked[key])}`
  })
}

/** The older layout sizes a hand late by design: what follows from that is no fault. */
export function worthReporting(diffs: readonly string[], newLayout: boolean): readonly string[] {
  if (newLayout) return diffs
  const isLate = (diff: string) => diffs.some(other => other.startsWith(`${diff.split('.')[0]}.set.`))
  return diffs.filter(diff => !(isLate(diff) && /^\w+\.(set\.|(width|height|top|left|right|bottom) )/.test(diff)))
}
