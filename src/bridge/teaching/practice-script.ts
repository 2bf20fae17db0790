/** A bidding exercise as its author wrote it down. */
export interface Script {
  readonly title: string
  /** The lines of each board. */
  readonly boards: readonly (readonly string[])[]
}

export interface Board {
  readonly main: readonly string[]
  /** The lines of each auction, by its calls: "s1 p h2". */
  readonly forks: ReadonlyMap<string, readonly string[]>
}

/** "/" continues the line before, ";" begins a comment; a line "#1S P 2H" becomes "#s1 p h2". */
export function precompile(text: string): Script {
  const lines = text
    .split('\n')
    .map(line => line.trim())
    .join('\n')
    .replace(/\n\/ */g, ' ')
    .split('\n')
    .filter(line => line && !line.startsWith(';'))
  let title = ''
  const boards: string[][] = []
  for (const line of lines) {
    const [word, rest] = splitWord(line)
    if (word === 'title') title = rest
    else {
      if (word === 'board' || boards.length === 0) boards.push([])
      boards.at(-1)?.push(/^[#?]/.test(line) ? codesOf(line) : line)
    }
  }
  return { title, boards }
}

/** Calls as people write them, "1S P 2H", in the table's codes. */
const codesOf = (calls: string): string => calls.toLowerCase().replace(/(\d)([scdhn])/g, '$2$1')

/** A fork's name that ends in "?" is the prefix of the forks that begin with "?". */
export function readBoard(lines: readonly string[]): Board {
  const main: string[] = []
  const forks = new Map<string, string[]>()
  let section = main
  let prefix = ''
  for (const line of lines) {
    if (!/^[#?]/.test(line)) {
      section.push(line)
      continue
    }
    const name = `${line.startsWith('?') ? prefix : ''} ${line.slice(1)}`.trim().replace(/\s+/g, ' ')
    if (name.endsWith('?')) prefix = name.slice(0, -1).trim()
    section = []
    forks.set(name, section)
  }
  return { main, forks }
}

/** The calls with which the script goes on after an auction, each once. */
export function getNextBids({ forks }: Board, bidLine: string): string[] {
  const start = bidLine && `${bidLine} `
  const words = [...forks.keys()]
    .filter(name => name.startsWith(start))
    .map(name => splitWord(name.slice(start.length))[0])
  return [...new Set(words)].filter(word => /^([cdhsn][1-7]|p|xx?)$/.test(word))
}

export function splitWord(line: string): [word: string, rest: string] {
  const [, word = '', rest = ''] = /^(\S*)\s*(.*)$/s.exec(line.trim()) ?? []
  return [word, rest]
}

/** ".goto <fork>", or with a condition ".ifbid <call> <fork>", ".ifmove <value> <fork>"; nothing else is an action. */
export function readAction(line: string): { fork: string; kind?: string; value?: string } | undefined {
  const [word, rest] = splitWord(line)
  if (word === '.goto') return { fork: codesOf(rest) }
  const [value, fork] = splitWord(rest)
  if (word === '.ifbid') return { fork: codesOf(fork), kind: 'bid', value: normalCall(codesOf(value)) }
  return word === '.ifmove' ? { fork: codesOf(fork), kind: 'move', value } : undefined
}

const CALL_WORDS = new Map(Object.entries({ pass: 'p', double: 'x', dbl: 'x', x: 'x', redouble: 'xx', xx: 'xx' }))

export const normalCall = (word: string): string => CALL_WORDS.get(word.toLowerCase()) ?? word
