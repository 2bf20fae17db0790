import { sum } from '../../../src/base/numbers'

/** A running total, with the deal in which each of its values was written. */
type Column = readonly { value: number; deal: number }[]

/** One seat's part of the preferans sheet. `whists` are written against the seats on the left and on the right. */
export interface Account {
  pool: Column
  dump: Column
  left: Column
  right: Column
}
export type Sheet = readonly Account[]

/** What a deal came to, by seat. */
export interface DealResult {
  /** Missing when all passed. */
  game?: { declarer: number; level: number | 'miser'; whisters: readonly number[] } | undefined
  /** Missing when nobody whisted, and the cards were not played. */
  won?: readonly number[] | undefined
}

/** The game ends when the three pools together hold this much. */
export const FULL_POOL = 20
const SEATS = [0, 1, 2]
/** The tricks that the whisters owe between them. */
const OWED: Readonly<Record<number, number>> = { 6: 4, 7: 2 }

export const EMPTY_SHEET: Sheet = SEATS.map(() => ({ pool: [], dump: [], left: [], right: [] }))

const latest = (column: Column) => column.at(-1)?.value ?? 0
export const poolTotal = (sheet: Sheet) => sum(sheet.map(({ pool }) => latest(pool)))

type Entry = readonly [seat: number, column: keyof Account, amount: number]

/** Writes a deal down by the Sochi convention. */
export function writeDeal(sheet: Sheet, deal: number, result: DealResult): Sheet {
  return entriesOf(result)
    .filter(([, , amount]) => amount > 0)
    .reduce((written, [seat, name, amount]) => {
      const account = written[seat]!
      return written.with(seat, {
        ...account,
        [name]: [...account[name], { value: latest(account[name]) + amount, deal }],
      })
    }, sheet)
}

function entriesOf({ game, won }: DealResult): Entry[] {
  if (!game) {
    const least = Math.min(...won!)
    return won!.map((tricks, seat) => (tricks === 0 ? [seat, 'pool', 1] : [seat, 'dump', tricks - least]))
  }
  const { declarer, level, whisters } = game
  if (level === 'miser') return [won![declarer] ? [declarer, 'dump', 10 * won![declarer]] : [declarer, 'pool', 10]]
  const value = 2 * (level - 5)
  if (!won) return [[declarer, 'pool', value]]

  const short = Math.max(0, level - won[declarer]!)
  const defended = 10 - won[declarer]!
  const owed = OWED[level] ?? 1
  const defence = SEATS.filter(seat => seat !== declarer).flatMap((seat): Entry[] => {
    const taken = !whisters.includes(seat) ? 0 : whisters.length === 1 ? defended : won[seat]!
    const share = whisters.includes(seat) ? Math.ceil(owed / whisters.length) : 0
    return [
      [seat, (seat + 1) % 3 === declarer ? 'left' : 'right', value * (taken + short)],
      [seat, 'dump', value * Math.min(owed - defended, share - taken)],
    ]
  })
  return [short ? [declarer, 'dump', value * short] : [declarer, 'pool', value], ...defence]
}

/** What each seat wins or loses, in whists; a point of the pool or the dump is ten of them, shared by the table. */
export function balances(sheet: Sheet): number[] {
  const points = sheet.map(({ pool, dump }) => latest(pool) - latest(dump))
  return sheet.map(({ left, right }, seat) => {
    const against = latest(sheet[(seat + 1) % 3]!.right) + latest(sheet[(seat + 2) % 3]!.left)
    return Math.round(10 * (points[seat]! - sum(points) / 3)) + latest(left) + latest(right) - against
  })
}

/** The record `pool`: "pref3;13,2'1 6'3,,,8'2;…;6/20". */
export function poolText(sheet: Sheet): string {
  const text = (column: Column) => column.map(({ value, deal }) => `${value}'${deal}`).join(' ') || '0'
  const results = balances(sheet)
  const seats = sheet.map(({ pool, dump, left, right }, seat) => [
    results[seat],
    ...[pool, dump, left, right].map(text),
  ])
  return ['pref3', ...seats, `${poolTotal(sheet)}/${FULL_POOL}`].join(';')
}
