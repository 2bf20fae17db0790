import { env } from '../../base/env'
import { isRefusal } from '../../gate/reply'
import { toast } from '../../runtime/kit/windows'
import { loadModule } from '../../runtime/modules/loader'
import type { Draginfo } from '../../table/drag/draginfo'
import type { Routes } from '../../table/routes'
import type Board from './board'
import { cellOf } from './cells'
import { figOf } from './fig'
import { isDark } from './grid'
import type { BOARD_RECORDS } from './records'

/** Lets the founder set up a position before the game: figures are dragged, and clicks put, change and remove them. */
export class Editor implements Routes<typeof BOARD_RECORDS> {
  private dragSetpos: Draginfo | undefined
  private lastCell: number | undefined
  /** What was put or removed last: the next empty cell gets it. */
  private lastFig: string | undefined
  /** What the clicks on `lastCell` began with. */
  private firstFig: string | undefined
  /** The positions that the user's changes have led to, until the service tells them. */
  private untold: string[] = []
  /** What was told last is a change made here. The board shows it already, and perhaps later ones. */
  isEcho = false

  constructor(private readonly board: Pick<Board, 'game' | 'surface' | 'isChess' | 'isCheckers'>) {}

  primeroute_position(position: string): void {
    const told = this.untold.indexOf(position)
    this.isEcho = told >= 0
    this.untold = this.isEcho ? this.untold.slice(told + 1) : []
  }

  route_position(): void {
    if (!this.isEcho) this.open()
  }

  route_state(state: string): void {
    if (state === 'notstarted') this.open()
    else this.close()
  }

  route_game(): void {
    if (!this.dragSetpos) this.open()
  }

  get isOpen(): boolean {
    return !!this.dragSetpos?.active
  }

  private open(): void {
    if (!env.SOLO || !this.dragSetpos) void this.permutateFigures()
  }

  close(): void {
    this.untold = []
    this.dragSetpos?.clear()
  }

  private get isWanted(): boolean {
    const { roles, info, phase, DONE, vgame } = this.board.game
    if (DONE || vgame.isReplay || !this.board.surface.width) return false
    return env.SOLO || (roles.isFounder && !info.gameInfo.tour && phase.gameState === 'notstarted')
  }

  private get figList(): string {
    const { surface, isChess, isCheckers } = this.board
    if (surface.type !== 's') return surface.type === 'o' ? 'Oo' : 'oO'
    return isChess ? 'PNBRQKpnbrqk' : isCheckers ? 'SsDd' : 'sS'
  }

  private async permutateFigures(): Promise<void> {
    const { game, surface, isCheckers } = this.board
    const module = this.isWanted && (await loadModule('mods/dragmaster_old'))
    if (!module || !this.isWanted) return
    if (!this.dragSetpos && !env.SOLO) this.explain()
    const drag = (this.dragSetpos ??= new module.Draginfo(game.input.dragTable()))
    drag.nomarks = true
    drag.allDropHolders = surface.cells.filter(({ cellNumber }) => !isCheckers || isDark(cellNumber, surface.width))
    drag.onDrop = (element, target) => this.drop(figOf(element)?.cellNumber, cellOf(target)?.cellNumber)
    drag.onClick = ({ target }) => this.click(figOf(target)?.cellNumber ?? cellOf(target)?.cellNumber ?? -1)
    drag.initMove()
    drag.makeDraggable(surface.figs.flatMap(fig => fig?.holder ?? []))
    drag.startMove({ permutation: true })
  }

  private readonly explain = (): void => {
    if (this.isWanted && this.board.game.place.isInFront(this.explain)) toast('{Makeyourpositition_full}', 6000)
  }

  private drop(from: number | undefined, to: number | undefined): void {
    if (from === undefined || to === undefined || from === to) return
    this.board.surface.movefig(from, to)
    void this.send(`${from}-${to}`)
  }

  /** Clicks on one cell go through all figures; the one that would bring the first back empties the cell. */
  private click(cell: number): void {
    if (cell < 0) return
    const { figList } = this
    const standing = this.board.surface.figs[cell]?.symbol
    const isAgain = cell === this.lastCell
    this.lastCell = cell
    if (standing && isAgain) this.lastFig = figList[(figList.indexOf(standing) + 1) % figList.length]
    else this.firstFig = this.lastFig = standing ?? this.lastFig ?? figList[0]
    const fig = this.board.surface.setfigat(cell, standing && this.lastFig === this.firstFig ? '.' : this.lastFig)
    if (fig) this.dragSetpos?.makeDraggable(fig.holder)
    void this.send(`${cell}-${fig?.str ?? ''}`)
  }

  private async send(change: string): Promise<void> {
    const { game, surface } = this.board
    this.untold.push(surface.boardPosition)
    if (!isRefusal(await game.commands.send('modpos', change)) || game.DONE) return
    this.untold = []
    game.vgame.route({ position: game.get('position') })
  }
}
