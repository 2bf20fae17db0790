import type { IncomingMessage, ServerResponse } from 'node:http'
import { type Account, signInReply } from './accounts'
import { CONTROL_PATH, control } from './control'
import { isLocalHost, readHost } from './hosts'
import { sendJson } from './http'
import { sendPicture } from './pictures/serve'
import { type Question, readQuestion } from './question'
import type { Service } from './service'
import { CLUBS } from './world/clubs'
import { ROOMS } from './world/rooms'

/** Answers of the HTTP API by path. */
const ANSWERS: Record<string, (service: Service, question: Question) => object> = {
  '/signin'(service, question) {
    const account = accountOf(service, question)
    return account ? signInReply(account) : { error: '{Wrongpassword}' }
  },
  '/signout': () => ({ ok: true }),
  '/signup'(service, { fields }) {
    const { accounts } = service
    const address = String(fields.id).trim().toLowerCase()
    if (fields.phase === 'selectid') {
      if (accounts.bySignInId(address)) return { errors: { id: '{Addressistaken}' } }
      service.say(`a letter to ${address}: your code is ${accounts.invite(address)}`)
      return { ok: true }
    }
    if (fields.periodiccheck) return { ok: true }
    const account = accounts.confirm(address, String(fields.code))
    return account ? { ...signInReply(account), newphase: 'registered' } : { error: '{Wrongcode}' }
  },
  '/remind': ({ accounts }, { fields }) =>
    accounts.bySignInId(String(fields.id)) ? { ok: true } : { errors: { id: '{Notfound}' } },
  '/setmydata'({ accounts, world }, { fields }) {
    const uid = String(fields.authorization).split(':')[0]!
    const account = accounts.get(uid)
    if (!account) return { error: 'notauthorized' }
    accounts.choose(account, fields.data as Record<string, unknown>)
    const { name } = account
    world.people.set(uid, { country: '', face: '', fio: name, ...world.people.get(uid), id: uid, name })
    return { ok: true, uid, info: { showname: account.name }, needselect: account.needselect }
  },
  '/get_head'({ world }, { fields }) {
    const ids = Array.isArray(fields.ids) ? fields.ids.map(String) : []
    const heads = new Map(ids.map(id => [id, headOf(world.people, id)]))
    return { ok: true, result: [...heads.values()].filter(Boolean), notfound: ids.filter(id => !heads.get(id)) }
  },
  '/resolve'(_service, { fields }) {
    const name = String(fields.location).toLowerCase()
    const room = ROOMS.find(({ location }) => location === name)
    const item = room ? `room_${room.id}` : name === 'spring' ? 'event_77' : undefined
    return item ? { ok: true, item } : {}
  },
  '/getdomaininfo': () => ({ ok: true, root: 'C12' }),
  '/team_getuserlist'(_service, { fields }) {
    const club = CLUBS.find(({ id }) => id === Number(String(fields.team_id).replace('team_', '')))
    return club ? { ok: true, result: { users: club.members } } : { error: '{Notfound}' }
  },
  '/can_bugreport': () => ({ ok: true }),
  '/magicstorage/upload'({ pictures }, { fields }) {
    const stored = pictures.store(String(fields.image))
    return stored ?? { error: '{Unknownimageformat}' }
  },
  '/petition': () => ({ ok: true, pid: 42 }),
}

/** Answers a request that is the service's; false for all others. */
export async function answerHttp(
  service: Service,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  const { pathname } = new URL(request.url ?? '/', 'http://service')
  if (pathname === CONTROL_PATH) return control(service, request, response)
  if (request.method === 'GET') return sendPicture(service.pictures, pathname, response)
  const path = apiPath(request.headers.host, pathname.replace(/\/$/, ''))
  if (path === undefined || !['POST', 'OPTIONS'].includes(request.method ?? '')) return false

  allowOrigin(request, response)
  if (request.method === 'OPTIONS') {
    response.writeHead(204).end()
    return true
  }
  const answer = ANSWERS[path]
  if (!answer) service.fault(`POST ${path}: the service has no such request`)
  try {
    const question = await readQuestion(request)
    if (!isAuthorized(service, path, question)) sendJson(response, { error: 'notauthorized' })
    else sendJson(response, answer ? answer(service, question) : { error: '#unknown' })
  } catch (error) {
    service.fault(`POST ${path}: ${error instanceof Error ? error.message : error}`)
    sendJson(response, { error: '#badrequest' })
  }
  return true
}

/** The API is the whole host "api" of a domain, or the folder `/_api` of a page's own host. */
function apiPath(host: string | undefined, path: string): string | undefined {
  if (['api', 'testapi'].includes(readHost(host).label)) return path
  return path.startsWith('/_api/') ? path.slice(5) : undefined
}

function allowOrigin({ headers }: IncomingMessage, response: ServerResponse): void {
  const { origin = '' } = headers
  if (isLocalHost(origin.replace(/^https?:\/\//, ''))) response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Headers', 'Content-Type')
  response.setHeader('Access-Control-Max-Age', '600')
  response.setHeader('Vary', 'Origin')
}

/** False when a request comes in the name of a sign-in that does not hold (any more). */
function isAuthorized({ accounts }: Service, path: string, { fields, device }: Question): boolean {
  if (path.startsWith('/sign') || !fields.authorization) return true
  const [uid = '', token = ''] = String(fields.authorization).split(':')
  return accounts.byLongToken(uid, token, device) !== undefined
}

/** Who signs in: a device, a stored sign-in, or a name with its password. */
function accountOf({ accounts }: Service, { fields, device }: Question): Account | undefined {
  const { type, id, password, long_token: longToken, cookauthorization } = fields
  if (type === 'uuid') return accounts.guestOf(device)
  if (typeof cookauthorization === 'string') {
    const [uid = '', token = ''] = decodeURIComponent(cookauthorization).split(':')
    return accounts.byLongToken(uid, token, device)
  }
  if (typeof longToken === 'string') return accounts.byLongToken(String(id), longToken, device)
  return accounts.byPassword(String(id ?? ''), String(password ?? ''))
}

/** What is known of a person or a club, in short. */
function headOf(people: Service['world']['people'], id: string): object | undefined {
  const club = CLUBS.find(club => id === `team_${club.id}`)
  if (club) {
    const { name, members, currency, emblem } = club
    return { id, name, members: members.length, currsymbol: currency, avatarid: emblem }
  }
  const person = people.get(id)
  if (!person) return undefined
  const { name, fio, country, face } = person
  return { id, showname: name, fio, country, ...(face && { avatarid: face, picture_id: face }) }
}
