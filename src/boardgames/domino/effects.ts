/*
 * Animates what the records tell: a back flies from the boneyard to the seat that draws, a passing
 * seat swells for a moment, and the points of a move rise from its bone. Draws and passes are
 * shown on the new layout while the page is visible. A flight is chained on the game, and a pass
 * waits for the game's animations, so the two keep their order.
 */
import { log } from '../../base/log'
import { backsImage } from '../../cards/deck/domino-backs'
import { shownRect } from '../../cards/layout/measure'
import { middleX, middleY, type Rect } from '../../cards/layout/rects'
import { animate } from '../../runtime/animation/animate'
import { construct, prefersStillness } from '../../runtime/kit/elements'
import { playSound } from '../../runtime/sounds'
import { ended } from '../../table/effects/motion'
import type Domino from './domino'
import type { DominoRoutes } from './records'
import type { Item } from './tails'

/**
 * Much longer than the flight of 220 ms; releaseHand ends the hold once the back has landed.
 */
const HOLD_MS = 2000
const BUBBLE_MS = 1400
/**
 * Eight retries 50 ms apart give a bone 400 ms to get its place; after that its points are not
 * shown.
 */
const BUBBLE_TRIES = 8

/** What stands for a seat's bones on the screen: its hand, or else its count, face or plate. */
export function seatElement({ holders, game }: Domino, seat: number | undefined): HTMLElement | undefined {
  const player = seat === undefined ? undefined : game.seats.getPlayer(seat)
  // Takes the first one that has a rectangle on the screen, so the result is undefined when none
  // is shown.
  return [holders.hand(seat)?.holder, player?.getCC, player?.elavatar, player?.elbox].find(shownRect)
}

/** Shows a draw, a pass and the points of a move. */
export class Effects implements DominoRoutes {
  constructor(private readonly table: Domino) {}

  private get isSeen(): boolean {
    return this.table.game.newLayout && !document.hidden && this.table.panel.isConnected
  }

  async route_dominodraw(seat: number | undefined): Promise<void> {
    const { holders, hooks, hands, panel, game } = this.table
    const from = shownRect(holders.pack.backs.badge) ?? shownRect(holders.pack.holder)
    const to = shownRect(seatElement(this.table, seat))
    if (!this.isSeen || seat === undefined || !from || !to) return
    // A scale of 0 is possible, as on an upright table of three, and would give a back without
    // height, so 0.5 replaces it.
    const scale = (holders.hand(seat)?.isSide ? hooks.dominoSideBackScale : hooks.dominoBackScale) || 0.5
    // Cards 100px high at scale 0.5 give a back of 50x26. An unknown card height counts as 60, and
    // nothing gets lower than 24.
    const height = Math.max(24, (holders.cards.unifiedHeight || 60) * scale)
    const width = (height * 26) / 50
    // The rects are on the screen while the back is placed in the panel, so the panel's origin is
    // taken off, and half the back's size to centre it.
    const origin = panel.getBoundingClientRect()
    const on = (rect: Rect) => ({
      x: middleX(rect) - origin.left - width / 2,
      y: middleY(rect) - origin.top - height / 2,
    })
    const back = construct('.dominodraw', panel)
    Object.assign(back.style, { width: `${width}px`, height: `${height}px`, backgroundImage: backsImage(1) })
    animate.set(back, on(from))
    // Held before the flight begins, so the hand does not show the drawn bone while its back is
    // still on the way.
    hands.holdHand(seat, HOLD_MS)
    await animate.to(back, { ...on(to), duration: 220, far: { max: 300 }, chain: game, liftz: false })
    back.remove()
    hands.releaseHand(seat)
  }

  async route_dominopass(seat: number | undefined): Promise<void> {
    if (!this.isSeen) return
    await animate.idle(this.table.game)
    // The table may have been removed during the wait.
    if (!this.table.panel.isConnected) return
    log(`domino: seat ${seat} passes`)
    void playSound('move')
    const frames = [{ scale: 1 }, { scale: 1.18, offset: 0.35 }, { scale: 1 }]
    if (!prefersStillness()) seatElement(this.table, seat)?.animate(frames, { duration: 320, easing: 'ease-out' })
  }

  /** The points rise from the bone that made them, once it has its place. */
  showGain(bone: Item, gain: number, tries = BUBBLE_TRIES): void {
    const { panel, field, scope, clock } = this.table
    if (!panel.isConnected) return
    if (!bone.rect || !field.rect) {
      if (tries > 0) scope.after(clock, 50, () => this.showGain(bone, gain, tries - 1))
      return
    }
    const bubble = construct('.dominogain', panel)
    bubble.textContent = `+${gain}`
    // The bone lies in the field and the field in the panel, so their offsets add up to a place in
    // the panel.
    bubble.style.left = `${field.rect.left + middleX(bone.rect)}px`
    bubble.style.top = `${field.rect.top + bone.rect.top}px`
    const rise = prefersStillness() ? 0 : -1
    const at = (offset: number, opacity: number, up: number) => ({
      offset,
      opacity,
      transform: `translateY(${rise * up}%)`,
    })
    // Of 1400 ms, the first 168 fade the bubble in and those after 770 fade it out. The shift is
    // in percent of its own height.
    const frames = [at(0, 0, 0), at(0.12, 1, 15), at(0.55, 1, 70), at(1, 0, 130)]
    void ended(bubble.animate(frames, BUBBLE_MS)).then(() => bubble.remove())
  }
}
