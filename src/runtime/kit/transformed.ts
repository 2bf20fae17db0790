import { findUp } from '../queries'

const backTimers = new WeakMap<Element, ReturnType<typeof setTimeout>>()
const TRANSFORMING = '[data-transformbyclick]'

/** Lets an element grow or move as its `data-transformbyclick` says, or takes it back. */
export function transformationClick(element: HTMLElement): void {
  const isOut = element.classList.toggle('transformed')
  clearTimeout(backTimers.get(element))
  checkTransformed(element)
  const seconds = Number(element.dataset.transformbacktimeout)
  if (isOut && seconds > 0)
    backTimers.set(
      element,
      setTimeout(() => cancelTransformation(element), seconds * 1000),
    )
}

export function cancelTransformation(element: HTMLElement): void {
  element.classList.remove('transformed')
  checkTransformed(element)
}

/** Gives the element the transform that its class `transformed` asks for. */
export function checkTransformed(element: HTMLElement): void {
  const wanted = element.classList.contains('transformed') ? (element.dataset.transformbyclick ?? '') : ''
  element.style.transform = wanted.includes('center') ? toCenter(element) : wanted
}

/** While the page changes its size, the transforms would lead to the old places. */
export function resetTransformed(): void {
  for (const element of document.querySelectorAll<HTMLElement>(TRANSFORMING)) element.style.transform = ''
}

export function restoreTransformed(): void {
  for (const element of document.querySelectorAll<HTMLElement>(TRANSFORMING)) checkTransformed(element)
}

function toCenter(element: HTMLElement): string {
  // ".page .middle": the closest page around the element, and the middle inside it.
  const [around, inside] = element.dataset.transformtarget?.split(' ') ?? []
  const target = around && (inside ? findUp(element, `${around}^${inside}`) : element.closest(around))
  const { x, y } = centerOf(element)
  const to = target ? centerOf(target) : undefined
  const [left, top] = to ? [`${to.x}px`, `${to.y}px`] : ['50vw', '50vh']
  return `translate(calc(${left} - ${x}px), calc(${top} - ${y}px)) scale(${target ? 5 : 10})`
}

function centerOf(element: Element): { x: number; y: number } {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}
