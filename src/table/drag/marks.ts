import type { Placement } from '../../runtime/animation/placement'
import type { Draginfo } from './draginfo'

/** An element that can move, or through which presses reach a move input. */
export interface Draggable extends HTMLElement {
  mydraggable?: Draginfo | undefined
  dropHolders?: readonly TargetEntry[] | undefined
  startedTransform?: string | undefined
  lastTransform?: Placement | 'wait' | null | undefined
  /** The holder of a card; its `cardScale` scales the card in the hand. */
  owner?: unknown
  /** Where it stands when that is not its parent: the cell of a figure. */
  myParent?: HTMLElement | undefined
  /** Placed by the animation queue, also while it is dragged. */
  transformMoved?: boolean | undefined
  /** On a cell: the figure that stands there. */
  figure?: HTMLElement | undefined
  /** Handles its touches itself. */
  mytouch?: unknown
  str?: string | undefined
}

/** What a target may have to say about a drop. */
export interface TargetHooks {
  canDrop?(element: Draggable): unknown
  onDrop?(element: Draggable, z: number | undefined): void
}

export interface TargetElement extends HTMLElement, TargetHooks {
  moveelement?: Draggable | undefined
  /** What lies around it: an element that can go nowhere else may be dropped anywhere here. */
  surroundings?: HTMLElement | undefined
}
export type Target = TargetElement | (TargetHooks & { readonly holder: HTMLElement })
/** The second item of a pair is the caller's own. */
export type TargetEntry = Target | readonly [Target, unknown]

export const targetOf = (entry: TargetEntry): Target => (0 in entry ? entry[0] : entry)

/** Undefined for an entry that its maker left without an element. */
export function elementOf(entry: TargetEntry | undefined): TargetElement | undefined {
  const target = entry && targetOf(entry)
  return target instanceof HTMLElement ? target : target?.holder
}

/** The one place where the element can go, if it has just one. */
export const onlyEntry = ({ dropHolders }: Draggable): TargetEntry | undefined =>
  dropHolders?.length === 1 ? dropHolders[0] : undefined

/** The one target of an element that has several places there: which of them it takes is not for the user to choose. */
export function commonTarget({ dropHolders = [] }: Draggable): TargetElement | undefined {
  const targets = new Set(dropHolders.map(elementOf))
  return targets.size === 1 && dropHolders.length > 1 ? [...targets][0] : undefined
}

export const MOVABLE = 'draggable_old'
/** Cards, bones and figures. */
export const PIECES = '.solid_card, .fig'

export function markMovable(element: Draggable, input: Draginfo, targets: readonly TargetEntry[] | undefined): void {
  element.mydraggable = input
  element.dropHolders = targets
  element.setAttribute(MOVABLE, 'true')
  followHover(element, !!onlyEntry(element))
}

export function unmark(element: Draggable): void {
  element.mydraggable = element.dropHolders = undefined
  element.removeAttribute(MOVABLE)
  followHover(element, false)
  if (element.dataset.premove === 'one') delete element.dataset.premove
}

function followHover(element: Draggable, isOn: boolean): void {
  for (const type of ['mouseenter', 'mouseleave']) {
    if (isOn) element.addEventListener(type, mouseenterleave)
    else element.removeEventListener(type, mouseenterleave)
  }
}

function mouseenterleave(this: Draggable, event: Event): void {
  this.mydraggable?.markLegalMove(event.type === 'mouseenter' ? elementOf(onlyEntry(this)) : undefined)
}
