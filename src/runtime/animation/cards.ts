import { animate as queue } from './animate'
import { type CardElement, type CardMover, type CardPosition, moveCard } from './card-move'
import { checkCardFacade } from './watchdog'

const onCard: CardMover['onCard'] = (...placed) => checkCardFacade(queue, ...placed)

/** The page's animation queue with the entry for cards, which only their tables load. */
export const animate = Object.assign(queue, {
  /** Called after a card was placed. */
  onCard,
  /** Brings a card to its place in the way that the position asks for; "error" when that is none. */
  card(card: CardElement, position: CardPosition): 'error' | undefined {
    return moveCard(animate, card, position)
  },
})
