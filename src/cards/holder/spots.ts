/*
 * Writes the position of a hand's element, either from a spot that the layout gives or from a side
 * offset when there is none. Moves follow one order: read the top, change the styles, then animate
 * from the old top to the new one. The spot and the side offset are both kept, so dropping the
 * spot brings the offset back.
 */
import { prefersStillness } from '../../runtime/kit/visibility'
import type { Cardholder } from './cardholder'

export interface Spot {
  left: number
  top: number
  width?: number | undefined
}

const SLIDE_MS = 150
const LONGEST_SLIDE = 200

const px = (value: number | undefined) => (value === undefined ? '' : `${value}px`)

/** Where on the table a hand's element stands, when the layout says so instead of the style sheet. */
export class Spots {
  spot: Spot | undefined
  /**
   * A fixed top, which wins over sideShift when both are set.
   */
  sideTop: number | undefined
  sideShift = 0
  private slide: Animation | undefined
  private pinned: HTMLElement[] = []

  constructor(private readonly owner: Cardholder) {}

  setSpot(rect: Spot | null | undefined): boolean {
    const { style } = this.owner.holder
    const old = this.spot
    // A width set by the size rules takes precedence, and the spot then carries none.
    const hasOwnWidth = this.owner.sizeSet.w !== undefined
    const spot = rect && {
      left: Math.round(rect.left),
      top: Math.round(rect.top),
      width: rect.width && rect.width > 0 && !hasOwnWidth ? Math.round(rect.width) : undefined,
    }
    if (spot?.left === old?.left && spot?.top === old?.top && spot?.width === old?.width) return false
    const slideTop = old && spot ? this.topBeforeSlide() : undefined
    this.spot = spot ?? undefined
    if (!hasOwnWidth && (old?.width || spot?.width)) style.width = px(spot?.width)
    if (spot) {
      Object.assign(style, { left: px(spot.left), top: px(spot.top), right: 'auto', bottom: 'auto', margin: '0' })
      this.slideFrom(slideTop)
    } else {
      Object.assign(style, { left: '', top: px(this.sideOffset), right: '', bottom: '', margin: '' })
      // With the spot gone, this releases the boxes pinned earlier.
      this.pinSideBoxes()
    }
    return true
  }

  setSideTopShift(top: number | undefined, shift: number): boolean {
    const { style } = this.owner.holder
    style.transform = ''
    if (top === this.sideTop && shift === this.sideShift) return false
    const slideTop = this.topBeforeSlide()
    const isSameKind = (top === undefined) === (this.sideTop === undefined)
    // When the side top goes from 40 to 55, a spot at 200 moves to 215. A switch between a fixed
    // top and a shift leaves the spot alone, as the two values are not comparable.
    const moved = (top ?? shift) - (this.sideTop ?? this.sideShift)
    this.sideTop = top
    this.sideShift = shift
    if (this.spot && this.owner.isSide && isSameKind) this.spot = { ...this.spot, top: this.spot.top + moved }
    style.top = px(this.spot ? this.spot.top : this.sideOffset)
    this.slideFrom(slideTop)
    return true
  }

  /** The element's top now, when it is to slide from there instead of jumping. */
  topBeforeSlide(): number | undefined {
    const { table, holder } = this.owner
    const slides = table.hooks.smoothSide && this.isClosedSideHand && holder.isConnected
    return slides ? holder.getBoundingClientRect().top : undefined
  }

  /** A centred column of backs would creep with every card that leaves it. */
  stayInPlace(): void {
    const { table, holder } = this.owner
    // The current offset becomes a fixed top, so later changes in height no longer move the
    // column's start.
    if (table.newLayout && this.isClosedSideHand && this.sideTop === undefined)
      this.setSideTopShift(holder.offsetTop, 0)
  }

  slideFrom(top: number | undefined): void {
    if (top === undefined || document.hidden || prefersStillness()) return
    const { holder } = this.owner
    // A running slide is cancelled before measuring, or its transform would distort the new top.
    // From 120 to 100 the way is 20, so the element starts 20px lower and settles. Moves under 1px
    // or over LONGEST_SLIDE jump.
    this.slide?.cancel()
    const way = top - holder.getBoundingClientRect().top
    if (Math.abs(way) < 1 || Math.abs(way) > LONGEST_SLIDE) return
    this.slide = holder.animate(
      { transform: [`translateY(${way}px)`, 'none'] },
      { duration: SLIDE_MS, easing: 'ease-out' },
    )
  }

  /** Keeps the seat's box and avatar just above the cards of a side hand. */
  pinSideBoxes(): void {
    const { holder, isHand, isSide, table, cardBody, showsBacks } = this.owner
    const isActive = isHand && isSide && this.spot && holder.isConnected && !table.playArea.matches('.compacttable')
    const boxes = isActive ? [...holder.querySelectorAll<HTMLElement>(':scope > :is(.play_box, .play_avatar)')] : []
    const base = cardBody?.top ?? (showsBacks ? 0 : undefined)
    // Boxes pinned before but no longer wanted get their style sheet position back.
    for (const box of this.pinned) if (!boxes.includes(box)) Object.assign(box.style, { bottom: '', transform: '' })
    for (const box of boxes) {
      // Without a card body or backs the base is half the box's height: a box 40px high gets 102%
      // less 20px.
      const bottom = `calc( 102% - ${Math.round(base ?? box.offsetHeight / 2)}px )`
      Object.assign(box.style, { bottom, transform: 'none' })
    }
    this.pinned = boxes
  }

  private get sideOffset(): number | undefined {
    // A shift of 0 becomes undefined and clears the style, while a sideTop of 0 is kept.
    return this.sideTop ?? (this.sideShift || undefined)
  }

  private get isClosedSideHand(): boolean {
    const { isSide, isHand, isDomino, table, countClosed } = this.owner
    return isSide && isHand && !isDomino && table.maxPlayers === 4 && countClosed > 0
  }
}
