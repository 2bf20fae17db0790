import { bottomSeat, type SeatName, seatIndex } from './seats'

/** One deal as it went at one table. Scores are North-South's. */
export interface Protocol {
  id?: number | undefined
  contract?: string | undefined
  declarer?: SeatName
  /** Against the contract, or the number of tricks taken. */
  tricks?: string | number | undefined
  /** The same as a text; or the service's list, which begins with the match score. */
  result?: string | readonly number[] | undefined
  score?: number | undefined
  /** IMPs or per cent. */
  mscore?: number | undefined
  unit?: string | undefined
  /** The viewer's own table. */
  mine?: boolean | undefined
  players?: readonly (string | number)[] | undefined
  names?: readonly string[] | undefined
  teams?: readonly (string | undefined)[] | undefined
  nsname?: string | undefined
  ewname?: string | undefined
  auction?: string | undefined
  lead?: string | undefined
  play?: string | undefined
  /** Whether its details came; absent until they were asked for. */
  detailed?: boolean | undefined
}

/** Tables with one and the same result share a row. */
export interface ProtocolRow {
  protocol: Protocol
  members: Protocol[]
  isMine: boolean
}

const otherSidePercent = (percent: number): number => Math.round((100 - percent) * 100) / 100

/** North-South's points, IMPs or per cent as the given seat counts them. */
export function seenFrom(seat: number, value: number, isPercent = false): number {
  if (seat % 2 !== 1) return value
  return isPercent ? otherSidePercent(value) : 0 - value
}

/** Who looks at the protocols, and in what unit they are scored. */
export interface Viewer {
  pov?: SeatName
  scoring?: string | undefined
}

export const scoreOf = ({ score }: Protocol, { pov }: Viewer): number | undefined =>
  score === undefined ? undefined : seenFrom(bottomSeat(pov), score)

export const matchScoreOf = ({ mscore }: Protocol, { pov, scoring }: Viewer): number | undefined =>
  mscore === undefined ? undefined : seenFrom(bottomSeat(pov), mscore, scoring === 'mp')

export const tricksText = ({ tricks, result }: Protocol): string =>
  String(tricks ?? '') || (typeof result === 'string' ? result : '')

export const isOwn = ({ mine, players }: Protocol, uid: string | undefined): boolean =>
  mine ?? (!!uid && !!players?.some(id => String(id) === uid))

/** What its row tells of a protocol. */
export const signature = (protocol: Protocol): string =>
  [
    protocol.contract?.toLowerCase(),
    seatIndex(protocol.declarer),
    tricksText(protocol),
    protocol.score,
    protocol.mscore,
  ].join('|')

/** The best result for the viewer first; his own table always has a row to itself. */
export function groupProtocols(protocols: readonly Protocol[], viewer: Viewer, uid?: string): ProtocolRow[] {
  const sorted = protocols
    .map(protocol => {
      const isMine = isOwn(protocol, uid)
      const match = matchScoreOf(protocol, viewer)
      const first = scoreOf(protocol, viewer) ?? match ?? (isMine ? Infinity : -Infinity)
      return { protocol, isMine, first, second: match ?? 0, sign: signature(protocol) }
    })
    .sort(
      (a, b) =>
        b.first - a.first || b.second - a.second || a.sign.localeCompare(b.sign) || Number(a.isMine) - Number(b.isMine),
    )
  const rows: ProtocolRow[] = []
  for (const { protocol, isMine, sign } of sorted) {
    const above = rows.at(-1)
    if (above && !isMine && !above.isMine && signature(above.protocol) === sign) above.members.push(protocol)
    else rows.push({ protocol, members: [protocol], isMine })
  }
  return rows
}

export function rating(value: number, scoring: string | undefined): 'good' | 'warn' | 'bad' {
  if (value >= (scoring === 'mp' ? 40 : -2)) return 'good'
  return (scoring === 'mp' ? value >= 10 : value > -10) ? 'warn' : 'bad'
}

/** A contract of the par, or its text where that can't be read. */
export type ParContract = string | { contract: string; declarer: number; result: string }

const DOUBLES = '(X{0,2}|[*]{0,2})'
const PAR_CONTRACT = new RegExp(`^([1-7])(NT|[NSHDC♠♥♦♣])${DOUBLES}([NESW])[NESW]?${DOUBLES}(=|[+-]\\d+)?$`)

/** Reads "4SN, 4SS; 5HXEW-2". What both partners can play is named once. */
export function readParContracts(contracts: string | readonly string[] = []): ParContract[] {
  const found = new Map<string, ParContract>()
  for (const given of typeof contracts === 'string' ? contracts.split(/[;,]/) : contracts) {
    const text = given.trim()
    const [, level, sign = '', doubles, seat, lateDoubles = '', result = ''] =
      PAR_CONTRACT.exec(text.toUpperCase().replace(/\s|\uFE0E/g, '')) ?? []
    const strain = 'shdc'['♠♥♦♣'.indexOf(sign)] ?? sign.charAt(0).toLowerCase()
    const contract = `${strain}${level}${'*'.repeat((doubles || lateDoubles).length)}`
    const declarer = seatIndex(seat)
    const key = level ? `${contract}|${result}|${declarer % 2}` : text
    if (text && !found.has(key)) found.set(key, level ? { contract, declarer, result } : text)
  }
  return [...found.values()]
}
