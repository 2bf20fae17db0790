/*
 * Turns an uploaded picture into a club's emblem or the caller's own face, depending on the origin
 * named in the request. Only the picture's id is handled here, and the storage's approve and
 * cancel calls are merely acknowledged.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { type Answers, type Area, DENIED, NOT_FOUND } from '../../area'
import { readBody, sendJson } from '../../http'
import type { Service } from '../../service'
import { Clubs, runs } from './clubs'

/** Whose picture an uploaded one becomes. */
export class Uploads implements Area {
  constructor(private readonly service: Service) {}

  readonly answers: Answers = {
    '/upload': () => ({ ok: true }),
    '/newimage': ({ fields, uid }) => {
      // 'team_12' and 'team.12' both give the kind 'team' and the owner '12'; further parts are
      // dropped.
      const [kind, owner] = String(fields.origin).split(/[._]/)
      const [id, clubs] = [String(fields.id), this.service.area(Clubs)]
      if (kind === 'team') {
        const club = clubs.find(owner)
        if (!club || !runs(club, uid)) return club ? DENIED : NOT_FOUND
        clubs.change(club, { emblem: id })
      } else if (kind === 'user') {
        const person = this.service.world.people.get(uid)
        // People can change only their own picture, so the check must come before both writes
        // below.
        if (owner !== uid) return DENIED
        if (person) person.face = id
        // Without an account the id lands on a throwaway object instead of throwing.
        Object.assign(this.service.accounts.get(uid) ?? {}, { picture: id })
      }
      return { ok: true }
    },
  }

  /** The storage keeps every picture as it came, so there is nothing to approve or to cancel. */
  async serve(request: IncomingMessage, response: ServerResponse, { pathname }: URL): Promise<boolean> {
    if (!/^\/magicstorage\/(?:approve|cancel)\//.test(pathname)) return false
    await readBody(request)
    response.setHeader('Access-Control-Allow-Origin', '*')
    sendJson(response, {})
    return true
  }
}
