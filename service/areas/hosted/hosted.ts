/*
 * Emulates a hosted backend inside the local service. `serve` reads a request into a
 * `HostedRequest`, `answer` passes it to sign-in, functions, storage, procedures or tables by the
 * service named in the path, and `serve` writes the returned `HostedAnswer` with the cross-origin
 * headers. Sockets come in through `upgrade` instead and hear of club rows changed by
 * `hostedClub`. Users, posts, clubs and files live in memory for as long as the `Hosted` object
 * does.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import deployment from '../../../deployments/local.json'
import { matchesFilter, type Row } from '../../../src/editions/elements/rows'
import { listOf, recordOf } from '../../../src/gate/read'
import type { Area, Controls } from '../../area'
import { isLocalHost, readHost } from '../../hosts'
import { readBody } from '../../http'
import type { Service } from '../../service'
import { spellings } from '../../world/people'
import { ASSISTANT } from '../assistant'
import { eventOf } from '../deals/event'
import { libraryProcedures } from '../deals/library'
import { answerAuth } from './auth'
import { postProcedures } from './posts'
import { Realtime } from './realtime'
import { type HostedAnswer, type HostedRequest, refusal } from './request'
import { HostedUsers } from './users'

/**
 * Callers show this key in the `apikey` header, or in the address when they open the socket.
 */
const { key: KEY } = deployment.editions.ozvena.supabase
const PASS = 'local-pass'
const MOST_FOUND = 30

/** Stands in for the vendor's bot challenge, which everybody passes. */
const CHALLENGE = `window.turnstile = {
  render(container, options) { this.options = options; return 'widget' },
  reset() {},
  execute() { setTimeout(() => this.options.callback('test-token')) },
}`

/** Stands in for the operator's page, to which the sign-in window links. */
const PRIVACY = `<!doctype html><html lang="en"><meta name="viewport" content="width=device-width">
<meta name="color-scheme" content="light dark"><title>Privacy policy</title>
<body style="font: 1rem/1.5 system-ui; max-width: 36rem; margin: 2rem auto; padding: 1rem"><h1>Privacy policy</h1>
<p>This is the local service: it keeps what you tell it in memory, until it stops. A real site has its operator's policy here.`

const CLUBS: Row[] = [
  { id: 'riga', name: 'Riga Slam', city: 'Riga', country: 'LAT', fed_code: 'LV-04' },
  { id: 'finesse', name: 'The Finesse', city: 'Leeds', country: 'ENG' },
  { id: 'vilnius', name: 'Vilnius Bridge Club', city: 'Vilnius', country: 'LTU', fed_code: 'LT-01' },
]

/** Stands in for the hosted service on the host "hosted": sign-in, database, functions, storage and live changes. */
export class Hosted implements Area {
  private readonly users: HostedUsers
  private readonly library = libraryProcedures()
  private readonly posts = postProcedures()
  private readonly realtime = new Realtime()
  /**
   * Changes replace entries of this map, so `CLUBS` stays as the starting state.
   */
  private readonly clubs = new Map(CLUBS.map(club => [club.id, club]))
  private readonly files = new Map<string, { type: string; bytes: Buffer }>()

  constructor(private readonly service: Service) {
    this.users = new HostedUsers(service)
    // Lets the accounts turn a hosted token into an account; an expired or unreadable token gives
    // undefined.
    service.accounts.byHostedToken = token => this.users.accountOf(this.users.byToken(token))
    // Open sockets are cut when the service's scope ends.
    service.scope.add(() => this.realtime.end())
  }

  readonly controls: Controls = {
    /** Writes a row of the table "clubs"; one without a name is deleted. */
    hostedClub: (row: Row) => {
      // This must come before the map changes: once the row is set, `has` would be true and a new
      // club would be told as an UPDATE.
      this.realtime.tell('clubs', !row.name ? 'DELETE' : this.clubs.has(row.id) ? 'UPDATE' : 'INSERT', row)
      if (row.name) this.clubs.set(row.id, row)
      else this.clubs.delete(row.id)
    },
  }

  upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): boolean {
    // Without an address this is undefined, hence the `Boolean` below. A false result leaves the
    // socket untouched for another taker.
    const isMine = request.url?.startsWith('/realtime/v1/websocket') && request.url.includes(`apikey=${KEY}`)
    if (isMine) this.realtime.take(request, socket, head)
    return Boolean(isMine)
  }

  async serve(request: IncomingMessage, response: ServerResponse, url: URL): Promise<boolean> {
    const { headers: given, method = 'GET' } = request
    // Answered before the host is checked, so the page opens under whatever host name the request
    // carries.
    if (url.pathname === '/privacy') {
      response.writeHead(200, { 'Content-Type': 'text/html; charset=utf-8' }).end(PRIVACY)
      return true
    }
    if (readHost(given.host).label !== 'hosted') return false
    // "/auth/v1/token" gives the service "auth" and the path "token". An address of another shape
    // leaves both empty and, with a valid key, ends as an unknown table with 404.
    const [, service = '', path = ''] = /^\/(\w+)\/v\d\/(.*)/.exec(url.pathname) ?? []
    const bytes = await readBody(request)
    // An empty body would make `JSON.parse` throw, so it counts as no fields. Uploads that are not
    // JSON stay available as bytes in `body`.
    const fields =
      given['content-type']?.includes('json') && bytes.length > 0 ? recordOf(JSON.parse(String(bytes))) : {}
    // The whole header can be passed on, "Bearer " included, because `byToken` reads only the part
    // between the first two dots.
    const user = this.users.byToken(given.authorization ?? '')
    const asked = { method, path, query: url.searchParams, headers: given, body: bytes, fields, user }
    // A browser's preflight request does not carry the key itself, so it has to be answered before
    // `answer` checks for one.
    const { status = 200, headers, body } = method === 'OPTIONS' ? { status: 204 } : this.answer(service, asked)
    const { origin = '' } = given
    // The answer's own headers are spread last, so an image or a script can replace the JSON
    // content type.
    response.writeHead(status, {
      'Content-Type': 'application/json',
      ...(isLocalHost(origin.replace(/^https?:\/\//, '')) && { 'Access-Control-Allow-Origin': origin }),
      'Access-Control-Allow-Headers': given['access-control-request-headers'] ?? '',
      'Access-Control-Allow-Methods': 'GET, POST, PUT',
      'Access-Control-Expose-Headers': 'x-api-pass',
      ...headers,
    })
    // A missing body stays undefined through `JSON.stringify`, and the response ends empty, as 204
    // requires.
    response.end(body instanceof Buffer ? body : JSON.stringify(body))
    return true
  }

  private answer(service: string, request: HostedRequest): HostedAnswer {
    const { path, headers, method } = request
    if (service === 'turnstile') return { headers: { 'Content-Type': 'text/javascript' }, body: Buffer.from(CHALLENGE) }
    // Where the browser itself goes, it sends no key.
    const isOpen = path === 'authorize' || (service === 'storage' && method === 'GET')
    if (!isOpen && headers.apikey !== KEY) return refusal(401, 'No API key found in request')
    if (service === 'auth') return answerAuth(this.users, this.service.accounts, request)
    if (service === 'functions') return this.gateway(path.replace('api-gateway/', ''), request)
    if (service === 'storage') return this.storage(request)
    // Whatever service name is left counts as the database: "rpc/event_get" runs the procedure
    // `event_get`, and a plain path names a table.
    return path.startsWith('rpc/') ? this.procedure(path.slice(4), request.fields) : this.table(request)
  }

  private gateway(name: string, { user, fields, headers }: HostedRequest): HostedAnswer {
    if (name === 'secure_report_petition') return { body: { ok: true, issue_number: 42 } }
    if (name === 'auth_recent_get') {
      if (!user) return refusal(401, 'Not signed in')
      const companies = { k1: { players: ['17', '18', '19', '20'], at: '2026-01-01T10:00:00Z' } }
      return { body: { ok: true, data: user.person === '17' ? { server: { bridge: { companies } } } : {} } }
    }
    // Either the pass or the token from `CHALLENGE` is enough. The answer below hands out the
    // pass, so later calls can do without a challenge; `serve` exposes that header because a
    // script from another origin could not read it otherwise.
    if (headers['x-api-pass'] !== PASS && fields.turnstile_token !== 'test-token')
      return refusal(403, 'Bot check failed')
    if (name !== 'secure_get_person_affiliations') return refusal(404, `No function ${name}`)
    // An id without an account has no teams and gets an empty list. The team's id also serves as
    // its name.
    const clubs = Object.keys(this.service.accounts.get(String(fields.p_id))?.teams ?? {}).map(id => ({ id, name: id }))
    return { headers: { 'x-api-pass': PASS }, body: { clubs } }
  }

  private procedure(name: string, fields: HostedRequest['fields']): HostedAnswer {
    const { world, accounts } = this.service
    // Gives a row, or an empty array for somebody without a name, which `flatMap` then drops. A
    // name in the accounts goes before the one in the world.
    const rowOf = (id: string) => {
      const person = world.people.get(id)
      const display_name = id === ASSISTANT.id ? ASSISTANT.showname : (accounts.get(id)?.name ?? person?.name)
      if (!display_name) return []
      const [first_name, last_name] = display_name.split(' ')
      const known = { country: person?.country.toUpperCase(), avatarid: person?.face, is_bot: person?.isRobot }
      return { id, display_name, first_name, last_name, search_content: spellings(display_name), ...known }
    }
    // `hasOwn` keeps inherited names such as "toString" from being called as procedures.
    if (Object.hasOwn(this.library, name)) return { body: this.library[name]!(fields) }
    // These two return a complete answer, since they may refuse; the library's results still need
    // wrapping in `body`.
    if (name === 'publish_post' || name === 'post_get') return this.posts[name](fields)
    if (name === 'event_get') return { body: eventOf(fields.p_strid) ?? null }
    if (name === 'get_persons_by_ids') return { body: listOf(fields.p_ids).map(String).flatMap(rowOf) }
    if (name === 'report_missing_phrases') return { status: 204 }
    if (name !== 'search_person') return refusal(404, `Could not find the function ${name}`)
    const text = String(fields.p_search_text ?? '')
    // Only ids of the world's people are walked, so somebody known to the accounts alone is not
    // found here, though `get_persons_by_ids` returns them.
    const found = [...world.people.keys()]
      .flatMap(rowOf)
      .filter(row => !row.is_bot && row.search_content.includes(text))
    return { body: found.slice(0, MOST_FOUND) }
  }

  private table({ path, query }: HostedRequest): HostedAnswer {
    if (path !== 'clubs') return refusal(404, `Could not find the table ${path}`)
    // "city.desc" sorts by city, backwards: Vilnius, Riga, Leeds. Without an order the rows are
    // sorted by id.
    const [column = 'id', direction] = query.get('order')?.split('.') ?? []
    // The parameter's value lacks the word "or", which is put back in front of it for
    // `matchesFilter`.
    const rows = [...this.clubs.values()]
      .filter(row => matchesFilter(row, query.has('or') ? `or${query.get('or')}` : undefined))
      .sort((one, other) => String(one[column]).localeCompare(String(other[column])))
    return { body: direction === 'desc' ? rows.reverse() : rows }
  }

  private storage({ method, path, headers, body, user }: HostedRequest): HostedAnswer {
    // "object/public/a.png" and "object/a.png" both become "a.png", so a file is found by either
    // address.
    const name = path.replace(/^object\/(?:public\/)?/, '')
    const file = this.files.get(name)
    if (method === 'GET')
      return file ? { headers: { 'Content-Type': file.type }, body: file.bytes } : refusal(404, 'Not found')
    if (!user) return refusal(403, 'Not signed in')
    // An existing file is replaced only when the request asks for it with `x-upsert`.
    if (file && headers['x-upsert'] !== 'true') return refusal(409, 'The resource already exists')
    const type = headers['content-type'] ?? ''
    // Other types than these three images are kept as plain text, so an uploaded HTML file is
    // served as text and not as a page.
    this.files.set(name, { type: /^image\/(?:png|jpeg|webp)$/.test(type) ? type : 'text/plain', bytes: body })
    return { body: { Key: name } }
  }
}
