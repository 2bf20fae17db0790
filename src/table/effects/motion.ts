/** Small movements that any element can make. They add to its own transform, so a placed card stays in its place. */
import { construct } from '../../runtime/kit/construct'
import { prefersStillness } from '../../runtime/kit/visibility'

/** Resolves when the animation has ended, however it ended. */
export const ended = (animation: Animation): Promise<unknown> => animation.finished.catch(() => {})

/**
 * Starts a movement and does not wait for it. When stillness is preferred nothing has to be made
 * up for, because the movements end at rest.
 */
function move(element: Element, frames: Keyframe[], options: KeyframeAnimationOptions): void {
  // The composite mode stands after the caller's options, so they cannot switch it off.
  if (!prefersStillness()) element.animate(frames, { ...options, composite: 'add' })
}

export function bounce(element: Element, options: KeyframeAnimationOptions = {}): void {
  const at = (percent: number, offset: number) => ({ transform: `translateY(${percent}%)`, offset })
  // Percentages refer to the element's own height: one of 100px rises 30px, dips 10px below its
  // place and settles. Given options win over the defaults, so a delay alone keeps the 500 ms.
  move(element, [at(0, 0), at(-30, 0.3), at(10, 0.6), at(0, 1)], { duration: 500, easing: 'ease-out', ...options })
}

export function puff(element: Element, { scale = 1.4 }: { scale?: number } = {}): void {
  const at = (size: number, offset: number) => ({ transform: `scale(${size})`, offset })
  // The scale multiplies one the element already has: at 0.5, the default peak is 0.7.
  move(element, [at(1, 0), at(scale, 0.4), at(1, 1)], { duration: 300 })
}

export function shake(element: Element): void {
  const frames = [0, -8, 8, -6, 6, -4, 4, 0].map(x => ({ transform: `translateX(${x}px)` }))
  move(element, frames, { duration: 500, easing: 'ease-in-out' })
}

/** The element arrives from a little below its place. */
export function slideUp(element: Element): void {
  move(element, [{ transform: 'translateY(20px)' }, { transform: 'translateY(0)' }], {
    duration: 200,
    easing: 'ease-out',
  })
}

/** The letters of the element's text fly apart; then the element is removed. */
export async function explode(element: Element): Promise<void> {
  // Spreading goes by code points, so an emoji made of a surrogate pair is not cut in two.
  const letters = [...(element.textContent ?? '')].map(letter => {
    const span = construct('span')
    // An ordinary space alone in an inline-block would collapse to no width and close the gap
    // between words.
    span.textContent = letter === ' ' ? '\u00A0' : letter
    span.style.display = 'inline-block'
    return span
  })
  element.replaceChildren(...letters)
  // Gives a value between -reach and reach: a random 0.75 with 75 becomes 37.5px. When stillness
  // is preferred it is 0, and the letters fade where they are.
  const within = (reach: number) => (prefersStillness() ? 0 : (Math.random() * 2 - 1) * reach)
  const flights = letters.map(letter =>
    letter.animate(
      { transform: `translate(${within(75)}px, ${within(75)}px) rotate(${within(90)}deg)`, opacity: 0 },
      { delay: 100, duration: 2000, easing: 'ease-out', fill: 'forwards' },
    ),
  )
  // An element without text has no flights, so this resolves at once and the element is removed
  // directly.
  await Promise.all(flights.map(ended))
  element.remove()
}

/** A sign rises from the element's middle and fades. */
export async function showBubble(element: Element, text: string): Promise<void> {
  const bubble = construct('.emoji-bubble', element)
  bubble.textContent = text
  bubble.style.cssText =
    'position:absolute;left:50%;top:50%;z-index:100;font-size:40px;line-height:1;pointer-events:none'
  // The -50% centres the bubble on its anchor, and the rise is taken off that: at offset 0.2, 300
  // ms in, it floats 40px above the middle.
  const at = (offset: number, opacity: number, rise: number, scale: number) => ({
    offset,
    opacity,
    transform: `translate(-50%, calc(-50% - ${rise}px)) scale(${scale})`,
  })
  await ended(bubble.animate([at(0, 0, 0, 0.5), at(0.2, 1, 40, 1.2), at(1, 0, 100, 1)], 1500))
  bubble.remove()
}

const GREEN = '#1d9e75'

/** The element's border turns green for a moment, with a tick beside it. */
export function flashSuccess(element: HTMLElement): void {
  // Read before the animation starts, because the last frame must lead back to the element's own
  // colour and not to green.
  const { position, borderColor } = getComputedStyle(element)
  if (position === 'static') element.style.position = 'relative'
  const timing = { duration: 2000, easing: 'ease-out' }
  const noHalo = `0 0 0 0 ${GREEN}00`
  element.animate(
    [
      { offset: 0, borderColor: GREEN, boxShadow: `0 0 0 3px ${GREEN}40` },
      { offset: 0.1, borderColor: GREEN, boxShadow: noHalo },
      { offset: 0.7, borderColor: GREEN, boxShadow: noHalo },
      { offset: 1, borderColor, boxShadow: noHalo },
    ],
    timing,
  )
  const tick = construct('span ✓', element)
  tick.style.cssText = `position:absolute;left:calc(100% + 4px);top:50%;translate:0 -50%;color:${GREEN};pointer-events:none`
  // Frames without an offset fall to the start and the end here, being the first and the last.
  const faint = { scale: 0.6, opacity: 0 }
  const full = { scale: 1, opacity: 1 }
  const frames = [faint, { ...full, offset: 0.1 }, { ...full, offset: 0.7 }, faint]
  // Not awaited: `ended` never rejects, so the tick is also removed when its animation is
  // cancelled.
  void ended(tick.animate(frames, timing)).then(() => tick.remove())
}
