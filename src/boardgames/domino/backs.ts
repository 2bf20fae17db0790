import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { backsImage, backsRun, dominoSideScale } from '../../cards/deck/domino-backs'
import type { Cardholder } from '../../cards/holder/cardholder'
import { middleX } from '../../cards/layout/rects'
import { countBones } from './bones'
import type Domino from './domino'

const LOOP_MS = 3000
const MOST_CHANGES = 6
const SMALL_ARROW = 0.45

/** How large closed hands are drawn: they give way before the chain does. */
export class Backs {
  /** The hands are changing their size: the field is not yet what it will be. */
  isPending = false
  /** Backs grow at most once after a new deal or a resize. */
  mayGrow = true
  private isForcedHalf = false
  private isFrozen = false
  private changes: number[] = []
  private bones = 0

  constructor(private readonly table: Domino) {
    table.hooks.dominoBackScale = 1
  }

  private get scale(): number {
    return this.table.hooks.dominoBackScale ?? 1
  }

  watch_handchanged(): void {
    this.dominoCountsOnAvatars()
  }

  onafterlayout(): void {
    this.dominoCountsOnAvatars()
  }

  /** Asked before the bones shrink; true when the backs have done so instead. */
  makeRoom(): boolean {
    const before = this.scale
    if (!this.isForcedHalf && before > 0.5) this.chooseBackScale()
    return this.scale !== before
  }

  chooseBackScale(): void {
    const { holders, hooks, game, panel, tails, chain } = this.table
    const { newLayout } = game
    const height = holders.cards.unifiedHeight
    const top = holders.at('top')?.holder.isConnected ? holders.at('top') : undefined
    // A table of three has no top hand; only the older table measures by it.
    if (!height || !(newLayout || top)) return
    const bones = countBones(tails.bones)
    if (bones < this.bones) Object.assign(this, { isForcedHalf: false, isFrozen: false, mayGrow: true })
    this.bones = bones
    const isUpright = newLayout && panel.clientHeight > panel.clientWidth
    const isCrowded = isUpright && game.seats.maxPlayers > 2
    const isLow = panel.clientHeight < 6 * height
    const fitting = !newLayout && top ? this.largestThatFits(top, height) : isCrowded ? 0 : isLow ? 0.5 : 1
    this.isForcedHalf ||= newLayout && chain.isShrunk && fitting > 0.5
    this.setArrowScale(newLayout && (this.isForcedHalf || chain.isOverArrow) ? SMALL_ARROW : 0)
    const wanted = this.isForcedHalf ? Math.min(0.5, fitting) : fitting
    const scale = this.isFrozen || (newLayout && wanted > this.scale && !this.mayGrow) ? this.scale : wanted
    const side = newLayout && !isUpright ? dominoSideScale(height) : 0
    if (scale === this.scale ? side === (hooks.dominoSideBackScale ?? 0) : this.isLooping(scale)) return
    this.setScales(scale, side)
  }

  /** A hand that shows no backs has its count on the seat. */
  private dominoCountsOnAvatars(): void {
    const { holders, game } = this.table
    for (const [seat, hand] of holders.cardHolder.entries()) {
      const player = game.seats.getPlayer(seat)
      if (!player) continue
      player.setClosedCount(hand.showsBacks || !player.position ? 0 : hand.countClosed)
      player.getCC.classList.toggle('bone', game.newLayout)
      player.getCC.style.backgroundImage = game.newLayout ? backsImage(1) : ''
    }
  }

  /** The older table: the largest backs of the top hand that stay clear of the chain under them. */
  private largestThatFits(top: Cardholder, height: number): number {
    const { free, reach } = this.roomUnder(top, height)
    const fits = (scale: number) => (free - height * scale) / 2 - reach >= 8 + (scale > this.scale ? 0.1 * height : 0)
    return [1, 0.5].find(fits) ?? 0
  }

  /** The field's height if the top hand had no backs, and how far the chain under them reaches up from the middle. */
  private roomUnder(top: Cardholder, height: number): { free: number; reach: number } {
    const { field, tails } = this.table
    const hand = field.fromScreen(top.holder.getBoundingClientRect())
    const band = backsRun(top.countClosed || 1, height) / 2 + 8
    const under = tails.rects.filter(({ left, right }) => right > middleX(hand) - band && left < middleX(hand) + band)
    const room = field.rect?.height ?? 0
    return {
      free: room - hand.bottom + (top.showsBacks ? height * this.scale : 0),
      reach: room / 2 - Math.min(...under.map(rect => rect.top)),
    }
  }

  /** Counts a change; too many in a row freeze the scale until the next deal. */
  private isLooping(scale: number): boolean {
    const { clock, game } = this.table
    const now = clock.now()
    this.mayGrow = false
    this.changes = [...this.changes.filter(time => now - time <= LOOP_MS), now]
    if (this.changes.length <= MOST_CHANGES) return false
    this.isFrozen = true
    this.changes = []
    log(`domino backs: loop — frozen at ${this.scale} until next deal`)
    if (game.newLayout) slot('bugReport')?.(`domino backs: loop (scale ${this.scale} <-> ${scale}, ${this.describe()})`)
    return true
  }

  private describe(): string {
    const { holders } = this.table
    const [top, height] = [holders.at('top'), holders.cards.unifiedHeight]
    const room = top && this.roomUnder(top, height)
    const measures = room ? `free ${Math.round(room.free)}px, chain up ${Math.round(room.reach)}px, ` : ''
    return `${measures}tile ${Math.round(height)}px, bones ${this.bones}`
  }

  private setArrowScale(scale: number): void {
    const { hooks, game } = this.table
    if (scale === (hooks.arrowScale ?? 0)) return
    hooks.arrowScale = scale || undefined
    game.watcher.call('layout:request', 'dominoarrow')
  }

  private setScales(scale: number, side: number): void {
    const { hooks, holders, moves, chain, field, game } = this.table
    log(`domino backs: ${this.scale} -> ${scale}, side ${side}`)
    hooks.dominoBackScale = scale
    hooks.dominoSideBackScale = side
    for (const hand of holders.cardHolder) hand.gameResize()
    this.dominoCountsOnAvatars()
    moves.checkPackPosition()
    chain.isDirty = true
    if (!field.isConnector) {
      this.isPending = true
      field.fitField()
    }
    game.watcher.call('layout:request', 'dominobacks')
  }
}
