/*
 * Turns double-dummy figures into what can be shown: a table of makeable tricks, a mark for each
 * card, and the contract's result after each possible play. The functions keep no state and touch
 * no page; they return markup, strings or plain records, and the caller does the drawing.
 */
import { type Markup, markup } from '../../../base/markup'
import { SEATS } from '../../deal/cards'
import type { MakeableTricks, NextPlay, Solution } from '../records'

/**
 * `game` is the number of tricks that makes a game in the strain, not the level of the bid.
 */
const STRAINS = [
  { letter: 'N', sign: '{NT}', game: 9 },
  { letter: 'S', sign: '♠', game: 10 },
  { letter: 'H', sign: '♥', game: 10 },
  { letter: 'D', sign: '♦', game: 11 },
  { letter: 'C', sign: '♣', game: 11 },
]
const BOOK = 6

/** The tricks that each seat makes in each strain. A solo table turns a click on a cell into that contract. */
export function makeableTable({ waiting, tricks }: MakeableTricks): Markup {
  const cells = (seat: string) =>
    STRAINS.map(({ letter, game }) => {
      const count = tricks(letter, seat)
      if (count < BOOK) return markup`<td></td>`
      // The action names seat, strain and level: 9 tricks in spades at seat index 2 give "dd_2S3".
      // Six tricks would be level 0, so the level is held at 1 or more.
      const action = `dd_${SEATS.indexOf(seat)}${letter}${Math.max(1, count - BOOK)}`
      return markup`<td class="${gradeOf(count, game)}" data-tricks="${count}" data-action="${action}">${count}</td>`
    })
  const spinner = markup`<td colspan="5" rowspan="4"><span class="dd_wait"></span></td>`
  // While waiting, the first row alone holds the spinner, whose cell spans all four rows.
  const rows = [...'NSEW'].map(
    (seat, index) => markup`<tr><th>${seat}</th>${waiting ? index === 0 && spinner : cells(seat)}</tr>`,
  )
  const heads = STRAINS.map(({ letter, sign }) => markup`<th data-strain="${letter}">${sign}</th>`)
  return markup`<table><tr><td></td>${heads}</tr>${rows}</table>`
}

function gradeOf(count: number, game: number): string {
  // Slams are tested first, since 12 tricks would also pass as a game.
  if (count >= 12) return count === 12 ? 'slam' : 'grandslam'
  return count >= game ? 'game' : count === BOOK ? 'book' : ''
}

/** The mark of each of `count` cards: "!" on the only best card, "?" on one that loses. */
export function solutionMarks({ marks, tricks, best }: Solution, count: number): string[] {
  const indices = Array.from({ length: count }, (_, index) => index)
  if (best === undefined) return indices.map(index => marks[index] ?? '')
  const isBest = indices.map(index => tricks[index] === best)
  // With more than three cards, tricks 9, 8, 8, 8 and best 9 mark the first "!" and leave the rest
  // blank; 9, 9, 8, 8 put "?" on the last two.
  const isOnlyBest = count > 3 && isBest.filter(Boolean).length === 1
  return isBest.map(good => (isOnlyBest ? (good ? '!' : '') : good ? '' : '?'))
}

export interface PlayResult {
  cards: string
  /** The contract's result after this card: "+1", "=", "-2". */
  result: string
  isBest: boolean
}

export function playResults(value: NextPlay, declarer: number | undefined, cardsInHand: number): PlayResult[] {
  const { plays = [], next, trickstaken, level, misere } = value
  // In a misere the lowest score is the best one.
  const best = (misere ? Math.min : Math.max)(...plays.map(play => play.score))
  // Partners sit two seats apart, so equal parity means that the declarer's side plays.
  const declarerPlays =
    value.declarerplays ?? (next !== undefined && declarer !== undefined && next % 2 === declarer % 2)
  return plays.map(({ cards, score }) => {
    // Scores count for the side that plays. When defenders score 2 with 6 cards in hand, the
    // declarer gets 4; with 5 taken and a `level` of 10 the result is "-1".
    const over = trickstaken + (declarerPlays ? score : (value.inhand ?? cardsInHand) - score) - level
    return { cards, result: over > 0 ? `+${over}` : over === 0 ? '=' : String(over), isBest: score === best }
  })
}
