/** A call as it stands in an auction's text, with the explanation or the bare alert that follows it in brackets. */
export interface ReadCall {
  token: string
  explain?: string
  alert?: true
}

const WORDS = new Map([
  ['p', 'pass'],
  ['d', 'double'],
  ['x', 'double'],
  ['r', 'redouble'],
  ['xx', 'redouble'],
])
const SHORT = new Map([
  ['pass', 'p'],
  ['double', 'd'],
  ['redouble', 'r'],
])
const BRIDGE_CALL = /^(?:pass|double|redouble|[cdhsn][1-7])$/

/**
 * A call's code and its short token as written: "1c", "1C!" and "1nt" are c1, c1 and n1; "x" is double and keeps its "x".
 * A number is no call, and at bridge nothing is but passes, doubles and levels with their strain.
 */
export function readCall(token: string, isbridge: boolean): { bid: string; bbo: string } | undefined {
  // Behind a call may stand marks, "!", the number of a note, "=1=", and that of a judgement, "$2".
  const text = token
    .trim()
    .toLowerCase()
    .replace(/(?<=.)(?:[!?]|=\d+=|\$\d+)+$/, '')
  if (/^\d*$/.test(text)) return undefined
  const word = WORDS.get(text)
  if (word) return { bid: word, bbo: text }
  const bid = text.replace(/^(\d+)([a-z])t?$/, '$2$1')
  return isbridge && !BRIDGE_CALL.test(bid) ? undefined : { bid, bbo: bbo(bid) }
}

/** A call's short token: p, d, r, or level and strain (1c); a level of ten is written 0. */
export function bbo(call: string): string {
  return (
    SHORT.get(call) ?? call.replace(/^(\D)(\d|10)$/, (_, strain: string, level: string) => level.slice(-1) + strain)
  )
}

/** Brackets up to the closing one; a "\" takes the next character as it is. */
const NOTE = String.raw`\(((?:\\.|[^\\)])*)(?:\)|$)`
const NOTES = new RegExp(NOTE, 'gs')
const LISTED = new RegExp(String.raw`([^\s,(]+)(?:${NOTE})?`, 'gs')
const RUN = new RegExp(String.raw`(\d\D|xx(?!x)|\S)(?:${NOTE})?`, 'gis')

/**
 * Reads the calls of an auction and its dealer, when the text names one. The text is written in one of three forms:
 * "N: 1c p 1h(good hand) p" by seat, "0c1,pass,2" as a list that ends with the seat to call, "n1cp1h()p" as a run.
 */
export function readAuction(text: string): { dealer: string | undefined; calls: ReadCall[] } {
  if (text.charAt(1) === ':') {
    const comments = /\{[^}]*\}/g
    return { dealer: text.charAt(0), calls: readCalls(text.slice(2).replace(comments, ' '), LISTED) }
  }
  const calls = text.replace(NOTES, '')
  if (calls.includes(',') || /^\d(?:[^shcdn]|.*\d$|$)/i.test(calls)) {
    return { dealer: text.charAt(0), calls: readCalls(text.slice(1), LISTED) }
  }
  const dealer = /^[nsew]/i.exec(text)?.[0]
  return { dealer, calls: readCalls(dealer ? text.slice(1) : text, RUN) }
}

function readCalls(text: string, form: RegExp): ReadCall[] {
  return [...text.matchAll(form)].map(([, token = '', note]) => {
    if (note === undefined) return { token }
    return note ? { token, explain: note.replace(/\\(.)/gs, '$1') } : { token, alert: true }
  })
}
