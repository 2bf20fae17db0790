import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { isMute } from '../../core/core'
import { flagOf, numberOf, recordOf, textOf } from '../../gate/read'
import { session } from '../../gate/session'
import { findAll } from '../../runtime/queries'
import { isPerson, otherOf, pairOf } from '../api/keys'

/** How a chat stands: how many messages it has, and how many of them were read. */
export interface ChatHead {
  me: string
  chatid: string
  /** The number of the newest message known. */
  messages: number
  lastreadno: number
  lastreceivedno?: number
  mute?: boolean
  /** The user has taken the chat out of the list. */
  deleted?: boolean
  lastmessage?: string
  /** In seconds, as is the age beyond which stored messages are not shown. */
  lastmessagetime?: number
  ttl?: number
}

/** By chat id; a window's head is the very object that stands here. */
export const heads = new Map<string, ChatHead>()

export const isTeamId = (chatid: string): boolean => chatid.startsWith('team_')

/** A private chat is named by the other person; one between two strangers has no name here. */
export function ownChatId(chatid: string | undefined): string | undefined {
  const pair = pairOf(chatid)
  return pair ? otherOf(pair) : chatid?.replace(/^team:/, 'team_')
}

export function headOf(chatid: string): ChatHead {
  let head = heads.get(chatid)
  if (!head) heads.set(chatid, (head = { me: session.uid ?? '', chatid, messages: 0, lastreadno: 0 }))
  return head
}

/** Somebody whom the user has blocked writes nothing that waits to be read. */
export const unreadOf = ({ chatid, messages, lastreadno }: ChatHead): number =>
  isMute(chatid) ? 0 : Math.max(0, messages - lastreadno)

/** Takes a head from the service or the store, unless the known one is newer. What was read stays read. */
export function mergeHead(value: unknown): ChatHead | undefined {
  const given = recordOf(value)
  const chatid = ownChatId(textOf(given.chatid))
  if (!chatid) return undefined
  const [messages = 0, read = 0, unread, ttl, time] = [
    'messages',
    'lastreadno',
    'unread',
    'ttl',
    'lastmessagetime',
  ].map(name => numberOf(given[name]))
  const head = headOf(chatid)
  if (head.messages > messages) {
    log(`chat ${chatid} failed to update. head.messages ${head.messages}>${messages}`)
    return undefined
  }
  head.messages = messages
  head.lastreadno = Math.max(head.lastreadno, unread === undefined ? read : messages - unread)
  if (ttl) head.ttl = ttl
  if (time) head.lastmessagetime = time
  if (typeof given.lastmessage === 'string') head.lastmessage = given.lastmessage
  for (const flag of ['mute', 'deleted'] as const) if (flag in given) head[flag] = flagOf(given[flag])
  return head
}

/** The chats of the list that have something unread; a table counts on its own button. */
export const unreadChatIds = (): string[] =>
  [...heads.values()]
    .filter(head => unreadOf(head) > 0 && (isPerson(head.chatid) || isTeamId(head.chatid)))
    .map(head => head.chatid)

export function updateAllUnread(): void {
  const ids = unreadChatIds()
  for (const { dataset } of findAll('.allunreadcount')) {
    dataset.badge = String(ids.length || '')
    dataset.ids = ids.map(id => ` ${id}`).join('')
  }
  Bus.fire('allunread', ids.length)
}

/** Each chat that gets news goes before all that had some. */
let badgeOrder = -2

export function showUnread(chatid: string, count: number, isNews: boolean): void {
  for (const card of findAll(`.unreadcounter[data-forchatid="${CSS.escape(chatid)}"]`)) {
    card.dataset.badge = String(count || '')
    if (isNews) card.style.order = String(--badgeOrder)
  }
}
