import { alterMirrorDomain } from '../../base/domains'
import type { Markup } from '../../base/markup'
import { hashOf } from '../../base/text'
import { recordOf, textOf } from '../../gate/read'
import { type ChatMessage, type Loose, readMessage, sentAt, type Writer, writerOf } from '../message'
import { modeOf, richText, safeRich } from '../rich-text'

type Carried =
  'id' | 'seq' | 'seed' | 'serverseed' | 'no' | 'type' | 'pos' | 'toplaces' | 'reply_to' | 'sender' | 'time'

/** A message as the chat element shows it. */
export type ChatEntry = { text: string } & Pick<ChatMessage, Carried> &
  Loose<{
    /** Shown instead of the text. */
    html: Markup
    /** An answer of the assistant with its links as they came: markup is never trusted to a store. */
    linked: string
    author: Writer
    mine: boolean
    /** The chat that it came from. */
    source: string
    /** With whom, in a private chat. */
    peer: string
    /** A notice in the middle of the list. */
    system: boolean
  }>

const SYSTEM = '1'

function carried(message: ChatMessage): ChatEntry {
  const { id, seq, seed, serverseed, no, type, pos, toplaces, reply_to, text = '' } = message
  const at = sentAt(message)
  const time = message.time ?? (at && Math.round(at / 1000))
  return { id, seq, seed, serverseed, no, type, pos, toplaces, reply_to, text, time }
}

/** The entry of a message that `chatapi` has normalised. */
export function toElementForm(message: ChatMessage): ChatEntry {
  const { f: id, nick, avatarid } = message
  return { ...carried(message), author: id ? { id, nick, avatarid } : undefined }
}

/** The entry of whatever came from outside: a topic, another part of the page, a store. Its markup is cleaned. */
export function normalizeWire(value: unknown): ChatEntry | undefined {
  const message = readMessage(value)
  if (!message) return undefined
  const given = recordOf(value)
  const author = readAuthor(given.author) ?? writerOf(message)
  const text = alterMirrorDomain(message.text ?? '')
  const mode = message.parse_mode ?? (author?.id === SYSTEM ? modeOf(text) : undefined)
  const isRich = text && (mode === 'html' || mode === 'markdown')
  return {
    ...carried(message),
    text,
    html: message.html ? safeRich(alterMirrorDomain(message.html)) : isRich ? richText(text, mode) : undefined,
    author,
    sender: message.sender,
    source: textOf(given.source),
    peer: textOf(given.peer),
    // What a person wrote passes neither as a notice nor as mine.
    ...(!author && { system: Boolean(given.system), mine: given.mine === true }),
  }
}

function readAuthor(value: unknown): Writer | undefined {
  const { id, nick, name, avatarid } = recordOf(value)
  const text = textOf(id)
  return text ? { id: text, nick: textOf(nick) ?? textOf(name), avatarid: textOf(avatarid) } : undefined
}

/** Records of a topic that are no lines have nothing to show. */
export const hasContent = ({ text, html, type }: ChatEntry): boolean => Boolean(text || html) || type === 'deleted'

/** For every label its own colour. */
export function sourceColor(label: string): string {
  return `hsl(${hashOf(label) % 360} 55% 45%)`
}
