/*
 * Looks up puzzles, their series and linked games in fixed lists, and picks a card for a preferans
 * robot by taking the first two characters of the legal moves it is sent. Nothing is changed
 * between requests.
 */
import { type Answers, type Area, NOT_FOUND } from '../area'
import { PUZZLES, SERIES } from '../world/puzzles'

/** Finished games by their link codes, in both forms. */
const LINKED_GAMES = new Map<unknown, unknown>([
  ['?bAAAAAAAAA', 'game=chess&p=e2-e4.e7-e5'],
  ['?cBAAAAAAAA', { game: 'chess', p: 'e2-e4.e7-e5' }],
])

/**
 * `/puzzle_get/12` gives 12. An ending that is not a number gives NaN, which equals no id, so the
 * caller answers NOT_FOUND.
 */
const lastPart = (path: string): number => Number(path.slice(path.lastIndexOf('/') + 1))

/** Puzzles for the solo table, and the cards of its preferans robots. */
export class Puzzles implements Area {
  readonly answers: Answers = {
    '/puzzle_findserias': ({ fields }) => SERIES.filter(({ game }) => game === fields.game),
    '/puzzle_getseria/*': ({ path }) => SERIES.find(({ id }) => id === lastPart(path)) ?? NOT_FOUND,
    '/puzzle_get/*': ({ path, fields }) => {
      const puzzle = PUZZLES.find(({ id }) => id === lastPart(path))
      if (!puzzle) return NOT_FOUND
      // `ru-RU` becomes `ru`. A missing language falls through to English.
      const language = String(fields.lang).slice(0, 2)
      const texts = puzzle.texts[language === 'ru' || language === 'uk' ? language : 'en']
      // The names stand in the order of the puzzle's texts, and empty texts are skipped. Encoding
      // matters because the body is split by spaces: a space inside a hint would break it up.
      const told = ['description', 'hint', 'solution'].flatMap((name, index) =>
        texts[index] ? `${name}=${encodeURIComponent(texts[index])}` : [],
      )
      return { id: puzzle.id, body: [puzzle.board, ...told].join(' ') }
    },
    '/pref/move': ({ fields }) => (fields.legal ? { move: String(fields.legal).slice(0, 2) } : { error: 'no card' }),
    '/getbyuniq': ({ fields: { uniq } }) =>
      LINKED_GAMES.has(uniq) ? { ok: true, result: LINKED_GAMES.get(uniq) } : NOT_FOUND,
  }
}
