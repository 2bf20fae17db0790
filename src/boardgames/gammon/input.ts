/*
 * Turns clicks, pointer moves and keys into calls on marks and play. For a click, marks finds the
 * node that a cell leads to and play carries it out; keys press the visible buttons and so take
 * the same path as a finger. Nothing reacts before start has run.
 */
import { Bus } from '../../base/bus'
import { isVisible } from '../../runtime/kit/elements'
import { isShortcut } from '../../runtime/kit/shortcuts'
import { toast } from '../../runtime/kit/windows'
import { ignoreEarlyPresses } from '../../table/drag/early'
import { bounce, puff, shake } from '../../table/effects/motion'
import { markHandled } from '../../table/handled'
import type Gammon from './gammon'

/** Turns clicks and keys into steps. */
export class Input {
  constructor(private readonly table: Gammon) {}

  start(): void {
    const { game, surface, marks, dice, play } = this.table
    const { board } = surface
    ignoreEarlyPresses(board, game)
    board.onclick = event => this.boardClick(event)
    board.oncontextmenu = event => this.rightClick(event)
    // A finger leaves no pointer behind that a mark could follow.
    board.onpointerover = ({ pointerType, target }) =>
      marks.hover(pointerType === 'touch' ? undefined : surface.cellAt(target))
    board.onpointerleave = () => marks.hover(undefined)
    dice.holder.onclick = () => play.swapDice()
    // The document outlives the table, so this listener goes through the game's scope and not onto
    // a property like those of the board.
    game.scope.listen<KeyboardEvent>(document, 'keydown', event => this.keyDown(event))
    game.scope.add(Bus.on('onresume', () => marks.resume()))
  }

  /** Shows what can be done. */
  missClick(): void {
    const { controls, marks, dice, play } = this.table
    if (!play.myWalk) return
    // The move is complete, so what is missing is the confirmation: one of three effects, drawn at
    // random, points to OK.
    if (isVisible(controls.ok)) {
      const effects = [puff, bounce, shake]
      effects[Math.floor(Math.random() * effects.length)]?.(controls.ok)
      toast('{Confirmaction}')
      return
    }
    const checkers = [...marks.legalMoves].flatMap(([cell, { isSource }]) => (isSource ? cell.pips : []))
    // Keeps the wave of checkers within 200 ms: two start 50 ms apart, ten only 20 ms. With no
    // checkers the division gives Infinity, the pace is 50 and the loop does not run.
    const pace = Math.min(200 / checkers.length, 50)
    for (const [index, checker] of checkers.entries()) bounce(checker, { delay: index * pace })
    // Finds the first die that still has something to play; a half-used one of a double counts.
    const die = dice.dices.find(({ dataset }) => dataset.used !== '100')
    if (die) bounce(die)
  }

  private boardClick(event: MouseEvent): void {
    const { surface, marks, play } = this.table
    const cell = surface.cellAt(event.target)
    const node = cell && marks.clickMove(cell)
    if (!node) return
    // Reached only by a click that leads to a move; one that leads nowhere stays unmarked.
    markHandled(event)
    play.move(node)
  }

  private rightClick(event: MouseEvent): void {
    const { surface, marks, play, isTestLook } = this.table
    const hasMouse = matchMedia('(hover: hover) and (pointer: fine)').matches
    // All conditions come before preventDefault, so the browser's own menu still opens whenever
    // the right click has no meaning here.
    if (!isTestLook || !hasMouse || !play.myWalk || play.myWalk.isComplete) return
    event.preventDefault()
    const cell = surface.cellAt(event.target)
    const node = cell && marks.otherMove(cell)
    if (node) play.move(node)
  }

  private keyDown(event: KeyboardEvent): void {
    const { game, play, controls } = this.table
    const { key, ctrlKey, altKey, metaKey, repeat } = event
    // Leaves out repeats, so a key that is held down acts once.
    if (ctrlKey || altKey || metaKey || repeat || !game.isActive || !play.myMoveNow) return
    if (!isShortcut(event, game.holder)) return
    const button = key === 'Enter' ? controls.ok : key === 'Backspace' ? controls.rollback : undefined
    // A call of click() works on hidden buttons too. Without this check Enter could confirm while
    // no OK is on offer.
    if (!button || !isVisible(button)) return
    event.preventDefault()
    button.click()
  }
}
