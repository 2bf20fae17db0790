/*
 * Turns the table's records into what the seats show: lines, boxes of cards being placed, markers
 * and pinned cards. Records that touch the lines pass through `withLines`, which keeps them until
 * the game's id has told how many lines to build and `setLines` replays them. Lines of other seats
 * are written as told, while the user's own are stored in `told` and laid by `layOwn`, which
 * merges in the moves that `Placing` still has under way. Pinning is worked out afresh whenever
 * lines or free cards change.
 */
import { log } from '../../base/log'
import type { Change } from '../../gate/types'
import { construct } from '../../runtime/kit/elements'
import { cssInject } from '../../runtime/styles'
import type { Game } from '../../table/game'
import type { GameInfo } from '../../table/records'
import type { Card } from '../deck/card'
import { cardHost } from '../deck/game-host'
import { type Pack, packOf } from '../deck/pack'
import { HandArea } from './hand-area'
import { Placing } from './placing'
import { CHIO_RECORDS, type ChioRoutes, type Dealt, type Offer } from './records'

export const ready = (): Promise<unknown> => Promise.all([cssInject('cards'), cssInject('chipoker')])

const SETTLE_MS = 500

/** Open-face Chinese poker: each seat builds its lines card by card. */
export class Chipoker implements ChioRoutes {
  readonly records = CHIO_RECORDS
  readonly panel = construct('.chio.cardspanel')
  readonly pack: Pack
  readonly areas: readonly HandArea[]
  /**
   * Created before the constructor body has set `pack` and `areas`, so the constructor of
   * `Placing` may store this object but must not read those two.
   */
  private readonly placing = new Placing(this)
  /** Unknown until the game's id tells. */
  private linesCount: number | undefined
  /**
   * Empty until the first id, so that the first game clears nothing.
   */
  private gameId = ''
  private free: readonly (Card | null)[] = []
  /** The lines of the user's own seat, as they were told last. */
  private told: readonly (readonly (Card | null)[])[] = []
  /** Records that came before the lines were built, in the order of their latest arrival. */
  private readonly pending = new Map<string, () => void>()

  /**
   * The object is attached last, when the pack, the areas and the panel that its route methods use
   * exist.
   */
  constructor(readonly game: Game) {
    game.setModule('chipoker', this)
    game.screen.setWideModel()
    game.setTopPanel(this.panel)
    game.areas.playArea.classList.add('fixedavatarsize')
    game.areas.playZone.prepend(this.panel)
    this.pack = packOf(cardHost(game))
    this.areas = [0, 1, 2, 3].map(seat => new HandArea(game, seat))
    this.panel.append(...this.areas.map(({ holder }) => holder), this.placing.hint, game.areas.moveControls)
    game.attachObject(this)
  }

  /**
   * Clearing comes before `setLines`, which returns at once if the new game has as many lines as
   * the old one and would leave the old cards lying. A record without an id only refreshes which
   * seats are shown.
   */
  route_game(info: GameInfo | undefined): void {
    if (info?.id) {
      if (this.gameId && info.id !== this.gameId) this.clearall()
      this.gameId = info.id
      this.setLines(info.id.includes('_4') ? 4 : 3)
    }
    this.route_players()
  }

  route_players(): void {
    for (const area of this.areas)
      area.setShown(this.linesCount !== undefined && area.seat < this.game.seats.maxPlayers)
  }

  ondealend(): void {
    this.clearall()
  }

  route_move(offer: Offer | undefined, name: string): void {
    this.withLines(name, () => this.placing.take(offer))
  }

  /**
   * The user's own seat is skipped, as its box is filled from the offer in `route_move`.
   */
  route_chiomove(dealt: Dealt | undefined, name: string): void {
    this.withLines(name, () => {
      if (dealt && dealt.seat !== this.game.seats.myPlace) this.setMove(dealt)
      // A table that is entered late is told the empty record and the user's offer in any order.
      else if (!dealt) this.hideBoxes(this.placing.isOn)
    })
  }

  route_chiomovecards(cards: string, name: string): void {
    this.withLines(name, () => this.setFreeCards(cards))
  }

  route_chiomarkers(markers: readonly string[], name: string): void {
    this.withLines(name, () => {
      for (const { seat, marker } of this.areas) {
        const text = markers[seat] ?? ''
        // A text in brackets is meant for its own seat alone: "(2)" at seat 0 is blank for a user
        // at seat 1.
        const isPrivate = text.startsWith('(') && seat !== this.game.seats.myPlace
        marker.textContent = text === 'x' ? '❌' : isPrivate ? '' : text
      }
    })
  }

  route_dealstates(states: readonly string[]): void {
    for (const { seat, marker } of this.areas) marker.dataset.now = states[seat] ?? ''
  }

  /**
   * The three records share one method, which finds the seat in the last character of the record's
   * name. It is not bound, so it must be called on this object.
   */
  route_chiohand_0 = this.setCombs
  route_chiohand_1 = this.setCombs
  route_chiohand_2 = this.setCombs

  /**
   * A count of 0 means that it was not given, and the codes are counted instead: "sa,hk,dq" makes
   * 3. With "0,3;" the codes are empty and the box is sized for 3 cards.
   */
  setMove({ seat, count, cards }: Dealt): void {
    log(`chio: chioSetMove: ${seat}/${count} ${cards}`)
    this.hideBoxes(this.placing.isOn, seat)
    this.areas[seat]?.showBox(count || cards.split(',').length, cards)
  }

  /** These may still move; all others in the lines are pinned. */
  setFreeCards(cards: string): void {
    this.free = this.pack.getCards(cards)
    this.pin()
  }

  private setCombs(lines: readonly string[], name: string, { secret }: Change): void {
    const seat = Number(name.at(-1))
    // For the user's own seat a record counts only if its secret is all digits; otherwise it is
    // dropped here and not kept for later either.
    if (seat === this.game.seats.myPlace && !/^\d+$/.test(secret ?? '')) return
    this.withLines(name, () => {
      const area = this.areas[seat]!
      if (seat === this.game.seats.myPlace) {
        // Mapped over the lines that were built, so `told` has one entry for each, also where the
        // record is shorter.
        this.told = area.lines.map((_, index) => this.pack.getCards(lines[index]))
        this.layOwn()
        return
      }
      area.lines.forEach((line, index) => line.setStr(lines[index] ?? ''))
      area.checkBonuses()
      this.pin()
    })
  }

  /** What was told of the user's own lines, and over it what is on its way to the service. */
  layOwn(): void {
    const area = this.areas[this.game.seats.myPlace]
    area?.lines.forEach((line, index) => line.setStr(this.placing.over(this.told[index] ?? [], line)))
    area?.checkBonuses()
    this.pin()
    this.placing.checkMoveControls()
  }

  /**
   * Goes through the whole pack rather than the changed cards, so that a card which has left a
   * line loses its pin too.
   */
  private pin(): void {
    const placed = this.areas.flatMap(({ lines }) => lines).flatMap(({ cards }) => cards)
    for (const card of this.pack.allSet) {
      card.classList.toggle('pinned', placed.includes(card) && !this.free.includes(card))
    }
  }

  private hideBoxes(sparesMine: boolean, spared?: number): void {
    for (const area of this.areas) {
      if (area.seat !== spared && !(sparesMine && area.seat === this.game.seats.myPlace)) area.hideBox()
    }
  }

  private clearall(): void {
    this.told = []
    for (const area of this.areas) area.clear()
    this.pin()
  }

  private withLines(record: string, task: () => void): void {
    if (this.linesCount) return void task()
    log(`chio: ${record} before holders — kept until .game`)
    // Setting a key that a Map already holds keeps its old position; deleting it first moves the
    // record to the end, so the replay follows the latest arrivals.
    this.pending.delete(record)
    this.pending.set(record, task)
  }

  /**
   * The holders must exist before the kept tasks run, since those write into `area.lines`. The
   * same count again changes nothing, so a repeated game record does not wipe the cards.
   */
  private setLines(count: number): void {
    if (count === this.linesCount) return
    const { scope, clock, sizing } = this.game
    this.linesCount = count
    for (const area of this.areas) area.createHolders(count)
    scope.after(clock, SETTLE_MS, () => sizing.checkResize())
    if (this.pending.size > 0)
      log(`chio: replaying ${this.pending.size} fields kept before holders (${[...this.pending.keys()]})`)
    for (const task of this.pending.values()) task()
    this.pending.clear()
  }
}

export default Chipoker
