/*
 * Loads the clubs of the current user through the hosted service and tells whether that user
 * belongs to a tournament's club. One shared record, bound to a user id, serves all callers; for
 * another user, or before loading ends, myClubs gives undefined.
 */
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { User } from '../../core/users/user'
import { listOf, readText, recordOf } from '../../gate/read'
import { session } from '../../gate/session'
import type { TourRecord } from '../topic/records'

/** The clubs of a hosted account, id to name; asked for once for each user. */
let mine: { uin: string; loading: Promise<void>; clubs?: Map<string, string> } | undefined

export const myClubs = (): ReadonlyMap<string, string> | undefined =>
  mine?.uin === session.uid ? mine?.clubs : undefined

export async function loadMyClubs(): Promise<void> {
  const call = slot('hostedCall')
  const uin = session.uid
  if (!call || !uin) return
  if (mine?.uin !== uin) {
    const loading = call('secure_get_person_affiliations', { id: uin })
      .then(({ data, error }) => {
        if (error) throw new Error(error.message)
        const clubs = listOf(recordOf(data).clubs).map(recordOf)
        if (mine?.uin === uin)
          mine.clubs = new Map(clubs.map(club => [readText(club.id ?? club.club_id), readText(club.name)]))
      })
      .catch(failure => {
        log(`My clubs were not loaded: ${messageOf(failure)}`)
        mine = undefined
      })
    // Set before the callbacks above can run, as they wait for the current code to finish. Callers
    // arriving meanwhile await the same request.
    mine = { uin, loading }
  }
  await mine.loading
}

/** Whether the user is in the tournament's club; undefined while that is not known. */
export function isClubMember({ club, owner }: TourRecord): boolean | undefined {
  if (!club) return true
  const record = owner && User.getTeam(owner.tid)
  // The owner's team record decides when there is one; otherwise the loaded clubs do.
  return record ? Boolean(record.isMember) : myClubs()?.has(club.id)
}
