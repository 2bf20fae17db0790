import { log } from '../../base/log'
import { animate } from '../../runtime/animation/animate'
import type { Placement } from '../../runtime/animation/placement'
import { track } from '../../runtime/settings'
import type { Draginfo } from '../../table/drag/draginfo'
import type { Cardholder } from '../holder/cardholder'
import { sizeBone } from './bones'
import { deckChoice } from './choice'
import { type CardType, readCode } from './code'
import { getRatio } from './decks'
import { type Face, faceOf } from './faces'
import type { Pack } from './pack'

/** One playing card or domino tile on the page; it draws itself for the deck in its data attribute. */
export class OzuCard extends HTMLElement {
  static readonly observedAttributes = ['data-card_deck', 'data-domino_deck', 'data-rowpos']

  str = ''
  type: CardType = 'card'
  suit = -1
  range = 0
  /** As it is shown: "A", "10". */
  rank = ''
  deck = ''
  cardRatio = 0
  /** A preview keeps this height whatever the table does. */
  fixedHeight: number | undefined
  owner: Cardholder | null = null
  pack: Pack | undefined

  // What the animation queue and the drag input note on a card.
  readonly transformMoved = true
  moving: boolean | number | undefined
  lastTransform: Placement | 'wait' | null | undefined
  onScreen: string | undefined
  declare mydraggable?: Draginfo | undefined

  private face: Face | undefined

  /** The queue always writes the visibility on the card itself, so that no style has to be worked out. */
  get isVisible(): boolean {
    return this.style.visibility !== 'hidden'
  }

  get visible(): boolean {
    return this.isVisible
  }

  /** Whether half of the card or more lies under its neighbour. */
  get tightOverlap(): boolean {
    return Number(this.dataset.overlap) >= 50
  }

  attributeChangedCallback(name: string, _old: string | null, value: string | null): void {
    if (name === 'data-rowpos') this.face?.update?.(this, this.deck)
    // A copy of a card, as in the picture of a bug report, keeps the children that it came with.
    else if (value && this.str) this.setDeck(value)
  }

  setDeck(deck: string): void {
    if (deck === this.deck) return
    this.deck = deck
    const face = faceOf(deck)
    if (face !== this.face) {
      this.face = face
      this.replaceChildren()
      this.style.backgroundImage = this.style.backgroundColor = ''
      face.mount(this, deck)
    }
    face.update?.(this, deck)
    if (getRatio(deck) === this.cardRatio) return
    this.cardRatio = getRatio(deck)
    this.updateSize()
  }

  /** Takes the table's card height, or its fixed one. A lying tile is sized by its holder. */
  updateSize(): void {
    const height = this.fixedHeight ?? this.pack?.unifiedHeight
    if (!height || this.dataset.lying) return
    const width = this.cardRatio * height
    if (this.type === 'domino') sizeBone(this, width, height)
    else Object.assign(this.style, { width: `${width}px`, height: `${height}px` })
  }

  /** Hides the card at once. */
  hide(): void {
    delete this.dataset.covered
    animate.off(this)
    log(`card ${this.str} hide: hist ${this.dataset.ownhistory ?? ''}`)
    // Where a card was that nobody sees may be a secret by now.
    delete this.dataset.lastowner
    delete this.dataset.ownhistory
  }

  /** Notes a change of hands for the log; only the last ones are kept, for a table plays for hours. */
  noteOwner(id: string): void {
    this.dataset.ownhistory = `${this.dataset.ownhistory ?? ''} ${id}`.slice(-HISTORY_LENGTH)
  }
}
export type Card = OzuCard

const HISTORY_LENGTH = 80

export interface CardOptions {
  type: CardType
  /** With a deck of its own the card does not follow the device's setting. */
  deck?: string | undefined
  visible?: boolean | undefined
}

export function makeCard(code: string, { type, deck, visible }: CardOptions): Card | undefined {
  const value = readCode(code, type)
  if (!value) {
    log(`BAD CARD ${code}`)
    return undefined
  }
  if (!customElements.get('ozu-card')) customElements.define('ozu-card', OzuCard)
  const current = deckChoice().deck[type]
  const card = Object.assign(new OzuCard(), value, { str: code, type })
  card.className = 'solid_card nostroke'
  card.translate = false
  card.setAttribute('range', value.rank)
  card.dataset.str = code
  if (type === 'card') card.dataset.suit = code.charAt(0).toLowerCase()
  else {
    card.classList.add('column')
    card.classList.toggle('domdouble', code.charAt(0) === code.charAt(1))
  }
  if (!visible) Object.assign(card.style, { visibility: 'hidden', opacity: '0' })
  track(card, `${type}_deck`, deck)
  card.setAttribute(`data-${type}_deck`, deck ?? current)
  return card
}

export function setFixedHeight(card: Card, height: number): void {
  card.fixedHeight = height
  card.updateSize()
}

/** Whether the card flies, or waits for its turn to fly. */
export const isMoving = (card: Card): boolean => animate.pending(card) || card.getAnimations().length > 0

const freed = new Set<Card>()
const IDLE_MS = 200
let isCheckAsked = false

/** Hides the card when the page is idle, unless a holder has taken it by then. */
export function needCheck(card: Card): void {
  freed.add(card)
  if (isCheckAsked) return
  isCheckAsked = true
  if (typeof requestIdleCallback === 'function') requestIdleCallback(checkCards, { timeout: IDLE_MS })
  else setTimeout(checkCards)
}

function checkCards(): void {
  isCheckAsked = false
  const cards = [...freed].filter(card => !card.owner)
  const busy = cards.filter(card => card.isConnected && (card.classList.contains('dragged') || isMoving(card)))
  freed.clear()
  for (const card of cards) if (!busy.includes(card)) card.hide()
  // A card that was still on its way would stay on the felt if nothing else were freed after it.
  for (const card of busy) setTimeout(() => needCheck(card), IDLE_MS)
}
