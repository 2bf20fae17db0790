import type { WebSocket } from 'ws'
import { messageOf } from '../src/base/failure'
import { parseCommand } from './command'
import { wireValue } from './lines'
import type { Service } from './service'
import type { Reader } from './topics'

/** A person's clubs are found so long after the rest, ms: the lobby stands by then. */
const CLUBS_TAKE = 700

/** How a line of the client must look, and what it does. The first word of a line picks its row. */
const LINES: Record<string, { form: RegExp; take(gate: GateConnection, fields: string[]): void }> = {
  SUBSCRIBE: { form: /^SUBSCRIBE ([^\s._][^\s.]*)$/, take: (gate, [topic]) => gate.subscribe(topic!) },
  UNSUBSCRIBE: { form: /^UNSUBSCRIBE ([^\s._][^\s.]*)$/, take: (gate, [topic]) => gate.unsubscribe(topic!) },
  PING: { form: /^PING -idle=(\d+)$/, take: gate => gate.time() },
  LOGIN: {
    form: /^LOGIN -tag=auth token=(\S+)(?: uuid=([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}))?$/,
    take: (gate, [token, uuid]) => gate.login(token!, uuid),
  },
  LOGOUT: { form: /^LOGOUT$/, take: gate => gate.logout() },
  CALL: {
    form: /^CALL -tag=(\d+)(?: -idemp=(\d+))? ([a-z]+\.[A-Za-z]+) (.*)$/,
    take: (gate, [tag, repeat, method, argument]) => gate.call(Number(tag), repeat, method!, argument!),
  },
}

/** One websocket of a client: reads its lines, answers them, and passes on the records that it follows. */
export class GateConnection implements Reader {
  /** The person that the connection signed in as; empty before. */
  uid = ''
  private lastTag = 0
  private lost = false
  private pending: string[] = []

  constructor(
    private readonly socket: WebSocket,
    private readonly service: Service,
    readonly domain: string,
  ) {
    socket.on('message', (data, isBinary) => this.receive(String(data), isBinary))
    socket.on('error', error => service.fault(`websocket: ${error.message}`))
    socket.on('close', () => service.topics.forget(this))
    this.time()
    this.hear(`SERVICE name="local" uptime=${service.uptime}`)
    this.hear('VERSION 1.0')
  }

  /** Sends a line; the lines of one turn travel as one message. */
  hear(line: string): void {
    if (this.pending.push(line) > 1) return
    queueMicrotask(() => {
      const lines = this.pending
      this.pending = []
      if (!this.isLost()) this.socket.send(`${lines.join('\n')}\n`)
    })
  }

  drop(): void {
    this.socket.terminate()
  }

  close(code: number): void {
    this.socket.close(code)
  }

  time(): void {
    this.hear(`TIME ${this.service.clock.now()}`)
  }

  subscribe(topic: string): void {
    const { topics } = this.service
    const refusal = this.refusal(topic)
    this.hear(`TOPIC ${topic} ${refusal ?? 'SUBSCRIBED'}`)
    if (!refusal) topics.follow(topic, this).forEach(line => this.hear(line))
  }

  unsubscribe(topic: string): void {
    this.service.topics.leave(topic, this)
    this.hear(`TOPIC ${topic} UNSUBSCRIBED`)
  }

  login(token: string, device = ''): void {
    const { switches, clock } = this.service
    const answer = () => {
      const account = switches.refuseLogin ? undefined : this.service.accounts.byToken(token, device)
      if (!account) {
        this.hear(`AUTH ${JSON.stringify({ error: switches.refuseLogin || 'bad token' })}`)
        return
      }
      if (this.uid !== account.uid) this.logout()
      this.uid = account.uid
      this.hear(`AUTH ${JSON.stringify({ uid: account.uid })}`)
      this.service.welcome(account)
      this.include(`user#${account.uid}`)
      this.include(`user_${account.uid}`)
      this.service.topics.privateLines(this).forEach(line => this.hear(line))
    }
    if (switches.authDelay > 0) clock.after(switches.authDelay, answer)
    else answer()
  }

  /** The private records stop; the person's public topic stays with its reader. */
  logout(): void {
    this.service.topics.leave(`user#${this.uid}`, this)
    this.uid = ''
  }

  call(tag: number, repeat: string | undefined, method: string, argument: string): void {
    if (tag > 0 && tag <= this.lastTag && !repeat) this.service.fault(`CALL -tag=${tag}: the tag was used before`)
    this.lastTag = Math.max(tag, this.lastTag)
    const answer = this.service.once(repeat && `${this.uid} ${repeat}`, () => this.run(method, argument))
    if (tag > 0) this.hear(`REPLY ${tag} ${answer}`)
  }

  /** The answer to a call as it stands after the tag. */
  private run(method: string, argument: string): string {
    const [, verb] = /^ludrano\.([A-Z]+)$/.exec(method) ?? []
    try {
      const [call] = this.service.offered('calls', method)
      if (call) return wireValue(call(argument, this.uid))
      if (!verb) throw new Error(`there is no service method ${method}`)
      // An empty argument behind the command leaves its blank.
      const command = parseCommand(argument.replace(/ $/, ''))
      if (!this.uid) throw new Error('nobody is signed in on this connection')
      return wireValue(this.service.command({ verb, ...command }, this.uid))
    } catch (error) {
      const reason = messageOf(error)
      this.service.fault(`${method} ${argument}: ${reason}`)
      return `error: ${reason}`
    }
  }

  private receive(message: string, isBinary: boolean): void {
    if (this.isLost()) return
    const line = message.replace(/\n$/, '')
    const [word = ''] = line.split(/\s/, 1)
    const row = Object.hasOwn(LINES, word) ? LINES[word] : undefined
    const fields = row?.form.exec(line)
    if (isBinary || line === message) this.service.fault(`no text line that ends in a line feed: ${message}`)
    else if (!row || !fields) this.service.fault(`not understood: ${line.replace(/token=\S+/, 'token=…')}`)
    else {
      try {
        row.take(this, fields.slice(1))
      } catch (error) {
        this.service.fault(`${word}: ${messageOf(error)}`)
      }
    }
  }

  /** A connection that has lost a line never works again: what follows would make no sense. */
  private isLost(): boolean {
    this.lost ||= this.service.switches.silent
    return this.lost
  }

  /** Why a topic cannot be followed; a person's private one is read by nobody else. */
  private refusal(topic: string): string | undefined {
    const owner = /^user#(.*)$/.exec(topic)?.[1]
    if (this.service.switches.takeNotFound(topic)) return 'NOTFOUND'
    if (owner !== undefined && owner !== this.uid) return 'DENIED'
    const refusal = this.service.refusal(topic, this.uid)
    if (refusal) return refusal
    return this.service.topics.isRead(topic, this) ? 'ALREADY' : undefined
  }

  private include(topic: string): void {
    this.hear(`TOPIC ${topic} INCLUDED`)
    const { topics, clock } = this.service
    const clubs = () => topics.lineOf(topic, 'myteams')
    for (const line of topics.follow(topic, this)) if (line !== clubs()) this.hear(line)
    if (!clubs()) return
    clock.after(CLUBS_TAKE, () => {
      const line = clubs()
      if (line && topics.isRead(topic, this)) this.hear(line)
    })
  }
}
