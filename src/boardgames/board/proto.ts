import { log } from '../../base/log'
import type { ReplayParams } from '../../table/parts/replay'
import type Board from './board'
import { columnOf, getCellFromNotation, rowOf } from './grid'

/** White's rows from the first on; Black stands opposite. */
function camps(width: number, rows: readonly string[]): string {
  const white = rows.map(row => row.padEnd(width, '.')).join('')
  return white.padEnd(width * width - white.length, '.') + [...white.toLowerCase()].reverse().join('')
}

const men = (width: number, rows: number) =>
  camps(
    width,
    Array.from({ length: rows }, (_, row) => (row % 2 ? '.S' : 'S.').repeat(width / 2)),
  )
const corners = (width: number, ...lengths: number[]) =>
  camps(
    width,
    lengths.map(length => 'S'.repeat(length)),
  )

const STARTS = new Map([
  ['chess', `RNBQKBNR${'P'.repeat(8)}${'.'.repeat(32)}${'p'.repeat(8)}rnbqkbnr`],
  ['draughts', men(8, 3)],
  ['draughts-100', men(10, 4)],
  ['ugolki', corners(8, 3, 3, 3)],
])

const UGOLKI: readonly (readonly [keys: string, position: string])[] = [
  ['33 base', corners(8, 3, 3, 3)],
  ['34 44 square', corners(8, 4, 4, 4)],
  ['1234 triangle', corners(8, 4, 3, 2, 1)],
  ['10-34 10-base', corners(10, 4, 4, 4)],
  ['10-44 10-square', corners(10, 4, 4, 4, 4)],
  ['10-12345 10-triangle', corners(10, 5, 4, 3, 2, 1)],
]

/** The position that a link begins with, and who moves first: 0 is White. */
export function startOf(
  chain: string,
  width: number,
  { ugoltype, position }: ReplayParams,
): { position: string; side: number } {
  const [given = '', flags = ''] = position?.split('!') ?? []
  const key = `${width === 10 ? '10-' : ''}${ugoltype?.replace('x', '')}`
  const usual =
    UGOLKI.find(([keys]) => keys.split(' ').includes(key))?.[1] ?? STARTS.get(chain) ?? STARTS.get(chain.split('-')[0]!)
  return { position: given.replace(/[^.a-z]/gi, '') || (usual ?? ''), side: flags.includes('B') ? 1 : 0 }
}

type Play = { figmove: string; markers?: string }

/** "e2-e4", "e4:d5", "e7-e8Q+", "O-O" in the given position; undefined for what is no move. */
export function chessPlay(text: string, position: string, side: number): Play | undefined {
  const castling = /^[O0]-[O0](-[O0])?/.exec(text)
  if (castling) {
    const [king, to, rook, beside] = (castling[1] ? [4, 2, 0, 3] : [4, 6, 7, 5]).map(cell => cell + side * 56)
    return { figmove: `${king}-${to};${rook}-${beside}`, markers: `${king},${to}` }
  }
  const [, start, target, promotion] = /([a-hA-H][1-8])[-:]([a-hA-H][1-8])([QRBN])?/.exec(text) ?? []
  if (!start || !target) return undefined
  const [from, to] = [getCellFromNotation(start, 8), getCellFromNotation(target, 8)]
  if (promotion) return { figmove: `${from}-${to}-${to < 8 ? promotion.toLowerCase() : promotion}` }
  const isPassing =
    position[from]?.toLowerCase() === 'p' && columnOf(from, 8) !== columnOf(to, 8) && position[to] === '.'
  return { figmove: `${from}-${to}${isPassing ? `;${from - columnOf(from, 8) + columnOf(to, 8)}-` : ''}` }
}

/** There a man that only passes its last row, in a capture, stays a man. */
const CROWNS_AT_REST = /^draughts-(100|brasil|pool)\b/

/** "c3-e5-g7", "32-28". In draughts a man is crowned on the first cell of its last row. */
export function pathPlay(text: string, position: string, width: number, chain: string): Play | undefined {
  const cells = text.split(/[-:]/).map(square => getCellFromNotation(square, width))
  if (cells.length < 2 || cells.some(cell => position[cell] === undefined)) return undefined
  const man = chain.startsWith('draughts') ? position[cells[0]!] : undefined
  const lastRow = man === 'S' ? width - 1 : man === 's' ? 0 : -1
  const isCrowning = (at: number) => at === cells.length - 1 || !CROWNS_AT_REST.test(chain)
  const crownAt = cells.findIndex((cell, at) => rowOf(cell, width) === lastRow && isCrowning(at))
  return { figmove: cells.map((cell, at) => (at === crownAt ? `${cell}-${man === 'S' ? 'D' : 'd'}` : cell)).join('-') }
}

/** Turns a stored game, moves joined by dots, into frames. The board plays each at once, and so tells the next what stands where. */
export async function parse(
  board: Pick<Board, 'game' | 'surface'>,
  record: string,
  params: ReplayParams,
): Promise<void> {
  const { game, surface } = board
  const { gameType, gameInfo } = game.info
  const { position, side } = startOf(gameInfo.chainid, surface.width, params)
  surface.isSilent = true
  try {
    await game.replay.addFrame({ snapshot: { position, markers: '' } })
    for (const [index, name] of record.split('.').filter(Boolean).entries()) {
      const mover = (side + index) % 2
      const play =
        gameType === 'chess'
          ? chessPlay(name, surface.boardPosition, mover)
          : pathPlay(name, surface.boardPosition, surface.width, gameInfo.chainid || gameType)
      if (!play) {
        // What follows would be played in a wrong position.
        log(`board: the record ends at the unreadable move "${name}"`)
        return
      }
      game.replay.protocol?.addFrame({ play, name })
      game.replay.protocol?.addLog(mover)
    }
  } finally {
    surface.isSilent = false
  }
}
