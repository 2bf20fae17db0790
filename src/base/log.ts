import { env } from './env'
import { slot } from './slots'
import { type Storage, tabStored } from './storage'

declare module './storage' {
  interface TabKeys {
    /** The session log handed over by a reload that continues the session. */
    previousHistory: string
  }
}
declare module './slots' {
  interface Slots {
    /** Sends a bug report; the reporter has its own limits. */
    bugReport(text: string, failure?: unknown): void
  }
}

/** "received": the lines of one message of the gate, perhaps thousands. */
export type LogKind = 'warn' | 'toserver' | 'fromserver' | 'received'

/** Limits in characters: the start of a session and its latest part tell most. */
const HEAD = 100 * 1024
const TAIL = 700 * 1024
const SLACK = 200 * 1024

const SECRET_HINT = /pass|psw|token|auth|confirmkey/i
/** Each name is tried from its first letter only: long texts without blanks would take seconds otherwise. */
const SECRET_VALUE =
  /((\\{0,15}["'])?(?<![\w-])[\w-]*(?:token|password|passwd|psw|authorization|confirmkey)\2\s*[:=]\s*)(?!\[redacted\])(<[^>]*>|\\{1,15}"(?:(?!\\{1,15}").)*\\{1,15}"|"(?:[^"\\]|\\.)*"|'(?:[^'\\]|\\.)*'|[^\s,;&}\]]+)/gi
const AUTH_VALUE = /(AUTH(?:=|:\s*))(\w+):\S+/gi

/** The text without the values of passwords, tokens and authorizations. */
export function redactSecrets<T>(text: T): T {
  if (typeof text !== 'string' || !SECRET_HINT.test(text)) return text
  return text.replace(SECRET_VALUE, '$1[redacted]').replace(AUTH_VALUE, '$1$2:[redacted]') as T & string
}

/** Lines that came together. They are kept as they came, and masked and marked only when somebody reads the log. */
class Batch {
  readonly length: number

  constructor(
    private readonly text: string,
    private readonly mark: string,
  ) {
    let lines = 1
    for (let end = text.indexOf('\n'); end >= 0; end = text.indexOf('\n', end + 1)) lines++
    this.length = text.length + lines * mark.length + 1
  }

  /** What is left without so many characters, and without the rest of the line that they end in. */
  slice(from: number): Batch | string {
    let end = -1
    for (let left = from; left > 0; ) {
      const next = this.text.indexOf('\n', end + 1)
      if (next < 0) return ''
      left -= next - end + this.mark.length
      end = next
    }
    return new Batch(this.text.slice(end + 1), this.mark)
  }

  toString(): string {
    const text = SECRET_HINT.test(this.text) ? this.text.split('\n').map(redactSecrets).join('\n') : this.text
    return `${this.mark}${text.replaceAll('\n', `\n${this.mark}`)}\n`
  }
}

/** Everything that the client logs during the life of a page, as one text of bounded length. */
export class SessionLog {
  /** The first part, once the log has been cut. */
  private head: string | undefined
  /** What follows, joined only when somebody reads it: the gate may log thousands of lines at a time. */
  private lines: (string | Batch)[]
  private length: number
  private skipped = 0
  private lastElapsed = 0

  constructor(
    private readonly now: () => number,
    private readonly start: number,
    tab: Storage<{ previousHistory: string }>,
  ) {
    const previous = tab.get('previousHistory')
    const text = previous ? `${previous}\n==== RELOADED ====\n` : ''
    this.lines = [text]
    this.length = text.length
    tab.remove('previousHistory')
  }

  get history(): string {
    const text = this.lines.join('')
    return this.head === undefined ? text : this.head + skippedMark(this.skipped) + text
  }

  /** Adds a line and gives its time mark. */
  add(value: unknown, kind?: LogKind): string {
    const elapsed = this.now() - this.start
    const mark = timeMark(elapsed)
    const text = String(value ?? '') || '  --EMPTY--'
    if (kind === 'received') {
      this.append(new Batch(text, `--- ${mark} < `))
    } else if (kind === 'fromserver') {
      const time = elapsed - this.lastElapsed > 10_000 ? `<b>${mark}</b> ` : ''
      this.append(time + redactSecrets(text.endsWith('\n') ? text : `${text}\n`))
    } else {
      const line = redactSecrets(text.replace(/^\r?\n/, ''))
      this.append(kind === 'toserver' ? `>>> ${line}\n` : `--- ${mark} ${line}\n`)
    }
    this.lastElapsed = elapsed
    return mark
  }

  private append(line: string | Batch): void {
    this.lines.push(line)
    this.length += line.length
    if (this.length <= (this.head === undefined ? HEAD : 0) + TAIL + SLACK) return
    if (this.head === undefined) {
      // A slice keeps the text that it was cut from: only the lines that the head needs are joined.
      let length = 0
      const count = this.lines.findIndex(({ length: more }) => (length += more) >= HEAD) + 1
      this.head = this.lines.slice(0, count).join('').slice(0, HEAD)
      this.drop(HEAD)
    }
    this.skipped += this.length - TAIL
    this.drop(this.length - TAIL)
  }

  /** Removes so many characters from the start. */
  private drop(count: number): void {
    let index = 0
    let left = count
    for (; left >= this.lines[index]!.length; index++) left -= this.lines[index]!.length
    const first = this.lines[index]!
    const rest = first.slice(left)
    this.lines.splice(0, index + 1, rest)
    this.length -= count - left + first.length - rest.length
  }
}

const skippedMark = (characters: number) => `\n--- … skipped ${Math.round(characters / 1024)} KB …\n`

/** Minutes, seconds and milliseconds without leading zeros: 0:5:42 after 5.042 s. */
function timeMark(ms: number): string {
  return `${Math.floor(ms / 60_000)}:${Math.floor(ms / 1000) % 60}:${Math.floor(ms % 1000)}`
}

const sessionLog = new SessionLog(Date.now, env.STARTTIME, tabStored)

/** Addresses that tell what the user is looking at, by name; bug reports attach them. */
export const petitionUrls = new Map<string, string>()

/** The session log so far. */
export const historyStr = (): string => sessionLog.history

// The entry module puts `log` in the place of the console's own function, so debug output must keep the original.
const consoleLog = console.log.bind(console)

/** Adds a line to the session log; debug pages see it in the console too. */
export function log(text: unknown, kind?: LogKind): void {
  const mark = sessionLog.add(text, kind)
  if (!env.DEBUG) return
  const shown = redactSecrets(text)
  if (kind === 'received') for (const line of String(text).split('\n')) consoleLog(`${mark} < ${redactSecrets(line)}`)
  else if (kind === 'toserver') console.info(`${mark} >>${shown}`)
  else if (kind === 'warn') console.warn(`${mark} >>${shown}`)
  else if (kind === 'fromserver') consoleLog(`ts ${String(shown).replace(/\n$/, '')}`)
  else consoleLog(`${mark} ${shown}`)
  if (text !== null && typeof text === 'object') slot('bugReport')?.(`log Object ${safeJson(text)}`)
}

/** A warning for whoever develops the page; elsewhere a plain line. */
export function logWarn(text: unknown): void {
  if (env.LOCALTEST) console.warn(redactSecrets(text))
  else log(text)
}

export function error(text: unknown): void {
  log(text)
  if (env.LOCALTEST) console.error(redactSecrets(text))
}

/** For failures of callbacks that must not stop their caller: logged, and reported as a bug. */
export function reportFailure(failure: unknown, where = ''): void {
  const message = failure instanceof Error ? (failure.stack ?? failure.message) : String(failure)
  log(`${where ? `${where}: ` : ''}${message}`, 'warn')
  slot('bugReport')?.(`${where} ${message}`.trim(), failure)
}

/** Any value as a text, as JSON where it has such a form. */
export function safeJson(value: unknown): string {
  try {
    return JSON.stringify(value) ?? String(value)
  } catch {
    return String(value)
  }
}

/** For callers that have nobody above them to take an exception. */
export function guarded(act: () => void, where?: string): void {
  try {
    act()
  } catch (failure) {
    reportFailure(failure, where)
  }
}
