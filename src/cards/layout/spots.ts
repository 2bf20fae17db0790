/*
 * Sizes the hands of a table in the new layout and puts them where a separately loaded layout
 * model wants them. Sizes come straight from each hand's own bounds, while spots need the model:
 * the first call for spots starts the load, and its arrival requests another layout pass that can
 * use it. Whether spots are in force is remembered between passes, because both measuring and
 * comparing are told of it. Once the layout has settled, the model also gets the resting table to
 * observe.
 */
import { messageOf } from '../../base/failure'
import { log } from '../../base/log'
import { handPlaces } from '../../runtime/layout/switches'
import { type LazyModules, loadModule } from '../../runtime/modules/loader'
import type { Cardholder } from '../holder/cardholder'
import type { Cards } from '../tricks/cards'
import { isSide, POSITIONS, SIDES, type Side } from './measures'

type Model = LazyModules['mods/layoutmodel']

/** Gives each hand its size, and where hand places are switched on its spot from the layout model. */
export class Spots {
  spotsOn = false
  /** Where the model wants the side hands, lift aside. */
  readonly modelTops: Partial<Record<Side, number>> = {}
  /**
   * Undefined until a load succeeds; a load that yields nothing leaves it so, and the next pass
   * tries again.
   */
  private model: Model | undefined
  private isLoading = false

  constructor(private readonly view: Pick<Cards, 'table' | 'panel' | 'holders' | 'layoutRequest'>) {}

  /** A hand in rows gets the size that it finds nice; any other sizes itself. */
  placeHands(): void {
    const { table, panel, holders } = this.view
    const tableWidth = panel.clientWidth
    const { unifiedWidth: cw, myDeck: deck } = holders.cards
    if (!table.newLayout || !tableWidth || !cw) return
    for (const position of POSITIONS) {
      const hand = holders.at(position)
      // Only side hands have an opposite. It is asked with an opposite width of 0, so that neither
      // side's answer waits for the other's.
      const opposite = isSide(position) ? holders.at(position === 'left' ? 'right' : 'left') : undefined
      const backs = opposite?.bounds({ tableWidth, oppWidth: 0 })
      const oppWidth = backs?.kind === 'backs-column' ? (backs.w?.nice ?? 0) : 0
      const { kind, w, h } = hand?.bounds({ tableWidth, oppWidth }) ?? {}
      // The maximum wins over the minimum: nice 350 between 200 and 320 gives 320. The height is
      // taken as it is.
      const size = kind === 'rows' && w && h ? { w: Math.min(w.max, Math.max(w.min, w.nice)), h: h.nice } : undefined
      if (hand?.setPlace(size && { ...size, tableWidth, oppWidth, cw, deck })) {
        log(
          `hands place: ${position} ${size ? `${Math.round(size.w)}x${Math.round(size.h)}` : 'own'} (table ${tableWidth})`,
        )
      }
      if (hand?.sizeStale) hand.askSize('stale')
    }
  }

  placeSpots(): void {
    const { table, holders } = this.view
    if (!table.newLayout || !(table.isbridge || table.ispref) || table.maxPlayers < 3 || !handPlaces()) {
      // Spots are taken back once, on the first pass that finds them unwanted.
      if (this.spotsOn) for (const hand of holders.cardHolder) hand.setSpot(undefined)
      this.spotsOn = false
    } else if (!this.model) void this.load()
    else {
      try {
        this.followModel(this.model)
      } catch (failure) {
        log(`hand places: ${messageOf(failure)}`)
      }
    }
  }

  'watch_layout:settled'(): void {
    // The deal editor gives empty hands a size of its own.
    if (this.view.panel.closest('.editing')) return
    this.observe().catch(failure => log(`layout model: ${messageOf(failure)}`))
  }

  /** Compares the table at rest with the model. */
  private async observe(): Promise<void> {
    const { table, panel } = this.view
    const model = await loadModule('mods/layoutmodel')
    // The panel may have left the page while the module was loading.
    if (panel.isConnected) model?.observe({ table, panel, spotsOn: this.spotsOn })
  }

  private async load(): Promise<void> {
    if (this.isLoading) return
    this.isLoading = true
    this.model = await loadModule('mods/layoutmodel')
    this.isLoading = false
    if (this.model) this.view.layoutRequest('spots')
    else log('hand places: model is not loaded')
  }

  private followModel({ collect, model }: Model): void {
    const { table, panel, holders } = this.view
    const measured = collect({ table, panel, spotsOn: this.spotsOn })
    if (!measured) return
    const expected = model(measured)
    // Set before any hand moves: should the loop throw halfway, a later pass still knows that
    // there are spots to clear.
    this.spotsOn = true
    for (const position of POSITIONS) {
      const hand = holders.at(position)
      const box = expected[position] ?? {}
      const { width = Number.NaN, height = Number.NaN } = { ...measured.hands[position]?.actual, ...box }
      // An edge is derived from whatever the model gives: with width 300, right 900 means left
      // 600, and centre 500 means left 350. With none of them the result is NaN.
      const left = box.left ?? (box.right === undefined ? (box.center ?? Number.NaN) - width / 2 : box.right - width)
      const top = box.top ?? (box.bottom ?? Number.NaN) - height
      const spot = { left: left - measured.panel.left, top: top - measured.panel.top }
      const fan = hand && !isSide(position) && !hasOwnWidth(hand) ? { width } : {}
      // One NaN spoils the sum, so a single test covers both coordinates; such a hand loses its
      // spot.
      hand?.setSpot(Number.isFinite(left + top) ? { ...spot, ...fan } : undefined)
    }
    for (const side of SIDES) {
      const top = expected[side]?.top
      if (top !== undefined) this.modelTops[side] = top - measured.panel.top - (holders.at(side)?.sideShift ?? 0)
    }
  }
}

const hasOwnWidth = (hand: Cardholder): boolean => Boolean(hand.wantSize().w || hand.sizeSet.w)
