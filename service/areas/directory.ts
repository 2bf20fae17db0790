/*
 * Answers lookups from the shared world: ids become short descriptions of people or clubs, and a
 * location becomes the item it leads to. No state is kept here, so each answer is worked out from
 * the world as it stands at the request. The assistant is described apart from the world's people,
 * because its description depends on the language asked for.
 */
import type { Answers, Area } from '../area'
import type { Service } from '../service'
import { DEMO_BALANCE, DEMO_CLUB } from '../world/clubs'
import { ROOMS } from '../world/rooms'
import { ASSISTANT, assistantFor } from './assistant'

/** Who is who, and what lies behind a name. */
export class Directory implements Area {
  constructor(private readonly service: Service) {}

  readonly answers: Answers = {
    '/get_head': ({ fields }) => {
      const { world } = this.service
      const ids = Array.isArray(fields.ids) ? fields.ids.map(String) : []
      // The map holds one entry per id, so an id asked for twice gives one head, while an unknown
      // one appears in `notfound` as often as it was asked.
      const heads = new Map(ids.map(id => [id, id === ASSISTANT.id ? assistantFor(fields.lang) : headOf(world, id)]))
      return { ok: true, result: [...heads.values()].filter(Boolean), notfound: ids.filter(id => !heads.get(id)) }
    },
    '/resolve': ({ fields }) => {
      const name = String(fields.location).toLowerCase()
      if (name === 'demo') return { ok: true, item: `team_${DEMO_CLUB}` }
      const room = ROOMS.find(({ location }) => location === name)
      const item = room ? `room_${room.id}` : name === 'spring' ? 'event_77' : undefined
      // A location that nobody knows gets an empty object without `ok`, not a refusal.
      return item ? { ok: true, item } : {}
    },
    '/getdomaininfo': () => ({ ok: true, root: 'C12' }),
  }
}

/** What is known of a person or a club, in short. */
function headOf({ people, clubs }: Service['world'], id: string): object | undefined {
  const club = clubs.find(club => id === `team_${club.id}`)
  if (club) {
    const { name, members, admins, currency, emblem } = club
    // For other clubs this is `false`, and spreading `false` adds no keys.
    const demo = club.id === DEMO_CLUB && { strid: 'demo', entrance_balance: DEMO_BALANCE }
    return {
      id,
      name,
      members: members.length,
      admins: admins.join(' '),
      currsymbol: currency,
      avatarid: emblem,
      ...demo,
    }
  }
  const person = people.get(id)
  if (!person) return undefined
  const { name, fio, country, face } = person
  return { id, showname: name, fio, country, ...(face && { avatarid: face, picture_id: face }) }
}
