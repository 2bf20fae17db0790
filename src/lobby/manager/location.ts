import { checkUniq } from '../../base/link-code'
import { fromRoute } from '../../core/places/routes'

/** Where the client stands, and where it is at home. */
export interface Here {
  /** The home of a host of its own. */
  root?: string | undefined
  /** Where an address without a place leads. */
  start?: string | undefined
  /** The edition's home room. */
  home: string
  /** The place shown now. */
  shown: string | null
  aliases: ReadonlyMap<string, string>
}

/** Reads a location; undefined when it is the place shown now. "home" is still the word, not the room. */
export function readLocation(given: string, { root, start, shown, aliases }: Here): string | undefined {
  const [place = ''] = (given || root || start || 'home').split(':')
  const code = fromRoute(place.replace(/\/$/, ''))
  return shown !== null && (code === shown || aliases.get(code) === shown) ? undefined : code
}

/** The room or game that a location names. */
export function resolveHome(code: string, { root, home }: Here): string {
  const place = code.replace(/^\//, '')
  return place === 'home' ? root || home : place
}

/** Whether the location names a game, and not a room. */
export const isGamePlace = (place: string): boolean => /^game[_.]|^g-/.test(place) || /^g/i.test(checkUniq(place) ?? '')

/** The game item of a code: "game.31" and "game_31" are "game_31", a game's link code stands behind "game_". */
export function gameItemOf(code: string): string | undefined {
  if (/^game\.|^tv-/.test(code)) return code.replace('.', '_')
  if (code.startsWith('game_')) return code
  return checkUniq(code) && `game_${code}`
}
