import { getmetric, type MetricTree } from './stat'

export type Line = 'ns' | 'ew'

/** What the table says of a contract, or of a lead against it. */
export interface Figures {
  /** A contract's code, a card ("sk") or a suit ("s"). */
  readonly key: string
  /** Per cent: for a contract how often North-South have the better of it, for a lead how often it defeats. */
  readonly chance: number
  readonly tricks: number
  readonly score: number
}

export interface ContractFigures extends Figures {
  readonly leads: readonly Figures[]
}

const RANKS_UP = '23456789tjqka'
const SCORES = ['score', 'score_x', 'score_xx']

export const lineOf = (code: string): Line => ('NS'.includes(code.charAt(2)) ? 'ns' : 'ew')

const figure = (tree: MetricTree, path: string) => getmetric(tree, path) as number | undefined

const branches = (tree: MetricTree, name: string) => Object.entries(tree[name] ?? {}) as [string, MetricTree][]

/** Turns a simulation's averages into rows, under the doublings and the vulnerability that the user has chosen. */
export class ResultFigures {
  /** The lines that declare. */
  readonly lines: ReadonlySet<Line>
  /** "", "ns", "ew", or both parted by a blank. */
  vulnerability: string
  /** Doubling letters by contract code. */
  readonly doublings = new Map<string, number>()
  /** Contract and suit, "4sEh", once two leads of that suit have differed: its rows stay apart from then on. */
  private readonly differing = new Set<string>()

  constructor({ contract = '', vul = '' }: { readonly contract?: string; readonly vul?: string }) {
    const items = contract.split(',').filter(Boolean)
    this.lines = new Set(items.map(lineOf))
    this.vulnerability = vul === 'all' ? 'ns ew' : vul
    for (const item of items) this.doublings.set(item.slice(0, 3), item.slice(3).length)
  }

  /** The best for North-South first. */
  contracts(averages: MetricTree): ContractFigures[] {
    const plain = (tree: MetricTree) => figure(tree, 'green.score') ?? 0
    return branches(averages, 'contract')
      .sort(([, a], [, b]) => plain(b) - plain(a))
      .map(([code, tree]) => ({ ...this.read(code, code, tree), leads: this.leads(code, tree) }))
  }

  private read(code: string, key: string, tree: MetricTree): Figures {
    const colour = this.vulnerability.includes(lineOf(code)) ? 'red' : 'green'
    const score = figure(tree, `${colour}.${SCORES[this.doublings.get(code) ?? 0]}`) ?? figure(tree, `${colour}.score`)
    return { key, chance: (figure(tree, 'nsedge') ?? 0) * 100, tricks: figure(tree, 'tricks') ?? 0, score: score ?? 0 }
  }

  /** A suit whose cards have never differed is one row, and so is a run of touching cards. */
  private leads(code: string, tree: MetricTree): Figures[] {
    const cards = branches(tree, 'cards')
      .map(([card, own]) => this.read(code, card.toLowerCase(), own))
      .sort((a, b) => b.chance - a.chance || b.tricks - a.tricks)
    const rounded = ({ chance, tricks }: Figures) => `${Math.round(chance)} ${tricks.toFixed(2)}`
    const rows: Figures[] = []
    let former = ''
    for (const card of cards) {
      const suit = card.key.charAt(0)
      const sisters = cards.filter(({ key }) => key.startsWith(suit))
      if (sisters.some(each => rounded(each) !== rounded(card))) this.differing.add(code + suit)
      const isWhole = !this.differing.has(code + suit)
      if (isWhole && card !== sisters[0]) continue
      if (!touches(former, card.key)) rows.push(isWhole ? { ...card, key: suit } : card)
      former = card.key
    }
    return rows
  }
}

const touches = (one: string, other: string): boolean =>
  one[0] === other[0] && Math.abs(RANKS_UP.indexOf(one.charAt(1)) - RANKS_UP.indexOf(other.charAt(1))) === 1
