import type { Game } from '../game'
import type { Routes } from '../routes'
import { isCentral, type Position } from '../seats/positions'

/** What the table asks of anything that holds cards. */
export interface AnyHolder {
  readonly id: string | number
  readonly count: number
  clear(): void
  getDebugStr(): string
}

export interface HandHolder extends AnyHolder {
  /** The hand as text; a number for closed cards. */
  readonly str: string | undefined
  /** Truthy when the holder had to change its size. */
  sizeControl(): unknown
  resort(): void
}

/** The table's cards, which are all of one size. */
export interface CardPack {
  readonly unifiedWidth: number
  setDefaultSizes(): void
  delayCheckBaseSize(): void
  onresize(cause?: ResizeObserverEntry): void
}

export interface VisibleHands extends Partial<Record<Position, number>> {
  center: number
  side: number
  total: number
}

const isOpen = ({ str }: HandHolder) => !!str && !/^\d+$/.test(str)

/** The holders of a card table, which its kind puts here, and what follows from them for the whole table. */
export class Hands implements Routes {
  /** By seat. */
  cardHolder: (HandHolder | undefined)[] = []
  readonly allCardHolders = new Set<AnyHolder>()
  pack: CardPack | undefined
  /** The stock. */
  stock: { readonly count: number } | undefined
  private toldCount: number | undefined

  constructor(private readonly table: Pick<Game, 'areas' | 'info' | 'seats' | 'phase' | 'solo' | 'ext'>) {}

  get all(): HandHolder[] {
    return this.cardHolder.filter(holder => holder !== undefined)
  }

  /** Open hands by position, each with its seat; undefined at a table without hands. */
  get visibleHands(): VisibleHands | undefined {
    if (this.cardHolder.length === 0) return undefined
    const { seats, info } = this.table
    const hands: VisibleHands = { center: 0, side: 0, total: 0 }
    this.cardHolder.forEach((holder, seat) => {
      const position = seats.getPlayer(seat)?.position
      if (!holder || !position || !isOpen(holder) || seat === info.dealInfo.prefdummy) return
      hands[position] = seat
      hands[isCentral(position) ? 'center' : 'side']++
      hands.total++
    })
    return hands
  }

  get isonehandonly(): boolean {
    const dealt = this.all.filter(({ count }) => count)
    const open = dealt.filter(isOpen).length
    return open <= 1 && (open === dealt.length || this.table.areas.playArea.classList.contains('noclosedcards'))
  }

  get isnocardsyet(): boolean {
    return this.all.every(({ count }) => !count)
  }

  /** Cards in a full hand. */
  get handCount(): number {
    const { solo, info } = this.table
    return solo?.startCards ?? (info.isdomino ? 15 : info.isbridge ? 13 : 10)
  }

  markNoCards(): void {
    this.table.areas.playArea.toggleAttribute('data-nocards', this.isnocardsyet)
  }

  checkNoCardsYet(): void {
    const { areas, ext, phase, seats } = this.table
    this.markNoCards()
    if (this.isnocardsyet) ext.auction_center?.checkShow?.()
    const isFixed = this.isnocardsyet && phase.strState === 'waitopstartdeal'
    areas.playArea.style.setProperty('--avatar-size-fixed', isFixed ? '96px' : null)
    for (const player of seats.all) player.checkAvatarSize()
  }

  route_strstate(): void {
    this.table.ext.auction_center?.checkShow?.()
    this.checkNoCardsYet()
  }

  route_game(): void {
    this.pack?.delayCheckBaseSize()
    if (this.handCount === this.toldCount) return
    this.toldCount = this.handCount
    for (const hand of this.table.areas.topPanel.querySelectorAll<HTMLElement>('.cardholder_hand')) {
      hand.dataset.maxcount = String(this.handCount)
    }
  }

  ondealend(): void {
    for (const holder of new Set([...this.all, ...this.allCardHolders])) holder.clear()
  }
}
