import type { Hand, Strain } from './board'
import { SUITS } from './board'
import { PLAIN, WITH_SIMD } from './compiled'
import type { Card } from './play'

interface Exports {
  readonly memory: WebAssembly.Memory
  deal(north: bigint, east: bigint, south: bigint, west: bigint, isTrumpGame: boolean): void
  takes(leader: number, cards: number, count: number, need: number): number
  readonly tried: { readonly value: number }
}

/** The compiled search. What it learns of a deal it keeps while the deal is being played. */
export class Engine {
  /** The place of each suit in the engine, where trumps come last. */
  private places: readonly number[] = []

  private constructor(
    private readonly exports: Exports,
    readonly simd: boolean,
  ) {}

  /** Compiles off the thread and takes the faster build where the platform runs it. */
  static async load(): Promise<Engine> {
    const withSimd = bytesOf(WITH_SIMD)
    const simd = WebAssembly.validate(withSimd)
    const { instance } = await WebAssembly.instantiate(simd ? withSimd : bytesOf(PLAIN))
    return new Engine(instance.exports as unknown as Exports, simd)
  }

  /** The build that runs everywhere, at once. */
  static loadPlain(): Engine {
    const instance = new WebAssembly.Instance(new WebAssembly.Module(bytesOf(PLAIN)))
    return new Engine(instance.exports as unknown as Exports, false)
  }

  /** Takes up a position: hands by seat, equally long. */
  deal(hands: readonly Hand[], trump: Strain): void {
    const last = trump === 'N' ? 3 : SUITS.indexOf(trump)
    this.places = SUITS.map((_, suit) => (suit === last ? 3 : suit === 3 ? last : suit))
    const [north, east, south, west] = hands.map(hand =>
      hand.reduce((cards, ranks, suit) => cards | (BigInt(ranks) << BigInt(16 * this.places[suit]!)), 0n),
    )
    this.exports.deal(north!, east!, south!, west!, trump !== 'N')
  }

  /** Tricks of the side that leads when the trick begins with these cards, searched from a guess. */
  count(leader: number, trick: readonly Card[], tricksLeft: number, guess: number): number {
    let least = 0
    let most = tricksLeft
    let need = Math.min(Math.max(guess, 1), tricksLeft)
    while (least < most) {
      if (this.takes(leader, trick, need)) least = need++
      else most = --need
    }
    return least
  }

  /** Whether the side that leads takes so many tricks when the trick begins with these cards. */
  takes(leader: number, trick: readonly Card[], need: number): boolean {
    const cards = trick.reduce(
      (all, { suit, rank }, index) => all | ((this.places[suit]! * 16 + rank) << (8 * index)),
      0,
    )
    return this.exports.takes(leader, cards, trick.length, need) !== 0
  }

  /** Cards tried since the start, for measurements. */
  get tried(): number {
    return this.exports.tried.value >>> 0
  }

  get megabytes(): number {
    return this.exports.memory.buffer.byteLength / 2 ** 20
  }
}

const bytesOf = (base64: string): Uint8Array<ArrayBuffer> => Uint8Array.from(atob(base64), char => char.charCodeAt(0))
