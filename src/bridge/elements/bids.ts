/** One call of an auction text. */
export interface BidToken {
  /** "1N", "3S", "P", "D" or "R". */
  bid: string
  alert: boolean
  note: string
}

const COMMENT_OR_CALL = /\{[^}]*\}|([1-7][NSHDC]|[PDR])(!)?(?:\(([^)]*)\))?/gi

/** The calls of a text such as "1N P 2H!(transfer) {a comment} D". Whatever stands between calls is passed over. */
export function parseBBO(text?: string | null): BidToken[] {
  return [...(text ?? '').matchAll(COMMENT_OR_CALL)].flatMap(([, call, mark, note = '']) =>
    call ? [{ bid: call.toUpperCase(), alert: !!mark || note !== '', note }] : [],
  )
}

/** The three passes that end an auction say nothing, unless nobody bid at all. */
export function withoutClosingPasses(calls: readonly BidToken[]): readonly BidToken[] {
  const isPass = ({ bid }: BidToken) => bid === 'P'
  return calls.length > 3 && calls.slice(-3).every(isPass) && !calls.every(isPass) ? calls.slice(0, -3) : calls
}
