/*
 * Builds the board of a two-player game and holds its parts together: surface, dice, marks,
 * controls, input and play reach each other through this one object. The constructor lays out the
 * elements and attaches the object to the game as its last step. From then on the route methods
 * bring records onto the board. Changes of type, place, white side or rotation come together in
 * checkBottom, which turns the board and then places dice and cube to match.
 */
import { stored } from '../../base/storage'
import { isTestAudience } from '../../base/test-audience'
import { readText } from '../../gate/read'
import { setLabel } from '../../lang/phrases'
import { construct, show } from '../../runtime/kit/elements'
import { preloadSound } from '../../runtime/sounds'
import { cssInject } from '../../runtime/styles'
import type { MomentName, Told } from '../../table/evidence'
import type { Game } from '../../table/game'
import type { KindHooks } from '../../table/kind'
import type { GameInfo } from '../../table/records'
import { createBoardPlayers } from '../../table/seats/board-players'
import { Controls } from './controls'
import { Dice } from './dice'
import { pipsOf } from './geometry'
import { Input } from './input'
import { Marks } from './marks'
import { Notices } from './notices'
import { Play } from './play'
import { type Colour, parsePos } from './position'
import { parse } from './proto'
import { GAMMON_RECORDS, type GammonRoutes } from './records'
import { Surface } from './surface'

declare module '../../base/storage' {
  interface StoredKeys {
    /** "1": the points show their numbers. */
    bgnotation: string
  }
}

export const ready = (): Promise<void> => cssInject('bg')

/** A hit sends a checker back by so many pips. */
const MOST_OF_A_HIT = 24

/**
 * "bg-short" gives "short". A chain that is missing or has no dash gives an empty type, which
 * stands for unknown.
 */
const typeOfChain = (chain = '') => chain.split('-')[1] ?? ''

/** The table of backgammon and narde. */
export default class Gammon implements KindHooks, GammonRoutes {
  readonly records = GAMMON_RECORDS
  readonly panel = construct('.bgarea')
  readonly surface = new Surface()
  readonly dice = new Dice()
  readonly marks: Marks = new Marks(this)
  readonly controls: Controls = new Controls(this)
  /**
   * Assigned in the constructor body, after marks, controls and input have already been handed
   * this object. Their constructors must therefore not read it.
   */
  readonly play: Play
  readonly parts: readonly object[]
  /** "short", "short_nack", "long_crazy"; empty until it is known. */
  bgtype = ''
  /** The test audience gets planned moves and the right click. */
  isTestLook = false
  private readonly input: Input = new Input(this)
  /**
   * The last value given to placeDice, so that the dice can be placed again after the board has
   * turned.
   */
  private mover = 0

  constructor(readonly game: Game) {
    const { areas, seats, screen, vgame, info } = game
    const { panel, surface } = this
    this.play = new Play(this)
    this.parts = [this.play, this.controls, this.input, new Notices(this)]
    game.setModule('bg', this)
    screen.setWideModel()
    seats.setMaxPlayers(2)
    surface.board.append(this.dice.holder, areas.cube.button)
    construct('.bgframe', panel).append(surface.board, areas.moveControls, areas.centeredButtons)
    createBoardPlayers(game, panel)
    panel.append(areas.gameButtonsBar)
    areas.playZone.prepend(panel)
    areas.playArea.classList.add('gammon')
    game.setTopPanel(panel)
    this.addNotationButton()
    // Here players turn the board too, also after they have sat down.
    delete areas.navi.rotate.dataset.visibleifplayer
    void show(areas.navi.rotate)
    preloadSound(['roll', 'roll1'])
    // The answer comes later; until then the flag is false and the right click stays with the
    // browser.
    void isTestAudience(10).then(isIn => (this.isTestLook = isIn))
    this.setType(typeOfChain(info.gameInfo.chainid || vgame.options.game))
    game.attachObject(this, 'gammon')
  }

  /** The sides run against each other, and hit. */
  get isshort(): boolean {
    // "short_nack" counts as short, "long_crazy" does not. A type that is still unknown is treated
    // like the long games.
    return this.bgtype.includes('short')
  }

  route_game(info: GameInfo | undefined): void {
    if (!info) return
    const { seats } = this.game
    // The record's own type goes first, then the one already known, and the chain's last. Play is
    // told only when setType reports a real change.
    if (this.setType(readText(info.raw.bgtype) || this.bgtype || typeOfChain(info.chainid))) this.play.onplacechanged()
    // An untold white side becomes 0; one that is already known is left alone.
    if (seats.whiteSide === undefined) seats.route_whiteside(0)
  }

  route_bgpos(text: string): void {
    this.surface.setPosition(text)
  }

  route_bgmove([from = -1, to = -1]: readonly (number | undefined)[]): void {
    // The hit is judged on the board as it is before the step, because arguments are evaluated
    // before the call. Missing cells arrive as -1.
    this.surface.step(from, to, this.surface.wouldHit(from, to))
  }

  route_bgdices(text: string): void {
    // For a roll that play is already handling only the record is kept. Showing it would overwrite
    // the order and the used marks of the dice, which the user's own steps may have changed.
    if (this.play.isOfRoll(text)) this.dice.bgdicesstr = text
    else this.dice.showText(text)
    if (text) this.placeDice(text[0] === 'b' ? 1 : 0)
  }

  route_bgpips(counts: readonly string[]): void {
    for (const [colour, { label }] of this.surface.cells.slice(-2).entries()) label.textContent = counts[colour] ?? ''
  }

  route_cube = () => this.placeCube()
  route_whiteside = () => this.checkBottom()
  onplacechanged = () => this.checkBottom()
  watch_checkbottom = () => this.checkBottom()

  missClick(): void {
    this.input.missClick()
  }

  parseProto(record: string): Promise<void> {
    return parse(this.game, record, this.bgtype)
  }

  /** Whoever leads is set back by one hit at most, and by far more with a new game. */
  whatIsOver({ bgpos }: Told): MomentName | undefined {
    // Takes the position play last knew and the one now told; if either is missing or both are
    // equal, nothing is over.
    const [former, told] = [this.play.bgpos, readText(bgpos)]
    if (!former || !told || told === former) return undefined
    const [before, now] = [former, told].map(text => {
      const cells = parsePos(text)
      return Math.min(pipsOf(this.isshort, cells, 0), pipsOf(this.isshort, cells, 1))
    })
    // Measures the side with fewer pips to go. If it had 30, a hit leaves it at 54 or less; a new
    // game of the usual short kind starts at 167 and is reported as "game".
    return now! > before! + MOST_OF_A_HIT ? 'game' : 'turn'
  }

  makeSnapshot(records: Record<string, unknown>): void {
    // Takes the position from the board itself, so steps played since the last told position are
    // included.
    Object.assign(records, { cube: this.game.cube.str, bgpos: this.surface.position, bgdices: this.dice.bgdicesstr })
  }

  /** Whether it is another one. */
  setType(bgtype: string): boolean {
    if (bgtype === this.bgtype) return false
    // The same value goes to the board's dataset, where selectors can find it.
    this.bgtype = this.surface.board.dataset.bgtype = bgtype
    this.checkBottom()
    return true
  }

  /** Everybody rolls on the half at their right hand. */
  placeDice(mover = this.mover): void {
    this.mover = mover
    // The roll button gets the same side as the dice, so both stand on the half of whoever rolls.
    const position = mover === this.game.view.getpov ? 'right' : 'left'
    this.dice.holder.dataset.position = this.controls.roll.dataset.position = position
  }

  private checkBottom(): void {
    const { seats, view } = this.game
    // Each of these three facts turns the board by half, so two of them cancel out: white at place
    // 1, seen from place 1, gives 2 and so colour 0 at the bottom.
    const turns = (seats.whiteSide ?? 0) + Number(view.getpov === 1) + Number(view.manualRotate)
    this.surface.face(this.isshort, (turns % 2) as Colour)
    this.placeDice()
    // Comes after the board is faced, since placeCube asks the surface which colour is at the
    // bottom.
    this.placeCube()
  }

  /** The cube moves towards its owner. */
  private placeCube(): void {
    const { cube, areas, seats } = this.game
    // Turns the colour at the bottom into a place, because the cube's owner is a place. With white
    // at place 1, colour 0 at the bottom means place 1.
    const bottomPlace = (this.surface.bottom + (seats.whiteSide ?? 0)) % 2
    areas.cube.button.dataset.vside = cube.who === undefined ? 'center' : cube.who === bottomPlace ? 'bottom' : 'top'
  }

  private addNotationButton(): void {
    const { navi, naviIcons } = this.game.areas
    const button = (navi.notation = construct('button.chip.round.notation 24'))
    // Switches the class and the pressed state together and returns the latter as text, "true" or
    // "false".
    const set = (isOn: boolean) => (button.ariaPressed = String(this.surface.board.classList.toggle('notation', isOn)))
    setLabel(button, '{Gammon_numbers}', 'title')
    button.ariaLabel = `${button.title} 1–24`
    // Asks for the opposite of the present state and stores the outcome. Off is stored as an empty
    // text, which the check below reads as false.
    button.onclick = () => stored.set('bgnotation', set(button.ariaPressed !== 'true') === 'true' ? '1' : '')
    set(!!stored.get('bgnotation'))
    naviIcons.prepend(button)
  }
}
