import { log } from '../../base/log'
import type { Scope } from '../../base/scope'
import { READING_MS } from '../../runtime/kit/swallow'
import { getAttr } from '../../runtime/settings'
import { dragState, Grip } from './grip'
import { Hints, type HintTable } from './hints'
import {
  type Draggable,
  elementOf,
  markMovable,
  onlyEntry,
  PIECES,
  type Target,
  type TargetElement,
  type TargetEntry,
  targetOf,
  unmark,
} from './marks'
import { listenToPointer, notePlayed } from './pointer'

export type { Draggable, Target, TargetElement, TargetEntry } from './marks'

export interface DragTable extends HintTable {
  readonly scope: Scope
  readonly isSolo: boolean
}

/** Elements that are selected together. */
export interface DragGroup {
  readonly cards: readonly Draggable[]
}

export interface MoveParams {
  /** "card": the end of a press always lets the element go. */
  type?: string | undefined
  /** A press on an element with one target moves it. */
  fastmove?: boolean | undefined
  /** The layer that the target's `onDrop` gets. */
  moveZ?: number | undefined
  /** A position is being set up: anything goes anywhere. */
  permutation?: boolean | undefined
  /** Presses only select. */
  selectonly?: boolean | number | undefined
  groups?: readonly DragGroup[] | undefined
  min?: number | undefined
  /** A first press selects a whole group of at most so many. */
  max?: number | undefined
  /** Seconds between hints. */
  bounceInterval?: number | undefined
  /** A release so many pixels beside a target still counts. */
  dropTolerance?: number | undefined
}

/** What the module of a game hears of its move input. */
export interface DragHooks {
  onDrag?(element: Draggable): void
  onStartDragging?(element: Draggable): void
  onCancelDrag?(element: Draggable, owner: unknown): void
  /** False refuses. */
  canDrop?(element: Draggable): unknown
  beforeDrop?(element: Draggable, target: Target, input: Draginfo): { z?: number | undefined } | undefined
  onDrop?(element: Draggable, target: Target, input: Draginfo): void
  onSelect?(selected: ReadonlySet<Draggable>, group: DragGroup | undefined, input: Draginfo): void
  dragSetOnlyGoal?(goal: Target, element: Draggable): void
}

/** The hooks that an input can hold itself. */
interface OwnHooks extends Pick<DragHooks, 'onDrag' | 'onStartDragging' | 'onCancelDrag' | 'onDrop'> {
  canDrop?(element: Draggable, target: TargetEntry): unknown
  onClick?(event: Event, input: Draginfo): void
}

/** What the user means by a press on the element. */
const placeOf = (pressed: Draggable): Element => pressed.figure ?? pressed.closest(PIECES) ?? pressed

type Several = Draggable | Iterable<Draggable>
const listed = (elements: Several): Draggable[] => (elements instanceof HTMLElement ? [elements] : [...elements])

/**
 * Turns presses, drags and taps into moves. For each move a game says what may go where: `initMove`, `makeDraggable`
 * for each element, `startMove`; it hears of the drop through `cb`, and ends the move with `clear`.
 */
export class Draginfo {
  readonly drags = new Set<Draggable>()
  readonly selected = new Set<Draggable>()
  selectedGroup: DragGroup | undefined
  params: MoveParams = {}
  /** When the user can have read what may move. */
  readAt = 0
  /** One element can move, and only to one place. */
  onlyonemove = false

  cb: DragHooks | undefined
  canDrop: OwnHooks['canDrop']
  onDrop: OwnHooks['onDrop']
  onClick: OwnHooks['onClick']
  onDrag: OwnHooks['onDrag']
  onStartDragging: OwnHooks['onStartDragging']
  onCancelDrag: OwnHooks['onCancelDrag']
  /** A press on a target that only one element can reach does not move it. */
  noGoalClick: boolean | undefined
  /** The place that an element leaves is not marked. */
  nomarks = false
  /** Targets of elements that have none of their own. */
  allDropHolders: readonly HTMLElement[] | undefined

  private readonly previousDrags = new Set<Draggable>()
  /** Targets that only one element can reach, by their elements. */
  private readonly onlyGoals = new Map<TargetElement, { goal: Target; element: Draggable }>()
  private onlymoveelement: HTMLElement | undefined
  /** What the user has pressed since their last move: they mean one of these, whether it can move or not. */
  private readonly touched = new Set<Element>()
  private readonly hints: Hints

  constructor(
    readonly game: DragTable,
    public type?: string,
  ) {
    this.hints = new Hints(game, this.drags)
    game.scope.add(listenToPointer())
    game.scope.add(() => this.clear())
  }

  get active(): boolean {
    return dragState.activeInputs.has(this)
  }

  makeDraggable(elements: Several, targets?: readonly TargetEntry[]): void {
    for (const element of listed(elements)) {
      markMovable(element, this, targets)
      this.drags.add(element)
      this.previousDrags.delete(element)
    }
  }

  /** The elements of the last move keep their marks until `startMove`, so that those which stay do not flicker. */
  initMove(): void {
    for (const element of this.drags) this.previousDrags.add(element)
    this.drags.clear()
  }

  /** Without parameters, those of the last move stay. */
  startMove(params?: MoveParams): void {
    if (this.game.scope.ended) return
    this.params = params ?? this.params
    this.hints.begin(this.params.bounceInterval, !!params)
    this.unmarkPrevious()
    this.clearGoals()
    this.deselectAll()
    if (this.grip && !this.drags.has(this.grip.element)) this.dropGrip()
    dragState.activeInputs.add(this)
    this.readAt = Number.POSITIVE_INFINITY
    requestAnimationFrame(() => (this.readAt = performance.now() + READING_MS))
    const [lone] = this.drags.size === 1 && !this.params.permutation ? this.drags : []
    this.onlyonemove = !!lone && !!onlyEntry(lone)
    if (this.params.permutation) return
    if (lone?.dropHolders && lone.dropHolders.length > 1) {
      // A drag at another table, or of this very element, is not interrupted.
      if (!dragState.grip?.dragging) new Grip(lone, this)
      return
    }
    if (!this.noGoalClick) this.markGoals()
    for (const card of this.groupCards) card.mydraggable = this
    if (!this.game.isSolo) this.hints.startTimer()
  }

  /** Ends the move. */
  clear(): void {
    if (dragState.activeInputs.delete(this)) {
      this.hints.stopTimer()
      this.dropGrip()
      this.markLegalMove(undefined)
      this.clearGoals()
      log('Stopmove')
    }
    this.initMove()
    this.unmarkPrevious()
    this.groupCards.forEach(unmark)
    this.deselectAll()
  }

  /** Makes the move as if the user had; undefined when the element cannot go there. */
  doMove(element: Draggable, target: TargetEntry): boolean | undefined {
    return element.dropHolders?.includes(target) ? this.trymove(element, target) : undefined
  }

  /** Asks everybody, then tells everybody; false when somebody refuses. */
  trymove(element: Draggable, entry: TargetEntry): boolean {
    const target = targetOf(entry)
    if (this.canDrop?.(element, entry) === false) return false
    if (target.canDrop?.(element) === false || this.cb?.canDrop?.(element) === false) return false
    if (this.grip?.element === element) this.grip.dropped = true
    this.touched.clear()
    const z = this.cb?.beforeDrop?.(element, target, this)?.z ?? this.params.moveZ
    element.lastTransform ||= 'wait'
    target.onDrop?.(element, z)
    this.onDrop?.(element, target, this)
    this.cb?.onDrop?.(element, target, this)
    return true
  }

  /** Moves the one element that can reach the pressed target, unless the user has turned to another. */
  pressGoal(pressed: Draggable): boolean {
    const found = this.onlyGoals.get(pressed.closest<TargetElement>('.onlygoal')!)
    const isMeant = (touched: Element) => touched === found?.element || touched === placeOf(pressed)
    return !!found && [...this.touched].every(isMeant) && this.trymove(found.element, found.goal)
  }

  /** Before a move, an empty place means nothing. */
  touch(pressed: Draggable): void {
    const touched = placeOf(pressed)
    if (this.active || touched.matches(PIECES)) this.touched.add(touched)
  }

  /** Where a press on the element moves it at once. */
  fastEntry(element: Draggable): TargetEntry | undefined {
    return this.params.fastmove ? onlyEntry(element) : undefined
  }

  /** Where each card is confirmed, the first press on one of several only raises it. Gives whether this was that press. */
  raises(element: Draggable): boolean {
    if (this.type !== 'card' || !getAttr('confirmcardmove') || this.drags.size < 2) return false
    if (this.selected.has(element)) return false
    this.deselectAll()
    this.toggleSelect(element)
    return true
  }

  /** Whether a press on the element only takes it up. */
  picks(element: Draggable): boolean {
    return this.active && this.drags.has(element) && !this.params.selectonly && !this.fastEntry(element)
  }

  markLegalMove(target: HTMLElement | undefined): void {
    if (target === this.onlymoveelement) return
    this.onlymoveelement?.classList.remove('onlymoveto')
    this.onlymoveelement = target
    target?.classList.add('onlymoveto')
  }

  /** The targets have moved: for a layout pass during a drag. */
  remeasure(): void {
    this.grip?.measure()
  }

  checkBounce(force?: boolean): void {
    this.hints.checkBounce(force)
  }

  /** Whether a press on the element is a matter of selection. */
  checkSelect(element: Draggable): boolean {
    const { selectonly, groups, max = 0 } = this.params
    if (selectonly && element.mydraggable === this) {
      this.toggleSelect(element)
      return true
    }
    const group = groups?.find(({ cards }) => cards.includes(element))
    if (!group) return false
    if (this.selectedGroup && this.selectedGroup !== group) {
      this.deselectAll()
      this.cb?.onSelect?.(this.selected, group, this)
      return true
    }
    this.toggleSelect(this.selected.size === 0 && group.cards.length <= max ? group.cards : element, group)
    this.selectedGroup = this.selected.size > 0 ? group : undefined
    return true
  }

  toggleSelect(elements: Several, group?: DragGroup): void {
    for (const element of listed(elements)) {
      if (!this.selected.delete(element)) this.selected.add(element)
      element.classList.toggle('marked', this.selected.has(element))
    }
    this.cb?.onSelect?.(this.selected, group, this)
  }

  deselectAll(): void {
    for (const element of this.selected) element.classList.remove('marked')
    this.selected.clear()
    this.selectedGroup = undefined
  }

  /** Calls a hook of the input, then the module's. */
  tell(hook: 'onDrag' | 'onStartDragging' | 'onCancelDrag', element: Draggable, owner?: unknown): void {
    this[hook]?.(element, owner)
    this.cb?.[hook]?.(element, owner)
  }

  private get grip(): Grip | undefined {
    return dragState.grip?.input === this ? dragState.grip : undefined
  }

  private get groupCards(): Draggable[] {
    return this.params.groups?.flatMap(group => group.cards) ?? []
  }

  private dropGrip(): void {
    const { grip } = this
    // Let go first: the hook that hears of it may well clear the input again.
    grip?.letGo()
    grip?.cancel()
  }

  private unmarkPrevious(): void {
    this.previousDrags.forEach(unmark)
    this.previousDrags.clear()
  }

  private markGoals(): void {
    const entries = [...this.drags].flatMap(element => (element.dropHolders ?? []).map(entry => ({ element, entry })))
    const shared = new Set<TargetElement>()
    for (const { element, entry } of entries) {
      const holder = elementOf(entry)
      if (!holder || shared.has(holder)) continue
      if (this.onlyGoals.delete(holder)) shared.add(holder)
      else this.onlyGoals.set(holder, { goal: targetOf(entry), element })
    }
    for (const [holder, { goal, element }] of this.onlyGoals) {
      holder.moveelement = element
      holder.classList.add('onlygoal')
      if (!holder.onclick) holder.addEventListener('click', this.goalClick)
      this.cb?.dragSetOnlyGoal?.(goal, element)
    }
  }

  private clearGoals(): void {
    for (const holder of this.onlyGoals.keys()) {
      holder.moveelement = undefined
      holder.classList.remove('onlygoal')
      holder.removeEventListener('click', this.goalClick)
    }
    this.onlyGoals.clear()
  }

  private readonly goalClick = (event: MouseEvent) => {
    if (!this.pressGoal(event.currentTarget as TargetElement)) return
    notePlayed(event)
    this.clear()
  }
}
