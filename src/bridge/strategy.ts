import { type CardCode, cardCodes, makeplno, RANKS } from '../cards/deal/cards'
import type { PlayWatcher } from '../cards/deal/host'

/** The token "s:hkhq": a seat and some of its cards. */
export interface PlayerCards {
  plno: number | undefined
  cards: CardCode[]
}

export interface RuleModifiers {
  comment?: string
  /** The signal that the rule sets. */
  setsignal?: string
  /** The rule may choose any legal card. */
  force?: true
  /** The cards that must be on the current trick. */
  on?: PlayerCards
  followedby?: PlayerCards
  discardedon?: PlayerCards
}

export interface Rule extends RuleModifiers {
  /** The rule holds only while the signal of this name is active. */
  label: string | undefined
  action: string
  plno: number
  cards: CardCode[]
}

interface Signal {
  label: string
  card: CardCode
}

/**
 * The rules that a puzzle gives its robots beyond the best play. `if` sets a signal once a card is played, and rules
 * with that label hold from then on:
 *
 *     lead n:sask
 *     if s:hk signal x # asks for a diamond
 *     x: lead n:d2 force
 */
export class Strategy implements PlayWatcher {
  readonly rules: Rule[]
  private signals: Signal[] = []

  /** `tell` shows the comment of a rule whose card was just played. */
  constructor(
    readonly text: string,
    private readonly tell: (comment: string) => void = () => {},
  ) {
    this.rules = text.split('\n').flatMap(line => readRule(line) ?? [])
  }

  start(): void {
    this.signals = []
  }

  /** The rules in force: those of the latest signal first, those without a label last. */
  private get active(): Rule[] {
    const labels: (string | undefined)[] = [...this.signals.map(({ label }) => label).reverse(), undefined]
    return labels.flatMap(label => this.rules.filter(rule => rule.label === label))
  }

  /** The card that a robot plays: `best` are the solver's choices, `played` the cards on the trick. */
  select(turn: {
    plno: number
    best: readonly CardCode[]
    legal: readonly CardCode[]
    played: readonly CardCode[]
  }): CardCode | undefined {
    const { plno, best, legal, played } = turn
    const leads = played.length === 0
    for (const rule of this.active) {
      if (rule.plno !== plno || (rule.action === 'lead' && !leads)) continue
      if (rule.on && !rule.on.cards.some(card => played.includes(card))) continue
      const pool = rule.force ? legal : best
      const card = rule.cards.find(card => pool.includes(card))
      if (card) return card
    }
    const discards = !leads && best[0]?.charAt(0) !== played[0]?.charAt(0)
    return discards ? lowest(best) : undefined
  }

  played(card: CardCode, plno: number, ledCard: CardCode | undefined, live: boolean): void {
    for (const rule of this.active) {
      const isSet = this.signals.some(({ label }) => label === rule.setsignal)
      if (rule.plno !== plno || rule.action !== 'if' || isSet) continue
      if (!rule.cards.includes(card) || !follows(rule, ledCard)) continue
      if (rule.setsignal) this.signals.push({ label: rule.setsignal, card })
      if (live && rule.comment) this.tell(rule.comment)
    }
  }

  /** Forgets what the card signalled. */
  undo(card: CardCode): void {
    while (this.signals.at(-1)?.card === card) this.signals.pop()
  }
}

/** Whether an `if` rule applies to a card played to this lead. */
function follows({ on, followedby }: Rule, ledCard: CardCode | undefined): boolean {
  const leads = on ?? followedby
  return leads ? ledCard !== undefined && leads.cards.includes(ledCard) : ledCard === undefined
}

/** The card of the lowest rank, the earlier one of equals. */
function lowest(cards: readonly CardCode[]): CardCode | undefined {
  const height = (card: CardCode) => RANKS.length - RANKS.indexOf(card.charAt(1))
  return cards.reduce<CardCode | undefined>((low, card) => (low && height(low) <= height(card) ? low : card), undefined)
}

function readRule(line: string): Rule | undefined {
  const [, label, action = '', token = '', modifiers = ''] =
    /^(?:([^\s:#;]+):\s*)?(\w+)\s+(\S+)(.*)$/.exec(line.trim()) ?? []
  const { plno, cards } = readPlayerCards(token)
  if (plno === undefined) return undefined
  return { label: label?.toLowerCase(), action: action.toLowerCase(), plno, cards, ...parseModifiers(modifiers) }
}

function readPlayerCards(token: string): PlayerCards {
  const [, seat, cards = ''] = /^(?:([nesw]):)?(.*)$/i.exec(token) ?? []
  return { plno: seat ? makeplno(seat) : undefined, cards: cardCodes(cards) }
}

/** Reads what follows a rule's cards: "on e:sa signal x force # a comment". */
export function parseModifiers(text: string): RuleModifiers {
  const [words = '', comment = ''] = text.split(/[#;]/)
  const result: RuleModifiers = comment.trim() ? { comment: comment.trim() } : {}
  const tokens = words.toLowerCase().split(/\s+/).filter(Boolean)
  for (let word = tokens.shift(); word; word = tokens.shift()) {
    if (word === 'force') result.force = true
    else if (word === 'signal' || word === 'set') {
      const label = tokens.shift()
      if (label) result.setsignal = label
    } else if (word === 'on' || word === 'by') result.on = readPlayerCards(tokens.shift() ?? '')
    else if (word === 'followedby' || word === 'discardedon') result[word] = readPlayerCards(tokens.shift() ?? '')
  }
  return result
}
