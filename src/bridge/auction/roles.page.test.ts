import { beforeAll, expect, test, vi } from 'vitest'
import { Bus } from '../../base/bus'
import type { Card } from '../../cards/deck/card'
import { pretendSheet } from '../../cards/deck/table.fixture'
import { cardsModules } from '../../cards/modules'
import { Cards } from '../../cards/tricks/cards'
import { DEAL } from '../../cards/tricks/cards.fixture'
import { core } from '../../core/state'
import { type FakePage, type FakeSocket, URL_A } from '../../gate/gate.fixture'
import { livePage } from '../../gate/page'
import { setUid } from '../../gate/session'
import { wsGate } from '../../gate/ws-gate'
import { defineModules } from '../../runtime/modules/loader'
import { swiper } from '../../runtime/shell/swiper'
import { tableModules } from '../../table/modules'
import { picture, without } from '../../table/picture.fixture'
import { Vgame } from '../../table/vgame'
import { bridgeModules } from '../modules'
import '../../styles/main.css'
import '../../styles/game.css'
import '../../styles/timer.css'
import '../../styles/cards.css'

vi.mock('../../gate/page', async () => {
  const { FakePage } = await import('../../gate/gate.fixture')
  return { livePage: new FakePage() }
})

const page = livePage as unknown as FakePage
type Records = Readonly<Record<string, unknown>>

/** Who the user is at the table: records that all are told, and those of the private parts. */
interface Role {
  uid?: string
  directs?: boolean
  game?: Records
  players?: string
  /** The private parts that the service gives. */
  parts: readonly string[]
}

const OTHERS = '101:Ann,102:Bob,104:Eve,105:Dan'
const ROLES: Readonly<Record<string, Role>> = {
  guest: { uid: '', parts: [] },
  watcher: { parts: [] },
  player: { players: '101:Ann,102:Bob,7:Me,105:Dan', parts: ['2'] },
  opponent: { players: '101:Ann,7:Me,104:Eve,105:Dan', parts: ['1'] },
  director: { directs: true, parts: ['0', '1', '2', '3'] },
  teacher: { game: { teaching: 1, teacher: '7', operator: '7' }, parts: ['0', '1', '2', '3'] },
  'watcher of all hands': { game: { kibi: 'nolimits' }, parts: ['kibi'] },
}

const NAMES = Object.keys(ROLES)

const bids = (seat: number) => ({ type: 'bridge', plno: seat, playfor: seat, first: 'c1', spec: 'pass' })

/** What stands at the table, whoever looks: one record of each kind that means more to some than to others. */
const TABLE = {
  state: 'bidding',
  hands: '?13,?13,?13,?13',
  deal: { number: 5, dealer: 0 },
  auction: '0c1,d1',
  auction_b: 'n1c1d1',
  bidexplain: [0, 'strong', 1, 'weak'],
  onebidbox: bids(2),
  onemove: { plno: 2, on: { plno: 2, cards: 'sa' } },
  waitcontinue: { type: 'continue' },
  bigstate: 'Wait',
  giveup: ',,1,',
  undo: 4,
  needsay: ',,TYP,',
  arrows: '2',
  waiting: '2',
}
const OWN = {
  bidbox: bids(2),
  move: { on: { plno: 2, cards: 'sahT' } },
  dialog: 'start',
  inquiry: { caption: 'Again?' },
  claim: '9.!?',
  bidexplain: [0, 'very strong'],
}
const partOf = (seat: number): Records => ({ [`${seat}_hand`]: DEAL[seat], ...(seat === 2 && OWN) })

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

function recordsOf({ game = {}, players = OTHERS, parts }: Role): Map<string, unknown> {
  const table = {
    id: 'BRIDGE',
    type: 'bridge',
    group: 'cards',
    chainid: 'bridge-imp',
    sides: 4,
    pairs: 1,
    tour: { id: '77' },
    ...game,
  }
  const secrets = parts.flatMap(part =>
    part === 'kibi'
      ? DEAL.map((hand, at): [string, unknown] => [`#kibi.${at}_hand`, hand])
      : Object.entries(partOf(Number(part))).map(([record, value]): [string, unknown] => [`#${part}.${record}`, value]),
  )
  return new Map<string, unknown>([...Object.entries({ game: table, players, ...TABLE }), ...secrets])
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
    socket.onLine = line => line === `SUBSCRIBE ${service.topic}` && queueMicrotask(() => service.tell(socket))
    queueMicrotask(() => socket.open())
    return socket
  }
}

async function open(role: Role) {
  service = new Service(++lastId)
  service.change(recordsOf(role))
  signIn(role)
  const vgame = new Vgame({ id: service.topic, type: 'game', clock: page.clock })
  const game = (await vgame.whenReady)!
  game.floatme()
  const cards = await vi.waitUntil(() => game.kind instanceof Cards && game.kind, { timeout: 30_000 })
  cards.reveal.revealFirstFrame('notest')
  return vgame
}

beforeAll(() => {
  // A busy machine has no idle moments, and each of some thousand would wait for its time.
  vi.stubGlobal('requestIdleCallback', (run: () => void) => setTimeout(run))
  pretendSheet()
  for (const table of [tableModules, cardsModules, bridgeModules]) defineModules(table)
  const stack = swiper()
  stack.setParent(document.body)
  Object.assign(stack.holder.style, { width: '1000px', height: '700px' })
  vi.spyOn(wsGate, 'sendPlay').mockResolvedValue({ ok: true, action: 'continue' })
  vi.spyOn(wsGate, 'sendCommand').mockResolvedValue({ ok: true })
  answerSockets()
  wsGate.connect(URL_A)
})

/** The picture, what is explained, and what the page tells of cards that are not to be seen. */
const shown = () => [
  ...picture().filter(text => text !== '🛡️'),
  ...[...document.querySelectorAll<HTMLElement>('[data-bidno]')].map(
    ({ title, dataset: { bidno, expl } }) => `bid ${bidno} means ${title || expl}`,
  ),
  ...[...document.querySelectorAll<Card>('.solid_card')]
    .filter(({ visible, dataset }) => !visible && (dataset.owner || dataset.lastowner || dataset.ownhistory))
    .map(({ str }) => `the page tells of ${str}`),
]

/** Lets half a second of the table's time pass, and what follows from it. */
async function pass(): Promise<void> {
  await page.clock.advance(500)
  await idle()
  await new Promise(resolve => setTimeout(resolve))
}

/** The picture once it has come to rest. */
async function atRest(): Promise<string[]> {
  let last = ''
  for (let same = 0; same < 3; ) {
    await pass()
    const now = JSON.stringify(shown())
    same = now === last ? same + 1 : 0
    last = now
  }
  return JSON.parse(last)
}

const WAYS = ['role first', 'private parts first', 'line lost'] as const

async function become(role: Role, way: (typeof WAYS)[number]): Promise<void> {
  const { roles, parts } = service.change(recordsOf(role))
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

/** What differs at last from what the role sees who opens the table. */
async function differences(name: string) {
  const expected = fresh.get(name)!
  for (let round = 0; ; round++) {
    const seen = shown()
    const [tooMuch, missing] = [without(seen, expected), without(expected, seen)]
    if (tooMuch.length + missing.length === 0) return undefined
    if (round === 30) return { tooMuch, missing }
    await pass()
  }
}

const fresh = new Map<string, string[]>()

beforeAll(async () => {
  // The first two only load the modules.
  for (const name of ['player', 'teacher', ...NAMES]) {
    const vgame = await open(ROLES[name]!)
    fresh.set(name, await atRest())
    vgame.release()
  }
})

test.each(NAMES.slice(1).map((name, at) => [name, NAMES.slice(0, at + 1)] as const))(
  '%s: whoever becomes %j, or the other way round, sees what they would see afresh',
  async (name, others) => {
    const vgame = await open(ROLES[name]!)
    const failures: string[] = []
    for (const way of WAYS) {
      for (const next of others.flatMap(other => [other, name])) {
        await become(ROLES[next]!, way)
        const wrong = await differences(next)
        if (wrong) failures.push(`${way}, to ${next}: ${JSON.stringify(wrong)}`)
      }
    }
    vgame.release()
    expect(failures).toEqual([])
  },
)
