import type { Recipient } from '../../core/addressee'
import { listOf, recordOf, textOf } from '../../gate/read'
import { keyOf, legacyRecipient, parseKey } from '../api/keys'
import { chatTabStore } from '../tab-cache'

const RECENTS = 'ozuchat_recents'
const MAX_RECENTS = 5

export function kindOf({ kind, recipient }: Recipient): string {
  if (kind) return kind
  if (recipient === 'friends') return 'friends'
  return recipient.startsWith('team_') ? 'team' : recipient.startsWith('game_') ? 'table' : 'room'
}

/** The chat that an element is bound to, or the place that its attributes name. */
export function placeOf({ key, title = '', recipient, recipientkind }: DOMStringMap): Recipient | undefined {
  if (!key) return recipient ? { recipient, kind: recipientkind, title } : undefined
  const { kind } = parseKey(key)
  return { recipient: legacyRecipient(key) || key, kind: { dm: 'private', event: 'room' }[kind] ?? kind, title, key }
}

export const bareId = (recipient: string): string => recipient.replace(/^(?:team|game)_/, '')

/** The key by which the chat service knows the recipient; rooms and friends go through the game service. */
export function serviceKeyOf({ recipient, kind }: Recipient): string | undefined {
  if (kind === 'table' || kind === 'team') return `${kind}:${bareId(recipient)}`
  return kind === 'private' ? keyOf(recipient) : undefined
}

export function readRecipient(value: unknown): Recipient | undefined {
  const { recipient, title, kind, key } = recordOf(value)
  return recipient
    ? { recipient: String(recipient), title: textOf(title), kind: textOf(kind), key: textOf(key) }
    : undefined
}

/** The people whom the user has last written to in this tab, newest first. */
export const recents = {
  all: (): Recipient[] =>
    listOf(chatTabStore.json(RECENTS))
      .flatMap(value => readRecipient(value) ?? [])
      .map(person => ({ ...person, kind: 'private' })),
  add(person: Recipient): void {
    const all = [person, ...recents.all().filter(other => other.recipient !== person.recipient)]
    chatTabStore.setJson(
      RECENTS,
      all.slice(0, MAX_RECENTS).map(({ recipient, title }) => ({ recipient, title })),
    )
  },
  clear: (): void => chatTabStore.remove(RECENTS),
}
