/*
 * Turns a figmove record into changes on the surface, marks and one sound. Each path is walked
 * token by token with a current cell, and the marks are drawn after the last path. A move made by
 * the service for the user is compared first with the figures and with the last move sent, which
 * Input stores before sending.
 */
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { toast } from '../../runtime/kit/windows'
import { playSound } from '../../runtime/sounds'
import type { Routes } from '../../table/routes'
import type Board from './board'
import { cellFromToken, cellsBetween } from './grid'
import type { BOARD_RECORDS, FigMove } from './records'

/** So long after the user's move, the same move made by the service is a fault. */
const REPEAT_MS = 10_000

/** Plays the moves that the service tells. */
export class Moves implements Routes<typeof BOARD_RECORDS> {
  lastSentMove: { data: string; at: number } | undefined

  constructor(private readonly board: Pick<Board, 'game' | 'surface' | 'marks' | 'isCheckers'>) {}

  route_figmove({ paths, auto, text }: FigMove): void {
    const { surface, marks } = this.board
    if (!surface.width) return
    // Must come before the paths are played and the sent move is forgotten: it reads the colour of
    // the figure that still stands on the first cell.
    if (auto !== undefined && paths[0]) this.checkAutomove(auto, paths[0])
    this.lastSentMove = undefined
    const sounds = new Set<string>()
    // The first path that fails ends the playing; steps already made stay on the board.
    if (!paths.every(path => this.play(path, sounds))) log(`Failed checkers protocol: ${text}`)
    // Besides ending the check, this redraws the cells, so the marks gathered by the steps show
    // only now.
    marks.route_check('')
    if (sounds.size > 0 && !surface.isSilent) void playSound(sounds.has('capture') ? 'capture' : 'move')
  }

  /** False when a step cannot be one of draughts. */
  private play([first = '', ...tokens]: readonly string[], sounds: Set<string>): boolean {
    const { game, surface, marks, isCheckers } = this.board
    let current = cellFromToken(first, surface.width)
    for (const token of tokens) {
      sounds.add(token ? 'move' : 'capture')
      if (!token) surface.releasecell(current, true)
      else if (/^[a-z]$/i.test(token)) {
        // After 82-91 the path ended on 91, so crowning there keeps the mark on 82.
        marks.markStep(current, current)
        surface.setfigat(current, token)
      } else {
        const next = cellFromToken(token, surface.width)
        // A stored game does not say what was taken.
        const jumped = game.isSolo && isCheckers ? cellsBetween(current, next, surface.width) : []
        if (!jumped) return false
        // Asked before the figure moves, while the target still holds what is taken.
        if (surface.figs[current] && surface.figs[next]) sounds.add('capture')
        surface.movefig(current, next)
        marks.markStep(current, next)
        for (const cell of jumped) {
          // The ghost's code is read before the cell is released; an empty cell on the way gets a
          // plain mark.
          marks.addMarker(cell, surface.figs[cell]?.str)
          surface.releasecell(cell, true)
        }
        current = next
      }
    }
    return true
  }

  private checkAutomove(seat: number, path: readonly string[]): void {
    const { game, surface } = this.board
    const { myPlace, whiteSide = -1 } = game.seats
    if (seat !== myPlace || game.info.gameInfo.viewproto) return
    const [from = -1, to] = path.map(token => cellFromToken(token, surface.width))
    const color = surface.figs[from]?.color
    const mine = seat === whiteSide ? 'w' : 'b'
    // A promotion sent as "12:4!q" is compared as "12-4". With nothing sent, the empty text
    // matches no move.
    const { data = '', at = 0 } = this.lastSentMove ?? {}
    const age = game.clock.now() - at
    const report = (text: string) => slot('bugReport')?.(`board automove: auto=${seat} ${text}`)
    if (color && whiteSide >= 0 && color !== mine) {
      report(`moved ${color} figure ${from}-${to}, my color is ${mine} (whiteside ${whiteSide})`)
    } else if (age < REPEAT_MS && /^\d+[-:]\d+/.exec(data)?.[0].replace(':', '-') === `${from}-${to}`) {
      report(`repeats my own move '${data}' sent ${age}ms ago`)
    } else toast('{Automove_made}', 'short')
  }
}
