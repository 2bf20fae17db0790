/** Where an element is to stand: numbers are pixels, texts are taken as they are. */
export interface Position {
  x?: number | string | undefined
  y?: number | string | undefined
  scale?: number | undefined
  /** Degrees. */
  rotate?: number | undefined
  /** A ready transform; it wins over the others. */
  transform?: string | undefined
  visibility?: 'visible' | 'hidden' | undefined
  opacity?: number | undefined
}

/** Where an element stands, in the words of its style. */
export interface Placement {
  transform: string
  visibility?: string | undefined
  opacity?: number | undefined
}

/** What the queue needs of an animation of the platform. */
export interface PlatformAnimation {
  readonly finished: Promise<unknown>
  readonly playState: string
  readonly currentTime: unknown
  cancel(): void
}

/** What the queue needs of an element; every HTML element has it. */
export interface Movable {
  readonly localName: string
  readonly className: string
  readonly style: { transform: string; visibility: string; opacity: string; zIndex: string }
  /** `dan` holds the transform that was written last. */
  readonly dataset: { dan?: string | undefined; figcode?: string | undefined }
  animate?(keyframes: Keyframe[], options: KeyframeAnimationOptions): PlatformAnimation
  /** Where the queue placed the element last. Dragging writes "wait" here: then the style alone knows. */
  lastTransform?: Placement | 'wait' | null | undefined
  /** A card's code, for the log. */
  str?: string | undefined
}

export function transformOf({ x = 0, y = 0, scale, rotate, transform }: Position): string {
  if (transform !== undefined) return transform
  const move = `translate3d( ${withUnit(x)}, ${withUnit(y)}, 0 )`
  return move + (scale ? ` scale( ${scale} )` : '') + (rotate ? ` rotate( ${rotate}deg )` : '')
}

const withUnit = (length: number | string) => (typeof length === 'number' ? `${length}px` : length)

export const placementOf = (position: Position): Placement => ({
  transform: transformOf(position),
  visibility: position.visibility,
  opacity: position.opacity,
})

/** Whether the text was made from something that is no number. */
export const isBroken = (transform: string): boolean => /NaN|undefined|null|Infinity/.test(transform)

export const placedAt = ({ lastTransform }: Movable): Placement | undefined =>
  lastTransform && lastTransform !== 'wait' ? lastTransform : undefined

/** How far apart two transforms place an element, in pixels; 0 when one of them does not tell. */
export function distance(from: string, to: string): number {
  const [start, end] = [translation(from), translation(to)]
  return start && end ? Math.hypot(end.x - start.x, end.y - start.y) : 0
}

function translation(transform: string): { x: number; y: number } | undefined {
  const found = /translate3d\(\s*([-+.\de]+)px,\s*([-+.\de]+)px/.exec(transform)
  return found ? { x: Number(found[1]), y: Number(found[2]) } : undefined
}

/** Names an element in the log. */
export const nameOf = ({ str, dataset, className, localName }: Movable): string =>
  str || dataset.figcode || className || localName || '?'
