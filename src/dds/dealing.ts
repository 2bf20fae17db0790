import type { Random } from '../base/clock'
import { clamp } from '../base/numbers'
import {
  boardVulnerability,
  type CardCode,
  PACK,
  RANKS,
  SEATS,
  SUITS,
  sortSuit,
  VULNERABLE_NAMES,
} from '../cards/deal/cards'
import { checkHand, type Distribution, getPBN, pbn2cards, SIDES } from './conditions'

export type Deal = readonly (readonly CardCode[])[]

/** How often a hand is dealt with which honours, for conditions that chance would hardly ever meet. */
export interface Optimized {
  /** The seat that is dealt first. */
  readonly plno: number
  /** Bit i of a mask stands for honour i: ace to jack of spades, hearts, diamonds and clubs, less the excluded cards. */
  readonly masks: readonly number[]
  /** The masks' weights, each added to those before it. */
  readonly cum: readonly number[]
  /** Cards held elsewhere. */
  readonly exclude?: readonly CardCode[]
}

/** Deals at random and keeps what meets the conditions. */
export class Dealer {
  /** Hands that failed their test. */
  filtered = 0
  /** Whether the known hands can be parts of one deal. */
  readonly isPossible: boolean
  private readonly known: CardCode[][]
  private readonly pack: CardCode[]
  private readonly pick: (() => PickedHand) | undefined

  constructor(
    private readonly rules: Distribution,
    private readonly random: Random,
    private readonly keySuit = '',
    private readonly optimized?: Optimized,
  ) {
    this.known = SIDES.map(side => pbn2cards(rules[side]))
    const known = this.known.flat()
    this.pack = PACK.filter(card => !known.includes(card))
    // A card known to two hands, or a fourteenth one, would make a deal that is none.
    this.isPossible = this.pack.length + known.length === 52 && this.known.every(hand => hand.length <= 13)
    this.pick = optimized && prepareOptimize(optimized, random)
  }

  /** One attempt. The first hand that fails its test ends it. */
  deal(): Deal | undefined {
    if (!this.isPossible) return undefined
    const picked = this.pick?.()
    const pack = new Pack(picked?.rest ?? this.pack, this.random)
    const hands: CardCode[][] = []
    for (let seat = 0; seat < 4; seat++) {
      const isPicked = picked && seat === this.optimized?.plno
      const hand = isPicked ? picked.hand : [...this.known[seat]!]
      const isFixed = !isPicked && hand.length === 13
      while (hand.length < 13) hand.push(pack.draw())
      if (!isFixed && !checkHand(seat, hand, this.rules, this.keySuit)) {
        this.filtered++
        return undefined
      }
      hands.push(hand)
    }
    return hands
  }
}

/** Shuffles only as far as cards are drawn: most attempts end early. */
class Pack {
  private left: number

  constructor(
    private readonly cards: CardCode[],
    private readonly random: Random,
  ) {
    this.left = cards.length
  }

  draw(): CardCode {
    const place = Math.floor(this.random() * this.left--)
    const card = this.cards[place]!
    this.cards[place] = this.cards[this.left]!
    this.cards[this.left] = card
    return card
  }
}

export function shuffle<T>(list: T[], random: Random): T[] {
  for (let last = list.length - 1; last > 0; last--) {
    const place = Math.floor(random() * (last + 1))
    const item = list[place]!
    list[place] = list[last]!
    list[last] = item
  }
  return list
}

interface PickedHand {
  readonly hand: CardCode[]
  readonly rest: CardCode[]
}

/** The result deals a hand whose honours are drawn by weight. */
export function prepareOptimize({ masks, cum, exclude = [] }: Optimized, random: Random): () => PickedHand {
  const isFree = (card: CardCode) => !exclude.includes(card)
  const list = (ranks: string) => [...SUITS].flatMap(suit => [...ranks].map(rank => suit + rank)).filter(isFree)
  const honours = list(RANKS.slice(0, 4))
  const spots = list(RANKS.slice(4))
  return () => {
    const drawn = random() * (cum.at(-1) ?? 0)
    const mask = masks[cum.findIndex(weight => weight > drawn)] ?? 0
    const hand = honours.filter((_, index) => mask & (1 << index))
    const low = shuffle([...spots], random)
    while (hand.length < 13 && low.length > 0) hand.push(low.pop()!)
    return { hand, rest: [...honours.filter((_, index) => !(mask & (1 << index))), ...low] }
  }
}

export interface GenerateRequest {
  readonly distribution?: Distribution
  readonly count?: unknown
  readonly maxtries?: unknown
}

export interface GeneratedBoard {
  readonly n: string
  readonly e: string
  readonly s: string
  readonly w: string
  readonly dealer: string
  readonly vulnerable: string
}

export interface Generated {
  readonly boards: readonly GeneratedBoard[]
  readonly tries: number
  /** Fewer boards were found than asked for. */
  readonly exhausted: boolean
}

export function generateBoards({ distribution = {}, count, maxtries }: GenerateRequest, random: Random): Generated {
  const wanted = clamp(Number(count) || 8, 1, 64)
  const limit = Number(maxtries) || 400_000
  const dealer = new Dealer(distribution, random)
  const boards: GeneratedBoard[] = []
  let tries = 0
  while (boards.length < wanted && tries < limit) {
    tries++
    const deal = dealer.deal()
    if (deal) boards.push(writeBoard(deal, boards.length + 1, distribution))
  }
  return { boards, tries, exhausted: boards.length < wanted }
}

function writeBoard(deal: Deal, number: number, { dealer, vul }: Distribution): GeneratedBoard {
  const [n = '', e = '', s = '', w = ''] = deal.map(hand =>
    getPBN(hand).split('.').map(sortSuit).join('.').toUpperCase(),
  )
  const fixed = { ns: 1, ew: 2, all: 3 }[vul ?? '']
  return {
    n,
    e,
    s,
    w,
    dealer: dealer?.toUpperCase() || SEATS.charAt((number - 1) % 4),
    vulnerable: VULNERABLE_NAMES[fixed ?? boardVulnerability(number)]!,
  }
}
