import { construct, isVisible, makeVisible } from '../../runtime/kit/elements'
import { embedded } from '../../runtime/pictures/addresses'
import { rollTo } from '../../table/effects/roll'
import { backsImage } from '../deck/domino-backs'
import type { Cardholder } from './cardholder'
import { setAttribute } from './dress'

/** The pictures of backs show up to so many; more are not told apart at a glance. */
const MOST_BACKS = 10

const cardBacks = (count: number, vertical: boolean) =>
  `url("${embedded(`svg/cardback/${vertical ? 'v' : 'h'}.svg#${Math.min(MOST_BACKS, count)}`)}")`

/** The face-down cards that a holder stands for: a picture of backs, or the pack with its count. */
export class Backs {
  count = 0
  /** The rest of the pack, in the holder's corner. */
  badge: HTMLElement | undefined
  private tileCount: HTMLElement | undefined

  constructor(private readonly owner: Cardholder) {}

  get hasBadge(): boolean {
    return this.badge !== undefined
  }

  /** The size of face-down tiles against open ones; 0 when they are not drawn, and for cards. */
  get dominoScale(): number {
    const { isDomino, isSide, table } = this.owner
    return (isDomino && (isSide ? table.hooks.dominoSideBackScale : table.hooks.dominoBackScale)) || 0
  }

  draw(): void {
    const { options, holder, isDomino, isSide, isInvisible } = this.owner
    const { count } = this
    const element = options.closedHolder ?? holder
    const isDrawn = count > 0 && !isInvisible
    setAttribute(element, 'data-card_closedback', count ? String(count) : undefined)
    element.style.backgroundImage = isDrawn ? (isDomino ? backsImage : cardBacks)(count, isSide) : ''
    const isCounted = isDomino && isDrawn && count > MOST_BACKS
    if (isCounted) this.tileCount ??= construct('span.cardholder_tilecount', element)
    if (this.tileCount) this.tileCount.textContent = isCounted ? String(count) : ''
  }

  /** Shows the pack with this many cards; undefined hides it. A single card needs no number. */
  setBadge(digits: string | undefined): void {
    if (digits !== undefined) this.badge ??= this.makeBadge()
    const number = this.badge?.firstElementChild
    if (!this.badge || !(number instanceof HTMLElement)) return
    const text = Number(digits) > 1 ? String(Number(digits)) : ''
    const isNews = digits !== undefined && isVisible(this.badge) && text !== number.dataset.count
    number.dataset.count = text
    // A later count may have come by the time the number has turned.
    const write = () => number.replaceChildren(number.dataset.count ?? '')
    if (isNews) void rollTo(number, write)
    else write()
    void makeVisible(this.badge, digits !== undefined)
  }

  private makeBadge(): HTMLElement {
    const { holder, isDomino, isHand } = this.owner
    const isBones = isDomino && !isHand
    const badge = construct(`.cardholder_count.display_none${isBones ? '.bones' : ''}`, holder)
    badge.style.backgroundImage = isBones ? backsImage(1) : cardBacks(1, false)
    construct('span', badge)
    return badge
  }
}
