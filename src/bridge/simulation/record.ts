import { recordOf } from '../../gate/read'
import { cleanPBN } from '../elements/hand-text'

/** The dialog's conditions, one value a key: "s" is a fixed hand, "n.hcp" a range, "contract" a list of codes. */
export type Conditions = Record<string, string | number | true>

/** What the dialog is opened with, as flat texts. */
export type Params = Readonly<Record<string, string | undefined>>

export const SIDES = ['n', 'e', 's', 'w'] as const
export const FULL_HAND = 13

const CONTRACT = /^[1-7][cdhsn][NESW]X{0,2}$/
const isSide = (key: string) => /^[nesw]$/.test(key)

export const countCards = (hand: unknown): number => String(hand ?? '').replace(/[\s.-]/g, '').length

/** Strict, for dealing: "=3", "12+". Loose, for runs and addresses: "3", "12-". */
export function rangeText(min: string, max: string, isStrict: boolean): string {
  const [least, most] = [Number(min) || 0, Number(max) || 0]
  // An upper bound of 0 asks for none at all.
  if (!least) return /^\d+$/.test(max) ? `0-${most}` : ''
  if (max === '') return `${least}${isStrict ? '+' : '-'}`
  if (least === most) return `${isStrict ? '=' : ''}${least}`
  return least < most ? `${least}-${most}` : ''
}

/** A range as the texts of its two boxes. */
export function getMinMax(range = ''): [string, string] {
  const [, min = '', sign, max = ''] = /^=?(\d*)([-+])?(\d*)$/.exec(range.trim()) ?? []
  return [min, sign ? max : min]
}

/** Joins "<key>.min" and "<key>.max" into the range of the key, and drops what is empty. */
function joinRanges(values: Params, isStrict: boolean): Record<string, string> {
  const entries = Object.entries(values).map(([name, value = '']) => {
    const key = /^(.+)\.m(?:in|ax)$/.exec(name)?.[1]
    return key ? [key, rangeText(values[`${key}.min`] ?? '', values[`${key}.max`] ?? '', isStrict)] : [name, value]
  })
  return Object.fromEntries(entries.filter(([, value]) => value))
}

/** Reads a record, nested by sides or flat, or an address's query. Links are anybody's: only well-formed values pass. */
export function readParams(given: object | string | undefined): Params {
  const entries =
    typeof given === 'string' ? [...new URLSearchParams(given.replace(/^#/, ''))] : Object.entries(given ?? {})
  const flat = entries
    .flatMap(([key, value]): [string, unknown][] => {
      if (!isSide(key) || typeof value !== 'object') return [[key, value]]
      const side = recordOf(value)
      return side.PBN ? [[key, side.PBN]] : Object.entries(side).map(([field, own]) => [`${key}.${field}`, own])
    })
    .filter(([, value]) => value === true || typeof value === 'string' || typeof value === 'number')
  const params = joinRanges(Object.fromEntries(flat.map(([key, value]) => [key, String(value)])), false)
  for (const side of SIDES) {
    if (params[side]) params[side] = cleanPBN(params[side]).split('.').slice(0, 4).join('.') || '-'
  }
  const codes = (params.contract ?? '').split(',').filter(code => CONTRACT.test(code))
  const isFirst = (code: string, at: number) => codes.findIndex(each => each.startsWith(code.slice(0, 3))) === at
  return { ...params, contract: codes.filter(isFirst).join() }
}

/** The strains of the slams that North or South declare, each once. */
export const slamStrains = (contracts: readonly string[]): string[] => [
  ...new Set(contracts.filter(code => /^[67].[NS]/.test(code)).map(code => code.charAt(1))),
]

/** Only the vulnerability of a line that declares changes a score. */
export function vulnerabilitiesFor(contracts: readonly string[]): string[] {
  const lines = ['ns', 'ew'].filter(line => contracts.some(code => line.includes(code.charAt(2).toLowerCase())))
  return ['', ...lines, ...(lines.length > 1 ? ['all'] : [])]
}

/** The conditions that the dialog's controls and contracts stand for. */
export function collectMine(values: Params, contracts: readonly string[], isStrict: boolean): Conditions {
  const slams = slamStrains(contracts)
  const { controls, aces, ...always } = joinRanges({ ...values, contract: contracts.join() }, isStrict)
  const known = SIDES.findIndex(side => countCards(always[side]) === FULL_HAND)
  return {
    ...always,
    // Slam options that are out of sight must not bend the deals.
    ...(slams.length > 0 && { ...(controls && { controls: true }), ...(aces && { aces }) }),
    ...(slams.length === 1 && { slamtrump: slams[0]! }),
    ...(known >= 0 && { known }),
  }
}

export const makeHash = (conditions: Conditions): string =>
  new URLSearchParams(Object.entries(conditions).map(([key, value]) => [key, String(value)])).toString()
