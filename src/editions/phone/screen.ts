import { clamp } from '../../base/numbers'
import { keyboardBaseHeight, setKeyboardOverlay } from '../../runtime/keyboard/start'
import { platform, plugin } from './plugins'

/** The size of the system's body text on iOS when the user has chosen none, px. */
const IOS_BODY = 17

/** Texts follow the size that the user has chosen for the whole phone. */
export function followFontScale(): void {
  const apply = () => {
    const scale = document.hidden ? 0 : fontScale()
    const held = clamp(scale, 0.85, 1.6)
    if (scale > 0) document.documentElement.style.setProperty('--font-normal', `${held.toFixed(3)}rem`)
  }
  apply()
  document.addEventListener('visibilitychange', apply)
}

function fontScale(): number {
  const android = (window as { AndroidFontScale?: { scale: number | (() => number) } }).AndroidFontScale
  const scale = Number(typeof android?.scale === 'function' ? android.scale() : android?.scale)
  if (scale > 0) return scale
  if (platform() !== 'ios') return 0
  const probe = document.body.appendChild(document.createElement('span'))
  probe.style.cssText = 'font: -apple-system-body; position: absolute; visibility: hidden'
  const size = Number.parseFloat(getComputedStyle(probe).fontSize)
  probe.remove()
  return size / IOS_BODY
}

/** Tells the page how much of it the keyboard covers: some phones shrink the page for it, some only in part. */
export function followKeyboard(): void {
  const keyboard = plugin('Keyboard')
  let heightBefore = 0
  const cover = (height: number) => {
    const shrunk = Math.max(0, Math.max(heightBefore, keyboardBaseHeight()) - innerHeight)
    const covered = Math.max(0, height - shrunk)
    document.body.style.setProperty('--vkeyboard_height', covered > 0 ? `${covered}px` : null)
    setKeyboardOverlay(covered, true)
  }
  keyboard?.addListener('keyboardWillShow', () => (heightBefore = innerHeight))
  keyboard?.addListener('keyboardDidShow', ({ keyboardHeight }) => cover(keyboardHeight))
  keyboard?.addListener('keyboardDidHide', () => cover(0))
}
