import { type Area, type Commands, NOT_FOUND } from '../area'
import type { Service } from '../service'

/** Coming to a table, sitting down and leaving. */
export class Tables implements Area {
  constructor(private readonly service: Service) {}

  readonly commands: Commands = {
    askcome: ({ item }) => (this.tableOf(item) ? { ok: true, allow: 1 } : NOT_FOUND),
    sit: ({ item, place }, uid) => {
      const table = this.tableOf(item)
      const person = this.service.world.people.get(uid)
      if (!table) return NOT_FOUND
      if (!person) return { ok: false, errcode: 'guest' }
      if (!this.service.world.seatVisitor(table, person, place ? Number(place) : undefined))
        return { ok: false, error: '{Noseats}' }
      this.service.publishPlays(uid)
      return undefined
    },
    leave: ({ item }, uid) => {
      const table = this.tableOf(item)
      if (!table) return NOT_FOUND
      const place = table.seatOf(uid)
      if (place >= 0) this.service.world.stand(table, place)
      this.service.publishPlays(uid)
      return undefined
    },
  }

  /** A table is named by its item or by its bare number. */
  private tableOf(item = '') {
    return this.service.world.tables.get(Number(item.replace('game_', '')))
  }
}
