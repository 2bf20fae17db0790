import { type StoredKeys, stored } from '../../base/storage'
import { recordOf } from '../../gate/read'
import { session } from '../../gate/session'

type Key = keyof StoredKeys & string

/** Keeps what the user has chosen, to offer it again: whom they played with, what they paid for. */
export const keepChoice = (key: Key, choice: object): boolean => stored.setJson(key, { ...choice, _of: session.uid })

/** What the user chose last time. Of a choice that somebody else made on this device nothing is told. */
export function lastChoice(key: Key): Readonly<Record<string, unknown>> {
  const { _of: owner, ...choice } = recordOf(stored.json(key))
  return owner === undefined || owner === session.uid ? choice : {}
}
