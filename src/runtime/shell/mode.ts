/** What the layout follows. */
export interface ModeInputs {
  /** The edition has the side panel, the user may see it, and no page has switched it off. */
  panelWanted: boolean
  /** The screen is wide enough for the panel beside the pages. */
  panelFits: boolean
  collapsed: boolean
  portrait: boolean
  hasTabbar: boolean
  guest: boolean
  tester: boolean
}

/** The classes of the shell. */
export interface Mode {
  /** The panel stands beside the pages. */
  wide: boolean
  /** A tab bar at the bottom leads to the panel's parts. */
  tabbed: boolean
  /** The panel opens over the pages. */
  panelable: boolean
  panelcollapsed: boolean
}

export function modeOf(inputs: ModeInputs): Mode {
  const fits = inputs.panelWanted && inputs.panelFits
  const panelcollapsed = fits && inputs.collapsed
  const wide = fits && !panelcollapsed
  const tabbed = !wide && inputs.hasTabbar && inputs.portrait && !inputs.guest
  const panelable = !wide && !tabbed && inputs.panelWanted && !panelcollapsed && inputs.tester
  return { wide, tabbed, panelable, panelcollapsed }
}

const NOT_TYPED = /^(checkbox|radio|range|button|submit|reset|hidden|file|color|image)$/i

/** Whether the user types into the element: the on-screen keyboard then changes the screen's shape, not the user. */
export function isTyping(element: Element | null): boolean {
  if (element instanceof HTMLTextAreaElement) return true
  if (element instanceof HTMLInputElement) return !NOT_TYPED.test(element.type)
  return element instanceof HTMLElement && element.isContentEditable
}

/** The element after `from` in the ring, or the first one. */
export function ring<T>(items: readonly T[], from: T | undefined): T | undefined {
  return items[(from === undefined ? 0 : items.indexOf(from) + 1) % items.length]
}

/** The table that the game button leads to: the next one that waits, else the one last seen, else the next one. */
export function chooseTable<T>(
  mine: readonly T[],
  waits: (table: T) => boolean,
  current: T | undefined,
  remembered: T | undefined,
): T | undefined {
  if (mine.length === 0) return remembered
  const at = current === undefined ? -1 : mine.indexOf(current)
  const ahead = [...mine.slice(at + 1), ...mine.slice(0, at + 1)]
  const waiting = ahead.find(table => table !== current && waits(table))
  if (waiting !== undefined) return waiting
  if (at >= 0) return ring(mine, current)
  return remembered !== undefined && mine.includes(remembered) ? remembered : mine[0]
}
