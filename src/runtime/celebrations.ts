import { setContent } from '../lang/phrases'
import { icon } from './icons'
import { loadQuietly } from './modules/loader'

declare module './modules/loader' {
  interface LazyModules {
    'mods/effects': typeof import('../table/effects/effects')
  }
}

/** Celebrations have a module of their own. It is fetched while nobody waits for it. */
export const prepareEffects = () => loadQuietly('mods/effects')

export async function makeCool(effect: object): Promise<void> {
  await (await prepareEffects())?.makeCool(effect)
}

const DRAW_MS = 1000

/** Puts a check mark that draws itself in the place of what the element holds; the element keeps its size. */
export function markAnimate(element: HTMLElement): void {
  const { width, height } = getComputedStyle(element)
  Object.assign(element.style, { width, height })
  setContent(element, icon('check'))
  const mark = element.querySelector('svg')!
  Object.assign(mark.style, { width: '100%', height: '100%', color: 'var(--good)' })
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return
  const line = mark.querySelector('path')!
  line.setAttribute('pathLength', '1')
  line.style.strokeDasharray = '1'
  // The picture's line begins at its right end, a hand begins at the left one.
  line.animate([{ strokeDashoffset: -1 }, { strokeDashoffset: 0 }], { duration: DRAW_MS, easing: 'ease-in-out' })
}
