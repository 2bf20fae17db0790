/*
 * Finds cards that a holder owns but that do not show, and asks for a new placement when there is
 * one. A timer and the page's return to view start the search, which is skipped while the last
 * good result stands, so a change to the holder has to go through reset first. A second check
 * tests the width rules of a hand and has the size worked out again when a side hand lacks its
 * limit. Both tell of their findings through one set that all holders share.
 */
import { env } from '../../base/env'
import { log } from '../../base/log'
import { slot } from '../../base/slots'
import { isVisible } from '../../runtime/kit/shown'
import { cssIsLoaded } from '../../runtime/styles'
import { type Card, isMoving } from '../deck/card'
import type { Cardholder } from './cardholder'
import { SHEET } from './changes'

const PERIOD_MS = 2000
const JUST_PLACED_MS = 1000
const RETRY_MS = 1200
const MAX_RETRIES = 5

/** A page tells of each kind of fault once. */
const reported = new Set<string>()

function reportOnce(kind: string, text: string): void {
  if (reported.has(kind)) return
  reported.add(kind)
  slot('bugReport')?.(text)
}

/** A holder's self-repair: a card that it holds must be seen, whatever went wrong on the way. */
export class Checks {
  /** The last check found nothing, and nothing has changed since. */
  private isSound = false
  private retries = 0

  constructor(private readonly owner: Cardholder) {}

  start(): void {
    const { scope, clock } = this.owner.table
    scope.add(clock.every(PERIOD_MS, () => this.selfCheck()))
    scope.listen(document, 'visibilitychange', () => {
      // Forced, so that a good result from before the page was hidden does not stop the search.
      if (!document.hidden) this.selfCheck(false, true)
    })
  }

  reset(): void {
    this.isSound = false
  }

  selfCheck(quiet = false, force = false): void {
    const { owner } = this
    const { table, holder, options, placement } = owner
    if (force) this.reset()
    if (this.isSound || !cssIsLoaded(SHEET) || !owner.isOpened()) return
    // Cards may still be unseen just after a placement or before a pending one, so the search is
    // put off. Calls in a row share the count: five of them set a new timer, later ones just
    // return, and the first that gets past this point starts the count anew.
    if (table.clock.now() - placement.placedAt < JUST_PLACED_MS || owner.layoutPending) {
      if (this.retries++ < MAX_RETRIES) table.scope.after(table.clock, RETRY_MS, () => this.selfCheck(quiet))
      return
    }
    this.retries = 0
    if (!(owner.isHand || isVisible(holder)) || !isRendered(holder)) return
    const lost = owner.cards.find(card => !card.isVisible && !isMoving(card))
    // Stays false when a card is lost, so the next tick searches again and sees whether the
    // placement helped.
    this.isSound = !lost
    if (!lost) return
    // The option excuses one finding: the cards are placed again without a report, and the next
    // loss is told.
    const isExpected = quiet || options.waituntilready
    options.waituntilready = false
    owner.changes.queuePut()
    if (isExpected) return
    const text = `cardholder selfcheck: ${owner.id} ${this.describe(lost)}`
    log(text)
    reportOnce('selfcheck', text)
  }

  checkInvariants(): void {
    const { owner } = this
    const { holder, table, isSide, countClosed, realHandWidth, pack, size } = owner
    if (!owner.isHand || !holder.isConnected || env.HALVEXNEEDUPDATE || table.ispoker) return
    // Digits become N in the kind, so widths of 212 and 215 count as one fault, while the text
    // keeps the real number.
    const report = (problem: string) =>
      reportOnce(problem.replace(/\d+/g, 'N'), `cardholder invariant: ${owner.id} ${problem}`)
    const { maxWidth } = holder.style
    if (!isSide && maxWidth) report(`inline max-width ${maxWidth} on ${owner.orientation} hand`)
    if (countClosed && realHandWidth) report(`realHandWidth ${Math.round(realHandWidth)} on closed hand`)
    if (isSide && size.multiLine && owner.isOpened() && !countClosed && pack.sideRoom && !maxWidth) {
      // Put together before the cached limit is cleared below, so the report shows what the cache
      // held.
      const details = `(cache ${size.set.maxWidth}, width ${size.set.w && Math.round(size.set.w)})`
      report(`side hand without width limit while sideRoom=${Math.round(pack.sideRoom)} ${details}`)
      size.set.maxWidth = undefined
      size.checkSize('invariant')
    }
  }

  private describe({ str, dataset }: Card): string {
    const { cardHeight, myRect } = this.owner.placement
    const hand = `hand=${this.owner.str}`
    return cardHeight && myRect?.width
      ? `card ${str} stuck invisible, ${hand}, owner=${dataset.owner}, history=${dataset.ownhistory}`
      : `NOT MEASURED (cardHeight=${cardHeight}, rect=${myRect?.width}x${myRect?.height}) — card ${str} has nowhere to go, ${hand}`
  }
}

/**
 * An element under display: none has no client rects; visibility is inherited, so the computed
 * style also tells of a hidden ancestor.
 */
const isRendered = (element: HTMLElement): boolean =>
  element.getClientRects().length > 0 && getComputedStyle(element).visibility !== 'hidden'
