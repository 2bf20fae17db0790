import { listOf, recordOf, textOf } from '../../gate/read'
import { keyOf, legacyRecipient, parseKey } from '../api/keys'
import { chatTabStore } from '../tab-cache'

/** Whom a typed line goes to: a person, "team_12", "game_31", "room_9" or "friends". */
export interface Recipient {
  recipient: string
  title?: string | undefined
  /** "private", "team", "table", "room" or "friends". */
  kind?: string | undefined
  /** The one chat that the element is bound to. */
  key?: string | undefined
}

const RECENTS = 'ozuchat_recents'
const MAX_RECENTS = 5

function kindOf(recipient: string): string {
  if (recipient === 'friends') return 'friends'
  return recipient.startsWith('team_') ? 'team' : recipient.startsWith('game_') ? 'table' : 'room'
}

/** The chosen recipient, else the one that the element's attributes name. */
export function effectiveRecipient(chosen: Recipient | undefined, dataset: DOMStringMap): Recipient | undefined {
  const { key, title = '', recipient, recipientkind } = dataset
  if (key) {
    const { kind } = parseKey(key)
    return { recipient: legacyRecipient(key) || key, kind: { dm: 'private', event: 'room' }[kind] ?? kind, title, key }
  }
  if (chosen) return { ...chosen, kind: chosen.kind ?? kindOf(chosen.recipient), title: chosen.title ?? title }
  return recipient ? { recipient, kind: recipientkind ?? kindOf(recipient), title } : undefined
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
