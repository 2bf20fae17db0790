import { htmlsuits } from '../../base/text'
import { localizePlain } from '../../lang/phrases'
import { makeplno } from './cards'
import type { ContractHost } from './host'

/** "4sx", "s4*", "s" (all tricks, also written "alls") and "misere", the contract to take none. */
const BIDS = [
  /^(?<level>10|\d|all)(?<strain>nt?|[shdc])(?!\d)(?<doubling>[x*]*)/,
  /^(?<strain>nt?|[shdcm])(?<level>10|\d)(?<doubling>[x*]*)/,
  /^(?<strain>nt?|[shdc])(?<doubling>[x*]*)$/,
  /^(?<strain>m)(?:is|$)/,
]

/** A strain as shown to the user: a suit's symbol, or the short word for no trump. */
export const suittocode = (strain: string): string => localizePlain(htmlsuits[strain] ?? strain)

/** The contract of a deal: who plays it, in which strain, and for how many tricks. */
export class Contract {
  /** -1 when there is no contract. */
  declarer = -1
  /** Strain, level and doubling: s4x; "pass" when a text named no contract. */
  contract = ''
  trump = ''
  /** The tricks that the declarer must take; 0 without a contract and for one to take none. */
  level = 0
  /** The level as shown: the one bid, or "all". */
  levelname = ''
  /** X or XX. */
  extra = ''
  /** The declarer's seat and the contract: 2s4x. */
  str = ''

  constructor(
    readonly solo: ContractHost,
    text = '',
  ) {
    this.parse(text)
  }

  get isvalid(): boolean {
    return this.declarer >= 0
  }

  clear(): void {
    this.declarer = -1
    this.contract = this.trump = this.levelname = this.extra = this.str = ''
    this.level = 0
  }

  /** Reads "n4s", "2s4x" or "ns", or a contract such as "4S" whose declarer comes apart as a seat's letter or digit. */
  parse(text = '', declarer: string | number = ''): void {
    this.clear()
    const contract = text.trim().toLowerCase()
    if (!contract) return
    const seat = String(declarer)
    // "?": nobody knows who played it.
    const letter = /[nesw0-3]/i.exec(seat)?.[0]
    if (seat) this.read(letter ? makeplno(letter) : -1, contract)
    else if (this.solo.isbridge || /^\d/.test(contract)) this.import(contract)
    else this.read(-1, contract)
  }

  /** Reads a contract that begins with its declarer. */
  import(text: string): void {
    this.clear()
    const [, letter, digit, bid = ''] = /^(?:([nesw])|([0-3]))(.+)$/.exec(text.toLowerCase()) ?? []
    // "2s" is no contract on all tricks by South: it is two spades whose declarer nobody knows.
    if (letter || /\d|^m|^all/.test(bid)) this.read(makeplno(letter ?? digit), bid)
    else this.contract = 'pass'
  }

  private read(declarer: number, text: string): void {
    const bid = BIDS.map(form => form.exec(text)?.groups).find(groups => groups !== undefined)
    if (!bid?.strain) {
      this.contract = 'pass'
      return
    }
    const { level = 'all', doubling = '' } = bid
    this.declarer = declarer
    this.trump = bid.strain.charAt(0)
    this.extra = doubling.toUpperCase().replaceAll('*', 'X')
    this.contract = this.trump === 'm' ? text : this.trump + (level === 'all' ? '' : level) + doubling
    if (this.trump !== 'm') this.readLevel(level)
    this.str = this.isvalid ? `${declarer}${this.contract}` : this.trump + this.levelname
  }

  private readLevel(level: string): void {
    // Preferans writes its ten as 0.
    this.levelname = level === '0' ? '10' : level
    this.level = level === 'all' ? this.solo.startCards : Number(this.levelname) + (this.solo.isbridge ? 6 : 0)
  }

  /** "4♠", for titles. */
  get shorttext(): string {
    return this.isvalid ? this.levelname + suittocode(this.trump) : ''
  }

  /** "4sX". */
  get PBNstyle(): string {
    return this.levelname + this.trump + this.extra
  }

  /** The result of so many tricks: "+1", "=" or "-2". */
  getDiffResult(tricks: number): string {
    const difference = tricks - this.level
    if (difference === 0) return '='
    return difference > 0 ? `+${difference}` : String(difference)
  }
}
