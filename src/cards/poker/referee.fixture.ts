/*
 * Plays simplified hold'em for three seats and tells its state as raw table records. A decision
 * goes through act, which checks and books it; goOn then passes the turn, or endStreet gathers the
 * bets and deals the next cards or a new deal. The records and the question are computed from the
 * fields at each reading, while events only grows in this class. Cards and rivals' decisions
 * depend on the given random source alone, so a repeatable source gives a repeatable game.
 */
import type { Random } from '../../base/clock'

const SEATS = [0, 1, 2]
const BLIND = 20
const SUITS = 'shdc'
const RANKS = 'akqjt98765432'

/** Hold'em for three, with plain rules: it knows the truth and tells it as the service does. The user sits at seat 0. */
export class Referee {
  stacks = [1000, 1000, 1000]
  bets = [0, 0, 0]
  board: string[] = []
  hand = ''
  turn = 0
  private deal = 0
  private pot = 0
  private folded = new Set<number>()
  private acted = new Set<number>()
  private pack: string[] = []
  /** Events since the last look, for whoever is there. */
  events: [name: string, value: unknown][] = []

  constructor(private readonly random: Random) {
    // The first deal takes the same way as later ones, so events holds a 'newdeal' from the
    // beginning.
    this.newDeal()
  }

  price(seat: number): number {
    // A short stack calls with what it has: with 60 as the highest bet, 20 of its own and 30 left,
    // a seat pays 30 and not 40.
    return Math.min(this.stacks[seat]!, Math.max(...this.bets) - this.bets[seat]!)
  }

  /** What a decision of the user answers, in words of its own. */
  get question(): string {
    return `deal ${this.deal}, ${this.board.length} cards, ${this.price(0)} to call, ${this.stacks[0]} left`
  }

  /** False for what is not possible now. */
  act(seat: number, decision: string): boolean {
    const [word, given] = decision.split(' ')
    const price = this.price(seat)
    const amount = word === 'bet' ? Number(given) : price
    // The price is also the least amount for a bet. The negated comparison refuses NaN too, which
    // "bet" without a number gives. A fold passes, as its amount is the price itself.
    if (seat !== this.turn || !(amount >= price) || amount > this.stacks[seat]!) return false
    if (word === 'fold') this.folded.add(seat)
    else {
      // A raise asks everybody again. The raiser is entered only after this, or the turn would
      // come back to them without another raise.
      if (amount > price) this.acted.clear()
      this.stacks[seat]! -= amount
      this.bets[seat]! += amount
    }
    this.acted.add(seat)
    this.goOn()
    return true
  }

  /** The clock or a rival decides; chips go to whoever has folded. */
  somebodyActs(): void {
    // The user's seat 0 is left out, so a gift of chips never changes the stack that question
    // tells.
    const [lot, broke] = [this.random(), SEATS.find(seat => seat && this.folded.has(seat))]
    if (broke && lot < 0.2) this.stacks[broke]! += 500
    else if (this.turn === 0) this.act(0, this.price(0) ? 'fold' : 'call')
    else if (lot < 0.3) this.act(this.turn, `bet ${Math.min(this.stacks[this.turn]!, this.price(this.turn) + BLIND)}`)
    else this.act(this.turn, lot > 0.9 ? 'fold' : 'call')
  }

  get leastRaise(): number {
    // With 40 to call and 500 left, the least raise puts in 60; with 50 left it is all of the 50.
    return Math.min(this.stacks[0]!, this.price(0) + BLIND)
  }

  private get offer(): unknown {
    const [least, most] = [this.leastRaise, this.stacks[0]!]
    const slider = { min: least, max: most, value: least, precision: 1 }
    return { fold: 1, callcheck: this.price(0) || 'Check', raise: least, slider, buttons: [[most, 'All-In']] }
  }

  get records(): Map<string, unknown> {
    const isMine = this.turn === 0
    return new Map<string, unknown>([
      ['game', { id: 'POKER', type: 'poker', group: 'poker', chainid: 'poker-nlh', sides: 3, pokermoney: 'cash' }],
      ['players', '7:Me,18:Ann,19:Bob'],
      ['state', 'play'],
      ['blinds', { big: BLIND }],
      ['dealerbutton', this.deal % 3],
      ['indeal', 7],
      ['cash', this.stacks.join()],
      ['bets', this.bets.map(bet => (bet ? `bet ${bet}` : '')).join()],
      ['pot', { bank: this.pot }],
      ['flops', [this.board.join('')]],
      ['waiting', String(this.turn)],
      ...SEATS.map((seat): [string, unknown] => [`${seat}_cardhand`, '?2']),
      ['#0.0_cardhand', this.hand],
      ['#0.move', isMine ? this.offer : ''],
      ['#0.prebuttons', isMine || this.folded.has(0) ? '' : 'fc'],
    ])
  }

  private goOn(): void {
    const inPlay = SEATS.filter(seat => !this.folded.has(seat))
    // From seat 1 the order is 2, 0, 1. The seat that has just acted comes last and is in acted,
    // so it is not chosen again.
    const next = [1, 2, 3].map(step => (this.turn + step) % 3)
    const waiting = next.find(seat => inPlay.includes(seat) && !this.acted.has(seat) && this.stacks[seat]! > 0)
    if (waiting !== undefined && inPlay.length > 1) this.turn = waiting
    else this.endStreet(inPlay)
  }

  private endStreet(inPlay: readonly number[]): void {
    this.pot += this.bets.reduce((sum, bet) => sum + bet, 0)
    this.bets = [0, 0, 0]
    this.acted.clear()
    const able = inPlay.filter(seat => this.stacks[seat]! > 0)
    // Fewer than two seats with chips leave nobody to bet against, so the remaining streets are
    // skipped.
    if (able.length < 2 || this.board.length === 5) {
      this.newDeal()
      return
    }
    // An empty board gets three cards, then each street one, up to five.
    const cards = this.pack.splice(0, this.board.length ? 1 : 3)
    this.board.push(...cards)
    this.events.push(['addflops', [cards.join('')]])
    this.turn = able[0]!
  }

  private newDeal(): void {
    this.deal++
    this.events.push(['event', 'newdeal'])
    this.pack = [...SUITS].flatMap(suit => [...RANKS].map(rank => suit + rank))
    this.pack.sort(() => this.random() - 0.5)
    this.hand = this.pack.splice(0, 2).join('')
    Object.assign(this, { board: [], bets: [0, 0, 0], pot: 0, folded: new Set(), acted: new Set() })
    // A stack of 150 goes back to 1000, one of 200 stays: every seat begins a deal with chips.
    this.stacks = this.stacks.map(stack => (stack < 200 ? 1000 : stack))
    this.turn = this.deal % 3
  }
}
