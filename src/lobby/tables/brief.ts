/** What the service's one-line summary of a table or tournament tells, each field as text. */
export interface Brief {
  /** Number of seats. */
  n?: string
  /** Game code: "RB". */
  t?: string
  sub?: string
  /** Colour group, one digit. */
  c?: string
  /** Flags, one character each; see `flagsOf`. */
  f?: string
  /** Place in its list. */
  o?: string
  /** Picture id. */
  i?: string
  /** The whole text, when it came in the packed form. */
  legacy?: string
  /** Tournaments have fields of their own. */
  readonly [field: string]: string | undefined
}

const PACKED = /^(\d+)([A-Z]*)([a-z]*)(\d)([^#]*)#(\d+)(?:-([\da-z]{3,32}))?/

/**
 * Reads "4RB1k?#12-abc" (seats, game, colour, flags, order, picture) or "t=RB,n=4,c=1,f=k?,o=12,i=abc".
 * Undefined when the brief says that its object is gone ("s=0"); an unreadable text says nothing.
 */
export function parseBrief(text: string | null | undefined): Brief | undefined {
  if (!text || text === '-') return {}
  if (text.includes('=')) {
    const brief = readPairs(text)
    return brief.s === '0' ? undefined : brief
  }
  const [, n, t, sub, c, f, o, i] = PACKED.exec(text) ?? []
  if (n === undefined) return {}
  return { n, t, c, f, o, legacy: text, ...(sub && { sub }), ...(i && { i }) } as Brief
}

function readPairs(text: string): Brief {
  const pairs = text.split(',').filter(Boolean)
  return Object.fromEntries(
    pairs.map(pair => {
      const equals = pair.indexOf('=')
      return equals < 0 ? [pair, ''] : [pair.slice(0, equals), pair.slice(equals + 1)]
    }),
  )
}

export interface TableFlags {
  /** Broadcast table. */
  tv: boolean
  /** Anyone may watch. */
  freeKibi: boolean
  premium: boolean
  /** The service is asked before the table opens. */
  askCome: boolean
  video: 'mandatory' | 'optional' | undefined
}

export function flagsOf({ f = '' }: Brief): TableFlags {
  return {
    tv: f.includes('>'),
    freeKibi: f.includes('k'),
    premium: f.includes('P'),
    askCome: f.includes('?'),
    video: f.includes('V') ? 'mandatory' : f.includes('v') ? 'optional' : undefined,
  }
}
