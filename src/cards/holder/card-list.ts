import { log, logWarn } from '../../base/log'
import { getAttr } from '../../runtime/settings'
import type { Card } from '../deck/card'
import type { Cardholder } from './cardholder'
import { setAttribute } from './dress'
import type { SortType, TakeOptions } from './options'
import { type Comparator, cmppoker, cmprange, cmpsuit, makeSuitSort, PIP_ORDER, type SuitOrder, shapeOf } from './order'
import type { Peak } from './size-rules'

declare module '../../runtime/settings' {
  interface DeviceSettings {
    /** At bridge the trumps stand first in a hand. */
    trumpleft?: boolean
  }
}

/** A card, or an empty spot. */
export type Entry = Card | null

const NO_PEAK: Peak = { n: 0, last: 0, countSuits: 0, maxInSuit: 0 }

/** The open cards of a holder in their order: who comes in, who leaves, and how they are sorted and stacked. */
export class CardList {
  /** Until the next `tidy` it may name cards that another holder has taken over. */
  entries: Entry[] = []
  countVisible = 0
  sortType: SortType
  /** The holder was empty before its last hand came. */
  isFresh = false
  isShadowed = false
  private longest = NO_PEAK

  constructor(private readonly owner: Cardholder) {
    this.sortType = owner.options.sortType ?? 'suit'
  }

  get cards(): Card[] {
    return this.entries.filter(entry => entry !== null)
  }

  get peak(): Peak {
    const shape = shapeOf(this.cards)
    this.longest = { ...(shape.n > this.longest.n ? shape : this.longest), last: shape.n }
    return this.longest
  }

  get suitOrder(): SuitOrder {
    const { isHand, table } = this.owner
    if (table.isdomino) return PIP_ORDER
    return makeSuitSort(isHand && table.isbridge && getAttr('trumpleft') ? table.trump : undefined, table.isbridge)
  }

  /** Whether the card may come in: what the viewer sees in their own hand, no other hand takes away. */
  admits(card: Entry): boolean {
    const { id, isHand, table } = this.owner
    const from = card?.owner
    if (!from?.isHand || from === this.owner || !isHand || !card?.isVisible || Number(from.id) !== table.myPlace) {
      return true
    }
    const details = `(myplace ${table.myPlace}), ownhistory=${card.dataset.ownhistory}`
    logWarn(`cardholder ${id}: protect own hand — refuse to steal ${card.str} from my hand ${from.id} ${details}`)
    return false
  }

  /** 1 when the entry was taken, 0 when not, false when the card is another holder's and is to stay there. */
  take(card: Entry, { pos, z, move, onlyInvisible }: TakeOptions): 0 | 1 | false {
    if (onlyInvisible && card?.owner) return false
    if (!(typeof pos === 'number' ? this.putAt(card, pos) : this.putNext(card, pos === 'fillspot'))) return 0
    if (!card) return 1
    const { owner } = this
    if (card.owner !== owner) {
      // A card that was never seen leaves quietly; its holder finds out when it next tidies its list.
      if (card.isVisible) card.owner?.remove(card)
      else card.owner?.changed(`lost ${card.str}`)
      this.countVisible++
    }
    if (move !== undefined) card.moving = move
    card.owner = owner
    card.dataset.owner = owner.id
    card.noteOwner(owner.id)
    card.style.filter = this.isShadowed ? 'grayscale(1)' : ''
    setAttribute(card, 'ownergroup', owner.options.group)
    this.checkcardZ(card, z)
    owner.changed(`+${card.str}`)
    return 1
  }

  /** The card at this place moves on to the next free one. */
  makeWay(pos: number): void {
    const card = this.entries[pos]
    if (!card) return
    this.entries[pos] = null
    const free = this.entries.indexOf(null, pos + 1)
    this.entries[free < 0 ? this.entries.length : free] = card
    this.owner.changed(`${card.str} makes way`)
  }

  /** Makes these the entries. Gives how many were taken in, or nothing when all stays as it was. */
  replace(given: readonly Entry[], options: TakeOptions): number | undefined {
    const { owner } = this
    const old = [...this.entries]
    this.isFresh = old.length === 0
    const fresh = given.filter((entry, index) => (!entry || given.indexOf(entry) === index) && this.admits(entry))
    const taken = fresh.filter(entry => this.take(entry, options)).length
    const dropped = old.filter((card): card is Card => card?.owner === owner && !fresh.includes(card))
    for (const card of dropped) {
      owner.pack.unlink(card)
      this.countVisible--
      owner.changed(`-${card.str}`)
    }
    if (taken === 0 && dropped.length === 0) return undefined
    this.entries = fresh
    if (taken > fresh.length / 2) this.longest = NO_PEAK
    return taken
  }

  /** Gives a listed card up. */
  drop(card: Card): void {
    if (card.owner === this.owner) {
      if (card.isVisible) this.countVisible--
      this.owner.pack.unlink(card)
    }
    const { keepSpot } = this.owner.options
    // The cards after it stay where they are.
    const left = this.entries.flatMap((entry, at) => {
      if (entry !== card) return [entry]
      return keepSpot && this.entries.slice(at + 1).some(Boolean) ? [null] : []
    })
    this.entries = keepSpot && !left.some(Boolean) ? [] : left
  }

  clear(): void {
    for (const card of this.cards) if (card.owner === this.owner) this.owner.pack.unlink(card)
    this.entries = []
    this.countVisible = 0
    this.longest = NO_PEAK
  }

  /** Drops what others have taken, and sorts and stacks as the options ask. */
  tidy(): void {
    const { sort, keepSpot, maxVisible } = this.owner.options
    this.entries = this.entries.filter(entry => (entry ? entry.owner === this.owner : keepSpot))
    if (sort === 'always' || (sort === 'full' && this.countVisible === maxVisible)) this.sortCards()
    if (sort === 'none') for (const [index, card] of this.entries.entries()) if (card) stack(card, index + 1)
  }

  sortCards(type = this.sortType): void {
    const { cards } = this
    const comparators: Record<string, Comparator> = {
      suit: cmpsuit(this.suitOrder),
      range: cmprange,
      poker: cmppoker(cards),
    }
    const compare = comparators[type]
    if (compare) this.entries = [...cards.sort(compare), ...this.entries.filter(entry => entry === null)]
    for (const [index, card] of this.entries.entries()) {
      if (!card) continue
      setAttribute(card, 'data-order', String(index))
      if (type === 'suit') this.checkcardZ(card)
      // Cards that are not in the order of their suits must still cover each other from left to right.
      else if (compare) stack(card, (this.owner.options.zAdd ?? 0) + index + 1)
    }
  }

  checkcardZ(card: Card, z = 0): void {
    const { sort, zAdd = 0 } = this.owner.options
    if (sort === 'none') stack(card, zAdd)
    else if (sort) stack(card, zAdd + (this.suitOrder[card.suit] ?? 0) * 100 + 99 - card.range)
    else stack(card, zAdd + z * 10 + this.entries.length + 1)
  }

  private putAt(card: Entry, pos: number): boolean {
    const there = this.entries[pos]
    if (there && there !== card) log(`cardholder ${this.owner.id}: place ${pos} is taken by ${there.str}`)
    if (there) return false
    this.entries = this.entries.map(entry => (entry === card ? null : entry))
    while (this.entries.length < pos) this.entries.push(null)
    this.entries[pos] = card
    return true
  }

  private putNext(card: Entry, fillsSpot: boolean): boolean {
    if (card?.owner === this.owner) return false
    // The card may come back before the list was tidied.
    if (card) this.entries = this.entries.filter(entry => entry !== card)
    const spot = fillsSpot && this.owner.options.keepSpot ? this.entries.indexOf(null) : -1
    this.entries[spot < 0 ? this.entries.length : spot] = card
    return true
  }
}

function stack(card: Card, z: number): void {
  if (card.dataset.z === String(z) && card.style.zIndex) return
  card.style.zIndex = card.dataset.z = String(z)
}
