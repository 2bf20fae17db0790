/*
 * Turns written openings of board games into shows that run without a player. Each list of moves
 * is folded over a start position when the module loads, so that each scene already carries its
 * whole position and `exhibition` only has to time them. No rules are asked on the way: a wrong
 * square in a list is not refused, but spoils each position after it.
 */
import { DRAUGHTS_10 } from '../../../src/lobby/play/previews'
import type { GameCode } from '../../world/games'
import { colorOf, withFigure } from '../board'
import { DRAUGHTS_START } from '../draughts'
import { exhibition, type Scene } from '../exhibition'
import type { HostedGame, Records } from '../referee'

/** The position after a `figmove`: "9-27;18-" moves one figure and takes another, "40-o" places a stone. */
function played(position: string, figmove: string): string {
  // The items apply in order, each to the result of the one before: "44-66;55-" first moves 44 to
  // 66, then empties 55. Squares between the first and the last are passed over, so "9-11-27" goes
  // straight from 9 to 27.
  return figmove.split(';').reduce((before, item) => {
    const tokens = item.split('-')
    const [from, last] = [Number(tokens[0]), tokens.at(-1)!]
    if (!/^\d/.test(last)) return withFigure(before, from, last || '.')
    return withFigure(withFigure(before, from, '.'), Number(last), before[from]!)
  }, position)
}

/** The opening of a game, move by move; seat 0 is White. */
function boardShow(name: string, code: GameCode, record: Records, start: string, moves: string): HostedGame {
  let position = start
  const scenes = moves.split(' ').flatMap((figmove): Scene[] => {
    const [from, next = ''] = figmove.split('-')
    // The mover is the owner of the figure on the first square, so this must be read before
    // `position` is moved on; a placed stone is judged by its own letter.
    const seat = colorOf(/^\d/.test(next) ? position[Number(from)] : next) === 'w' ? 0 : 1
    position = played(position, figmove)
    return [
      { set: { arrows: seat }, pause: 1800 },
      { send: [['figmove', figmove]], set: { position, markers: figmove.split(';')[0]!.match(/\d+/g) } },
    ]
  })
  const referee = exhibition([{ set: { whiteside: 0, position: start } }, ...scenes, { pause: 3000 }], {
    outcome: { winners: [], reason: '{Game_agreed}' },
  })
  return {
    name,
    code,
    record,
    isShow: true,
    referee: { ...referee, preview: () => ({ whiteside: 0, position: start }) },
  }
}

/**
 * With 8, 3 and 3 the camp is "SSS....." three times, 24 cells; it is padded to 40, and its mirror
 * in small letters fills the last 24 of 64.
 */
const corners = (width: number, rows: number, length: number) => {
  const camp = `${'S'.repeat(length).padEnd(width, '.')}`.repeat(rows)
  return camp.padEnd(width * width - camp.length, '.') + [...camp.toLowerCase()].reverse().join('')
}

export const BOARD_SHOWS: readonly HostedGame[] = [
  boardShow(
    'ugolki',
    'XO',
    { id: 'UGOLKI', type: 'ugolki', chainid: 'ugolki-base', board: 's8' },
    corners(8, 3, 3),
    '17-19 46-44 10-26 53-37 2-10 61-53 16-17 47-46 0-16 63-47 9-11-27 54-52-36 1-9 62-54 18-20 45-43 26-28 37-35',
  ),
  boardShow(
    'draughts100',
    'XD',
    { id: 'CH100', type: 'checkers', chainid: 'draughts-100', board: 's10' },
    DRAUGHTS_10,
    '33-44 66-55 44-66;55- 77-55;66- 22-33 88-77 37-46 55-37;46- 28-46;37- 62-53 17-28 71-62 31-42 53-31;42- 20-42;31-',
  ),
  boardShow(
    'portuguese',
    'XD',
    { id: 'PTDRAUGHTS', type: 'checkers', chainid: 'draughts-portuguese', board: 's8' },
    DRAUGHTS_START,
    '18-27 45-36 27-45;36- 54-36;45- 9-18 63-54 22-29 36-22;29- 15-29;22- 41-32',
  ),
  boardShow(
    'go19',
    'XX',
    { id: 'GO', type: 'go', chainid: 'go-19', board: 'g19' },
    '.'.repeat(361),
    '300-o 60-O 53-o 288-O 91-o 111-O 73-o 320-O 249-o 317-O 339-o 338-O 321-o 314-O 97-o 43-O 155-o 250-O',
  ),
]
