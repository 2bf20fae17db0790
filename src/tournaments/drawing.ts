import { type Markup, markup } from '../base/markup'
import { type Content, setContent, setLabel } from '../lang/phrases'
import { dataset } from '../runtime/attributes'
import { type IconName, icon } from '../runtime/icons'
import { type ClickHandler, construct } from '../runtime/kit/elements'
import '../people/person'

const drawn = new WeakMap<Element, string>()

/** Sets content that differs from the last: pictures in it do not load again, and a pressed button stays. */
export function put(element: Element, content: Content): void {
  const text = String(content ?? '')
  if (drawn.get(element) === text) return
  drawn.set(element, text)
  setContent(element, content)
}

/** A round button that shows an icon and names itself. */
export function iconButton(name: IconName, label: string, action: string, onClick: ClickHandler): HTMLButtonElement {
  const button = construct('button.round[type=button]', onClick)
  button.dataset.action = action
  setLabel(button, label)
  setContent(button, icon(name))
  return button
}

export interface PersonLook {
  size: number
  layout?: 'row' | 'column'
  caption: 'full' | 'first' | 'none'
}

/** A person whose picture opens no card. */
export const person = (id: string, look: PersonLook): Markup =>
  markup`<ozu-person${dataset({ id, noinfo: '1', ...look })}></ozu-person>`

/** Runs `task` once at the end of the current work, however often it is asked for: records come in bursts. */
export function coalesced(task: () => void): () => void {
  let isDue = false
  return () => {
    if (isDue) return
    isDue = true
    queueMicrotask(() => {
      isDue = false
      task()
    })
  }
}

/** Makes the parent hold exactly these children in this order, and moves none that stands right. */
export function arrange(parent: Element, children: readonly Element[]): void {
  const wanted = new Set(children)
  for (const child of [...parent.children]) if (!wanted.has(child)) child.remove()
  let next = parent.firstElementChild
  for (const child of children) {
    if (child === next) next = next.nextElementSibling
    else parent.insertBefore(child, next)
  }
}
