import type { End, Scope } from '../base/scope'

/** One change of a topic's records, as every handler gets it. */
export interface Change {
  /** `snapshot` repeats what the mirror holds already; `send` is an event that is not kept; `done` is a topic's end. */
  type: 'set' | 'mset' | 'snapshot' | 'push' | 'del' | 'send' | 'done'
  /** The record's name; null when a whole topic was emptied; "DONE" at a topic's end. */
  minor: string | null
  value: unknown
  /** On `push`: elements of the list were missed before this one. */
  gap?: boolean
  /** The seat or person that the change is private to, when it came from `<topic>#<secret>`. */
  secret?: string
  /** For parsers of a mask: what follows the mask's prefix in the topic's name. */
  postfix?: string
  /** For handlers of the local topic `_command`: where the record came from. */
  topic?: string
}

/**
 * Gets a record's new value. Values come from outside: texts (numbers too: "5"), null, or what structured text held;
 * a map record is a `Map<string, string>`. Read them with the functions of `read.ts`.
 */
export type RecordHandler = (value: unknown, minor: string | null, change: Change) => void

/** Handlers by record name; a topic's end comes under the name `DONE`. */
export interface RecordHandlers {
  readonly [record: string]: RecordHandler | readonly RecordHandler[] | undefined
}

export type Handler = RecordHandler | readonly RecordHandler[] | RecordHandlers

/** A topic that somebody holds. Whoever subscribed releases it: `scope.add(handle.release)`. */
export interface Subscription {
  readonly topic: string
  /** The record, when only one was subscribed. */
  readonly minor: string | undefined
  /** The topic's live records; the same object for as long as the topic is held. */
  readonly state: Readonly<Record<string, unknown>>
  /** The value of `record`, or of the subscribed one. */
  get(record?: string): unknown
  getMap(record?: string): ReadonlyMap<string, string> | undefined
  readonly release: End
}

export interface CallOptions {
  /** How long to wait for the reply; 0 waits for ever. Default 15000. */
  timeoutMs?: number
  /** The call may go out while nobody is signed in. */
  allowAnonymous?: boolean
  /** Expect no reply: gives at once whether the call was written. */
  noReply?: boolean
  /** The call survives a lost connection; the service does it once however often it is written. */
  retry?: boolean
  /** How long it may wait for the line before it is written at all; as long as for the reply unless given. */
  patienceMs?: number | undefined
  /** Whose call it is, when it was made earlier than it is handed in. */
  owner?: string | undefined
  /** When it was made, ms, if earlier than it is handed in. */
  madeAt?: number | undefined
  /** The moment that the call belongs to: one that was not written before its end never is. */
  within?: Scope | undefined
}

/** What the game service answered to a command; each command adds fields of its own. */
export interface Reply {
  ok?: unknown
  error?: string | undefined
  data?: unknown
  /** The whole answer, when it was a bare word or nothing (""). */
  word?: string
  /** Why there is no answer. The service's own words for the user stand in `error`. */
  failure?: string
  readonly [field: string]: unknown
}

export interface SendOptions {
  /**
   * What the user sees of the outcome; everything unless given. "reply": not that none came, for what the client asks
   * by itself. "effects": what the reply asks for (a jump, the shop, a question), but no error. "nothing": whoever
   * sends it shows the reply.
   */
  shows?: 'reply' | 'effects' | 'nothing' | undefined
  /** The moment that the command belongs to: one that was not written before its end never is. */
  within?: Scope | undefined
  /** How long the command may wait for the line. Then it is given up, and the user told. */
  patienceMs?: number | undefined
}

export type Phase =
  'idle' | 'target' | 'racing' | 'connecting' | 'authenticating' | 'online' | 'waiting' | 'sick' | 'offline'

export type PhaseDetail = Readonly<Record<string, unknown>> | null

export interface ConnPhase {
  phase: Phase
  detail: PhaseDetail
  /** The socket is open, whatever the phase. */
  online: boolean
}

export interface Target {
  url: string
  priority: number
}

export type AuthEvent =
  | { ok: true; uid: string | undefined; token: string; error?: undefined }
  | { ok: false; error: string; uid?: undefined; token?: undefined }

export interface Anomaly {
  code: string
  message: string
  detail: Readonly<Record<string, unknown>> | null
  count: number
  at: number
  phase: Phase
  connected: boolean
  authed: boolean
  url: string | null
}

/** What `on` tells of. */
export interface GateEvents {
  connecting: Target
  open: Target
  close: { code: number }
  error: { error: unknown; url: string | undefined }
  progress: ConnPhase
  auth: AuthEvent
  /** The user is about to be signed out: the last moment for what only they may tell the service. */
  leaving: undefined
  sent: string
  receive: string
  status: { topic: string; event: string }
  calltime: { tag: number; ms: number }
  /** The service's clock less ours, each time that it is measured. */
  clockoffset: number
  version: string
  service: Record<string, string>
  change: { topic: string; change: Change }
  handlererror: { error: unknown; minor: string | null; value: unknown }
  anomaly: Anomaly
  orphanreply: { tag: number; issued: boolean; value: string }
  speedtest: { url: string; ms: number }
  sick: { reason: string }
}

/** A token, or what gives one when it is needed. */
export type TokenSource = string | (() => string | null | undefined | Promise<string | null | undefined>)

/** Where the gate may connect: one address, or several with their priorities. */
export type Targets = TargetGiven | readonly (TargetGiven | null | undefined)[] | null | undefined
export type TargetGiven = string | { url?: string; priority?: number }
