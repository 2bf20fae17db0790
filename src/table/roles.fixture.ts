import { beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../base/bus'
import { core } from '../core/state'
import { acceptTopic, type FakePage, type FakeSocket, URL_A } from '../gate/gate.fixture'
import { livePage } from '../gate/page'
import { setUid } from '../gate/session'
import { wsGate } from '../gate/ws-gate'
import { defineModules, type ModuleTable } from '../runtime/modules/loader'
import { swiper } from '../runtime/shell/swiper'
import type { Game } from './game'
import { tableModules } from './modules'
import { picture, without } from './picture.fixture'
import { Vgame } from './vgame'
import '../styles/main.css'
import '../styles/game.css'
import '../styles/timer.css'

const page = livePage as unknown as FakePage
type Records = Readonly<Record<string, unknown>>

/** Who the user, 7, is at the table: what all are told of that, and the private parts that the service gives. */
export interface Role {
  uid?: string
  directs?: boolean
  game?: Records
  players?: string
  parts?: readonly string[]
}

export interface Trial {
  modules: ModuleTable
  roles: Readonly<Record<string, Role>>
  /** What stands at the table, whoever looks. */
  table: Records & { game: Records; players: string }
  /** What a private part holds: a seat's, or "kibi". */
  part(name: string): Records
  /** Resolves when the kind of the game is there. */
  ready(game: Game): unknown
}

class Service {
  readonly topic: string
  private records = new Map<string, unknown>()
  constructor(id: number) {
    this.topic = `game_${id}`
  }

  line(record: string, value: unknown): string {
    const text = typeof value === 'string' ? value : JSON.stringify(value)
    return `SET ${this.topic}${record.startsWith('#') ? '' : '.'}${record} ${text}`
  }

  /** All that a new follower is told. */
  tell(socket: FakeSocket): void {
    socket.receive(
      `TOPIC ${this.topic} SUBSCRIBED`,
      ...[...this.records].map(([record, value]) => this.line(record, value)),
    )
  }

  /** The records as they are from now on; gives the lines that tell of the changes. */
  change(records: Map<string, unknown>): { roles: string[]; parts: string[] } {
    const former = this.records
    this.records = records
    const isNew = ([record, value]: [string, unknown]) => JSON.stringify(former.get(record)) !== JSON.stringify(value)
    const lines = [...records].filter(isNew).map(([record, value]) => this.line(record, value))
    const partsOf = (all: Map<string, unknown>) =>
      new Set([...all.keys()].flatMap(key => /^#(\w+)/.exec(key)?.[1] ?? []))
    const closed = [...partsOf(former)].filter(part => !partsOf(records).has(part))
    return {
      roles: lines.filter(line => !line.includes('#')),
      parts: [
        ...closed.map(part => `TOPIC ${this.topic}#${part} UNSUBSCRIBED`),
        ...lines.filter(line => line.includes('#')),
      ],
    }
  }
}

function recordsOf({ table, part }: Trial, { game, players, parts = [] }: Role): Map<string, unknown> {
  const own = parts.flatMap(name =>
    Object.entries(part(name)).map(([record, value]): [string, unknown] => [`#${name}.${record}`, value]),
  )
  const all = { ...table, game: { ...table.game, ...game }, players: players ?? table.players }
  return new Map<string, unknown>([...Object.entries(all), ...own])
}

function signIn({ uid = '7', directs = false }: Role): void {
  setUid(uid, 'test')
  core.myTD = new Map(directs ? [['77', '1']] : [])
  Bus.fire(uid ? 'loggedin' : 'loggedout')
  Bus.fire('mytdchanged')
}

const idle = () => new Promise<void>(resolve => Bus.delay(() => resolve()))

let lastId = 100
let service = new Service(lastId)

/** The network is there whenever the gate dials. */
function answerSockets(): void {
  const openSocket = page.openSocket.bind(page)
  page.openSocket = (url, subprotocol) => {
    const socket = openSocket(url, subprotocol) as FakeSocket
    socket.onLine = line =>
      line === `SUBSCRIBE ${service.topic}` ? queueMicrotask(() => service.tell(socket)) : acceptTopic(socket, line)
    queueMicrotask(() => socket.open())
    return socket
  }
}

async function open(trial: Trial, role: Role): Promise<Vgame> {
  service = new Service(++lastId)
  service.change(recordsOf(trial, role))
  signIn(role)
  const vgame = new Vgame({ id: service.topic, type: 'game', clock: page.clock })
  const game = (await vgame.whenReady)!
  game.floatme()
  await trial.ready(game)
  return vgame
}

function prepare({ modules }: Trial): void {
  // A busy machine has no idle moments, and each of some thousand would wait for its time.
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run))
  defineModules({ ...tableModules, ...modules })
  const stack = swiper()
  stack.setParent(document.body)
  Object.assign(stack.holder.style, { width: '1000px', height: '700px' })
  vi.spyOn(wsGate, 'sendPlay').mockResolvedValue({ ok: true, action: 'continue' })
  vi.spyOn(wsGate, 'sendCommand').mockResolvedValue({ ok: true })
  answerSockets()
  wsGate.connect(URL_A)
}

/** These come and go by themselves. */
const PASSING = ['🛡️', '{Yourmove}']

/** The picture, what is explained, and what the page tells of cards that are not to be seen. */
const shown = () => [
  ...picture().filter(text => !PASSING.includes(text)),
  ...[...document.querySelectorAll<HTMLElement>('[data-bidno]')].map(
    ({ title, dataset: { bidno, expl } }) => `bid ${bidno} means ${title || expl}`,
  ),
  ...[...document.querySelectorAll<HTMLElement>('.solid_card')]
    .filter(({ style }) => style.visibility === 'hidden')
    .filter(({ dataset }) => dataset.owner || dataset.lastowner || dataset.ownhistory)
    .map(({ dataset }) => `the page tells of ${dataset.str}`),
]

/** Lets half a second of the table's time pass, and what follows from it. Flights and fades keep the browser's time. */
async function pass(): Promise<void> {
  await page.clock.advance(500)
  for (const motion of document.getAnimations()) {
    if (Number.isFinite(motion.effect?.getComputedTiming().endTime)) motion.finish()
  }
  await idle()
  await new Promise(requestAnimationFrame)
  await new Promise(resolve => setTimeout(resolve))
}

/** The picture once it has come to rest. */
async function atRest(): Promise<string[]> {
  let last = ''
  for (let same = 0; same < 3; ) {
    await pass()
    const now = JSON.stringify(shown())
    // What waits for its style sheet will be seen.
    same = now === last && !document.querySelector('[data-bare]') ? same + 1 : 0
    last = now
  }
  return JSON.parse(last)
}

const WAYS = ['role first', 'private parts first', 'line lost'] as const

async function become(trial: Trial, role: Role, way: (typeof WAYS)[number]): Promise<void> {
  const { roles, parts } = service.change(recordsOf(trial, role))
  if (way === 'line lost') {
    page.socket.drop()
    signIn(role)
    await page.clock.advance(6000)
    return
  }
  const steps = [() => signIn(role), () => page.socket.receive(...roles), () => page.socket.receive(...parts)]
  for (const step of way === 'role first' ? steps : steps.reverse()) {
    step()
    await idle()
  }
}

/** What differs at last from what is expected. */
async function differences(expected: readonly string[]) {
  for (let round = 0; ; round++) {
    const seen = shown()
    const [tooMuch, missing] = [without(seen, expected), without(expected, seen)]
    if (tooMuch.length + missing.length === 0) return undefined
    if (round === 30) return { tooMuch, missing }
    await pass()
  }
}

/**
 * For each pair of roles: whoever becomes the other one, or the other way round, sees at last what they would see if
 * they opened the table now. The test file has to mock `gate/page` with a `FakePage`.
 */
export function testRoles(trial: Trial): void {
  const names = Object.keys(trial.roles)
  const roleOf = (name: string) => trial.roles[name]!
  const fresh = new Map<string, string[]>()

  beforeAll(async () => {
    prepare(trial)
    // The first round only loads the modules.
    for (const name of [...names, ...names]) {
      const vgame = await open(trial, roleOf(name))
      fresh.set(name, await atRest())
      vgame.release()
    }
  })

  test.each(names.slice(1).map((name, at) => [name, names.slice(0, at + 1)] as const))(
    'a table changes with the role: %s, and to and fro %j',
    async (name, others) => {
      const vgame = await open(trial, roleOf(name))
      const failures: string[] = []
      for (const way of WAYS) {
        for (const next of others.flatMap(other => [other, name])) {
          await become(trial, roleOf(next), way)
          const wrong = await differences(fresh.get(next)!)
          if (wrong) failures.push(`${way}, to ${next}: ${JSON.stringify(wrong)}`)
        }
      }
      vgame.release()
      expect(failures).toEqual([])
    },
  )
}
