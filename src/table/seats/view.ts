import { sideMode } from '../../runtime/settings'
import type { Game } from '../game'
import type { Routes } from '../routes'
import { ARROWS, getPosRelative, isCentral, POSITIONS, type Position } from './positions'

/** Something that stands at a seat's position: an element, or an object that has one. */
export type SeatHolder = (HTMLElement | { readonly holder: HTMLElement }) & {
  onlayout?(position: Position, orientation: 'central' | 'side'): void
}

const STILL_MS = 100

const orientationOf = (position: Position) => (isCentral(position) ? 'central' : 'side')

function writePosition(holder: SeatHolder, position: Position): void {
  const element = holder instanceof HTMLElement ? holder : holder.holder
  Object.assign(element.dataset, { position, orientation: orientationOf(position) })
}

/** From which seat the table is seen, and where on the screen that puts each seat and its things. */
export class View implements Routes {
  /** The seat below, where one was chosen. */
  pov: number | undefined
  /** The user has turned the board. */
  manualRotate = false
  bypos: Partial<Record<Position, number>> = {}
  readonly afterLayout = new Set<() => void>()
  /** The two boxes of a board game, by seat. */
  boardPlayers: { readonly holder: HTMLElement }[] | undefined
  private readonly seatOf = new Map<SeatHolder, number>()
  private readonly unplaced = new Set<SeatHolder>()
  private readonly layout = () => this.layoutHands()
  private readonly placeWaiting = () => {
    for (const holder of this.unplaced) {
      const position = this.game.seats.getPlayer(this.seatOf.get(holder)!)?.position
      if (position) this.give(holder, position)
    }
    this.unplaced.clear()
  }

  constructor(private readonly game: Game) {}

  start(): void {
    const { areas, scope } = this.game
    areas.navi.rotate.onclick = () => this.rotate()
    scope.listen(window, 'sidemode', () => {
      this.rewriteSides()
      this.game.kind.sideModeChanged?.()
    })
  }

  get getpov(): number {
    const { seats, info } = this.game
    const own = seats.getMyPlace(true)
    if (this.pov !== undefined || own >= 0) return this.pov ?? own
    if (seats.maxPlayers === 4) return 2
    if (seats.maxPlayers !== 2 || !info.isboard) return 0
    // A watcher looks from the free side, and the board does not turn when somebody takes it.
    const pov = seats.getUser(1) ? 0 : 1
    if (seats.areTold) this.pov = pov
    return pov
  }

  setpov(seat: unknown): void {
    const pov = typeof seat === 'number' && Number.isFinite(seat) ? seat % (this.game.seats.maxPlayers || 1) : undefined
    if (pov === this.pov) return
    this.pov = pov
    this.requestLayout()
  }

  requestLayout(): void {
    this.game.idle(this.layout)
  }

  route_game(): void {
    this.requestLayout()
    this.checkboardplayerspos()
  }

  route_players(): void {
    this.checkboardplayerspos()
  }

  route_whiteside(): void {
    this.checkboardplayerspos()
  }

  /** Only a watcher turns the board: whoever sits down has their men below. */
  onplacechanged(): void {
    if (this.game.seats.isPlayer) this.markRotated(false)
    this.checkboardplayerspos()
  }

  layoutHands(): void {
    const { game } = this
    const { kind, seats, info, areas } = game
    if (kind.customLayout) {
      kind.customLayout()
      return
    }
    const count = info.gameInfo.sides ?? 0
    const positions = POSITIONS[count]
    if (!positions) return
    const pov = this.getpov
    this.bypos = {}
    positions.forEach((position, index) => this.layoutOne((pov + index) % count, position))
    for (const player of seats.all) if (player.place >= count) player.setBid('')
    // The hand that nobody plays.
    if (count === 3) this.layoutOne(seats.checkPlayer(3).place, 'top')
    for (const owner of game.owners) owner.onlayout?.()
    areas.playArea.dataset.bottomplr = String(pov)
    for (const task of this.afterLayout) task()
    for (const owner of game.owners) owner.onafterlayout?.()
    this.rewriteSides()
  }

  layoutOne(seat: number, position: Position): void {
    const player = this.game.seats.getPlayer(seat)
    if (!player) return
    this.bypos[position] = seat
    player.setPosAttr(position)
    for (const [holder, its] of this.seatOf) if (its === seat) this.give(holder, position)
  }

  /** The holder follows the seat's position from now on. */
  requireLayout(seat: number, holder: SeatHolder): void {
    this.seatOf.set(holder, seat)
    this.unplaced.add(holder)
    this.game.idle(this.placeWaiting)
  }

  private give(holder: SeatHolder, position: Position): void {
    this.unplaced.delete(holder)
    writePosition(holder, position)
    holder.onlayout?.(position, orientationOf(position))
  }

  /** Marks a list of holders by seat with their positions, once. */
  setPositions(list: readonly (SeatHolder | null | undefined)[], pov = this.getpov, count = list.length): void {
    list.slice(0, count).forEach((holder, seat) => {
      const position = getPosRelative(pov, seat, count)
      if (holder && position) writePosition(holder, position)
    })
  }

  getPositionOf(seat: number): Position | undefined {
    const { seats } = this.game
    return seats.getPlayer(seat)?.position ?? (seat >= 0 && seat === seats.myPlace ? 'bottom' : undefined)
  }

  /** The seat's letter or the arrow towards it, as the user likes. */
  arrowSymbol(seat: number): string {
    const { sidename, position } = this.game.seats.getPlayer(seat) ?? {}
    return (sideMode() === 'letters' && sidename) || (position ? ARROWS[position] : '')
  }

  private rewriteSides(): void {
    for (const element of this.game.holder.querySelectorAll<HTMLElement>('[data-arrowsymbol]')) {
      const { arrowsymbol } = element.dataset
      if (arrowsymbol) this.game.contracts.writeSide(element, Number(arrowsymbol))
    }
  }

  checkboardplayerspos(): void {
    if (!this.boardPlayers) return
    const bottom = (this.getpov + Number(this.manualRotate)) % 2
    this.boardPlayers.forEach(({ holder }, seat) => {
      holder.dataset.pos = seat === bottom ? 'bottom' : 'top'
      holder.setAttribute('pos', holder.dataset.pos)
    })
    this.game.areas.matchScore.holder.dataset.bottom = String(bottom)
  }

  private markRotated(on: boolean): void {
    this.manualRotate = on
    this.game.areas.navi.rotate.classList.toggle('rotated', on)
  }

  rotate(): void {
    const { areas, scope, clock, watcher } = this.game
    this.markRotated(!this.manualRotate)
    // The table turns at once: nothing flies across it.
    areas.playArea.classList.add('still')
    scope.after(clock, STILL_MS, () => areas.playArea.classList.remove('still'))
    if (this.boardPlayers) {
      this.checkboardplayerspos()
      watcher.call('checkbottom')
    } else this.setpov(this.getpov + 1)
  }
}
