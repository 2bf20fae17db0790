/*
 * Answers the client's commands from one table of handlers, each given the service, the command's
 * fields and the caller's id. Handlers about a table look it up first and answer `{Notfound}`
 * without it. Sitting and leaving change the world before the caller's plays are published.
 */
import type { Service } from './service'

type Fields = Record<string, string>

/** What the commands do; one that returns nothing is answered with "ok". */
export const COMMANDS: Record<string, (service: Service, fields: Fields, uid: string) => object | undefined> = {
  login: (_service, _fields, uid) => ({ ok: true, data: { uin: uid } }),
  logout: () => undefined,
  getstartplace: () => undefined,
  void: () => undefined,
  interact: () => undefined,
  bye: () => undefined,
  iamhere: () => undefined,
  register: () => undefined,
  getme(service, _fields, uid) {
    const account = service.accounts.get(uid)
    if (account) service.welcome(account)
    return undefined
  },
  askcome: (service, { item }) => (tableOf(service, item) ? { ok: true, allow: 1 } : notFound),
  // The table is checked before the person, so a guest who names an unknown table hears
  // `{Notfound}`, not `guest`. Without `place` the world gets undefined, not a number.
  sit(service, { item, place }, uid) {
    const table = tableOf(service, item)
    const person = service.world.people.get(uid)
    if (!table) return notFound
    if (!person) return { ok: false, errcode: 'guest' }
    if (!service.world.seatVisitor(table, person, place ? Number(place) : undefined))
      return { ok: false, error: '{Noseats}' }
    service.publishPlays(uid)
    return undefined
  },
  leave(service, { item }, uid) {
    const table = tableOf(service, item)
    if (!table) return notFound
    const place = table.seatOf(uid)
    if (place >= 0) service.world.stand(table, place)
    service.publishPlays(uid)
    return undefined
  },
}

/**
 * Standing below `COMMANDS` is fine, since handlers read it when called, after the module has
 * loaded.
 */
const notFound = { ok: false, error: '{Notfound}' }

/** A table is named by its item or by its bare number. */
const tableOf = (service: Service, item = '') => service.world.tables.get(Number(item.replace('game_', '')))
