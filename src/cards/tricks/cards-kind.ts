import type { Game } from '../../table/game'
import type { Cards } from './cards'

/** The card table of a game, for add-ons that load apart from it and may come first. */
export const cardsKind = (game: Game): Cards | undefined =>
  'handCardsRect' in game.kind ? (game.kind as unknown as Cards) : undefined
