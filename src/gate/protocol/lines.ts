import { textOf } from '../read'
import { isLocal, parseFlags, splitFirstSpace, splitKey } from './values'

/** What can be done with a received line; every line reaches exactly one of these. */
export interface LineSink {
  /** The whole lines of a message, before the first is read. */
  received(lines: string): void
  /** Every line before it is read. */
  line(line: string): void
  set(topic: string, record: string, value: string): void
  send(topic: string, record: string, value: string): void
  mset(topic: string, record: string, items: string): void
  list(topic: string, record: string, seq: number, payload: string): void
  push(topic: string, record: string, seq: number, payload: string): void
  /** An empty record name empties the whole topic. */
  del(topic: string, record: string): void
  status(topic: string, event: string): void
  auth(json: string): void
  reply(tag: number, value: string): void
  calltime(tag: number, ms: number): void
  version(text: string): void
  service(pairs: Record<string, string>): void
  time(ms: number): void
}

const ALREADY = 'error: already subscribed to '

/**
 * Cuts received text into lines and reads each one:
 *
 *     SET room_9.full {"id":"room_9"}     .plrs 12     (the same topic again)
 *     TOPIC room_9 SUBSCRIBED             REPLY 3 {"ok":true}
 *
 * A line may come in pieces; only the line feed ends it.
 */
export class LineReader {
  private unfinished = ''
  private lastTopic = ''
  private speaksTopic = false

  constructor(private readonly sink: LineSink) {}

  read(text: string): void {
    const last = text.lastIndexOf('\n')
    if (last < 0) {
      this.unfinished += text
      return
    }
    const lines = this.unfinished + text.slice(0, last)
    this.unfinished = text.slice(last + 1)
    this.sink.received(lines)
    let start = 0
    for (let end = lines.indexOf('\n'); end >= 0; end = lines.indexOf('\n', start)) {
      if (end > start) this.line(lines.slice(start, end))
      start = end + 1
    }
    if (start < lines.length) this.line(lines.slice(start))
  }

  /** For a new connection: nothing of the former one is joined to it. */
  reset(): void {
    this.unfinished = ''
    this.lastTopic = ''
    this.speaksTopic = false
  }

  private line(line: string): void {
    this.sink.line(line)
    if (line.startsWith('SET ')) {
      // Most lines are these: cut in place, without the small lists of the helpers.
      const blank = line.indexOf(' ', 4)
      const end = blank < 0 ? line.length : blank
      const dot = line.indexOf('.', 4)
      const middle = dot < 0 || dot > end ? end : dot
      this.lastTopic = line.slice(4, middle)
      this.sink.set(this.lastTopic, line.slice(middle + 1, end), line.slice(end + 1))
    } else if (line.startsWith('.')) {
      const [record, value] = splitFirstSpace(line.slice(1))
      this.sink.set(this.lastTopic, record, value)
    } else if (line.startsWith(';')) {
      const comment = line.slice(1).trimStart()
      if (comment.startsWith(ALREADY)) this.alreadySubscribed(comment)
    } else if (line.startsWith(ALREADY)) {
      this.alreadySubscribed(line)
    } else {
      this.verb(...splitFirstSpace(line))
    }
  }

  private alreadySubscribed(line: string): void {
    const topic = line.match(/"([^"]*)"/)?.[1]
    if (topic !== undefined) this.sink.status(topic, 'ALREADY')
  }

  private verb(verb: string, rest: string): void {
    const [first, tail] = splitFirstSpace(rest)
    if (!KEEPS_TOPIC.has(verb)) this.lastTopic = ''
    if (verb === 'TOPIC') this.speaksTopic = true
    // STATUS is an older word for the same thing. A gate that speaks both means only the newer one.
    if (verb === 'STATUS' && this.speaksTopic && !isLocal(first)) return
    READINGS.get(verb)?.(this.sink, first, tail, rest)
  }
}

/** These may stand between a `SET` line and its continuations. */
const KEEPS_TOPIC = new Set(['VERSION', 'SERVICE', 'TIME'])

type Reading = (sink: LineSink, first: string, tail: string, rest: string) => void

const READINGS: ReadonlyMap<string, Reading> = new Map<string, Reading>([
  ['SEND', (sink, key, value) => sink.send(...splitKey(key), value)],
  ['MSET', (sink, key, items) => sink.mset(...splitKey(key), items)],
  ['LIST', (sink, key, tail) => sink.list(...splitKey(key), ...numbered(tail))],
  ['PUSH', (sink, key, tail) => sink.push(...splitKey(key), ...numbered(tail))],
  ['DEL', (sink, _first, _tail, key) => sink.del(...splitKey(key))],
  ['TOPIC', (sink, topic, event) => sink.status(topic, event)],
  ['STATUS', (sink, topic, event) => sink.status(topic, event)],
  ['AUTH', (sink, _first, _tail, json) => sink.auth(json)],
  ['REPLY', (sink, tag, value) => sink.reply(Number(tag), value)],
  ['CALLTIME', (sink, tag, ms) => sink.calltime(Number(tag), Number(ms))],
  ['VERSION', (sink, _first, _tail, text) => sink.version(text)],
  ['SERVICE', (sink, _first, _tail, pairs) => sink.service(servicePairs(pairs))],
  ['TIME', (sink, _first, _tail, ms) => sink.time(Number(ms))],
])

/** "-seq=7 {…}" */
function numbered(text: string): [seq: number, payload: string] {
  const { flags, payload } = parseFlags(text)
  return [Number(flags.get('seq') ?? Number.NaN), payload]
}

/** name="local gate" uptime=12 */
function servicePairs(text: string): Record<string, string> {
  const pairs: Record<string, string> = Object.create(null)
  for (const [, name = '', quoted, bare = ''] of text.matchAll(/(\w+)=(?:"((?:[^"\\]|\\.)*)"|(\S*))/g)) {
    pairs[name] = quoted === undefined ? bare : unquoted(quoted)
  }
  return pairs
}

function unquoted(inner: string): string {
  try {
    return textOf(JSON.parse(`"${inner}"`)) ?? inner
  } catch {
    return inner
  }
}
