/*
 * Builds one button for a reger and keeps it in step with that reger's present state. The
 * constructor makes the lasting parts and passes clicks on to the reger; `draw()` may then be
 * called as often as the state changes. Texts go through `put()`, which remembers what each
 * element was last given and leaves it alone if that is the same. A `Queue` has more to show than
 * a table: its count, registration, estimate and timer.
 */
import { type Markup, markup } from '../../base/markup'
import { isClubPayer, isHallPayer, isPremium } from '../../core/me/payments'
import { serviceContent } from '../../lang/clean'
import { type Content, setContent } from '../../lang/phrases'
import { crells } from '../../runtime/badges/amounts'
import { icon } from '../../runtime/icons'
import { construct, makeVisible } from '../../runtime/kit/elements'
import { getHiresIcon } from '../../runtime/pictures/addresses'
import { Queue } from './queue'
import { waitEstimate } from './queue-texts'
import type { Reger } from './reger'

/** A queue, or a table that one can open, as the play selector shows it. */
export class RegerTile {
  readonly holder = construct('button.reger.clickable[type=button]')
  private readonly counter = construct('span.counter.hideempty', this.holder)
  private readonly fee = construct('span.fee.display_none', this.holder)
  private readonly circle = construct('span.circle', this.holder)
  private readonly image = this.circle.appendChild(Object.assign(new Image(), { alt: '' }))
  private readonly title = construct('span.name', this.holder)
  private readonly timecontrol = construct('span.timecontrol', this.holder)
  private readonly estimate = construct('span.estimate', this.holder)
  private timer: HTMLElement | undefined
  /**
   * Keyed by element and kept as long as the tile, so a text set past `put()` would make the next
   * comparison wrong.
   */
  private readonly drawn = new Map<Element, string>()

  constructor(private readonly reger: Reger) {
    const { holder } = this
    holder.dataset.reger = reger.id
    holder.onclick = () => void reger.click()
    setContent(construct('span.lock', this.circle), icon('lock'))
    setContent(construct('span.regmark', holder), icon('check'))
    // The context menu opens settings for queues; for other regers the browser's own menu stays.
    if (!(reger instanceof Queue)) return
    holder.addEventListener('contextmenu', event => {
      event.preventDefault()
      event.stopPropagation()
      void reger.editSettings()
    })
  }

  draw(): void {
    const { reger, holder } = this
    const address = getHiresIcon(reger.picture, 256)
    // The attribute holds the address as it was written, while `image.src` reads back as a full
    // URL and could differ each time. Without a new address the former picture stays.
    if (address && this.image.getAttribute('src') !== address) this.image.src = address
    holder.classList.toggle('locked', reger.locked)
    holder.ariaDisabled = String(reger.isClosed)
    this.put(this.title, serviceContent(reger.title))
    this.put(this.timecontrol, reger.params.timecontrol)
    this.drawFee()
    if (reger instanceof Queue) this.drawQueue(reger)
  }

  private drawFee(): void {
    const { fee, hallid = '' } = this.reger.params
    const amount: Markup | false = !!fee?.crells && crells(fee.crells)
    // Tiles come and go: a press is for one of them, at its price.
    this.holder.dataset.decides = `${this.reger.uniq} ${fee?.crells ?? ''}`
    this.put(this.fee, markup`${amount}${fee?.freemium && (amount ? ' {or} 💎' : '💎')}`)
    this.fee.dataset.hideifpayer = fee?.freemium ? hallid : ''
    // A freemium fee is hidden from those who pay for the hall, even if it also names an amount in
    // crells.
    void makeVisible(this.fee, fee && !(fee.freemium && isHallPayer(hallid)))
  }

  private drawQueue({ count, isreged, waitest, timestart, params }: Queue): void {
    const { holder } = this
    holder.dataset.count = count
    holder.classList.toggle('registered', isreged)
    // Null takes the attribute away: a queue that is instant or creates a game is not presented as
    // a switch that stays pressed.
    holder.ariaPressed = params.instant || params.creategame ? null : String(isreged)
    this.put(this.counter, count && markup`${icon('person')}${count}`)
    this.put(
      this.estimate,
      waitest ? waitEstimate(waitest, isPremium() ? 'premium' : isClubPayer() ? 'club' : 'all') : '',
    )
    holder.classList.toggle('timed', !!timestart)
    // A running timer is kept and given the new time, not built again.
    if (timestart) (this.timer ??= this.addTimer()).dataset.to = timestart
    else {
      this.timer?.remove()
      // Were the reference kept, `??=` would go on using the removed element and the next start
      // time would not be seen.
      this.timer = undefined
    }
  }

  private addTimer(): HTMLElement {
    const timer = document.createElement('ozu-timer')
    Object.assign(timer.dataset, { puff: '3', visibility: 'always', yellow: '60000' })
    return this.circle.appendChild(timer)
  }

  /** What stands under the pointer is not replaced without need: the click would be lost. */
  private put(element: Element, content: Content): void {
    // Null, undefined and an empty string count as the same text.
    const text = String(content ?? '')
    if (this.drawn.get(element) === text) return
    this.drawn.set(element, text)
    setContent(element, content)
  }
}
