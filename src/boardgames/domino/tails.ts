import { setDomCardDeck, setDomTile } from '../../cards/deck/bones'
import type { Rect } from '../../cards/layout/rects'
import { animate } from '../../runtime/animation/animate'
import { construct } from '../../runtime/kit/elements'
import type { TrackingElement } from '../../runtime/settings'
import { orient, type TailBones } from './bones'

/** A bone of the chain, or the target at a tail's end. */
export interface Item {
  value: string
  readonly holder: TrackingElement
  /** Where it lies in the field. */
  rect?: Rect
  /** It was just played: from where it is to fly in, on the screen. From a closed hand it fades in on the way. */
  flyIn?: { from: Rect; isClosed: boolean } | undefined
  /** Flights that have not landed. */
  flying: number
  /** The transform that was written last. */
  applied?: string
  /** A target that waits for the bones to land. */
  needShow?: boolean
}

/** The elements of the chain. Where they lie is the business of `Chain`. */
export class Tails {
  readonly tailHolder = construct('.dominopanel')
  readonly items: Item[][] = []
  private readonly targets: Item[] = []
  private readonly pool = new Map<string, TrackingElement>()

  constructor(private readonly deck: () => string) {}

  get bones(): TailBones {
    return this.items.map(tail => tail.map(({ value }) => value))
  }

  /** Where the placed bones lie. */
  get rects(): Rect[] {
    return this.items.flat().flatMap(({ rect }) => rect ?? [])
  }

  /** Keeps the bones that are right; whether anything has changed. */
  set(tails: TailBones): boolean {
    if (JSON.stringify(tails) === JSON.stringify(this.bones)) return false
    for (const [tail, items] of this.items.entries()) {
      const wrong = items.findIndex(({ value }, index) => value !== tails[tail]?.[index])
      if (wrong >= 0) this.cut(tail, wrong)
    }
    this.items.splice(tails.length)
    for (const [tail, bones] of tails.entries()) {
      for (const bone of bones.slice(this.tail(tail).length)) this.append(tail, bone)
    }
    return true
  }

  tail(number: number): Item[] {
    while (this.items.length <= number) this.items.push([])
    return this.items[number]!
  }

  append(tail: number, value: string): Item {
    const item = { value, holder: this.pool.get(value) ?? this.makeBone(), flying: 0 }
    this.pool.delete(value)
    this.draw(item.holder, value)
    this.tail(tail).push(item)
    return item
  }

  /** Takes away the bones of a tail from this one on. */
  cut(tail: number, from: number): void {
    for (const { holder, value, flying } of this.tail(tail).splice(from)) {
      // A flight that still waits in the queue would carry the element off its next place.
      if (flying > 0) {
        holder.remove()
        continue
      }
      holder.classList.remove('shown')
      animate.set(holder, { opacity: 1 })
      this.pool.get(value)?.remove()
      this.pool.set(value, holder)
    }
  }

  target(tail: number): Item {
    const target = (this.targets[tail] ??= { value: '', holder: this.makeBone(), flying: 0 })
    target.holder.classList.add('tailmove')
    target.holder.dataset.tailno = String(tail)
    return target
  }

  /** Shows in a target the bone that would go there. */
  preview(target: HTMLElement, bone: string): void {
    this.draw(target, orient(this.bones, Number(target.dataset.tailno), bone))
  }

  /** The target shows as soon as no bone is in the air. */
  offerTarget(tail: number): HTMLElement {
    const target = this.target(tail)
    this.tail(tail)
    this.draw(target.holder, '')
    target.needShow = true
    this.showTargets()
    return target.holder
  }

  showTargets(): void {
    if (this.items.flat().some(({ flyIn, flying }) => flyIn || flying > 0)) return
    for (const target of this.targets.filter(({ needShow, rect }) => needShow && rect)) {
      target.needShow = false
      target.holder.classList.add('shown')
    }
  }

  hideTargets(): void {
    this.targets.forEach(target => {
      target.needShow = false
      target.holder.classList.remove('shown', 'onlygoal')
      this.draw(target.holder, '')
    })
  }

  private makeBone(): TrackingElement {
    const holder: TrackingElement = construct('.dominobone.solid_card[data-track=domino_deck]', this.tailHolder)
    holder.append(construct('span.domino_piece'), construct('span.domino_piece'))
    holder.ontrack = (_, deck) => this.draw(holder, holder.dataset.bone ?? '', String(deck))
    return holder
  }

  private draw(holder: HTMLElement, bone: string, deck = this.deck()): void {
    Object.assign(holder.dataset, { bone, domino_deck: deck })
    setDomCardDeck(holder, deck)
    for (const [index, half] of holder.querySelectorAll('span').entries()) setDomTile(half, bone[index], deck)
  }
}
