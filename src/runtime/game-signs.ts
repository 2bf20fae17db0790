import { type Markup, markup } from '../base/markup'

/** One family for all games: a white line drawing of 24 by 24 on a square of the game's own colour. */
export const GAME_SIGNS = {
  bridge: { color: '#117452', path: 'M3 17c0-13 18-13 18 0zM8 9v8M16 9v8M12 8v9' },
  pref: { color: '#645799', path: 'M12 3c-3 4-8 6-8 10s6 5 8 1c2 4 8 3 8-1s-5-6-8-10M12 14v7M9 21h6' },
  belote: { color: '#7f5d08', path: 'm12 3 7 9-7 9-7-9z' },
  durak: { color: '#944951', path: 'M12 20C-4 10 7 0 12 8c5-8 16 2 0 12' },
  cards: { color: '#4d6572', path: 'M10 4h10v14H10zM7 7l-4 1 3 13 8-1' },
  chess: { color: '#38649b', path: 'M7 20c0-4 4-5 4-9l-4 2-2-2 4-6 1-2 2 2c6 1 7 8 6 15z' },
  checkers: { color: '#556d27', path: 'M4 10a8 4 0 1 0 16 0 8 4 0 1 0-16 0v4a8 4 0 0 0 16 0v-4M9 10h6' },
  board: {
    color: '#5f5f6e',
    path: 'M4 4h16v16H4zM4 12h16M12 4v16M7 8a1 1 0 1 0 2 0 1 1 0 1 0-2 0M15 16a1 1 0 1 0 2 0 1 1 0 1 0-2 0',
  },
  bg: { color: '#924f30', path: 'M8 4h8q4 0 4 4v8q0 4-4 4H8q-4 0-4-4V8q0-4 4-4M8.5 8.5h.3M12 12h.3M15.5 15.5h.3' },
  domino: { color: '#007088', path: 'M7 3h10v18H7zM7 12h10M12 7.5h.1M10 18h.1M14 15h.1' },
  poker: {
    color: '#8a4b72',
    path: 'M3 12a9 9 0 1 0 18 0 9 9 0 1 0-18 0h4a5 5 0 1 0 10 0 5 5 0 1 0-10 0M17 12h4M12 3v4M12 17v4',
  },
  cup: { color: '#875815', path: 'M7 4h10v5a5 5 0 0 1-10 0zM12 14v6M8 20h8M7 6H4q0 5 3 5M17 6h3q0 5-3 5' },
} as const

export type GameSign = keyof typeof GAME_SIGNS

/** A whole picture, for the page or for a file. It fills the width that it is given. */
export function gameSign(name: GameSign): Markup {
  const { color, path } = GAME_SIGNS[name]
  return markup`<svg xmlns="http://www.w3.org/2000/svg" class="gamesign" viewBox="-7 -7 38 38" aria-hidden="true"><rect x="-7" y="-7" width="38" height="38" rx="9.5" fill="${color}"/><path d="${path}" fill="none" stroke="#fff" stroke-width="1.7" stroke-linecap="round" stroke-linejoin="round"/></svg>`
}
