import { DAY_MS } from '../base/time'
import { flagOf, listOf, numberOf, recordOf, textOf } from '../gate/read'

/** Every field may be missing. */
export type Loose<T> = { [K in keyof T]?: T[K] | undefined }

/** A chat message as topics, replies and stores carry it. */
export type ChatMessage = Loose<{
  /** A key in service mode; else "17-18", "team_12", "game_31", or "1" for the system's notices. */
  chatid: string
  /** Its number in a legacy chat, from 1 and without gaps. */
  no: number
  /** Its number in a chat of the chat service. */
  seq: number
  /** In seconds. */
  time: number
  /** In milliseconds. */
  at: number
  id: string
  /** The writer, and the addressee at a table: "18:<avatar id>:Ann". */
  f: string
  t: string
  sender: string
  sendername: string
  avatarid: string
  nick: string
  text: string
  html: string
  parse_mode: string
  data: Readonly<Record<string, unknown>>
  /** How a transfer request was settled. */
  state: string
  messagetime: number
  /** The id that the writer's client gave it, and the one that the service gave. */
  seed: string
  serverseed: string
  /** At a table, whom it is for: "opps", "kibi", "priv" …; or "deleted". */
  type: string
  pos: number
  reply_to: string
  toplaces: readonly unknown[]
  readed: boolean
}>

export interface Writer {
  id: string
  avatarid?: string | undefined
  nick?: string | undefined
}

const TEXTS = 'chatid id f t sender sendername avatarid nick text html parse_mode state seed serverseed type reply_to'
const MOST_LINES = 2 ** 31
/** The user's clock may be days behind; a line from further ahead would stay below all that follow it. */
const AHEAD_MS = 30 * DAY_MS

/** A line's number: they are counted through, so no fraction or giant will do. */
function lineNumberOf(value: unknown): number | undefined {
  const number = numberOf(value) ?? -1
  return Number.isInteger(number) && number >= 0 && number < MOST_LINES ? number : undefined
}

/** A moment that comes in units of so many ms. */
function momentOf(value: unknown, unit: number): number | undefined {
  const moment = numberOf(value) ?? -1
  return moment >= 0 && moment * unit < Date.now() + AHEAD_MS ? moment : undefined
}

/** A bare text is a message with only that text; what is neither text nor record is none. */
export function readMessage(value: unknown): ChatMessage | undefined {
  if (typeof value === 'string') return { text: value }
  if (typeof value !== 'object' || value === null) return undefined
  const given = recordOf(value)
  const fields = [
    ...TEXTS.split(' ').map(name => [name, textOf(given[name]) || undefined]),
    ...['no', 'seq'].map(name => [name, lineNumberOf(given[name])]),
    ...['time', 'messagetime'].map(name => [name, momentOf(given[name], 1000)]),
    ['at', momentOf(given.at, 1)],
    ['pos', numberOf(given.pos)],
    ['data', given.data ? recordOf(given.data) : undefined],
    ['toplaces', given.toplaces === undefined ? undefined : [given.toplaces].flat()],
    ['readed', flagOf(given.readed) || undefined],
  ]
  return Object.fromEntries(fields.filter(([, field]) => field !== undefined))
}

/** A record holds one message or a list of them. */
export const eachOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? listOf(value) : [value])

/** Reads "18:<avatar id>:Ann". */
export function readWriter(text: string | undefined): Writer | undefined {
  const [id, avatarid, nick] = text?.split(':') ?? []
  return id ? { id, ...(avatarid && { avatarid }), ...(nick && { nick }) } : undefined
}

export const writerOf = ({ f, sender }: ChatMessage): Writer | undefined => readWriter(f ?? sender)

/** When it was sent, in milliseconds; an id of thirteen digits is that moment. */
export function sentAt({ at, time, id }: ChatMessage): number | undefined {
  return at ?? (time ? time * 1000 : Number(id) > 999_999_999_999 ? momentOf(id, 1) : undefined)
}

export const nowSeconds = (): number => Math.floor(Date.now() / 1000)

/** The message with its writer taken apart, and with a moment and an id in any case. */
export function normalize(value: unknown, key?: string): ChatMessage | undefined {
  const message = readMessage(value)
  if (!message) return undefined
  const { id: f, ...writer } = writerOf(message) ?? {}
  const chatid = key ?? message.chatid
  const at = sentAt(message) ?? Date.now()
  return { ...message, ...writer, chatid, f, at, id: message.id ?? `${chatid}/${at}/${f ?? ''}` }
}
