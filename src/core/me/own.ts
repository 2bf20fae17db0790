import type { ObjectStore } from '../../base/indexed'
import { type OwnKeys, type Storage, stored } from '../../base/storage'
import { recordOf } from '../../gate/read'
import { isGuest, person, session } from '../../gate/session'

type Key = keyof OwnKeys & string
type Values = Readonly<Record<string, unknown>>

const places = stored as unknown as Storage<Record<string, string>>

/** Where the things of that person lie. */
const placeOf = (key: string, by: string | undefined): string => (by ? `${key}_${by}` : key)

export const keepOwn = (key: Key, values: object): boolean => places.setJson(placeOf(key, person()), values)

/** `join` lays a guest's beside what the person has who signs in; without it only who has nothing takes it over. */
export function ownOf(key: Key, join?: (mine: Values, guests: Values) => Values): Values {
  sortOut(key)
  const me = person()
  const mine = places.json(placeOf(key, me))
  const guests = me && places.json(key)
  if (!guests || (mine && !join)) return recordOf(mine)
  const all = mine && join ? join(recordOf(mine), recordOf(guests)) : recordOf(guests)
  if (keepOwn(key, all)) places.remove(key)
  return all
}

/** The same in a store of the browser's database, for what is too large for a text. `by`: whose it is. */
export const keepOwnIn = <T>(store: ObjectStore<T>, key: string, value: T, by: string | undefined): Promise<boolean> =>
  store.put(value, placeOf(key, by))

/** `inHand`: what the person goes on with, in place of what lies there. */
export async function ownIn<T>(
  store: ObjectStore<T>,
  key: string,
  join: (mine: T, guests: T) => T,
  inHand?: T,
): Promise<T | undefined> {
  const me = person()
  const [mine, guests] = await Promise.all([inHand ?? store.get(placeOf(key, me)), me ? store.get(key) : undefined])
  if (!guests) return mine
  const all = mine ? join(mine, guests) : guests
  if (await keepOwnIn(store, key, all, me)) await store.delete(key)
  return all
}

/** Older clients have one place for everybody, and write into the record whose it is. */
function sortOut(key: string): void {
  const { _of: by, ...values } = recordOf(places.json(key))
  if (by === undefined) return
  const isGuests = String(by).startsWith('-') || (isGuest() && by === session.uid)
  const place = placeOf(key, isGuests ? undefined : String(by))
  if (places.setJson(place, values) && place !== key) places.remove(key)
}
