import { type Random, seededRandom } from '../../../src/base/clock'
import { boardVulnerability, SEATS } from '../../../src/cards/deal/cards'
import { type Answers, type Area, NOT_FOUND } from '../../area'
import type { PlayedDeal } from '../../games/cards/bridge'
import { deal, dotted } from '../../games/cards/pack'
import { auctionText, playElsewhere, resultText } from './field'

const STRID = 'event:autumn'
const BOARDS = 12
/** Pair after pair; those of the first half sit North-South. */
const NAMES = `Ada Bruno Clara Denis Elsa Felix Greta Hugo Irene Jonas Kira Leo
  Mila Nils Olga Pavel Rita Simon Tess Ulf Vera Walt Yana Zeno`.split(/\s+/)
const TABLES = NAMES.length / 4
const FIRST_ID = 1001

/** The results of one evening of a club, for the event viewer. */
export class EventResults implements Area {
  readonly answers: Answers = {
    '/event_get': ({ fields }) => {
      const data = eventOf(fields.strid)
      return data ? { ok: true, data } : NOT_FOUND
    },
  }
}

let evening: object | undefined

export const eventOf = (strid: unknown): object | undefined =>
  strid === STRID ? (evening ??= playEvening(seededRandom(7))) : undefined

function playEvening(random: Random): object {
  return {
    strid: STRID,
    name: 'Autumn pairs',
    scoring: 'MP',
    // A player is told by a record or by the bare name, and the boards count from 1.
    players: Object.fromEntries(NAMES.map((name, index) => [FIRST_ID + index, index % 2 ? name : { name }])),
    boards: [null, ...Array.from({ length: BOARDS }, (_, index) => playBoard(index + 1, random))],
  }
}

function playBoard(board: number, random: Random): object {
  const dealt = deal(random, 13, 4, 13).hands
  const dealer = (board - 1) % 4
  const vulnerability = boardVulnerability(board)
  const unplayed = { board, dealer, vulnerability, dealt, calls: [], contract: undefined, tricks: 0, score: 0 }
  const field = Array.from({ length: TABLES }, () => playElsewhere(unplayed, random))
  const protocols = field.map((played, table) => ({
    table_id: table + 1,
    players: playersAt(table, Math.floor((board - 1) / (BOARDS / TABLES))),
    auction: auctionText(played),
    ...contractOf(played, table % 2 === 0),
    score: played.score,
    mscore: percentOf(played, field),
  }))
  return { boardno: board, dealer: SEATS[dealer], hands: dealt.map(dotted), protocols }
}

/** North-South stay, East-West move on by one table each round. */
function playersAt(table: number, round: number): number[] {
  const north = FIRST_ID + 2 * table
  const east = FIRST_ID + 2 * (TABLES + ((table + round) % TABLES))
  return [north, east, north + 1, east + 1]
}

/** The declarer stands before the contract, or apart. */
function contractOf({ contract, tricks }: PlayedDeal, isApart: boolean): object {
  if (!contract) return { contract: 'pass' }
  const { level, strain, doubling } = contract
  const text = `${level}${strain === 'n' ? 'NT' : strain.toUpperCase()}${'X'.repeat(doubling.length)}`
  const declarer = SEATS[contract.declarer]
  return {
    ...(isApart ? { contract: text, declarer } : { contract: declarer + text }),
    tricks: resultText(contract, tricks),
  }
}

/** Match points: a whole one for each table beaten, a half for each tie. */
function percentOf(own: PlayedDeal, field: readonly PlayedDeal[]): number {
  const others = field.filter(each => each !== own)
  return (50 * others.reduce((sum, { score }) => sum + 1 + Math.sign(own.score - score), 0)) / others.length
}
