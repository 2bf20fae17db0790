/** What decides whether the auction stands in the middle of the table. */
export interface Situation {
  state: string
  isBridge: boolean
  isBelot: boolean
  isVugraph: boolean
  isLongAuction: boolean
  isTight: boolean
  /** The tray stands in for the grid. */
  hasTray: boolean
  bids: number
  rounds: number
  /** A seat that has called before is to call again. */
  isSecondCallDue: boolean
  hasPlayBegun: boolean
  isAuctionDone: boolean
  openHands: number
  /** Cards in the longest hand. */
  mostCards: number
  /** The user's own choice, while there is a contract. */
  manual: boolean | undefined
  /** The open dialog asks which hand whists. */
  isWhistAsked: boolean
}

export function isCenterShown(now: Situation): boolean {
  if (now.isWhistAsked) return true
  if (now.isBelot || (now.mostCards === 0 && !now.hasTray)) return false
  if (now.manual !== undefined) return now.manual
  if (now.state === 'finished' || now.state === 'notstarted') return false
  if (now.hasPlayBegun && now.isBridge && now.mostCards <= 1) return false
  const isWorthReading = now.rounds >= 2 || (now.rounds === 1 && now.isSecondCallDue)
  const hasNoBubbles = now.isBridge && (now.hasTray || (now.isTight && now.bids > 0))
  if (now.state === 'bidding' && (isWorthReading || hasNoBubbles)) return true
  const isBeforeLead = now.isAuctionDone && !now.hasPlayBegun && !now.isVugraph
  return now.bids > 0 && now.isLongAuction && (isBeforeLead || now.openHands <= 1)
}
