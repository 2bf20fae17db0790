import { log } from '../../base/log'
import { afterTyping } from '../../runtime/shell/after-typing'
import type { Cardholder } from '../holder/cardholder'
import type { Size } from '../layout/rects'
import type { SizeInputs } from './card-size'
import { getRatio } from './decks'
import type { CardHost } from './host'
import { isNarrow, pointerFine } from './media'

export const handsOf = (table: CardHost): Cardholder[] => [...table.allCardHolders].filter(holder => holder.isHand)

/** Reads from the table and the page what the card size is solved from. */
export class SizeReader {
  /** Whether this page keeps room for side hands before they are opened. */
  predicts = false
  /** A solve was left out because the user types. */
  keyboardSkip = false
  private readonly mustWait: () => boolean
  private acceptedHeight = 0
  private widest = { deal: '', length: 0 }

  /** `solve` is called when the user types no more: not every small zone was the keyboard's doing. */
  constructor(
    private readonly table: CardHost,
    solve: () => void,
  ) {
    this.mustWait = afterTyping(solve, table)
  }

  /** A zone that the screen keyboard has pressed flat must not shrink the cards. */
  accepts({ width, height }: Size, hasSize: boolean): boolean {
    const skip = (why: string) => {
      log(`Skipping card resize${why}`)
      return false
    }
    if (height < width / 5) return skip('. Screen keyboard?')
    if (height < (window.visualViewport?.height ?? 0) / 5) return skip(' 2. Screen keyboard?')
    this.keyboardSkip = hasSize && height < 0.75 * this.acceptedHeight && this.mustWait()
    if (this.keyboardSkip) return skip(' while the user types')
    this.acceptedHeight = height
    return true
  }

  read(zone: Size, deck: string, handCount: number): SizeInputs {
    const { table } = this
    const { playArea, hooks, maxPlayers, isbridge, ispref, isdomino, newLayout } = table
    const hands = handsOf(table)
    const shown = hands.filter(hand => hand.isOpened() && Number(hand.id) !== table.prefdummy && hand.position)
    const sides = shown.filter(hand => hand.orientation === 'side')
    const isWaiting = newLayout && playArea.dataset.phase === 'notstarted' && hands.every(hand => hand.count === 0)
    return {
      ...zone,
      windowHeight: window.innerHeight,
      deck,
      ratio: getRatio(deck),
      handCount,
      maxPlayers,
      seatCount: table.seatCount,
      isbridge,
      ispref,
      isdomino,
      newLayout,
      isNarrow: isNarrow(),
      pointerFine: pointerFine(),
      isOneHand: table.isonehandonly ?? false,
      canOperate: table.canOperate,
      noNames: table.noNames,
      mayShrinkAvatars: !playArea.classList.contains('fixedavatarsize') && !isWaiting,
      predictsSides: this.predicts && maxPlayers >= 3 && !isdomino && (ispref || isbridge || !table.isPlayer),
      openHands: hands[0] && { center: shown.length - sides.length, side: sides.length, total: shown.length },
      avatars: table.sideStat,
      widestSideSuit: this.widestSuit(sides),
      sideBoxMax: hooks.sideBoxMax ?? 0,
      sideReserve: hooks.sideReserve ?? 0,
    }
  }

  /** It only grows within a deal, so that the cards keep their size while the suit is played out. */
  private widestSuit(sides: readonly Cardholder[]): number {
    const deal = this.table.dealKey
    const before = this.widest.deal === deal ? this.widest.length : 0
    this.widest = { deal, length: Math.max(before, ...sides.map(hand => hand.maxInSuit)) }
    return this.widest.length
  }
}
