import { beats, type CardCode, cardCodes, makeplno, readHand } from '../../cards/deal/cards'
import type { PbnBoardRecord } from './boards'

/**
 * The cards of a play section in the order played, one code after another. Other programs write every trick from the
 * seat of the opening lead on, whoever led to it; where the hands tell the owners, the cards are put in turn.
 */
export function playedCards(section: string, board: PbnBoardRecord): string {
  return inTurn(section, board) ?? section.replace(/\s+/g, '')
}

function inTurn(section: string, { n, e, s, w, leader, contract }: PbnBoardRecord): string | undefined {
  const trump = /[shdcn]/i.exec(String(contract ?? ''))?.[0].toLowerCase()
  if (!trump || !leader) return undefined
  const hands = [n, e, s, w].map(hand => readHand(hand ?? '').cards)
  const owner = (card: CardCode) => hands.findIndex(hand => hand.includes(card))
  const played: CardCode[] = []
  let next = makeplno(leader)
  for (const line of section.split('\n')) {
    const turns = cardCodes(line).map(card => ({ card, turn: (owner(card) - next + 4) % 4 }))
    if (turns.some(({ card }) => owner(card) < 0) || new Set(turns.map(({ turn }) => turn)).size < turns.length) {
      return undefined
    }
    const trick = turns.sort((a, b) => a.turn - b.turn).map(({ card }) => card)
    played.push(...trick)
    if (trick.length > 0) next = owner(trick.reduce((best, card) => (beats(card, best, trump) ? card : best)))
  }
  return played.join('')
}
