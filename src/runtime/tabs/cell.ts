import { localizePlain, setContent } from '../../lang/phrases'
import { hasIcon, icon } from '../icons'
import { embedded } from '../pictures/addresses'
import { iconOf, type TabDefinition } from './loan'
import { moveNode } from './move-node'

/** A tab of the bar: it tells its page by a caption, or by a picture where captions do not fit. */
export class TabCell {
  readonly element = document.createElement('button')
  readonly picture = document.createElement('span')
  private readonly text = document.createElement('span')
  private readonly count = document.createElement('span')
  private readonly more = document.createElement('span')
  private drawn = ''

  constructor(
    readonly page: HTMLElement,
    readonly definition: TabDefinition | undefined,
  ) {
    this.element.type = 'button'
    this.element.className = 'tabcell'
    this.element.role = 'tab'
    this.picture.className = 'tabicon'
    this.text.className = 'ellipsis'
    this.count.className = 'tabcount'
    this.more.innerHTML = icon('down').html
    this.element.append(this.picture, this.text, this.count, this.more)
    const lent = definition && iconOf(definition)
    if (lent) this.borrow(lent)
    this.element.classList.toggle('custom', definition !== undefined)
    this.element.style.order = (lent ?? page).style.order
  }

  get caption(): string {
    const { definition, page } = this
    if (!definition) return page.dataset.caption ?? ''
    return definition.caption || iconOf(definition)?.dataset.caption || ''
  }

  get label(): string {
    return localizePlain(this.caption)
  }

  /** A text as wide as all that the tab tells in words. */
  get measure(): string {
    const { count = '', menu } = this.page.dataset
    return `${this.label}${count && `\u2002${count}`}${menu === '1' ? '\u2003\u2003' : ''}`
  }

  get hasPicture(): boolean {
    return this.picture.childElementCount > 0
  }

  /** A lent tab goes with its icon: whoever hides the icon hides the tab. */
  get isHidden(): boolean {
    const lent = this.definition && iconOf(this.definition)
    return isHidden(this.page) || (lent !== undefined && isPutAway(lent))
  }

  draw(isSelected: boolean): void {
    const { element, page, text } = this
    setContent(text, this.caption)
    if (!this.definition) this.drawPicture(page.dataset.icon ?? '')
    this.count.textContent = page.dataset.count ?? ''
    // Pressed again, the tab opens a menu.
    this.more.hidden = !isSelected || page.dataset.menu !== '1'
    element.hidden = this.isHidden
    element.disabled = isDisabled(page)
    element.classList.toggle('selected', isSelected && !element.disabled)
    element.ariaSelected = String(isSelected)
  }

  /** With pictures on, the caption becomes the tooltip. */
  drawMode(withPictures: boolean): void {
    const pictured = withPictures && this.hasPicture
    this.element.classList.toggle('pictured', pictured)
    this.picture.hidden = !pictured
    this.element.title = pictured ? this.label : ''
  }

  /** The tab is the control now: the icon is only its picture, and hears of a press from it. */
  private borrow(lent: HTMLElement): void {
    moveNode(this.picture, lent)
    this.picture.inert = true
    this.element.onclick = ({ target }) => lent.contains(target as Node) || lent.dispatchEvent(new MouseEvent('click'))
  }

  private drawPicture(wanted: string): void {
    if (wanted === this.drawn) return
    this.drawn = wanted
    if (hasIcon(wanted)) this.picture.innerHTML = icon(wanted).html
    else if (wanted) this.picture.replaceChildren(Object.assign(new Image(), { src: embedded(wanted), alt: '' }))
    else this.picture.replaceChildren()
  }
}

export const isDisabled = (page: Element): boolean => page.hasAttribute('disabled')

/** Some pages have no place in the narrow side panel. */
export const isHidden = (page: HTMLElement): boolean =>
  page.dataset.tabhidden === '1' || (page.dataset.tabnarrow === '1' && page.closest('#rightpanel') !== null)

/** Whether the icon was hidden by its owner: it stands in a hidden holder, so only its own style counts. */
const isPutAway = (lent: HTMLElement) => getComputedStyle(lent).display === 'none'
