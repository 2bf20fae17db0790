import { animate } from '../../runtime/animation/cards'
import type { Card } from '../deck/card'
import type { Cardholder } from './cardholder'

export interface FlightOptions {
  /** Nothing moves now: the cards' next flight starts from this holder. */
  mode?: 'virtual' | undefined
  /** The cards have the width of this holder's. */
  resizeTo?: Cardholder | undefined
  /** The cards leave their holders and vanish on arrival. */
  remove?: boolean | undefined
  /** They fly together, when it is their turn in the table's chain. */
  move?: boolean | undefined
}

const FADE_MS = 200
const SWEEP_MS = 300
const START_SCALE = 0.4
/** The edge of a hand that faces the middle of the table, as shares of its width and height. */
const INNER_EDGE = { left: [1, 0.5], right: [0, 0.5], top: [0.5, 1], bottom: [0.5, 0] } as const
const MIDDLE = [0.5, 0.5] as const

let groups = 1

/** Starts flights of cards to the middle of a holder, or from it. */
export function placeToCenter(target: Cardholder, cards: Iterable<Card | null | undefined>, options: FlightOptions) {
  const { placement, table, position } = target
  const rect = placement.checkRect()
  placement.setScale()
  const isMeasured = rect.width > 0 || (target.isHand && target.holder.getClientRects().length > 0)
  const isVirtual = options.mode === 'virtual'
  const turn = options.move ? { chain: table.game, group: ++groups } : {}
  const width = (options.resizeTo ?? target).getCardWidth()
  const height = placement.cardHeight || target.pack.unifiedHeight
  const [across, down] = isVirtual && table.newLayout && position ? INNER_EDGE[position] : MIDDLE
  const left = placement.origin.left + rect.width * across - width / 2
  const top = placement.origin.top + rect.height * down - height / 2

  for (const card of [...cards]) {
    if (!card || (card.isVisible && (isVirtual || card.owner === target))) continue
    if (options.remove) card.owner?.remove(card)
    card.moving = undefined
    if (!isMeasured) {
      if (options.remove) void animate.hide(card, { ...turn, duration: FADE_MS })
    } else if (isVirtual) {
      const rotate = table.newLayout ? undefined : 10
      animate.card(card, { left, top, scale: START_SCALE, rotate, notransition: true, ghost: true })
    } else if (options.remove) void animate.hide(card, { ...turn, x: left, y: top, duration: SWEEP_MS })
    else animate.card(card, { left, top })
  }
}
