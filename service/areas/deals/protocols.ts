/*
 * Compares deals played at bridge tables with nine robot results for the same cards and answers
 * questions about them. start must run first: it hooks file into Tables, and from then on a
 * reported deal is given its field, scored in IMPs, stored under its table and published on the
 * table's topics. The calls read that same store, by table, by board or by protocol id.
 * Double-dummy analysis waits until a board is asked for and is then kept with it.
 */
import { Engine } from '../../../src/dds/bridge/engine'
import { DDSolver } from '../../../src/dds/bridge/solver'
import { writtenName } from '../../accounts'
import { type Area, type Calls, NOT_FOUND } from '../../area'
import type { PlayedDeal } from '../../games/cards/bridge'
import { contractCode } from '../../games/cards/bridge-auction'
import { dotted } from '../../games/cards/pack'
import type { Host } from '../../games/host'
import type { Service } from '../../service'
import { pick } from '../../world/random'
import { Tables } from '../tables'
import { auctionText, briefOf, impsOf, parOf, playElsewhere, resultText } from './field'

interface Protocol extends PlayedDeal {
  id: number
  /** The deals of one table are one set. */
  dealset: number
  /**
   * In seat order: places 0 and 2 are North-South, 1 and 3 East-West.
   */
  names: string[]
  imps: number
}

/** A deal of a table, with the other tables that played it. */
interface Board {
  own: Protocol
  field: Protocol[]
  analysis?: object
}

const OTHER_TABLES = 9
const PAGE = 20

/**
 * Both 'table=12' and 'table=game_12' give 12. A missing field gives NaN, which equals no id and
 * finds no table.
 */
const fieldOf = (argument: string, name: string) =>
  Number(new RegExp(`\\b${name}=(?:game_)?(\\d+)`).exec(argument)?.[1])

/** The tournament service's protocols: every deal of a bridge table is compared with a field of robots. */
export class Protocols implements Area {
  /** By table; they are forgotten with it. */
  private readonly played = new Map<number, Board[]>()
  private lastId = 900
  private solver: DDSolver | undefined

  constructor(private readonly service: Service) {}

  readonly calls: Calls = {
    'redirer.tableprotos': argument => {
      // NaN would make the comparison below false for each board, so a missing `after` becomes 0
      // and the list starts at the beginning.
      const after = fieldOf(argument, 'after') || 0
      // Ids only grow, so a reader can pass the last id it got as `after` to receive the next
      // page.
      const boards = (this.played.get(fieldOf(argument, 'table')) ?? []).filter(({ own }) => own.id > after)
      return { ok: true, rows: boards.slice(0, PAGE).map(({ own }) => rowOf(own)), more: boards.length > PAGE }
    },
    'redirer.protos': argument => {
      // A dealset is the id of a table, the key under which its boards are stored.
      const board = this.played
        .get(fieldOf(argument, 'dealset'))
        ?.find(({ own }) => own.board === fieldOf(argument, 'deal'))
      if (!board) return NOT_FOUND
      // Solving is left to the first request and its result reused; filing a deal doesn't wait for
      // it.
      board.analysis ??= this.analyse(board.own)
      return { ok: true, scoring: 'imp', deal: board.analysis, rows: board.field.map(rowOf) }
    },
    'redirer.proto': argument => {
      // The robots' results have ids of their own, so they are searched as well as the table's.
      const all = [...this.played.values()].flat().flatMap(({ own, field }) => [own, ...field])
      const found = all.find(({ id }) => id === fieldOf(argument, 'id'))
      if (!found) return NOT_FOUND
      const row = { ...rowOf(found), names: found.names }
      const auction = auctionText(found)
      // Both forms of the reply are in use.
      return found.id % 2 ? { ok: true, proto: { ...row, auction } } : { ok: true, ...row, bidding: auction }
    },
  }

  start(): void {
    // This is an assignment, so it replaces whatever handler was set before.
    this.service.area(Tables).onDeal = (deal, host) => this.file(deal, host)
  }

  private file(deal: PlayedDeal, { table }: Host): void {
    const { world, random, topics } = this.service
    // Boards of closed tables are dropped when the next deal is filed anywhere, not at the moment
    // of closing. A Map allows deletion while its keys are walked.
    for (const id of this.played.keys()) if (!world.tables.has(id)) this.played.delete(id)
    const people = [...world.people.values()].filter(({ isRobot }) => !isRobot)
    const others = Array.from({ length: OTHER_TABLES }, () => playElsewhere(deal, random))
    // The table's own score counts in the mean. With 420 here and 120 at the nine others the mean
    // is 150, and the lead of 270 gives 7 IMPs.
    const scores = [deal, ...others].map(({ score }) => score)
    const protocolOf = (played: PlayedDeal, names: string[]): Protocol => ({
      ...played,
      id: ++this.lastId,
      dealset: table.id,
      names,
      imps: impsOf(played.score, scores),
    })
    // Made before the field, so the table's own protocol takes the lowest of the ten ids: 901 for
    // the first deal, 911 for the next.
    const own = protocolOf(
      deal,
      // Names are shown as they are written, to readers of every language.
      table.seats.map(sitter => (sitter?.person?.isRobot ? '🤖' : writtenName(sitter?.person?.name))),
    )
    const field = others.map(played =>
      protocolOf(
        played,
        table.seats.map(() => pick(random, people).name),
      ),
    )
    // A table that has come alive again counts its deals from 1.
    const boards = [...(this.played.get(table.id) ?? []).filter(board => board.own.board < deal.board), { own, field }]
    this.played.set(table.id, boards)
    const { contract, tricks, score, board: number } = deal
    const outcome = contract && {
      contract: contractCode(contract),
      declarer: contract.declarer,
      res: resultText(contract, tricks),
    }
    // A passed-out deal has no outcome, and spreading undefined leaves 'pass' in place. The spread
    // must stay last to overwrite it for a real contract.
    topics.set(table.item, 'lastprot', { number, proto: own.id, score, contract: 'pass', ...outcome })
    topics.setMap(
      table.item,
      'prevdealresmap',
      Object.fromEntries(boards.map(({ own }) => [own.board, String(own.imps)])),
    )
  }

  private analyse({ dealt, dealer, vulnerability }: PlayedDeal): object {
    const cards = dealt.map(dotted).join(' ')
    // The engine is loaded once, at the first analysis, and shared by later ones.
    this.solver ??= new DDSolver().attach(Engine.loadPlain())
    const table = this.solver.ddTable(`N:${cards.toUpperCase()}`)
    const deal = { cards, dealer, vul: vulnerability }
    // If the solver reports an error, the cards still go out, without tricks or par.
    if ('error' in table) return deal
    // Flattens the table by strain and seat into keys such as 'nt_n' and 's_e'.
    const tricks = Object.entries(table).flatMap(([strain, bySeat]) =>
      Object.entries(bySeat).map(([seat, count]) => [`${strain === 'N' ? 'nt' : strain}_${seat}`.toLowerCase(), count]),
    )
    return { ...deal, dd: Object.fromEntries(tricks), par: parOf(table, vulnerability) }
  }
}

/**
 * The short form of a protocol for lists; `result` wraps the IMPs in an array.
 */
function rowOf(protocol: Protocol): object {
  const { id, board, score, imps, dealset, names } = protocol
  const [nsname, ewname] = [`${names[0]} – ${names[2]}`, `${names[1]} – ${names[3]}`]
  return { id, no: board, brief: briefOf(protocol), score, result: [imps], dealset, nsname, ewname }
}
