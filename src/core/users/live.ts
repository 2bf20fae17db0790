import { systemClock } from '../../base/clock'
import { faceUrl } from '../../base/domains'
import { database } from '../../base/indexed'
import { log } from '../../base/log'
import { hasHostedSignIn } from '../../base/params'
import { slot } from '../../base/slots'
import { listOf, recordOf, textOf } from '../../gate/read'
import { updateOrigin } from '../../runtime/badges/bindings'
import { setMagicUser } from '../../runtime/badges/player'
import type { HeadsAnswer, StoredUser, UserWorld } from './book'
import type { UserRecord } from './record'

const FACE_SIZE = 256

/** This device's copies of records, the service that describes people, and the page that shows them. */
export const userWorld: UserWorld = {
  clock: systemClock,
  store: database({ name: 'users', version: 3, stores: { users: null } })<StoredUser>('users'),
  fetchHeads: ids => (hasHostedSignIn() ? fetchHosted(ids) : fetchHeads(ids)),
  isHosted: hasHostedSignIn,
  faceAddress: pictureId => faceUrl(pictureId, FACE_SIZE).url,
  page: {
    nextFrame: run => void requestAnimationFrame(run),
    refresh: (itemid, fields) => updateOrigin(itemid, fields),
    redrawPicture,
    announce: (event, user) => void document.dispatchEvent(new CustomEvent(event, { detail: user })),
  },
}

async function fetchHeads(ids: readonly string[]): Promise<HeadsAnswer | undefined> {
  const reply = recordOf(await slot('API')?.('/get_head', { ids }, 'internal'))
  if (!reply.ok) return undefined
  const notfound = listOf(reply.notfound).flatMap(id => textOf(id) ?? [])
  return { heads: listOf(reply.result).map(recordOf), notfound }
}

/** Accounts of the hosted service; what it does not return it does not know. */
async function fetchHosted(ids: readonly string[]): Promise<HeadsAnswer | undefined> {
  const { data, error } = recordOf(await slot('hostedCall')?.('get_persons_by_ids', { ids }))
  if (error || !Array.isArray(data)) {
    const { message, status = 0 } = recordOf(error)
    log(`supa: get_persons_by_ids failed: ${message}`)
    // One bad id is refused with all others; what was lost is asked for again.
    return Number(status) >= 400 && Number(status) < 500 ? { heads: [], notfound: [] } : undefined
  }
  const heads = data.map(recordOf)
  const found = new Set(heads.map(({ id }) => textOf(id)?.toLowerCase()))
  return { heads, notfound: ids.filter(id => !found.has(id.toLowerCase())) }
}

/** Images that show the person draw the new picture; lists order their entries by who has one. */
function redrawPicture(user: UserRecord): void {
  for (const element of document.querySelectorAll<HTMLElement>(`[data-origin="${CSS.escape(user.itemid)}"]`)) {
    if (element instanceof HTMLImageElement) setMagicUser(element, user)
    else element.dataset.imgorder = user.imgorder
  }
}
