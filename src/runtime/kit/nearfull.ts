import { log } from '../../base/log'
import { isAppleTouch } from '../device'

/** Watches the sizes of windows: one that covers nearly all of the screen takes all of it. */
export function watchSize(window: HTMLElement): void {
  sizes ??= new ResizeObserver(entries => {
    for (const { target } of entries) followSize(target as HTMLElement)
  })
  sizes.observe(window)
}
let sizes: ResizeObserver | undefined

function followSize(window: HTMLElement): void {
  if (isAppleTouch()) window.classList.toggle('iostall', window.offsetHeight >= innerHeight * 0.9)
  if (window.matches('[open]:not(.compact, [data-nearfull])') && isNearlyFull(window)) setNearFull(window, true)
}

function isNearlyFull({ offsetWidth: width, offsetHeight: height }: HTMLElement): boolean {
  if (width * height >= innerWidth * innerHeight * 0.9) return true
  return innerHeight > innerWidth && height >= innerHeight * 0.8 && width >= innerWidth * 0.97
}

/** The style sheet does the rest. */
export function setNearFull(window: HTMLElement, on: boolean): void {
  if ((window.dataset.nearfull === '1') === on) return
  if (on) {
    window.dataset.nearfull = '1'
    log(`bigwindow: ${window.id || 'window'} near full screen — full screen`)
  } else delete window.dataset.nearfull
}
