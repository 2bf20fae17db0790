import { env } from '../../base/env'

export type SuitColors = Readonly<Record<string, string>>

/** How the cards of a deck are drawn. */
export interface DeckInfo {
  /** Rank and suit as text, a card filled with its suit's colour, or a picture for each card. */
  kind: 'text' | 'svg' | 'image'
  /** Width divided by height. */
  ratio: number
  suits: 'french' | 'german'
  colors?: SuitColors
  bgcolor?: string
  image?(code: string): string
}

const USUAL_RATIO = 14 / 19

/** "st" gives "10", "ha" gives "a". */
export const rankName = (code: string): string => code.slice(1).replace(/^[t1]$/, '10')

const pictureDeck = (id: string): DeckInfo => ({
  kind: 'image',
  ratio: USUAL_RATIO,
  suits: 'french',
  image: code => `${id.startsWith('/') ? `${env.IMGPATH}/` : ''}svg/cards${id}/${code.charAt(0)}_${rankName(code)}.svg`,
})

export const decks = new Map<string, DeckInfo>([
  ['simplecolor', { kind: 'text', ratio: USUAL_RATIO, suits: 'french' }],
  ['simplegerman', { kind: 'text', ratio: USUAL_RATIO, suits: 'german' }],
  [
    'backcolor',
    { kind: 'svg', ratio: 0.8, suits: 'french', colors: { s: '#343434', h: '#972C2C', c: '#5F8624', d: '#0E5D8B' } },
  ],
  [
    '/atlas',
    {
      kind: 'image',
      ratio: 2 / 3,
      suits: 'french',
      bgcolor: 'white',
      image: code => `${env.IMGPATH}/svg/cards/atlas.svg#${code.charAt(0)}${rankName(code).charAt(0)}`,
    },
  ],
  ['/dira/white', pictureDeck('/dira/white')],
  ['/dira/simple', pictureDeck('/dira/simple')],
])

/** An id that the table does not know is a folder of pictures. */
export function deckInfo(id: string): DeckInfo {
  let info = decks.get(id)
  if (!info) decks.set(id, (info = pictureDeck(id)))
  return info
}

/** Width divided by height, of a card or of a standing tile. */
export function getRatio(id: string): number {
  if (!id.startsWith('domino_')) return decks.get(id)?.ratio ?? USUAL_RATIO
  return id === 'domino_color' || id === 'domino_classic' ? 0.5 : 0.6
}
