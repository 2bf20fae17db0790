import type { Offer } from '../records'

export interface PremoveFacts {
  game: 'bridge' | 'preferans'
  mySeat: number
  declarer: number | undefined
  /** The contract's strain letter; undefined without a contract. */
  strain: string | undefined
  /** The suit that was led. */
  led: string | undefined
  /** The hand that holds the card. */
  seat: number
  hasPlayed: boolean
  holdsSuit(suit: string): boolean
}

/** Whether a card of this suit may be chosen in advance for the running trick. */
export function canPremove(suit: string, facts: PremoveFacts): boolean {
  const { game, seat, declarer, led, strain } = facts
  const isDeclaring = game === 'bridge' && declarer !== undefined && declarer % 2 === seat % 2
  if ((isDeclaring ? declarer : seat) !== facts.mySeat || facts.hasPlayed) return false
  if (!led || suit === led) return true
  if (facts.holdsSuit(led)) return false
  // At preferans whoever cannot follow must trump.
  return game === 'bridge' || (strain !== undefined && !facts.holdsSuit(strain))
}

/** Whether so many chosen cards may be sent. */
export function isFullSelection(count: number, { multi, min, max }: Pick<Offer, 'multi' | 'min' | 'max'>): boolean {
  return multi ? count === multi : count > 0 && count >= (min ?? 0) && count <= (max ?? count)
}

/** The time after a trick in which the service has not yet offered the next lead. */
export interface TrickPause {
  hand: number | undefined
  real: number | undefined
  /** 0 when the service does not pause. */
  until: number
}

export interface InstantFacts {
  isOffered: boolean
  isPending: boolean
  pause: TrickPause | undefined
  state: string
  game: 'bridge' | 'preferans' | undefined
  contract: string
  mySeat: number
  isSolo: boolean
  isOperator: boolean
  isVugraph: boolean
  trickCounts: readonly string[]
  isMoveOn: boolean
  cardSeat: number | undefined
  cardOwner: string | undefined
  /** The finished trick was swept, and cards lie on the table again. */
  isNextTrickOn: boolean
}

/** Why the card cannot be led during the pause; "" when it can. */
export function instantMoveRefusal(facts: InstantFacts): string {
  const { pause, game, mySeat, contract, trickCounts } = facts
  if (!facts.isOffered) return 'not test audience'
  if (facts.isPending) return 'another instant move is pending'
  if (!pause) return 'no trick pause'
  if (!pause.until) return 'no pause in trickdone'
  if (facts.state !== 'cardplay') return `state ${facts.state}`
  const { hand, real } = pause
  if (game === 'preferans' && (hand !== mySeat || !contract || /pass/i.test(contract)))
    return `pref: hand ${hand}, contract ${contract}`
  if (!game) return 'game without instant move'
  if (mySeat < 0) return 'not a player'
  if (facts.isSolo) return 'solo'
  if (facts.isOperator) return 'operator'
  if (facts.isVugraph) return 'vugraph'
  const taken = trickCounts.reduce((sum, count) => sum + (Number(count) || 0), 0)
  if (taken >= (game === 'bridge' ? 13 : 10)) return `all tricks taken (${trickCounts})`
  if (facts.isMoveOn) return 'move is already on'
  if (hand === undefined || real !== mySeat) return `not my lead: hand ${hand}, real ${real}, me ${mySeat}`
  if (facts.cardSeat !== hand) return `card of hand ${facts.cardSeat}, lead of hand ${hand}`
  if (facts.cardOwner !== String(hand)) return `card owner is ${facts.cardOwner}, not hand ${hand}`
  return facts.isNextTrickOn ? 'cards on table after flop' : ''
}
