import { Bus } from '../../base/bus'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import { construct } from '../kit/construct'
import { isDisabled, isHidden, TabCell } from './cell'
import { iconOf, Loan, type TabDefinition } from './loan'
import { moveNode } from './move-node'

export type { TabDefinition } from './loan'

/** A tab was pressed; `reclick`: it was open already. */
export interface TabClick {
  child: HTMLElement
  cell: HTMLElement
  reclick: boolean
}

declare module '../modules/loader' {
  interface LazyModules {
    'custom/tabs': unknown
  }
}
declare global {
  interface HTMLElementTagNameMap {
    'ozu-tabs': OzuTabs
  }
  interface HTMLElementEventMap {
    tabclick: CustomEvent<TabClick>
  }
}

const PAGE_ATTRIBUTES = ['disabled', 'data-caption', 'data-icon', 'data-count', 'data-menu', 'data-tabhidden']

/**
 * Its children become pages, of which one shows, under a bar of tabs: <div data-caption="{Friends}" data-icon="users">.
 * Pages of other places can be lent to it for a while.
 */
export class OzuTabs extends HTMLElement {
  private readonly bar = construct('.tabbar')
  private readonly ruler = construct('.tabruler')
  private readonly heading = construct('.tabtitle')
  private readonly body = construct('.tabbody')
  /** The bar's, as it was laid out last: to ask for it at each change would lay out the page again. */
  private width = 0
  private measured = { key: '', fits: true }
  private isBuilt = false
  private cells: TabCell[] = []
  private selected: HTMLElement | undefined
  private loan: Loan | undefined
  /** What opens first of the lent pages. */
  private wanted: HTMLElement | undefined
  /** What was open when the last loan ended for the next one. */
  private remembered: HTMLElement | undefined
  /** The user has pressed a tab: a loan that leaves the choice alone keeps it. */
  private userChose = false
  /** A lent page is to open, and none has a tab yet. */
  private isLentDue = false
  /** Children on their way out: their new owner fetches them. */
  private readonly leaving = new Set<Element>()
  private scope = new Scope()
  private readonly newChildren = new MutationObserver(() => this.rebuild())
  private readonly changedPages = new MutationObserver(changes => {
    if (this.isLentDue || changes.some(({ attributeName }) => attributeName === 'data-tabhidden')) this.rebuild()
    else this.draw()
  })

  connectedCallback(): void {
    if (!this.isBuilt) this.build()
    this.scope = new Scope()
    for (const holder of [this, this.body]) this.newChildren.observe(holder, { childList: true })
    this.width = 0
    // Pictures may change the bar's height: within the observer's call that would be one change too many.
    const barSize = new ResizeObserver(() => {
      if (this.width === this.bar.clientWidth) return
      this.width = this.bar.clientWidth
      requestAnimationFrame(() => this.drawMode())
    })
    barSize.observe(this.bar)
    for (const observer of [this.newChildren, this.changedPages, barSize]) this.scope.add(() => observer.disconnect())
    this.scope.add(Bus.on('phrasescame', () => this.draw()))
    this.rebuild()
  }

  disconnectedCallback(): void {
    this.scope.end()
  }

  /** In another place other pages may be hidden. */
  connectedMoveCallback(): void {
    this.width = 0
    this.rebuild()
  }

  /** The page that shows. */
  get open(): HTMLElement | undefined {
    return this.selected
  }

  selectChild(page: Element): void {
    const cell = this.cells.find(each => each.page === page)
    if (cell && !isDisabled(page)) this.select(cell.page)
  }

  /** The page is no tab any more; whoever calls moves it elsewhere. */
  takeOut(page: Element): void {
    if (page.parentElement !== this.body) return
    this.leaving.add(page)
    this.rebuild()
  }

  /**
   * Lends pages to the tabs; the former loan ends. With `select` one of them opens, without it the open page stays.
   * The result gives them back.
   */
  showTabs(definitions: readonly TabDefinition[], select = true): { takeBack(): void } | undefined {
    const formerlyWanted = this.wanted
    const open = this.remembered ?? this.selected
    this.takeBack(true)
    this.remembered = undefined
    if (definitions.length === 0) return undefined
    const loan = new Loan(definitions)
    this.loan = loan
    for (const page of loan.pages) moveNode(this.body, page)
    this.wanted = loan.marked ?? (select ? undefined : loan.pages.find(page => page === formerlyWanted))
    if (select) this.userChose = false
    this.rebuild(select || this.isLentDue, open)
    return { takeBack: () => this.loan === loan && this.takeBack() }
  }

  /** Gives the lent pages back; with `keep` the next loan leaves the same page open. */
  takeBack(keep = false): void {
    const { loan } = this
    if (!loan) return
    this.remembered = keep ? this.selected : undefined
    if (!keep) loan.mark(this.selected)
    this.loan = this.wanted = undefined
    this.isLentDue &&= keep
    loan.end()
    this.rebuild()
  }

  private build(): void {
    this.isBuilt = true
    log('ozu-tabs: built (upgrade complete)')
    this.bar.role = 'tablist'
    this.bar.append(this.ruler)
    this.bar.onclick = event => this.press(event.target as Element)
    this.prepend(this.bar, this.heading, this.body)
  }

  private press(target: Element): void {
    const cell = this.cells.find(({ element }) => element.contains(target))
    if (!cell) return
    const { page, element } = cell
    if (page.parentElement !== this.body) {
      this.rebuild()
      return
    }
    if (isDisabled(page)) return
    const reclick = page === this.selected
    this.userChose = true
    this.isLentDue = false
    this.select(page)
    this.dispatchEvent(new CustomEvent('tabclick', { detail: { child: page, cell: element, reclick } }))
  }

  /** Makes the tabs anew, of the children there are now. */
  private rebuild(preferLent = this.isLentDue, former = this.selected): void {
    if (!this.isBuilt) return
    this.takeIn()
    const lent = this.loan?.pages ?? []
    const children = [...this.body.children] as HTMLElement[]
    const pages = [...children.filter(page => !this.leaving.has(page) && !lent.includes(page)), ...lent]
    this.makeCells(pages)
    const page = this.choose(pages, preferLent ? lent : [], former)
    this.isLentDue = preferLent && !lent.some(each => each === page)
    if (page) this.select(page)
    else this.selected = undefined
    // Moves of our own are no news.
    this.newChildren.takeRecords()
  }

  private takeIn(): void {
    for (const child of [...this.children]) {
      if (child === this.bar || child === this.heading || child === this.body) continue
      this.leaving.delete(child)
      moveNode(this.body, child)
    }
    for (const page of this.leaving) if (page.parentElement !== this.body) this.leaving.delete(page)
  }

  private choose(pages: HTMLElement[], preferred: HTMLElement[], former: HTMLElement | undefined) {
    // A lent tab is also hidden when its icon is.
    const isOpenable = (page: HTMLElement) =>
      !isDisabled(page) && !this.cells.find(cell => cell.page === page)?.isHidden
    const isUsable = (page: HTMLElement) => isOpenable(page) && page.dataset.tabempty !== '1'
    const { wanted, userChose } = this
    if (!userChose && wanted && pages.includes(wanted) && isUsable(wanted)) return wanted
    const lent = preferred.find(isUsable) ?? preferred.find(isOpenable)
    if (lent) return lent
    if (former && pages.includes(former) && !isHidden(former)) return former
    const sisters = former && this.loan?.pages.includes(former) ? this.loan.pages : []
    const sister = sisters.find(isUsable) ?? sisters.find(isOpenable)
    if (sister) return sister
    return pages.find(isOpenable) ?? pages.find(page => !isDisabled(page)) ?? pages[0]
  }

  private makeCells(pages: HTMLElement[]): void {
    const former = new Map(this.cells.map(cell => [cell.page, cell]))
    const { loan } = this
    this.cells = pages.map(page => {
      const definition = loan?.definitionOf(page)
      const known = former.get(page)
      return known && known.definition === definition ? known : new TabCell(page, definition)
    })
    const elements = [this.ruler, ...this.cells.map(({ element }) => element)]
    const isChanged =
      elements.length !== this.bar.children.length || elements.some((e, at) => e !== this.bar.children[at])
    if (isChanged) this.bar.replaceChildren(...elements)
    this.changedPages.disconnect()
    for (const page of pages) {
      this.changedPages.observe(page, { attributeFilter: PAGE_ATTRIBUTES })
      const definition = loan?.definitionOf(page)
      const lentIcon = definition && iconOf(definition)
      if (lentIcon) this.changedPages.observe(lentIcon, { attributeFilter: ['class', 'style'] })
    }
  }

  private select(selected: HTMLElement): void {
    const { loan } = this
    const keepsSize = this.dataset.fixedsize !== undefined
    this.selected = selected
    for (const { page } of this.cells) {
      const display = loan?.definitionOf(page) ? loan.displayOf(page) : 'flex'
      const isOpen = page === selected
      page.style.display = isOpen || keepsSize ? display : 'none'
      page.classList.toggle('tabopen', isOpen)
    }
    if (loan?.definitionOf(selected)) loan.open(selected)
    this.draw()
  }

  private draw(): void {
    for (const cell of this.cells) cell.draw(cell.page === this.selected)
    this.drawMode()
  }

  /** Pictures take the place of captions when those do not fit. */
  private drawMode(): void {
    const shown = this.cells.filter(({ isHidden }) => !isHidden)
    const withPictures =
      shown.some(({ hasPicture, caption }) => hasPicture && !caption) ||
      shown.some(({ definition }) => definition && iconOf(definition)) ||
      !this.fits(shown)
    this.bar.classList.toggle('iconmode', withPictures)
    for (const cell of this.cells) cell.drawMode(withPictures)
    const open = withPictures ? shown.find(({ page }) => page === this.selected) : undefined
    this.heading.textContent = open?.element.title ?? ''
    this.heading.hidden = !this.heading.textContent
  }

  private fits(cells: readonly TabCell[]): boolean {
    this.width ||= this.bar.clientWidth
    const { width, measured } = this
    if (!width) return true
    const key = [width, ...cells.map(({ measure }) => measure)].join('\n')
    if (key === measured.key) return measured.fits
    const font = Number.parseFloat(getComputedStyle(this.bar).fontSize) || 16
    this.ruler.replaceChildren(
      ...cells.map(cell => Object.assign(document.createElement('span'), { textContent: cell.measure })),
    )
    const texts = [...this.ruler.children].reduce((sum, text) => sum + text.getBoundingClientRect().width, 0)
    this.ruler.replaceChildren()
    const fits = texts + cells.length * font + (cells.length - 1) * 0.2 * font <= width
    this.measured = { key, fits }
    return fits
  }
}

customElements.define('ozu-tabs', OzuTabs)
