import { embedded } from '../../runtime/pictures/addresses'

const CLASSIC = 'domino_classic'

/** The number on a half: "c" gives "12", and a blank half the zero text. */
export const dominoContent = (value: string, zeroText = ''): string =>
  value === '0' ? zeroText : String(Number.parseInt(value, 36))

/** Draws one half of a tile; without a value it is emptied. */
export function setDomTile(half: HTMLElement, value: string | undefined, deck: string, zeroText?: string): void {
  const { style, dataset } = half
  if (!value) {
    delete dataset.domtile
    style.removeProperty('--color')
    style.background = 'transparent'
    half.textContent = ''
    return
  }
  dataset.domtile = value
  style.setProperty('--color', `var(--domclr_${value.toLowerCase()})`)
  const isClassic = deck === CLASSIC
  // There are pips up to nine; a higher half shows its number, or the large sets could not be told apart.
  const hasPips = isClassic && /\d/.test(value)
  const pips = hasPips ? `url("${embedded(`svg/domino/classic.svg#dom${value}`)}") center / contain no-repeat` : ''
  style.background = isClassic ? `#faf3e0 ${pips}` : ''
  style.borderRadius = isClassic ? '0' : ''
  half.textContent = hasPips ? '' : dominoContent(value, zeroText)
}

/** The frame of a tile. */
export function setDomCardDeck(tile: HTMLElement, deck: string): void {
  const isClassic = deck === CLASSIC
  const frame = tile.classList.contains('column') ? '1px solid rgba(0,0,0,0.25)' : 'none'
  tile.style.border = isClassic ? frame : ''
  tile.style.borderRadius = isClassic ? '3px' : ''
  tile.style.overflow = isClassic ? 'hidden' : ''
}

/** Sizes a tile and its two halves. */
export function sizeBone(tile: HTMLElement, width: number, height: number, lying = false): void {
  Object.assign(tile.style, { width: `${width}px`, height: `${height}px`, flexDirection: lying ? 'row' : '' })
  for (const half of tile.querySelectorAll<HTMLElement>(':scope > span')) {
    half.style.width = `${lying ? height : width}px`
    half.style.height = `${lying ? height : height / 2}px`
    half.style.flex = lying ? 'none' : ''
  }
}
