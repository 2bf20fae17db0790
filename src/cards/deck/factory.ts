import { makeCard, setFixedHeight } from './card'
import { deckChoice, setDefaultDeck } from './choice'

export { setDomCardDeck, setDomTile, sizeBone } from './bones'
export { getSuitColor } from './choice'

/** Cards outside a table, and the choice of the deck: what the appearance window works with. */
export const cardFactory = {
  get deck() {
    return deckChoice().deck
  },
  get decks() {
    return deckChoice().decks
  },
  makeCard,
  setFixedHeight,
  setDefaultDeck,
}
export default cardFactory
