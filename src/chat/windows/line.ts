/*
 * Turns a received message into the line that a window shows. `takenOf` first settles writer,
 * seat, ownership and recipient; `makeLine` then builds the body from that result and the finished
 * content, with a label when the line has a limited audience. The block with the writer's name is
 * only described here, by a key and a callback, so nothing is built for it until the callback
 * runs.
 */
import { asWritten, type Markup } from '../../base/markup'
import { phraseWith } from '../../base/text'
import { isFriend } from '../../core/core'
import { isMe } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { type ChatMessage, nowSeconds, readWriter, type Writer } from '../message'
import type { Line } from '../view/list'
import { makeBlock, makeBody, makeNick, setData } from '../view/parts'
import { type ChatTable, isSeated } from './table'

/** A message as a window has taken it. */
export type TakenMessage = ChatMessage & {
  text: string
  author: Writer
  mine: boolean
  receiver?: string | undefined
  recipient?: Writer | undefined
}

/**
 * `message` is a copy of `received` with fields added, so a number learned later has to be written
 * to both.
 */
export interface WindowLine extends Line {
  readonly message: TakenMessage
  /** As it came, for the stores. */
  readonly received: ChatMessage
}

const AUDIENCES = new Set(['opps', 'kibi', 'rho', 'lho', 'priv', 'room'])

export function takenOf(
  message: ChatMessage,
  author: Writer,
  text: string,
  table: ChatTable | undefined,
): TakenMessage {
  const recipient = readWriter(message.t)
  const seat = table?.getPlace(author.id) ?? -1
  // A seat told with the message wins over the one the writer has now; -1 becomes undefined, while
  // seat 0 stays.
  const pos = message.pos ?? (seat >= 0 ? seat : undefined)
  return { ...message, text, author, sender: author.id, mine: isMe(author.id), pos, recipient, receiver: recipient?.id }
}

/** Whom the line is for, seen from the user's seat; nothing for a line to everybody. */
function audienceOf({ type = '', mine, pos }: TakenMessage, table: ChatTable | undefined): string | undefined {
  const audience = type.toLowerCase()
  if (!AUDIENCES.has(audience)) return undefined
  // For a user in seat 0, another's "lho" line from seat 2 becomes "opp"; a watcher still sees
  // "lho".
  const isFromOpponent = isSeated(table) && !mine && pos !== table.myPlace && /^(?:rho|lho|opps)$/.test(audience)
  return isFromOpponent ? 'opp' : audience
}

export interface Surroundings {
  table: ChatTable | undefined
  /** Everybody in the chat reads every line. */
  isPrivateOrTeam: boolean
}

export function makeLine(
  message: TakenMessage,
  received: ChatMessage,
  content: string | Markup,
  around: Surroundings,
): WindowLine {
  const { time = nowSeconds(), no, author, pos, mine, recipient } = message
  const audience = around.isPrivateOrTeam ? undefined : audienceOf(message, around.table)
  const body = makeBody(author, time, content, { no, type: audience ?? message.type?.toLowerCase() })
  // Must come before the label is prepended, which would then be the first child.
  setData(body.firstElementChild as HTMLElement, { no })
  if (audience) {
    const label = construct('span.message_dest')
    const nick = audience === 'priv' && mine && recipient?.nick
    setContent(label, nick ? asWritten(nick) : audience === 'kibi' ? '{watchers}' : audience)
    body.prepend(label)
  }
  // The same writer in another seat gets another key.
  const group = { key: `${author.id}|${pos}`, makeBlock: () => blockOf(message, around.table) }
  return { message, received, body, time, group }
}

function blockOf({ author, pos, type, sendername, mine }: TakenMessage, table: ChatTable | undefined): HTMLElement {
  const hasSeat = pos !== undefined && pos >= 0
  // A given sender name wins; otherwise seats count from 0, so seat 0 gives the phrase 1.
  const nick = makeNick(
    author,
    sendername ? asWritten(sendername) : table && hasSeat ? phraseWith('Playerno', pos + 1) : '',
  )
  nick.classList.toggle('player', hasSeat)
  nick.classList.toggle('me', mine)
  nick.classList.toggle('friend', isFriend(author.id))
  const arrow = table && hasSeat && table.maxPlayers >= 2 ? `${table.arrowSymbol(pos)} ` : ''
  return makeBlock(author, arrow, type === 'td' ? '🔴 ' : '', nick)
}
