import { clamp } from '../../base/numbers'
import type { KeyboardView } from './view'

/** Between the field and the keyboard. */
const AIR = 8
const SMALLEST = 60
const PASSES = 6
const TOUCHED = ['translate', 'maxHeight', 'minHeight', 'transition'] as const

interface Remembered {
  shift: number
  before: Record<(typeof TOUCHED)[number], string>
}

/** What was moved or made smaller for the keyboard, with the inline styles it had before. */
const changed = new Map<HTMLElement, Remembered>()

/** Puts back everything that was changed for the keyboard. */
export function restoreAll(): void {
  for (const [element, { before }] of changed) Object.assign(element.style, before)
  changed.clear()
}

/** A box that has made itself lower for the keyboard may hide the anchor under its own edge: scrolls it up again. */
export function reveal(anchor: HTMLElement): void {
  for (const around of scrollersOf(anchor)) {
    const room = anchor.getBoundingClientRect().top - around.getBoundingClientRect().top
    around.scrollTop += Math.max(0, Math.min(bottomOf(anchor) + AIR - bottomOf(around), room))
  }
}

/** Lifts a container, then makes it lower, until the anchor inside it is visible. Tells what it did. */
export function liftContainer(container: HTMLElement, anchor: HTMLElement, view: KeyboardView): string {
  const excess = () => bottomOf(anchor) + AIR - view.bottom
  const notes: string[] = []
  /** How far the anchor rises for each pixel that the container loses. */
  let efficiency = 1
  for (let pass = 0; pass < PASSES && excess() > 0; pass++) {
    const room = Math.min(excess(), container.getBoundingClientRect().top - view.top)
    if (room >= 1) {
      moveUp(container, room)
      notes.push(`lift=${Math.round(room)}`)
      if (excess() <= 0) break
    }
    const outcome = shrink(container, anchor, excess(), efficiency, view.bottom)
    if (!outcome) break
    notes.push(outcome.note)
    if (outcome.efficiency === undefined) break
    efficiency = outcome.efficiency
  }
  return notes.join(',') || '-'
}

const bottomOf = (element: Element) => element.getBoundingClientRect().bottom

function remember(element: HTMLElement): Remembered {
  let record = changed.get(element)
  if (!record) {
    const { translate, maxHeight, minHeight, transition } = element.style
    changed.set(element, (record = { shift: 0, before: { translate, maxHeight, minHeight, transition } }))
    element.style.transition = 'none'
  }
  return record
}

function moveUp(element: HTMLElement, more: number): void {
  const record = remember(element)
  record.shift += more
  element.style.translate = `0 ${-record.shift}px`
}

/** One step; without an efficiency nothing further can be won. */
function shrink(
  container: HTMLElement,
  anchor: HTMLElement,
  excess: number,
  efficiency: number,
  visibleBottom: number,
): { note: string; efficiency?: number } | undefined {
  const height = container.offsetHeight
  const wanted = Math.max(SMALLEST, Math.round(height - excess / efficiency))
  if (wanted >= height - 1) return undefined
  remember(container)
  const { style } = container
  const { maxHeight, minHeight } = style
  const [bottom, top] = [bottomOf(anchor), container.getBoundingClientRect().top]
  keepInPlace(anchor, () => {
    style.maxHeight = `${wanted}px`
    style.minHeight = '0'
  })
  const lost = height - container.offsetHeight
  const moved = bottom - bottomOf(anchor)
  const topMoved = container.getBoundingClientRect().top - top
  if (lost >= 1 && moved < 1 && topMoved < 1 && scrolls(container)) {
    style.maxHeight = `${Math.max(SMALLEST, Math.round(visibleBottom - AIR - container.getBoundingClientRect().top))}px`
    container.scrollTop += Math.max(0, Math.ceil(bottomOf(anchor) + AIR - visibleBottom))
    return { note: 'scroll' }
  }
  if (lost < 1 || moved < -1 || (moved < 1 && topMoved < 1)) {
    keepInPlace(anchor, () => Object.assign(style, { maxHeight, minHeight }))
    return { note: 'shrink:noeffect' }
  }
  if (moved < 1) return { note: `max-height=${wanted}:top`, efficiency }
  return { note: `max-height=${wanted}`, efficiency: clamp(moved / lost, 0.25, 1) }
}

const scrolls = (element: Element) => /auto|scroll/.test(getComputedStyle(element).overflowY)

/** What scrolls around an element, innermost first. */
function scrollersOf(element: HTMLElement): HTMLElement[] {
  const found: HTMLElement[] = []
  for (let around = element.parentElement; around && around !== document.body; around = around.parentElement) {
    if (scrolls(around)) found.push(around)
  }
  return found
}

/** The anchor keeps its place inside what scrolls around it while a change is made. */
function keepInPlace(anchor: HTMLElement, change: () => void): void {
  const distances = scrollersOf(anchor).map(element => [element, bottomOf(element) - bottomOf(anchor)] as const)
  change()
  for (const [element, distance] of distances) element.scrollTop += distance - (bottomOf(element) - bottomOf(anchor))
}
