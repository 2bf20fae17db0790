/** How an address was dialled: by the start page, in a race of several, or alone. */
export type DialKind = 'early' | 'race' | 'dial'

/** Why a dial came to nothing. */
export type DialFailure = 'cutoff' | 'closed' | 'timeout' | 'error'

/**
 * One dial, handed back to the caller, who passes the same object to `opened`, `failed` and
 * `connected`. The list for the report holds that object too, so later changes show there.
 */
export interface Attempt {
  readonly url: string
  readonly how: DialKind
  readonly dialAt: number
  openAt: number | null
  handshakeMs: number | null
  failed: DialFailure | null
  /** It opened, but another socket was in use already. */
  lost: boolean
}

/**
 * Steps of a connection that are timed after its dial; each keeps its first time.
 */
type Mark = 'timeAt' | 'loginAt' | 'authAt' | 'firstDataAt' | 'readyAt'

/**
 * Holds copies of the attempt's times, so they outlive the attempt, which drops off the list after
 * ten more.
 */
interface ConnectionTimes extends Pick<Attempt, 'url' | 'how' | 'dialAt' | 'openAt' | 'handshakeMs'> {
  marks: Partial<Record<Mark, number>>
}

interface TopicTimes {
  readonly topic: string
  readonly calledAt: number
  dataAt: number | null
}

export interface TimingClock {
  /** Ms since the page began to load, or since whatever `origin` says. */
  now(): number
  /**
   * Goes into the report as `clock`, to tell what the times are counted from.
   */
  readonly origin: string
  readonly loadedAt: number
}

/**
 * Attempts and handshakes keep the latest and drop the oldest, while topics keep the first ones,
 * since those tell about the start.
 */
const KEPT_ATTEMPTS = 10
const KEPT_HANDSHAKES = 100
const KEPT_TOPICS = 8

/** When each step of connecting happened, for bug reports about slow starts. */
export class Timing {
  private connectAt: number | undefined
  private readonly attempts: Attempt[] = []
  private readonly handshakes: number[] = []
  private readonly topics: TopicTimes[] = []
  /**
   * The same object as `current` until a second connection comes, so the marks of the first one
   * land in both.
   */
  private first: ConnectionTimes | undefined
  private current: ConnectionTimes | undefined

  constructor(private readonly clock: TimingClock) {}

  connectCalled(): void {
    // Later calls of `connect` leave the first time standing.
    this.connectAt ??= this.clock.now()
  }

  /** A dial began, `age` ms ago when the start page did it. */
  attempt(url: string, how: DialKind, age = 0): Attempt {
    // With a clock at 500 and an age of 300 the dial counts from 200. If `opened` is then told an
    // age of 100, the socket opened at 400 and the handshake took 200 ms.
    const dialAt = this.clock.now() - age
    const attempt: Attempt = { url, how, dialAt, openAt: null, handshakeMs: null, failed: null, lost: false }
    this.attempts.push(attempt)
    if (this.attempts.length > KEPT_ATTEMPTS) this.attempts.shift()
    return attempt
  }

  opened(attempt: Attempt, age = 0): void {
    // A second call would enter the handshake twice and spoil the median.
    if (attempt.openAt !== null) return
    attempt.openAt = this.clock.now() - age
    attempt.handshakeMs = attempt.openAt - attempt.dialAt
    this.handshakes.push(attempt.handshakeMs)
    if (this.handshakes.length > KEPT_HANDSHAKES) this.handshakes.shift()
  }

  failed(attempt: Attempt, why: DialFailure): void {
    // The first reason stands, and a socket that did open is not a failed dial when it closes
    // later.
    if (attempt.openAt === null) attempt.failed ??= why
  }

  /** The attempt that became the connection. */
  connected({ url, how, dialAt, openAt, handshakeMs }: Attempt): void {
    // The times are copied here, so `opened` must come first; otherwise the handshake stays null
    // for this connection.
    this.current = { url, how, dialAt, openAt, handshakeMs, marks: {} }
    this.first ??= this.current
  }

  mark(mark: Mark): void {
    // Before the first connection there is nothing to mark, and a repeated step, such as the next
    // TIME, changes nothing.
    if (this.current) this.current.marks[mark] ??= this.clock.now()
  }

  topicAsked(topic: string): void {
    // A topic asked for again keeps its first time, and from the ninth on they are not followed.
    if (this.topics.length >= KEPT_TOPICS || this.topics.some(each => each.topic === topic)) return
    this.topics.push({ topic, calledAt: this.clock.now(), dataAt: null })
  }

  topicConfirmed(topic: string): void {
    // Marked for topics outside the kept eight as well: the first data of a connection may come
    // from one of those.
    this.mark('firstDataAt')
    const times = this.topics.find(each => each.topic === topic)
    if (times) times.dataAt ??= this.clock.now()
  }

  /** The connection can be used: gives the sentence for the log, once a connection. */
  ready(): string | undefined {
    // The mark doubles as the flag that the sentence was given; a new connection starts with empty
    // marks and gives its own.
    if (!this.current || this.current.marks.readyAt !== undefined) return undefined
    this.mark('readyAt')
    const { url, how, openAt, handshakeMs, marks } = this.current
    const seconds = ((marks.readyAt ?? 0) / 1000).toFixed(2)
    const time = since(openAt, marks.timeAt)
    const auth = since(marks.loginAt, marks.authAt)
    return (
      `connection ready ${seconds}s into the page (${how} ${url}): handshake ${whole(handshakeMs)}ms` +
      (time === null ? '' : `, first TIME +${time}ms`) +
      (auth === null ? '' : `, LOGIN→AUTH ${auth}ms`)
    )
  }

  /** All of it, in whole milliseconds; null for what did not happen. */
  timings() {
    // Measured on the first connection and the first topic: asked for at 100 and open at 140 gives
    // 40 ms that an earlier dial could have saved. A socket open before the question gives a
    // negative number, told as 0, and with either time missing the answer is null.
    const firstOpen = this.first?.openAt
    const firstTopic = this.topics[0]?.calledAt
    const saved = since(firstTopic, firstOpen)
    return {
      clock: this.clock.origin,
      libraryLoadedAt: whole(this.clock.loadedAt),
      connectCalledAt: whole(this.connectAt),
      first: summaryOf(this.first),
      current: summaryOf(this.current),
      handshake: spread(this.handshakes),
      firstSubscriptions: this.topics.map(({ topic, calledAt, dataAt }) => ({
        topic,
        calledAt: whole(calledAt),
        waitedMs: since(calledAt, dataAt),
      })),
      prewarmCouldSaveMs: saved === null ? null : Math.max(0, saved),
      attempts: this.attempts.map(({ url, how, dialAt, handshakeMs, failed, lost }) => ({
        url,
        how,
        dialAt: whole(dialAt),
        handshakeMs: whole(handshakeMs),
        failed,
        ...(lost && { lost }),
      })),
    }
  }
}

const whole = (ms: number | null | undefined) => (ms === null || ms === undefined ? null : Math.round(ms))

/**
 * Null when either end did not happen, so that a missing step is not read as 0 ms.
 */
const since = (from: number | null | undefined, to: number | null | undefined) =>
  from === null || from === undefined || to === null || to === undefined ? null : Math.round(to - from)

function summaryOf(times: ConnectionTimes | undefined) {
  if (!times) return null
  const { url, how, dialAt, openAt, handshakeMs, marks } = times
  return {
    url,
    how,
    dialAt: whole(dialAt),
    handshakeMs: whole(handshakeMs),
    timeMs: since(openAt, marks.timeAt),
    authMs: since(marks.loginAt, marks.authAt),
    firstDataMs: since(openAt, marks.firstDataAt),
    readyAt: whole(marks.readyAt),
    readyMs: since(dialAt, marks.readyAt),
  }
}

/**
 * Sorts a copy, because the original must stay in order of time for its oldest to be dropped. With
 * an even count the median is the upper of the middle two: of 10, 20, 30 and 40 it is 30.
 */
function spread(durations: readonly number[]) {
  if (durations.length === 0) return null
  const sorted = [...durations].sort((a, b) => a - b)
  return {
    count: sorted.length,
    minMs: whole(sorted[0]),
    medianMs: whole(sorted[Math.floor(sorted.length / 2)]),
    maxMs: whole(sorted.at(-1)),
  }
}
