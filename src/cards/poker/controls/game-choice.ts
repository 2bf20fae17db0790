/** The game that the dealer chooses for the next deal. */
export interface Choice {
  readonly limit: string
  readonly type: string
  readonly twoFlops: boolean
  readonly hiLo: boolean
}

const LIMITS: Readonly<Record<string, string>> = { PL: 'Pot', NL: 'No', HL: 'Half Pot', FL: 'Fixed' }
const TYPES: Readonly<Record<string, string>> = { H: "Hold'em", O: 'Omaha', O5: '5 cards Omaha', SD: 'Short Deck' }

export const FIRST_CHOICE: Choice = { limit: 'NL', type: 'H', twoFlops: false, hiLo: false }

/** "PL O Hi/Lo x2". What the text does not say stays, but for hi/lo. */
export function readChoice(text: string, before: Choice): Choice {
  const words = text.toUpperCase().split(' ')
  const type = words.findLast(word => word in TYPES) ?? before.type
  const wanted = words.findLast(word => word in LIMITS) ?? before.limit
  // Omaha is always pot limit and short deck always no limit. A pot limit left over from Omaha
  // becomes no limit for hold'em, so 'H' after PL O gives NL H. The text can turn two flops on but
  // not off; a caller clears them by overriding the result.
  return {
    limit: type.startsWith('O') ? 'PL' : type === 'SD' || wanted === 'PL' ? 'NL' : wanted,
    type,
    twoFlops: before.twoFlops || words.includes('X2'),
    hiLo: words.includes('HILO') || words.includes('HI/LO'),
  }
}

/**
 * `readChoice` can read this text back, so it serves for storage as well as for the command.
 */
export const ruleText = ({ limit, type, hiLo, twoFlops }: Choice): string =>
  `${limit} ${type}${hiLo ? ' Hi/Lo' : ''}${twoFlops ? ' x2' : ''}`

/**
 * Two flops shorten the limit: 'No Limit Hold'em' becomes 'NL Hold'em {twoflops}'.
 */
export const describeChoice = ({ limit, type, hiLo, twoFlops }: Choice): string =>
  `${twoFlops ? limit : `${LIMITS[limit]} Limit`} ${TYPES[type]}${hiLo ? ' Hi/Low' : ''}${twoFlops ? ' {twoflops}' : ''}`
