import type { Markup } from '../../base/markup'
import { setContent, setLabel } from '../../lang/phrases'
import { autofit } from './autofit'

export type ClickHandler = (event: MouseEvent) => void
export type ConstructPart = string | ClickHandler | Element | DocumentFragment | null | undefined

const TAG_WORDS = [
  'img',
  'button',
  'input',
  'textarea',
  'span',
  'a',
  'label',
  'video',
  'iframe',
  'audio',
  'hr',
] as const
type TagWord = (typeof TAG_WORDS)[number]
type Tags = HTMLElementTagNameMap

/** The element that a description makes, as far as its text tells: "input.name" an input, "button" a button. */
type Described<D extends string> = {
  [T in keyof Tags]: D extends `${T}${'#' | '.' | '['}${string}` ? Tags[T] : D extends T & TagWord ? Tags[T] : never
}[keyof Tags]
export type Constructed<D extends string> = [Described<D>] extends [never] ? HTMLElement : Described<D>

/**
 * Makes an element from a short description, "<tag>#<id>.<class>[<attribute>=<value>] <text>":
 * construct('button.default[name=yes] {Yes}', onYes, line).
 * Further parts: a function becomes the click handler, an element the parent, a tag word the tag.
 */
export function construct<D extends string>(description: D, ...parts: ConstructPart[]): Constructed<D>
export function construct(description: string, ...parts: ConstructPart[]): HTMLElement {
  let tag = ''
  let onClick: ClickHandler | undefined
  let parent: Node | undefined
  for (const part of [description, ...parts]) {
    if (typeof part === 'function') onClick = part
    else if (part instanceof Node) parent = part
    else if (TAG_WORDS.includes(part as TagWord)) tag = part as TagWord
  }
  const { head, content } = readDescription(description)
  const element = document.createElement(head.tag || tag || 'div')
  if (head.id) element.id = head.id
  for (const [name, value] of head.attributes) setLabel(element, value, name)
  if (onClick) element.onclick = onClick
  if (head.classes.length > 0) element.className = head.classes.join(' ')
  if (content) setContent(element, content)
  parent?.appendChild(element)
  return element
}

interface Head {
  tag: string
  id: string
  classes: string[]
  attributes: [name: string, value: string][]
}

/** Reads "input#name.wide[type=text] {Name}" into its head and its text. */
function readDescription(description: string): { head: Head; content: string } {
  // Blanks inside brackets belong to an attribute.
  const [, text = '', content = ''] = /^((?:\[[^\]]*\]|[^ [])*) ?(.*)$/s.exec(description) ?? []
  const head: Head = { tag: /^([a-z]+\d?)(?=[#.[])/i.exec(text)?.[1] ?? '', id: '', classes: [], attributes: [] }
  for (const [, attribute, value = '', mark, name = ''] of text.matchAll(
    /\[([\w-]+)(?:=([^\]]*))?\]|([#.])([\w\-{}]+)/g,
  )) {
    if (attribute) head.attributes.push([attribute, value])
    else if (mark === '#') head.id = name
    else head.classes.push(name)
  }
  return { head, content }
}

/** The first element of the markup; a function becomes its click handler, a node receives everything. */
export function html(markup: Markup, ...parts: (ClickHandler | Node | null | undefined)[]): HTMLElement | undefined {
  if (!markup.html) return undefined
  const template = document.createElement('template')
  setContent(template, markup)
  const { content } = template
  const first = (content.firstElementChild as HTMLElement | null) ?? undefined
  for (const element of content.querySelectorAll<HTMLElement>('.autofitfont')) autofit(element)
  for (const part of parts) {
    if (typeof part === 'function') {
      if (first) first.onclick = part
    } else part?.appendChild(content)
  }
  return first
}

/** A panel with one child for each name, all under their names with "o_" in front: the panel is `o_panel`. */
export function createblock<N extends string>(
  description: string,
  names: readonly N[],
): Record<`o_${N}` | 'o_panel', HTMLElement> {
  const panel = construct(description)
  const block: Record<string, HTMLElement> = { o_panel: panel }
  for (const name of names) block[`o_${name}`] = construct(`.${name}`, panel)
  return block as Record<`o_${N}` | 'o_panel', HTMLElement>
}

/** The holder "<name>_holder" with one child for each item of "first, second". */
export function createtree(name: string, list: string): Record<string, HTMLElement> {
  const holder = construct('')
  holder.className = `${name}_holder`
  const tree: Record<string, HTMLElement> = { holder }
  for (const item of list.split(', ')) {
    const child = construct('', holder)
    child.className = item
    tree[item] = child
  }
  return tree
}

export function setAttributes(element: Element, attributes: Readonly<Record<string, string | number | boolean>>): void {
  for (const [name, value] of Object.entries(attributes)) element.setAttribute(name, String(value))
}

export function isChildOf(node: Node | null | undefined, ancestor: Node): boolean {
  return !!node && ancestor.contains(node)
}
