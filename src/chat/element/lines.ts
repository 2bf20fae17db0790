/*
 * Turns chat entries into lines for the list: a body, a time in seconds and, for messages, a group
 * with a key and a function that builds the block when asked. Notices carry no group. The setters
 * for notices and deleted messages work on a body that already exists, so a line can change in
 * place.
 */
import { markup } from '../../base/markup'
import { User } from '../../core/users/user'
import { session } from '../../gate/session'
import { setContent } from '../../lang/phrases'
import { icon } from '../../runtime/icons'
import { construct } from '../../runtime/kit/elements'
import { nowSeconds } from '../message'
import type { Line } from '../view/list'
import { makeBlock, makeBody, makeNick, setBodyText } from '../view/parts'
import { type ChatEntry, sourceColor } from './entry'

export interface EntryLine extends Line {
  readonly entry: ChatEntry
}

/** The line of a message; with a source its block tells which chat it is from. */
export function messageLine(entry: ChatEntry, source: string | undefined): EntryLine {
  const { time = nowSeconds(), html, text, seq, seed, serverseed, no, id: msgid, mine } = entry
  // An own line without an author gets the session's user, or an empty id when nobody is signed
  // in.
  const writer = entry.author ?? (mine ? { id: session.uid ?? '' } : undefined)
  const body = makeBody(writer, time, html ?? text, { seq, seed, serverseed, no, msgid })
  if (entry.type === 'deleted') showDeleted(body)
  const make = () => {
    if (!source) return makeBlock(writer, makeNick(writer))
    const label = construct('span.message_source')
    label.classList.toggle('message_to', mine === true)
    // The label may be a person's or a club's name, which makes no control.
    const name = (title: string) => setContent(label, `${mine ? '→' : ' ·'} ${title}`, { plainNames: true })
    const club = /^team_\d+$/.test(source) ? User.set(source) : undefined
    // A club is drawn at once, as '{Club}' if its name is unknown, and again when it has loaded.
    // "team_12" is taken for a club; "team_12a" is shown as it stands.
    const draw = () => name(club?.getShowName || (club ? '{Club}' : source))
    draw()
    if (club) void User.whenloaded(club.id)?.then(draw)
    const block = makeBlock(writer, mine ? undefined : makeNick(writer), label)
    block.style.setProperty('--source', sourceColor(source))
    block.classList.add('sourced')
    return block
  }
  // The source is part of the key, so one writer's lines from two chats do not share a key:
  // "17|team_12" differs from "17|".
  return { entry, body, time, group: { key: `${writer?.id ?? ''}|${source ?? ''}`, makeBlock: make } }
}

/** A notice; one that waits has a spinner until `setNotice` gives its outcome. */
export function noticeLine(entry: ChatEntry, isWaiting = false): EntryLine {
  const body = construct('.message_system')
  if (isWaiting) setContent(body, markup`<span class="chat_spinner"></span> ${entry.text}`)
  else setNotice(body, entry.text)
  return { entry, body, time: entry.time ?? nowSeconds() }
}

export const setNotice = (body: Element, text: string): void => setContent(body, markup`${icon('info')} ${text}`)

export function showDeleted(body: HTMLElement): void {
  body.classList.add('deleted')
  setBodyText(body, '{deleted}')
}
