/*
 * Turns stored form values into the short text or markup that a line shows. The datatype picks the
 * form, and values of other datatypes appear as written.
 */
import { asWritten, type Markup, markup } from '../base/markup'
import { HOUR_MS } from '../base/time'
import { wordsOf } from '../gate/read'
import { fillMagicIMG } from '../runtime/pictures/images'

/** The games of the checklist, in its order. */
export const GAMES: readonly (readonly [id: string, emoji: string, phrase?: string])[] = [
  ['bridge', '⚓'],
  ['pref', '🐎', 'prefgame'],
  ['bg', '🎲', 'gammongame'],
  ['poker', '🤠'],
  ['chipoker', '🐉', 'chipoker'],
  ['chess', '♟️'],
  ['draughts', '⚪'],
  ['belot', '🌗'],
  ['deberc', '🌗'],
  ['king', '👑', 'king_game'],
  ['durak', '🃏'],
  ['g1000', '🛢️', 'game1000'],
  ['domino', '🀄'],
  ['updown', '↕️'],
]

/**
 * Closer to now than this, in the past or the future, a moment is shown by its time alone, without
 * the date.
 */
const NEAR_MS = 23 * HOUR_MS

/** Local time as a date input writes it: "2026-03-01T19:30". */
export function localMinute(seconds: number): string {
  const time = new Date(seconds * 1000)
  // An invalid date has to leave here, because toISOString would throw on it.
  if (Number.isNaN(time.getTime())) return ''
  // toISOString writes UTC, so the offset is taken off first: at UTC+3 it is -180, and 16:30 UTC
  // comes out as "19:30".
  return new Date(time.getTime() - time.getTimezoneOffset() * 60_000).toISOString().slice(0, 16)
}

/** How a value of a datatype is shown in its line. */
export function datatypeSetContent(datatype: string, value: string, name?: string, now = Date.now()): string | Markup {
  switch (datatype) {
    case 'picture':
      return fillMagicIMG(value, { size: 96, type: 'logo', editable: 'always', dataset: { name } })
    case 'players': {
      const { length } = wordsOf(value)
      // Three words give three figures and five give "5👤"; none gives an empty string, which falls
      // through to the last text.
      return length > 4 ? `${length}👤` : '👤'.repeat(length) || '= SET ='
    }
    case 'distribution':
      return value ? markup`<b>***</b>` : '{Random}'
    case 'gameset':
      return wordsOf(value.toLowerCase())
        .map(game => GAMES.find(([id]) => id === game)?.[1] ?? '')
        .join('')
    case 'unixtime': {
      const text = Number(value) ? localMinute(Number(value)) : ''
      const isNear = Math.abs(Number(value) * 1000 - now) < NEAR_MS
      return isNear ? markup`<b class="soon">${text.slice(11)}</b>` : text
    }
    default:
      return value && asWritten(value)
  }
}

export function multipleText(chosen: readonly string[], total: number): string {
  if (chosen.length === 0) return '{No}'
  if (chosen.length <= 3) return chosen.join('; ')
  // Reached only with four or more chosen: 5 of 14 gives "5/14", while 3 of 3 has already been
  // listed by name.
  return chosen.length === total ? '{All}' : `${chosen.length}/${total}`
}
