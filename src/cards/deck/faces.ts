import { sum } from '../../base/numbers'
import { construct } from '../../runtime/kit/construct'
import { svgElement } from '../../runtime/kit/svg'
import { setDomCardDeck, setDomTile } from './bones'
import { type DeckInfo, deckInfo } from './decks'

/** What a face is drawn from and into. */
interface FaceElement extends HTMLElement {
  readonly str: string
  readonly rank: string
}

/** One way of drawing: `mount` makes the children, `update` follows the deck and the card's place in its row. */
export interface Face {
  mount(card: FaceElement, deck: string): void
  update?(card: FaceElement, deck: string): void
}

const textFace: Face = {
  mount(card) {
    construct('span.rank', card).textContent = card.rank
    construct('.pip.corner', card)
    construct('.pip.bottom', card)
  },
}

const imageFace: Face = {
  mount: textFace.mount,
  update(card, deck) {
    const { image, bgcolor = '' } = deckInfo(deck)
    card.style.backgroundImage = `url(${JSON.stringify(image?.(card.str.toLowerCase()))})`
    card.style.backgroundColor = bgcolor
  },
}

const boxWidth = ({ ratio }: DeckInfo) => Math.round(ratio * 100)

const colorFace: Face = {
  mount(card, deck) {
    const info = deckInfo(deck)
    const width = boxWidth(info)
    card.style.setProperty('--deckcolor', info.colors?.[card.dataset.suit ?? ''] ?? '#888')
    const drawing = svgElement('svg', { viewBox: `0 0 ${width} 100`, preserveAspectRatio: 'none' }, card)
    svgElement('text', { y: 50, 'font-size': 0.7 * width }, drawing).textContent = card.rank
  },
  update(card, deck) {
    card.querySelector('text')?.setAttribute('x', String(labelCenter(card.dataset.rowpos, boxWidth(deckInfo(deck)))))
  },
}

/**
 * Where a card writes its rank so that the ranks of an overlapping row stand evenly over the whole row. `rowpos` is
 * "<index>/<cards>/<step in card widths>/<relative widths of the labels>": "1/3/0.5/1,1.8,1".
 */
export function labelCenter(rowpos: string | undefined, width: number): number {
  const [place, cards, step, weights] = rowpos?.split('/') ?? []
  const [index, count] = [Number(place), Number(cards)]
  if (!(count > 1)) return width / 2
  const given = weights?.split(',').map(Number) ?? []
  const labels = Array.from({ length: count }, (_, at) => 0.42 * width * ((given.length === count && given[at]) || 1))
  const stride = width * Number(step)
  const gap = Math.max(0, (width + stride * (count - 1) - sum(labels)) / (count + 1))
  return gap * (index + 1) + sum(labels.slice(0, index)) + (labels[index] ?? 0) / 2 - index * stride
}

const boneFace: Face = {
  mount(tile) {
    construct('span.gridcentered', tile)
    construct('span.gridcentered', tile)
  },
  update(tile, deck) {
    setDomCardDeck(tile, deck)
    for (const [index, half] of tile.querySelectorAll<HTMLElement>(':scope > span').entries()) {
      setDomTile(half, tile.str.charAt(index), deck, '\u00a0')
    }
  },
}

const FACES = { text: textFace, image: imageFace, svg: colorFace }

export const faceOf = (deck: string): Face => (deck.startsWith('domino_') ? boneFace : FACES[deckInfo(deck).kind])
