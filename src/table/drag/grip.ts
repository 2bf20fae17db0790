import { env } from '../../base/env'
import { log } from '../../base/log'
import { Scope } from '../../base/scope'
import { slot } from '../../base/slots'
import { animate } from '../../runtime/animation/animate'
import { nameOf, type Placement, placedAt } from '../../runtime/animation/placement'
import type { Draginfo } from './draginfo'
import { commonTarget, type Draggable, elementOf, type TargetElement } from './marks'
import { finddroptarget, type Measured, type Point } from './targets'

/** What all move inputs of the page share: at most one element is pressed, dragged or picked. */
export const dragState = {
  grip: undefined as Grip | undefined,
  /** In the order in which their moves began. */
  activeInputs: new Set<Draginfo>(),
}

const THRESHOLD_PX = 5
/** A finger rolls so far while it taps. */
const ROLL_PX = 10

/** What holds a card. A press on its other cards chooses one of them. */
interface Owner {
  readonly holder?: HTMLElement
  readonly cardScale?: number
}

/**
 * The current element from its press until it is let go. The page is measured at presses and releases, and when the
 * table has changed its size, never while the element moves.
 */
export class Grip {
  dragging = false
  /** Picked without a pointer held: it does not follow the pointer. */
  clickMode: boolean
  dropped = false
  private lastPoint: Point
  private readonly pressOwner: Owner | null | undefined
  private readonly offsetInParent: Point
  private readonly pressTransform: string
  /** Where the element goes back to: the game may lay its place anew meanwhile. */
  private home: Placement | undefined
  private dragPlacement: string | undefined
  private readonly startParent: HTMLElement | null
  private targets: Measured<TargetElement>[] = []
  private dragoverTarget: HTMLElement | undefined
  /** Takes all marks off again. */
  private readonly scope = new Scope()

  /** Without a point the element is picked. */
  constructor(
    readonly element: Draggable,
    readonly input: Draginfo,
    private readonly pressPoint?: Point,
  ) {
    dragState.grip?.letGo()
    dragState.grip = this
    this.clickMode = !pressPoint
    this.lastPoint = pressPoint ?? { x: 0, y: 0 }
    this.pressOwner = element.owner as Owner | null | undefined
    this.offsetInParent = pressPoint ? offsetInParent(element) : this.lastPoint
    input.tell('onDrag', element)
    this.pressTransform = element.startedTransform = element.style.transform
    this.home = placedAt(element)
    this.startParent = element.myParent ?? element.parentElement
    if (pressPoint) this.measure()
    this.putMarks()
    this.scope.listen(window, 'resize', () => this.measure())
    const size = new ResizeObserver(() => this.measure())
    if (this.startParent) size.observe(this.startParent)
    this.scope.add(() => size.disconnect())
  }

  /** Reads where the targets are; again after whatever may have moved them. */
  measure(): void {
    const entries = this.element.dropHolders ?? this.input.allDropHolders ?? []
    const here = [this.startParent, this.pressOwner?.holder]
    const elements = entries.flatMap(entry => elementOf(entry) ?? []).filter(target => !here.includes(target))
    const common = commonTarget(this.element)
    const areaOf = (target: TargetElement) => (target === common && target.surroundings) || target
    this.targets = elements.map(target => ({ target, box: areaOf(target).getBoundingClientRect() }))
  }

  /** Follows the pointer; false while it does not. */
  follow(point: Point): boolean {
    if (this.clickMode || this.dropped || !this.pressPoint) return false
    if (!this.dragging) {
      const [dx, dy] = [Math.abs(point.x - this.lastPoint.x), Math.abs(point.y - this.lastPoint.y)]
      if (dx < THRESHOLD_PX && dy < THRESHOLD_PX) return false
      log(`Starting drag with ${dx} : ${dy}`)
      this.dragging = true
      this.input.tell('onStartDragging', this.element)
    }
    this.lastPoint = point
    this.place(point.x - this.pressPoint.x, point.y - this.pressPoint.y)
    this.setdragover(this.targetAt(point))
    return true
  }

  /** The pointer has let go without a drag: the next press decides. */
  pick(): void {
    this.clickMode = true
    this.element.setAttribute('dragged', 'click')
  }

  /** The pointer lets go of an element that it has dragged. What ends where it began was a tap. */
  release(point = this.lastPoint): void {
    this.measure()
    const { x = 0, y = 0 } = this.pressPoint ?? {}
    const cell = this.element.myParent?.getBoundingClientRect()
    const isOnOwnCell = cell && finddroptarget([{ target: this.element, box: cell }], point)
    if (!isOnOwnCell && Math.hypot(point.x - x, point.y - y) > ROLL_PX) {
      this.fin(point)
      return
    }
    this.cancel()
    this.pick()
  }

  /** Drops the element on the target at the point, or puts it back; true when it was dropped. */
  fin(point = this.lastPoint): boolean {
    if (this.dropped) {
      this.letGo()
      return false
    }
    const target = this.targetAt(point)
    const isDropped = !!target && target !== this.element.parentElement && this.input.trymove(this.element, target)
    if (isDropped) log('Finishing drag with move')
    else this.cancel()
    this.end()
    return isDropped
  }

  /** Nothing comes of the press: the element goes back, unless it has been played. */
  cancel(): void {
    if (this.dropped) return
    if (this.dragging) this.restoreposition()
    this.dragging = false
    this.input.tell('onCancelDrag', this.element, this.pressOwner)
  }

  /** Ends the press. The only element that can move keeps its marks, for there is no other to choose. */
  end(): void {
    const { drags, params } = this.input
    this.dragging = false
    if (this.scope.ended) return
    if (drags.size !== 1 || params.type === 'card' || params.permutation) {
      this.letGo()
      return
    }
    log('dropped, but keep mark')
    this.setdragover(undefined)
    this.pick()
  }

  letGo(): void {
    this.setdragover(undefined)
    this.scope.end()
    if (dragState.grip === this) dragState.grip = undefined
  }

  private putMarks(): void {
    const { element, input, scope } = this
    const mark = (marked: Element | null, name: string) => {
      marked?.classList.add(name)
      scope.add(() => marked?.classList.remove(name))
    }
    mark(element, 'dragged')
    element.setAttribute('dragged', this.clickMode ? 'click' : 'drag')
    scope.add(() => element.removeAttribute('dragged'))
    if (!input.nomarks) mark(this.startParent, 'draggedfromhere')
    const targets = element.dropHolders?.map(elementOf) ?? []
    for (const target of targets) {
      if (!target) {
        slot('bugReport')?.('Drag d2')
        continue
      }
      mark(target, 'legalmove')
      if (input.onlyonemove) input.markLegalMove(target)
      if (this.clickMode && targets.length > 1 && (env.DEBUG || env.LOCALTEST)) this.pointAt(target)
    }
  }

  private pointAt(target: TargetElement): void {
    const onclick = () => this.input.trymove(this.element, target) && this.end()
    const arrow = slot('arrowHint')?.(this.element, target, { sticky: true, onclick })
    this.scope.add(() => arrow?.remove())
  }

  private targetAt(point: Point): TargetElement | undefined {
    return finddroptarget(this.targets, point, this.input.params.dropTolerance)
  }

  private place(dx: number, dy: number): void {
    const { element, offsetInParent: offset } = this
    const placed = placedAt(element)
    if (placed && placed.transform !== this.dragPlacement) this.home = placed
    if (this.home || element.transformMoved) {
      animate.set(element, { x: offset.x + dx, y: offset.y + dy, scale: this.pressOwner?.cardScale })
      this.dragPlacement = element.dataset.dan
    } else element.style.transform = `translate( ${dx}px, ${dy}px ) ${this.pressTransform}`
  }

  private setdragover(target: HTMLElement | undefined): void {
    if (target === this.dragoverTarget) return
    this.dragoverTarget?.classList.remove('dragover')
    this.dragoverTarget = target
    target?.classList.add('dragover')
  }

  private restoreposition(): void {
    const { element, home } = this
    const { dan } = element.dataset
    const skip = (why: string) => log(`animate: drag restore skipped — ${nameOf(element)} ${why}`)
    if (dan && dan !== this.dragPlacement && dan !== home?.transform) skip(`already moved by game (${dan})`)
    else if (animate.pending(element)) skip('has a queued move')
    else if (home) animate.to(element, { transform: home.transform, duration: 50, liftz: false })
    else element.style.transform = this.pressTransform
  }
}

function offsetInParent(element: HTMLElement): Point {
  const [own, parent] = [element.getBoundingClientRect(), element.parentElement?.getBoundingClientRect()]
  return { x: own.left - (parent?.left ?? 0), y: own.top - (parent?.top ?? 0) }
}
