/*
 * Gives the card code one narrow view of a game, so that packs and holders need not know how the
 * game is divided into hands, seats, areas and info. The view copies nothing from the game: its
 * getters read the current value at each access, and writes to the pack go through to the game's
 * hands. Its own state is the hooks, which is why callers must share one view per game through
 * cardHost.
 */
import type { Game } from '../../table/game'
import type { Cardholder } from '../holder/cardholder'
import type { CardHooks, CardHost } from './host'
import type { Pack } from './pack'

declare module '../../table/watcher' {
  interface TableEvents {
    /** The holders have placed their cards. */
    cardholderidle: undefined
  }
}

/**
 * Weak keys let a game and its view be collected together, although the view refers back to the
 * game.
 */
const views = new WeakMap<Game, CardHost>()

/** The game as its pack and its holders see it; one for each game. */
export function cardHost(game: Game): CardHost {
  let view = views.get(game)
  if (!view) views.set(game, (view = new GameView(game)))
  return view
}

class GameView implements CardHost {
  /**
   * Kept on the view itself, so a second view of the same game would start without the hooks set
   * on the first.
   */
  hooks: CardHooks = {}

  constructor(readonly game: Game) {}

  get pack() {
    return this.game.hands.pack as Pack | undefined
  }
  /**
   * Stored on the game's hands, so code that reads the pack there sees the same one.
   */
  set pack(pack) {
    this.game.hands.pack = pack
  }
  get allCardHolders() {
    return this.game.hands.allCardHolders as Set<Cardholder>
  }
  get scope() {
    return this.game.scope
  }
  get clock() {
    return this.game.clock
  }
  get playArea() {
    return this.game.areas.playArea
  }
  get playZone() {
    return this.game.areas.playZone
  }
  get topPanel() {
    // Anything that is not an HTML element, a missing panel included, is reported as undefined.
    const { topPanel } = this.game.areas
    return topPanel instanceof HTMLElement ? topPanel : undefined
  }
  get type() {
    // A card keeps the deck that it was made for, so here a passing fault of the record must not count.
    return this.game.module === 'chipoker' ? 'chio' : (this.game.info.gameInfo.type ?? '')
  }
  get isbridge() {
    return this.game.info.isbridge
  }
  get ispref() {
    return this.game.info.ispref
  }
  get isdomino() {
    return this.game.info.isdomino
  }
  get ispoker() {
    return this.game.info.ispoker
  }
  get iscards() {
    return this.game.info.iscards
  }
  get isClosedHandsInvisible() {
    return this.game.info.isClosedHandsInvisible
  }
  get suits() {
    return this.game.info.suits
  }
  get handCount() {
    return this.game.hands.handCount
  }
  get isonehandonly() {
    return this.game.hands.isonehandonly
  }
  get newLayout() {
    return this.game.newLayout
  }
  get isPreview() {
    return this.game.isPreview
  }
  get gameState() {
    return this.game.phase.gameState
  }
  get inprogress() {
    return this.game.phase.inprogress
  }
  get trump() {
    // Undefined as long as there is no contract.
    return this.game.contracts.contract?.suit
  }
  get prefdummy() {
    return this.game.info.dealInfo.prefdummy
  }
  get maxPlayers() {
    return this.game.seats.maxPlayers
  }
  get seatCount() {
    // Counts the entries in the player list, which may differ from maxPlayers; the size solver
    // falls back to maxPlayers when this is 0.
    return this.game.seats.players.length
  }
  get myPlace() {
    return this.game.seats.myPlace
  }
  get isPlayer() {
    return this.game.seats.isPlayer
  }
  get canOperate() {
    return this.game.roles.canOperate
  }
  get noNames() {
    return this.game.seats.noNames
  }
  get sideStat() {
    return this.game.seats.sideStat.players
  }
  get dragInfo() {
    return this.game.input.dragInfo
  }
  get dealKey() {
    const { number, raw } = this.game.info.dealInfo
    // A tour number of 0 or an empty one falls back to the deal's number, and the key is a string
    // either way.
    return String(raw.tournumber || number)
  }

  positionOf(seat: number) {
    // Undefined when no player is found for the seat.
    return this.game.seats.getPlayer(seat)?.position
  }

  setAttr(name: string, value: boolean) {
    // False is passed on as empty text, not as the word "false".
    return this.game.areas.setAttr(name, value ? 'true' : '')
  }

  addResizeListener(listener: () => void): void {
    this.game.sizing.addResizeListener(listener)
  }

  holdersIdle(): void {
    // Raises the event declared above, which carries no data.
    this.game.watcher.call('cardholderidle')
  }
}
