import { type Markup, markup } from '../base/markup'
import { SUIT_SYMBOLS } from '../base/text'

/** What a brief such as "4SXN-1" tells of a deal at one table. */
export interface DealBrief {
  /** Strain, level and a "*" for each double: s4*; or "pass". */
  contract?: string
  declarer?: string
  /** Against the contract: "=", "+1", "-1". */
  tricks?: string
}

/** The parts of a protocol row that are read here. */
export interface BriefRow {
  brief?: string
  contract?: string | undefined
  declarer?: string | undefined
  /** Against the contract, or the number of tricks that the declarer took. */
  tricks?: string | number | undefined
  dealset?: string | number | undefined
  tour?: string | number | undefined
}

const DOUBLES = '(X{0,2}|[*]{0,2})'
const RESULT = '([NESW])(X{0,2})([=+-]\\d*)?'
const LEVEL_FIRST = new RegExp(`^([1-7])\\s*(NT|[NSHDC])${DOUBLES}${RESULT}$`, 'i')
const STRAIN_FIRST = new RegExp(`^(NT|[NSHDC])([1-7])${DOUBLES}${RESULT}$`, 'i')

/** Reads a brief; one that can't be read gives an empty record. */
export function parseBrief(text?: string | null): DealBrief {
  const brief = String(text ?? '').trim()
  if (/^p(?:ass)?$/i.test(brief)) return { contract: 'pass' }
  const levelFirst = LEVEL_FIRST.exec(brief)
  const [, one = '', other = '', doubles, declarer = '', lateDoubles = '', tricks] =
    levelFirst ?? STRAIN_FIRST.exec(brief) ?? []
  if (!declarer) return {}
  const [level, strain] = levelFirst ? [one, other] : [other, one]
  const contract = strain.charAt(0).toLowerCase() + level + '*'.repeat((doubles || lateDoubles).length)
  return { contract, declarer: declarer.toUpperCase(), ...(tricks && { tricks }) }
}

interface ContractCode {
  level: string
  strain: string
  doubles: number
}

/** Reads "s4*" or "4s*". */
function readCode(code: string): ContractCode | undefined {
  const [, strainFirst, levelAfter, levelFirst, strainAfter, stars = ''] =
    /^(?:(nt?|[shdc])(\d)|(\d)(nt?|[shdc]))([*]{0,2})$/.exec(code) ?? []
  const strain = strainFirst ?? strainAfter
  const level = levelAfter ?? levelFirst
  return strain && level ? { strain: strain.charAt(0), level, doubles: stars.length } : undefined
}

/** A row's contract, declarer and result as a line of text: "4♠X N -1". */
export function prettyBrief(row: BriefRow): string {
  const text = row.contract?.toLowerCase()
  if (!text) return ''
  if (text === 'p' || text === 'pass') return 'pass'
  const code = readCode(text)
  if (!code) return text
  const contract = `${code.level}${SUIT_SYMBOLS[code.strain] ?? 'NT'}${'X'.repeat(code.doubles)}`
  return [contract, row.declarer, againstContract(String(row.tricks ?? ''), Number(code.level))]
    .filter(Boolean)
    .join(' ')
}

/** A number of tricks as "=", "+1" or "-2"; any other text stays. */
export function againstContract(tricks: string, level: number): string {
  if (!/^\d+$/.test(tricks)) return tricks
  const difference = Number(tricks) - (level + 6)
  if (difference === 0) return '='
  return difference > 0 ? `+${difference}` : String(difference)
}

/** A contract code with its suit's symbol in the suit's colour. A code that can't be read shows as it is. */
export function prettyContract(code?: string | null): Markup {
  const text = (code ?? '').trim().toLowerCase()
  if (text === 'p' || text === 'pass') return markup`pass`
  // Deal records put the declarer's seat before the contract: 24h.
  const read = readCode(text) ?? (/^\d..+/.test(text) ? readCode(text.slice(1)) : undefined)
  if (!read) return markup`${code}`
  const symbol = SUIT_SYMBOLS[read.strain]
  return markup`${read.level}${symbol ? markup`<span data-suit="${read.strain}">${symbol}\uFE0E</span>` : 'NT'}${
    read.doubles > 0 && markup`<span data-doubled="${'*'.repeat(read.doubles)}">${'X'.repeat(read.doubles)}</span>`
  }`
}

/** Completes a row from its brief, unless it names a contract itself. */
export function unbrief<T extends BriefRow | undefined>(row: T): T {
  if (row?.brief && !('contract' in row)) Object.assign(row, parseBrief(row.brief))
  return row
}

/** Where the tournament service files the row's deal. */
export function rowAddr(row: BriefRow): string | number | undefined {
  return row.dealset ?? (row.tour ? `event:${row.tour}` : undefined)
}
