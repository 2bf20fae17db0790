import { Bus } from '../../base/bus'
import { logWarn } from '../../base/log'
import { cssIsLoaded, cssMustWait } from '../../runtime/styles'
import type { Cardholder } from './cardholder'

/** The style sheet without which nothing can be measured. */
export const SHEET = 'cards'
const MAX_RESIZES = 5

/** Changes of a holder are only noted; when the page is idle they are applied together: sort, size, place. */
export class Changes {
  /** Why the cards are to be placed again, each reason after a blank. */
  reason = ''
  /** The next placement has no flights. */
  isInstant = false
  private wasEmpty = false
  private resizes = 0
  private hasWaited = false

  constructor(private readonly owner: Cardholder) {}

  get isApplyPending(): boolean {
    return Bus.isdelayed(this.applyChanges)
  }

  get isPending(): boolean {
    return this.isApplyPending || Bus.isdelayed(this.put)
  }

  /** Whether the sheet is still on its way. One that failed to load is not waited for again. */
  get mustWait(): boolean {
    return !cssIsLoaded(SHEET) && !this.hasWaited && cssMustWait(SHEET, this.sheetArrived)
  }

  note(reason = '???'): void {
    if (this.wasEmpty && this.isEmpty) return
    this.owner.placement.placedRect = undefined
    this.owner.checks.reset()
    this.resizes = 0
    this.reason += ` ${reason}`
    Bus.delay(this.applyChanges)
  }

  /** What the user did, or has to answer, does not wait for an idle page. A resized holder applies once more. */
  applyNow(): void {
    for (const step of [this.applyChanges, this.applyChanges, this.put]) {
      if (!Bus.isdelayed(step)) continue
      Bus.undelay(step)
      step()
    }
  }

  queuePut(): void {
    Bus.delay(this.put)
  }

  private get isEmpty(): boolean {
    return !this.owner.isOpened() && !this.owner.backs.hasBadge
  }

  private readonly sheetArrived = (): void => {
    this.hasWaited = true
    Bus.delay(this.applyChanges)
  }

  private readonly applyChanges = (): void => {
    const { owner } = this
    if (owner.table.scope.ended || this.isApplyPending || this.mustWait) return
    owner.list.tidy()
    const resizedBy = owner.size.reviseSizes()
    if (!resizedBy) {
      this.resizes = 0
      this.queuePut()
    } else if (++this.resizes <= MAX_RESIZES) Bus.delay(this.applyChanges)
    else {
      const { w, h } = owner.sizeSet
      logWarn(`cardholder ${owner.id}: apply fuse: size does not converge (${resizedBy}) at ${w}x${h}`)
      this.resizes = 0
      Bus.undelay(this.put)
    }
  }

  private readonly put = (): void => {
    const { owner } = this
    const { table, holder } = owner
    if (table.scope.ended || this.isApplyPending) return
    this.wasEmpty = this.isEmpty
    owner.placement.placeCards({ notransition: this.isInstant || table.hooks.hiddenFirstFrame }, 'normal')
    this.isInstant = false
    this.reason = ''
    const isOpened = owner.isOpened()
    if (holder.classList.contains('opened') === isOpened) return
    holder.classList.toggle('opened', isOpened)
    if (table.handCount !== 13) return
    owner.announce({ type: 'show', value: isOpened })
    owner.getFrontSide()?.changed('showhide opposite')
  }
}
