/*
 * Builds the playing area for one game and turns the records told by the service into what the
 * viewer sees. The constructor makes the panel and its parts and hands them to the game; after
 * that, control comes in mostly through the `route_` methods. A game record fixes the size, cells
 * and labels, a position record then fills them through `surface`, and records about seats or
 * colours lead to `checkInverse`, which turns the board round. `input.confirmed` and `past`
 * together let `whatIsOver` tell another game from a move taken back.
 */
import { log } from '../../base/log'
import { stored } from '../../base/storage'
import { readText } from '../../gate/read'
import { setLabel } from '../../lang/phrases'
import { construct } from '../../runtime/kit/elements'
import { track } from '../../runtime/settings'
import { preloadSound } from '../../runtime/sounds'
import type { MomentName, Told } from '../../table/evidence'
import type { Game } from '../../table/game'
import type { KindHooks } from '../../table/kind'
import type { ReplayParams } from '../../table/parts/replay'
import type { GameInfo } from '../../table/records'
import type { Routes } from '../../table/routes'
import { createBoardPlayers } from '../../table/seats/board-players'
import { Arrows } from './arrows'
import { loadBoardStyles } from './cells'
import { Controls } from './controls'
import { Editor } from './editor'
import { isOtherGame, kindOfGame, notationOf } from './grid'
import { Input } from './input'
import { Marks } from './marks'
import { Moves } from './moves'
import { parse } from './proto'
import { BOARD_RECORDS } from './records'
import { SelfCheck } from './self-check'
import { watchSquareness } from './size-watch'
import { Surface } from './surface'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1": cells show their names. */
    usenotation: string
  }
}

export const ready = loadBoardStyles

const MOST_TAKEN_BACK = 3

/** The table of chess, draughts, ugolki, reversi, renju and go. It draws what the service says and knows no rules. */
export default class Board implements KindHooks, Routes<typeof BOARD_RECORDS> {
  readonly records = BOARD_RECORDS
  readonly panel = construct('.boardarea')
  readonly surface: Surface
  /**
   * Field initialisers run before the constructor body, so these parts receive a board whose
   * `surface` and `input` are still undefined. Their constructors may keep the reference but must
   * not read those two.
   */
  readonly marks: Marks = new Marks(this)
  readonly moves: Moves = new Moves(this)
  readonly controls: Controls = new Controls(this)
  readonly editor: Editor = new Editor(this)
  readonly input: Input
  readonly parts: readonly object[]
  private readonly selfCheck: SelfCheck = new SelfCheck(this)
  /** The position before each move of this game that was seen. */
  private readonly past: string[] = []

  constructor(readonly game: Game) {
    const { areas, seats, screen } = game
    const arrows = new Arrows(this)
    this.surface = new Surface(game)
    this.input = new Input(this)
    this.parts = [this.marks, this.moves, this.controls, this.editor, this.input, arrows, this.selfCheck]

    game.setModule('board', this)
    screen.setWideModel()
    seats.setMaxPlayers(2)
    const board = construct('.board', this.panel)
    board.append(this.surface.picture, this.surface.mainboard, arrows.layer, areas.centeredButtons)
    for (const cover of [areas.moveControls, areas.centeredButtons]) cover.classList.add('skipdragmove')
    game.scope.add(watchSquareness(board))
    createBoardPlayers(game, this.panel)
    this.panel.append(this.controls.holder, areas.moveControls)
    track(this.panel, 'figset')
    areas.playZone.prepend(this.panel)
    game.holder.classList.add('boardgamearea')
    game.setTopPanel(this.panel)
    this.addNotationButton()
    preloadSound(['move', 'capture'])
    game.attachObject(this, 'board parser')
  }

  get openOffer(): unknown {
    return this.controls.openOffer
  }

  get isChess(): boolean {
    const { id, chainid } = this.game.info.gameInfo
    return this.isOfType('chess') || /chess/i.test(`${id} ${chainid}`)
  }

  get isCheckers(): boolean {
    return this.isOfType('checkers') || /draughts/i.test(this.game.info.gameInfo.chainid)
  }

  /**
   * An arrow function keeps `this` bound, which `Controls.offer` needs because it takes `isOfType`
   * off the board and calls it bare. Pass names in lower case, since `gameInfo.type` is lowered
   * before comparing.
   */
  readonly isOfType = (...types: string[]): boolean => {
    const { gameInfo, gameType } = this.game.info
    return types.some(type => type === gameInfo.type.toLowerCase() || type === gameType)
  }

  route_game(info: GameInfo | undefined): void {
    const kind = info && kindOfGame(readText(info.raw.board), info.id, info.chainid)
    if (!kind) return
    const { surface, panel, game } = this
    const mirror = /ptdraughts|portuguese/i.test(`${info.id} ${info.chainid} ${info.type}`)
    const isNew = surface.setType(kind)
    surface.face({ inverse: surface.inverse, mirror })
    panel.setAttribute('type', kind.type + kind.width)
    panel.style.setProperty('--width', String(kind.width))
    // Labels are rewritten on each game record, even when the kind is unchanged, because they also
    // depend on `mirror` and `isCheckers`, which can differ between games on boards of one size.
    for (const cell of surface.cells)
      cell.dataset.notation = notationOf(cell.cellNumber, kind.width, this.isCheckers, mirror)
    if (game.seats.whiteSide === undefined) game.seats.route_whiteside(0)
    // Has to follow `setType` and the default for `whiteSide`, as it reads both the surface's type
    // and the white seat.
    this.checkInverse('game')
    // Records come in any order, and these two are read by the size of the board.
    for (const record of isNew ? ['position', 'markers'] : []) {
      // A position that arrived before its board had the right size was turned away by the length
      // check in `route_position`, so the kept record is sent through again.
      if (game.get(record)) game.vgame.route({ [record]: game.get(record) })
    }
  }

  route_position(position: string): void {
    const { surface } = this
    // One character stands for one cell: a board 8 wide has 64 cells and takes exactly 64
    // characters. Any other length leaves figures and markers untouched.
    if (position.length !== surface.cells.length) {
      log(`board: position of WRONG LENGTH ${position.length}`)
      return
    }
    // Drawing is skipped for an echo of the user's own edit, where it could wipe out later edits,
    // and for a position that `input` reports as already shown. `isEcho` must be settled before
    // this runs, which the editor does in `primeroute_position`.
    if (!this.editor.isEcho && !this.input.isMoveShownOver(position)) surface.setPosition(position)
    this.marks.setMarkers()
  }

  /**
   * Relies on `input.confirmed` still holding the position from before the move when this record
   * is routed.
   */
  route_figmove(): void {
    this.past.push(this.input.confirmed)
  }

  /**
   * Otherwise positions of the finished game could pass for moves taken back in the next one.
   */
  ongameend(): void {
    this.past.length = 0
  }

  /**
   * An empty list reaches every player, while a filled one changes only the seats it names and
   * skips those without a player.
   */
  route_figcount(counts: readonly (readonly [number, string])[]): void {
    if (counts.length === 0) for (const player of this.game.seats.all) player.setFigCount('')
    for (const [seat, count] of counts) this.game.seats.getPlayer(seat)?.setFigCount(count)
  }

  route_whiteside(): void {
    this.checkInverse('whiteside')
  }

  route_players(): void {
    this.checkInverse('players')
  }

  watch_checkbottom(): void {
    this.checkInverse('checkbottom')
  }

  parseProto(record: string, params: ReplayParams): Promise<void> {
    return parse(this, record, params)
  }

  /**
   * Undefined means no position was told or nothing changed. With `past` holding p0 to p4, the
   * first is dropped and the last three, p2, p3 and p4, count as taken back. Being told p3
   * therefore gives 'turn', while p0 gives 'game' if `isOtherGame` agrees.
   */
  whatIsOver({ position }: Told): MomentName | undefined {
    const [shown, told] = [this.input.confirmed, readText(position)]
    if (!told || told === shown) return undefined
    // The first one may be that with which the next game begins, too.
    const isTakenBack = this.past.slice(1).slice(-MOST_TAKEN_BACK).includes(told)
    return isOtherGame(shown, told) && !isTakenBack ? 'game' : 'turn'
  }

  makeSnapshot(records: Record<string, unknown>): void {
    Object.assign(records, { position: this.surface.boardPosition, markers: this.marks.markers })
  }

  /** The viewer's own figures stand at the bottom. Boards for stones have no sides. */
  private checkInverse(reason: string): void {
    const { surface, game } = this
    if (surface.type !== 's' && !this.isOfType('infection')) return
    const isBlackView = game.view.getpov !== (game.seats.whiteSide ?? 0)
    // The two conditions cancel out: with white on seat 0, a view from seat 1 is inverted, but
    // turning it by hand as well brings it back to upright.
    const inverse = isBlackView !== game.view.manualRotate
    if (!surface.face({ inverse, mirror: surface.mirror })) return
    this.selfCheck.lastFlip = { at: game.clock.now(), reason }
    this.panel.classList.toggle('inverted', inverse)
    game.view.checkboardplayerspos()
  }

  private addNotationButton(): void {
    const { navi, naviIcons } = this.game.areas
    const button = (navi.notation = construct('button.chip.round.notation A'))
    const show = (isOn: boolean) => {
      this.surface.mainboard.classList.toggle('notation', isOn)
      button.ariaPressed = String(isOn)
    }
    setLabel(button, '{Notation}')
    button.onclick = () => {
      const isOn = button.ariaPressed !== 'true'
      stored.set('usenotation', isOn ? '1' : '')
      show(isOn)
    }
    // Applies the stored choice at once and sets `ariaPressed`, which the click handler reads as
    // the current state.
    show(!!stored.get('usenotation'))
    naviIcons.prepend(button)
  }
}
