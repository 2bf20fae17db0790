/*
 * Turns the state of a holder into a query, lets sizeWanted compute the dimensions from it, and
 * writes those that differ to the element's style. The last written values are kept and fed back
 * into the next query, so a size can stay steady from one check to the next. Layout changes come
 * in through setPlace and checkSize; resizeCheck works the other way, comparing the element's real
 * rectangle with the one its cards were placed for. A change of size voids the cached rectangle,
 * queues a new placing of cards and announces the resize.
 */
import { log } from '../../base/log'
import type { End } from '../../base/scope'
import { dominoSideScale } from '../deck/domino-backs'
import { isNarrow } from '../deck/media'
import type { Cardholder } from './cardholder'
import { isSameRect } from './rects'
import { type Place, type SetSize, type SizeQuery, sizeWanted } from './size-rules'

const COLLAPSE_MS = 2000
const STYLES = { w: 'width', h: 'height', maxWidth: 'maxWidth' } as const

/**
 * Dimensions are rounded and missing ones count as 0, so widths of 100.2 and 100.4 give the same
 * key and do not set off another size check.
 */
const placeKey = (place: Place | undefined) =>
  place &&
  [place.w, place.h, place.tableWidth, place.oppWidth, place.cw]
    .map(value => Math.round(value ?? 0))
    .join()
    .concat(place.deck ?? '')

/** Gives a holder's element the size that its cards want, and notices when the element has changed. */
export class HolderSize {
  /** One row a suit. */
  multiLine = false
  isForcedMultiLine = false
  place: Place | undefined
  /**
   * The values last written by updateStyle, not measured ones. Undefined means that the dimension
   * is left to the style sheet.
   */
  readonly set: SetSize = {}
  /** A hand does not narrow below this while it is played. */
  maxSetWidth = 0

  /**
   * The card width at the last rows layout. The rules keep a nearly equal old width only while
   * this still matches the pack.
   */
  private widthOnew = 0
  private logged: string | undefined
  private endCollapse: End | undefined
  /**
   * Nonzero while a follow-up check waits for its frame; resizeCheck ignores other calls until
   * then.
   */
  private recheckFrame = 0
  private seenCardSize = ''

  constructor(private readonly owner: Cardholder) {}

  /** One card a row. */
  get column(): boolean {
    const { isHand, isDomino, isSide, pack } = this.owner
    return this.multiLine && isHand && !isDomino && isSide && pack.sideColumn
  }

  /** The scale of tiles at a side seat. */
  get sideBoneK(): number {
    const { table, pack } = this.owner
    return table.hooks.dominoSideBackScale || (pack.unifiedHeight ? dominoSideScale(pack.unifiedHeight) : 0.5)
  }

  /**
   * Compares without writing anything. A size that is to be skipped is not stale, nor is one
   * within a pixel of the wanted one.
   */
  get isStale(): boolean {
    if (!this.owner.isHand || !this.owner.holder.isConnected) return false
    const wanted = sizeWanted(this.query())
    return !wanted.skip && differences(wanted, this.set).length > 0
  }

  /**
   * A given place replaces the stored one for the widths of the table and the opposite hand, while
   * the place field still carries the stored one, which exists in the new layout alone.
   */
  query(given?: Place): SizeQuery {
    const { owner } = this
    const { table, pack, options, isSide: side, isDomino: domino } = owner
    const { newLayout, hooks } = table
    const stored = newLayout ? this.place : undefined
    const place = given ?? stored
    const oneh = pack.unifiedHeight
    // Only a side hand that is drawn asks for the widths around it, and measuring them costs a layout.
    const isLimited = side && owner.isHand && !domino
    const front = isLimited ? owner.getFrontSide(true) : undefined
    const measures = isLimited && !owner.isInvisible
    const isOppositeBones = newLayout && domino && owner.isHand && owner.position === 'top' && !side
    return {
      scaleHolder: options.scale === 'holder',
      isHand: owner.isHand,
      side,
      domino,
      multiLine: this.multiLine,
      column: this.column,
      onew: pack.unifiedWidth,
      oneh,
      baseH: options.scale === 'holder' ? oneh : oneh * owner.placement.calcScale(),
      n: owner.getCards().length,
      closed: owner.countClosed,
      invisible: owner.isInvisible,
      dominoBackScale: owner.backs.dominoScale,
      sideBoneK: this.sideBoneK,
      oppBoneH: isOppositeBones && hooks.dominoBoneW ? Math.max(oneh / 2, Math.min(oneh, 2 * hooks.dominoBoneW)) : 0,
      maxInSuit: owner.maxInSuit,
      countSuits: owner.countSuits,
      handCount: table.handCount ?? 0,
      capacity: options.capacity,
      deck: pack.myDeck,
      gameState: table.gameState,
      inprogress: table.inprogress,
      sideRoom: pack.sideRoom,
      oppOpened: !!front && (newLayout ? front.openedInDeal : front.isOpened(2)),
      oppWidth: place?.oppWidth ?? ((measures && front?.holder.offsetWidth) || 0),
      tableWidth: isLimited
        ? place?.tableWidth || (measures && owner.holder.parentElement?.clientWidth) || pack.lastPanelWidth
        : 0,
      curW: this.set.w,
      curH: this.set.h,
      widthOnew: this.widthOnew,
      maxSetWidth: this.maxSetWidth,
      newLayout,
      place: stored,
      peak: owner.peak,
    }
  }

  /**
   * True means that the place is new, even if the element keeps its size. The place is stored
   * before the check because query reads it.
   */
  setPlace(place: Place | undefined): boolean {
    if (placeKey(place) === placeKey(this.place)) return false
    this.place = place
    this.checkSize('place')
    return true
  }

  /** Names the step that resized the element, if any did. */
  reviseSizes(): 'checkrotate' | 'checksize' | undefined {
    if (this.checkRotate()) return 'checkrotate'
    return this.checkSize('reviseSize') ? 'checksize' : undefined
  }

  /** True when the size changed. */
  checkSize(reason = ''): boolean {
    const { owner } = this
    const wanted = sizeWanted(this.query())
    // The limit is written even when the size itself is skipped, and a change in it alone does not
    // make the result true.
    this.updateStyle('maxWidth', wanted.maxWidth)
    owner.checkEmpty()
    owner.placement.setScale()
    this.widthOnew = wanted.next?.widthOnew ?? this.widthOnew
    if (wanted.log && wanted.log !== this.logged) log(`cardholder ${owner.id}: ${wanted.log} (${reason})`)
    // Remembering the message keeps repeated checks from filling the log. A check without one
    // clears it, so the same message can appear again later.
    this.logged = wanted.log
    if (wanted.collapse) this.planCollapse()
    return !wanted.skip && this.setNewDivSize(wanted.w, wanted.h)
  }

  cancelCollapse(): void {
    this.endCollapse?.()
    this.endCollapse = undefined
  }

  /** Has the cards placed again when the element is not where and what it was. True when that is so. */
  resizeCheck(reason: string): boolean {
    const { owner } = this
    const { placement, pack, table } = owner
    // The follow-up clears its own frame number first, or the guard below would turn it away. It
    // does not schedule another, so one change leads to one extra check at most.
    if (reason === 'recheck') this.recheckFrame = 0
    if (this.recheckFrame || table.isPreview || table.scope.ended) return false
    const cardSize = `${pack.unifiedWidth}x${pack.unifiedHeight}`
    const rect = owner.holder.getBoundingClientRect()
    const isSame =
      placement.placedRect !== undefined &&
      isSameRect(rect, placement.placedRect) &&
      !(owner.isOpened() && placement.hasShifted(rect)) &&
      cardSize === this.seenCardSize
    // checkRotate stands first so that it runs even when the rectangle is unchanged; a switch
    // between line and rows has to be noticed either way.
    if (!this.checkRotate() && isSame) return false
    this.seenCardSize = cardSize
    owner.voidRect()
    this.setMinWidth()
    owner.changed('onresize')
    if (reason !== 'recheck') this.recheckFrame = requestAnimationFrame(() => this.resizeCheck('recheck'))
    return true
  }

  setMinWidth(): void {
    const { options, isSide, holder, pack } = this.owner
    if (typeof options.scale === 'number') holder.style.minWidth = isSide ? `${pack.unifiedWidth}px` : ''
  }

  /** Decides between one line and rows; true when that resized the element. */
  private checkRotate(): boolean {
    const { owner } = this
    const { options, table } = owner
    const multiLine =
      !!options.multiline ||
      (!!options.resizeIfSide && owner.isSide && owner.isOpened()) ||
      this.isForcedMultiLine ||
      (owner.getDeck === 'backcolor' && owner.isHand && table.handCount === 13 && isNarrow())
    // The scale for narrow screens is looked at just when the mode flips. Both fields are set
    // before checkSize, whose query depends on them.
    if (multiLine === this.multiLine) return false
    this.multiLine = multiLine
    if (options.narrowScale) options.scale = isNarrow() ? options.narrowScale : undefined
    return this.checkSize('checkRotate')
  }

  /** An emptied hand keeps its room for a moment: the next deal may be on its way. */
  private planCollapse(): void {
    const { table, holder } = this.owner
    // A timer already running is kept, so repeated checks do not push the collapse back. The count
    // is read again when it fires, since cards may have arrived meanwhile.
    this.endCollapse ??= table.scope.after(table.clock, COLLAPSE_MS, () => {
      this.endCollapse = undefined
      if (this.owner.count === 0 && holder.isConnected) this.setNewDivSize(0, 0)
    })
  }

  private setNewDivSize(w: number | undefined, h: number | undefined): boolean {
    const { owner } = this
    const { spots, table } = owner
    if (owner.options.noresize) return false
    if (owner.isHand && owner.isOpened() && (w === 0 || h === 0)) {
      log(`cardholder ${owner.id}: zero size (cards=${owner.getDebugStr()})`)
    }
    const changesHeight = !!h && !!this.set.h && h !== this.set.h
    // The old top has to be read before the styles change, or there would be nothing to slide
    // from. Without a slide, a column of backs is pinned where it stands.
    const slideTop = changesHeight ? spots.topBeforeSlide() : undefined
    if (changesHeight && slideTop === undefined) spots.stayInPlace()
    // Both updates run because the array is built first; joining them with || would skip the
    // height whenever the width changed.
    if (![this.updateStyle('w', w), this.updateStyle('h', h)].includes(true)) return false
    // An undefined width has just cleared the style, so the width that the spot gave is put back.
    if (w === undefined && spots.spot?.width) owner.holder.style.width = `${spots.spot.width}px`
    if (slideTop !== undefined) table.hooks.sideShiftNow?.()
    spots.slideFrom(slideTop)
    owner.voidRect()
    owner.changes.queuePut()
    owner.announce({ type: 'resize' })
    this.maxSetWidth = Math.max(this.maxSetWidth, w ?? 0)
    return true
  }

  private updateStyle(key: keyof SetSize, value: number | undefined): boolean {
    // NaN is ignored and leaves the old value standing. A negative value is recorded but clears
    // the style.
    if (Number.isNaN(value) || value === this.set[key]) return false
    this.set[key] = value
    this.owner.holder.style[STYLES[key]] = value !== undefined && value >= 0 ? `${value}px` : ''
    return true
  }
}

/** The dimensions in which two sizes disagree. A limit that only one of them has does not count. */
export function differences(a: SetSize, b: SetSize): (keyof SetSize)[] {
  // Widths of 100 and 101 agree, 100 and 102 do not. A height set on one side alone counts as a
  // difference.
  return (['w', 'h', 'maxWidth'] as const).filter(key => {
    const [one, other] = [a[key], b[key]]
    if (one !== undefined && other !== undefined) return Math.abs(one - other) > 1
    return key !== 'maxWidth' && one !== other
  })
}
