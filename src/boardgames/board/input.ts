import { Bus } from '../../base/bus'
import { isRefusal } from '../../gate/reply'
import { getAttr } from '../../runtime/settings'
import type { Draggable, DragHooks, Draginfo, Target } from '../../table/drag/draginfo'
import { ignoreEarlyPresses } from '../../table/drag/early'
import type { Routes } from '../../table/routes'
import type Board from './board'
import { cellOf } from './cells'
import { type Fig, figOf } from './fig'
import { cellFromToken, rowOf } from './grid'
import { Promote } from './promote'
import type { BOARD_RECORDS, FigMove, Offer } from './records'

declare module '../../runtime/settings' {
  interface DeviceSettings {
    /** Unless it is false, the user chooses what a pawn becomes. */
    askpromote?: boolean
    /** The service makes no forced moves for the user. */
    noboardautomove?: boolean
  }
}

type InputView = Pick<Board, 'game' | 'panel' | 'surface' | 'moves' | 'controls' | 'editor' | 'isChess' | 'isOfType'>

/** Offers exactly the moves that the service lists, and sends the one that the user makes. */
export class Input implements Routes<typeof BOARD_RECORDS>, DragHooks {
  private moveRecord: Offer | undefined
  /** The position for which the input is open; undefined while it is closed. */
  private openFor: string | undefined
  /** The position before a move that is shown but not confirmed. */
  private before: string | undefined
  /** Whence and whither that move goes. */
  private moved: readonly [from: number, to: number] = [-1, -1]
  /** The position for which a move was sent that has no answer yet. */
  private sentFor: string | undefined
  private readonly promote: Promote

  constructor(private readonly board: InputView) {
    this.promote = new Promote(board.surface, board.game.clock)
  }

  start(): void {
    const { game, surface } = this.board
    ignoreEarlyPresses(surface.mainboard, game)
    game.scope.listen(surface.mainboard, 'click', ({ target }) => this.cellClick(cellOf(target)?.cellNumber))
    game.scope.add(Bus.on('optionchanged', ({ name }) => name === 'noboardautomove' && this.sendOptions(true)))
  }

  route_move(offer: Offer | undefined): void {
    // After a reconnection all is told again; the figure in the user's hand stays there, and a move on its way is made.
    const isKept = this.isOnItsWay || (this.isOpen && (this.isCurrent || this.promote.isOpen))
    if (isKept && offer?.text === this.moveRecord?.text) return
    // A pawn that still waits for its choice has not moved.
    if (this.isOpen) this.takeBack()
    this.moveRecord = offer
    if (offer) this.board.editor.close()
    if (offer) this.open()
    else this.endInput()
  }

  /** Another device of the user, or the service for them, may have played something else than what is shown here. */
  primeroute_figmove({ paths }: FigMove): void {
    const { width } = this.board.surface
    const isShown = paths.some(path => {
      const cells = path.filter(token => /\d/.test(token)).map(token => cellFromToken(token, width))
      return cells[0] === this.moved[0] && cells.at(-1) === this.moved[1]
    })
    if (!isShown) this.takeBack()
  }

  route_figmove(): void {
    this.before = undefined
  }

  /** Other figures may stand on the cells now. */
  route_position(position: string): void {
    if (this.isMoveShownOver(position)) return
    if (this.isOpen && !this.isCurrent) this.open()
    this.before = undefined
  }

  route_players(): void {
    this.sendOptions(false)
    // What is pressed before the first move is told counts for that move.
    if (this.board.game.seats.isPlayer) void this.loadDrag()
  }

  onDrop(element: Draggable, target: Target): void {
    const { game, surface, isChess } = this.board
    const [fig, to] = [figOf(element), cellOf(target)?.cellNumber]
    if (!fig || to === undefined || fig.cellNumber === to) return
    const from = fig.cellNumber
    this.before = surface.boardPosition
    this.moved = [from, to]
    surface.movefig(from, to)
    if (!isChess || fig.type !== 'p' || rowOf(to, 8) % 7 !== 0) this.finish(`${from}-${to}`)
    else if (getAttr('askpromote') === false && !game.info.gameInfo.id.includes('GIVE'))
      this.crown(fig, 'q', `${from}-${to}`)
    else {
      this.promote.askPromotion(fig, letter => {
        if (letter) return this.crown(fig, letter, `${from}:${to}`)
        this.takeBack()
        return this.open()
      })
    }
  }

  /** Sends a move after which nothing more can be chosen. */
  finish(move: string): void {
    this.endInput()
    this.board.game.banner.myMoveDone()
    void this.sendBoardMove(move)
  }

  endInput(): void {
    const { game, panel, controls } = this.board
    this.openFor = undefined
    panel.removeAttribute('on')
    controls.offer(undefined)
    this.promote.end()
    this.markClickable(undefined)
    game.input.initMove()
  }

  /** Opens the input for the last offer; again after something that closed it has come to nothing. */
  open(): void {
    const { game, panel, controls } = this.board
    const offer = this.moveRecord
    if (!offer) return
    this.openFor = this.board.surface.boardPosition
    this.promote.end()
    game.input.initMove()
    controls.offer(offer)
    this.markClickable(offer.click)
    panel.dataset.movecolor = offer.color
    panel.setAttribute('on', offer.click ? 'click' : 'drag')
    if (offer.click) game.turn.offered()
    else if (game.input.dragInfo) this.startDrag(game.input.dragInfo)
    else void this.loadDrag().then(drag => drag && this.isOpen && this.open())
  }

  /** What the user has moved stays there while the position before is told again: the choice or the answer is to come. */
  isMoveShownOver(position: string): boolean {
    return position === this.before && (this.promote.isOpen || this.isOnItsWay)
  }

  /** The position without a move that is still on its way. */
  get confirmed(): string {
    return this.before ?? this.board.surface.boardPosition
  }

  private get isOpen(): boolean {
    return this.openFor !== undefined
  }

  /** A move was sent, and nothing that was told since shows it. */
  private get isOnItsWay(): boolean {
    return this.sentFor === this.confirmed
  }

  /** The open input is for the figures as they stand. */
  private get isCurrent(): boolean {
    return !this.before && this.openFor === this.board.surface.boardPosition
  }

  private async loadDrag(): Promise<Draginfo | undefined> {
    const { game, surface } = this.board
    return (surface.mainboard.mydraggable = await game.input.getDragInfo('fig'))
  }

  private startDrag(drag: Draginfo): void {
    const { game, surface } = this.board
    drag.cb = this
    for (const [from, targets] of this.moveRecord?.moves ?? []) {
      const fig = surface.figs[from]
      if (fig)
        drag.makeDraggable(
          fig.holder,
          targets.flatMap(cell => surface.cells[cell] ?? []),
        )
    }
    drag.startMove({ fastmove: this.board.isOfType('checkers') })
    if (drag.drags.size > 0) game.turn.offered()
  }

  private markClickable(click: Offer['click']): void {
    for (const { cellNumber, classList } of this.board.surface.cells) {
      const isFree = !!click && (click.allow?.includes(cellNumber) ?? true) && !click.deny.includes(cellNumber)
      classList.toggle('free', isFree)
      classList.toggle('offered', isFree && !!click.allow)
    }
  }

  private cellClick(number: number | undefined): void {
    if (number !== undefined && this.board.surface.cells[number]?.matches('.free:not(.hasfig)')) {
      this.finish(String(number))
    }
  }

  private crown(pawn: Fig, letter: string, move: string): void {
    pawn.setSrc(pawn.symbolAs(letter))
    this.finish(`${move}!${letter}`)
  }

  private async sendBoardMove(data: string): Promise<void> {
    const { game, moves } = this.board
    const { moveRecord: offer, confirmed: position } = this
    moves.lastSentMove = { data, at: game.clock.now() }
    // A pass leaves no trace in the position.
    this.sentFor = /^\d/.test(data) ? position : undefined
    const reply = await game.commands.send('move', data)
    const isStanding = this.isOnItsWay && offer === this.moveRecord
    if (this.sentFor === position) this.sentFor = undefined
    if (game.DONE) return
    if (isRefusal(reply)) {
      this.takeBack()
      if (offer === this.moveRecord) this.open()
    } else if (isStanding && offer?.click) this.open()
  }

  private takeBack(): void {
    if (this.before) this.board.surface.setPosition(this.before)
    this.before = undefined
  }

  private sendOptions(isForced: boolean): void {
    const { seats, commands } = this.board.game
    const isOff = getAttr('noboardautomove')
    if (seats.isPlayer && (isOff || isForced)) void commands.send('options', isOff ? 'noboardautomove' : '')
  }
}
