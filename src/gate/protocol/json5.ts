/**
 * Reads the relaxed form of JSON that the service may write: bare keys, single quotes, trailing commas, comments,
 * hexadecimal numbers. `{a: 1, 'b': [.5, 0x1F,], } // note`. Throws on anything else.
 */
export function parseJSON5(text: string): unknown {
  // The text must hold one value and nothing more. Blanks and comments behind it are skipped
  // first, so a closing note passes while "nullx" fails at the x.
  const reader = new Reader(text)
  const value = reader.value()
  reader.skipSpace()
  if (reader.at < text.length) throw new SyntaxError('trailing content')
  return value
}

/**
 * Can match nothing, so skipping never fails. A block comment that is never closed runs to the end
 * of the text.
 */
const SPACE = /(?:[ \t\n\r\f\v\uFEFF\u00A0]|\/\/[^\n]*|\/\*[\s\S]*?(?:\*\/|$))*/y
const BARE_KEY = /[\w$]+/y
/**
 * The hexadecimal branch comes first: otherwise 0x1F would be read as 0 and leave x1F behind.
 */
const NUMBER = /[+-]?(?:0[xX][\da-fA-F]+|(?:\d+(?:\.\d*)?|\.\d+)(?:[eE][+-]?\d+)?)/y
const PLAIN = /[^\\"']+/y
const LITERALS: readonly (readonly [word: string, value: unknown])[] = [
  ['null', null],
  ['true', true],
  ['false', false],
  ['NaN', Number.NaN],
  ['Infinity', Number.POSITIVE_INFINITY],
  ['+Infinity', Number.POSITIVE_INFINITY],
  ['-Infinity', Number.NEGATIVE_INFINITY],
]
const ESCAPES: Readonly<Record<string, string>> = {
  n: '\n',
  t: '\t',
  r: '\r',
  b: '\b',
  f: '\f',
  v: '\v',
  '0': '\0',
  '\n': '',
  '\r': '',
}

/**
 * A recursive descent over one text: each method starts at the shared position and leaves it just
 * behind what it took. Failures throw without going back, so a reader is of no use after one.
 */
class Reader {
  at = 0

  constructor(private readonly text: string) {}

  value(): unknown {
    this.skipSpace()
    const first = this.text[this.at]
    if (first === '{') return this.object()
    if (first === '[') return this.list()
    if (first === '"' || first === "'") return this.string()
    return this.literal()
  }

  skipSpace(): void {
    this.match(SPACE)
  }

  private object(): unknown {
    const members: [string, unknown][] = []
    this.at++
    for (;;) {
      this.skipSpace()
      // Builds own properties, so a member named __proto__ stays plain data and does not change
      // the prototype. Of duplicate keys the last one wins.
      if (this.took('}')) return Object.fromEntries(members)
      const key = this.key()
      this.skipSpace()
      if (!this.took(':')) throw new SyntaxError('expected :')
      members.push([key, this.value()])
      this.endOfItem('}')
    }
  }

  private list(): unknown[] {
    const values: unknown[] = []
    this.at++
    for (;;) {
      this.skipSpace()
      // Looking for the bracket before each value admits both the empty list and a trailing comma.
      // In [1,,2] the second comma reaches literal(), which throws.
      if (this.took(']')) return values
      values.push(this.value())
      this.endOfItem(']')
    }
  }

  /** Takes the comma behind a member or value, or stops before the closing bracket. */
  private endOfItem(closing: string): void {
    this.skipSpace()
    // The closing bracket is only looked at here; the caller's next round takes it and returns.
    if (!this.took(',') && this.text[this.at] !== closing) throw new SyntaxError(`expected , or ${closing}`)
  }

  private key(): string {
    const first = this.text[this.at]
    if (first === '"' || first === "'") return this.string()
    const bare = this.match(BARE_KEY)
    if (!bare) throw new SyntaxError('expected key')
    return bare
  }

  private string(): string {
    const quote = this.text[this.at++]
    let result = ''
    for (;;) {
      // PLAIN stops at either kind of quote. One that did not open the string is added below as an
      // ordinary character, so 'it"s' needs no escape.
      result += this.match(PLAIN)
      const character = this.text[this.at++]
      if (character === undefined) throw new SyntaxError('unterminated string')
      if (character === quote) return result
      result += character === '\\' ? this.escaped() : character
    }
  }

  private escaped(): string {
    const character = this.text[this.at++]
    if (character === undefined) throw new SyntaxError('unterminated string')
    if (character === 'x') return this.hexEscape(2)
    if (character === 'u') return this.hexEscape(4)
    // A backslash before CR LF continues the line, and both characters count as one break.
    if (character === '\r') this.took('\n')
    // Line breaks map to an empty string, which ?? keeps. Unlisted characters stand for
    // themselves: \q gives q.
    return ESCAPES[character] ?? character
  }

  private hexEscape(digits: number): string {
    const code = this.text.slice(this.at, this.at + digits)
    // parseInt alone would accept "4g" as 4, so length and digits are checked first.
    if (code.length < digits || /[^\da-fA-F]/.test(code)) throw new SyntaxError('bad escape')
    this.at += digits
    return String.fromCharCode(Number.parseInt(code, 16))
  }

  private literal(): unknown {
    const literal = LITERALS.find(([word]) => this.text.startsWith(word, this.at))
    if (literal) {
      this.at += literal[0].length
      return literal[1]
    }
    const number = this.match(NUMBER)
    if (!number) throw new SyntaxError('unexpected token')
    return Number(number)
  }

  private match(pattern: RegExp): string {
    // The patterns are sticky and shared by all readers, so the start must be set before each use.
    // An empty result means no match, which key() and literal() turn into an error.
    pattern.lastIndex = this.at
    const found = pattern.exec(this.text)?.[0] ?? ''
    this.at += found.length
    return found
  }

  private took(character: string): boolean {
    if (this.text[this.at] !== character) return false
    this.at++
    return true
  }
}
