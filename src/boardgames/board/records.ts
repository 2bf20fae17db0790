import { flagOf, limitOf, listOf, numberOf, readText, recordOf } from '../../gate/read'
import { readBySeat, readFields, TABLE_RECORDS } from '../../table/records'

/** What the user may do now. */
export interface Offer {
  /** A click on an empty cell is the move; without `allow`, on any. */
  click: { allow: readonly number[] | undefined; deny: readonly number[] } | undefined
  /** The cells from which a figure may go, each with its targets. */
  moves: ReadonlyMap<number, readonly number[]>
  pass: boolean
  color: string
  /** The colour that the user may change to. */
  canrevers: string
  /** The record as it came, to know it again. */
  text: string
}

const readCells = (raw: unknown) => limitOf(raw)?.flatMap(cell => numberOf(cell) ?? [])

/** `12[20,28],11[19!tag]` */
function readMoves(text: string): Map<number, number[]> {
  const targets = (list: string) => list.split(',').flatMap(target => numberOf(target.split('!')[0]) ?? [])
  return new Map([...text.matchAll(/(\d+)\[([^\]]*)/g)].map(([, from, list]) => [Number(from), targets(list!)]))
}

export function readOffer(raw: unknown): Offer | undefined {
  const fields = readFields(raw)
  if (!fields) return undefined
  const on = recordOf(fields.on)
  const [allow, deny, moves] = [readCells(on.cells), readCells(on.denycells), readText(on.moves)]
  // Where no figure moves, a list of no denied cells opens them all.
  const isClick = allow || deny || moves === '*' || moves === 'empty' || (!moves && on.denycells != null)
  return {
    click: isClick ? { allow, deny: deny ?? [] } : undefined,
    moves: readMoves(isClick ? '' : moves),
    pass: flagOf(on.pass),
    color: readText(on.color),
    canrevers: readText(fields.canrevers),
    text: JSON.stringify(fields),
  }
}

export interface FigMove {
  /** Each begins with a cell; then a cell moves the figure, a letter changes it, an empty token takes it. */
  paths: readonly (readonly string[])[]
  /** The seat for which the service made the move. */
  auto: number | undefined
  text: string
}

/** `9-18-27;auto=1`, `52-60-Q`, `40-` */
function readFigMove(raw: unknown): FigMove {
  const text = readText(raw)
  const paths = text.split(';').map(item => item.replaceAll('*', '').split('-'))
  return {
    paths: paths.filter(path => path.length > 1 && !path[0]!.startsWith('auto=')),
    auto: numberOf(/(?:^|;)auto=(\d+)/.exec(text)?.[1]),
    text,
  }
}

export const BOARD_RECORDS = {
  ...TABLE_RECORDS,
  position: readText,
  figmove: readFigMove,
  markers: (raw: unknown) => readBySeat(raw).filter(Boolean),
  check: readText,
  figcount: (raw: unknown) =>
    Object.entries(readFields(raw) ?? listOf(raw)).map(([seat, count]) => [Number(seat), readText(count)] as const),
  move: readOffer,
  resign: flagOf,
  draw: (raw: unknown) => (flagOf(raw) ? readText(raw) : ''),
}
