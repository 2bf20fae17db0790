import { readText, recordOf } from '../gate/read'
import type { Change } from '../gate/types'

const HAND = /^\d_\w*hand$/

interface Hand {
  readonly part: string
  /** Undefined while the running deal's is still to come. */
  text: string | undefined
  isUntouched: boolean
}

/**
 * The event of a new deal takes all cards and offers off the table. A player's next hand may come before it, as may their
 * first move: what is private has a topic of its own. It is told again then.
 * Only the hands themselves say whose deal they are of, since a table need not pause between two: as long as one is played
 * it loses cards.
 */
export class NextHands {
  private readonly hands = new Map<string, Hand>()

  /** `tell` tells the table again what a private part holds. */
  constructor(private readonly tell: (part: string) => void) {}

  heard({ secret, minor, value }: Change): void {
    if (secret && minor && HAND.test(minor)) this.hearHand(secret, minor, readText(value))
    else if (minor === 'event') this.hearEvent(readText(recordOf(value).type ?? value))
  }

  private hearHand(part: string, record: string, text: string): void {
    const key = `${part}.${record}`
    const hand = this.hands.get(key) ?? { part, text: '', isUntouched: false }
    this.hands.set(key, hand)
    if (text === hand.text) return
    hand.isUntouched = hand.text !== undefined && text.length >= hand.text.length
    hand.text = text
  }

  private hearEvent(type: string): void {
    if (type !== 'newdeal' && type !== 'newgame') return
    const parts = new Set<string>()
    for (const hand of this.hands.values()) {
      if (hand.isUntouched) parts.add(hand.part)
      else if (type === 'newdeal') hand.text = undefined
    }
    // What else was told at the same moment counts.
    for (const part of parts) queueMicrotask(() => this.tell(part))
  }
}
