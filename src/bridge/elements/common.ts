import { type Markup, markup } from '../../base/markup'
import { SUITS } from '../../cards/deal/cards'

/** A suit's symbol in the suit's colour, never as an emoji. */
export const suitSign = (suit: string): Markup =>
  markup`<span data-suit="${suit}">${'♠♥♦♣'.charAt(SUITS.indexOf(suit))}\uFE0E</span>`

/** For dark plates, where the picture of a black suit would not show. */
export const blackSuitsAsText = (text: string): string => text.replace(/([♠♣])\uFE0F*/g, '$1\uFE0E')

/** Writes the data attributes that differ; an empty value removes its attribute. */
export function writeData(element: HTMLElement, values: Readonly<Record<string, string | undefined>>): void {
  for (const [name, value] of Object.entries(values)) {
    if (!value) delete element.dataset[name]
    else if (element.dataset[name] !== value) element.dataset[name] = value
  }
}

/** Properties that were set before the element was defined hide its setters: this hands them over. */
export function takeOverProperties<T extends HTMLElement>(element: T, names: readonly (keyof T)[]): void {
  for (const name of names) {
    if (!Object.hasOwn(element, name)) continue
    const value = element[name]
    delete element[name]
    element[name] = value
  }
}

export function fire(element: Element, type: string, detail?: unknown): void {
  element.dispatchEvent(new CustomEvent(type, { bubbles: true, detail }))
}
