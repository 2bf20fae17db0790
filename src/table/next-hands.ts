import { readText, recordOf } from '../gate/read'
import type { Change } from '../gate/types'
import { cardsOf } from './evidence'

const HAND = /^\d_\w*hand$/
/** A hand and its event are told at one moment, but a weak line may hold up the second for so long. */
const AHEAD_MS = 5000
/** What is told so soon after a deal's event is of the same deal, unless the next event follows as soon. */
const BEGINNING_MS = 1000

interface Hand {
  readonly part: string
  readonly text: string
  /** 0 as soon as it is played. */
  readonly dealtAt: number
}

/**
 * The event of a new deal takes all cards and offers off the table. A player's next hand may come before it, as may their
 * first move: what is private has a topic of its own. It is told again then.
 * Nothing says whose deal a hand is of, and the last one may stay told: only cards that came just before the event count.
 */
export class NextHands {
  private readonly hands = new Map<string, Hand>()
  private begunAt = Number.NEGATIVE_INFINITY
  /** Cards that came earlier were of a former deal. */
  private dealtFrom = Number.NEGATIVE_INFINITY
  /** When each private record was told last. */
  private readonly toldAt = new Map<string, number>()

  /** `tell` tells the table again what came with the hand of a private part: an older offer was of the last deal. */
  constructor(private readonly tell: (part: string, isNew: (record: string) => boolean) => void) {}

  heard({ secret, minor, value }: Change, now: number): void {
    if (secret && minor) this.toldAt.set(`${secret}.${minor}`, now)
    if (secret && minor && HAND.test(minor)) this.hearHand(secret, minor, readText(value), now)
    else if (minor === 'event') this.hearEvent(readText(recordOf(value).type ?? value), now)
  }

  private hearHand(part: string, record: string, text: string, now: number): void {
    const key = `${part}.${record}`
    const former = this.hands.get(key)?.text ?? ''
    if (text === former) return
    const held = cardsOf(former)
    const isDealt = cardsOf(text).some(card => !held.includes(card))
    this.hands.set(key, { part, text, dealtAt: isDealt ? now : 0 })
  }

  private hearEvent(type: string, now: number): void {
    if (type !== 'newdeal' && type !== 'newgame') return
    if (type === 'newdeal' && now >= this.begunAt + BEGINNING_MS) {
      this.dealtFrom = this.begunAt + BEGINNING_MS
      this.begunAt = now
    }
    // A deal may be over within a second, too: nobody is to miss their cards.
    const next = [...this.hands.values()].filter(
      ({ dealtAt }) => now - dealtAt < (dealtAt > this.dealtFrom ? AHEAD_MS : BEGINNING_MS),
    )
    // What else was told at the same moment counts.
    for (const part of new Set(next.map(hand => hand.part))) {
      const since = Math.min(...next.map(hand => (hand.part === part ? hand.dealtAt : now))) - BEGINNING_MS
      queueMicrotask(() => this.tell(part, record => (this.toldAt.get(`${part}.${record}`) ?? 0) > since))
    }
  }
}
