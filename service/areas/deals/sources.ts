import { seededRandom } from '../../../src/base/clock'
import { PACK, readHand, SEATS } from '../../../src/cards/deal/cards'
import { shuffle } from '../../../src/dds/dealing'
import { recordOf, textOf } from '../../../src/gate/read'
import { type Answers, type Area, type Commands, type Fields, NOT_FOUND, refusal } from '../../area'
import { deal, dotted, type Hand } from '../../games/cards/pack'
import type { Host } from '../../games/host'
import type { Service } from '../../service'
import { Tables } from '../tables'

/** Events that can be played again. Their deals follow from their ids. */
const UNITS = [
  { id: 7, kind: 'path', title: 'Lime Street Club · Autumn pairs', boards: 12, sets: 3, scoring: 'IMP', names: '' },
  { id: 8, kind: 'tour', title: 'Harbour Cup, final', boards: 16, sets: 1, scoring: 'IMP', names: 'Gulls – Herons' },
  { id: 9, kind: 'tour', title: 'Friday evening', boards: 6, sets: 1, scoring: 'MP', names: '' },
]
/** The bridge edition lists its random deals as a pool. */
export const POOL = { id: 6, kind: 'pool', title: '{Randomboards}', pool: 'daily' }
export const findUnits = (search: unknown) =>
  UNITS.filter(({ title }) => title.toLowerCase().includes(textOf(search)?.toLowerCase() ?? ''))

const VULNERABILITIES = new Map(Object.entries({ ns: 1, ew: 2, all: 3, both: 3 }))

/** What the founder of a bridge table may choose to play. */
export class DealSources implements Area {
  /** How many boards the founder has added since the last other choice. */
  private readonly added = new WeakMap<Host, number>()

  constructor(private readonly service: Service) {}

  readonly answers: Answers = {
    '/getreplaytourlist': ({ fields }) => {
      const found = findUnits(recordOf(fields.filter).search)
      return { ok: true, data: found, result: found }
    },
  }

  readonly commands: Commands = {
    dealset: this.byFounder((host, data) => {
      const id = /\b(?:dealset|pool)=(\w+)/.exec(data)?.[1]
      const unit = UNITS.find(unit => String(unit.id) === id)
      if (!unit && id !== 'random' && id !== POOL.pool) return NOT_FOUND
      const count = unit ? unit.boards / unit.sets : 0
      const random = seededRandom(unit?.id ?? 0)
      if (!host.arrange('clear')) return refusal('{Game_notnow}')
      for (let board = 0; board < count; board++) add(host, deal(random, 13, 4, 13).hands)
      this.added.delete(host)
      return this.announce(host, unit ? { title: unit.title, count } : {})
    }),
    addboard: this.byFounder((host, data) => {
      const hands = this.completed(/diagram='([^']*)'/.exec(data)?.[1] ?? '')
      if (!hands) return refusal('{Dealsloadingfailed}')
      const count = (this.added.get(host) ?? 0) + 1
      if ((count === 1 && !host.arrange('clear')) || !add(host, hands, conditionsOf(data)))
        return refusal('{Game_notnow}')
      this.added.set(host, count)
      return this.announce(host, { title: '{Ownboards}', count })
    }),
  }

  /** A bridge table that somebody has founded offers the choice. */
  admits(topic: string): undefined {
    const table = this.service.world.tables.get(Number(/^game_(\d+)$/.exec(topic)?.[1]))
    if (table?.game?.name === 'bridge' && table.extra.founder)
      this.service.topics.set(topic, 'settings', { boardset: {} })
    return undefined
  }

  /** The cards that a diagram leaves out are dealt at random; nothing when it names one twice, or too many. */
  private completed(diagram: string): Hand[] | undefined {
    const hands = diagram.split(' ').map(hand => readHand(hand).cards)
    const named = hands.flat()
    if (hands.length !== 4 || new Set(named).size < named.length || hands.some(hand => hand.length > 13))
      return undefined
    const rest = shuffle(
      PACK.filter(card => !named.includes(card)),
      this.service.random,
    )
    return hands.map(hand => [...hand, ...rest.splice(0, 13 - hand.length)])
  }

  private announce({ table }: Host, dealset: object): undefined {
    this.service.topics.set(table.item, 'dealset', dealset)
    return undefined
  }

  private byFounder(run: (host: Host, data: string) => object | undefined) {
    return ({ item, data = '' }: Fields, uid: string) => {
      const host = this.service.area(Tables).hostOf(item)
      if (host?.table.game?.name !== 'bridge') return NOT_FOUND
      return host.table.extra.founder === uid ? run(host, data) : refusal('{Game_notnow}')
    }
  }
}

/** The "d=W v=all" of an added board as the referee reads it. A board that names no vulnerability has none. */
function conditionsOf(data: string): string[] {
  const dealer = /\bd=(\w)/.exec(data)?.[1]?.toUpperCase()
  const vul = VULNERABILITIES.get(/\bv=(\w+)/.exec(data)?.[1] ?? '') ?? 0
  return [`vul=${vul}`, ...(dealer ? [`dealer=${SEATS.includes(dealer) ? SEATS.indexOf(dealer) : dealer}`] : [])]
}

const add = (host: Host, hands: readonly Hand[], conditions: readonly string[] = []): boolean =>
  host.arrange([...hands.map(dotted), ...conditions].join(' '))
