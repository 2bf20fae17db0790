import { Bus } from '../../base/bus'
import { env } from '../../base/env'
import { coreParams } from '../../base/params'
import { getAttr, setAttr } from '../../runtime/settings'
import type { CardType } from './code'
import { decks as deckTable } from './decks'
import { FOUR_COLORS, pipRule } from './suits'

declare module '../../base/bus' {
  interface BusEvents {
    /** The user chose another deck of this type. */
    newdeck: CardType
  }
}

/** The decks on offer, and the ones that this device plays with. */
interface DeckChoice {
  deck: Record<CardType, string>
  decks: Record<CardType, readonly string[]>
}

const DEFAULTS = { card: 'simplecolor', domino: 'domino_classic' }
const BUILT_IN = {
  card: ['simplecolor', 'simplegerman', 'backcolor', '/atlas', '/dira/white', '/dira/simple'],
  domino: ['domino_simple', 'domino_color', 'domino_classic'],
}

let choice: DeckChoice | undefined

/** The first call reads the settings and puts right what they hold. */
export function deckChoice(): DeckChoice {
  if (choice) return choice
  const decks = { card: offered('card'), domino: offered('domino') }
  choice = { decks, deck: { card: chosen('card', decks.card), domino: chosen('domino', decks.domino) } }
  document.head.append(Object.assign(document.createElement('style'), { textContent: pipRule() }))
  setDeckStyles()
  return choice
}

const ofEdition = (record: unknown, type: CardType): unknown => (record as Record<string, unknown> | undefined)?.[type]

function offered(type: CardType): readonly string[] {
  const own = ofEdition(coreParams().decks, type)
  return Array.isArray(own) ? own.map(String) : BUILT_IN[type].filter(id => !env.OZVENA || id !== '/atlas')
}

function chosen(type: CardType, listed: readonly string[]): string {
  const stored = getAttr(`${type}_deck`)
  const preferred = ofEdition(coreParams().defaultdeck, type)
  const id =
    listed.find(each => each === stored || each === `/${stored}`) ??
    (typeof preferred === 'string' ? preferred : DEFAULTS[type])
  setAttr(`${type}_deck`, id)
  return id
}

/** Redraws every card of the page with another deck. The caller stores the setting. */
export function setDefaultDeck(type: CardType, id: string): void {
  const { deck } = deckChoice()
  if (deck[type] === id) return
  deck[type] = id
  setDeckStyles()
  for (const card of document.querySelectorAll(`.solid_card[data-track~="${type}_deck"]`)) {
    card.setAttribute(`data-${type}_deck`, id)
  }
  Bus.fire('newdeck', type)
}

export const getSuitColor = (suit: string): string | undefined =>
  (deckTable.get(deckChoice().deck.card)?.colors ?? FOUR_COLORS)[suit]

/** Gives the page `--suitcolor-s` and its sisters, so that bids and contracts match the cards. */
export function setDeckStyles(): void {
  for (const suit of 'shdc') document.body.style.setProperty(`--suitcolor-${suit}`, getSuitColor(suit) ?? '')
}
