import { flagOf, limitOf, numberOf, recordOf, textOf, wordsOf } from '../../gate/read'
import { readSeat } from '../tricks/records'

export type Fields = Readonly<Record<string, unknown>>

/** What the record `bidbox` lets the user say. */
export interface Offer {
  readonly type: string
  readonly subType: string
  readonly plno: number | undefined
  readonly playfor: number | undefined
  /** The strains from the lowest on. */
  readonly suitOrder: string
  readonly first: { level: number; strain: number } | undefined
  readonly lastLevel: number | undefined
  readonly bigBids: readonly string[]
  readonly allow: readonly string[]
  /** Strain letters, levels and bids. */
  readonly disabled: ReadonlySet<string>
  readonly only: readonly string[] | undefined
  readonly extras: readonly string[]
  /** The whole record: the panels of single games read more of it. */
  readonly params: Fields
}

export interface Choice {
  code: string
  isEnabled: boolean
}

export const GRID_LEVELS = [6, 7, 8, 9, 10]
const EXTRA_SIGNS: Readonly<Record<string, string>> = { '*': 'double', '**': 'redouble' }

export function readOffer(raw: unknown): Offer | undefined {
  const params = recordOf(raw)
  if (Object.keys(params).length === 0) return undefined
  const [type = '', subType = '', first, last] = [params.type, params.subtype, params.first, params.last].map(textOf)
  const suitOrder = type === 'bridge' ? 'cdhsn' : 'scdhn'
  const allow = wordsOf(params.allow)
  const isSingle = first && (subType === 'auction' || first === last)
  return {
    type,
    subType,
    plno: readSeat(params.plno),
    playfor: readSeat(params.playfor),
    suitOrder,
    first: first ? { level: Number(first.slice(1)) || 10, strain: suitOrder.indexOf(first.charAt(0)) } : undefined,
    lastLevel: Number(last?.slice(1)) || undefined,
    bigBids: limitOf(params.bids) ?? (isSingle ? [first] : []),
    allow,
    disabled: parseDisable(wordsOf(params.disable), allow),
    only: limitOf(params.only),
    extras: wordsOf(params.spec).map(name => EXTRA_SIGNS[name] ?? name),
    params,
  }
}

/** Five bids of one level, or of one strain, take it away as a whole. */
function parseDisable(entries: readonly string[], allow: readonly string[]): Set<string> {
  const disabled = new Set(entries)
  const counts = new Map<string, number>()
  for (const entry of entries) {
    const [, strain, digits] = /^(\D)(\d+)$/.exec(entry) ?? []
    if (!strain) continue
    const level = String(Number(digits) || 10)
    disabled.add(strain + level)
    for (const whole of [strain, level]) counts.set(whole, (counts.get(whole) ?? 0) + 1)
  }
  for (const [whole, count] of counts) if (count >= 5 && !allow.includes(whole)) disabled.add(whole)
  return disabled
}

/** What the seat has said, as plates write it: until the service answers, "order:A8S" is "A8S", and "s!1" a capot. */
export const spokenBid = (said: string): string =>
  said
    .replace(/^!| .*$/gs, '')
    .replace(/^(?:order:|plus_)/, '')
    .replace(/^bylast$/, '{bylastcard}')
    .replace(/^(\w)!!0$/, '$1g')
    .replace(/^(\w)!\d*$/, '$1k')

const isHighEnough = ({ first, suitOrder }: Offer, level: number, strain: string): boolean =>
  !first || level > first.level || (level === first.level && suitOrder.indexOf(strain) >= first.strain)

/** The rows of a bridge box, a level each. Folded, a long range shows only its lowest two. */
export function bidLines(offer: Offer, isUnfolded: boolean): { cells: Choice[]; hasMore: boolean } {
  const levels = offer.only?.map(code => Number(code[1])).filter(Boolean) ?? []
  const lowest = Math.max(Math.min(offer.first?.level ?? 1, 7), levels.length > 0 ? Math.min(...levels) : 1)
  const highest = Math.min(7, levels.length > 0 ? Math.max(...levels) : 7)
  const hasMore = !isUnfolded && highest - lowest >= 3
  const cells: Choice[] = []
  for (let level = lowest; level <= (hasMore ? lowest + 1 : highest); level++) {
    for (const strain of offer.suitOrder) {
      const code = strain + level
      cells.push({ code, isEnabled: isHighEnough(offer, level, strain) && (offer.only?.includes(code) ?? true) })
    }
  }
  return { cells, hasMore }
}

/** Whether a call of bridge that was not clicked in the box could have been. */
export function offersCall(offer: Offer, code: string): boolean {
  if (!/\d/.test(code)) return code === 'pass' || offer.extras.includes(code)
  const isDisabled = offer.disabled.has(code) || offer.disabled.has(code.charAt(0))
  return !isDisabled && bidLines(offer, true).cells.some(cell => cell.code === code && cell.isEnabled)
}

export const hasGrid = ({ type, subType, bigBids }: Offer): boolean =>
  type === 'pref' && (subType === 'bandit' || subType === 'final') && bigBids.length === 0

/** The levels of the preferans grid that show, with this strain chosen or none. */
export function gridLevels({ first, lastLevel, disabled, allow }: Offer, strain?: string): Choice[] {
  return GRID_LEVELS.map(String)
    .filter(code => (!disabled.has(code) || allow.includes(code)) && !(strain && disabled.has(strain + code)))
    .map(code => ({ code, isEnabled: Number(code) >= (first?.level ?? 0) && Number(code) <= (lastLevel ?? 10) }))
}

/** The strains that can be bid at a level of the preferans grid. */
export function gridStrains(offer: Offer, level: number): string[] {
  const { disabled, params } = offer
  const most = recordOf(params.maxlevels)
  const highest = (strain: string) => (Object.keys(most).length > 0 ? (numberOf(most[strain]) ?? 0) : 10)
  return [...offer.suitOrder].filter(
    strain =>
      isHighEnough(offer, level, strain) &&
      level <= highest(strain) &&
      !disabled.has(strain) &&
      !disabled.has(strain + level),
  )
}

/** Nothing but a level can be said: neither a strain nor a word. */
export const isSingleLevel = (offer: Offer): boolean =>
  offer.extras.length === 0 && !gridLevels(offer).some(({ code }) => gridStrains(offer, Number(code)).length > 0)

/** Steps of five through a whole game of 1000 points: no deal is worth more. */
const MOST_NUMBERS = 200

/** The buttons of the games that bid plain numbers: 1000, and up and down. */
export function numberChoices({ type, subType, params }: Offer): Choice[] {
  const choices: Choice[] = []
  const min = numberOf(params.min)
  if (type === 'updown') {
    const except = wordsOf(params.except)
    for (let tricks = 0; tricks <= Math.min(17, numberOf(params.cardscount) ?? 0); tricks++) {
      choices.push({ code: String(tricks), isEnabled: !except.includes(String(tricks)) })
    }
  } else if (type === '1000' && min) {
    const top = numberOf(params.max) || min + 15
    const end = Math.max(subType === 'final' ? top : 0, min + 10, 120)
    for (let points = min; points <= end && choices.length < MOST_NUMBERS; points += 5) {
      choices.push({ code: String(points), isEnabled: points <= top })
    }
  }
  return choices
}

export const hasFlag = ({ params }: Offer, name: string): boolean => flagOf(params[name])
