interface Position {
  /** With a unit: "5px", "10%". */
  x?: string
  y?: string
  scale?: number
}

/** Moves an element by its transform; without a position it goes back to its place. */
export function setStyleTranslate(element: HTMLElement, position?: Position | string | number | null, y = 0): void {
  element.style.transform = transformTo(position, y)
}

function transformTo(position: Position | string | number | null | undefined, y: number): string {
  if (position === undefined || position === null || position === '') return ''
  if (typeof position === 'object') {
    const { x, y: down = '0', scale } = position
    return x ? `translate3d(${x}, ${down}, 0)${scale ? ` scale3d(${scale}, ${scale}, ${scale})` : ''}` : ''
  }
  const isShare = typeof position === 'string' && position.includes('%')
  return isShare ? `translate3d(${position}, ${y}, 0)` : `translate3d(${Number(position)}px, ${y}px, 0)`
}

export function setTransformMatrix(element: HTMLElement, values: readonly number[]): void {
  element.style.transform = `matrix(${values.join(', ')})`
}

const parts = new WeakMap<Element, Map<string, string>>()

/** Sets one named part of an element's transform; the others stay. Whether the element stands otherwise now. */
export function addTransform(element: HTMLElement, name: string, transform: string): boolean {
  const held = parts.get(element) ?? new Map<string, string>()
  parts.set(element, held.set(name, transform))
  const matrix = () => new DOMMatrix(getComputedStyle(element).transform).toString()
  const before = matrix()
  element.style.transform = [...held.values()].join(' ').trim() || 'none'
  return matrix() !== before
}
