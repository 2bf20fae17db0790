import type { IncomingMessage, Server, ServerResponse } from 'node:http'
import { WebSocketServer } from 'ws'
import { type Clock, type Random, seededRandom, systemClock } from '../src/base/clock'
import { messageOf } from '../src/base/failure'
import { type End, Scope } from '../src/base/scope'
import { DAY_MS } from '../src/base/time'
import { type Account, Accounts } from './accounts'
import { answerHttp } from './api'
import { type Area, type AreaClass, NOT_MINE } from './area'
import { AREAS } from './areas/all'
import type { Command } from './command'
import { GateConnection } from './gate'
import { isLocalHost, readHost } from './hosts'
import { Pictures } from './pictures/serve'
import { Switches } from './switches'
import { Topics } from './topics'
import { gatherCrowd } from './world/crowd'
import { Evening } from './world/evening'
import { ROOMS } from './world/rooms'
import { World } from './world/world'

export interface ServiceOptions {
  clock?: Clock
  random?: Random
  /** Gets every line of the log: faults of the client, above all. */
  log?(line: string): void
}

/** Topics that anybody may follow before they have records: who is where, and what people say of themselves. */
const PRESENCE = /^(?:hall|marker|ingame|chat|reger|user)_[\w-]+$|^user$/

/** Answers to commands that carry a mark are kept, so that a repeated one is not done twice. */
const KEPT_ANSWERS = 1000

/** With no more than these, nobody else (the development server) will answer an upgrade to another path. */
const OWN_UPGRADE_LISTENERS = 2

const MONTH = 30 * DAY_MS

/** The whole game service of one machine, in memory: gate, HTTP answers and the world behind them. */
export class Service {
  readonly topics = new Topics()
  readonly switches = new Switches()
  readonly pictures = new Pictures()
  readonly world: World
  readonly accounts: Accounts
  readonly clock: Clock
  readonly random: Random
  /** Ends with the service. */
  readonly scope = new Scope()
  readonly areas: readonly Area[]
  /** What clients did wrong, in their order: a good client leaves it empty. */
  readonly faults: string[] = []
  private readonly connections = new Set<GateConnection>()
  private readonly answers = new Map<string, string>()
  private readonly startedAt: number
  private endCrowd: End | undefined
  private readonly sockets = new WebSocketServer({
    noServer: true,
    handleProtocols: offered => (offered.has('simpleplay') ? 'simpleplay' : false),
  })

  constructor(private readonly options: ServiceOptions = {}) {
    this.clock = options.clock ?? systemClock
    this.startedAt = this.clock.now()
    this.random = options.random ?? seededRandom(7)
    this.world = new World(this.topics, this.clock, this.random)
    this.accounts = new Accounts(this.world.people.values())
    this.scope.add(new Evening(this.world).begin())
    this.topics.set('server', 'full', { name: 'local', releaseversion: '1.0', redirer: 'redirer' })
    this.topics.set('server', 'groupchat', 0)
    this.topics.set('core', 'full', { version: '1' })
    this.topics.set('core', 'media', { on: 1 })
    const aliases = Object.fromEntries(ROOMS.map(({ id, location }) => [location, `room_${id}`]))
    this.topics.setMap('aliases', 'all', { ...aliases, spring: 'event_77' })
    this.areas = AREAS.map(Kind => new Kind(this))
    for (const area of this.areas) area.start?.()
  }

  area<T extends Area>(Kind: AreaClass<T>): T {
    const found = this.areas.find(area => area instanceof Kind)
    if (!found) throw new Error(`${Kind.name} is not among the areas`)
    return found as T
  }

  /** What the areas offer under a name that came from outside, in their order. */
  offered<K extends 'commands' | 'answers' | 'calls' | 'controls'>(kind: K, name: string) {
    return this.areas.flatMap(area => {
      const table: Readonly<Record<string, unknown>> = area[kind] ?? {}
      return Object.hasOwn(table, name) ? [table[name] as NonNullable<Area[K]>[string]] : []
    })
  }

  get uptime(): number {
    return Math.round((this.clock.now() - this.startedAt) / 1000)
  }

  /** Takes the gate's websockets of an HTTP server, and leaves all others to whoever listens for them. */
  attach(server: Server): void {
    server.on('upgrade', (request, socket, head) => {
      // The server has let go of the socket: a reset that nobody hears would end the process.
      socket.on('error', () => socket.destroy())
      if (request.url?.split('?')[0] !== '/_connect') {
        if (this.areas.some(area => area.upgrade?.(request, socket, head))) return
        if (server.listenerCount('upgrade') === OWN_UPGRADE_LISTENERS) socket.end('HTTP/1.1 404 Not Found\r\n\r\n')
        return
      }
      // Browsers let any page of the web dial this machine.
      const { origin } = request.headers
      if (origin !== undefined && !isLocalHost(origin.replace(/^https?:\/\//, ''))) {
        socket.end('HTTP/1.1 403 Forbidden\r\n\r\n')
        return
      }
      if (request.headers['sec-websocket-protocol'] !== 'simpleplay') {
        this.fault('a websocket was opened without the subprotocol "simpleplay"')
        socket.end('HTTP/1.1 400 Bad Request\r\n\r\n')
        return
      }
      this.sockets.handleUpgrade(request, socket, head, webSocket => {
        const connection = new GateConnection(webSocket, this, readHost(request.headers.host).domain)
        this.connections.add(connection)
        webSocket.on('close', () => this.connections.delete(connection))
      })
    })
    // An address that cannot be read makes the server's other listeners throw.
    for (const event of ['request', 'upgrade']) {
      server.prependListener(event, (request: IncomingMessage) => {
        if (!URL.canParse(request.url ?? '', 'http://service')) request.url = '/_unreadable'
      })
    }
    server.on('close', () => this.end())
  }

  /** Answers the HTTP requests that are the service's; the others go on to the page's files. */
  readonly answer = (request: IncomingMessage, response: ServerResponse, next: () => void): void => {
    answerHttp(this, request, response).then(
      isAnswered => isAnswered || next(),
      error => {
        this.unanswered(request, request.url ?? '', error)
        if (!response.headersSent) response.writeHead(500)
        response.end()
      },
    )
  }

  /** Tells whoever runs the service something that a person would get in another way. */
  say(text: string): void {
    this.options.log?.(text)
  }

  fault(text: string): void {
    this.faults.push(text)
    this.options.log?.(`fault of the client: ${text}`)
  }

  /** What could not be answered is the client's fault, unless the page has gone while it asked. */
  unanswered({ errored }: IncomingMessage, what: string, error: unknown): void {
    if (!errored) this.fault(`${what}: ${messageOf(error)}`)
  }

  /** Why the person cannot follow the topic; undefined when they can. */
  refusal(topic: string, uid: string): 'DENIED' | 'NOTFOUND' | undefined {
    for (const area of this.areas) {
      const isAdmitted = area.admits?.(topic, uid)
      if (isAdmitted !== undefined) return isAdmitted ? undefined : 'DENIED'
    }
    return this.topics.has(topic) || PRESENCE.test(topic) ? undefined : 'NOTFOUND'
  }

  /** Does a command of a signed-in person. */
  command(command: Command & { verb: string }, uid: string): unknown {
    const scripted = this.switches.takeReply(command.type)
    if (scripted) return scripted.reply
    const isPlay = 'focus' in command.fields || 'interacted' in command.fields
    if ((command.verb === 'PLAY') !== isPlay) throw new Error('"focus" or "interacted" goes with PLAY, and only there')
    for (const run of this.offered('commands', command.type)) {
      const reply = run(command.fields, uid)
      if (reply !== NOT_MINE) return withoutOk(reply)
    }
    throw new Error('the service knows no such command')
  }

  /** Runs what carries a mark only the first time, and gives the same answer again. */
  once(mark: string | undefined, run: () => string): string {
    const known = mark && this.answers.get(mark)
    if (known) return known
    const answer = run()
    if (mark) this.answers.set(mark, answer)
    if (this.answers.size > KEPT_ANSWERS) this.answers.delete(this.answers.keys().next().value!)
    return answer
  }

  /** Fills the private and public records of a person who has just signed in. */
  welcome(account: Account): void {
    const { uid, crells, teams = {}, friends = [], hasPremium } = account
    const mine = `user#${uid}`
    this.topics.set(mine, 'crells', crells)
    this.topics.set(mine, 'pays', { premium: hasPremium ? this.clock.now() + MONTH : 0, halls: [] })
    this.topics.set(mine, 'allfriends', friends.join(' '))
    this.topics.set(mine, 'allmutes', '')
    this.topics.setMap(mine, 'myteams', teams)
    this.topics.set(mine, 'loots', [])
    const person = this.world.people.get(uid)
    if (person) this.world.publishFriends(person)
    else this.topics.setMap(mine, 'friendsonline', {})
    this.publishPlays(uid)
    this.topics.setMap(`user_${uid}`, 'regers', {})
    for (const area of this.areas) area.welcome?.(account)
  }

  /** The tables at which the person plays. */
  publishPlays(uid: string): void {
    const tables = [...this.world.tables.values()].filter(table => table.seatOf(uid) >= 0)
    // A table may be called by its number alone.
    const plays = tables.map(({ item, room, record: { group, id, withrobots } }) => [
      /[02468]$/.test(item) ? item.replace('game_', '') : item,
      { module: group, game: `${group}.${id}`, room: String(room.id), withrobots },
    ])
    this.topics.set(`user#${uid}`, 'plays', Object.fromEntries(plays))
  }

  /** Cuts all gate connections as a lost network does. */
  drop(): void {
    for (const connection of this.connections) connection.drop()
  }

  /** Closes all gate connections as a gate does that starts anew. */
  restart(): void {
    for (const connection of this.connections) connection.close(1001)
  }

  get connected(): number {
    return this.connections.size
  }

  /** A hall of very many restless tables, for tests under load; no tables send it home again. */
  gatherCrowd(tables = 500, perSecond = 50, isPlainList = false): void {
    this.endCrowd?.()
    this.endCrowd = tables > 0 ? gatherCrowd(this.world, tables, perSecond, isPlainList) : undefined
  }

  end(): void {
    this.gatherCrowd(0)
    this.scope.end()
    this.drop()
  }
}

/** What was done needs no "ok": the reply is empty, or says only what there is to say. */
function withoutOk(reply: object = {}): unknown {
  const { ok, ...rest } = reply as Record<string, unknown>
  if (ok !== undefined && ok !== true) return reply
  return Object.keys(rest).length > 0 ? rest : ''
}
