/** Less is a suggestion bar or a browser's own bar, no keyboard. */
const NO_KEYBOARD = 80
const ZOOMED = 1.01

/** What tells where the keyboard is: the window, what is visible of it, and in the phone app the app's own measure. */
export interface KeyboardFacts {
  innerHeight: number
  /** The window's height without a keyboard. */
  baseHeight: number
  viewport?: { height: number; offsetTop: number; scale: number } | undefined
  /** The height that the phone app reports; undefined in browsers. */
  appKeyboard?: number | undefined
}

/** The part of the page that the keyboard leaves visible. */
export interface KeyboardView {
  top: number
  bottom: number
  /** A keyboard lies over the page. */
  isShown: boolean
  /** The platform made the whole window smaller for the keyboard. */
  hasShrunk: boolean
}

export function viewOf({ innerHeight, baseHeight, viewport, appKeyboard }: KeyboardFacts): KeyboardView {
  const hasShrunk = baseHeight - innerHeight > NO_KEYBOARD
  if (appKeyboard !== undefined) {
    return { top: 0, bottom: innerHeight - appKeyboard, isShown: appKeyboard > NO_KEYBOARD, hasShrunk }
  }
  if (!viewport) return { top: 0, bottom: innerHeight, isShown: false, hasShrunk }
  const { height, offsetTop, scale } = viewport
  const isShown = scale <= ZOOMED && innerHeight - height > NO_KEYBOARD
  return { top: offsetTop, bottom: offsetTop + height, isShown, hasShrunk }
}

/** How much of the page's lower part a browser's keyboard covers; a zoomed page tells nothing. */
export function overlayOf({ innerHeight, viewport }: KeyboardFacts): number {
  if (!viewport || viewport.scale > ZOOMED) return 0
  const covered = Math.round(innerHeight - viewport.height - viewport.offsetTop)
  return covered > NO_KEYBOARD ? covered : 0
}
