import { isVisible } from '../kit/shown'
import { hide, show } from '../kit/visibility'
import { moveNode } from './move-node'

/** A page that is lent to the tabs, with what its tab shows. */
export interface TabDefinition {
  object: HTMLElement
  /** An element that moves into the tab; anything else stands for none. */
  icon?: unknown
  /** The tab's text; without one the icon's `data-caption`. */
  caption?: string | undefined
}

export const iconOf = ({ icon }: TabDefinition): HTMLElement | undefined =>
  icon instanceof HTMLElement ? icon : undefined

/** Where an element stood before it was lent. */
interface Home {
  element: HTMLElement
  parent: Element | null
  next: Node | null
}

/** Pages lent from elsewhere on the page, until they go back to the very places they came from. */
export class Loan {
  private readonly homes: Home[]
  private readonly displays: Map<HTMLElement, string>
  /** Pages that only the tabs have made visible. */
  private readonly opened = new Set<HTMLElement>()
  /** The page whose icon was marked as selected. */
  readonly marked: HTMLElement | undefined

  constructor(readonly definitions: readonly TabDefinition[]) {
    this.homes = definitions
      .flatMap(definition => [definition.object, iconOf(definition) ?? []].flat())
      .sort(inPageOrder)
      .map(homeOf)
    this.displays = new Map(definitions.map(({ object }) => [object, object.style.display]))
    this.marked = definitions.find(definition => iconOf(definition)?.classList.contains('selected'))?.object
    for (const definition of definitions) iconOf(definition)?.classList.remove('selected')
  }

  get pages(): HTMLElement[] {
    return [...this.displays.keys()]
  }

  definitionOf(page: Element): TabDefinition | undefined {
    return this.definitions.find(({ object }) => object === page)
  }

  /** The display that the page has when it shows. */
  displayOf(page: HTMLElement): string {
    const own = this.displays.get(page) ?? ''
    return own === 'none' ? '' : own
  }

  /** Shows a page that is hidden until somebody shows it. */
  open(page: HTMLElement): void {
    if (!page.matches('.display_none, .fade') || isVisible(page)) return
    this.opened.add(page)
    void show(page)
  }

  /** Marks the icon of the page that was open, so that the next borrower opens it again. */
  mark(page: Element | undefined): void {
    const definition = page && this.definitionOf(page)
    if (definition) iconOf(definition)?.classList.add('selected')
  }

  end(): void {
    for (const [page, display] of this.displays) {
      page.style.display = display
      page.classList.remove('tabopen')
    }
    for (const page of this.opened) void hide(page)
    // From the last to the first: each finds its next neighbour in place.
    for (const { element, parent, next } of this.homes.reverse()) {
      if (parent?.isConnected) moveNode(parent, element, next?.parentNode === parent ? next : null)
      else element.remove()
    }
  }
}

const homeOf = (element: HTMLElement): Home => ({
  element,
  parent: element.parentElement,
  next: element.nextSibling,
})

const inPageOrder = (one: Node, other: Node) =>
  one.compareDocumentPosition(other) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1
