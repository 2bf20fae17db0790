import { parseJSON5 } from './json5'

/** Cuts at the first blank: "room_9.full {…}" gives the key and the value. Without a blank the rest is empty. */
export function splitFirstSpace(text: string): [word: string, rest: string] {
  const blank = text.indexOf(' ')
  return blank < 0 ? [text, ''] : [text.slice(0, blank), text.slice(blank + 1)]
}

/** "game_31.plrs.0" is the record "plrs.0" of the topic "game_31"; "game_31" alone is a topic. */
export function splitKey(key: string): [topic: string, record: string] {
  const dot = key.indexOf('.')
  return dot < 0 ? [key, ''] : [key.slice(0, dot), key.slice(dot + 1)]
}

/** Takes the words "-name=value" from the start of a text; what is left is the payload. */
export function parseFlags(text: string): { flags: ReadonlyMap<string, string>; payload: string } {
  const flags = new Map<string, string>()
  let payload = text
  while (payload.startsWith('-')) {
    const [word, rest] = splitFirstSpace(payload)
    const equals = word.indexOf('=')
    if (equals < 0) break
    flags.set(word.slice(1, equals), word.slice(equals + 1))
    payload = rest
  }
  return { flags, payload }
}

/** Topics that live in this page only. */
export const isLocal = (topic: string): boolean => topic.startsWith('_')

const OPENING = new Set<string | undefined>(['{', '[', '"', "'"])
const CONTROLS = /[\0-\x1f\x7f]/g
/** Every control character but the tab. */
const BREAKS_LINE = /[\0-\x08\x0a-\x1f]/

/** A value as it stands on the wire: structured data when it looks like it and can be read, else the text itself. */
export function decodeValue(text: string): unknown {
  if (!text) return null
  if (!OPENING.has(text[0])) return text
  try {
    return parseStructure(text)
  } catch {
    return text
  }
}

/** Reads strict JSON or its relaxed form; throws when it is neither. */
export function parseStructure(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return parseJSON5(text)
  }
}

/** A call's argument for the wire; what is written never breaks the line. */
export function encodeValue(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value === 'object') return JSON.stringify(value)
  const text = String(value)
  return OPENING.has(text[0]) || BREAKS_LINE.test(text) ? JSON.stringify(text) : text
}

/** The text for a log, control characters shown as <U+000A>. */
export function visibleControls(text: string): string {
  return text.replace(CONTROLS, character => {
    const code = character.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')
    return `<U+${code}>`
  })
}

/** A failure in words. A socket's error event tells next to nothing: the browser keeps the reason from the page. */
export function describeError(error: unknown): string {
  if (error instanceof Error) return `${error.name || 'Error'}: ${error.message}`
  const event = (error ?? {}) as { type?: unknown; code?: unknown; reason?: unknown }
  if (typeof event.type !== 'string') return String(error)
  const code = typeof event.code === 'number' ? ` code=${event.code}` : ''
  const reason = typeof event.reason === 'string' && event.reason ? ` reason=${event.reason}` : ''
  return `${event.type}${code}${reason} (no further detail — the browser withholds it for WebSocket errors)`
}
