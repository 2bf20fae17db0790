import { session } from '../../gate/session'

/** Names a chat: "dm:17:18", "table:77", "team:12", "room:9", "event:57", "system". */
export type ChatKey = string

export function parseKey(key: ChatKey): { kind: string; id: string } {
  const [kind = '', ...rest] = key.split(':')
  return { kind, id: rest.join(':') }
}

/** The key of an item ("game_77") or of a person. */
export function keyOf(given: string | number | undefined, me = session.uid): ChatKey | undefined {
  const text = String(given ?? '')
  if (!text || text.includes(':')) return text || undefined
  const [, kind, id] = /^(game|team|room|event)_(.+)$/.exec(text) ?? []
  return kind ? `${kind === 'game' ? 'table' : kind}:${id}` : `dm:${me ?? ''}:${text}`
}

export function dmPeer(key: ChatKey, me = session.uid): string | undefined {
  const { kind, id } = parseKey(key)
  return kind === 'dm' ? id.split(':').find(part => part !== me) : undefined
}

/** Whom the chat command of the game service is addressed to. */
export function legacyRecipient(key: ChatKey, me = session.uid): string | undefined {
  const { kind, id } = parseKey(key)
  if (kind === 'dm') return dmPeer(key, me)
  return kind === 'team' || kind === 'room' ? `${kind}_${id}` : id
}

export function topicOf(key: ChatKey, isService: boolean): string | undefined {
  const { kind, id } = parseKey(key)
  if (kind === 'dm' || kind === 'system') return '_me'
  if (kind === 'table') return isService ? `game_${id}#chat` : `game_${id}`
  if (kind === 'team') return `team_${id}#chat`
  return kind === 'room' || kind === 'event' ? `chat_${kind}_${id}` : undefined
}

/** Guests have negative ids, members of the hosted service uuids. */
const PERSON = String.raw`-?\d+|[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}`
const ONE = new RegExp(`^(?:${PERSON})$`)
const TWO = new RegExp(`^(${PERSON})-(${PERSON})$`)

export const isPerson = (id: string): boolean => ONE.test(id)

/** The two people of a private chat, named "17-18" or "dm:17:18". */
export function pairOf(chatid: string | undefined): string[] | undefined {
  return (TWO.exec(chatid ?? '') ?? /^dm:([^:]+):([^:]+)$/.exec(chatid ?? ''))?.slice(1)
}

/** The other one of a private chat; nobody when the chat is not mine. */
export function otherOf(pair: readonly string[], me = session.uid): string | undefined {
  return me && pair.includes(me) ? (pair.find(id => id !== me) ?? me) : undefined
}

/** Whether a record with this `chatid` is of the key's chat: one topic may carry many chats. */
export function belongsTo(key: ChatKey, chatid: string | undefined): boolean {
  if (!chatid || chatid === key) return true
  const [mine, theirs] = [pairOf(key), pairOf(chatid)]
  if (mine) return mine.sort().join() === theirs?.sort().join()
  // The game service names a chat as its command does, or by its item.
  return !theirs && (chatid === legacyRecipient(key) || keyOf(chatid) === key)
}
