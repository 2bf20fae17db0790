import { listOf, numberOf, recordOf, textOf } from '../../gate/read'
import { unbrief } from '../brief'
import type { DoubleDummy, Par } from '../elements/deal-view-parts'
import type { Protocol } from '../elements/protocol-list'
import { VULNERABILITIES } from '../elements/seats'

/** A protocol as the tournament service keeps it. */
export interface ServedRow extends Protocol {
  declarer?: string | undefined
  no?: number | undefined
  brief?: string
  dealset?: string | undefined
  tour?: string | undefined
}

/** All tables that played one deal. */
export interface Field {
  rows: ServedRow[]
  scoring: string
  cards: string | undefined
  dealer: string | undefined
  vul: string | undefined
  dd: DoubleDummy | undefined
  par: Par | undefined
}

const textsOf = (value: unknown) => (Array.isArray(value) ? value.map(entry => textOf(entry) ?? '') : undefined)

/** Only what the row tells is set, so that it can be laid over what is known already. */
export function readRow(raw: unknown): ServedRow {
  const given = recordOf(raw)
  const texts = ['brief', 'contract', 'declarer', 'tricks', 'lead', 'play', 'nsname', 'ewname', 'dealset', 'tour']
  const members = {
    ...Object.fromEntries(texts.map(name => [name, textOf(given[name])])),
    id: numberOf(given.id),
    no: numberOf(given.no ?? given.deal),
    score: numberOf(given.score),
    mscore: numberOf(listOf(given.result)[0]),
    result: Array.isArray(given.result) ? undefined : textOf(given.result),
    players: textsOf(given.players),
    names: textsOf(given.names),
    auction: textOf(given.auction ?? given.bidding),
  }
  return unbrief<ServedRow>(Object.fromEntries(Object.entries(members).filter(([, value]) => value !== undefined)))
}

/** The row of a reply to "proto": it stands in `proto`, in `row`, or is the reply itself. */
export const readSingleRow = (reply: Readonly<Record<string, unknown>>): ServedRow =>
  readRow(reply.proto ?? reply.row ?? reply)

export function readField(reply: Readonly<Record<string, unknown>>): Field {
  const deal = recordOf(reply.deal)
  const vul = deal.vul ?? reply.vul
  const { score, contracts } = recordOf(deal.par)
  const tricks = Object.entries(recordOf(deal.dd)).map(([key, count]) => [key, numberOf(count)])
  return {
    rows: listOf(reply.rows).map(readRow),
    scoring: textOf(reply.scoring)?.toLowerCase() === 'mp' ? 'mp' : 'imps',
    cards: textOf(deal.cards),
    dealer: textOf(deal.dealer ?? reply.dealer),
    vul: typeof vul === 'number' ? (VULNERABILITIES[vul] ?? '') : textOf(vul),
    dd: tricks.length > 0 ? Object.fromEntries(tricks) : undefined,
    par: deal.par ? { score: textOf(score), contracts: textsOf(contracts) ?? textOf(contracts) } : undefined,
  }
}
